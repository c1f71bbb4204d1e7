// Local contrast: by a mean of each pixel's surroundings, or by a wavelet of the lightness.

kernel void Zt7FillMonoIn(global float* luma, global const ushort* image) {
    const size_t i = PixelIndex();
    luma[i] = trunc(ToYUV(convert_float3(vload3(i, image))).x);
}

// Moves pixels away from the mean luma of the 2 radius + 1 rows and columns around them, by no more than `most` and the
// part `limit` of their own. Those that lack some of the rows or columns stay as they are.
kernel void Zt7LCEThrd(global const float* luma, global ushort* image, uint radius, float coring, float strength,
                       float most, float limit) {
    const int r = radius, cols = get_global_size(0), rows = get_global_size(1);
    const int x = get_global_id(0), y = get_global_id(1);
    if (x < r || x >= cols - r || y < r || y >= rows - r) return;
    const float weight = 1.f / (2 * r + 1);
    float mean = 0;
    for (int i = y - r; i <= y + r; ++i) {
        global const float* row = luma + (size_t)i * cols + x;
        float level = 0;
        for (int j = -r; j <= r; ++j) level += weight * row[j];
        // The outermost rows count with the pixel in the middle.
        mean += weight * (i >= r && i <= rows - r ? trunc(level + 0.5f) : *row);
    }
    const size_t i = PixelIndex();
    const float3 c = convert_float3(vload3(i, image));
    const float before = ToYUV(c).x, detail = before - mean;
    const float change = clamp(max(fabs(detail) - coring, 0.f) * strength, -most, most);
    const float ratio = clamp((before + (detail < 0 ? -change : change) + 5) / (before + 5), 1 - limit, 1 + limit);
    vstore3(convert_ushort3(min(c * ratio, 65534.f)), i, image);
}

kernel void CopyL_fromLab(global float* lightness, global const ushort* lab) {
    const size_t i = PixelIndex();
    lightness[i] = lab[3 * i];
}
// Changes each pixel's lightness by no more than these ratios.
kernel void PasteL_toLab(global const float* lightness, global ushort* lab, float least, float most) {
    const size_t i = PixelIndex();
    const float before = lab[3 * i];
    lab[3 * i] = min(clamp(lightness[i], least * before, most * before) + 0.5f, 65535.f);
}

// Between a picture, `cols` wide, and the plane that is transformed, which begins at the same corner. Of both only an
// area counts (left, top, right, bottom); around it the plane repeats its edge.
kernel void padding_Image(global float* plane, global const float* lightness, int4 area, int cols) {
    const int2 at = clamp((int2)(get_global_id(0), get_global_id(1)), area.xy, area.zw - 1);
    plane[PixelIndex()] = lightness[(size_t)at.y * cols + at.x];
}
kernel void CopyResult_Image(global const float* plane, global float* lightness, int4 area, int planeCols) {
    const int2 at = (int2)(get_global_id(0), get_global_id(1));
    if (all(at >= area.xy && at < area.zw)) lightness[PixelIndex()] = plane[(size_t)at.y * planeCols + at.x];
}

// A level of the wavelet takes apart what the one before left at the top left of the plane: xx gets the pixels of even
// rows and columns, xd those of even rows and odd columns, dx and dd those of odd rows. Lifting turns xx into a picture
// of half the size and the others into what it lacks. Then each becomes a quarter of where they came from, the picture
// again at the top left. The kernels run over the pixels of a quarter.

kernel void splitImage_Quad(global const float* plane, global float* xx, global float* xd, global float* dx,
                            global float* dd, int planeCols) {
    const size_t i = PixelIndex();
    global const float* from = plane + 2 * (get_global_id(1) * planeCols + get_global_id(0));
    xx[i] = from[0], xd[i] = from[1];
    dx[i] = from[planeCols], dd[i] = from[planeCols + 1];
}
kernel void mergeImageDWT_BWD_Quad(global float* plane, global const float* xx, global const float* xd,
                                   global const float* dx, global const float* dd, int planeCols) {
    const size_t i = PixelIndex();
    global float* to = plane + 2 * (get_global_id(1) * planeCols + get_global_id(0));
    to[0] = xx[i], to[1] = xd[i];
    to[planeCols] = dx[i], to[planeCols + 1] = dd[i];
}

kernel void mergeImage_Quad(global float* plane, global const float* xx, global const float* xd, global const float* dx,
                            global const float* dd, int planeCols, float norm) {
    const size_t i = PixelIndex(), right = get_global_size(0), below = get_global_size(1) * planeCols;
    global float* to = plane + get_global_id(1) * planeCols + get_global_id(0);
    to[0] = xx[i] * norm, to[right] = xd[i];
    to[below] = dx[i], to[below + right] = dd[i] / norm;
}
kernel void getImageDWT_Quad(global const float* plane, global float* xx, global float* xd, global float* dx,
                             global float* dd, int planeCols, float norm) {
    const size_t i = PixelIndex(), right = get_global_size(0), below = get_global_size(1) * planeCols;
    global const float* from = plane + get_global_id(1) * planeCols + get_global_id(0);
    xx[i] = from[0] / norm, xd[i] = from[right];
    dx[i] = from[below], dd[i] = from[below + right] * norm;
}

