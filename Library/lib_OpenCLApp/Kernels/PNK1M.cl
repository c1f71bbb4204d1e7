// Stage 1 of a single exposure in black and white.
#include "Common.cl"
#include "SensorNoise.cl"
#include "HighlightFade.cl"
#include "Bilateral.cl"
#include "BlackAndWhite.cl"

kernel void DespeckleBlue(global float* out, global const float* in, float4 noise, float threshold) {
    const size_t i = PixelIndex();
    vstore3(WithoutSpeck(in, threshold * sqrt(VarianceAt(noise, max(in[3 * i + 2], 0.f)))), i, out);
}

kernel void CSR(global float* out, global const float* in, float4 red, float4 green, float4 gains) {
    const size_t i = PixelIndex();
    const float3 variance = ColorVariance(max(BalancedMean(in, gains), 0.f), red, green, 0);
    vstore3(Remap(vload3(i, in), gains, variance), i, out);
}

kernel void BilateralFilterMono(global float* out, global const float* in, int radius, float4 red, float4 green,
                                float4 blue, float scaling, float darkest) {
    const size_t i = PixelIndex();
    const float3 variance = SensorVariance(vload3(i, in), red, green, blue, darkest);
    vstore3(BilateralMean(in, variance, scaling, 8, WindowToBottom(radius, radius)), i, out);
}
