// Parts of stage 1 for black-and-white pictures.

// Pulls a blue that is a speck back to the range of its neighbours, from which it may be `tolerance` away. Nothing is
// below black then.
float3 WithoutSpeck(global const float* picture, float tolerance) {
    const size_t i = PixelIndex(), line = get_global_size(0);
    float3 color = vload3(i, picture);
    if (!IsNearEdge(1)) {
        float lowest = INFINITY, highest = -INFINITY;
        for (int dy = -1; dy <= 1; ++dy) {
            for (int dx = -1; dx <= 1; ++dx) {
                if (dx == 0 && dy == 0) continue;
                const float blue = picture[3 * (i + dy * line + dx) + 2];
                lowest = min(lowest, blue);
                highest = max(highest, blue);
            }
        }
        const float nearest = clamp(color.z, lowest, highest);
        if (fabs(color.z - nearest) > tolerance) color.z = nearest;
    }
    return max(color, 0.f);
}

// The white-balanced mean of the 5 x 5 pixels around; near the edges the pixel itself.
float3 BalancedMean(global const float* picture, float4 gains) {
    const size_t i = PixelIndex(), line = get_global_size(0);
    const int x = get_global_id(0), y = get_global_id(1);
    if (IsNearEdge(2) || x + 3 == get_global_size(0) || y + 3 == get_global_size(1)) {
        return vload3(i, picture) * gains.xyz;
    }
    float3 sum = 0;
    for (int dy = -2; dy <= 2; ++dy)
        for (int dx = -2; dx <= 2; ++dx) sum += vload3(i + dy * line + dx, picture);
    return sum / 25 * gains.xyz;
}

// Colours that the sensor sees keep certain relations between its layers: three quadratics of a ratio of layers, from
// the square down to the constant, give another ratio. The result is that of the one nearest to `actual`.
float NearestRelation(float ratio, float actual, float3 first, float3 second, float3 third) {
    const float3 squares = (float3)(first.x, second.x, third.x), linear = (float3)(first.y, second.y, third.y),
                 constants = (float3)(first.z, second.z, third.z);
    const float3 value = (squares * ratio + linear) * ratio + constants, apart = fabs(value - actual);
    const bool isFirst = apart.x < apart.y;
    return apart.z <= min(apart.x, apart.y) ? value.z : isFirst ? value.x : value.y;
}

// The channel moved towards its white-balanced target; the channel itself when nothing sound comes out.
float Pull(float channel, float gain, float target, float variance, float tolerance) {
    const float balanced = channel * gain, apart = (target - balanced) / gain;
    const float weight = exp(-(apart * apart) / (tolerance * variance));
    const float pulled = (1 - weight) * balanced + weight * target;
    return pulled > 0 && isfinite(pulled) ? pulled / gain : channel;
}

// Pulls green and then red back to the nearest relation, as far as noise explains the distance.
float3 Remap(float3 color, float4 gains, float3 variance) {
    if (!all(color > 0)) return color;
    const float3 balanced = color * gains.xyz;
    const float brightness = floor(clamp((balanced.x + balanced.y + balanced.z) / 3, 0.f, 14384.f) + 0.5f);
    const float dark = brightness < 14384 ? (14385 - brightness) / 14385 : 0, squared = dark * dark;
    const float tolerance = 52 * (1 + squared * squared);  // variances that a distance may have
    const float unit = max(balanced.z, 1.f), redRatio = balanced.x / unit;

    const float green = NearestRelation(redRatio, balanced.y / unit, (float3)(-0.0886f, 0.6411f, 0.4315f),
                                        (float3)(-0.3188f, 0.7972f, 0.6037f), (float3)(-0.1793f, 0.8612f, 0.3911f));
    color.y = Pull(color.y, gains.y, green * balanced.z, variance.y, tolerance);
    // These are written around a ratio of 1, as the third would lose most of its digits around 0.
    const float red =
        NearestRelation(color.y * gains.y / unit - 1, redRatio, (float3)(1.172f, 2.2276f, 1.0322f),
                        (float3)(0, 2.2284f, 0.9017f), (float3)(-1883.6f, 309.30005f, -11.200073f));
    color.x = Pull(color.x, gains.x, red * balanced.z, variance.x, tolerance);
    return color;
}
