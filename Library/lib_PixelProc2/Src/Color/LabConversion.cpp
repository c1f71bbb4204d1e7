#include "Library/lib_PixelProc2/Src/Color/LabConversion.h"

#include <bit>
#include <cmath>
#include <memory>
#include <mutex>
#include <type_traits>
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

// Rows are worked on in pieces, plane by plane, so that each step runs in vector lanes.
constexpr int kPiece = 256, kLanes = 8;
struct Planes {
    float a[kPiece], b[kPiece], c[kPiece];
};
struct Codes {
    uint16_t a[kPiece], b[kPiece], c[kPiece];
    int32_t unsure[kPiece];  // pixels with a code that could be another, were the values worked out exactly
};

void Multiply(const double (&m)[9], Planes& v) {
    for (int i = 0; i < kPiece; ++i) {
        double a = v.a[i], b = v.b[i], c = v.c[i];
        v.a[i] = static_cast<float>(m[0] * a + m[1] * b + m[2] * c);
        v.b[i] = static_cast<float>(m[3] * a + m[4] * b + m[5] * c);
        v.c[i] = static_cast<float>(m[6] * a + m[7] * b + m[8] * c);
    }
}

// The powers that the curves of L*a*b* are made of: exact, and in a third of the time, off by a small part of their
// value.
struct Exact {
    static float ThirdRoot(float x) { return Power(x, 0.33333334f); }
    static float Encoded(float x) { return x > 0 ? Power(x, 0.41666666f) : 0; }
};
struct Quick {
    static constexpr float kRootSlack = 3e-7f, kEncodedSlack = 5e-7f;
    static float ThirdRoot(float x) {
        // 1 / root, from the exponent divided by -3 and two steps that make the error smaller.
        auto bits = static_cast<float>(std::bit_cast<int32_t>(x));
        float r = std::bit_cast<float>(0x54A21D2A - static_cast<int32_t>(bits * (1 / 3.f)));
        float rest = 1 - x * r * r * r;
        r += r * rest * (1 / 3.f + rest * (2 / 9.f + rest * (14 / 81.f)));
        float root = x * r * r;
        return root + root * (1 - root * r) * (2 / 3.f);
    }
    static float Encoded(float x) {  // 5/12 is 1/4 and a third of 1/2
        float root = std::sqrt(std::max(0.f, x));
        return std::sqrt(root) * ThirdRoot(root);
    }
};

// Cuts values off to codes, the largest of which is `most`.
template <class Value>
void Round(const Value& value, float most, int count, uint16_t* codes) {
    for (int i = 0; i < count; ++i) codes[i] = static_cast<uint16_t>(Limit(value(i) + 0.5f, 0.f, most + 0.5f));
}

// The same, marking those that are not sure when a value is off by up to `slack(i)`.
template <class Value, class Slack>
void Round(const Value& value, const Slack& slack, float most, int count, uint16_t* codes, int32_t* unsure) {
    for (int i = 0; i < count; ++i) {
        float v = Limit(value(i) + 0.5f, -0.5f, most + 0.5f);
        codes[i] = static_cast<uint16_t>(Limit(v, 0.f, most + 0.5f));
        unsure[i] |= !(std::abs(v - std::rint(v)) > slack(i));
    }
}

// Converts a band: `load(pixel, planes, i)`, `prepare(planes)`, then `curve(power, planes, count)` and `round(planes,
// count, codes)`. After quick powers, pixels whose codes are unsure take the last two steps again with exact ones.
template <class Powers, class Load, class Prepare, class Curve, class ToCodes>
void ForPieces(void* record, const Load& load, const Prepare& prepare, const Curve& curve, const ToCodes& round) {
    auto band = static_cast<PixBandRecord*>(record);
    auto source = static_cast<FPixmapTemplate<FPixelClass48RGB>*>(band->secondMap);
    auto target = static_cast<FPixmapTemplate<FPixelClass48RGB>*>(band->firstMap);
    Planes planes{}, values{};
    Codes codes;
    auto store = [&](FPixelClass48RGB* to, int i) { to->r = codes.a[i], to->g = codes.b[i], to->b = codes.c[i]; };
    for (uint32_t y = band->firstRow; y <= band->lastRow; ++y)
        for (int x = 0; x < source->GetCols(); x += kPiece) {
            const int count = std::min(kPiece, source->GetCols() - x);
            const FPixelClass48RGB* from = source->PixelAt(x, static_cast<int>(y));
            for (int i = 0; i < count; ++i) load(from[i], planes, i);
            prepare(planes);
            values = planes;
            curve(Powers(), values, kPiece);
            round(values, kPiece, codes);
            FPixelClass48RGB* to = target->PixelAt(x, static_cast<int>(y));
            for (int i = 0; i < count; ++i) store(to + i, i);

            if constexpr (std::is_same_v<Powers, Exact>) continue;
            int again[kPiece], found = 0;
            for (int i = 0; i < count; ++i) {
                again[found] = i;
                found += codes.unsure[i] != 0;
            }
            if (found == 0) continue;
            for (int i = 0; i < found; ++i) {
                values.a[i] = planes.a[again[i]];
                values.b[i] = planes.b[again[i]];
                values.c[i] = planes.c[again[i]];
            }
            const int rounded = (found + kLanes - 1) / kLanes * kLanes;
            curve(Exact(), values, rounded);
            round(values, rounded, codes);
            for (int i = 0; i < found; ++i) store(to + again[i], i);
        }
}

