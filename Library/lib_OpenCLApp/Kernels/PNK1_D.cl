// Stage 1 of a composition of several frames: colour noise.
#include "Common.cl"
#include "FrameNoise.cl"
#include "HighlightFade.cl"
#include "Bilateral.cl"
#include "ImageBlending.cl"
#include "GhostColorRemoval.cl"

kernel void BilateralFilterChromaWFA(global float* out, global const float* in, int radius, float4 red, float4 green,
                                     float4 blue, float scaling, float farthest, float16 ratios, uchar shrinks) {
    const size_t i = PixelIndex();
    const float3 own = vload3(i, in);
    const Frames frames = PresentFrames(ratios);
    const float3 variance = ComposedVariance(max(own, 0.f), red, green, blue, &frames);
    const Window window = WindowToBottom(radius, shrinks ? RadiusAt(own, radius) : radius);
    vstore3(BilateralMean(in, variance, scaling, farthest, window), i, out);
}

kernel void BlendOutputWFA(global float* picture, global const float* coarse, float factor) {
    BlendImages(picture, coarse, factor);
}
