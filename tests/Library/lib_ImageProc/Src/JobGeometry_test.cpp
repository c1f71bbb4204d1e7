/*
 * Checks the sizes and rectangles that are worked out for a request to develop a picture. Each
 * test builds an AskedPicture for a data format and a kind of request, changes its request, record
 * or camera, and calls Take, which answers 0 or an error code; the result is then read from
 * s.geometry. Changes therefore have to come before Take, and another Take on the same object
 * works the geometry out anew. Rectangles end before their right and bottom edges, while the areas
 * in the calibration and in camera.active include their last column and row.
 */
#include "Library/lib_ImageProc/Src/JobGeometry.h"

#include <gtest/gtest.h>

#include <functional>

#include "tests/Library/lib_ImageProc/Src/AskedPicture.h"

// gtest finds PrintTo through the namespace of the argument's type, so these two stand beside
// FSize and FRect in the global namespace and not in the unnamed one below. Without them a failed
// comparison would show bare bytes.
static void PrintTo(const FSize& s, std::ostream* out) { *out << s.GetCols() << " x " << s.GetRows(); }
static void PrintTo(const FRect& r, std::ostream* out) {
    *out << r.GetLeft() << ", " << r.GetTop() << ", " << r.GetRight() << ", " << r.GetBottom();
}

namespace {

// A sensor of full size is worked on at half its size on each side: 5888 x 3776 of format 37 gives
// 2944 x 1888, while m_szSharpL and the window keep the full size. A low picture has the smaller
// size from the start, so there all of them agree.
TEST(WorkGeometry, TakesEverySensorWhole) {
    struct {
        uint32_t dataFormat;
        bool low;
        FSize work, blue;
    } const cases[] = {{35, false, {2944, 1836}, {5888, 3672}}, {37, false, {2944, 1888}, {5888, 3776}},
                       {39, false, {3328, 2240}, {6656, 4480}}, {41, false, {2752, 1840}, {5504, 3680}},
                       {37, true, {2944, 1888}, {2944, 1888}},  {39, true, {3328, 2240}, {3328, 2240}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "format " << c.dataFormat << (c.low ? ", low" : ""));
        AskedPicture s(c.dataFormat, MODE_OUTPUT_16, c.low);
        ASSERT_EQ(s.Take(), 0u);
        EXPECT_EQ(s.geometry.m_szWork, c.work);
        EXPECT_EQ(s.geometry.m_szReduced, c.work);
        EXPECT_EQ(s.geometry.m_szSharpL, c.blue);
        EXPECT_EQ(s.geometry.m_rcWindow, FRect(0, 0, c.blue.GetCols(), c.blue.GetRows()));
        EXPECT_EQ(s.geometry.m_rcCut, FRect(0, 0, s.Columns(), s.Rows()));
        EXPECT_FALSE(s.geometry.InParts());
    }
}

// The scale is chosen so that the crop, not the whole picture, fills the output. In the sixth case
// 1808 x 2712 pixels are wanted as 600 x 900, so the scale is 600 / 1808 and the picture of 5424 x
// 3616 becomes 1800 x 1200. It begins at 73, 27 in its frame; the crop begins 904 rows further
// down, which is 300 rows at this scale, hence 327. A crop that reaches beyond the picture, as the
// one to 65535, ends where the picture ends.
TEST(WorkGeometry, DevelopsAPreviewSoLargeThatItsCropFits) {
    // The whole picture of format 37. An empty crop means the same: the second case has one, the
    // third has this rectangle, and both get the same frame.
    const FRect all(0, 0, 5424, 3616);
    struct {
        uint32_t dataFormat;
        FSize output;
        FRect crop;
        FSize frame;
        // Where the whole picture and where the crop lie in the frame. Both are counted before the
        // picture is turned: orientation 6 swaps the sides of the output to 904 x 1356 but leaves
        // these rectangles as they are for 1356 x 904.
        FRect active, trim;
        // Cases that name neither of these two are unturned and have an ISO too low for a smaller
        // picture.
        uint16_t orientation = 1;
        float iso = 100;
    } const cases[] = {
        {37, {2712, 1808}, all, {2944, 1888}, {108, 40, 2820, 1848}, {108, 40, 2820, 1848}},
        {37, {1356, 904}, {}, {1472, 944}, {54, 20, 1410, 924}, {54, 20, 1410, 924}},
        {37, {904, 1356}, all, {1472, 944}, {54, 20, 1410, 924}, {54, 20, 1410, 924}, 6},
        {37, {1808, 1808}, {904, 0, 4520, 3616}, {2944, 1888}, {108, 40, 2820, 1848}, {560, 40, 2368, 1848}},
        {37, {1808, 1808}, {1808, 0, 5424, 3616}, {2944, 1888}, {108, 40, 2820, 1848}, {1012, 40, 2820, 1848}},
        {37, {600, 900}, {0, 904, 1808, 3616}, {1954, 1254}, {73, 27, 1873, 1227}, {73, 327, 673, 1227}},
        {37, {2712, 1808}, {0, 0, 65535, 65535}, {2944, 1888}, {108, 40, 2820, 1848}, {108, 40, 2820, 1848}},
        {39, {679, 452}, {0, 0, 6192, 4128}, {730, 490}, {26, 19, 705, 471}, {26, 19, 705, 471}},
        // Frames have even sizes, so a crop lies a little beside its share of the picture.
        {37, {601, 400}, {2000, 1000, 3800, 2200}, {1966, 1258}, {73, 27, 1884, 1232}, {740, 360, 1341, 760}},
        // High ISO leaves whole pixels: the crops begin at 500, 250 and at 333, 166 of the smaller picture.
        {37, {1000, 700}, {1001, 501, 3001, 1901}, {2944, 1888}, {108, 40, 2820, 1848}, {608, 290, 1608, 990}, 1, 800},
        {37, {1000, 700}, {1000, 500, 3000, 1900}, {2944, 1888}, {108, 40, 2820, 1848}, {607, 288, 1607, 988}, 1, 1600},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.output.GetCols() << " x " << c.output.GetRows());
        AskedPicture s(c.dataFormat, MODE_PREVIEW);
        s.camera.captureISO = c.iso;
        s.request.m_szOutput = c.output;
        s.request.m_rcCrop = c.crop;
        s.record.usOrientation = c.orientation;
        ASSERT_EQ(s.Take(), 0u);
        EXPECT_EQ(s.geometry.m_szOutput, c.output);
        EXPECT_EQ(s.geometry.m_szReduced, c.frame);
        EXPECT_EQ(s.geometry.m_szSharpL, c.frame);
        EXPECT_EQ(s.geometry.m_rcReducedActive, c.active);
        EXPECT_EQ(s.geometry.m_rcTrim, c.trim);
        EXPECT_EQ(s.geometry.m_rcCut, FRect(0, 0, c.output.GetCols(), c.output.GetRows()));
    }
}

