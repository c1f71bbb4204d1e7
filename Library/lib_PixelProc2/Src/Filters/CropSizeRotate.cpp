/*
 * Crops, scales, turns and converts pictures. A `Placement` turns the rectangles, the output size
 * and the rotation into fixed-point steps through the source. `Render` then copies pixels if the
 * sizes agree; otherwise `Scale` fills the edges and blends 4 x 4 source pixels for each place
 * inside, four output rows at a time, with weights from `MakeInterpKernel`. The functions for
 * colour and mono differ in what they put at the edges, and `CropSizeRotateMore` goes over the
 * finished target once more with a tone curve. The loupe functions copy without scaling.
 */
#include "Library/lib_PixelProc2/Src/Filters/CropSizeRotate.h"

#include <algorithm>
#include <cmath>
#include <type_traits>
#include <utility>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

// Returns 4096 weights: 16 vertical phases, in each of them 16 horizontal ones, and for each pair
// 4 x 4 taps, row by row. `RowWeights` relies on this order when it steps by 256 and 16.
std::unique_ptr<float[]> MakeInterpKernel(double scaleX, double scaleY) {
    constexpr double kPi = 3.14159;
    // A faded sinc of the distance in source pixels.
    struct Curve {
        double frequency, fade, power;
        double operator()(double distance) const {
            // The phase is never 0 for a positive scale, as the smallest distance is 1/32, so the
            // division needs no special case.
            double phase = kPi * frequency * distance;
            // Taps in the corners can lie beyond the point where the cosine turns negative: at a
            // scale of 1 the fade is 0.22, and the largest distance, about 2.78, gives an angle of
            // 0.61 pi. Cutting off at 0 ends the curve there and keeps `std::pow` from a negative
            // base with a broken exponent, which would give NaN.
            return std::sin(phase) / phase * std::pow(std::max(0.0, std::cos(kPi * fade * distance)), power);
        }
    };
    // The distances of a tap along one axis are the odd multiples of 1/32 below 2; `raw` holds the weight of each pair.
    constexpr int kDistances = 32;
    auto distance = [](int i) { return (2 * i + 1) / 32.0; };
    double raw[kDistances][kDistances];
    // Nearly equal scales get one curve of the straight distance, the same in all directions.
    // Otherwise each axis has a curve of its own, and the weight is their product.
    double ratio = scaleX / scaleY;
    if (ratio > 0.9 && ratio < 1.1) {
        double s = (scaleX + scaleY) / 2;
        // A smaller scale lowers the frequency and so widens the curve, which smooths more when
        // shrinking: the frequency is 0.86 at a scale of 1 and 0.43 at 0.5.
        Curve radial{std::min({0.86 * s, 0.43 * (s + 1), 0.88}), 0.25 * std::min(std::pow(s, 0.25), 0.88),
                     std::clamp(1.6 * s, 0.7, 1.6)};
        for (int y = 0; y < kDistances; ++y)
            for (int x = 0; x < kDistances; ++x)
                raw[y][x] = radial(std::sqrt(distance(x) * distance(x) + distance(y) * distance(y)));
    } else {
        auto alongAxis = [](double s) {
            return Curve{std::min(0.94 * s, 1.0), 0.25 * std::min(std::pow(s, 0.25), 0.9), std::min(2 * s, 2.0)};
        };
        // The axis with the larger scale counts as 1.1 at most, the other one as 0.8 at most.
        // Scales of 3 and 2 thus give frequencies of 1 and 0.752.
        Curve alongX = alongAxis(std::min(scaleX, scaleX >= scaleY ? 1.1 : 0.8));
        Curve alongY = alongAxis(std::min(scaleY, scaleX >= scaleY ? 0.8 : 1.1));
        for (int y = 0; y < kDistances; ++y)
            for (int x = 0; x < kDistances; ++x) raw[y][x] = alongY(distance(y)) * alongX(distance(x));
    }

    // Distances of the four taps of a phase, as indices: 1 + f, f, 1 - f and 2 - f with f = (phase + 0.5) / 16.
    auto index = [](int phase, int tap) { return tap < 2 ? 16 * (1 - tap) + phase : 16 * (tap - 1) - 1 - phase; };
    auto kernel = std::make_unique<float[]>(16 * 16 * 16);
    float* out = kernel.get();
    for (int phaseY = 0; phaseY < 16; ++phaseY)
        for (int phaseX = 0; phaseX < 16; ++phaseX) {
            double weights[16], sum = 0;
            // `i / 4` is the row of the tap and `i % 4` its column. In phase 0 the taps use the
            // indices 16, 0, 15 and 31, that is the distances 33/32, 1/32, 31/32 and 63/32.
            for (int i = 0; i < 16; ++i) sum += weights[i] = raw[index(phaseY, i / 4)][index(phaseX, i % 4)];
            // The 16 weights of a phase pair add up to 1, so a flat area keeps its value whatever
            // its place between the pixels.
            for (double weight : weights) *out++ = static_cast<float>(weight * (1 / sum));
        }
    return kernel;
}