// `linear(code)` is the linear value of an RGB code; the others are the codes for one unit of L*, a* and b*.
template <class Linear>
void ToLab(void* record, const Linear& linear, float codesL, float codesA, float codesB) {
    ForPieces<Quick>(
        record,
        [&](const FPixelClass48RGB& rgb, Planes& v, int i) {
            v.a[i] = linear(rgb.r), v.b[i] = linear(rgb.g), v.c[i] = linear(rgb.b);
        },
        [](Planes& v) { Multiply(RGB2XYZ, v); },
        [](auto power, Planes& v, int count) {
            auto encode = [&](float* values, float white) {
                for (int i = 0; i < count; ++i) {
                    float t = values[i] / white;
                    values[i] = t >= 0.008856452f ? power.ThirdRoot(t) : 7.787037f * t + 0.13793103f;
                }
            };
            encode(v.a, kWhiteX);
            encode(v.b, 1);
            encode(v.c, kWhiteZ);
        },
        [=](const Planes& v, int count, Codes& codes) {
            // Sums near 32768 are rounded to 1/256, twice.
            constexpr float kSlack = Quick::kRootSlack, kSumSlack = 0.008f;
            std::fill_n(codes.unsure, count, 0);
            Round([&](int i) { return (116 * v.b[i] - 16) * codesL; },
                  [&](int i) { return v.b[i] * (116 * codesL * kSlack) + kSumSlack / 2; }, 65535, count, codes.a,
                  codes.unsure);
            Round([&](int i) { return (v.a[i] - v.b[i]) * 500 * codesA + 32767; },
                  [&](int i) { return (v.a[i] + v.b[i]) * (500 * codesA * kSlack) + kSumSlack; }, 65535, count, codes.b,
                  codes.unsure);
            Round([&](int i) { return (v.b[i] - v.c[i]) * 200 * codesB + 32767; },
                  [&](int i) { return (v.b[i] + v.c[i]) * (200 * codesB * kSlack) + kSumSlack; }, 65535, count, codes.c,
                  codes.unsure);
        });
}

// The other way: units for one code; `encode` makes RGB codes of linear values, `most` is the largest.
template <class Powers, class Encode>
void FromLab(void* record, float unitsL, float unitsA, float unitsB, const Encode& encode, float most) {
    auto decode = [](float(&values)[kPiece], float white) {
        for (float& t : values) t = (t >= 0.20689656f ? t * t * t : (t - 0.13793103f) * 0.12841855f) * white;
    };
    ForPieces<Powers>(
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
        },
        [=](auto power, Planes& v, int count) {
            for (float* plane : {v.a, v.b, v.c})
                for (int i = 0; i < count; ++i) plane[i] = encode(power, plane[i]);
        },
        [=](const Planes& v, int count, Codes& codes) {
            std::fill_n(codes.unsure, count, 0);
            auto plane = [&](const float* values, uint16_t* to) {
                auto value = [=](int i) { return values[i]; };
                if constexpr (std::is_same_v<Powers, Exact>)
                    Round(value, most, count, to);
                else
                    Round(
                        value, [=](int i) { return values[i] * Quick::kEncodedSlack + 0.004f; }, most, count, to,
                        codes.unsure);
            };
            plane(v.a, codes.a);
            plane(v.b, codes.b);
            plane(v.c, codes.c);
        });
}

float FullScale(void* record) {
    return static_cast<LCEData*>(static_cast<PixBandRecord*>(record)->params)->m_fSaturationLevel;
}

// The linear value of each code of gamma-encoded pictures. The first band of a picture makes the table for all.
std::shared_ptr<const std::vector<float>> LinearOfCodes(float scale) {
    static std::mutex lock;
    static std::shared_ptr<const std::vector<float>> last;
    static float lastScale;
    std::lock_guard guard(lock);
    if (!last || lastScale != scale) {
        std::vector<float> linear(65536);
        for (size_t i = 1; i < linear.size(); ++i) linear[i] = Power(static_cast<float>(i) / scale, 2.4f);
        last = std::make_shared<const std::vector<float>>(std::move(linear));
        lastScale = scale;
    }
    return last;
}

}  // namespace

namespace FPixelProc2 {

void rgb2lab_Image(void* record) {
    ToLab(
        record, [](uint16_t code) { return code / kFullScale; }, 81.915f, 27.305f, 54.61f);
}

void lab2rgb_Image(void* record) {
    FromLab<Exact>(
        record, 0.012207776f, 0.03662333f, 0.018311664f, [](auto, float v) { return v * kFullScale; }, 65534);
}

void rgb2lab_Image_MXD(void* record) {
    const float scale = FullScale(record);
    const auto linear = LinearOfCodes(scale);
    ToLab(
        record, [table = linear->data()](uint16_t code) { return table[code]; }, scale / 200, scale / 600, scale / 300);
}

void lab2rgb_Image_MXD(void* record) {
    const float scale = FullScale(record);
    auto encode = [scale](auto power, float v) { return power.Encoded(v) * scale; };
    FromLab<Quick>(record, 200 / scale, 600 / scale, 300 / scale, encode, 65535);
}

}  // namespace FPixelProc2
