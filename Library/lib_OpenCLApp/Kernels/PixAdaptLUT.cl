// A curve through a few control points, read at the nearest whole number. It begins at 0 and reaches its last value one
// step before its last point.
float CurveAt(constant float* values, constant int* places, int points, float x) {
    const int last = places[points - 1] - 1, at = (int)floor(fmin(fmax(x, 0.f), last) + 0.5f);
    if (at == last) return values[points - 1];
    int k = 0;
    while (at >= places[k + 1]) ++k;
    return (float)(at - places[k]) / (places[k + 1] - places[k]) * (values[k + 1] - values[k]) + values[k];
}