namespace {

// How the output steps along the rows or down the columns of the source. Positions count in 1/65536 of a source pixel.
struct Steps {
    // `start` belongs to output pixel 0. `step` is negative when the source is read backwards.
    int64_t start, step;
    int count;   // of output pixels
    int length;  // of the source

    int64_t At(int i) const { return start + step * i; }
    // The shift rounds down. For a position of 150000 the pixel is 2, and the next four bits,
    // which `PlaceAt` takes, give place 4 of 16.
    int PixelAt(int i) const { return static_cast<int>(At(i) >> 16); }
    int PlaceAt(int i) const { return static_cast<int>(At(i) >> 12 & 15); }  // between two pixels
    // The taps reach from one pixel before the position to two behind it. Below `length - 2` the
    // last tap is still within the source; the lower limit leaves one pixel more than the taps
    // need.
    bool IsInside(int i) const { return At(i) >= 2 << 16 && At(i) < (length - 2ll) << 16; }
};

// Work follows the rows of the source, whatever the rotation: x counts the output pixels along them, y across.
struct Placement {
    bool turned, scaled;
    int width;                      // of the output, counted along the rows of the source
    double scaleX = 1, scaleY = 1;  // output pixels per source pixel
    Steps x, y;

    Placement(const FPixmap& source, const FRect& rect, const FSize& output, const FRect& crop, unsigned int rotation)
        : turned(rotation % 180 != 0), width(turned ? output.GetRows() : output.GetCols()) {
        int height = turned ? output.GetCols() : output.GetRows();
        // A change along one axis is enough for both to go through the interpolation.
        scaled = width != rect.GetCols() || height != rect.GetRows();
        if (scaled) {
            scaleX = static_cast<double>(width) / rect.GetCols();
            scaleY = static_cast<double>(height) / rect.GetRows();
        }
        auto steps = [](int first, int last, bool backwards, double scale, int skip, int count, int length) -> Steps {
            // The step is cut to a whole number: a scale of 0.5 gives 131072, a scale of 3 gives
            // 21845.
            int64_t step = static_cast<int64_t>(65536 / scale) * (backwards ? -1 : 1);
            // `skip` counts output pixels, so it is multiplied by the step. If the rectangle
            // begins at column 10, a scale of 0.5 and a skip of 5 start at column 20; backwards
            // from a last column 109 they start at 99.
            return {(backwards ? last : first) * 65536ll + step * skip, step, count, length};
        };
        // The crop is given in the turned output, so its axes change places to follow the rows of
        // the source.
        FRect part = turned ? FRect(crop.GetTop(), crop.GetLeft(), crop.GetBottom(), crop.GetRight()) : crop;
        // One quarter reads the rows from the last to the first, two quarters reverse both axes,
        // and three reverse only the columns. With the swap in `PixelOf`, 90 degrees turn the
        // picture clockwise. Full turns drop out.
        unsigned int quarters = rotation / 90 % 4;
        x = steps(rect.GetX0(), rect.GetX1(), quarters >= 2, scaleX, part.GetLeft(), part.GetCols(), source.GetCols());
        y = steps(rect.GetY0(), rect.GetY1(), quarters == 1 || quarters == 2, scaleY, part.GetTop(), part.GetRows(),
                  source.GetRows());
    }
    template <class Target>
    Target& PixelOf(const FPixmapTemplate<Target>& target, int atX, int atY) const {
        // A row of the source runs down a column of the target when turned.
        return turned ? *target.PixelAt(atY, atX) : *target.PixelAt(atX, atY);
    }
};

// Spreads an area over the cores. Turned rows run down the target, so they come in pieces whose lines stay in the cache
// for the next rows.
template <class Work>
void ForTiles(const Placement& place, const FRect& area, const Work& work) {
    // `FillEdges` may leave no area inside.
    if (area.IsEmpty()) return;
    const int width = place.turned ? 512 : area.GetCols();
    ForRowBands(static_cast<uint32_t>(area.GetRows()), NumSysCores(), [&](int first, int last) {
        // Bands tell their last row, while rectangles end behind it, hence the 1 added to the
        // bottom. A turned row of 1200 pixels comes in pieces of 512, 512 and 176.
        for (int x = area.GetLeft(); x < area.GetRight(); x += width)
            work(FRect(x, area.GetTop() + first, std::min(x + width, area.GetRight()), area.GetTop() + last + 1));
    });
}

// Copies without scaling. `copy` makes a target pixel of a source pixel.
template <class Source, class Target, class Copy>
void CopyTurned(const FPixmapTemplate<Source>& source, const Placement& place, const FPixmapTemplate<Target>& target,
                const Copy& copy) {
    ForTiles(place, FRect(0, 0, place.x.count, place.y.count), [&](const FRect& tile) {
        for (int y = tile.GetTop(); y < tile.GetBottom(); ++y) {
            // Without scaling, a step is exactly one pixel forwards or backwards, so the source
            // pixel of place 0 and an offset are enough. Nothing is checked against the edges
            // here: the wanted part must lie within the source.
            const Source* from = source.PixelAt(place.x.PixelAt(0), place.y.PixelAt(y));
            // Here source and target both run forwards along a row, and `PixelOf` need not find
            // each target pixel anew.
            if (!place.turned && place.x.step > 0) {
                Target* to = target.GetRowPtr(y);
                for (int x = tile.GetLeft(); x < tile.GetRight(); ++x) copy(to[x], from[x]);
            } else {
                for (int x = tile.GetLeft(); x < tile.GetRight(); ++x)
                    copy(place.PixelOf(target, x, y), from[place.x.step > 0 ? x : -x]);
            }
        }
    });
}

// A pixel as large as its sample has one channel. All other pictures are handled as three samples
// in a row.
template <class Pixel>
constexpr bool kIsPlane = sizeof(Pixel) == sizeof(typename Pixel::Sample);

// What goes into a target pixel: all of it, or the sample of a plane. In a colour picture that is blue.
template <class Source, class Target>
using PartOf = std::conditional_t<kIsPlane<Source>, typename Target::Sample, Target>;
template <class Target>
void Put(Target& to, const Target& pixel) {
    to = pixel;
}
// In a colour target red and green stay as they were, so a plane can be put into a picture that
// already holds something.
template <class Target>
void Put(Target& to, typename Target::Sample sample) {
    if constexpr (kIsPlane<Target>)
        to.v = sample;
    else
        to.b = sample;
}

// Fills the edges, where there are no 4 x 4 pixels around a place in the source, with what `outside(x, y)` tells.
// The result is the area inside.
template <class Target, class Outside>
FRect FillEdges(const Placement& place, const FPixmapTemplate<Target>& target, const Outside& outside) {
    // Positions only rise or only fall along an axis, so trimming both ends finds all places
    // inside. If there are none, the left or top edge moves to the far side, and the pieces below
    // still cover the whole output.
    FRect inside(0, 0, place.x.count, place.y.count);
    while (!inside.IsEmpty() && !place.x.IsInside(inside.GetX0())) inside.SetLeft(inside.GetLeft() + 1);
    while (!inside.IsEmpty() && !place.x.IsInside(inside.GetX1())) inside.SetRight(inside.GetRight() - 1);
    while (!inside.IsEmpty() && !place.y.IsInside(inside.GetY0())) inside.SetTop(inside.GetTop() + 1);
    while (!inside.IsEmpty() && !place.y.IsInside(inside.GetY1())) inside.SetBottom(inside.GetBottom() - 1);
    auto fill = [&](int left, int top, int right, int bottom) {
        for (int y = top; y < bottom; ++y)
            for (int x = left; x < right; ++x)
                Put(place.PixelOf(target, x, y), outside(place.x.PixelAt(x), place.y.PixelAt(y)));
    };
    // The rows above and below take the full width, the sides only the rows between, so no pixel
    // is filled twice.
    fill(0, 0, place.x.count, inside.GetTop());
    fill(0, inside.GetTop(), inside.GetLeft(), inside.GetBottom());
    fill(inside.GetRight(), inside.GetTop(), place.x.count, inside.GetBottom());
    fill(0, inside.GetBottom(), place.x.count, place.y.count);
    return inside;
}

// What four rows add to the weights of a place: 4 x 4 in the lanes of the rows for each place between two pixels.
struct RowWeights {
    // Sixteen taps for each of the 16 horizontal places. Lane i belongs to the i-th of the four
    // output rows, whose vertical place chooses its block of 256 weights.
    Float4 weights[256];

