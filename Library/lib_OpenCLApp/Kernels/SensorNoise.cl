// The variance of each channel of a single exposure, higher in dark places, where noise is reduced the harder for it:
// `darkest` times what the noise model says for black, and what it says for the brightest pixels.
float3 SensorVariance(float3 color, float4 red, float4 green, float4 blue, float darkest) {
    const float3 dark = (14382 - floor(clamp(color, 1.f, 14382.f))) / 14384, squared = dark * dark;
    return fabs(ColorVariance(max(color, 0.f), red, green, blue)) * ((darkest - 1) * (squared * squared) + 1);
}
