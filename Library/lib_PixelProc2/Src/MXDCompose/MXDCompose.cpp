/*
 * Merges several frames into one picture, a frame a call, either as a mean weighted by noise and
 * exposure or by taking each pixel from the first frame that is not clipped there. What lasts
 * between calls is in the request's maps and factor arrays; a Composition borrows them for one
 * call. Frame 1 of the mean clears the sums and the last one divides them, so these have to come
 * first and last. The last frame also scales the result to the saturation level. Bands of colour
 * rows run in parallel, each with the luma rows that belong to it.
 */
#include "Library/lib_PixelProc2/Src/MXDCompose/MXDCompose.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <vector>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/MXDCompose/FrameWeights.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"
#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FException.h"

using namespace FPixelProc2;
using Plane = FPixmapTemplate<FPixelClassFlt32Mono>;

namespace {

// Eight neighbouring pixels, a channel in each vector. Those behind `count` are not touched.
template <class Pixel>
constexpr size_t kChannels = sizeof(Pixel) / sizeof(float);
template <class Pixel>
using Pixels8 = std::array<Float8, kChannels<Pixel>>;

Pixels8<FPixelClassFlt32RGB> Load8(const FPixelClassFlt32RGB* pixels, int count) {
    const Color8 c = LoadColor8(pixels, count);
    return {c.r, c.g, c.b};
}
Pixels8<FPixelClassFlt32Mono> Load8(const FPixelClassFlt32Mono* pixels, int count) {
    return {LoadFloat8(&pixels->v, count)};
}
void Store8(FPixelClassFlt32RGB* pixels, const Pixels8<FPixelClassFlt32RGB>& v, int count) {
    StoreColor8(pixels, {v[0], v[1], v[2]}, count);
}
void Store8(FPixelClassFlt32Mono* pixels, const Pixels8<FPixelClassFlt32Mono>& v, int count) {
    StoreFloat8(&pixels->v, v[0], count);
}

// The colours or the blue plane of a frame, and the sums that they go into.
template <class Pixel>
struct Layer {
    const FPixmapTemplate<Pixel>& frame;
    FPixmapTemplate<Pixel>& sum;
    Plane& weight;
    std::array<NoiseModelOf<double>, kChannels<Pixel>> noise;
    int scale;  // pixels for each colour pixel, across and down; the neighbours of a pixel's own kind are as far away
};

// The null pointers also steer the work: without low weights the sums are cleared first, without
// high weights they are turned into means.
struct Frame {
    double factor;
    const double* highWeights;  // null for the last frame
    const double* lowWeights;   // null for the first one
};

// Changes eight pixels of the sums after the other: `work(sum, weight, x, count)`.
template <class Pixel, class Work>
void ChangeRow(const Layer<Pixel>& layer, int y, const Work& work) {
    // The count handed on is what remains of the row and can exceed 8: 20 pixels give 20, 12 and
    // 4.
    for (int x = 0, cols = layer.sum.GetCols(); x < cols; x += 8) {
        Pixels8<Pixel> sum = Load8(layer.sum.PixelAt(x, y), cols - x);
        Float8 weight = Load8(layer.weight.PixelAt(x, y), cols - x)[0];
        work(sum, weight, x, cols - x);
        Store8(layer.sum.PixelAt(x, y), sum, cols - x);
        Store8(layer.weight.PixelAt(x, y), {weight}, cols - x);
    }
}

template <class Pixel>
void ClearRow(const FPixmapTemplate<Pixel>& map, int y) {
    std::memset(static_cast<void*>(map.GetRowPtr(y)), 0, static_cast<size_t>(map.GetCols()) * sizeof(Pixel));
}

// Adds rows of the frame to the sums, every pixel by its weight. With the last frame sums become means, and weights
// their reciprocals.
template <class Pixel>
class Adder {
public:
    // Whole vectors are stored up to the row's end, so the buffers have 8 floats to spare: with 20
    // columns the last store ends at index 23.
    Adder(const Layer<Pixel>& layer, const Frame& frame)
        : m_Layer(layer),
          m_Frame(frame),
          m_afOwn(static_cast<size_t>(layer.frame.GetCols()) + 8),
          m_afColumns(m_afOwn.size()) {}

    void Add(int y);

private:
    const float* FindBrightest(int y);
    Float8 GetLargest(int x, int y) const {
        const Pixels8<Pixel> v = Load8(m_Layer.frame.PixelAt(x, y), m_Layer.frame.GetCols() - x);
        Float8 largest = v[0];
        for (Float8 channel : v) largest = Max8(channel, largest);
        return largest;
    }

