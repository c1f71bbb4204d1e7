#include "Library/lib_PixelProc2/Src/Color/LabConversion.h"

#include <vector>

#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

const double XYZ2RGB[9] = {3.2406, -1.5372, -0.4986, -0.9689, 1.8758, 0.0415, 0.0557, -0.204, 1.057};
const double RGB2XYZ[9] = {0.41239558896741424,  0.3575834307637148,  0.18049264738170157,
                           0.21258623078559555,  0.7151703037034108,  0.07220049864333623,
                           0.019297215491746945, 0.11918386458084854, 0.9504971251315798};

namespace {

constexpr float kFullScale = 16383;
constexpr float kWhiteX = 0.950456f, kWhiteZ = 1.088754f;  // reference white; its Y is 1
constexpr int kCodes = 65536;

// Rows are worked on in pieces, plane by plane, so that each step runs in vector lanes.
constexpr int kPiece = 256;
struct Planes {
    float a[kPiece], b[kPiece], c[kPiece];
};

void Multiply(const double (&m)[9], Planes& v) {
    for (int i = 0; i < kPiece; ++i) {
        double a = v.a[i], b = v.b[i], c = v.c[i];
        v.a[i] = static_cast<float>(m[0] * a + m[1] * b + m[2] * c);
        v.b[i] = static_cast<float>(m[3] * a + m[4] * b + m[5] * c);
        v.c[i] = static_cast<float>(m[6] * a + m[7] * b + m[8] * c);
    }
}

// Calls convert(planes) for each piece of the band, between `load(pixel, planes, i)` and `store(planes, i, pixel)`.
template <class Load, class Convert, class Store>
void ForPieces(void* record, Load load, Convert convert, Store store) {
    auto band = static_cast<PixBandRecord*>(record);
    auto source = static_cast<FPixmapTemplate<FPixelClass48RGB>*>(band->secondMap);
    auto target = static_cast<FPixmapTemplate<FPixelClass48RGB>*>(band->firstMap);
    Planes planes{};
    for (uint32_t y = band->firstRow; y <= band->lastRow; ++y)
        for (int x = 0; x < source->GetCols(); x += kPiece) {
            int count = std::min(kPiece, source->GetCols() - x);
            const FPixelClass48RGB* from = source->PixelAt(x, static_cast<int>(y));
            for (int i = 0; i < count; ++i) load(from[i], planes, i);
            convert(planes);
            FPixelClass48RGB* to = target->PixelAt(x, static_cast<int>(y));
            for (int i = 0; i < count; ++i) store(planes, i, to[i]);
        }
}

// `linear` holds the linear value of each RGB code, the others the codes for one unit of L*, a* and b*.
void ToLab(void* record, const std::vector<float>& linear, float codesL, float codesA, float codesB) {
    auto encode = [](float(&values)[kPiece], float white) {
        for (float& v : values) {
            float t = v / white;
            v = t >= 0.008856452f ? Power(t, 0.33333334f) : 7.787037f * t + 0.13793103f;
        }
    };
    auto code = [](float value) { return static_cast<uint16_t>(Limit(value + 0.5f, 0.f, 65535.f)); };
    ForPieces(
        record,
        [table = linear.data()](const FPixelClass48RGB& rgb, Planes& v, int i) {
            v.a[i] = table[rgb.r], v.b[i] = table[rgb.g], v.c[i] = table[rgb.b];
        },
        [=](Planes& v) {
            Multiply(RGB2XYZ, v);
            encode(v.a, kWhiteX);
            encode(v.b, 1);
            encode(v.c, kWhiteZ);
        },
        [=](const Planes& v, int i, FPixelClass48RGB& lab) {
            lab.r = code((116 * v.b[i] - 16) * codesL);
            lab.g = code((v.a[i] - v.b[i]) * 500 * codesA + 32767);
            lab.b = code((v.b[i] - v.c[i]) * 200 * codesB + 32767);
        });
}

// The other way: units for one code; `encode` makes RGB codes of linear values, `most` is the largest.
template <class Encode>
void FromLab(void* record, float unitsL, float unitsA, float unitsB, Encode encode, float most) {
    auto decode = [](float(&values)[kPiece], float white) {
        for (float& t : values) t = (t >= 0.20689656f ? t * t * t : (t - 0.13793103f) * 0.12841855f) * white;
    };
    auto code = [most](float value) { return static_cast<uint16_t>(Limit(value + 0.5f, 0.f, most + 0.5f)); };
    ForPieces(
        record,
        [=](const FPixelClass48RGB& lab, Planes& v, int i) {
            v.b[i] = (lab.r * unitsL + 16) / 116;
            v.a[i] = v.b[i] + (lab.g - 32767) * unitsA / 500;
            v.c[i] = v.b[i] - (lab.b - 32767) * unitsB / 200;
        },
        [=](Planes& v) {
            decode(v.a, kWhiteX);
            decode(v.b, 1);
            decode(v.c, kWhiteZ);
            Multiply(XYZ2RGB, v);
            for (auto plane : {&v.a, &v.b, &v.c})
                for (float& value : *plane) value = encode(value);
        },
        [=](const Planes& v, int i, FPixelClass48RGB& rgb) {
            rgb.r = code(v.a[i]), rgb.g = code(v.b[i]), rgb.b = code(v.c[i]);
        });
}

float FullScale(void* record) {
    return static_cast<LCEData*>(static_cast<PixBandRecord*>(record)->params)->m_fSaturationLevel;
}

}  // namespace

namespace FPixelProc2 {

void rgb2lab_Image(void* record) {
    std::vector<float> linear(kCodes);
    for (int i = 0; i < kCodes; ++i) linear[i] = static_cast<float>(i) / kFullScale;
    ToLab(record, linear, 81.915f, 27.305f, 54.61f);
}

void lab2rgb_Image(void* record) {
    FromLab(
        record, 0.012207776f, 0.03662333f, 0.018311664f, [](float v) { return v * kFullScale; }, 65534);
}

void rgb2lab_Image_MXD(void* record) {
    float scale = FullScale(record);
    std::vector<float> linear(kCodes);
    for (int i = 1; i < kCodes; ++i) linear[i] = Power(static_cast<float>(i) / scale, 2.4f);
    ToLab(record, linear, scale / 200, scale / 600, scale / 300);
}

void lab2rgb_Image_MXD(void* record) {
    float scale = FullScale(record);
    auto encode = [scale](float v) { return v > 0 ? Power(v, 0.41666666f) * scale : 0; };
    FromLab(record, 200 / scale, 600 / scale, 300 / scale, encode, 65535);
}

}  // namespace FPixelProc2
