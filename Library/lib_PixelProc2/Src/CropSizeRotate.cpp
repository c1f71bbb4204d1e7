/*
 * Crops, scales and turns a picture by quarter turns, working out for each target pixel where it
 * lies in the source. Placement turns the rectangle, output size, crop and rotation into a start
 * and a step for the output's columns and rows. Render then copies pixel by pixel or, if sizes
 * differ, blends 4 x 4 source pixels with weights from MakeInterpKernel; Conversion and the
 * callers' `store` and `outside` fit the result to the target's pixel type. CutAndTurn takes the
 * copying way alone. A target holds just the crop, so its pixel 0, 0 is the crop's top left
 * corner.
 */
#include "Library/lib_PixelProc2/Src/CropSizeRotate.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>
#include <vector>

#include "Library/lib_PixelProc2/Src/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Lanes.h"
#include "Library/lib_PixelProc2/Src/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

// Returns 256 sets of 16 weights, ordered by vertical phase, horizontal phase, tap row and tap
// column. Both scales must be above 0, since a scale of 0 makes the sinc 0 / 0.
std::unique_ptr<float[]> MakeInterpKernel(double scaleX, double scaleY) {
    constexpr double kPi = 3.14159;
    // A faded sinc of the distance in source pixels.
    struct Curve {
        double frequency, fade, power;
        // The smallest distance used is 1/32, so `phase` doesn't become 0. In the far corners of
        // the round kernel the cosine drops below 0 (fade 0.22 at distance 2.78); it is cut to 0
        // there because a negative base with a fractional power gives NaN.
        double operator()(double distance) const {
            double phase = kPi * frequency * distance;
            return std::sin(phase) / phase * std::pow(std::max(0.0, std::cos(kPi * fade * distance)), power);
        }
    };
    // The distances of a tap along one axis are the odd multiples of 1/32 below 2; `raw` holds the weight of each pair.
    constexpr int kDistances = 32;
    auto distance = [](int i) { return (2 * i + 1) / 32.0; };
    double raw[kDistances][kDistances];
    double ratio = scaleX / scaleY;
    // Nearly equal scales share one round curve made for their mean: 0.5 and 0.52 have the ratio
    // 0.96 and use 0.51. Otherwise each axis has its own curve and a weight is the product of two.
    if (ratio > 0.9 && ratio < 1.1) {
        double s = (scaleX + scaleY) / 2;
        // At s = 1 this gives frequency 0.86, fade 0.22 and power 1.6, at s = 0.5 frequency 0.43
        // and power 0.8. The lower frequency widens the sinc, which averages away detail too fine
        // for the smaller output.
        Curve radial{std::min({0.86 * s, 0.43 * (s + 1), 0.88}), 0.25 * std::min(std::pow(s, 0.25), 0.88),
                     std::clamp(1.6 * s, 0.7, 1.6)};
        for (int y = 0; y < kDistances; ++y)
            for (int x = 0; x < kDistances; ++x)
                raw[y][x] = radial(std::sqrt(distance(x) * distance(x) + distance(y) * distance(y)));
    } else {
        auto alongAxis = [](double s) {
            return Curve{std::min(0.94 * s, 1.0), 0.25 * std::min(std::pow(s, 0.25), 0.9), std::min(2 * s, 2.0)};
        };
        // The axis with the larger scale is capped at 1.1 and the other at 0.8, so scales 2 and 1
        // get the curves for 1.1 and 0.8.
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
            // Tap i lies in row i / 4 and column i % 4. Phase 3, for example, means f = 7/32 and
            // picks the indices 19, 3, 12 and 28, which are the distances 39/32, 7/32, 25/32 and
            // 57/32.
            for (int i = 0; i < 16; ++i) sum += weights[i] = raw[index(phaseY, i / 4)][index(phaseX, i % 4)];
            // Each set adds up to 1 apart from rounding, so an even area keeps its value whatever
            // the phase.
            for (double weight : weights) *out++ = static_cast<float>(weight * (1 / sum));
        }
    return kernel;
}

namespace {

// How the columns or the rows of the crop step through the source. Positions count in 1/65536 of a source pixel.
struct Steps {
    // A negative step walks through the source backwards. 32 bits would overflow from pixel 32768
    // on.
    int64_t start, step;
    int length;  // of the source on this way

