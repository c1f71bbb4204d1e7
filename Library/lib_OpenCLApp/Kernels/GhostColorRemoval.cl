// Takes the colour cast out of places with many ghosts of highlights: the more there are, the less saturated pixels
// become, greens the most, blues not at all. The ghost map is sampled where the sensor has its highlight pixels.

int GhostPlace(int cell, int step, int size) { return min(max(cell, 1) * step, size - 1); }

// How many ghosts there are around each of those places: 1 where all of 13 x 13 samples are ghosts.
kernel void NagativeClip(global float* density, global const uchar* map, int cols, int rows, int colStep, int rowStep) {
    const int x = get_global_id(0), y = get_global_id(1);
    int sum = 0;
    for (int dy = -6; dy <= 6; ++dy) {
        const size_t row = (size_t)GhostPlace(y + dy, rowStep, rows) * cols;
        for (int dx = -6; dx <= 6; ++dx) sum += map[row + GhostPlace(x + dx, colStep, cols)];
    }
    density[PixelIndex()] = sum / (169 * 255.f);
}

// The place before a column or row of the map, and how much that one and the next count there.
typedef struct {
    int first;
    float here, next;
} Between;

Between FindPlaces(float at, int step, int size) {
    const int first = min(max((int)(at / step), 1), size / step), nearest = (int)floor(at + 0.5f);
    if (at < step) return (Between){first, 1, 0};
    return (Between){first, (float)((first + 1) * step - nearest) / step, (float)(nearest - first * step) / step};
}

// How much a colour suffers, by its hue.
float CastAt(float3 color, float highest, float range) {
    // From red over yellow, green, cyan, blue and magenta back to red.
    const float strengths[7] = {0.5f, 0.75f, 1, 0.25f, 0, 0, 0.5f};
    float hue;
    if (color.x == highest) {
        hue = (color.y - color.z) / range;
        if (hue < 0) hue += 6;
    } else if (color.y == highest) {
        hue = (color.z - color.x) / range + 2;
    } else {
        hue = (color.x - color.y) / range + 4;
    }
    const int before = clamp((int)hue, 0, 5);
    return mix(strengths[before], strengths[before + 1], hue - before);
}

// `cols` and `rows` are those of the map, which the picture fills or is a `window` of.
kernel void GhostColorRemoval(global float* picture, global const float* density, float4 gains, float cast, int cols,
                              int rows, int colStep, int rowStep, uchar window, int left, int top) {
    const int x = get_global_id(0), y = get_global_id(1);
    const float atX = window ? clamp((float)(x + left), 0.f, (float)cols) : x * ((float)cols / get_global_size(0)),
                atY = window ? clamp((float)(y + top), 0.f, (float)rows) : y * ((float)rows / get_global_size(1));
    const Between across = FindPlaces(atX, colStep, cols), down = FindPlaces(atY, rowStep, rows);
    const int line = cols / colStep + 2;
    global const float* places = density + down.first * line + across.first;
    const float part = (places[0] * across.here + places[1] * across.next) * down.here +
                       (places[line] * across.here + places[line + 1] * across.next) * down.next;
    if (!(part > 0)) return;

    const float3 color = vload3(PixelIndex(), picture) * gains.xyz;
    const float highest = max(max(color.x, color.y), color.z), range = highest - min(min(color.x, color.y), color.z);
    if (!(range > 0)) return;
    const float kept = 1 - part + part * exp(-cast * CastAt(color, highest, range));
    vstore3((highest - (highest - color) * kept) / gains.xyz, PixelIndex(), picture);
}
