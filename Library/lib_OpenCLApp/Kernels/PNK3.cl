// Stage 3 of a single exposure: codes are linear.
float3 ToLinear(float3 color) { return color; }
float3 FromLinear(float3 color) { return color; }
#include "Stage3.cl"
