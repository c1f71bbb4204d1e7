// Stage 2, as far as it is the same for a single exposure and a composition.
#include "Common.cl"

// Balances white, and pulls bright pixels towards grey from `low` on, over `range`. With a digital gain the channels end
// at levels of their own: then brightness is the median of their shares, and pixels that were rebuilt from other
// channels count `rebuiltLevel` at least. In their map the picture starts at `place.xy`, and a pixel takes `place.zw`.
kernel void HighlightNeutralization(global float* out, global const float* in, global const uchar* rebuilt,
                                    float4 gains, float low, float range, float sensorGain, int byShare,
                                    float4 clipLevels, float rebuiltLevel, int mapCols, int mapRows, float4 place) {
    const size_t i = PixelIndex();
    const float3 balanced = vload3(i, in) * gains.xyz, c = balanced * sensorGain;
    const float third = 0.33333334f, grey = c.z * third + (c.y * third + c.x * third);
    float brightness = grey;
    if (byShare) {
        const float3 share = balanced / clipLevels.xyz;
        brightness = max(min(share.x, share.y), min(max(share.x, share.y), share.z));
        if (mapCols > 0) {
            const float2 at = place.xy + (float2)(get_global_id(0), get_global_id(1)) * place.zw;
            const int2 last = (int2)(mapCols - 1, mapRows - 1);
            const int2 from = clamp(convert_int2(floor(at)), 0, last), to = clamp(convert_int2(ceil(at)), 0, last);
            global const uchar *upper = rebuilt + (size_t)from.y * mapCols, *lower = rebuilt + (size_t)to.y * mapCols;
            if (upper[from.x] || upper[to.x] || lower[from.x] || lower[to.x]) brightness = max(brightness, rebuiltLevel);
        }
    }
    const float part = clamp((brightness - low) / range, 0.f, 1.f);
    vstore3((grey * part + c * (1 - part)) / sensorGain, i, out);
}

// For monochrome pictures, instead of a colour correction.
kernel void ApplyISOGain(global float* out, global const float* in, float gain) {
    const size_t i = PixelIndex();
    vstore3(vload3(i, in) * gain, i, out);
}

kernel void RGB2YUV(global float* out, global const float* in) {
    const size_t i = PixelIndex();
    vstore3(ToYUV(vload3(i, in)), i, out);
}

// Coloured dots: keeps the colour differences of a pixel within what its 7 x 7 neighbours span, the most extreme one at
// each end not counted. What is no finite colour becomes black.
kernel void YUVMedian(global float* out, global const float* yuv) {
    const int cols = get_global_size(0), rows = get_global_size(1), x = get_global_id(0), y = get_global_id(1);
    float2 largest = -INFINITY, second = -INFINITY, smallest = INFINITY, secondSmallest = INFINITY;
    for (int row = y - 3; row <= y + 3; ++row) {
        global const float* line = yuv + (size_t)clamp(row, 0, rows - 1) * cols * 3;
        for (int col = x - 3; col <= x + 3; ++col) {
            const float2 v = vload2(0, line + 3 * clamp(col, 0, cols - 1) + 1);
            // These leave out what is no number, which min and max do not.
            second = fmax(second, fmin(largest, v));
            largest = fmax(largest, v);
            secondSmallest = fmin(secondSmallest, fmax(smallest, v));
            smallest = fmin(smallest, v);
        }
    }
    const size_t i = PixelIndex();
    float3 pixel = vload3(i, yuv);
    pixel.yz = min(max(pixel.yz, secondSmallest), second);
    const float3 color = FromYUV(pixel);
    const float sum = color.x + color.y + color.z;
    vstore3(isfinite(sum) ? color : 0, i, out);
}

// How much further out a colour lies than green, as a share of the radius. `lens` says what the lens does.
float ColorShift(float radius, float4 lens, float scale, uchar automatic, float slope) {
    const float shift = lens.x + (lens.y + (lens.z + lens.w * radius) * radius) * radius;
    if (automatic) return shift + fabs(shift) * scale;
    return shift + scale / (1 + exp(slope * (M_SQRT1_2_F - (1 + shift) * radius))) / radius;
}

