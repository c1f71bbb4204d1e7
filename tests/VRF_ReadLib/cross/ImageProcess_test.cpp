/*
 * Drives ImageProcess from a written camera file to the developed picture, with a scripted engine
 * in place of a real one. The fixture lays out a plug-in folder, loads the driver from it, and
 * lets tests set the engine's answers before each develop. Open writes a file and hands it to
 * setFile, process develops it, and Calls shows what reached the engine. The tests cover pixel
 * data, sizes, adjustments, repeated develops, refused or damaged files, and the end of the
 * program. Driver and engine keep state between calls, so the order of steps within a test
 * matters.
 */
#include "VRF_ReadLib/cross/ImageProcess.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <random>

#include "platform/surfacebroker/SurfaceTest.h"
#include "tests/kit/ScriptedPlugin.h"

namespace {

using testing::ElementsAre;

constexpr uint64_t Pellion = ProcessVersion(3, 1, 3, 0);

// A plug-in's folder with one engine that follows a script.
class ImageProcessTest : public testing::Test {
protected:
    // The engine is placed in the folder, the helper libraries are linked beside it and its
    // capability is filled in before initDll runs. A test that needs another process version must
    // therefore pass it here; setting it later would come after loading.
    explicit ImageProcessTest(uint64_t version = Pellion) : engine(folder.Path("Sensor/engine.dylib")) {
        for (const char* name : {"huffcodec.dylib", "surfacebroker.dylib"}) {
            std::filesystem::create_symlink(std::string(PRODUCT_DIR "/") + name, folder.Path(name));
        }
        engine->capability = Everything();
        engine->capability.ullProcessVersion = version;
        EXPECT_EQ(driver.initDll(folder.Path("Temp"), folder.Path()), 0);
    }

    // Offers all fields; fill light goes from -2 to 2 in tenths.
    static tagDllCapabilityData Everything() {
        tagDllCapabilityData capability;
        // Sets every byte to 1, so no field is zero; a 32-bit one reads 0x01010101. Only aField15
        // then gets real numbers: highest, lowest and step, each over 10.
        std::memset(&capability, 1, sizeof capability);
        for (auto& triple : capability.aField15) triple = {{20, 10}, {-20, 10}, {1, 10}};
        return capability;
    }

    int Open(const std::vector<uint8_t>& file, const char* name = "picture.vrf") {
        // The stream is a temporary that closes at the end of this statement, so the file is
        // complete on disk before setFile reads it.
        std::ofstream(folder.Path(name), std::ios::binary)
            .write(reinterpret_cast<const char*>(file.data()), file.size());
        return driver.setFile(folder.Path(name));
    }
    int Open(const SyntheticCamera& camera) { return Open(camera.Write(camera.Expose(FlatScene()))); }

    // The calls of an entry since the last question.
    std::vector<EngineCall> Calls(const std::string& entry) {
        // Empties the whole log, so calls of other entries are lost too, not only those returned.
        std::vector<EngineCall> calls = std::exchange(engine->calls, {});
        std::erase_if(calls, [&](const EngineCall& call) { return call.entry != entry; });
        return calls;
    }

