/*
 * Paints a slope with bright rows, bright columns and a weave in separate areas and runs
 * BPatternCorrection on it. The result must equal the plain form within a small relative error,
 * lose the contrast of its lines, and keep the weave as it was. The correction works in place, so
 * the tests hold on to a copy from before, and the memory they lend has to come back whole.
 */
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/BPatternCorrection.h"

#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/Specks.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7BPatternCorrection/PlainPattern.h"

using Plane = Picture<FPixelClassFlt32Mono>;

// A slope with some noise; every other row of one part is brighter, every other column of another one, and a third has
// a fine weave.
struct Lines {
    // Extra brightness of a line as a fraction: 0.08 makes it 1.08 times the level beside it.
    double part;
    Noise random = Noise(-1, 1);

    double operator()(int x, int y, int) {
        double level = (500 + 4 * x + 3 * y) * (1 + 0.004 * random());
        if (x < 80 && y < 60 && y % 2) level *= 1 + part;
        if (x >= 100 && y >= 20 && x % 2) level *= 1 + part;
        // Stripes two columns wide: columns 2 and 3 are brightened, 4 and 5 are not.
        if (x < 80 && y >= 80 && x / 2 % 2) level *= 1.5;
        return level;
    }
};

static void Correct(Plane& plane, float strength, float gain) {
    // 8 bytes a pixel alone are too few, as the last test shows; the 4096 on top let the
    // correction run.
    std::vector<uint8_t> memory(8 * plane.Count() + 4096);
    MEM_INFO lent(memory.data(), memory.size());
    BPatternCorrection(plane, strength, gain, lent);
    EXPECT_EQ(lent.m_ullFree, memory.size());
}

static Plane Copy(const Plane& plane) {
    Plane copy(plane.GetCols(), plane.GetRows());
    std::copy(plane.begin(), plane.end(), copy.begin());
    return copy;
}

TEST(BPatternCorrection, EqualsThePlainForm) {
    const struct {
        float gain, strength;
        double part;
    } cases[] = {{1, 1, 0.08}, {4, 0.5f, 0.08}, {1, 1, 0.3}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Plane before = Paint<FPixelClassFlt32Mono>(200, 160, Lines{c.part});
        for (auto& pixel : before) pixel = pixel * c.gain;
        Plane expected = Copy(before);
        plain::CorrectPattern(expected, c.strength, c.gain);
        OnManyCoresAndOne([&] {
            Plane plane = Copy(before);
            Correct(plane, c.strength, c.gain);
            int wrong = 0, changed = 0;
            for (size_t i = 0; i < plane.Count(); ++i) {
                wrong += std::abs(plane.begin()[i] - expected.begin()[i]) > 1e-6 * expected.begin()[i];
                // Without this count the test would also pass if both forms left the plane alone.
                changed += plane.begin()[i] != before.begin()[i];
            }
            EXPECT_EQ(wrong, 0);
            EXPECT_GT(changed, 1000);
        });
    }
}

// How much every other row or column of a square differs from those beside it, in parts of its level.
static double GetContrast(const Plane& plane, FPoint corner, bool rows) {
    // On a slope the mean of the two neighbours equals the pixel between them, so what remains is
    // lines and noise. Rows of 1 and 1.08 differ by 0.08 at a mean level of 1.04, which gives
    // 0.077, above the 0.07 expected before the correction.
    double difference = 0, sum = 0;
    for (int y = corner.GetY(); y < corner.GetY() + 20; ++y)
        for (int x = corner.GetX() + 1; x < corner.GetX() + 21; ++x) {
            const double before = rows ? *plane.PixelAt(x, y - 1) : *plane.PixelAt(x - 1, y);
            const double after = rows ? *plane.PixelAt(x, y + 1) : *plane.PixelAt(x + 1, y);
            difference += std::abs(*plane.PixelAt(x, y) - (before + after) / 2);
            sum += *plane.PixelAt(x, y);
        }
    return difference / sum;
}

TEST(BPatternCorrection, TakesLinesOutAndLeavesTheRest) {
    for (FSize size : {FSize(200, 160), FSize(203, 161)}) {
        const Plane before = Paint<FPixelClassFlt32Mono>(size.GetCols(), size.GetRows(), Lines{0.08});
        Plane plane = Copy(before);
        Correct(plane, 1, 1);
        for (auto [corner, rows] : {std::pair(FPoint(20, 20), true), {FPoint(150, 80), false}}) {
            EXPECT_GT(GetContrast(before, corner, rows), 0.07);
            EXPECT_LT(GetContrast(plane, corner, rows), 0.01);
        }
        int changed = 0;
        // Starts ten rows above the weave and ends ten columns beside it, so this part of its
        // surroundings must stay exactly as it was too.
        for (int y = 70; y < size.GetRows(); ++y)
            for (int x = 0; x < 90; ++x) changed += *plane.PixelAt(x, y) != *before.PixelAt(x, y);
        EXPECT_EQ(changed, 0) << "in the weave";
    }
}

TEST(BPatternCorrection, LeavesPlanesThatAreTooSmallOrHaveTooLittleMemory) {
    // The first plane is large enough but gets 256000 bytes without the reserve that Correct adds;
    // the others have memory to spare but just 7 rows or 3 columns.
    for (auto [cols, rows, bytes] : {std::tuple{200, 160, 8 * 200 * 160}, {200, 7, 100000}, {3, 160, 100000}}) {
        const Plane before = Paint<FPixelClassFlt32Mono>(cols, rows, Lines{0.08});
        Plane plane = Copy(before);
        std::vector<uint8_t> memory(static_cast<size_t>(bytes));
        MEM_INFO lent(memory.data(), memory.size());
        BPatternCorrection(plane, 1, 1, lent);
        ExpectSame(plane, before, before);
    }
}
