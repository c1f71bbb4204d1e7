// What both programs of stage 2B share. The blue plane and all results have one size. The colours of stages 1 and 2 have
// half of it, or, in previews and small files, the same.
#include "Common.cl"

// How the output stores colours: as they are, or, of a composition, brightened in the dark, so that its many f-stops fit
// into 16 bits. Then 0 and `level` keep their values.
typedef struct {
    bool composed;
    float level;
} Encoding;

float Encode(float v, Encoding encoding) {
    return encoding.composed ? powr(v / encoding.level, 0.41666666f) * encoding.level : v;
}
float3 EncodeColor(float3 c, Encoding encoding) {
    c = clamp(c, 0.f, 65535.f);
    return clamp((float3)(Encode(c.x, encoding), Encode(c.y, encoding), Encode(c.z, encoding)), 0.f, 65535.f);
}

// Single pixels that stand out of all their neighbours by more than noise explains are brought back to the nearest of
// them.
kernel void BlueOutlierRemoval(global float* out, global const float* in, float4 noise) {
    const int x = get_global_id(0), y = get_global_id(1), cols = get_global_size(0), rows = get_global_size(1);
    const float own = in[PixelIndex()];
    float largest = -INFINITY, smallest = INFINITY;
    for (int dy = -1; dy <= 1; ++dy)
        for (int dx = -1; dx <= 1; ++dx) {
            if (dx == 0 && dy == 0) continue;
            const float near = in[clamp(y + dy, 0, rows - 1) * cols + clamp(x + dx, 0, cols - 1)];
            largest = max(largest, near);
            smallest = min(smallest, near);
        }
    const float deviation = sqrt(VarianceAt(noise, fabs(own)));
    out[PixelIndex()] = own - largest > deviation ? largest : smallest - own > deviation ? smallest : own;
}

// The mean of the window's pixels that look like the one in the middle: whose squared difference, times `scale`, is less
// than `most`. There is no window close to the edges.
float BilateralFilter(global const float* in, int radius, float scale, float most) {
    const int x = get_global_id(0), y = get_global_id(1), cols = get_global_size(0), rows = get_global_size(1);
    const float own = in[y * cols + x];
    if (x < radius || x > cols - radius - 2 || y < radius || y > rows - 5) return own;
    float sum = 0, weights = 0;
    for (int row = y - radius; row <= min(y + radius, rows - 1); ++row)
        for (int column = x - radius; column <= x + radius; ++column) {
            const float value = in[row * cols + column], difference = value - own;
            const float distance = difference * difference * scale;
            const float weight = distance < most ? exp(-distance) : 0;
            weights += weight;
            sum += weight * value;
        }
    return sum / weights;
}

float BlendNR(float own, float filtered, float amount) { return mix(own, filtered, clamp(amount, 0.f, 1.f)); }

// How much brighter the blue plane is than the colours' own blue. Nearly white pixels are not darkened: the more
// `highlight` is above 11000, the less.
float LumaRatio(float blue, float luma, float highlight, Encoding encoding) {
    if (!(luma > 0)) return 1;
    const float ratio = (Encode(max(blue, 0.f), encoding) + 5) / (Encode(luma, encoding) + 5);
    if (encoding.composed || ratio >= 1 || highlight < 11000) return ratio;
    return (ratio - 1) * (1 - min(1.f, (highlight - 11000) / 3000)) + 1;
}

// Pictures of the blue plane's size only need to be stored. The plane becomes its ratio to them.
void StoreColors(global ushort* colors, global float* plane, global const float* stage1, global const float* stage2,
                 Encoding encoding) {
    const size_t i = PixelIndex();
    const float luma = stage1[3 * i + 2];
    plane[i] = clamp(LumaRatio(plane[i], luma, luma, encoding), 0.001f, 1000.f);
    vstore3(convert_ushort3_sat(EncodeColor(vload3(i, stage2), encoding)), i, colors);
}