    // The order of these members matters: the engine needs the folder's path when it is built, and
    // on the way out the driver goes first and the folder last.
    TempFolder folder;
    ScriptedEngine engine;
    ImageProcess driver;
};

TEST_F(ImageProcessTest, EngineGetsTheSamplesOfTheSensor) {
    for (const bool low : {false, true}) {
        const SyntheticCamera camera(37, SyntheticCamera::Frame::Tiny, low);
        const RawFrame frame = camera.Expose(PatchesScene(), 1);
        ASSERT_EQ(Open(camera.Write(frame)), 0);
        ASSERT_EQ(driver.process(E_BASE_DEFAULT, 0, E_DEVELOP_16BIT), 0);
        const EngineCall call = Calls("requestProcess").at(0);
        const std::vector<float> expected = DecodedPixels(frame);
        EXPECT_EQ(std::memcmp(call.rawImage, expected.data(), expected.size() * sizeof(float)), 0);
        // The engine must get the driver's own buffer, not a copy. The buffer may be larger than
        // the samples, and it has to outlive process, as the comparison above reads it afterwards.
        EXPECT_EQ(driver.getRaw().data(), call.rawImage);
        EXPECT_GE(driver.getRaw().size(), expected.size() * sizeof(float));
        const std::vector<uint8_t> calibration = camera.CalibrationData();
        EXPECT_EQ(std::memcmp(call.record.pCalibrationData, calibration.data(), calibration.size()), 0);
    }
}

TEST_F(ImageProcessTest, StripsBecomeOnePicture) {
    engine->columns = 15;
    // A step is an answer and a number of rows. Answer 3 asks for another call and 0 ends the
    // picture; the last step's 0 rows stand for the rest, here 12 - 5 - 4 = 3.
    engine->steps = {{3, 5}, {3, 4}, {0, 0}};
    ASSERT_EQ(Open(SyntheticCamera()), 0);
    for (const auto& [purpose, bytes] : {std::pair{E_DEVELOP_16BIT, 2}, {E_DEVELOP_BITMAP, 1}}) {
        ASSERT_EQ(driver.process(E_BASE_DEFAULT, 0, purpose), 0);
        std::vector<uint32_t> modes;
        for (const EngineCall& call : Calls("requestProcess")) {
            modes.push_back(call.mode);
            EXPECT_EQ(call.rectangle.left, -1);
            EXPECT_EQ(call.capacity, 1);
        }
        // The first call names the kind of picture, 5 for 16 bits or 4 for a bitmap; the calls
        // that go on with it use 8.
        EXPECT_THAT(modes, ElementsAre(bytes == 2 ? 5 : 4, 8, 8));
        EXPECT_EQ(driver.developedWidth, 15u);
        EXPECT_EQ(driver.developedHeight, 12u);
        // Rows are filled up to a multiple of four bytes: 15 * 3 * 2 = 90 becomes 92, and 15 * 3 =
        // 45 becomes 48.
        EXPECT_EQ(driver.rowPadding, bytes == 2 ? 2u : 3u);

        const auto pixels = bytes == 2 ? driver.get16bitRGB() : driver.getBitmap().subspan(54);
        const size_t rowBytes = 15 * 3 * bytes + driver.rowPadding;
        ASSERT_EQ(pixels.size(), 12 * rowBytes);
        for (int y = 0; y < 12; ++y) {
            const uint16_t sample = EngineScript::Sample(14, y, 2);
            // Sample 44 = 14 * 3 + 2 is the last of its row, so a wrong padding or a misplaced
            // strip shows here. For a bitmap only the low byte is compared.
            EXPECT_EQ(std::memcmp(&pixels[y * rowBytes + 44 * bytes], &sample, bytes), 0) << y;
        }
    }
}

TEST_F(ImageProcessTest, PreviewsFitTheirBoxAndTheFinishedPicture) {
    // However large the box, the finished picture sets the limit. For 6000x4000 that is 3000x2000
    // at ISO 100, 2000x1333 at ISO 1600 and 1500x1000 at ISO 6400, the last turned to 1000x1500 by
    // the rotation; a low file keeps its full 3000x2000. No side falls to 0: a quarter of a single
    // row still gives 1. A box of 0 by 0 selects a default size.
    struct {
        uint32_t width, height, rotation;
        bool low;
        int iso, boxWidth, boxHeight, expectedWidth, expectedHeight;
    } const cases[] = {
        {6000, 4000, 0, false, 100, 0, 0, 751, 500},
        {6000, 4000, 0, false, 100, 300, 300, 301, 300},
        {6000, 4000, 90, false, 100, 600, 400, 266, 401},
        {7, 7, 270, false, 100, 0, 0, 2, 1},
        {6000, 4000, 0, false, 100, 1 << 20, 9, 3000, 2000},
        {6000, 4000, 0, false, 1600, 3000, 2000, 2000, 1333},
        {6000, 4000, 270, false, 6400, 3000, 2000, 1000, 1500},
        {3000, 2000, 0, true, 100, 4000, 2667, 3000, 2000},
        {6000, 1, 0, false, 6400, 3000, 2000, 1500, 1},
    };
    for (const auto& [width, height, rotation, low, iso, boxWidth, boxHeight, expectedWidth, expectedHeight] : cases) {
        SyntheticCamera camera(37, SyntheticCamera::Frame::Tiny, low);
        camera.header.width = width;
        camera.header.height = height;
        camera.header.rotation = rotation;
        // Replaces the ISO value of a tag the camera must already have, and does so before Open,
        // which writes the file.
        std::ranges::find(camera.captureFacts, 0x8827, &FileTag::id)->values = {iso};
        ASSERT_EQ(Open(camera), 0);
        ASSERT_EQ(driver.process(E_BASE_DEFAULT, 0, E_DEVELOP_PREVIEW, boxWidth, boxHeight), 0);
        const EngineCall call = Calls("requestProcess").at(0);
        EXPECT_EQ(call.mode, 0u);
        EXPECT_EQ(call.record.usWidth, expectedWidth) << width << "x" << height;
        EXPECT_EQ(call.record.usHeight, expectedHeight) << width << "x" << height;
    }
}

// Crop and fill light as the engine gets them.
TEST_F(ImageProcessTest, AdjustmentsStayWithinPictureAndEngine) {
    constexpr int64_t none = -1;
    // Crops are left, top, right and bottom. An edge beyond the picture is cut to 896x672, and an
    // absent one is the picture's own. If nothing would be left, as with left 300 and right 100 or
    // left 896, the whole picture is used. Fill light is held within -2 to 2 and sent in tenths:
    // 1.25 becomes 12, not 13, and 3 becomes 20.
    struct {
        std::array<int64_t, 4> crop;
        float fillLight;
        std::array<int, 4> expectedCrop;
        int expectedFillLight;
    } const cases[] = {
        {{100, 50, 300, 250}, 1.25f, {100, 50, 300, 250}, 12}, {{100, 50, 65535, 65535}, 3, {100, 50, 896, 672}, 20},
        {{300, 50, 100, 250}, -3, {0, 0, 896, 672}, -20},      {{896, 0, 65535, 10}, 0.7f, {0, 0, 896, 672}, 7},
        {{100, none, none, none}, 0, {100, 0, 896, 672}, 0},   {{none, none, none, 250}, 0, {0, 0, 896, 250}, 0},
    };
    for (const auto& [crop, fillLight, expectedCrop, expectedFillLight] : cases) {
        SyntheticCamera camera;
        for (uint16_t i = 0; i < 4; ++i) {
            if (crop[i] == none) continue;
            camera.header.captureSettings.push_back({static_cast<uint16_t>(0x1F + i), 3, {crop[i]}});
        }
        ASSERT_EQ(Open(camera), 0);
        ASSERT_EQ(driver.process(E_BASE_CAPTURE, fillLight, E_DEVELOP_16BIT), 0);
        const tagAdjustmentParameters record = Calls("requestProcess").at(0).record;
        EXPECT_THAT(expectedCrop,
                    ElementsAre(record.usCropLeft, record.usCropTop, record.usCropRight, record.usCropBottom));
        EXPECT_EQ(record.usWidth, record.usCropRight - record.usCropLeft);
        EXPECT_EQ(record.usHeight, record.usCropBottom - record.usCropTop);
        EXPECT_EQ(record.srColorFillLight.iNumerator, expectedFillLight);
        EXPECT_EQ(record.srColorFillLight.iDenominator, 10);
    }
}

TEST_F(ImageProcessTest, OnlyTheFirstDevelopTellsEverything) {
    auto present = [&] {
        std::vector<int> fields;
        const tagAdjustmentParameters record = Calls("requestProcess").at(0).record;
        EXPECT_EQ(record.usFieldCount, 128);
        for (int i = 0; i < 132; ++i) {
            // Field i is bit i % 32 of word i / 32, so field 37 is bit 5 of word 1.
            if (record.auiPresence[i / 32] >> i % 32 & 1) fields.push_back(i);
        }
        return fields;
    };
    // What the engine writes into its record must not come back as the user's wish.
    engine->change = [](tagAdjustmentParameters& record) { record.srColorExposure = {7, 10}; };
    SyntheticCamera camera;
    camera.savedAdjustments = {{{{5, 10, {3, 10}}}, {}, {}}};
    ASSERT_EQ(Open(camera), 0);
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(driver.process(E_BASE_DEFAULT, 0, E_DEVELOP_PREVIEW), 0);
        // The first develop marks more than 90 fields as present; a repeat with the same settings
        // must not.
        EXPECT_EQ(present().size() > 90, i == 0);
    }
    ASSERT_EQ(driver.process(E_BASE_SAVED, 0.5f, E_DEVELOP_PREVIEW), 0);
    // Field 17 follows the saved adjustment and field 21 the fill light. Going back to the default
    // base with the same fill light therefore changes 17 alone, while a 16-bit develop tells
    // everything again.
    EXPECT_THAT(present(), ElementsAre(17, 21));
    ASSERT_EQ(driver.process(E_BASE_DEFAULT, 0.5f, E_DEVELOP_PREVIEW), 0);
    EXPECT_THAT(present(), ElementsAre(17));
    ASSERT_EQ(driver.process(E_BASE_DEFAULT, 0.5f, E_DEVELOP_16BIT), 0);
    EXPECT_GT(present().size(), 90u);

