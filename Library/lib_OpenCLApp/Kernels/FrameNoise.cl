// The noise of a composition of several frames: every frame has the sensor's noise, scaled by its exposure, and counts
// the more the less noise it has and the better it was exposed.

typedef struct {
    int count;
    float gain;  // of the sensor
    float ratio[15];
} Frames;

// From the exposure ratios, 0 for an absent frame, with the sensor's gain behind them.
Frames PresentFrames(float16 ratios) {
    float all[16];
    vstore16(ratios, 0, all);
    Frames frames;
    frames.count = 0;
    frames.gain = all[15];
    for (int i = 0; i < 15; ++i)
        if (all[i] > 0) frames.ratio[frames.count++] = all[i];
    if (frames.count == 0) frames.ratio[frames.count++] = 1;
    return frames;
}

// The variance of each channel at a colour; for a single plane with three equal channels.
float3 ComposedVariance(float3 color, float4 red, float4 green, float4 blue, const Frames* frames) {
    const float brightest = max(max(color.x, color.y), color.z), darkest = min(min(color.x, color.y), color.z);
    float3 weights = 0, sum = 0;
    for (int i = 0; i < frames->count; ++i) {
        const float ratio = frames->ratio[i];
        float share = 1;
        if (i + 1 < frames->count) {  // nearly clipped
            const float level = trunc(clamp(brightest / ratio, 0.f, 65535.f));
            share /= exp((level * frames->gain - 9000) * 0.005f) + 1;
        }
        if (i > 0) {  // dark
            const float level = trunc(clamp(darkest / ratio, 0.f, 65535.f));
            share *= max(1e-10f, 1 / (exp((300 - level) * 0.015f) + 1));
        }
        const float3 own = ColorVariance(color / ratio, red, green, blue) * (ratio * ratio);
        const float3 weight = share / own;
        weights += weight;
        sum += weight * own;
    }
    return sum / weights;
}
