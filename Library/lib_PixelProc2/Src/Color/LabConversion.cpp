#include "Library/lib_PixelProc2/Src/Color/LabConversion.h"

#include <memory>
#include <mutex>
#include <vector>

#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"
#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

constexpr FColorMatrix XYZ2RGB(3.2406, -1.5372, -0.4986, -0.9689, 1.8758, 0.0415, 0.0557, -0.204, 1.057);
constexpr FColorMatrix RGB2XYZ(0.41239558896741424, 0.3575834307637148, 0.18049264738170157, 0.21258623078559555,
                               0.7151703037034108, 0.07220049864333623, 0.019297215491746945, 0.11918386458084854,
                               0.9504971251315798);

namespace {

constexpr float kWhiteX = 0.950456f, kWhiteZ = 1.088754f;  // reference white; its Y is 1

// These name the machine's fused operations: a * b + c and c - a * b, rounded once.
Float8 MultiplyAdd(Float8 a, Float8 b, Float8 c) { return _mm256_fmadd_ps(a, b, c); }
Float8 MultiplyTake(Float8 a, Float8 b, Float8 c) { return _mm256_fnmadd_ps(a, b, c); }

// A single-precision exponent misses its fraction by a little. This is what that makes of a power of x, as a part of
// it: the difference times ln x.
Float8 ExponentError(Float8 x, float difference) {
    // The bits tell log2 x, but for an arc between the powers of 2.
    const Float8 log2 = MultiplyAdd(ToFloat8(reinterpret_cast<Int8>(x)), AllFloat8(0x1p-23f), AllFloat8(-127));
    const Float8 beyond = log2 - _mm256_floor_ps(log2);
    return MultiplyAdd(MultiplyTake(beyond, beyond, beyond), AllFloat8(0.346f), log2) * (difference * 0.6931472f);
}

// The third root, off by some units in the last place, and about 1 / root.
struct Root {
    Float8 root, inverse;

