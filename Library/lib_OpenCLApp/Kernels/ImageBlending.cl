// Puts the results of the full and the half resolution together: fine colour noise is gone from the first, coarse noise
// from the second.

float Mean(float3 c) { return (c.x + c.y + c.z) / 3; }
float Brightest(float3 c) { return max(max(c.x, c.y), c.z); }

// How far two colours agree: 1 if they are equal, almost 0 if they differ much. In the darkest places all do.
float Agreement(float3 fine, float3 coarse) {
    if (!all(coarse > 0)) return 1;
    const float3 apart = fabs(coarse - fine), ratio = apart * sqrt(apart) / coarse;
    const float light = clamp(Brightest(coarse) - 200, 0.f, 2800.f) / 2800;
    const float difference = min(light * (ratio.x + ratio.y + ratio.z), 3.f);
    return 1 - tanh(floor(difference * 341 + 0.5f) / 341);
}

// Takes `coarse` in the shadows, the less the more it differs; its part is multiplied by `factor`.
void BlendImages(global float* picture, global const float* coarse, float factor) {
    const size_t i = PixelIndex();
    const float3 own = vload3(i, picture), other = vload3(i, coarse);
    const float level = floor(clamp(Brightest(own) - 448.21875f, 1.f, 14343.f) + 0.5f) - 1;
    const float weight = HighlightFade(level) * Agreement(own, other) * factor;
    vstore3(other * weight + own * (1 - weight), i, picture);
}
