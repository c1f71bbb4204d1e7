/*
 * Makes raw film grain whose samples depend on the place in the whole image and on the seed, not
 * on how the image is cut up. The constructor does the divisions along the columns and spreads the
 * chosen distribution over 10000 ready samples; `MakeRow` then hashes each place and looks its
 * sample up. Rows only read this shared state, so they can be made in any order.
 */
#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/GrainSteps.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Work/XorShift.h"

// The first entry also takes the shares below its own: in the first table 0 to 3 give -21, and 4
// gives -20. Shares must rise within a table, since the search stops at the first larger one.
constexpr GrainDistribution kGrainDistributions[kStrengths] = {
    {{1,    4,    8,    15,   27,   46,   76,   119,  183,  273,  397,  562,  778,  1052,
      1388, 1792, 2261, 2794, 3381, 4010, 4665, 5330, 5986, 6615, 7202, 7734, 8204, 8607,
      8944, 9217, 9433, 9599, 9723, 9813, 9876, 9920, 9949, 9968, 9980, 9988, 9992, 9995},
     {-21, -20, -19, -18, -17, -16, -15, -14, -13, -12, -11, -10, -9, -8, -7, -6, -5, -4, -3, -2, -1,
      0,   1,   2,   3,   4,   5,   6,   7,   8,   9,   10,  11,  12, 13, 14, 15, 16, 17, 18, 19, 20}},
    {{0,    19,   60,   164,  327,  547,  894,  1330, 2213, 3168, 4161,
      5011, 6140, 6988, 7882, 8745, 9146, 9452, 9699, 9813, 9944, 9980},
     {-32, -30, -24, -21, -18, -16, -13, -10, -7, -5, -2, 1, 4, 6, 9, 12, 15, 17, 20, 23, 26, 31}},
    {{0, 199, 322, 506, 1002, 1592, 2399, 3416, 4723, 5972, 7007, 7774, 8672, 9349, 9736, 9884, 9941},
     {-38, -34, -28, -23, -18, -13, -8, -3, 2, 7, 12, 17, 22, 27, 32, 37, 42}},
    {{0, 135, 277, 506, 1084, 1709, 2784, 3842, 5471, 6634, 7603, 8652, 9349, 9798, 9902, 9981},
     {-50, -43, -36, -29, -22, -15, -8, 0, 7, 14, 21, 28, 35, 42, 49, 56}},
    {{0, 135, 299, 525, 1163, 1974, 3282, 4723, 6150, 7410, 8485, 9316, 9778, 9902, 9981},
     {-63, -53, -44, -34, -24, -15, -5, 4, 14, 23, 33, 42, 52, 61, 71}},
    {{0, 41, 260, 565, 1339, 2322, 3785, 5611, 7084, 8160, 9256, 9818, 9941},
     {-77, -64, -51, -39, -26, -13, 0, 12, 25, 38, 50, 63, 76}},
    {{0, 260, 564, 1500, 2922, 4723, 6557, 7916, 9232, 9818, 9961}, {-80, -62, -45, -27, -9, 8, 26, 43, 61, 79, 96}},
    {{0, 220, 525, 1648, 3509, 5973, 7734, 9295, 9884}, {-110, -83, -55, -28, -1, 27, 54, 81, 109}},
    {{0, 241, 1123, 3282, 6191, 8549, 9840}, {-130, -86, -44, 0, 42, 85, 129}},
    {{0, 1250, 4723, 8310}, {-122, -40, 39, 121}},
};

static constexpr uint32_t kShares = 10000;
static constexpr uint32_t kSeeds[10] = {521288629, 358562430, 599568567, 569038551, 21370582,
                                        431498043, 96426657,  335283838, 240979229, 405373459};

GrainSource::GrainSource(int cols, FPoint origin, int strength, uint32_t seed)
    : m_uiLeft(static_cast<uint32_t>(origin.GetX())),
      m_uiTop(static_cast<uint32_t>(origin.GetY())),
      m_uiSeed(seed),
      m_Samples(kShares) {
    // One list for each seed number. An origin of -1 becomes 4294967295, and adding 1 wraps to 0;
    // `std::max` keeps that from being a divisor.
    for (auto& quotients : m_ColumnQuotients)
        for (uint32_t x = 0; x < static_cast<uint32_t>(cols); ++x)
            quotients.push_back(kSeeds[&quotients - m_ColumnQuotients] / std::max(m_uiLeft + x + 1, 1u));
    const GrainDistribution& distribution = kGrainDistributions[strength];
    size_t entry = 0;
    for (uint32_t share = 0; share < kShares; ++share) {
        // Shares come in rising order, so the search goes on from the last entry.
        entry = distribution.Find(share, entry);
        m_Samples[share] = static_cast<int16_t>(distribution.values[entry] * 1000);
    }
}

void GrainSource::MakeRow(int row, int16_t* grain) const {
    const uint32_t y = m_uiTop + static_cast<uint32_t>(row);
    uint32_t quotients[10];
    for (int i = 0; i < 10; ++i) quotients[i] = kSeeds[i] / std::max(y + 1, 1u);
    // The row picks the list of column quotients, and each column picks a row quotient. With seed
    // 0, row 3 and column 12 use `kSeeds[3] / 13` and `kSeeds[2] / 4`.
    for (uint32_t column = 0; uint32_t ofColumn : m_ColumnQuotients[(m_uiSeed + y) % 10]) {
        const uint32_t x = m_uiLeft + column++;
        const uint32_t hash =
            FPixelProc2::XorShiftFixed(quotients[(x + m_uiSeed) % 10] + x + 123456789, x * y + ofColumn + 362436069);
        *grain++ = m_Samples[hash % kShares];
    }
}
