#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"

#include <gtest/gtest.h>

#include <numeric>

#include "tests/kit/Calibration.h"

namespace {

class CamfileAccess : public testing::Test, protected Calibration {
protected:
    // Counts up from 1.
    void PutFloats(const char* name, const std::vector<uint32_t>& sizes) {
        std::vector<float> elements(std::accumulate(sizes.begin(), sizes.end(), size_t{1}, std::multiplies<>()));
        std::iota(elements.begin(), elements.end(), 1.0f);
        Put(name, sizes, elements);
    }
    const FCamdata& Data() { return *this; }
};

TEST_F(CamfileAccess, SingleNumbers) {
    Put<int16_t>("Int16", {1}, {-2});
    Put<int32_t>("Int32", {1}, {-70000});
    Put<uint16_t>("Uint16", {1}, {65534});
    Put<uint8_t>("Uint8", {1}, {200});
    Put<float>("Float", {1}, {-2.9f});
    Put<float>("Huge", {1}, {1e20f});
    Put<float>("Two", {2}, {1, 2});
    EXPECT_EQ(GetValueFromCamfile<int16_t>("Int16", Data()), -2);
    EXPECT_EQ(GetFloatFromCamfile("Float", Data()), -2.9f);
    EXPECT_EQ(GetFloatFromCamfile("Two", Data(), 5), 5);

    struct {
        const char* name;
        int value;
    } scalars[] = {{"Int16", 7},  {"Int32", -70000}, {"Uint16", 65534}, {"Uint8", 200},
                   {"Float", -2}, {"Huge", 7},       {"Two", 7},        {"None", 7}};
    for (auto [name, value] : scalars) EXPECT_EQ(GetScalarFromCamfile(name, Data(), 7), value) << name;
}

TEST_F(CamfileAccess, VectorsWithTheirCounts) {
    Put<uint16_t>("Defects", {5}, {1, 2, 3, 4, 5});
    Put<uint16_t>("Clusters", {2, 4}, {1, 2, 3, 4, 5, 6, 7, 8});
    Put<float>("Nothing", {0}, {});
    unsigned int count = 99;
    EXPECT_EQ(GetVectorFloatFromCamfile("Defects", Data(), count), nullptr);
    EXPECT_EQ(GetVectorFloatFromCamfile("Nothing", Data(), count), nullptr);
    EXPECT_EQ(GetBadPixelZt7PtrFromCamfile("Clusters", Data(), count), nullptr);
    EXPECT_EQ(count, 99u);
    EXPECT_EQ(GetBadPixelZt7PtrFromCamfile("Defects", Data(), count)[4], 5);
    EXPECT_EQ(count, 5u);
    EXPECT_EQ(GetBadPixelClusterZt7PtrFromCamfile("Clusters", Data(), count)[7], 8);
    EXPECT_EQ(count, 8u);
    EXPECT_EQ(GetVectorFromCamfile<uint16_t>("Defects", Data(), 5).size(), 5u);
    EXPECT_TRUE(GetVectorFromCamfile<uint16_t>("Defects", Data(), 6).empty());
}

TEST_F(CamfileAccess, VersionAndSensitivityHaveDefaults) {
    Put<float>("CaptureISO", {1}, {0});
    Put<float>("SensorISO", {1}, {400});
    EXPECT_EQ(GetCamsysVersionFromCamfile(Data()), 0u);
    EXPECT_EQ(GetISOFromCamfile("CaptureISO", Data()), 100);
    EXPECT_EQ(GetISOFromCamfile("SensorISO", Data()), 400);
    EXPECT_EQ(GetISOFromCamfile("None", Data()), 100);
    EXPECT_EQ(GetISOFromCamfile("CaptureISO", Data(), 800), 800);
    EXPECT_EQ(GetISOFromCamfile("SensorISO", Data(), 800), 400);
}

TEST_F(CamfileAccess, CamsysVersionIsOneNumber) {
    Put<uint16_t>("CamsysVersion", {3}, {2, 1, 3});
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
    EXPECT_EQ(GetRectFromCamfile("Area", Data()), FRect(10, 20, 110, 220));
    EXPECT_EQ(GetRectFromCamfile("Endless", Data()), FRect());
    EXPECT_EQ(GetFColorFloatFromCamfile("Color", Data()), FColorFloat(1, 2, 3));
    EXPECT_EQ(GetFColorFloatFromCamfile("None", Data(), FColorFloat(9)), FColorFloat(9));
    EXPECT_EQ(GetSpecialPixInfoFromCamfile("Grid", Data()).stepX, -1);
    EXPECT_EQ(CreatColorTempMatrix("Two", Data())[1], FColorMatrix(10, 11, 12, 13, 14, 15, 16, 17, 18));
    EXPECT_EQ(CreatColorTempAdjustColorMatrix("Two", Data())[0], FColorMatrix());

    auto temperatures = CreatColorTempTableInfo("Temperatures", Data());
    ASSERT_EQ(temperatures.size(), 28u);
    EXPECT_EQ(temperatures[1].m_fKelvin, 13);
    EXPECT_EQ(temperatures[1].m_cfGains, FColorFloat32(14, 1, 15));
    EXPECT_EQ(temperatures[1].m_mtxColor.m[8], 24);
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
    EXPECT_EQ((*table)[99], (FColorUInt16{3, 7, 11}));
    EXPECT_FALSE(CreateCLUTFromCamfileUINT16("Four", Data()));
    EXPECT_FALSE(CreateCLUTFromCamfileUINT16("Nothing", Data()));
    EXPECT_EQ(GetDefectTableFromCamfile("Four", Data()).size(), 12u);
}

}  // namespace