    int64_t At(int i) const { return start + step * i; }
    // The shift rounds down for negative positions too, so a place just before the source is pixel
    // -1 and not 0.
    int PixelAt(int i) const { return static_cast<int>(At(i) >> 16); }
    // The upper four bits of the fraction choose the phase: 2.7 pixels are 176947, which gives
    // pixel 2 and place 11.
    int PlaceAt(int i) const { return static_cast<int>(At(i) >> 12 & 15); }  // between two pixels
    // A blend reads from one pixel before the position to two after it. With a length of 10 the
    // pixels 2 to 7 pass, and the last tap of pixel 7 is pixel 9; a length below 5 lets none pass.
    bool IsInside(int i) const { return At(i) >= 2 << 16 && At(i) < (length - 2ll) << 16; }
};

// `width`, `scaleX` and `scaleY` follow the source's axes, `cols` and `rows` those of the output.
// The rotation must be a multiple of 90, which both users check before they build one.
struct Placement {
    bool turned, scaled;
    int width;                      // of the output, counted along the rows of the source
    double scaleX = 1, scaleY = 1;  // output pixels per source pixel
    Steps cols, rows;

    Placement(FPixmap const& source, FRect const& rect, FSize const& output, FRect const& crop, unsigned int rotation)
        : turned(rotation % 180 != 0), width(turned ? output.GetRows() : output.GetCols()) {
        // For a quarter turn an output of 300 columns and 200 rows counts as width 200 and height
        // 300, so that it compares with the unturned rectangle.
        int height = turned ? output.GetCols() : output.GetRows();
        scaled = width != rect.GetCols() || height != rect.GetRows();
        if (scaled) {
            scaleX = static_cast<double>(width) / rect.GetCols();
            scaleY = static_cast<double>(height) / rect.GetRows();
        }
        // Going from 100 source columns to 50 has scale 0.5 and step 131072, two source pixels.
        // Cutting off the step's fraction can only shorten the way, so rounding doesn't carry it
        // past the rectangle's end.
        auto steps = [](int first, int last, bool backwards, double scale, int length) -> Steps {
            auto step = static_cast<int64_t>(65536 / scale);
            return {(backwards ? last : first) * 65536ll, backwards ? -step : step, length};
        };
        // One quarter reverses y and lets the output's columns run along it: the top output row is
        // the source's left column read upwards, a clockwise turn. Three quarters reverse x
        // instead, two reverse both.
        unsigned int quarters = rotation / 90 % 4;
        Steps x = steps(rect.GetX0(), rect.GetX1(), quarters >= 2, scaleX, source.GetCols());
        Steps y = steps(rect.GetY0(), rect.GetY1(), quarters == 1 || quarters == 2, scaleY, source.GetRows());
        cols = turned ? y : x;
        rows = turned ? x : y;
        // The crop is given in output coordinates, so the starts can move to it only after x and y
        // have been assigned to columns and rows. From here on index 0 is the crop's first column
        // or row.
        cols.start = cols.At(crop.GetLeft());
        rows.start = rows.At(crop.GetTop());
    }
};

// Calls row(y, first column, end column) for the whole crop. A turned row runs down the source, so it comes in pieces
// whose source lines stay in the cache for the next row.
template <class Row>
void ForRowPieces(Placement const& place, FRect const& crop, Row const& row) {
    if (crop.IsEmpty()) return;
    int piece = place.turned ? 128 : crop.GetCols();
    // The last row of a band belongs to it, hence the `<=`. Bands may run at the same time, so
    // `row` may write nothing but its own piece of the target.
    ForRowBands(static_cast<uint32_t>(crop.GetRows()), NumSysCores(), [&](int firstRow, int lastRow) {
        for (int x = 0; x < crop.GetCols(); x += piece)
            for (int y = firstRow; y <= lastRow; ++y) row(y, x, std::min(x + piece, crop.GetCols()));
    });
}

// Copies without scaling. `copy` makes a target pixel of a source pixel.
template <class Source, class Target, class Copy>
void CopyTurned(FPixmapTemplate<Source> const& source, Placement const& place, FRect const& crop,
                FPixmapTemplate<Target> const& target, Copy const& copy) {
    // Without scaling a step is exactly one pixel forwards or backwards, so an unturned row needs
    // only its first source pixel and then counts up or down. Nothing here compares positions with
    // the source's size: the whole crop must lie in it.
    ForRowPieces(place, crop, [&](int y, int first, int end) {
        Target* to = target.GetRowPtr(y);
        if (place.turned) {
            for (int x = first; x < end; ++x)
                copy(to[x], *source.PixelAt(place.rows.PixelAt(y), place.cols.PixelAt(x)));
        } else {
            Source const* from = source.PixelAt(place.cols.PixelAt(0), place.rows.PixelAt(y));
            if (place.cols.step > 0)
                for (int x = first; x < end; ++x) copy(to[x], from[x]);
            else
                for (int x = first; x < end; ++x) copy(to[x], from[-x]);
        }
    });
}

// Tells pictures with one sample per pixel from those with several, by size alone.
template <class Pixel>
constexpr bool kIsPlane = sizeof(Pixel) == sizeof(typename Pixel::Sample);

// The 4 x 4 pixels around a position, and the weights of all their samples.
template <class Sample>
struct Taps {
    // The upper left of the 4 x 4 pixels, one row and one column before the position's own pixel.
    Sample const* samples;
    float const* weights;
};

// Blends four pixels, which stand in the lanes of the result; one sum for each channel. The products are single
// precision; `Sum` is what they add up in.
template <class Sum, size_t kChannels, class Sample>
[[gnu::always_inline]] inline void Blend(Taps<Sample> const (&taps)[4], ptrdiff_t stride, Sum (&sums)[kChannels]) {
    for (int y = 0; y < 4; ++y)
        for (size_t part = 0; part < kChannels; ++part) {  // four samples of the row at a time
            // Each product vector first holds four neighbouring samples of one output pixel.
            // Transposing makes vector i hold sample i of all four output pixels, so that one
            // addition serves them together.
            Float4 products[4];
            for (int i = 0; i < 4; ++i)
                products[i] = LoadFloat4(taps[i].samples + y * stride + 4 * part) *
                              LoadFloat4(taps[i].weights + 4 * (y * kChannels + part));
            Transpose4(products);
            // The samples of a row cycle through the channels. With three channels, part 1 and i =
            // 2 is sample 6 of the row, and 6 % 3 = 0 is red.
            for (size_t i = 0; i < 4; ++i) Add(sums[(4 * part + i) % kChannels], products[i]);
        }
}

// Makes samples of computed values: whole numbers are cut off towards 0.
template <class Sample>
struct Conversion {
    static constexpr bool kWhole = std::is_integral_v<Sample>;
    double rounding = 0;
    double low = std::numeric_limits<Sample>::lowest(), high = std::numeric_limits<Sample>::max();
    // Floating point targets pass through unchanged, without `rounding`, unless a caller switches
    // this on.
    bool limits = kWhole;

