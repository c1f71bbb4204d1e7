// The mean of the colours around a pixel that differ from it by no more than noise, wherever in the window they lie.
// Beyond its edges the picture repeats them.

typedef struct {
    int up, down, side;  // how far it reaches
} Window;

// Half the width of the window at a colour, where it shrinks with brightness.
int RadiusAt(float3 color, int radius) {
    const float brightest = max(max(color.x, color.y), color.z);
    const float level = floor(clamp(brightest - 448.21875f, 1.f, 14343.f) + 0.5f) - 1;
    const int own = (int)(HighlightFade(level) * (radius - 5) + 5);
    return min(own + own % 2, radius);
}

// A weight is e to the power of minus the distance, in steps of 8 / 2047, and 0 from `farthest` on, 8 at the most.
float3 BilateralMean(global const float* picture, float3 variance, float scaling, float farthest, Window window) {
    const int x = get_global_id(0), y = get_global_id(1), cols = get_global_size(0), rows = get_global_size(1);
    const float steps = 2047 / 8.f, last = floor(farthest * steps) + 1;
    const float3 center = vload3(PixelIndex(), picture), factors = max(scaling * steps / variance, 0.f);
    float weights = 0;
    float3 sum = 0;
    for (int dy = -window.up; dy <= window.down; ++dy) {
        const size_t row = (size_t)clamp(y + dy, 0, rows - 1) * cols;
        for (int dx = -window.side; dx <= window.side; ++dx) {
            const float3 color = vload3(row + clamp(x + dx, 0, cols - 1), picture), apart = color - center;
            const float3 distance = factors * (apart * apart);
            const float step = distance.x + distance.y + distance.z + 0.5f;
            if (!(step < last)) continue;
            const float weight = exp(trunc(step) / -steps);
            weights += weight;
            sum += color * weight;
        }
    }
    return weights > 0 ? sum / weights : center;
}

// Colours as they are: the window ends with the picture at its bottom.
Window WindowToBottom(int radius, int side) {
    return (Window){radius, min(radius, (int)(get_global_size(1) - 1 - get_global_id(1))), side};
}
