// Stage 3, as far as it is the same for a single exposure and a composition.
#include "Common.cl"
#include "Lab.cl"
#include "LocalContrast.cl"
#include "PixAdaptLUT.cl"
#include "Sharpen.cl"

// Makes a picture black and white. The shares add up to 1.
kernel void Zt7ColorMixing(global ushort* image, float red, float green, float blue) {
    const size_t i = PixelIndex();
    const float3 c = convert_float3(vload3(i, image));
    vstore3((ushort3)(convert_ushort_sat(c.x * red + c.y * green + c.z * blue)), i, image);
}