// A preview has at most half the sensor's size on each side, so a crop of 904 x 603 can give 452 x
// 301 and no more, rounded down. The 1356 x 904 asked for would need a frame three times as large;
// the output shrinks instead, and the frame stays within 2944 x 1888.
TEST(WorkGeometry, ShowsANarrowCropNoLargerThanItsSamples) {
    AskedPicture s(37, MODE_PREVIEW);
    s.request.m_szOutput = FSize(1356, 904);
    s.request.m_rcCrop = FRect(2000, 1500, 2904, 2103);
    ASSERT_EQ(s.Take(), 0u);
    EXPECT_EQ(s.geometry.m_szOutput, FSize(452, 301));
    EXPECT_LE(s.geometry.m_szReduced.GetCols(), 2944);
    EXPECT_LE(s.geometry.m_szReduced.GetRows(), 1888);
}

// Margins of 20 pixels, also where the picture ends; a pixel more where a block of 2 x 2 is cut.
TEST(WorkGeometry, GivesALoupeItsMargins) {
    // The loupe counts from the corner of the unturned picture, the window from the corner of the
    // sensor. Format 37 has its picture at 216, 80, so a loupe from 1000, 900 needs a window from
    // 1000 + 216 - 20 = 1196 and 900 + 80 - 20 = 960. A loupe from column 5 would need one from
    // 201; windows have even edges, so it begins at 200 and the margin grows to 21.
    struct {
        uint32_t dataFormat;
        uint16_t orientation;
        // The cut counts in the turned picture: with orientation 6 the rows 900 to 1000 become the
        // columns 3616 - 1000 = 2616 to 3616 - 900 = 2716. A loupe that reaches too far ends with
        // the picture. At ISO 1600 that is 1808 x 1205, so the window ends at row 80 + 1205 + 20 =
        // 1305, made even as 1306.
        FRect loupe, window, margins, cut;
        float iso = 100;
    } const cases[] = {
        {37, 1, {1000, 900, 1200, 1000}, {1196, 960, 1436, 1100}, {20, 20, 20, 20}, {1000, 900, 1200, 1000}},
        {37, 6, {1000, 900, 1200, 1000}, {1196, 960, 1436, 1100}, {20, 20, 20, 20}, {2616, 1000, 2716, 1200}},
        {37, 3, {1000, 900, 1200, 1000}, {1196, 960, 1436, 1100}, {20, 20, 20, 20}, {4224, 2616, 4424, 2716}},
        {37, 8, {1000, 900, 1200, 1000}, {1196, 960, 1436, 1100}, {20, 20, 20, 20}, {900, 4224, 1000, 4424}},
        {37, 1, {5, 0, 205, 100}, {200, 60, 442, 200}, {21, 20, 21, 20}, {5, 0, 205, 100}},
        {37, 1, {5224, 3516, 5424, 3616}, {5420, 3576, 5660, 3716}, {20, 20, 20, 20}, {5224, 3516, 5424, 3616}},
        {37, 1, {0, 0, 5424, 3616}, {196, 60, 5660, 3716}, {20, 20, 20, 20}, {0, 0, 5424, 3616}},
        {35, 1, {0, 0, 5424, 3616}, {196, 8, 5660, 3664}, {20, 20, 20, 20}, {0, 0, 5424, 3616}},
        {41, 8, {5000, 3500, 6000, 4000}, {5020, 3512, 5484, 3668}, {20, 20, 20, 20}, {3500, 0, 3616, 424}},
        // At high ISO the picture ends earlier.
        {37, 1, {1700, 1100, 1900, 1300}, {1896, 1160, 2044, 1306}, {20, 20, 20, 21}, {1700, 1100, 1808, 1205}, 1600},
        {37, 6, {1700, 1100, 1900, 1300}, {1896, 1160, 2044, 1306}, {20, 20, 20, 21}, {0, 1700, 105, 1808}, 1600},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "format " << c.dataFormat << ", orientation " << c.orientation << ", from "
                                        << c.loupe.GetLeft());
        AskedPicture s(c.dataFormat, MODE_LOUPE);
        s.camera.captureISO = c.iso;
        s.record.usOrientation = c.orientation;
        s.request.m_rcImage = c.loupe;
        ASSERT_EQ(s.Take(), 0u);
        EXPECT_EQ(s.geometry.m_rcWindow, c.window);
        EXPECT_EQ(s.geometry.m_szSharpL, FSize(c.window.GetCols(), c.window.GetRows()));
        // The halves are exact because the edges of the window are even.
        EXPECT_EQ(s.geometry.m_szReduced, FSize(c.window.GetCols() / 2, c.window.GetRows() / 2));
        EXPECT_EQ(s.geometry.m_rcLoupeMargin, c.margins);
        EXPECT_EQ(s.geometry.m_rcCut, c.cut);
    }
}

