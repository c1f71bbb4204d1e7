// Stage 1 of a composition of several frames in black and white.
#include "Common.cl"
#include "FrameNoise.cl"
#include "HighlightFade.cl"
#include "Bilateral.cl"
#include "BlackAndWhite.cl"

kernel void DespeckleBlueWFA(global float* out, global const float* in, float4 noise, float threshold,
                             float16 ratios) {
    const size_t i = PixelIndex();
    const Frames frames = PresentFrames(ratios);
    const float variance = ComposedVariance(in[3 * i + 2], noise, noise, noise, &frames).x;
    vstore3(WithoutSpeck(in, threshold * sqrt(variance)), i, out);
}

kernel void CSRWFA(global float* out, global const float* in, float4 red, float4 green, float4 gains, float16 ratios) {
    const size_t i = PixelIndex();
    const Frames frames = PresentFrames(ratios);
    const float3 variance = ComposedVariance(BalancedMean(in, gains), red, green, green, &frames);
    vstore3(Remap(vload3(i, in), gains, variance), i, out);
}

kernel void BilateralFilterMonoWFA(global float* out, global const float* in, int radius, float4 red, float4 green,
                                   float4 blue, float scaling, float16 ratios) {
    const size_t i = PixelIndex();
    const Frames frames = PresentFrames(ratios);
    const float3 variance = ComposedVariance(max(vload3(i, in), 0.f), red, green, blue, &frames);
    vstore3(BilateralMean(in, variance, scaling, 8, WindowToBottom(radius, radius)), i, out);
}