    explicit Root(Float8 x) {
        // From the exponent divided by -3, and a step that makes the error smaller.
        Float8 r = reinterpret_cast<Float8>(
            ToInt8(MultiplyTake(ToFloat8(reinterpret_cast<Int8>(x)), AllFloat8(1 / 3.f), AllFloat8(0x54A21D2A))));
        const Float8 rest = MultiplyTake(x * r * r, r, AllFloat8(1));
        const Float8 series =
            MultiplyAdd(rest, MultiplyAdd(rest, AllFloat8(14 / 81.f), AllFloat8(2 / 9.f)), AllFloat8(1 / 3.f));
        inverse = MultiplyAdd(r * rest, series, r);
        const Float8 near = x * inverse * inverse;
        root = MultiplyAdd(near * (2 / 3.f), MultiplyTake(near, inverse, AllFloat8(1)), near);
    }
};

// The curves of L*a*b*, for values above 0. What an estimate misses is worked out so exactly that the result is the
// float nearest to the true value, but for one in a thousand.

// x to the power of 0.33333334f
Float8 ThirdRoot(Float8 x) {
    const auto [root, inverse] = Root(x);
    const Float8 square = root * root, cube = square * root;
    const Float8 lost = MultiplyAdd(_mm256_fmsub_ps(root, root, square), root, _mm256_fmsub_ps(square, root, cube));
    const Float8 missing = (x - cube) - lost;
    return root + MultiplyAdd(missing, inverse * inverse * (1 / 3.f), root * ExponentError(x, 9.9341e-9f));
}

// x to the power of 0.41666666f
Float8 Encoded(Float8 x) {
    // 5/12 is 1/4 and a third of 1/2, so the cube of the result is x times its fourth root.
    const Float8 half = Sqrt8(x), quarter = Sqrt8(half), power = quarter * Root(half).root;
    const Float8 missing = InDoubles(
        [](Double4 v, Double4 q, Double4 p) { return (v * q - p * p * p) + (v - q * q * (q * q)) * q * 0.25; }, x,
        quarter, power);
    return power + power * (missing / (3 * x * quarter) + ExponentError(x, -9.9341e-9f));
}

Color8 ToCodes(const Color8& c, float most) {
    return ForChannels([most](Float8 v) { return Min8(Max8(v + 0.5f, Float8{}), AllFloat8(most + 0.5f)); }, c);
}

// Converts a band in short steps over pieces of its rows: so many pixels are under way at a time that none waits for
// the last result of another.
template <class... Steps>
void ForPieces(void* record, const Steps&... steps) {
    auto band = static_cast<PixBandRecord*>(record);
    auto source = static_cast<FPixmapTemplate<FPixelClass48RGB>*>(band->secondMap);
    auto target = static_cast<FPixmapTemplate<FPixelClass48RGB>*>(band->firstMap);
    constexpr int kPiece = 256;
    Color8 piece[kPiece / 8];
    for (int y = static_cast<int>(band->firstRow); y <= static_cast<int>(band->lastRow); ++y)
        for (int x = 0; x < source->GetCols(); x += kPiece) {
            const int count = std::min(kPiece, source->GetCols() - x);
            const FPixelClass48RGB* from = source->PixelAt(x, y);
            FPixelClass48RGB* to = target->PixelAt(x, y);
            auto run = [&](const auto& step) {
                for (int i = 0; i < count; i += 8) piece[i / 8] = step(piece[i / 8]);
            };
            for (int i = 0; i < count; i += 8) piece[i / 8] = LoadColor8(from + i, count - i);
            (run(steps), ...);
            for (int i = 0; i < count; i += 8) StoreColor8(to + i, piece[i / 8], count - i);
        }
}

// From linear RGB, which `linear` makes of codes; the numbers are the codes for one unit of L*, a* and b*.
template <class Linear>
void ToLab(void* record, const Linear& linear, float codesL, float codesA, float codesB) {
    auto curve = [](Float8 t) {
        const Float8 slope = 7.787037f * t + 0.13793103f;
        return t >= 0.008856452f ? ThirdRoot(t) : slope;
    };
    ForPieces(
        record, [&](const Color8& c) { return RGB2XYZ * ForChannels(linear, c); },
        [&](const Color8& xyz) {
            return ForChannels(curve, Color8{Divide8(xyz.r, kWhiteX), xyz.g, Divide8(xyz.b, kWhiteZ)});
        },
        [=](const Color8& f) {
            return ToCodes(
                {(116 * f.g - 16) * codesL, (f.r - f.g) * 500 * codesA + 32767, (f.g - f.b) * 200 * codesB + 32767},
                65535);
        });
}

// The other way; the numbers are the units for one code, and `encode` makes codes up to `most` of linear values.
template <class Encode>
void FromLab(void* record, float unitsL, float unitsA, float unitsB, const Encode& encode, float most) {
    auto curve = [](Float8 t) { return t >= 0.20689656f ? t * t * t : (t - 0.13793103f) * 0.12841855f; };
    ForPieces(
        record,
        [=](const Color8& lab) {
            const Float8 y = Divide8(lab.r * unitsL + 16, 116);
            return Color8{y + Divide8((lab.g - 32767) * unitsA, 500), y, y - Divide8((lab.b - 32767) * unitsB, 200)};
        },
        [&](const Color8& f) {
            const Color8 xyz = ForChannels(curve, f);
            return XYZ2RGB * Color8{xyz.r * kWhiteX, xyz.g, xyz.b * kWhiteZ};
        },
        [&](const Color8& linear) { return ToCodes(ForChannels(encode, linear), most); });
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
        record, [](Float8 code) { return Divide8(code, kLinearWhite); }, 81.915f, 27.305f, 54.61f);
}

void lab2rgb_Image(void* record) {
    FromLab(
        record, 0.012207776f, 0.03662333f, 0.018311664f, [](Float8 v) { return v * kLinearWhite; }, 65534);
}

void rgb2lab_Image_MXD(void* record) {
    const float scale = FullScale(record);
    const auto linear = LinearOfCodes(scale);
    ToLab(
        record, [table = linear->data()](Float8 code) { return Gather8(table, ToInt8(code)); }, scale / 200,
        scale / 600, scale / 300);
}

void lab2rgb_Image_MXD(void* record) {
    const float scale = FullScale(record);
    FromLab(
        record, 200 / scale, 600 / scale, 300 / scale, [scale](Float8 v) { return Only8(v > 0, Encoded(v)) * scale; },
        65535);
}

}  // namespace FPixelProc2