TEST(WorkGeometry, FindsTheWindowOfAZoom) {
    // The zoom is given in pixels of the scaled, unturned picture. At 50 % column 100 is column
    // 200 of the picture and 216 + 200 = 416 of the sensor. The window begins at 320, so the
    // wanted part lies 96 columns inside it, or 48 after scaling, and the window's 576 columns
    // give a cut of 288. Format 41 has its picture at 40, 32, which at 25 % leads to 10, 8.
    struct {
        uint32_t dataFormat;
        uint16_t orientation;
        int percent;
        FRect zoom, window;
        // Before turning, whereas inCut belongs to the turned picture: orientation 6 keeps 320 x
        // 192 here but swaps 60, 52 to 52, 60.
        FSize cut;
        FPoint inCut;  // where the wanted part begins
    } const cases[] = {
        {37, 1, 100, {100, 100, 300, 200}, {256, 128, 576, 320}, {320, 192}, {60, 52}},
        {37, 1, 50, {100, 100, 300, 200}, {320, 192, 896, 512}, {288, 160}, {48, 44}},
        {37, 6, 100, {100, 100, 300, 200}, {256, 3328, 448, 3648}, {320, 192}, {52, 60}},
        {37, 3, 100, {100, 100, 300, 200}, {5312, 3456, 5632, 3648}, {320, 192}, {92, 52}},
        {37, 8, 100, {100, 100, 300, 200}, {5376, 128, 5568, 448}, {320, 192}, {52, 28}},
        {41, 1, 100, {5224, 3516, 5424, 3616}, {5184, 3488, 5504, 3680}, {320, 192}, {80, 60}},
        {41, 1, 25, {0, 0, 1356, 904}, {0, 0, 5504, 3680}, {1376, 920}, {10, 8}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "format " << c.dataFormat << ", orientation " << c.orientation << ", "
                                        << c.percent << " %");
        AskedPicture s(c.dataFormat, MODE_ZOOM);
        s.record.usOrientation = c.orientation;
        s.record.srValue101 = {c.percent, 1};
        // The record has two sets of fields for the rectangle, and both get the same edges, so the
        // result does not depend on which of them is read.
        s.record.usOption122 = s.record.usZoomLeft = static_cast<uint16_t>(c.zoom.GetLeft());
        s.record.usOption123 = s.record.usZoomTop = static_cast<uint16_t>(c.zoom.GetTop());
        s.record.usOption124 = s.record.usZoomRight = static_cast<uint16_t>(c.zoom.GetRight());
        s.record.usOption125 = s.record.usZoomBottom = static_cast<uint16_t>(c.zoom.GetBottom());
        ASSERT_EQ(s.Take(), 0u);
        EXPECT_EQ(s.geometry.m_rcWindow, c.window);
        EXPECT_EQ(s.geometry.m_rcCut, FRect(0, 0, c.cut.GetCols(), c.cut.GetRows()));
        // The zoom keeps its own size in the cut; turning moves its beginning but swaps no sides
        // here.
        const int x = c.inCut.GetX(), y = c.inCut.GetY();
        EXPECT_EQ(s.geometry.m_rcZoomOutput, FRect(x, y, x + c.zoom.GetCols(), y + c.zoom.GetRows()));
    }
}

