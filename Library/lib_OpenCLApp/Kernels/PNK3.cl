// Stage 3 of a single exposure: codes are linear.
#include "Common.cl"
float3 ToLinear(float3 color) { return color; }
float3 FromLinear(float3 color) { return color; }
#include "Lab.cl"
#include "LocalContrast.cl"