    RowWeights(const Placement& place, const float* kernel, const FourRows& four) {
        const float* kernels[4];
        for (int i = 0; i < 4; ++i) kernels[i] = kernel + place.y.PlaceAt(four[i]) * 256;
        ToColumns(kernels, 256, weights);
    }
    const Float4* At(int place) const { return weights + place * 16; }
};

// Blends the source pixels around the places `first` to `end` of the rows. `columns` is scratch memory.
template <class Source, class Sum>
void Blend(const FPixmapTemplate<Source>& source, const Placement& place, const FourRows& four,
           const RowWeights& weights, int first, int end, Float4* columns, Sum* sums) {
    using Sample = typename Source::Sample;
    constexpr int kChannels = kIsPlane<Source> ? 1 : 3;
    // When the source is read backwards, the first place is the rightmost one.
    const auto [left, right] = std::minmax({place.x.PixelAt(first), place.x.PixelAt(end - 1)});
    // The taps reach from `left - 1` to `right + 2`, which makes 4 pixels more than the
    // difference.
    const int length = (right - left + 4) * kChannels;
    for (int tap = 0; tap < 4; ++tap) {
        const Sample* from[4];
        for (int i = 0; i < 4; ++i) {
            // Each of the four output rows has source rows of its own; only the tap is common to
            // them. Four output rows can thus be blended in one pass, even where they share source
            // rows.
            int row = place.y.PixelAt(four[i]) - 1 + tap;
            from[i] = reinterpret_cast<const Sample*>(source.PixelAt(left - 1, row));
        }
        ToColumns(from, length, columns + tap * length);
    }
    for (int x = first; x < end; ++x) {
        const Float4* weight = weights.At(place.x.PlaceAt(x));
        // The columns begin at pixel `left - 1`, so this offset leads to the first tap and not to
        // the pixel itself.
        const Float4* column = columns + (place.x.PixelAt(x) - left) * kChannels;
        // One sum for each channel, with the four output rows in its lanes. In a colour picture i
        // = 7 is channel 1 of tap 2, as `7 % 3` and `7 / 3` tell. `length` leads to the same
        // pixels one tap row lower, and 4 to that row's weights.
        Sum sum[kChannels]{};
#pragma GCC unroll 1  // unrolled, one channel is added up after the other, and every addition waits for the last
        for (int tap = 0; tap < 4; ++tap, column += length, weight += 4)
            for (int i = 0; i < 4 * kChannels; ++i) Add(sum[i % kChannels], column[i] * weight[i / kChannels]);
        for (Sum channel : sum) *sums++ = channel;
    }
}

constexpr int kPiece = 64;  // pixels of a row that are blended at a time, at most

// Puts the sums into the target.
template <class Source, class Target, class Sum>
void PutSums(const Sum* sums, const Placement& place, const FourRows& four, int first, int end,
             const Conversion<typename Target::Sample>& convert, const FPixmapTemplate<Target>& target) {
    using Part = PartOf<Source, Target>;
    using Sample = typename Target::Sample;
    // Only whole pixels in an unturned target lie side by side as `ToRows` writes them. Single
    // samples and turned rows go through `parts` and are placed one by one.
    const bool inPlace = !place.turned && std::is_same_v<Part, Target>;
    // Has room for `kPiece` pixels per row, so `end - first` must not be larger.
    Part parts[4][kPiece];
    Sample* to[4];
    for (int i = 0; i < 4; ++i)
        to[i] = reinterpret_cast<Sample*>(inPlace ? static_cast<void*>(target.PixelAt(first, four[i])) : parts[i]);
    ToRows(sums, (end - first) * (kIsPlane<Source> ? 1 : 3), convert, to);
    if (inPlace) return;
    for (int x = first; x < end; ++x)
        for (int i = 0; i < 4; ++i) Put(place.PixelOf(target, x, four[i]), parts[i][x - first]);
}

// Integer sources are summed in double precision, float sources in single precision.
template <class Source, class Target, class Outside>
void Scale(const FPixmapTemplate<Source>& source, const Placement& place, const FPixmapTemplate<Target>& target,
           const Conversion<typename Target::Sample>& convert, const Outside& outside) {
    using Sum = std::conditional_t<std::is_integral_v<typename Source::Sample>, Double4, Float4>;
    constexpr int kChannels = kIsPlane<Source> ? 1 : 3;
    // One table serves the whole picture, and the threads only read it.
    const auto kernel = MakeInterpKernel(place.scaleX, place.scaleY);
    // With 384 bytes of a source row at a time, all that belongs to four rows stays in the cache.
    const int64_t step = std::max<int64_t>(std::abs(place.x.step), 1);
    // The larger the step, the fewer output pixels fit: with pixels of 6 bytes, 384 bytes are 64
    // source pixels, which at half size make 32 output pixels. When enlarging, `kPiece` is the
    // limit, as `sums` and `parts` have no more room.
    const int piece = static_cast<int>(std::clamp<int64_t>((384 / sizeof(Source) << 16) / step, 1, kPiece));
    // The edges are filled completely before the first tile starts, as `FillEdges` runs while the
    // arguments are worked out.
    ForTiles(place, FillEdges(place, target, outside), [&](const FRect& tile) {
        // Scratch memory of this tile, so threads don't share it. Between the outermost pixels lie
        // at most `(step * piece >> 16) + 1`, and the taps add 4. A step of 131072 and a piece of
        // 32 give room for 69 pixels per tap row, where 66 are needed.
        std::vector<Float4> columns(4 * kChannels * ((step * piece >> 16) + 5));
        Sum sums[kPiece * kChannels];
        for (int y = tile.GetTop(); y < tile.GetBottom(); y += 4) {
            const FourRows four(y, tile.GetY1());
            const RowWeights weights(place, kernel.get(), four);
            for (int x = tile.GetLeft(); x < tile.GetRight(); x += piece) {
                int end = std::min(x + piece, tile.GetRight());
                Blend(source, place, four, weights, x, end, columns.data(), sums);
                PutSums<Source>(sums, place, four, x, end, convert, target);
            }
        }
    });
}

template <class Source, class Target, class Outside>
double Render(const char* refusal, const FPixmapTemplate<Source>& source, const FRect& sourceRect,
              const FSize& fullImage, const FSize& output, const FRect& crop, unsigned int rotation,
              const FPixmapTemplate<Target>& target, const Conversion<typename Target::Sample>& convert,
              const Outside& outside) {
    // Refuses before anything is written to the target.
    if (rotation % 90) throw FExceptionPixelProc2(refusal);
    Placement place(source, sourceRect, output, crop, rotation);
    if (place.scaled) {
        Scale(source, place, target, convert, outside);
        // The width along the source rows, whether turned or not, is compared with the columns of
        // the full image and not with those of `sourceRect`. A plain copy returns 1.
        return static_cast<double>(place.width) / fullImage.GetCols();
    }
    CopyTurned(source, place, target, [&](Target& to, const Source& from) {
        using Sample = typename Target::Sample;
        // Equal types are copied as they are. Whatever is set in `convert` counts only when
        // scaling or changing the type.
        if constexpr (std::is_same_v<Source, Target>) {
            to = from;
        } else if constexpr (kIsPlane<Source>) {
            Put(to, static_cast<Sample>(convert(Double4{from.v})[0]));
        } else {
            auto values = convert(Double4{from.r, from.g, from.b});
            to.r = static_cast<Sample>(values[0]), to.g = static_cast<Sample>(values[1]),
            to.b = static_cast<Sample>(values[2]);
        }
    });
    return 1;
}

template <class Source, class Target>
double RenderColor(const char* refusal, const FPixmapTemplate<Source>& source, const FRect& sourceRect,
                   const FSize& fullImage, const FSize& output, const FRect& crop, unsigned int rotation, bool clamp,
                   const FPixmapTemplate<Target>& target) {
    Conversion<typename Target::Sample> convert;
    if (convert.kWhole) convert.before = 0.5;
    // Takes effect only through `convert`, see `Render`.
    if (clamp) convert.low = 0, convert.high = 32767, convert.limits = true;
    // Edge places get this one pixel instead of anything from the source: red 8000 with green and
    // blue 0 where `kWhole` holds, otherwise all 0. A plain copy has no such edge.
    Target marker{};
    if (convert.kWhole) marker.r = 8000;
    return Render(refusal, source, sourceRect, fullImage, output, crop, rotation, target, convert,
                  [=](int, int) { return marker; });
}

}  // namespace