// Colours of half the plane's resolution are enlarged along the edges of a guide, the enlarged raw colours with the
// detail of `blue`: each pixel becomes a mean of the 5 x 5 colours around it, in which near ones count that look like
// its guide. With `adaptive` bright colours are compared less strictly, and have to be nearer. The plane becomes its
// ratio to the colours. There is nothing to make them from close to the border, which becomes black.
void Upsample(global ushort* colors, global const ushort* guide, global const float* blue, global float* plane,
              global const float* stage1, global const float* stage2, bool adaptive, Encoding encoding) {
    const int x = get_global_id(0), y = get_global_id(1), cols = get_global_size(0), rows = get_global_size(1);
    const size_t i = PixelIndex();
    if (x < 5 || x > cols - 6 || y < 5 || y > rows - 5) {
        plane[i] = 0;
        vstore3((ushort3)(0), i, colors);
        return;
    }
    float3 like = convert_float3(vload3(i, guide));
    like = trunc(min(like * ((max(blue[i], 0.f) + 5) / (like.z + 5)) + 0.5f, 32767.f));

    const float brightest = max(max(like.x, like.y), like.z);
    float nearness = 1, range = encoding.composed ? 25 : max(brightest * 25 / 1000, 25.f);
    if (adaptive && brightest > 1000) {
        const float a = min(brightest - 1000, 9000.f) / 9000;
        nearness = 3 * a + (1 - a);
        range = (1 - a) * 25 + a * 1000;
    }

    // An odd pixel lies to its half-size one as an even pixel does, mirrored.
    const int halfCols = cols / 2, lastRow = rows / 2 - 1, across = x % 2 ? -1 : 1, down = y % 2 ? -1 : 1;
    float weights = 0, luma = 0;
    float3 sum = 0;
    for (int dy = -2; dy <= 2; ++dy)
        for (int dx = -2; dx <= 2; ++dx) {
            const int near = min(y / 2 + down * dy, lastRow) * halfCols + x / 2 + across * dx;
            const float3 color = vload3(near, stage1), difference = fabs(color - like);
            const float distance = sqrt((dx + 0.25f) * (dx + 0.25f) + (dy + 0.25f) * (dy + 0.25f));
            const float weight =
                exp(-nearness * distance) / ((difference.x + difference.y + difference.z) / range + 1);
            weights += weight;
            luma += weight * color.z;
            sum += weight * vload3(near, stage2);
        }

    // Where blue is weak beside the other two, its detail is noise.
    const float3 own = vload3(y / 2 * halfCols + x / 2, stage1);
    const float damping = 1 - 0.3f / (exp((own.x + own.y - 2 * own.z) / max(own.z, 0.0001f) * -4 + 7) + 1);
    float ratio = LumaRatio(plane[i], luma / weights, plane[i], encoding);
    ratio = ratio >= 1 ? (ratio - 1) * damping + 1 : 1 / ((1 / ratio - 1) * damping + 1);
    plane[i] = clamp(ratio, 0.001f, 1000.f);
    vstore3(convert_ushort3_sat(EncodeColor(sum / weights, encoding) + 0.5f), i, colors);
}

// The colours' detail once they have the plane's brightness, for the sharpening: what of it is above a threshold and
// within limits, times 4.
kernel void CreateSharpL(global short* sharpL, global const float* ratio, global const ushort* colors, float threshold,
                         float most, float mostByLuma, float scale) {
    const size_t i = PixelIndex(), cols = get_global_size(0);
    if (IsNearEdge(1)) {
        sharpL[i] = 0;
        return;
    }
    float3 around = 0;
    for (size_t row = i - cols; row <= i + cols; row += cols)
        for (size_t near = row - 1; near <= row + 1; ++near)
            around += convert_float3(vload3(near, colors)) * ratio[near];
    const float3 own = convert_float3(vload3(i, colors)) * ratio[i];
    const float luma = ToYUV(own).x * scale, difference = luma - ToYUV((around - own) * 0.125f).x * scale;
    float detail = copysign(max(fabs(difference) - threshold, 0.f), difference);
    detail = clamp(detail, -most, most);
    detail = clamp(detail, -luma * mostByLuma, luma * mostByLuma);
    sharpL[i] = convert_short_sat(4 * clamp(detail, -32760.f, 32760.f) + 0.5f);
}

// Gives the colours the plane's brightness, and takes detail out where the sensor was saturated, if it was anywhere.
kernel void ApplyResidual(global ushort* colors, global const float* ratios, global const uchar* saturation,
                          global short* sharpL, float strength, float highlightBlend) {
    const size_t i = PixelIndex();
    const float ratio = ratios[i];
    const float factor = ratio <= 1 ? ratio / (ratio + strength - ratio * strength) : (ratio - 1) * strength + 1;
    vstore3(convert_ushort3_sat(convert_float3(vload3(i, colors)) * factor), i, colors);
    if (saturation) sharpL[i] *= 1 + saturation[i] * -0.0039f * (highlightBlend * 0.25f + 1.25f);
}
