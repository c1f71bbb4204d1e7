// Pictures between 16-bit RGB and CIE L*a*b*, in place, in the rows of an area (left, top, right, bottom). The codes of
// L*a*b* are L* s / 200, a* s / 600 + 32767 and b* s / 300 + 32767, where s is the code of white. The program that
// takes this in tells how codes are encoded: its ToLinear and FromLinear get colours where white is 1.

ushort3 ToCodes(float3 color) { return convert_ushort3(clamp(color + 0.5f, 0.f, 65534.5f)); }

kernel void rgb2lab_Image(global ushort* image, float white, int4 area) {
    const int y = get_global_id(1);
    if (y < area.y || y >= area.w) return;
    const size_t i = PixelIndex();
    const float3 c = ToLinear(convert_float3(vload3(i, image)) / white);
    const float3 xyz = (float3)((0.41239559f * c.x + 0.35758343f * c.y + 0.18049265f * c.z) / 0.950456f,
                                0.21258623f * c.x + 0.7151703f * c.y + 0.0722005f * c.z,
                                (0.019297215f * c.x + 0.11918386f * c.y + 0.95049713f * c.z) / 1.088754f);
    const float3 f = select(7.787037f * xyz + 0.13793103f, cbrt(xyz), xyz >= 0.008856452f);
    const float3 lab = (float3)((116 * f.y - 16) * (white / 200), (f.x - f.y) * 500 * (white / 600) + 32767,
                                (f.y - f.z) * 200 * (white / 300) + 32767);
    vstore3(ToCodes(lab), i, image);
}

kernel void lab2rgb_Image(global ushort* image, float white, int4 area) {
    const int y = get_global_id(1);
    if (y < area.y || y >= area.w) return;
    const size_t i = PixelIndex();
    const float3 lab = convert_float3(vload3(i, image));
    const float fy = (lab.x * (200 / white) + 16) / 116;
    const float3 f =
        (float3)(fy + (lab.y - 32767) * (600 / white) / 500, fy, fy - (lab.z - 32767) * (300 / white) / 200);
    const float3 xyz =
        select((f - 0.13793103f) * 0.12841855f, f * f * f, f >= 0.20689656f) * (float3)(0.950456f, 1, 1.088754f);
    const float3 c = (float3)(3.2406f * xyz.x - 1.5372f * xyz.y - 0.4986f * xyz.z,
                              -0.9689f * xyz.x + 1.8758f * xyz.y + 0.0415f * xyz.z,
                              0.0557f * xyz.x - 0.204f * xyz.y + 1.057f * xyz.z);
    vstore3(ToCodes(FromLinear(c) * white), i, image);
}