    // A cancelled develop has brought its settings over, one whose size nobody could tell has not.
    engine->steps = {{1, 0}};
    ASSERT_EQ(driver.process(E_BASE_SAVED, 0.5f, E_DEVELOP_PREVIEW), 1);
    // Fields 0 and 1 are told as well because the develop before this one made a 16-bit picture,
    // not a preview.
    EXPECT_THAT(present(), ElementsAre(0, 1, 17));
    engine->sizeAnswer = -1;
    ASSERT_EQ(driver.process(E_BASE_SAVED, 0.7f, E_DEVELOP_PREVIEW), -3);
    engine->sizeAnswer = 0;
    engine->steps = {{-13, 0}};
    ASSERT_EQ(driver.process(E_BASE_SAVED, 0.7f, E_DEVELOP_PREVIEW), -4);
    // Fill light 0.7 is still news here, since the develop that failed with -3 did not count as
    // told. The base had already arrived with the cancelled one, so 17 is absent.
    EXPECT_THAT(present(), ElementsAre(21));
    engine->steps = {};
    ASSERT_EQ(driver.process(E_BASE_SAVED, 0.7f, E_DEVELOP_PREVIEW), 0);
    // After the engine's own failure, -13, the driver no longer relies on what it told before and
    // sends everything, although the settings are unchanged.
    EXPECT_GT(present().size(), 90u);
}

