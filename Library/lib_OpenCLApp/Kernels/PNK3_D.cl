// Stage 3 of a composition: codes are gamma-encoded.
float3 ToLinear(float3 color) { return pow(color, 2.4f); }
float3 FromLinear(float3 color) { return pow(max(color, 0.f), 0.41666666f); }
#include "Stage3.cl"
