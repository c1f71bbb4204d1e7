#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/RestorationSums.h"

#include <algorithm>
#include <array>

#include "Library/lib_PixelProc2/Src/Work/WideLanes.h"

namespace {

// Where the pixels around lie, in quarters of a half-size pixel: from an even row or column, and from an odd one.
constexpr int kOffsets[2][5] = {{-7, -3, 1, 5, 9}, {-9, -5, -1, 3, 7}};

// Distances have 15 kinds, as directions and order don't matter: 1 x 1, 3 x 1, 3 x 3, 5 x 1 ... quarters.
constexpr int KindOf(int a, int b) {
    int high = std::max(a < 0 ? -a : a, b < 0 ? -b : b) / 2, low = std::min(a < 0 ? -a : a, b < 0 ? -b : b) / 2;
    return high * (high + 1) / 2 + low;
}
using Kinds = std::array<int, 25>;
constexpr auto kKinds = [] {  // by row and column, each even or odd
    std::array<std::array<Kinds, 2>, 2> kinds{};
    for (int row = 0; row < 2; ++row)
        for (int col = 0; col < 2; ++col)
            for (int tap = 0; tap < 25; ++tap)
                kinds[row][col][tap] = KindOf(kOffsets[row][tap / 5], kOffsets[col][tap % 5]);
    return kinds;
}();

namespace EightLanes {

using Lanes = Float8;
constexpr int kHalves = 1;
Lanes Load(const float* p) { return LoadFloat8(p); }
Lanes Join(const Float8& a, const Float8&) { return a; }
void Split(Lanes v, Float8& a, Float8&) { a = v; }
Lanes Abs(Lanes v) { return Abs8(v); }
Lanes Fma(Lanes a, Lanes b, Lanes c) { return _mm256_fmadd_ps(a, b, c); }
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/RestorationLoop.inc"

}  // namespace EightLanes

WIDE_LANES_BEGIN
namespace SixteenLanes {

using Lanes = Float16;
constexpr int kHalves = 2;
Lanes Load(const float* p) { return _mm512_broadcast_f32x8(_mm256_loadu_ps(p)); }  // even and odd pixels see the same
Lanes Join(const Float8& a, const Float8& b) { return _mm512_insertf32x8(_mm512_castps256_ps512(a), b, 1); }
void Split(Lanes v, Float8& a, Float8& b) { a = _mm512_castps512_ps256(v), b = _mm512_extractf32x8_ps(v, 1); }
Lanes Abs(Lanes v) { return _mm512_abs_ps(v); }
Lanes Fma(Lanes a, Lanes b, Lanes c) { return _mm512_fmadd_ps(a, b, c); }
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/RestorationLoop.inc"

}  // namespace SixteenLanes
WIDE_LANES_END

}  // namespace

std::span<const RestorationAdder> GetRestorationAdders() {
    static constexpr RestorationAdder kAdders[] = {{8, EightLanes::AddUp}, {16, SixteenLanes::AddUp}};
    static const size_t count = HasWideLanes() ? 2 : 1;
    return {kAdders, count};
}
