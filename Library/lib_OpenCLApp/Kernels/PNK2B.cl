// Stage 2B of a single exposure.
#include "Stage2B.cl"
#include "PixAdaptLUT.cl"

// The noise is taken for up to `mostBoost` times larger than it is, the darker the pixel. How much of the result is
// taken depends on its brightness, by a curve.
kernel void BilateralFilterLuma(global float* out, global const float* in, constant int* levels,
                                constant float* amounts, int points, int radius, float4 noise, float precision,
                                float mostBoost, float boostPower, float most, float signalMax) {
    const float own = in[PixelIndex()];
    const float darkness = (14382 - trunc(clamp(own, 1.f, 14382.f))) / 14384;
    const float variance = fabs(VarianceAt(noise, own)) * (powr(darkness, boostPower) * (mostBoost - 1) + 1);
    const float filtered = BilateralFilter(in, radius, precision / variance, most);
    const float amount = CurveAt(amounts, levels, points, filtered * (16384 / signalMax));
    out[PixelIndex()] = BlendNR(own, filtered, amount);
}

kernel void CreateLumaResidLowRes(global ushort* colors, global float* plane, global const float* stage1,
                                  global const float* stage2) {
    StoreColors(colors, plane, stage1, stage2, (Encoding){false, 0});
}

kernel void BilateralUpsampling(global ushort* colors, global const ushort* guide, global const float* blue,
                                global float* plane, global const float* stage1, global const float* stage2,
                                uchar adaptive) {
    Upsample(colors, guide, blue, plane, stage1, stage2, adaptive, (Encoding){false, 0});
}