    auto operator()(Double4 values) const {
        // The sinc has negative stretches, so a blend can overshoot the pixels it is made of;
        // limiting comes before the conversion to keep the result within the sample's range. With
        // rounding 0.5 a value of 2.6 becomes 3.1 and then 3.
        if (limits) values = Limit(values + rounding, low, high);
        if constexpr (kWhole)
            return ToInt4(values);
        else
            return values;
    }
};

// `store` puts converted values into a pixel: its three channels, or its place in a plane. `outside(pixel, x, y)` fills
// one that has no 4 x 4 pixels around its place in the source.
template <class Source, class Target, class Store, class Outside>
void Scale(FPixmapTemplate<Source> const& source, Placement const& place, FRect const& crop,
           FPixmapTemplate<Target> const& target, Conversion<typename Target::Sample> const& convert,
           Store const& store, Outside const& outside) {
    using Sample = typename Source::Sample;
    using Sum = std::conditional_t<std::is_integral_v<Sample>, Double4, Float4>;
    constexpr int kChannels = sizeof(Source) / sizeof(Sample);
    auto kernel = MakeInterpKernel(place.scaleX, place.scaleY);
    // The kernel with a weight for each sample, in the order in which a row of the output goes through it.
    std::vector<float> weights;
    weights.reserve(4096 * kChannels);
    // Sets are looked up by output row place, then column place. In a turned picture the row place
    // is the horizontal phase, so the two are swapped: row place 2 and column place 5 form i = 37
    // and take set 5 * 16 + 2 = 82. The taps within a set keep the source's order.
    for (int i = 0; i < 256; ++i)
        for (int tap = 0; tap < 16; ++tap)
            weights.insert(weights.end(), kChannels, kernel[(place.turned ? i % 16 * 16 + i / 16 : i) * 16 + tap]);

    ptrdiff_t const stride = source.GetBytesPerLine() / static_cast<ptrdiff_t>(sizeof(Sample));
    ptrdiff_t const colSamples = place.turned ? stride : kChannels, rowSamples = place.turned ? kChannels : stride;
    // Starting one pixel up and left makes the offset of a position lead straight to its first
    // tap. It is read only through positions that passed IsInside.
    auto corner = reinterpret_cast<Sample const*>(source.PixelAt(-1, -1));
    ForRowPieces(place, crop, [&](int y, int first, int end) {
        Target* to = target.GetRowPtr(y);
        auto fillOutside = [&](int x) {
            int along = place.cols.PixelAt(x), across = place.rows.PixelAt(y);
            outside(to[x], place.turned ? across : along, place.turned ? along : across);
        };
        // Positions run one way, so the inside columns form one stretch and trimming both ends
        // finds it. If the row itself is outside, the first loop fills the whole piece and nothing
        // is left to blend.
        bool rowIsInside = place.rows.IsInside(y);
        while (first < end && !(rowIsInside && place.cols.IsInside(first))) fillOutside(first++);
        while (first < end && !place.cols.IsInside(end - 1)) fillOutside(--end);
        for (int x = first; x < end; x += 4) {
            auto taps = [&](int i) -> Taps<Sample> {
                // Four pixels are computed at a time. At the end of a piece the spare lanes repeat
                // the last column, which keeps their reads inside the source, and the loops below
                // store only the real ones: with two pixels left, lanes 2 and 3 are dropped.
                int col = std::min(x + i, end - 1);
                return {corner + place.rows.PixelAt(y) * rowSamples + place.cols.PixelAt(col) * colSamples,
                        weights.data() + (place.rows.PlaceAt(y) * 16 + place.cols.PlaceAt(col)) * 16 * kChannels};
            };
            Sum sums[kChannels]{};
            Blend({taps(0), taps(1), taps(2), taps(3)}, stride, sums);
            if constexpr (kIsPlane<Source>) {
                auto values = convert(ToDouble4(sums[0]));
                for (int i = 0; i < std::min(4, end - x); ++i) store(to[x + i], values[i]);
            } else {
                auto r = convert(ToDouble4(sums[0])), g = convert(ToDouble4(sums[1])), b = convert(ToDouble4(sums[2]));
                for (int i = 0; i < std::min(4, end - x); ++i) store(to[x + i], r[i], g[i], b[i]);
            }
        }
    });
}

// Answers the output's width, measured along the source's rows, over the full image's columns if
// it scaled, and otherwise 1. A rotation that isn't a multiple of 90 throws before the target is
// touched.
template <class Source, class Target, class Store, class Outside>
double Render(char const* refusal, FPixmapTemplate<Source> const& source, FRect const& sourceRect,
              FSize const& fullImage, FSize const& output, FRect const& crop, unsigned int rotation,
              FPixmapTemplate<Target> const& target, Conversion<typename Target::Sample> const& convert,
              Store const& store, Outside const& outside) {
    if (rotation % 90) throw FExceptionPixelProc2(refusal);
    Placement place(source, sourceRect, output, crop, rotation);
    if (place.scaled) {
        Scale(source, place, crop, target, convert, store, outside);
        return static_cast<double>(place.width) / fullImage.GetCols();
    }
    // Pixels of the same type are copied as they are, so rounding and limits from `convert` apply
    // only where the type changes or the picture is scaled. `outside` isn't used on this way.
    CopyTurned(source, place, crop, target, [&](Target& to, Source const& from) {
        if constexpr (std::is_same_v<Source, Target>) {
            to = from;
        } else if constexpr (kIsPlane<Source>) {
            store(to, convert(Double4{from.v})[0]);
        } else {
            auto values = convert(Double4{from.r, from.g, from.b});
            store(to, values[0], values[1], values[2]);
        }
    });
    return 1;
}

template <class Source, class Target>
double RenderColor(char const* refusal, FPixmapTemplate<Source> const& source, FRect const& sourceRect,
                   FSize const& fullImage, FSize const& output, FRect const& crop, unsigned int rotation, bool clamp,
                   FPixmapTemplate<Target> const& target) {
    using Sample = typename Target::Sample;
    constexpr bool kWhole = Conversion<Sample>::kWhole;
    Conversion<Sample> convert;
    if (kWhole) convert.rounding = 0.5;
    // Applies to floating point targets as well, which have no limits otherwise.
    if (clamp) convert.low = 0, convert.high = 32767, convert.limits = true;
    auto store = [](Target& to, auto r, auto g, auto b) {
        to.r = static_cast<Sample>(r), to.g = static_cast<Sample>(g), to.b = static_cast<Sample>(b);
    };
    // Pixels too near the source's edge for a blend get a fixed colour: 8000, 0, 0 in whole
    // numbers and 0, 0, 0 in floating point.
    auto outside = [](Target& to, int, int) { to.r = kWhole ? 8000 : 0, to.g = to.b = 0; };
    return Render(refusal, source, sourceRect, fullImage, output, crop, rotation, target, convert, store, outside);
}

}  // namespace