namespace FPixelProc2 {

template <class Source, class Target>
double CropSizeRotateZt6(const FPixmapTemplate<Source>* source, FRect sourceRect, FSize fullImage, FSize output,
                         FRect crop, unsigned int rotation, bool clamp, FPixmapTemplate<Target>* target) {
    return RenderColor("CropSizeRotateZt6: rotation is not multiple of 90 degrees.", *source, sourceRect, fullImage,
                       output, crop, rotation, clamp, *target);
}

template <class Source, class Target>
void CropSizeRotateMono(const FPixmapTemplate<Source>* source, FRect sourceRect, FSize fullImage, FSize output,
                        FRect crop, unsigned int rotation, FPixmapTemplate<Target>* target) {
    using Sample = typename Target::Sample;
    // A float plane repeats the nearest source pixel at its edges. Other targets get the fixed
    // value, in a colour picture only in blue.
    auto outside = [=](int x, int y) {
        if constexpr (std::is_same_v<Target, FPixelClassFlt32Mono>)
            return source->PixelAt(std::clamp(x, 0, source->GetCols() - 1), std::clamp(y, 0, source->GetRows() - 1))->v;
        else
            return static_cast<Sample>(8000);
    };
    Render("CropSizeRotateMono: rotation is not multiple of 90 degrees.", *source, sourceRect, fullImage, output, crop,
           rotation, *target, Conversion<Sample>(), outside);
}

// Renders first, then works on the finished target in place: luma comes from the untoned pixel,
// the curve is applied to each channel, and green is raised where it exceeds both red and blue.
// The returned factor is that of the rendering; the last parameter is not used.
double CropSizeRotateMore(const FPixmapTemplate<FPixelClass48SRGB>* source, FRect sourceRect, FSize fullImage,
                          FSize output, FRect crop, unsigned int rotation,
                          const FLUTTemplate<short, FColorInt16>* curve, FPixmapTemplate<FPixelClass48SRGB>* target,
                          FPixmapTemplate<FPixelClass16SMono>* luma, double strength, int range, int) {
    double factor = RenderColor("CropSizeRotateMore: rotation is not multiple of 90 degrees.", *source, sourceRect,
                                fullImage, output, crop, rotation, false, *target);
    double lift[1000];
    // A smooth rise from nearly 0 to about `range`, with its middle at 160: for a range of 100,
    // `lift[160]` is 50 and `lift[999]` is 100. `range / 2` is a whole-number division.
    for (int i = 0; i < 1000; ++i) lift[i] = (std::tanh(i / 40.0 - 4) + 1) * (range / 2);
    auto liftOf = [&](int excess) { return excess < 0 ? 0 : lift[std::min(excess, 999)]; };
    auto toned = [&](int value) { return (*curve)[static_cast<uint32_t>(value)]; };
    // The strength with 14 bits behind the point, so 0.5 becomes 8192.
    const auto scale = static_cast<uint32_t>(static_cast<int>(16384 * strength));
    // The crop has the orientation of the output and its corner is the target's pixel 0, 0, so no
    // turning is needed any more.
    for (int y = 0; y < crop.GetRows(); ++y)
        for (int x = 0; x < crop.GetCols(); ++x) {
            FPixelClass48SRGB& pixel = *target->PixelAt(x, y);
            // Must come before `pixel` is overwritten below. The weights add up to 16383, and 8192
            // rounds: three channels of 1000 give 16391192, shifted 1000.
            luma->PixelAt(x, y)->v = toned((5734 * pixel.r + 9011 * pixel.g + 1638 * pixel.b + 8192) >> 14);
            int r = toned(pixel.r), g = toned(pixel.g), b = toned(pixel.b);
            // A product, so green below either of the others gets no lift at all. With a range of
            // 100 and green 160 above both, it is 50 * 50 = 2500, and a strength of 0.5 adds 1250.
            // The multiplication by `scale` has 32 bits: at a strength of 1 the product must stay
            // below 262144.
            auto both = static_cast<uint32_t>(liftOf(g - r) * liftOf(g - b));
            int lifted = g + static_cast<int>(both * scale >> 14);
            // The lift can take green beyond 16 bits, so it is limited before it is narrowed.
            pixel = {{static_cast<short>(r), static_cast<short>(std::min(lifted, 32767)), static_cast<short>(b)}};
        }
    return factor;
}

namespace {

template <class Pixel>
void CutAndTurn(const FPixmapTemplate<Pixel>& source, const FPixmapTemplate<Pixel>& target, const FRect& crop,
                FRect inner, unsigned int rotation) {
    // Unlike `Render`, this leaves the target untouched and throws nothing for a rotation that is
    // no multiple of 90, and also for 360 and above.
    if (rotation % 90 || rotation >= 360) return;
    FSize size(crop.GetCols(), crop.GetRows());
    FRect all(0, 0, size.GetCols(), size.GetRows());
    bool turned = rotation % 180 != 0;
    // `inner` gets the size of the output, with the sides swapped when turned. The scales are thus
    // 1, and only its position matters; `crop` in turn gives nothing but its size.
    inner.SetCols(turned ? size.GetRows() : size.GetCols());
    inner.SetRows(turned ? size.GetCols() : size.GetRows());
    CopyTurned(source, Placement(source, inner, size, all, rotation), target,
               [](Pixel& to, const Pixel& from) { to = from; });
}

}  // namespace

// The message is printed even when the rotation was refused and nothing was copied.
template <class Pixel>
void DeleteMarginLoupeLuma(const FPixmapTemplate<Pixel>* source, FPixmapTemplate<Pixel>* target, FRect crop,
                           FRect inner, unsigned int rotation) {
    CutAndTurn(*source, *target, crop, inner, rotation);
    FDebugPrintf("Delete Margin of Loupe area \n");
}

template <class Pixel>
void DeleteMarginLoupeChroma(const FPixmapTemplate<Pixel>* source, FPixmapTemplate<Pixel>* target, FRect crop,
                             FRect inner, unsigned int rotation) {
    CutAndTurn(*source, *target, crop, inner, rotation);
    FDebugPrintf("Detect Margin of Loupe area \n");
}

// The templates are defined in this file, so callers can link only to the pairs listed here. A new
// pair needs a line of its own.
#define COLOR(Source, Target)                                                                                     \
    template double CropSizeRotateZt6(const FPixmapTemplate<Source>*, FRect, FSize, FSize, FRect, unsigned, bool, \
                                      FPixmapTemplate<Target>*)
COLOR(FPixelClassFlt32RGB, FPixelClassFlt32RGB);
COLOR(FPixelClassFlt32RGB, FPixelClass48SRGB);
COLOR(FPixelClass48SRGB, FPixelClass48SRGB);
COLOR(FPixelClass48RGB, FPixelClass48RGB);
#define MONO(Source, Target)                                                                               \
    template void CropSizeRotateMono(const FPixmapTemplate<Source>*, FRect, FSize, FSize, FRect, unsigned, \
                                     FPixmapTemplate<Target>*)
MONO(FPixelClass8Mono, FPixelClass8Mono);
MONO(FPixelClass16SMono, FPixelClass16SMono);
MONO(FPixelClassFlt32Mono, FPixelClassFlt32Mono);
// From here on a float plane goes into the blue channel of a colour picture.
MONO(FPixelClassFlt32Mono, FPixelClass48SRGB);
MONO(FPixelClassFlt32Mono, FPixelClass48RGB);
MONO(FPixelClassFlt32Mono, FPixelClassFlt32RGB);
#define LOUPE(name, Pixel) \
    template void name(const FPixmapTemplate<Pixel>*, FPixmapTemplate<Pixel>*, FRect, FRect, unsigned)
LOUPE(DeleteMarginLoupeLuma, FPixelClass16SMono);
LOUPE(DeleteMarginLoupeLuma, FPixelClassFlt32Mono);
LOUPE(DeleteMarginLoupeChroma, FPixelClass48RGB);
LOUPE(DeleteMarginLoupeChroma, FPixelClass48SRGB);

}  // namespace FPixelProc2