// A channel from between four pixels. Where these lie outside, or nowhere, it stays as it is.
float ChannelAt(global const float* in, int2 pixel, float2 offset, int4 range, int channel) {
    const float2 from = convert_float2(pixel) + offset;
    const int cols = get_global_size(0), rows = get_global_size(1);
    if (!(from.x >= range.x && from.x < min(range.z, cols - 1) && from.y >= range.y && from.y < min(range.w, rows - 1)))
        return in[3 * PixelIndex() + channel];
    const float2 whole = floor(offset), share = offset - whole;
    const int2 first = pixel + convert_int2(whole);
    global const float *upper = in + 3 * ((size_t)first.y * cols + first.x) + channel, *lower = upper + 3 * cols;
    return (upper[0] * (1 - share.x) + upper[3] * share.x) * (1 - share.y) +
           (lower[0] * (1 - share.x) + lower[3] * share.x) * share.y;
}

// Takes red and blue from where the lens put them, in the part of the picture that `range` names. `size` is that of all
// that the lens drew, and `origin` the place of the first pixel in it.
kernel void CAcorrection(global float* out, global const float* in, float4 redLens, float4 blueLens, int4 range,
                         int2 origin, int2 size, float redScale, float blueScale, uchar automatic, float slope) {
    const size_t i = PixelIndex();
    const int2 pixel = (int2)(get_global_id(0), get_global_id(1));
    float3 color = vload3(i, in);
    if (pixel.x >= range.x && pixel.x < range.z && pixel.y >= range.y && pixel.y < range.w) {
        const float2 toCorner = convert_float2(size - 1) / 2;
        const float2 distance = convert_float2(pixel + origin) - toCorner;
        const float radius = length(distance / toCorner);
        color.x = ChannelAt(in, pixel, distance * ColorShift(radius, redLens, redScale, automatic, slope), range, 0);
        color.z = ChannelAt(in, pixel, distance * ColorShift(radius, blueLens, blueScale, automatic, slope), range, 2);
    }
    vstore3(color, i, out);
}

// The sector of the colour circle, 1 to 20; 0 for greys.
kernel void MultiAxisCC_MakeMap(global float* map, global const float* in) {
    const size_t i = PixelIndex();
    const float3 c = vload3(i, in);
    const float cb = -43 / 256.f * c.x + -85 / 256.f * c.y + 128 / 256.f * c.z;
    const float cr = 128 / 256.f * c.x + -107 / 256.f * c.y + -21 / 256.f * c.z;
    const float x = fabs(cb), y = fabs(cr), all = x + y;
    const int up = cr > 0, right = cb > 0, quadrant = up ? 1 - right : 2 + right;
    const float way = (up == right ? x : y) * 2048;  // falls from 2048 to 0 times `all` along the quadrant
    const int sector =
        quadrant * 5 + (way <= 1546 * all) + (way <= 1186 * all) + (way <= 862 * all) + (way <= 502 * all);
    const bool isGrey = (c.x == c.y && c.y == c.z) || all == 0;
    map[i] = isGrey ? 0 : sector + 1;
}

// Turns and scales colours as their sector wants it: its matrix says what becomes of one unit of red, green and blue.
// Greys are cut to whole numbers of 16 bits.
kernel void MultiAxisCC(global float* out, global const float* in, global const float* map,
                        global const float4* matrices) {
    const size_t i = PixelIndex();
    float3 c = vload3(i, in);
    const int sector = map[i];
    if (sector == 0) {
        c = convert_float3(convert_short3(convert_int3(c)));
    } else {
        global const float4* matrix = matrices + 3 * (sector - 1);
        const float3 turned = matrix[0].xyz * c.x + matrix[1].xyz * c.y + matrix[2].xyz * c.z;
        if (all(turned != 0)) c = turned;  // a channel of exactly 0 counts as no result
    }
    vstore3(c, i, out);
}