TEST(WorkGeometry, MakesOutputsOfHighISOSmaller) {
    // From ISO 800, 1600 and 6400 on, each side of the output is divided by 2, 3 and 4, rounded
    // down: 3616 / 3 gives 1205 rows. 799.9 still leaves the full size, and format 35 keeps it
    // even at 6400.
    struct {
        uint32_t dataFormat, kind;
        float iso;
        uint32_t reduction;
        FSize output;
        FSize preprocessed;
    } const cases[] = {
        {37, MODE_OUTPUT_16, 799.9f, 0, {5424, 3616}, {2944, 1888}},
        {37, MODE_OUTPUT_16, 800, 2, {2712, 1808}, {1824, 1296}},
        {37, MODE_OUTPUT_16, 1600, 3, {1808, 1205}, {1376, 1008}},
        {37, MODE_OUTPUT_16, 6400, 4, {1356, 904}, {1152, 848}},
        {37, MODE_DEVELOP, 800, 2, {2712, 1808}, {1824, 1296}},
        {37, MODE_PREVIEW, 800, 2, {2712, 1808}, {1824, 1296}},
        {35, MODE_OUTPUT_16, 6400, 0, {5424, 3616}, {2944, 1836}},
        {39, MODE_NEXT_STRIP, 6400, 4, {1548, 1032}, {1248, 960}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "format " << c.dataFormat << ", kind " << c.kind << ", ISO " << c.iso);
        AskedPicture s(c.dataFormat, c.kind);
        // Here the ISO comes in through the calibration data and not through camera.captureISO, so
        // reading it from there is covered too.
        s.camera.calibration.Matrix<float>("CaptureISO", {1}, {c.iso});
        ASSERT_EQ(s.Take(), 0u);
        EXPECT_EQ(s.geometry.m_uiISOReduction, c.reduction);
        EXPECT_EQ(s.geometry.m_szOutput, c.output);
        EXPECT_EQ(s.geometry.m_szPreprocessed, c.preprocessed);
        // This option turns the reduction off. The second Take must not keep the value that the
        // first one found.
        s.record.uiOption84 = 1;
        ASSERT_EQ(s.Take(), 0u);
        EXPECT_EQ(s.geometry.m_uiISOReduction, 0u);
    }
}

