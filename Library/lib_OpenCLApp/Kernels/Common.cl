// What all programs share. Pictures lie in rows without padding, their channels side by side: vload3 and vstore3 with a
// pixel's index read and write it. A kernel runs once for each pixel that it writes.
#pragma OPENCL FP_CONTRACT OFF

size_t PixelIndex(void) { return get_global_id(1) * get_global_size(0) + get_global_id(0); }

// Within `width` pixels of an edge of the picture.
bool IsNearEdge(int width) {
    const int x = get_global_id(0), y = get_global_id(1);
    return min(x, y) < width || x >= (int)get_global_size(0) - width || y >= (int)get_global_size(1) - width;
}

// Luma and colour differences, and back.
float3 ToYUV(float3 c) {
    return (float3)(0.299f * c.x + 0.587f * c.y + 0.114f * c.z, -0.14713f * c.x - 0.28886f * c.y + 0.436f * c.z,
                    0.615f * c.x - 0.51499f * c.y - 0.10001f * c.z);
}
float3 FromYUV(float3 c) {
    return (float3)(c.x + 1.13983f * c.z, c.x - 0.39465f * c.y - 0.5806f * c.z, c.x + 2.03211f * c.y);
}

// How much a level from 0 on varies, by its noise model.
float VarianceAt(float4 noise, float level) { return noise.x + noise.y * level + noise.z * (level * level); }
float3 ColorVariance(float3 color, float4 red, float4 green, float4 blue) {
    return (float3)(VarianceAt(red, color.x), VarianceAt(green, color.y), VarianceAt(blue, color.z));
}