    const Layer<Pixel>& m_Layer;
    const Frame& m_Frame;
    std::vector<float> m_afOwn, m_afColumns;
};

// The largest channel of every pixel and of its neighbours. Pixels at the border have none.
template <class Pixel>
const float* Adder<Pixel>::FindBrightest(int y) {
    const int cols = m_Layer.frame.GetCols(), reach = m_Layer.scale;
    const bool inside = y >= reach && y < m_Layer.frame.GetRows() - reach;
    float *own = m_afOwn.data(), *columns = m_afColumns.data();
    for (int x = 0; x < cols; x += 8) {
        Float8 v = GetLargest(x, y);
        StoreFloat8(own + x, v);
        // The maximum of three rows for each column; the loop below joins three columns to it,
        // which covers all nine pixels. At scale 2 the neighbours are two pixels away.
        if (inside) v = Max8(GetLargest(x, y - reach), Max8(GetLargest(x, y + reach), v));
        StoreFloat8(columns + x, v);
    }
    // Reads `columns` and writes `own`, so that a maximum cannot spread further along the row.
    if (inside)
        for (int x = reach; x < cols - reach; ++x)
            own[x] = std::max({columns[x - reach], columns[x], columns[x + reach]});
    return own;
}

template <class Pixel>
void Adder<Pixel>::Add(int y) {
    if (!m_Frame.lowWeights) {
        ClearRow(m_Layer.sum, y);
        ClearRow(m_Layer.weight, y);
    }
    // Neighbours count on the bright side only: a pixel beside a clipped one loses weight too,
    // while the dark side goes by the pixel alone.
    const float* brightest = m_Frame.highWeights ? FindBrightest(y) : nullptr;
    ChangeRow(m_Layer, y, [&](Pixels8<Pixel>& sum, Float8& weightSum, int x, int count) {
        const Pixels8<Pixel> v = Load8(m_Layer.frame.PixelAt(x, y), count);
        Float8 darkest = v[0];
        for (Float8 channel : v) darkest = Min8(channel, darkest);
        Double4 weight[2];
        for (int half = 0; half < 2; ++half) {
            Double4 variance{};
            for (size_t c = 0; c < v.size(); ++c) {
                // A negative level counts as 0 for the noise alone; the sum takes it with its
                // sign.
                const Float4 level = Half8(Max8(v[c], Float8{}), half);
                const auto& [c0, c1, c2] = m_Layer.noise[c];
                variance += c0 + c1 * ToDouble4(level) + c2 * ToDouble4(level * level);  // squared as floats
            }
            // One weight serves all channels, from the sum of their variances. With table weights
            // of 1, factor 2, level 100 and variance 50 give 1 / 200 and add 1 to the sum; factor
            // 1, level 220 and variance 100 give 1 / 100 and add 2.2. The last frame makes 3.2 /
            // 0.015 of it, about 213.
            weight[half] = 1 / (m_Frame.factor * m_Frame.factor * variance);
            if (brightest)
                weight[half] *= FrameWeightsAt(m_Frame.highWeights, ToDouble4(LoadFloat4(brightest + x + 4 * half)));
            if (m_Frame.lowWeights) weight[half] *= FrameWeightsAt(m_Frame.lowWeights, ToDouble4(Half8(darkest, half)));
        }
        auto weigh = [&](Float8 level, int half) {
            return ToFloat4(ToDouble4(Half8(level, half)) * (m_Frame.factor * weight[half]));
        };
        for (size_t c = 0; c < v.size(); ++c) sum[c] += Join8(weigh(v[c], 0), weigh(v[c], 1));
        weightSum += Join8(ToFloat4(weight[0]), ToFloat4(weight[1]));
        // Only the last frame goes on. Once the weights are reciprocals, no further frame can be
        // added.
        if (brightest) return;
        weightSum = 1 / weightSum;
        for (Float8& channel : sum) channel *= weightSum;
    });
}

// The largest channel of a row between two columns, both excluded; at least 0.
float FindMaximum(const FPixmapTemplate<FPixelClassFlt32RGB>& map, int y, int left, int right) {
    // From here on `left` is the first column read and `right` the first one not read. Columns 10
    // and 20 leave 11 to 19: 27 floats, read as three vectors and three single values.
    left = std::clamp(left, -1, map.GetCols()) + 1;
    right = std::clamp(right, left, map.GetCols());
    auto from = reinterpret_cast<const float*>(map.PixelAt(left, y));
    auto end = reinterpret_cast<const float*>(map.PixelAt(right, y));
    Float8 lanes{};
    for (; end - from >= 8; from += 8) lanes = Max8(LoadFloat8(from), lanes);
    float maximum = 0;
    for (int i = 0; i < 8; ++i) maximum = std::max(maximum, lanes[i]);
    for (; from < end; ++from) maximum = std::max(maximum, *from);
    return maximum;
}

class Composition {
public:
    // The checks come before anything is written, so a refused frame leaves sums and factors
    // alone. m_Luma is made with m_iScale, which therefore has to be declared before it.
    explicit Composition(const MXDCMPData& data)
        : m_Data(data),
          m_iScale(data.m_pFrameLuma->GetRows() == data.m_pFrameColor->GetRows() ? 1 : 2),
          m_Color{*data.m_pFrameColor,
                  *data.m_pColorSum,
                  *data.m_pColorWeight,
                  {kComposedNoise.r, kComposedNoise.g, kComposedNoise.b},
                  1},
          m_Luma{*data.m_pFrameLuma, *data.m_pLumaSum, *data.m_pLumaWeight, {kComposedBluePlaneNoise}, m_iScale} {
        const double shutter = GetFloatFromCamfile("CaptureShutter", *data.m_pCamData);
        // Exposure 1 and shutter 0.25 give factor 4, by which the frame's levels are multiplied.
        m_dFactor = data.m_fExposure / shutter;
        if (data.m_usFrame < 1 || data.m_usFrame > MXDCMPData::kMostFrames)
            throw FExceptionPixelProc2("MXDCompose: no such frame");
        // The negated form refuses NaN as well, and the infinity that a shutter of 0 gives. Finish
        // takes the largest float for an absent frame, so no present one may reach it.
        if (!(m_dFactor > 0 && m_dFactor < std::numeric_limits<float>::max()))
            throw FExceptionPixelProc2("MXDCompose: the frame has no exposure time");
        data.m_pdFrameFactors[data.m_usFrame - 1] = m_dFactor;
        data.m_pfFrameFactors[data.m_usFrame - 1] = static_cast<float>(m_dFactor);
    }

