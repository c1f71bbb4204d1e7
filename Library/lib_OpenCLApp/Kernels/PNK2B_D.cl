// Stage 2B of a composition of several frames.
#include "Stage2B.cl"
#include "FrameNoise.cl"

// The noise is taken for `boost` times larger than it is.
kernel void BilateralFilterLumaWFA(global float* out, global const float* in, int radius, float4 noise, float precision,
                                   float boost, float most, float amount, float16 ratios) {
    const float own = in[PixelIndex()];
    const Frames frames = PresentFrames(ratios);
    const float variance = ComposedVariance((float3)(max(own, 0.f)), noise, noise, noise, &frames).x;
    out[PixelIndex()] = BlendNR(own, BilateralFilter(in, radius, precision / (variance * boost), most), amount);
}

kernel void CreateLumaResidLowRes(global ushort* colors, global float* plane, global const float* stage1,
                                  global const float* stage2, float signalMax) {
    StoreColors(colors, plane, stage1, stage2, (Encoding){true, signalMax});
}

kernel void BilateralUpsamplingWFA(global ushort* colors, global const ushort* guide, global const float* blue,
                                   global float* plane, global const float* stage1, global const float* stage2,
                                   float signalMax) {
    Upsample(colors, guide, blue, plane, stage1, stage2, false, (Encoding){true, signalMax});
}