// Each side by itself: the caller may have asked for other proportions than those of the crop.
TEST(WorkGeometry, MakesNoSideLargerThanAskedFor) {
    for (uint32_t kind : {MODE_DEVELOP, MODE_DEVELOP_12}) {
        // ISO 800 makes the picture 2712 x 1808. The 4000 columns are cut to 2712, and the 20 rows
        // stay, although that changes the proportions.
        AskedPicture s(37, kind);
        s.camera.captureISO = 800;
        s.request.m_szOutput = FSize(4000, 20);
        ASSERT_EQ(s.Take(), 0u);
        EXPECT_EQ(s.geometry.m_szOutput, FSize(2712, 20));
    }
}

TEST(WorkGeometry, ReducesNothingToNothing) {
    // A reduction has to leave at least two rows. 8 rows divided by 4 leave 2, but 7 would leave
    // 1. The picture then keeps its full size; no smaller divisor is tried, though 7 / 3 would
    // still give 2.
    for (const auto& [rows, reduction] : {std::pair(8, 4u), {7, 0u}, {2, 0u}}) {
        AskedPicture s(37, MODE_PREVIEW);
        s.camera.captureISO = 6400;
        // The bottom edge is the last row that belongs to the picture, hence the - 1.
        s.camera.active.bottom = s.camera.active.top + rows - 1;
        ASSERT_EQ(s.Take(), 0u);
        EXPECT_EQ(s.geometry.m_uiISOReduction, reduction) << rows;
    }
}

// What is larger than the developed frame, or than the caller's buffer, comes in parts of 1500 rows. Only the first
// kind is enlarged from the crop.
TEST(WorkGeometry, DividesLargeOutputs) {
    enum Why { Whole, Strip, Large, Split };
    // The limit is the frame of the sensor, not the picture: format 37 has 3776 rows, so 3616 rows
    // stay whole and 3777 do not. The number of parts is rounded up: 3777 / 1500 gives 3 and 7000
    // / 1500 gives 5. A turned output is measured against the turned frame, so 3616 x 5424 stays
    // whole with orientation 6, and a request of the kind MODE_DEVELOP is not divided for its
    // size.
    struct {
        uint32_t dataFormat, kind;
        uint16_t orientation;
        FSize output;
        uint64_t buffer;  // MiB
        Why why;
        uint32_t parts;
    } const cases[] = {
        {37, MODE_OUTPUT_8, 1, {5424, 3616}, 0, Whole, 1},  {37, MODE_OUTPUT_8, 1, {6000, 4000}, 0, Strip, 3},
        {37, MODE_OUTPUT_8, 1, {5424, 3777}, 0, Strip, 3},  {37, MODE_DEVELOP, 1, {5424, 3777}, 0, Whole, 1},
        {37, MODE_OUTPUT_8, 6, {3616, 5424}, 0, Whole, 1},  {37, MODE_OUTPUT_8, 1, {10001, 7000}, 0, Large, 5},
        {37, MODE_OUTPUT_8, 1, {5424, 3616}, 10, Whole, 1}, {39, MODE_OUTPUT_8, 1, {6192, 4128}, 64, Split, 3},
        {39, MODE_OUTPUT_8, 1, {6192, 4128}, 80, Whole, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "format " << c.dataFormat << ", " << c.output.GetCols() << " x "
                                        << c.output.GetRows() << " into " << c.buffer);
        AskedPicture s(c.dataFormat, c.kind);
        s.record.usOrientation = c.orientation;
        s.request.m_szOutput = c.output;
        s.request.m_rcCrop = FRect(500, 400, 1500, 1100);
        // MiB become bytes; 0 sets no limit. At three bytes a pixel 6192 x 4128 needs about 73
        // MiB, which lies between the 64 that lead to parts and the 80 that do not. Format 37
        // stays whole even with 10.
        s.request.m_ullOutputBufferSize = c.buffer << 20;
        s.request.m_uiStripCount = 9;  // the front end counts by size alone
        ASSERT_EQ(s.Take(), 0u);
        EXPECT_EQ(s.geometry.m_bStripOutput, c.why == Strip);
        EXPECT_EQ(s.geometry.m_bLargeOutput, c.why == Large);
        EXPECT_EQ(s.geometry.m_bSplitOutput, c.why == Split);
        EXPECT_EQ(s.geometry.m_uiStripCount, c.parts);
        EXPECT_EQ(s.geometry.m_szDelivered, c.output);
        // Outputs that are enlarged afterwards are cut at the size of the crop, 1500 - 500 by 1100
        // - 400 pixels. The others have their final size already when they are cut.
        const FSize cut(s.geometry.m_rcCut.GetCols(), s.geometry.m_rcCut.GetRows());
        EXPECT_EQ(cut, c.why == Strip || c.why == Large ? FSize(1000, 700) : c.output);
    }
}