    void AddWeighted() const;
    void TakeUnclipped() const;
    void Finish() const;

private:
    template <class Work>
    void ForRows(const Work& work) const {
        ForRowBands(static_cast<uint32_t>(m_Color.sum.GetRows()), NumSysCores(), [&](int first, int last) {
            for (int y = first; y <= last; ++y) work(y);
        });
    }
    template <class Work>
    void ForLumaRows(int y, const Work& work) const {
        // At scale 2, colour row 5 owns luma rows 10 and 11, so no two bands write the same row.
        for (int row = m_iScale * y; row < m_iScale * (y + 1); ++row) work(row);
    }

    const MXDCMPData& m_Data;
    const int m_iScale;
    const Layer<FPixelClassFlt32RGB> m_Color;
    const Layer<FPixelClassFlt32Mono> m_Luma;
    double m_dFactor;
};

void Composition::AddWeighted() const {
    const Frame frame = {m_dFactor, m_Data.m_bLastFrame ? nullptr : m_Data.m_pdHighWeight,
                         m_Data.m_usFrame == 1 ? nullptr : m_Data.m_pdLowWeight};
    ForRowBands(static_cast<uint32_t>(m_Color.sum.GetRows()), NumSysCores(), [&](int top, int bottom) {
        // Each band has its own adders, as their row buffers must not be shared between threads.
        Adder colors(m_Color, frame);
        Adder luma(m_Luma, frame);
        for (int y = top; y <= bottom; ++y) {
            colors.Add(y);
            ForLumaRows(y, [&](int row) { luma.Add(row); });
            // Finish only sets marks, so old ones have to go first.
            if (m_Data.m_bLastFrame) ClearRow(*m_Data.m_pSatMapResult, y);
        }
    });
}

// Brings the brightest spot to the saturation level, and marks what is as bright.
void Composition::Finish() const {
    const FRect& area = m_Data.m_rcMaxArea;
    // One entry a row, so that threads never write the same one. Rows outside the area stay 0.
    std::vector<float> maxima(static_cast<size_t>(m_Color.sum.GetRows()));
    ForRows([&](int y) {
        if (y > area.GetTop() && y < area.GetBottom())
            maxima[static_cast<size_t>(y)] = FindMaximum(m_Color.sum, y, area.GetLeft(), area.GetRight());
    });
    const float maximum = *std::ranges::max_element(maxima);
    if (maximum == 0) return;  // nothing to go by

    // A saturation level of 15000 and a maximum of 30000 give 0.5.
    const double exact = m_Data.m_dSatLevel / maximum;
    for (int i = 0; i < MXDCMPData::kMostFrames; ++i)
        if (m_Data.m_pdFrameFactors[i] < std::numeric_limits<float>::max()) m_Data.m_pdFrameFactors[i] *= exact;
    const auto scale = static_cast<float>(exact);
    ForRows([&](int y) {
        ChangeRow(m_Color, y, [&](auto& sum, Float8& weight, int x, int count) {
            // Compared before the scaling. Pixels outside the area can be brighter than its
            // maximum and are marked too.
            const Int8 saturated = Max8(Max8(sum[0], sum[1]), sum[2]) >= maximum;
            if (Any8(saturated))
                for (int i = 0; i < std::min(count, 8); ++i)
                    if (saturated[i] != 0) *m_Data.m_pSatMapResult->PixelAt(x + i, y) = 1;
            for (Float8& channel : sum) channel *= scale;
            weight *= scale;
        });
        ForLumaRows(y, [&](int row) {
            ChangeRow(m_Luma, row, [&](auto& sum, Float8& weight, int, int) {
                // Luma can exceed the maximum, which was sought among the colours alone. It is cut
                // there, so that it ends at the saturation level.
                sum[0] = Min8(sum[0], AllFloat8(maximum)) * scale;
                weight *= scale;
            });
        });
    });
}

// Earlier frames have precedence: what they took stays. A pixel is left to later frames when any
// channel in its 3 x 3 surroundings is clipped, but the last frame takes whatever is left. The
// select map has to come in with zeros for frame 1, as nothing here clears it.
void Composition::TakeUnclipped() const {
    const FPixmapTemplate<FPixelClass8Mono>& clipped = *m_Data.m_pSatMapResult;
    const int cols = m_Color.frame.GetCols(), rows = m_Color.frame.GetRows();
    auto isClipped = [&](int x, int y) {
        const FPixelClassFlt32RGB& c = *m_Color.frame.PixelAt(x, y);
        return std::max({c.r, c.g, c.b}) >= m_Data.m_dSatLevel;
    };
    ForRows([&](int y) {
        for (int x = 0; x < cols; ++x) {
            bool any = false;
            for (int v = std::max(y - 1, 0); v <= std::min(y + 1, rows - 1); ++v)
                for (int u = std::max(x - 1, 0); u <= std::min(x + 1, cols - 1); ++u) any |= isClipped(u, v);
            *clipped.PixelAt(x, y) = any;
            // The clip map is already written at this point, for taken pixels too, so each frame
            // replaces the marks of the one before.
            FPixelClass8Mono& chosen = *m_Data.m_pSelectIdMap->PixelAt(x, y);
            if (chosen != 0 || (any && !m_Data.m_bLastFrame)) continue;

            // Serves both layers. The weight map receives the factor itself, not a noise weight as
            // in the mean.
            auto take = [&](const auto& layer, int at, int row) {
                auto from = reinterpret_cast<const float*>(layer.frame.PixelAt(at, row));
                auto to = reinterpret_cast<float*>(layer.sum.PixelAt(at, row));
                for (size_t c = 0; c < layer.noise.size(); ++c)
                    to[c] = std::fabs(static_cast<float>(m_dFactor * from[c]));
                *layer.weight.PixelAt(at, row) = static_cast<float>(m_dFactor);
            };
            take(m_Color, x, y);
            ForLumaRows(y, [&](int row) {
                for (int at = m_iScale * x; at < m_iScale * (x + 1); ++at) take(m_Luma, at, row);
            });
            // The low byte must not be 0, or a later frame would take the pixel again. Base 5 and
            // frame 2 give 3.
            chosen = static_cast<uint8_t>(m_Data.m_usSelectBase - m_Data.m_usFrame);
        }
    });
}

}  // namespace

// Finish looks for the maximum among means, so it has to follow the adding of the last frame.
void MXDComposeWFA(const MXDCMPData& data) {
    const Composition composition(data);
    composition.AddWeighted();
    if (data.m_bLastFrame) composition.Finish();
}

void MXDComposeMaxSelector(const MXDCMPData& data) {
    const Composition composition(data);
    composition.TakeUnclipped();
    if (data.m_bLastFrame) composition.Finish();
}