TEST_F(ImageProcessTest, WhatDidNotStartCanBeTriedAgain) {
    ImageProcess other;
    EXPECT_EQ(other.setFile(folder.Path("picture.vrf")), -1);
    TempFolder empty;
    // The second try shows that a failed load leaves nothing behind that changes the answer; the
    // same object then loads once the libraries are there.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(other.initDll("", empty.Path()), -1);
    for (const char* name : {"huffcodec.dylib", "surfacebroker.dylib"}) {
        std::filesystem::create_symlink(std::string(PRODUCT_DIR "/") + name, empty.Path(name));
    }
    EXPECT_EQ(other.initDll("", empty.Path()), 0);  // the engines are those of the first driver
    EXPECT_EQ(ImageProcess("", empty.Path()).setFile(empty.Path("missing.vrf")), EmNotOpened);
}

TEST_F(ImageProcessTest, FailuresOfTheEngineReachTheCaller) {
    EXPECT_EQ(driver.process(E_BASE_DEFAULT, 0, E_DEVELOP_PREVIEW), -2);
    ASSERT_EQ(Open(SyntheticCamera()), 0);
    // The engine's 1 is passed on as a cancel, while other trouble becomes -3 before developing
    // and -4 during it. With 1 << 26 rows, 32 bytes a row already make 2^31, more than an int32_t
    // holds. In the last case 6 + 6 rows fill the promised 12, so the extra one has no room.
    struct {
        const char* what;
        int sizeAnswer, rows;
        std::vector<EngineScript::Step> steps;
        int answer;
    } const cases[] = {
        {"no size", -1, 12, {{0, 0}}, -3},
        {"cancelled before the first strip", 1, 12, {{0, 0}}, 1},
        {"no rows", 0, 0, {{0, 0}}, -3},
        {"more than 2 GB", 0, 1 << 26, {{0, 1}}, -3},
        {"cancelled", 0, 12, {{3, 6}, {1, 0}}, 1},
        {"out of memory", 0, 12, {{-13, 0}}, -4},
        {"more rows than promised", 0, 12, {{3, 6}, {3, 6}, {0, 1}}, -4},
    };
    for (const auto& [what, sizeAnswer, rows, steps, answer] : cases) {
        engine->sizeAnswer = sizeAnswer;
        engine->rows = rows;
        engine->steps = steps;
        EXPECT_EQ(driver.process(E_BASE_DEFAULT, 0, E_DEVELOP_16BIT), answer) << what;
    }
    engine->sizeAnswer = 0;
    engine->rows = 12;
    // The script of the last case is still set and would end in -4, so an answer of 1 can only
    // come from this callback.
    driver.progress = [](int) { return 1; };
    EXPECT_EQ(driver.process(E_BASE_DEFAULT, 0, E_DEVELOP_16BIT), 1);
    EXPECT_TRUE(driver.get16bitRGB().empty());
}

