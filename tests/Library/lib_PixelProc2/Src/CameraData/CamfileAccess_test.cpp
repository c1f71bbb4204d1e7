/*
 * Checks how named calibration entries become numbers, vectors, tables and pictures. Each test
 * puts entries of a certain element type and shape into the fixture and reads them back through
 * Data(). A getter accepts an entry only if type and shape suit it, and otherwise answers with a
 * default, a null pointer or an empty result. Elements that count up make it visible which one
 * ended up where.
 */
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"

#include <gtest/gtest.h>

#include <numeric>

#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/RowCorrection.h"
#include "tests/kit/Calibration.h"

namespace {

// The fixture is itself the calibration under test, so what a test puts in is gone with it and no
// test sees entries of another.
class CamfileAccess : public testing::Test, protected Calibration {
protected:
    // Counts up from 1.
    void PutFloats(const char* name, const std::vector<uint32_t>& sizes) {
        // The product has to start from 1 and in size_t. Sizes {2, 3, 3} give 18 elements, 1 to
        // 18, so an element's value is its flat index plus 1.
        std::vector<float> elements(std::accumulate(sizes.begin(), sizes.end(), size_t{1}, std::multiplies<>()));
        std::iota(elements.begin(), elements.end(), 1.0f);
        Put(name, sizes, elements);
    }
    const FCamdata& Data() { return *this; }
};

TEST_F(CamfileAccess, SingleNumbers) {
    Put<int16_t>("Int16", {1}, {-2});
    Put<int32_t>("Int32", {1}, {-70000});
    Put<uint32_t>("Uint32", {1}, {4000000000u});
    Put<uint16_t>("Uint16", {1}, {65534});
    Put<uint8_t>("Uint8", {1}, {200});
    Put<float>("Float", {1}, {-2.9f});
    Put<float>("Huge", {1}, {1e20f});
    Put<float>("Two", {2}, {1, 2});
    EXPECT_EQ(GetValueFromCamfile<int16_t>("Int16", Data()), -2);
    EXPECT_EQ(GetFloatFromCamfile("Float", Data()), -2.9f);
    // An entry with two elements is not a single number, so the default comes back instead of the
    // first element.
    EXPECT_EQ(GetFloatFromCamfile("Two", Data(), 5), 5);
    EXPECT_EQ(GetInt32FromCamfile("Int32", Data()), -70000);
    // Types have to match exactly. Neither int32 nor uint32 is read as the other, whatever the
    // value.
    EXPECT_EQ(GetInt32FromCamfile("Uint32", Data(), -5), -5);
    EXPECT_EQ(GetUint32FromCamfile("Uint32", Data()), 4000000000u);
    EXPECT_EQ(GetUint32FromCamfile("Int32", Data(), 5), 5u);
    bool found = false;
    EXPECT_EQ(GetUint16FromCamfile("Uint16", Data(), &found), 65534u);
    EXPECT_TRUE(found);
    // A wrong type gives 0 and clears the flag that the line before had set. Only the flag tells
    // this from a stored 0.
    EXPECT_EQ(GetUint16FromCamfile("Int16", Data(), &found), 0u);
    EXPECT_FALSE(found);
    EXPECT_EQ(GetUint16FromCamfile("Uint16", Data(), nullptr), 65534u);
    EXPECT_EQ(GetUint16FromCamfile("Int16", Data(), 0), 0u);

    struct {
        const char* name;
        int value;
    } scalars[] = {{"Int16", 7},  {"Int32", -70000}, {"Uint16", 65534}, {"Uint8", 200},
                   {"Float", -2}, {"Huge", 7},       {"Two", 7},        {"None", 7}};
    // This getter converts between types. -2.9 is cut towards zero to -2, while 1e20 does not fit
    // an int and gives the default 7, as do two elements, a missing name and an int16 entry.
    for (auto [name, value] : scalars) EXPECT_EQ(GetScalarFromCamfile(name, Data(), 7), value) << name;
}

TEST_F(CamfileAccess, VectorsWithTheirCounts) {
    Put<uint16_t>("Defects", {5}, {1, 2, 3, 4, 5});
    Put<uint16_t>("Clusters", {2, 4}, {1, 2, 3, 4, 5, 6, 7, 8});
    Put<float>("Nothing", {0}, {});
    Put<uint16_t>("NoClusters", {0}, {});
    Put<uint32_t>("Pixels", {2}, {7, 4000000000u});
    Put<int32_t>("Signed", {3}, {1, 2, -9});
    unsigned int count = 99;
    EXPECT_EQ(GetVectorFloatFromCamfile("Defects", Data(), count), nullptr);
    EXPECT_EQ(GetVectorFloatFromCamfile("Nothing", Data(), count), nullptr);
    EXPECT_EQ(GetBadPixelZt7PtrFromCamfile("Clusters", Data(), count), nullptr);
    // None of the three refusals above (wrong type, no elements, two dimensions) may touch the
    // count.
    EXPECT_EQ(count, 99u);
    EXPECT_EQ(GetBadPixelZt7PtrFromCamfile("Defects", Data(), count)[4], 5);
    EXPECT_EQ(count, 5u);
    // Here the count covers all elements, 2 x 4 = 8, whereas the Zt6 getter below reports the 4 of
    // one row for the same entry.
    EXPECT_EQ(GetBadPixelClusterZt7PtrFromCamfile("Clusters", Data(), count)[7], 8);
    EXPECT_EQ(count, 8u);
    EXPECT_EQ(GetBadPixelZt6PtrFromCamfile("Clusters", Data(), count)[7], 8);
    EXPECT_EQ(count, 4u);  // in a row
    EXPECT_EQ(GetBadPixelZt6PtrFromCamfile("Defects", Data(), count), nullptr);
    EXPECT_EQ(GetBadPixelClusterPtrFromCamfile("Defects", Data(), count)[4], 5);
    EXPECT_EQ(count, 5u);
    // Null alone does not tell a missing entry from an empty one. The count does: it stays 5 for
    // the missing entry and becomes 0 for the empty one.
    for (auto lookUp : {GetBadPixelClusterPtrFromCamfile, GetBadPixelClusterZt7PtrFromCamfile,
                        GetBadPixelClusterLumaZt7PtrFromCamfile}) {
        count = 5;
        EXPECT_EQ(lookUp("None", Data(), count), nullptr);
        EXPECT_EQ(count, 5u);
        EXPECT_EQ(lookUp("NoClusters", Data(), count), nullptr);
        EXPECT_EQ(count, 0u);
    }
    EXPECT_EQ(GetBadPixelPtrFromCamfile("Defects", Data(), count), nullptr);
    EXPECT_EQ(GetBadPixelPtrFromCamfile("Pixels", Data(), count)[1], 4000000000u);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(GetVectorINT32FromCamfile("Pixels", Data(), count), nullptr);
    EXPECT_EQ(GetVectorINT32FromCamfile("Signed", Data(), count)[2], -9);
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(GetVectorFromCamfile<uint16_t>("Defects", Data(), 5).size(), 5u);
    // Asking for more elements than there are gives nothing at all, not a shorter vector.
    EXPECT_TRUE(GetVectorFromCamfile<uint16_t>("Defects", Data(), 6).empty());
}

TEST_F(CamfileAccess, VersionAndSensitivityHaveDefaults) {
    Put<float>("CaptureISO", {1}, {0});
    Put<float>("SensorISO", {1}, {400});
    EXPECT_EQ(GetCamsysVersionFromCamfile(Data()), 0u);
    // A stored sensitivity of 0 counts as none, so the default applies: 100, or the one passed in.
    EXPECT_EQ(GetISOFromCamfile("CaptureISO", Data()), 100);
    EXPECT_EQ(GetISOFromCamfile("SensorISO", Data()), 400);
    EXPECT_EQ(GetISOFromCamfile("None", Data()), 100);
    EXPECT_EQ(GetISOFromCamfile("CaptureISO", Data(), 800), 800);
    EXPECT_EQ(GetISOFromCamfile("SensorISO", Data(), 800), 400);
}

TEST_F(CamfileAccess, CamsysVersionIsOneNumber) {
    Put<uint16_t>("CamsysVersion", {3}, {2, 1, 3});
    // Three decimal digits for each of the lower parts: 2 x 1000000 + 1 x 1000 + 3.
    EXPECT_EQ(GetCamsysVersionFromCamfile(Data()), 2001003u);
}

TEST_F(CamfileAccess, ColoursAreasAndMatrices) {
    Put<int32_t>("Area", {4}, {10, 20, 109, 219});
    Put<int32_t>("Endless", {4}, {0, 0, INT32_MAX, 9});
    Put<uint16_t>("Grid", {2, 2}, {1, 2, 65535, 4});
    PutFloats("Color", {3});
    PutFloats("Two", {2, 3, 3});
    PutFloats("Temperatures", {28, 12});
    PutFloats("TooFew", {27, 12});
    PutFloats("PostPoly", {3, 9});
    PutFloats("Drift", {2, 3, 2});
    Put<int16_t>("Int16", {3}, {-1, 2, -3});
    Put<int32_t>("Int32", {3}, {-70000, 2, 3});
    // The stored corner belongs to the area, but FRect ends behind it, hence 109 + 1 and 219 + 1.
    EXPECT_EQ(GetRectFromCamfile("Area", Data()), FRect(10, 20, 110, 220));
    // Adding 1 to INT32_MAX would overflow, so the rectangle comes back empty.
    EXPECT_EQ(GetRectFromCamfile("Endless", Data()), FRect());
    EXPECT_EQ(GetFColorFloatFromCamfile("Color", Data()), FColorFloat(1, 2, 3));
    EXPECT_EQ(GetFColorFloatFromCamfile("None", Data(), FColorFloat(9)), FColorFloat(9));
    EXPECT_EQ(GetFColorInt16FromCamfile("Int16", Data()), FColorInt(-1, 2, -3));
    EXPECT_EQ(GetFColorInt32FromCamfile("Int32", Data()), FColorInt(-70000, 2, 3));
    EXPECT_EQ(GetFColorInt16FromCamfile("Int32", Data()), FColorInt());
    // The third element, 65535, is taken as a signed 16 bit number.
    EXPECT_EQ(GetSpecialPixInfoFromCamfile("Grid", Data()).stepX, -1);
    // The second matrix starts behind the 9 elements of the first, so with 10.
    EXPECT_EQ(CreatColorTempMatrix("Two", Data())[1], FColorMatrix(10, 11, 12, 13, 14, 15, 16, 17, 18));
    EXPECT_EQ(CreatColorTempAdjustColorMatrix("Two", Data())[0], FColorMatrix());
    // Row 1 of 9 coefficients starts with 10, so index 2 holds 12. An entry of another shape
    // leaves the coefficients 0.
    EXPECT_EQ(GetPostPolyFromCamfile("PostPoly", Data()).coef[1][2], 12);
    EXPECT_EQ(GetPostPolyFromCamfile("Drift", Data()).coef[0][0], 0);
    const auto drift = GetDarkDriftFromCamfile("Drift", Data());
    // Slope and base alternate for each channel: 1, 2 for red, 3, 4 for green, 5, 6 for blue. The
    // bottom follows with 7 to 12.
    EXPECT_EQ(drift.top.slope, FColorFloat(1, 3, 5));
    EXPECT_EQ(drift.top.base, FColorFloat(2, 4, 6));
    EXPECT_EQ(drift.bottom.base, FColorFloat(8, 10, 12));
    EXPECT_EQ(GetDarkDriftFromCamfile("PostPoly", Data()).bottom.base, FColorFloat());

    auto temperatures = CreatColorTempTableInfo("Temperatures", Data());
    ASSERT_EQ(temperatures.size(), 28u);
    // Row 1 holds 13 to 24: the temperature, the gains of red and blue, then nine matrix elements.
    // Green is not stored, its gain is 1.
    EXPECT_EQ(temperatures[1].m_fKelvin, 13);
    EXPECT_EQ(temperatures[1].m_cfGains, FColorFloat32(14, 1, 15));
    EXPECT_EQ(temperatures[1].m_mtxColor.m[8], 24);
    // With 27 rows instead of 28 the result is a table of one entry, not an empty one.
    EXPECT_EQ(CreatColorTempTableInfo("TooFew", Data()).size(), 1u);
}

TEST_F(CamfileAccess, Tables) {
    std::vector<uint16_t> counting(12);
    std::iota(counting.begin(), counting.end(), uint16_t{0});
    Put("Three", {3, 4}, counting);
    Put("Four", {4, 3}, counting);
    Put<uint16_t>("Nothing", {3, 0}, {});
    auto table = CreateCLUTFromCamfileUINT16("Three", Data());
    ASSERT_TRUE(table);
    // Each channel has its own row of 4, and an index beyond the end takes the last element: 3, 7
    // and 11.
    EXPECT_EQ((*table)[99], (FColorUInt16{3, 7, 11}));
    EXPECT_FALSE(CreateCLUTFromCamfileUINT16("Four", Data()));
    EXPECT_FALSE(CreateCLUTFromCamfileUINT16("Nothing", Data()));
    EXPECT_EQ(GetDefectTableFromCamfile("Four", Data()).size(), 12u);
}

TEST_F(CamfileAccess, LinesAndGrids) {
    Put<int16_t>("Five", {5}, {0, 10, 20, 30, 40});
    PutFloats("Lines", {3, 2, 4});
    PutFloats("Gains", {2, 4, 3});
    auto line = CreateLUTFromCamfile("Five", Data());
    ASSERT_TRUE(line);
    for (uint32_t i = 0; i < 5; ++i) EXPECT_EQ((*line)[i], 10 * i);
    EXPECT_EQ((*line)[7], 40);
    EXPECT_FALSE(CreateLUTFromCamfile("Lines", Data()));
    auto lines = CreateInterpLUTFromCamfile("Lines", Data());
    ASSERT_TRUE(lines);
    EXPECT_EQ(lines->m_uiSize, 4u);
    // Sizes are channel, curve, point. Channel 1 starts behind 8 elements, so its point 3 is 8 + 3
    // + 1 = 12. The second curve of channel 2 starts with 16 + 4 + 1 = 21.
    EXPECT_EQ(lines->m_apFirst[1][3], 12);
    EXPECT_EQ(lines->m_apSecond[2][0], 21);
    EXPECT_FALSE(CreateInterpLUTFromCamfile("Gains", Data()));
    auto gains = CreateSpatialGainFromCamfile("Gains", Data());
    ASSERT_TRUE(gains);
    EXPECT_EQ(gains->GetCols(), 4u);
    // Row 1, column 3 is the eighth triple, behind 7 x 3 = 21 elements.
    EXPECT_EQ(gains->GetRowPtr(1)[3], FColorFloat32(22, 23, 24));
    EXPECT_FALSE(CreateSpatialGainFromCamfile("Lines", Data()));
}

TEST_F(CamfileAccess, PicturesAndTexts) {
    Put<int16_t>("Mono", {2, 3}, {1, 2, 3, 4, 5, -6});
    Put<int16_t>("Color", {2, 1, 3}, {1, 2, 3, 4, 5, -6});
    Put<uint8_t>("Bytes", {1, 2, 3}, {1, 2, 3, 4, 5, 200});
    Put<int16_t>("Four", {1, 1, 4}, {1, 2, 3, 4});
    Text("Words", "as they are");
    auto mono = CreatePixmap16SMonoFromCamfileImage("Mono", Data());
    ASSERT_TRUE(mono);
    // Calibration sizes name the rows first, FSize the columns.
    EXPECT_EQ(FSize(mono->GetCols(), mono->GetRows()), FSize(3, 2));
    EXPECT_EQ(*mono->PixelAt(2, 1), -6);
    auto color = CreatePixmap48SRGBFromCamfileImage("Color", Data());
    ASSERT_TRUE(color);
    EXPECT_EQ(FSize(color->GetCols(), color->GetRows()), FSize(1, 2));
    EXPECT_EQ(color->PixelAt(0, 1)->b, -6);
    // The getter accepts signed elements for an unsigned picture and keeps their bits: -6 becomes
    // 65536 - 6.
    auto without = CreatePixmap48RGBFromCamfileImage("Color", Data());  // a sign
    ASSERT_TRUE(without);
    EXPECT_EQ(without->PixelAt(0, 1)->b, 65530);
    auto bytes = CreatePixmap24RGBFromCamfileImage("Bytes", Data());
    ASSERT_TRUE(bytes);
    EXPECT_EQ(bytes->PixelAt(1, 0)->b, 200);
    EXPECT_FALSE(CreatePixmap16SMonoFromCamfileImage("Color", Data()));
    EXPECT_FALSE(CreatePixmap48SRGBFromCamfileImage("Four", Data()));
    EXPECT_FALSE(CreatePixmap24RGBFromCamfileImage("Color", Data()));

    unsigned int length = 99;
    const char* words = GetTextFromCamfile("Words", Data(), length);
    EXPECT_EQ(std::string_view(words, length), "as they are");
    EXPECT_EQ(GetTextFromCamfile("Mono", Data(), length), nullptr);
    // Unlike the counts of vectors, the length is cleared when the entry is no text.
    EXPECT_EQ(length, 0u);
}

}  // namespace
