/*
 * Holds the labels of the stages' pictures to one rule: a label has to change when something its
 * picture is made from changes. LabelsOf turns an AskedPicture into its labels, and Changed
 * compares two such sets and names the groups that differ by their letters. One test compares
 * these letters with a table of expected ones, and another puts the settings of the field list
 * through the same comparison, one at a time. The last two look at the labels for files and at the
 * order in which stages make and read their pictures.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/StageRule.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <set>
#include <string>
#include <type_traits>

#include "Qel_Zt7_DLL/EngineLibrary.h"
#include "VRF_ReadLib/cross/SetAdjustmentParameters.h"
#include "tests/Library/lib_ImageProc/Src/AskedPicture.h"

namespace {

// Take has to succeed before the labels mean anything, as DescribePictures reads the job of the
// same object. The check is an EXPECT because gtest's ASSERT macros don't work in a function that
// returns a value.
Intermediates LabelsOf(AskedPicture& asked) {
    EXPECT_EQ(asked.Take(), 0u);
    Intermediates images;
    DescribePictures(asked.request, asked.job, images);
    return images;
}

// What a stage makes changes together.
struct Group {
    // Stands for the group in the expected strings. Case matters: 'R' is Stage3Rtnx, 'r' is
    // RtnxLUT.
    char name;
    std::vector<EImage> images;
};
// Changed walks this list from the front, so the letters of an expected string have to stand in
// this order: "12B34" can match, "B1234" can't.
const std::vector<Group> kGroups = {
    {'P',
     {EImage::PreprocessOut, EImage::PreprocessBlue, EImage::PreprocessSatMap, EImage::PreprocessGhostMap,
      EImage::PreprocessRtnx, EImage::QuickDisIn}},
    {'I', {EImage::Stage1Input, EImage::Stage1Rtnx, EImage::Stage2BBlue, EImage::Stage2BSatMap}},
    {'1', {EImage::Stage1Out}},
    {'2', {EImage::Stage2Out}},
    {'B', {EImage::Stage2BOut, EImage::Stage2BSharpL}},
    {'R', {EImage::Stage3Rtnx}},
    {'3', {EImage::Stage3Out}},
    {'4', {EImage::Stage4Out}},
    {'t', {EImage::ToneLUT}},
    {'c', {EImage::ToneCurveEditorLUT}},
    {'r', {EImage::RtnxLUT}},
    {'g', {EImage::GammaLUT}},
};

// Some hosts print numbers with a decimal comma.
std::string LabelOf(const Intermediate& image) {
    std::string label = image.m_usLabel.GetASCIIString();
    // A label with 1.5 and one with 1,5 both end up with 1,5, so the notation alone doesn't count
    // as a change.
    std::replace(label.begin(), label.end(), '.', ',');
    return label;
}

// Gives the letters of the groups whose labels differ, or an empty string. A group has to change
// as a whole: for the six images of 'P', a count of 0 adds nothing, 6 adds the letter, and 3 adds
// the letter but also fails the test.
std::string Changed(const Intermediates& before, const Intermediates& after) {
    std::string changed;
    for (const Group& group : kGroups) {
        size_t count = 0;
        for (EImage image : group.images) count += LabelOf(before[image]) != LabelOf(after[image]);
        EXPECT_TRUE(count == 0 || count == group.images.size()) << "only some of group " << group.name;
        if (count != 0) changed += group.name;
    }
    return changed;
}

TEST(StageRule, LabelsChangeWithWhatTheirImagesAreMadeFrom) {
    using A = AskedPicture;
    // The function in a row is applied to one of two equal pictures, and its last string lists the
    // groups that must differ afterwards. Rows that share a name show how the outcome depends on
    // the format: white balance reaches stage 1 with format 35 but not with 37.
    struct {
        const char* what;
        uint32_t dataFormat, kind;
        std::function<void(A&)> change;
        const char* changed;
    } const cases[] = {
        {"nothing", 37, MODE_DEVELOP, [](A&) {}, ""},
        {"chroma", 37, MODE_DEVELOP,
         [](A& a) {
             a.record.srChroma = {3, 4};
         },
         "12B34"},
        {"white balance", 35, MODE_DEVELOP, [](A& a) { a.record.usWhiteBalance = 2; }, "12B34"},  // ghosts are removed
        {"ghosts that stay", 35, MODE_DEVELOP, [](A& a) { a.record.usOption89 = 0; }, "12B34"},
        {"white balance", 37, MODE_DEVELOP, [](A& a) { a.record.usWhiteBalance = 2; }, "2B34"},
        {"the preset for monochrome", 39, MODE_DEVELOP, [](A& a) { a.record.usWhiteBalance = 9; }, "PI12BR34"},
        {"colour temperature, unused", 37, MODE_DEVELOP,
         [](A& a) {
             a.record.srColorTemperature = {9, 1};
         },
         ""},
        {"highlight processing", 35, MODE_DEVELOP, [](A& a) { a.record.bPreprocessOption1 = 1; }, "PI12BR34"},
        {"highlight processing", 37, MODE_DEVELOP, [](A& a) { a.record.bPreprocessOption1 = 1; }, "PI12BR34"},
        {"highlight processing", 39, MODE_DEVELOP, [](A& a) { a.record.bPreprocessOption1 = 1; }, ""},
        {"the sensor's readout", 41, MODE_DEVELOP, [](A& a) { a.record.usCroppedReadout = 0; }, "PI12BR34"},
        {"binned pictures", 37, MODE_PREVIEW,
         [](A& a) { a.camera.calibration.Matrix<float>("CaptureISO", {1}, {800}); }, "PI12BR34"},
        {"monochrome", 37, MODE_DEVELOP, [](A& a) { a.request.m_bBnW = true; }, "12B34tc"},
        {"luma", 37, MODE_DEVELOP,
         [](A& a) {
             a.record.srColorLuma = {3, 4};
         },
         "B34"},
        {"sharpness", 37, MODE_DEVELOP,
         [](A& a) {
             a.record.srColorSharpness = {3, 4};
         },
         "34"},
        {"output size", 37, MODE_DEVELOP, [](A& a) { a.request.m_szOutput = FSize(600, 400); }, "R34"},
        {"preview size", 37, MODE_PREVIEW, [](A& a) { a.request.m_szOutput = FSize(600, 400); }, "I12BR34"},
        {"part of the output", 37, MODE_DEVELOP, [](A& a) { a.request.m_rcImage = FRect(1, 1, 9, 9); }, "R34"},
        {"crop", 37, MODE_DEVELOP, [](A& a) { a.request.m_rcCrop = FRect(8, 0, 5416, 3616); }, "R34"},
        {"orientation", 37, MODE_DEVELOP, [](A& a) { a.record.usOrientation = 3; }, "R34"},
        {"a small buffer", 39, MODE_OUTPUT_8, [](A& a) { a.request.m_ullOutputBufferSize = 9 << 20; }, ""},
        {"loupe", 37, MODE_LOUPE, [](A& a) { a.request.m_rcImage = FRect(500, 500, 600, 600); }, "I12BR34"},
        {"zoom factor", 37, MODE_ZOOM,
         [](A& a) {
             a.record.srValue101 = {50, 1};
         },
         "I12BR34"},
        {"zoomed display", 37, MODE_ZOOM, [](A& a) { a.record.usOption124 = 900; }, "I12BR34"},
        {"defringe hue", 37, MODE_DEVELOP, [](A& a) { a.record.usDefringeHue1 = 50; }, "4"},
        {"shadows", 37, MODE_DEVELOP,
         [](A& a) {
             a.record.srColorShadow = {3, 10};
         },
         "4t"},
        {"the image section's word", 37, MODE_DEVELOP, [](A& a) { a.record.uiImageHeaderWord2 = 2; }, "4t"},
        {"fill light", 37, MODE_DEVELOP,
         [](A& a) {
             a.record.srColorFillLight = {3, 10};
         },
         "4r"},
        {"tone curve", 37, MODE_DEVELOP,
         [](A& a) {
             a.record.srToneCurveDarks = {3, 10};
         },
         "4c"},
        {"two regions of the tone curve", 37, MODE_DEVELOP,
         [](A& a) {
             // From 5/10 and 1/1 to 0/10 and 51/10: both regions move in one request, and the
             // label must still come out different.
             a.record.srToneCurveShadows = {0, 10}, a.record.srToneCurveDarks = {51, 10};
         },
         "4c"},
        {"a point of the tone curve", 37, MODE_DEVELOP, [](A& a) { a.record.usToneCurve2 = 99; }, "4c"},
        {"colour space", 37, MODE_DEVELOP, [](A& a) { a.record.uiColorSpace = 258; }, "4cg"},
        {"bits a sample", 37, MODE_OUTPUT_8, [](A& a) { a.request.m_uiOutputBitDepth = 16; }, "4g"},
        {"window", 37, MODE_PREVIEW, [](A& a) { a.record.usWindowId = 2; }, "PI12BR34tcrg"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.what << ", format " << c.dataFormat);
        // Gives both pictures the same baseline. It has to run before c.change, which it would
        // otherwise undo: srValue101, for one, would go from 50 back to 100.
        auto ask = [&](AskedPicture& asked) {
            asked.record.usOption89 = 1;
            asked.record.usZoomRight = asked.record.usZoomBottom = 200;
            asked.record.srValue101 = {100, 1};
            asked.record.srToneCurveShadows = {5, 10};
            asked.record.srToneCurveDarks = {1, 1};
            asked.request.m_szOutput = FSize(3000, 2000);
            asked.request.m_uiStripCount = 2;
            // The loupe row moves a rectangle of this size, so its baseline needs one to move
            // from.
            if (c.kind == MODE_LOUPE) asked.request.m_rcImage = FRect(0, 0, 100, 100);
        };
        AskedPicture before(c.dataFormat, c.kind), after(c.dataFormat, c.kind);
        ask(before);
        ask(after);
        c.change(after);
        EXPECT_EQ(Changed(LabelsOf(before), LabelsOf(after)), c.changed);
    }
}

template <class Value>
void Change(Value& value) {
    // Flipping the lowest bit changes an integer without overflow, 0 to 1 and 1 to 0. What is
    // neither an integer nor one of the two rationals below stays as it is.
    if constexpr (std::is_integral_v<Value>) value ^= 1;  // what pointers lead to comes with the file
}
// As these two overloads aren't templates, they win over the one above for rationals. The
// denominator stays, so 1/10 becomes 2/10.
void Change(tagSRATIONAL& value) { ++value.iNumerator; }
void Change(tagRATIONAL& value) { ++value.uiNumerator; }

// A label that leaves a setting out brings back a picture that was made without it. The setting's restart class doesn't
// prevent that: of two settings that change together, only the earlier class counts. And what an engine doesn't offer,
// the plug-in never sends.
TEST(StageRule, EverySettingOfTheStagesIsSentAndTold) {
    // A FIELD line of the list expands to one entry: the name as text, the enum value, and a
    // function that changes that member alone. A setting added to the list is thus tested without
    // a change here.
    constexpr struct {
        const char* name;
        EAdjustmentParameters number;
        void (*change)(tagAdjustmentParameters&);
    } fields[] = {
#define FIELD(number, type, name, ...) \
    {#name, EAdjustmentParameters::name, [](tagAdjustmentParameters& record) { Change(record.name); }},
#include "interface/AdjustmentFields.inc"
    };
    // No stage reads these.
    const std::set<std::string> untold = {"srColorStage2B", "srMonoStage2B"};
    // The presence marks of sent are all that is used of it, in the last check of the loop. They
    // depend on the capabilities, so these have to be filled in first.
    tagDllCapabilityData capability;
    EngineLibrary(kPellionProfile).SetDllCapabilityData(&capability);
    tagAdjustmentParameters sent;
    AdjustmentParametersManagementBitFirstGeneration(sent, capability);
    for (bool monochrome : {false, true}) {
        AskedPicture asked(35);
        asked.request.m_bBnW = monochrome;
        asked.record.usAberrationMode = asked.record.usOption89 = 1;
        // Restored before each field, so that one setting at a time differs from what the first
        // labels were made with.
        const tagAdjustmentParameters record = asked.record;
        const Intermediates labels = LabelsOf(asked);
        // Copied after LabelsOf has called Take, the same point at which they are compared below.
        const RequestSettings settings = asked.settings;
        const StageValues values = asked.values;
        for (const auto& field : fields) {
            asked.record = record;
            field.change(asked.record);
            const std::string changed = Changed(labels, LabelsOf(asked));
            // A change that leaves both the settings and the values as they were doesn't reach the
            // stages, so no label has to tell it.
            if ((asked.settings == settings && asked.values == values) || untold.contains(field.name)) continue;
            EXPECT_FALSE(changed.empty()) << "no label tells " << field.name << (monochrome ? ", monochrome" : "");
            EXPECT_TRUE(IsFieldPresents(sent, field.number)) << "the plug-in never sends " << field.name;
        }
    }
}

// All versions of an image share the label of their file, so that a new one replaces the old.
TEST(StageRule, LabelsOfFilesLeaveTheSettingsOut) {
    AskedPicture first(37, MODE_PREVIEW), second(37, MODE_PREVIEW);
    second.record.srChroma = {3, 4};
    const Intermediates a = LabelsOf(first), b = LabelsOf(second);
    for (EImage image :
         {EImage::Stage1Out, EImage::Stage2Out, EImage::Stage2BOut, EImage::Stage2BSharpL, EImage::Stage3Out}) {
        // The full labels have to differ, or equal file labels would prove nothing.
        EXPECT_NE(a[image].m_usLabel, b[image].m_usLabel);
        EXPECT_EQ(a[image].m_usFileLabel, b[image].m_usFileLabel);
    }
}

// A request that starts in the middle looks for what the stages before it have made.
TEST(StageRule, EveryPictureIsMadeOnceAndBeforeItIsRead) {
    for (uint32_t dataFormat : {37, 39}) {
        AskedPicture asked(dataFormat);
        ASSERT_EQ(asked.Take(), 0u);
        // A multiset, because a set would hide a picture that is made twice.
        std::multiset<EImage> made;
        for (const StageRule& stage : GetStages(asked.job)) {
            // Checked before the stage's own pictures go in, so a stage that reads what it makes
            // itself fails as well.
            for (EImage image : stage.reads) EXPECT_TRUE(made.contains(image)) << stage.state;
            for (const PictureRule& picture : stage.makes) made.insert(picture.image);
        }
        // These come after the loop over the stages, so a stage that lists one of them among its
        // reads has already failed.
        for (const auto& pictures :
             {GetComposedPictures(asked.job), GetQuickDisplayPictures(asked.job), GetTables(asked.job)}) {
            for (const PictureRule& picture : pictures) made.insert(picture.image);
        }
        for (uint32_t i = 0; i < static_cast<uint32_t>(EImage::Count); ++i) {
            // 0 means that no rule makes the picture, 2 that two rules do.
            EXPECT_EQ(made.count(static_cast<EImage>(i)), 1u) << "picture " << i;
        }
    }
}

}  // namespace