// The refused file has saved adjustments, an EXIF block and a rotation; none of it may show in the next one.
TEST_F(ImageProcessTest, NothingOfAnEarlierFileRemains) {
    // Opens the library that the fixture links into its folder, to read the surface counts the
    // driver causes.
    const UnManagedDll broker(PRODUCT_DIR "/surfacebroker.dylib");
    const SurfaceTestRecord& surfaces = *reinterpret_cast<SurfaceTestEntry*>(broker.Find("SurfaceTest"))();
    engine->borrow = {420, 31};
    SyntheticCamera first, second;
    first.savedAdjustments.emplace();
    first.header.rotation = 90;
    ASSERT_EQ(Open(first), 0);
    ASSERT_EQ(driver.process(E_BASE_DEFAULT, 0, E_DEVELOP_PREVIEW), 0);
    EXPECT_TRUE(driver.hasSavedAdjustments());
    EXPECT_FALSE(driver.file().exif.empty());
    EXPECT_EQ(surfaces.lent, 3);

    second.preview = false;
    ASSERT_EQ(Open(second), 0);
    EXPECT_FALSE(driver.hasSavedAdjustments());
    EXPECT_TRUE(driver.file().exif.empty());
    EXPECT_TRUE(driver.getPreview().empty());
    // Loading another file has to give surfaces back: three were lent after the develop, one
    // remains.
    EXPECT_EQ(surfaces.lent, 1);
    ASSERT_EQ(driver.process(E_BASE_DEFAULT, 0, E_DEVELOP_PREVIEW), 0);
    // The log still holds the first file's develop, hence back(). Orientation 1 shows that the
    // rotation of 90 is gone.
    EXPECT_EQ(Calls("requestProcess").back().record.usOrientation, 1);

    EXPECT_NE(driver.setFile(folder.Path("missing.vrf")), 0);
    EXPECT_EQ(driver.process(E_BASE_DEFAULT, 0, E_DEVELOP_PREVIEW), -2);
}

TEST_F(ImageProcessTest, RefusesClaimsThatCannotBe) {
    const SyntheticCamera camera;
    const std::vector<uint8_t> good = camera.Write(camera.Expose(FlatScene()));
    const size_t raw = FindSection(good, "IMAG"), calibration = FindSection(good, "CAMF");
    // Each case changes four bytes of an otherwise good file, so the refusal can be put down to
    // that one value.
    auto bent = [&](size_t offset, uint32_t value) {
        std::vector<uint8_t> file = good;
        std::memcpy(&file[offset], &value, sizeof value);
        return file;
    };
    struct {
        const char* what;
        std::vector<uint8_t> file;
        int answer;
        bool cameraUnknown = false;
    } const cases[] = {
        {"nothing wrong", good, 0},
        {"no width", bent(40, 0), -3},
        {"no height", bent(44, 0), -3},
        {"a width that no record holds", bent(40, 65536), -3},
        {"no columns", bent(raw + 16, 0), -8},
        {"more columns than memory", bent(raw + 16, 65535), -8},
        {"no rows", bent(raw + 20, 0), -8},
        {"more data than the file", bent(raw + 24, 70 << 20), -8},
        {"more data than memory", bent(raw + 24, 75 << 20), -8},
        {"a plane of negative size", bent(raw + 84, 0xFFFFFFFF), -8},
        {"planes larger than the data", bent(raw + 88, 60 << 20), -8},
        {"no engine for the process version", bent(12, 5), -1, true},
        {"data of another sensor", bent(raw + 12, 39), -1, true},
        {"no calibration data", bent(good.size() - 4 - 4, 0), -3},
        {"calibration data past its section", bent(calibration + 56, 1 << 30), -3},
        {"more calibration data than engines read", bent(calibration + 12, 8764601), -1},
    };
    // One driver takes the files in turn, the good one first, so a refusal must also drop the
    // picture loaded before. The answer -1 alone does not mean an unknown camera: too much
    // calibration data gives it as well, and only isCameraUnknown tells them apart.
    for (const auto& [what, file, answer, cameraUnknown] : cases) {
        EXPECT_EQ(Open(file), answer) << what;
        EXPECT_EQ(driver.isCameraUnknown(), cameraUnknown) << what;
        EXPECT_EQ(driver.getRaw().empty(), answer != 0) << what;
        EXPECT_EQ(driver.process(E_BASE_CAPTURE, 0, E_DEVELOP_PREVIEW), answer == 0 ? 0 : -2) << what;
    }
}