// Not even of a turned frame that is taller than wide.
TEST(WorkGeometry, EnlargesNoPartOfAPicture) {
    for (uint32_t kind : {MODE_LOUPE, MODE_ZOOM}) {
        AskedPicture s(37, kind);
        // Turned by orientation 6, this frame has just 1000 rows, so the 3616 rows asked for
        // exceed it and would be a reason for parts. A loupe and a zoom deliver their own 100 x
        // 100 pixels all the same.
        s.camera.columns = 1000;
        s.camera.active = {0, 0, 999, 3615};
        s.record.usOrientation = 6;
        s.record.usZoomRight = s.record.usZoomBottom = 100;
        s.request.m_szOutput = FSize(1000, 3616);
        s.request.m_rcImage = FRect(0, 0, 100, 100);
        ASSERT_EQ(s.Take(), 0u);
        EXPECT_FALSE(s.geometry.InParts());
        EXPECT_EQ(s.geometry.m_szDelivered, FSize(100, 100));
    }
}

TEST(WorkGeometry, MarksCropsThatBeginFarFromTheLeft) {
    // How far to the left a crop may begin depends on its shape. With 6192 columns, a crop of 5504
    // (4:3) is centred at (6192 - 5504) / 2 = 344 and a square one of 4128 at 1032; both are
    // unmarked there and marked one column further on. With the full width column 1 is enough. The
    // crop from 1033 to 6161 has none of these shapes and stays unmarked, as does an empty one.
    struct {
        bool low;
        FRect crop;
        bool marked;
    } const cases[] = {{false, {0, 0, 6192, 4128}, false},    {false, {1, 0, 6192, 4128}, true},
                       {false, {344, 0, 5848, 4128}, false},  {false, {345, 0, 5849, 4128}, true},
                       {true, {176, 0, 2928, 2064}, false},   {true, {177, 0, 2929, 2064}, true},
                       {false, {1032, 0, 5160, 4128}, false}, {false, {1033, 0, 5161, 4128}, true},
                       {false, {1033, 0, 6161, 4128}, false}, {false, {}, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.crop.GetLeft() << " to " << c.crop.GetRight());
        AskedPicture s(39, MODE_DEVELOP, c.low);
        s.request.m_rcCrop = c.crop;
        ASSERT_EQ(s.Take(), 0u);
        EXPECT_EQ(s.geometry.m_bDCCropping, c.marked);
    }
}

