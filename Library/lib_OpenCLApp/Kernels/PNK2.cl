// Stage 2 of a single exposure.
#include "Common.cl"

// White balance has been applied; the capture's ISO has not.
kernel void ApplyISOGain(global float* out, global const float* in, float gain) {
    const size_t i = PixelIndex();
    for (int c = 0; c < 3; ++c) out[3 * i + c] = in[3 * i + c] * gain;
}