namespace FPixelProc2 {

template <class Source, class Target>
double CropSizeRotateZt6(FPixmapTemplate<Source> const* source, FRect sourceRect, FSize fullImage, FSize output,
                         FRect crop, unsigned int rotation, bool clamp, FPixmapTemplate<Target>* target) {
    return RenderColor("CropSizeRotateZt6: rotation is not multiple of 90 degrees.", *source, sourceRect, fullImage,
                       output, crop, rotation, clamp, *target);
}

// Its Conversion keeps the default rounding of 0, so a value of 2.9 becomes 2 in a whole-number
// target.
template <class Source, class Target>
void CropSizeRotateMono(FPixmapTemplate<Source> const* source, FRect sourceRect, FSize fullImage, FSize output,
                        FRect crop, unsigned int rotation, FPixmapTemplate<Target>* target) {
    using Sample = typename Target::Sample;
    // In a target with three channels only `b` is written; `r` and `g` keep what they held.
    auto store = [](Target& to, auto value) {
        if constexpr (kIsPlane<Target>)
            to.v = static_cast<Sample>(value);
        else
            to.b = static_cast<Sample>(value);
    };
    // A floating point plane repeats the nearest source pixel beyond the area that can be blended,
    // other targets get 8000.
    auto outside = [=](Target& to, int x, int y) {
        if constexpr (std::is_same_v<Target, FPixelClassFlt32Mono>)
            to = *source->PixelAt(std::clamp(x, 0, source->GetCols() - 1), std::clamp(y, 0, source->GetRows() - 1));
        else
            store(to, 8000);
    };
    Render("CropSizeRotateMono: rotation is not multiple of 90 degrees.", *source, sourceRect, fullImage, output, crop,
           rotation, *target, Conversion<Sample>(), store, outside);
}

// Renders first and then works through the target in place: it writes the toned luma, tones each
// channel and raises green where it exceeds both red and blue. Target and luma need room for the
// whole crop.
double CropSizeRotateMore(FPixmapTemplate<FPixelClass48SRGB> const* source, FRect sourceRect, FSize fullImage,
                          FSize output, FRect crop, unsigned int rotation,
                          FLUTTemplate<short, FColorInt16> const* curve, FPixmapTemplate<FPixelClass48SRGB>* target,
                          FPixmapTemplate<FPixelClass16SMono>* luma, double strength, int range, int) {
    double factor = RenderColor("CropSizeRotateMore: rotation is not multiple of 90 degrees.", *source, sourceRect,
                                fullImage, output, crop, rotation, false, *target);
    double lift[1000];
    // An S-shaped rise from nearly 0 to about `range`, with half of it at an excess of 160. `range
    // / 2` is a whole-number division, so an odd range counts as the even one below.
    for (int i = 0; i < 1000; ++i) lift[i] = (std::tanh(i / 40.0 - 4) + 1) * (range / 2);
    auto liftOf = [&](int excess) { return excess < 0 ? 0 : lift[std::min(excess, 999)]; };
    // The mask wraps every value, negative ones too, into the table instead of limiting it.
    auto toned = [&](int value) { return curve->GetData()[static_cast<uint32_t>(value) & curve->GetMask()]; };
    auto const scale = static_cast<uint32_t>(static_cast<int>(16384 * strength));
    for (int y = 0; y < crop.GetRows(); ++y)
        for (int x = 0; x < crop.GetCols(); ++x) {
            FPixelClass48SRGB& pixel = *target->PixelAt(x, y);
            // Taken from the rendered channels before they are toned and overwritten below. The
            // weights add up to 16383 of 16384 and 8192 rounds: three channels of 1000 give 1000.
            luma->PixelAt(x, y)->v = toned((5734 * pixel.r + 9011 * pixel.g + 1638 * pixel.b + 8192) >> 14);
            int r = toned(pixel.r), g = toned(pixel.g), b = toned(pixel.b);
            // A factor of 0 leaves green alone unless it is at least as large as both others. With
            // range 100 and both excesses 160 the factors are 50 and 50, the product 2500.
            auto both = static_cast<uint32_t>(liftOf(g - r) * liftOf(g - b));
            // At strength 1 the scale is 16384 and the 2500 are added whole. The product is held
            // in 32 bits, so at that strength `range` has to stay below 512.
            int lifted = g + static_cast<int>(both * scale >> 14);
            pixel = {{static_cast<short>(r), static_cast<short>(std::min(lifted, 32767)), static_cast<short>(b)}};
        }
    return factor;
}

namespace {

// Leaves the target untouched, without an exception, for a rotation that is no multiple of 90 or
// is 360 and more.
template <class Pixel>
void CutAndTurn(FPixmapTemplate<Pixel> const& source, FPixmapTemplate<Pixel> const& target, FRect const& crop,
                FRect inner, unsigned int rotation) {
    if (rotation % 90 || rotation >= 360) return;
    FSize size(crop.GetCols(), crop.GetRows());
    FRect all(0, 0, size.GetCols(), size.GetRows());
    bool turned = rotation % 180 != 0;
    // Only the position of `inner` counts. Its size is replaced by that of the crop, exchanged for
    // a quarter turn, so Placement finds nothing to scale and CopyTurned will do.
    inner.SetCols(turned ? size.GetRows() : size.GetCols());
    inner.SetRows(turned ? size.GetCols() : size.GetRows());
    CopyTurned(source, Placement(source, inner, size, all, rotation), all, target,
               [](Pixel& to, Pixel const& from) { to = from; });
}

}  // namespace

// The message is printed even if the rotation was refused and nothing was copied.
template <class Pixel>
void DeleteMarginLoupeLuma(FPixmapTemplate<Pixel> const* source, FPixmapTemplate<Pixel>* target, FRect crop,
                           FRect inner, unsigned int rotation) {
    CutAndTurn(*source, *target, crop, inner, rotation);
    FDebugPrintf("Delete Margin of Loupe area \n");
}

template <class Pixel>
void DeleteMarginLoupeChroma(FPixmapTemplate<Pixel> const* source, FPixmapTemplate<Pixel>* target, FRect crop,
                             FRect inner, unsigned int rotation) {
    CutAndTurn(*source, *target, crop, inner, rotation);
    FDebugPrintf("Detect Margin of Loupe area \n");
}

// The templates are defined in this source file, so other files can link only the pairs
// instantiated here; a new pair of pixel types needs a line of its own.
#define COLOR(Source, Target)                                                                                     \
    template double CropSizeRotateZt6(FPixmapTemplate<Source> const*, FRect, FSize, FSize, FRect, unsigned, bool, \
                                      FPixmapTemplate<Target>*)
COLOR(FPixelClassFlt32RGB, FPixelClassFlt32RGB);
COLOR(FPixelClassFlt32RGB, FPixelClass48SRGB);
COLOR(FPixelClass48SRGB, FPixelClass48SRGB);
COLOR(FPixelClass48RGB, FPixelClass48RGB);
#define MONO(Source, Target)                                                                               \
    template void CropSizeRotateMono(FPixmapTemplate<Source> const*, FRect, FSize, FSize, FRect, unsigned, \
                                     FPixmapTemplate<Target>*)
MONO(FPixelClass8Mono, FPixelClass8Mono);
MONO(FPixelClass16SMono, FPixelClass16SMono);
MONO(FPixelClassFlt32Mono, FPixelClassFlt32Mono);
MONO(FPixelClassFlt32Mono, FPixelClass48SRGB);
MONO(FPixelClassFlt32Mono, FPixelClass48RGB);
MONO(FPixelClassFlt32Mono, FPixelClassFlt32RGB);
#define LOUPE(name, Pixel) \
    template void name(FPixmapTemplate<Pixel> const*, FPixmapTemplate<Pixel>*, FRect, FRect, unsigned)
LOUPE(DeleteMarginLoupeLuma, FPixelClass16SMono);
LOUPE(DeleteMarginLoupeLuma, FPixelClassFlt32Mono);
LOUPE(DeleteMarginLoupeChroma, FPixelClass48RGB);
LOUPE(DeleteMarginLoupeChroma, FPixelClass48SRGB);

}  // namespace FPixelProc2
