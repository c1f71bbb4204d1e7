// Stage 2 of a single exposure. Whatever a pixel holds, tables are read within their bounds: fmin and fmax leave out what
// is no number.
#include "Stage2.cl"

// How much a pixel keeps of its own colour, by its hue and saturation.
float KeepByHue(float3 color, global const float* hueStrengths, float towardsKnee) {
    const float3 c = fabs(color);
    const float high = max(c.x, max(c.y, c.z)), range = high - min(c.x, min(c.y, c.z));
    if (range == 0) return 1;
    float hue = c.x == high   ? (c.y - c.z) / range
                : c.y == high ? (c.z - c.x) / range + 2
                              : (c.x - c.y) / range + 4;
    if (hue < 0) hue += 6;
    const int before = clamp((int)hue, 0, 5);
    const float strength = mix(hueStrengths[before], hueStrengths[before + 1], hue - before), saturation = range / high;
    return (1 - saturation * towardsKnee) * pow(pow(strength, towardsKnee), saturation);
}

// What is taken off a value: the table, continued to negative indexes, where it has the other sign.
float3 TakeOff(global const float* shrink, float3 index) {
    const int3 i = convert_int3(fmin(fabs(index), 1023.f));
    return copysign((float3)(shrink[i.x], shrink[i.y], shrink[i.z]), index);
}

// The colour correction amplifies noise. So colours get it in full where they are bright or strong, while dark and pale
// ones keep more of what they were, and their small deviations are taken off. The processor's tables say how much.
kernel void CCMRawBlending(global float* out, global const float* in, float4 red, float4 green, float4 blue,
                           float isoGain, uchar keepsNegative, float knee, float brightness, global const float* keep,
                           global const float* hueStrengths, global const float* exponents, float shrinkScale,
                           global const float* shrink) {
    const size_t i = PixelIndex();
    const float3 c = vload3(i, in), own = keepsNegative ? c : max(c, 0.f);
    float3 color = (float3)(dot(red.xyz, own), dot(green.xyz, own), dot(blue.xyz, own));
    const float bright = max(max(c.x, c.y), c.z) * brightness;
    const int step = fmin(fmax(bright - knee, 1.f), 900.f) + 0.5f;
    if (step < 900) {
        const float towardsKnee = min(knee, bright) / knee;
        const float kept = clamp(keep[step] * KeepByHue(c, hueStrengths, towardsKnee * towardsKnee), 0.f, 1.f);
        const float3 level = c / 14335 * 4095;
        const float exponent = exponents[(int)(fmin(fmax((level.x + level.y + level.z) * 0.33f, 0.f), 4095.f) + 0.5f)];
        const float alpha = pow(kept, exponent), beta = pow(alpha, 1 / exponent);

        // What is dark shrinks, then what deviates from grey.
        const float3 scaled = color * shrinkScale;
        const float3 dark = scaled - TakeOff(shrink, floor(scaled + 0.5f)) * shrinkScale;
        const float grey = floor(floor(dark.y + dark.y + dark.x + dark.z + 0.5f) / 4);
        const float3 pale = dark / shrinkScale - TakeOff(shrink, floor(dark + 0.5f) - grey);
        color = (1 - alpha) * (beta * pale + (1 - beta) * color) + alpha * own;
    }
    vstore3(color * isoGain, i, out);
}
