// Stage 1 of a single exposure: colour noise.
#include "Common.cl"
#include "SensorNoise.cl"
#include "HighlightFade.cl"
#include "UVPrefilter.cl"
#include "Bilateral.cl"
#include "ImageBlending.cl"
#include "GhostColorRemoval.cl"

// `mixed...` make the variances of pixels that the prefilter marked with 1 out of those of the channels.
kernel void BilateralFilterChroma(global float* out, global const float* guide, global const float* marks, int radius,
                                  float4 red, float4 green, float4 blue, float4 mixedRed, float4 mixedGreen,
                                  float4 mixedBlue, float scaling, float darkest, float farthest, uchar shrinks) {
    const size_t i = PixelIndex();
    const float3 own = vload3(i, guide);
    float3 variance = SensorVariance(own, red, green, blue, darkest);
    if (marks[i] == 1) {
        variance =
            (float3)(dot(mixedRed.xyz, variance), dot(mixedGreen.xyz, variance), dot(mixedBlue.xyz, variance));
    }
    if (shrinks) radius = RadiusAt(own, radius);
    vstore3(BilateralMean(guide, variance, scaling, farthest, (Window){radius, radius, radius}), i, out);
}

// How flat the picture is around each pixel: 1 where the `window` x `window` pixels around it differ from it by noise
// alone, 0 where all of them differ by more, and near the edges.
kernel void CreateEdgeMap(global float* map, global const float* rgb, float4 red, float4 green, float4 blue,
                          float factor, int window) {
    const int x = get_global_id(0), y = get_global_id(1), cols = get_global_size(0), rows = get_global_size(1);
    const size_t i = PixelIndex();
    const int radius = window / 2;
    map[i] = 0;
    if (min(x, y) < radius || x >= cols - radius - 1 || y > rows - radius) return;
    const float3 own = vload3(i, rgb), most = fabs(ColorVariance(own, red, green, blue)) * factor;
    int far = 0;
    for (int dy = -radius; dy <= min(radius, rows - 1 - y); ++dy) {
        for (int dx = -radius; dx <= radius; ++dx) {
            const float3 apart = vload3(i + dy * cols + dx, rgb) - own;
            far += any(apart * apart > most);
        }
    }
    map[i] = 1 - (float)far / (window * window - 1);
}

// How much texture there is around each pixel: 0 where it is as bright as the mean of its neighbours, 1 from a tenth of
// difference on.
kernel void WeightFilter_CreateEdgeMap(global float* map, global const float* picture) {
    const size_t i = PixelIndex();
    map[i] = 0;
    if (IsNearEdge(1)) return;
    const int line = get_global_size(0);
    float around = 0;
    for (int dy = -line; dy <= line; dy += line)
        for (int dx = -1; dx <= 1; ++dx)
            if (dx != 0 || dy != 0) around += Mean(vload3(i + dy + dx, picture)) / 8;
    const float own = Mean(vload3(i, picture));
    if (around != 0 && own != 0) map[i] = clamp((max(around / own, own / around) - 1) * 10, 0.f, 1.f);
}

// Leaves the picture at texture and edges and takes `coarse` elsewhere, but never `coarse` for bright pixels of
// `original`, the picture before noise reduction. What is brightest, after the channels were multiplied by `weights`,
// stays as in the original.
kernel void WeightFilter(global float* picture, global const float* texture, global const float* coarse,
                         global const float* original, float4 weights) {
    if (IsNearEdge(1)) return;
    const size_t i = PixelIndex();
    const int line = get_global_size(0);
    float detail = 0;
    for (int dy = -1; dy <= 1; ++dy)
        for (int dx = -1; dx <= 1; ++dx) detail += texture[i + dy * line + dx] / (1 << (abs(dx) + abs(dy)));

    const float3 own = vload3(i, picture), old = vload3(i, original);
    const float shadows = 1 - HighlightFade(floor(clamp(Mean(own), 1.f, 14343.f) + 0.5f));
    const float bright = clamp((Mean(old) - 9000) / 2000, 0.f, 1.f);
    const float fine = min(min(detail, shadows) + bright, 1.f);
    const float3 mixed = own * fine + vload3(i, coarse) * (1 - fine);
    const float highest = max(Brightest(old * weights.xyz), Brightest(mixed * weights.xyz));
    const float clipped = clamp((highest - 11000) / 3000, 0.f, 1.f);
    vstore3(old * clipped + mixed * (1 - clipped), i, picture);
}

kernel void BlendOutput(global float* picture, global const float* coarse) { BlendImages(picture, coarse, 1); }