// Hands the version to the fixture's constructor because the driver is loaded there, before a test
// body could change it.
struct LaterEngineTest : ImageProcessTest {
    LaterEngineTest() : ImageProcessTest(ProcessVersion(4, 0, 1, 0)) {}
};

TEST_F(LaterEngineTest, TakesItsOwnSensorOnly) {
    for (uint16_t major : {4, 5}) {
        for (uint32_t format : {37, 39}) {
            SyntheticCamera camera(format);
            camera.header.processVersion = {major, 0, 0, 0};
            EXPECT_EQ(Open(camera), format == 39 ? 0 : -1) << major << " " << format;
        }
    }
}

// Wherever a file is damaged, it is refused or developed. Behind the image lies a page that nobody may touch.
TEST_F(ImageProcessTest, SurvivesAnyDamage) {
    SyntheticCamera camera(37, SyntheticCamera::Frame::Tiny, true);
    camera.savedAdjustments = {{{{5, 10, {3, 10}}}, {{6, 3, {1, 2, 3}}}, {}}};
    camera.header.processVersion = {3, 0, 0, 0};  // takes every data format
    const std::vector<uint8_t> good = camera.Write(camera.Expose(FlatScene()));
    const size_t heads[] = {0,
                            FindSection(good, "IMA2"),
                            FindSection(good, "IMAG"),
                            FindSection(good, "CAMF"),
                            FindSection(good, "KPXA"),
                            good.size() - 100};
    const uint32_t formats[] = {6, 30, 31, 32, 35, 36, 37, 38, 39, 40, 41, 42, 43};
    // The fixed seed makes a failing round come back in the next run of the same build.
    std::mt19937 random(1);
    for (int round = 0; round < 150; ++round) {
        std::vector<uint8_t> file = good;
        // Goes through the 13 data formats in turn, so each gets at least 11 of the 150 rounds,
        // unless the damage below hits this word too.
        std::memcpy(&file[heads[2] + 12], &formats[round % std::size(formats)], 4);
        for (int i = 0; i < 3; ++i) {
            // The last head lies 100 bytes before the end and at most 95 are added, so from there
            // the offset stays inside the file.
            const size_t offset = heads[random() % std::size(heads)] + random() % 96;
            file[offset] = random() % 2 ? 0xFF : random() & 255;
        }
        // Nothing is compared: the test fails by crashing, and either answer will do.
        if (Open(file) == 0) driver.process(E_BASE_SAVED, 0, E_DEVELOP_PREVIEW);
    }
}

// Made before main, in a program whose environment asks for it.
const auto gGlobal = std::getenv("GLOBAL_DRIVER") ? std::make_unique<ImageProcess>("", PRODUCT_DIR) : nullptr;

TEST(GlobalDriver, MayEndWithTheProgram) {
    // In this style the child starts the program anew and runs up to the statement. It therefore
    // sees GLOBAL_DRIVER before main and builds gGlobal, which stays null in the parent.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    static const TempFolder folder;  // goes with the program, too
    const std::string picture = TakePicture(folder, "a.vrf");
    auto use = [&](ImageProcess& driver) {
        const bool good = driver.initDll("", PRODUCT_DIR) == 0 && driver.setFile(picture) == 0;
        return good ? driver.process(E_BASE_DEFAULT, 0, E_DEVELOP_PREVIEW) : 1;
    };
    setenv("GLOBAL_DRIVER", "1", 1);
    EXPECT_EXIT(std::exit(use(*gGlobal)), testing::ExitedWithCode(0), "");
    unsetenv("GLOBAL_DRIVER");

    auto useSecond = [&] {
        // A shared_ptr calls its deleter even for a null pointer. Being the first static here, it
        // ends after the driver below, so one more develop runs while the program is ending. It
        // leaves through _Exit, because std::exit must not be called again at that point.
        static const std::shared_ptr<void> developsWhenItEnds(nullptr, [&](void*) {
            if (use(*std::make_unique<ImageProcess>()) != 0) std::_Exit(1);
        });
        use(*std::make_unique<ImageProcess>());
        // Built before use loads its libraries, so static objects first made during that load end
        // before this driver does.
        static ImageProcess madeBeforeItsLibraries;
        std::exit(use(madeBeforeItsLibraries));
    };
    EXPECT_EXIT(useSecond(), testing::ExitedWithCode(0), "");
}

}  // namespace
