// Prepares a picture for its bilateral filter: white balance, then chroma smoothed over 3 x 3 pixels where those differ
// by noise and not by structure.

kernel void RGB2YUV_WB(global float* yuv, global float* rgb, float4 gains) {
    const size_t i = PixelIndex();
    const float3 color = vload3(i, rgb) * gains.xyz;
    vstore3(color, i, rgb);
    vstore3(ToYUV(color), i, yuv);
}

bool IsNearOne(float ratio) { return ratio > 0.95f && ratio <= 1.05f; }

// `marks` says how: 2 where a grey was smoothed, 1 where another colour was smoothed, which fades out towards brighter
// pixels; elsewhere 0.
kernel void BlendYUVWithRGB(global float* guide, global float* marks, global const float* yuv, global const float* rgb,
                            float4 red, float4 green, float4 blue, float4 gains, float darkest) {
    const size_t i = PixelIndex(), line = get_global_size(0);
    const float3 own = vload3(i, rgb);
    vstore3(own, i, guide);
    marks[i] = 0;
    if (IsNearEdge(1)) return;

    const float3 variance = SensorVariance(own, red, green, blue, darkest);
    float3 mean = 0, meanYUV = 0;
    int3 far = 0;  // how many pixels differ by more than noise
    for (int dy = -1; dy <= 1; ++dy) {
        for (int dx = -1; dx <= 1; ++dx) {
            const size_t at = i + dy * line + dx;
            const float3 color = vload3(at, rgb), apart = color - own;
            mean += color / 9;
            meanYUV += vload3(at, yuv) / 9;
            far -= apart * apart > variance;
        }
    }

    const float luma = meanYUV.x, largest = max(max(gains.x, gains.y), gains.z);
    const float fadeStart = 200 * largest, fadeWidth = 25 * largest;
    const bool bright = luma > 6 * sqrt(red.x);
    const bool structure = any(far > 6) || (far.x > 2) + (far.y > 2) + (far.z > 2) > 1;
    const bool grey = bright && all(mean >= 1) && IsNearOne(mean.x / mean.z) && IsNearOne(mean.y / mean.z);
    if (!grey && ((bright && structure) || luma > fadeStart + fadeWidth / 2)) return;

    const float weight = grey ? 1 : clamp((fadeStart + fadeWidth - trunc(luma)) / fadeWidth, 0.f, 1.f);
    const float3 smooth = FromYUV((float3)(vload3(i, yuv).x, meanYUV.yz));
    vstore3(smooth * weight + own * (1 - weight), i, guide);
    marks[i] = grey ? 2 : 1;
}

kernel void UnDoWB(global float* rgb, global float* filtered, float4 gains) {
    const size_t i = PixelIndex();
    vstore3(vload3(i, rgb) / gains.xyz, i, rgb);
    vstore3(vload3(i, filtered) / gains.xyz, i, filtered);
}