// A pixel of a quarter and its neighbours `step` pixels along the row, along the column, or in the square between them.
// Beyond the edge lies the edge.
float Beside(global const float* part, int right, int down) {
    const int2 size = (int2)(get_global_size(0), get_global_size(1));
    const int2 at = clamp((int2)(get_global_id(0) + right, get_global_id(1) + down), 0, size - 1);
    return part[(size_t)at.y * size.x + at.x];
}
float InRow(global const float* part, int step) { return Beside(part, 0, 0) + Beside(part, step, 0); }
float InColumn(global const float* part, int step) { return Beside(part, 0, 0) + Beside(part, 0, step); }
float InSquare(global const float* part, int step) {
    return InRow(part, step) + (Beside(part, 0, step) + Beside(part, step, step));
}

// What the forward steps add to each part, and the backward ones take away again: what its neighbours predict it to be,
// and what keeps the small picture's mean.
float LiftingOfDD(global const float* xx, global const float* xd, global const float* dx, float predict) {
    return predict * predict * InSquare(xx, 1) - predict * (InColumn(xd, 1) + InRow(dx, 1));
}
float LiftingOfDX(global const float* xx, global const float* dd, float predict, float update) {
    return update * InRow(dd, -1) - predict * InColumn(xx, 1);
}
float LiftingOfXD(global const float* xx, global const float* dd, float predict, float update) {
    return update * InColumn(dd, -1) - predict * InRow(xx, 1);
}
float LiftingOfXX(global const float* xd, global const float* dx, global const float* dd, float update) {
    return update * (InColumn(dx, -1) + InRow(xd, -1)) - update * update * InSquare(dd, -1);
}

kernel void dwt_fwd_lift_not_sep_part1(global float* xx, global float* xd, global float* dx, global float* dd,
                                       float predict, float update) {
    dd[PixelIndex()] += LiftingOfDD(xx, xd, dx, predict);
}
kernel void dwt_fwd_lift_not_sep_part2(global float* xx, global float* xd, global float* dx, global float* dd,
                                       float predict, float update) {
    dx[PixelIndex()] += LiftingOfDX(xx, dd, predict, update);
    xd[PixelIndex()] += LiftingOfXD(xx, dd, predict, update);
}
kernel void dwt_fwd_lift_not_sep_part3(global float* xx, global float* xd, global float* dx, global float* dd,
                                       float predict, float update) {
    xx[PixelIndex()] += LiftingOfXX(xd, dx, dd, update);
}
kernel void dwt_bwd_lift_not_sep_part1(global float* xx, global float* xd, global float* dx, global float* dd,
                                       float predict, float update) {
    xx[PixelIndex()] -= LiftingOfXX(xd, dx, dd, update);
}
kernel void dwt_bwd_lift_not_sep_part2(global float* xx, global float* xd, global float* dx, global float* dd,
                                       float predict, float update) {
    dx[PixelIndex()] -= LiftingOfDX(xx, dd, predict, update);
    xd[PixelIndex()] -= LiftingOfXD(xx, dd, predict, update);
}
kernel void dwt_bwd_lift_not_sep_part3(global float* xx, global float* xd, global float* dx, global float* dd,
                                       float predict, float update) {
    dd[PixelIndex()] -= LiftingOfDD(xx, xd, dx, predict);
}

// Amplifies what the levels lack, finest first: each has a gain, a threshold, and the part that counts of what the gain
// adds beyond it.
kernel void ApplyGain_DWT(global float* out, global const float* plane, global const float* gains, int levels) {
    const size_t i = PixelIndex();
    size_t cols = get_global_size(0) / 2, rows = get_global_size(1) / 2;
    int level = 0;
    for (; level < levels && get_global_id(0) < cols && get_global_id(1) < rows; ++level) cols /= 2, rows /= 2;
    float value = plane[i];
    if (level < levels) {
        const float3 own = vload3(level, gains);
        const float magnitude = fabs(value), most = magnitude + own.y, raised = own.x * magnitude;
        value = copysign(raised > most ? most + (raised - most) * own.z : raised, value);
    }
    out[i] = value;
}

// Sharpens the smallest picture, at the top left of the plane, by 3 x 3 weights.
kernel void USM_2D(global float* out, global const float* plane, global const float* weights, int planeCols) {
    const int2 size = (int2)(get_global_size(0), get_global_size(1)), here = (int2)(get_global_id(0), get_global_id(1));
    float sum = 0;
    for (int i = 0; i < 9; ++i) {
        const int2 at = clamp(here + (int2)(i % 3 - 1, i / 3 - 1), 0, size - 1);
        sum += weights[i] * plane[(size_t)at.y * planeCols + at.x];
    }
    out[(size_t)here.y * planeCols + here.x] = sum;
}
