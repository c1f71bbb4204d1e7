// Sharpening in two steps, in place. Layers hold detail in quarters of a level.

// Adds luma detail and keeps the colours. It counts by a pixel's brightness, and up to two limits: in levels, and as a
// part of the luma.
kernel void kSharpenZt7LumaSharp(global ushort* image, global const short* sharpL, constant float* factors,
                                 constant int* places, int points, float levelScale, float strength, float limit,
                                 float cap, float lumaScale, float darkest) {
    const size_t i = PixelIndex();
    const float3 c = convert_float3(vload3(i, image));
    const float luma = ToYUV(c).x * lumaScale, detail = sharpL[i] * 0.25f;
    if (!(luma > darkest)) return;
    const float factor = CurveAt(factors, places, points, (c.x + c.y + c.z) * levelScale) * strength;
    const float change = min(cap * luma, min(limit, fabs(detail) * factor)) / max(luma, 1.f);
    const float3 raised = c * (1 + (detail < 0 ? -change : change));
    // A channel that would clip stays as it was, or the colour would change.
    vstore3(convert_ushort3(select(raised, min(c, 65534.f), raised > 65534.f) + 0.5f), i, image);
}

// How far each channel lies from the mean of the 3 x 3 pixels around it, beyond what noise does at its level. The
// outermost pixels have no detail.
kernel void ColorSharpL(global short* layer, global const ushort* image, global const float* noise, float gain,
                        int last) {
    const int cols = get_global_size(0), rows = get_global_size(1), x = get_global_id(0), y = get_global_id(1);
    const size_t i = PixelIndex();
    float3 detail = 0;
    if (x > 0 && x < cols - 1 && y > 0 && y < rows - 1) {
        float3 sum = 0;
        for (int row = -1; row <= 1; ++row)
            for (int col = -1; col <= 1; ++col) sum += convert_float3(vload3(i + row * cols + col, image));
        const float3 c = convert_float3(vload3(i, image)), difference = c - sum / 9;
        const int3 level = convert_int3(min(c / gain, (float)last) + 0.5f);
        const float3 expected = (float3)(noise[level.x], noise[level.y], noise[level.z]);
        detail = copysign(min(clamp(fabs(difference) - expected, 0.f, 1200.f), 0.1f * c), difference);
    }
    vstore3(convert_short3_rte(detail * 4), i, layer);
}

kernel void kSharpenZt7ColorSharpYes(global ushort* image, global const short* layer, float amount) {
    const size_t i = PixelIndex();
    const float3 sharp = convert_float3(vload3(i, image)) + 0.25f * convert_float3(vload3(i, layer)) * amount;
    vstore3(convert_ushort3(clamp(sharp, 0.f, 65534.f) + 0.5f), i, image);
}
