// Stage 2 of a composition of several frames.
#include "Stage2.cl"

// The noise is low: colours are corrected in full, after they were limited to what the result can hold.
kernel void CCMRawBlending(global float* out, global const float* in, float4 red, float4 green, float4 blue,
                           float mostColor) {
    const size_t i = PixelIndex();
    const float3 c = clamp(vload3(i, in), 0.f, mostColor);
    vstore3((float3)(dot(red.xyz, c), dot(green.xyz, c), dot(blue.xyz, c)), i, out);
}