TEST(WorkGeometry, BelievesNoFileAndNoCaller) {
    // The edges are the first and the last column and row, so {0, 0, -1, -1} is empty, {100, 100,
    // 100, 100} is a single pixel, and a right edge of 5888 lies one column outside a frame of
    // 5888. The functions returned here run long after this call has ended and therefore hold
    // copies of its arguments.
    auto area = [](const char* name, std::vector<int32_t> edges) {
        return [=](AskedPicture& s) { s.camera.calibration.Matrix<int32_t>(name, {4}, edges); };
    };
    // The scale is 1 / denominator, so with INT32_MAX a zoom of 65535 columns would span far more
    // than any picture. With a scale of 1, a right edge of 5425 is one column more than the output
    // has.
    auto zoom = [](uint16_t right, int32_t denominator) {
        return [=](AskedPicture& s) {
            s.record.usZoomRight = right;
            s.record.usZoomBottom = 100;
            s.record.srValue101 = {1, denominator};
        };
    };
    struct {
        const char* what;
        uint32_t kind;
        std::function<void(AskedPicture&)> spoil;
        uint32_t error;
    } const cases[] = {
        {"no kept area", MODE_PREVIEW, area("KeepImageArea", {0, 0, -1, -1}), ERROR_CALIBRATION},
        {"a kept area elsewhere", MODE_PREVIEW, area("KeepImageArea", {8, 0, 5887, 3775}), ERROR_CALIBRATION},
        {"a kept area that is too large", MODE_PREVIEW, area("KeepImageArea", {0, 0, 5889, 3775}), ERROR_CALIBRATION},
        {"an endless one", MODE_PREVIEW, area("KeepImageArea", {0, 0, INT32_MAX - 1, 3775}), ERROR_CALIBRATION},
        {"a picture outside the frame", MODE_LOUPE, area("ActiveImageArea", {232, 80, 5888, 3695}), ERROR_CALIBRATION},
        {"a picture that begins before it", MODE_LOUPE, area("ActiveImageArea", {-1, 0, 99, 99}), ERROR_CALIBRATION},
        {"a picture of one pixel", MODE_PREVIEW, area("ActiveImageArea", {100, 100, 100, 100}), ERROR_CALIBRATION},
        {"a camera of the other engine", MODE_PREVIEW, [](AskedPicture& s) { s.record.usCameraType = 24; },
         ERROR_REQUEST_TYPE},
        {"an output without rows", MODE_PREVIEW, [](AskedPicture& s) { s.request.m_szOutput.SetRows(0); },
         ERROR_GEOMETRY},
        {"a part behind the output", MODE_DEVELOP,
         [](AskedPicture& s) { s.request.m_rcImage = FRect(5424, 0, 5500, 100); }, ERROR_GEOMETRY},
        {"a part that ends before it begins", MODE_LOUPE,
         [](AskedPicture& s) { s.request.m_rcImage = FRect(9, 9, 3, 3); }, ERROR_GEOMETRY},
        {"a loupe on nothing", MODE_LOUPE, [](AskedPicture& s) { s.request.m_rcImage = FRect(); }, ERROR_GEOMETRY},
        {"a loupe behind the smaller picture of high ISO", MODE_LOUPE,
         [](AskedPicture& s) { s.camera.captureISO = 800, s.request.m_rcImage = FRect(2712, 0, 2800, 100); },
         ERROR_GEOMETRY},
        {"a zoom on nothing", MODE_ZOOM, zoom(0, 1), ERROR_GEOMETRY},
        {"a zoom that is larger than the output", MODE_ZOOM, zoom(5425, 1), ERROR_GEOMETRY},
        {"a zoom from too far away", MODE_ZOOM, zoom(65535, INT32_MAX), ERROR_GEOMETRY},
        {"parts of a crop without size", MODE_OUTPUT_8,
         [](AskedPicture& s) { s.request.m_szOutput = FSize(6000, 4000), s.request.m_rcCrop = FRect(); },
         ERROR_GEOMETRY},
    };
    for (const auto& c : cases) {
        // Each case spoils a new picture, so an error comes from that one change and not from a
        // case before.
        AskedPicture s(37, c.kind);
        c.spoil(s);
        EXPECT_EQ(s.Take(), c.error) << c.what;
    }
}

// Whatever a preview asks for, its picture lies inside its frame.
TEST(WorkGeometry, KeepsPreviewsInsideTheirFrames) {
    // The picture touches the left and top edges of the sensor at 0 and moves away from them with
    // larger values, while it reaches the last column in all four cases. These are the places
    // where rounding could push it out of the frame.
    for (int edge : {0, 1, 3, 100}) {
        AskedPicture s(37, MODE_PREVIEW);
        s.camera.calibration.Matrix<int32_t>("ActiveImageArea", {4}, {edge, 2 * edge, 5887, 3775 - edge});
        for (int columns = 1; columns < 3000; columns += 37) {
            // The rows are rounded down and get one more, so that a single column still has a row
            // and the proportions are seldom exactly 3:2.
            s.request.m_szOutput = FSize(columns, columns * 2 / 3 + 1);
            ASSERT_EQ(s.Take(), 0u);
            const FRect active = s.geometry.m_rcReducedActive;
            EXPECT_GE(active.GetLeft(), 0);
            EXPECT_GE(active.GetTop(), 0);
            EXPECT_LE(active.GetRight(), s.geometry.m_szReduced.GetCols());
            EXPECT_LE(active.GetBottom(), s.geometry.m_szReduced.GetRows());
        }
    }
}

}  // namespace
