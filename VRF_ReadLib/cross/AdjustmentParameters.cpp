/*
 * Fills an adjustment record from the tags of an image file. Tables pair each record field with
 * its number in three places, and Adjustments walks them for one place of one file. The two public
 * readers settle the process mode and then choose the routine for older or newer files. Mostly, a
 * tag that is missing leaves its field alone, so fillAdjustParamDefault has to run before a
 * reader, not after it. It needs usCameraType to be set already.
 */
#include "VRF_ReadLib/cross/AdjustmentParameters.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>

#include "VRF_ReadLib/cross/CameraCodes.h"
#include "VRF_ReadLib/cross/RecordFacts.h"
#include "VRF_ReadLib/cross/TagValue.h"

using namespace EmTagID;

namespace {

using Record = tagAdjustmentParameters;
using Capability = tagDllCapabilityData;

// Where a file keeps the same adjustments. A tag is the number of the place plus its base.
enum Place {
    // The values index numbers[3] in the tables, so their order must stay that of the columns.
    Numbered,  // the numbered settings of older files, floats
    Extended,  // the extended header of newer files
    Saved      // what the desktop developer saved in newer files
};

// An adjustment and its numbers by place; 0: it is not kept there.
struct Rational {
    tagSRATIONAL Record::*field;
    // A byte offset from the start of the capability record; used only for Numbered.
    size_t steps;  // of its triple in the capability record
    uint32_t numbers[3];
};
struct Short {
    uint16_t Record::*field;
    uint32_t numbers[3];
};
struct Switch {
    uint8_t Record::*field;
    uint32_t numbers[3];
};

// Columns follow Place: contrast is 0x02 in the numbered settings, 0x04 in the extended header and
// 4 in a saved section. The two residual rows share 0x2C, so older files give both processes the
// same value. The defringe rows have 0 in the first column because older files pack them into
// digits, which fillAdjustParamFromExtHeaderV2V3 takes apart.
constexpr Rational Rationals[] = {
    {&Record::srColorExposure, offsetof(Capability, aField15[0]), {0x01, 0x03, 3}},
    {&Record::srColorContrast, offsetof(Capability, aField15[1]), {0x02, 0x04, 4}},
    {&Record::srColorShadow, offsetof(Capability, aField15[2]), {0x03, 0x05, 5}},
    {&Record::srColorHighlight, offsetof(Capability, aField15[3]), {0x04, 0x06, 6}},
    {&Record::srColorSaturation, offsetof(Capability, aField15[4]), {0x05, 0x07, 7}},
    {&Record::srColorSharpness, offsetof(Capability, aField15[5]), {0x06, 0x08, 8}},
    {&Record::srColorFillLight, offsetof(Capability, aField15[6]), {0x0A, 0x09, 9}},
    {&Record::srMonoExposure, offsetof(Capability, aField15[7]), {0x1E, 0x11, 17}},
    {&Record::srMonoContrast, offsetof(Capability, aField15[8]), {0x1F, 0x12, 18}},
    {&Record::srMonoShadow, offsetof(Capability, aField15[9]), {0x20, 0x13, 19}},
    {&Record::srMonoHighlight, offsetof(Capability, aField15[10]), {0x21, 0x14, 20}},
    {&Record::srMonoSharpness, offsetof(Capability, aField15[11]), {0x22, 0x15, 21}},
    {&Record::srMonoFillLight, offsetof(Capability, aField15[12]), {0x23, 0x16, 22}},
    {&Record::srHighlightBlend, offsetof(Capability, aField15[13]), {0x0F, 0x0A, 10}},
    {&Record::srChroma, offsetof(Capability, aField34[0]), {0x0C, 0x0E, 14}},
    {&Record::srColorLuma, offsetof(Capability, aField34[1]), {0x0D, 0x0F, 15}},
    {&Record::srColorStage2B, offsetof(Capability, aField34[2]), {0x17, 0x10, 16}},
    {&Record::srMonoLuma, offsetof(Capability, aField34[3]), {0x24, 0x17, 23}},
    {&Record::srMonoStage2B, offsetof(Capability, aField34[4]), {0x25, 0x18, 24}},
    {&Record::srAberrationAmount, offsetof(Capability, aField40[0]), {0x14, 0x2D, 33}},
    {&Record::srAberrationRed, offsetof(Capability, aField40[1]), {0x12, 0x2E, 34}},
    {&Record::srAberrationBlue, offsetof(Capability, aField40[2]), {0x13, 0x2F, 35}},
    {&Record::srDefringeAmount1, offsetof(Capability, aField45[0]), {0, 0x32, 38}},
    {&Record::srDefringeFuzz1, offsetof(Capability, aField45[1]), {0, 0x33, 39}},
    {&Record::srDefringeAmount2, offsetof(Capability, aField48[0]), {0, 0x35, 41}},
    {&Record::srDefringeFuzz2, offsetof(Capability, aField48[1]), {0, 0x36, 42}},
    {&Record::srGrainSize, offsetof(Capability, aField54[0]), {0x1B, 0x38, 44}},
    {&Record::srGrainSoftness, offsetof(Capability, aField54[1]), {0x1C, 0x39, 45}},
    {&Record::srLVMidpoint, offsetof(Capability, aField57[0]), {0x2A, 0x3C, 48}},
    {&Record::srLVAmount, offsetof(Capability, aField57[1]), {0x29, 0x3B, 47}},
    {&Record::srPreprocessValue1, offsetof(Capability, stField74), {0, 0x29, 57}},
    {&Record::srPreprocessValue2, offsetof(Capability, stField76), {0, 0x2B, 59}},
    {&Record::srColorResidual, offsetof(Capability, aField85[0]), {0x2C, 0x3F, 60}},
    {&Record::srMonoResidual, offsetof(Capability, aField85[1]), {0x2C, 0x40, 61}},
};

// In older files factors, 1.0 = 32768.
constexpr Short Shorts[] = {
    {&Record::usColorAdjustR, {0x07, 0x0B, 11}},
    {&Record::usColorAdjustG, {0x08, 0x0C, 12}},
    {&Record::usColorAdjustB, {0x09, 0x0D, 13}},
    {&Record::usDefringeHue1, {0, 0x31, 37}},
    {&Record::usDefringeHue2, {0, 0x34, 40}},
    {&Record::usMonoMixR, {0x18, 0x19, 25}},
    {&Record::usMonoMixG, {0x19, 0x1A, 26}},
    {&Record::usMonoMixB, {0x1A, 0x1B, 27}},
    {&Record::usMonoColorAdjustR, {0x26, 0x1C, 28}},
    {&Record::usMonoColorAdjustG, {0x27, 0x1D, 29}},
    {&Record::usMonoColorAdjustB, {0x28, 0x1E, 30}},
    {&Record::usCropLeft, {0, 0x1F, 0}},
    {&Record::usCropTop, {0, 0x20, 0}},
    {&Record::usCropRight, {0, 0x21, 0}},
    {&Record::usCropBottom, {0, 0x22, 0}},
};

// Kept as single bytes by newer files.
constexpr Short Bytes[] = {
    {&Record::usWhiteBalance, {0, 0x01, 1}},    {&Record::usColorMode, {0, 0x02, 2}},
    {&Record::usAberrationMode, {0, 0x2C, 32}}, {&Record::usDefringeFlags, {0, 0x30, 36}},
    {&Record::usOption89, {0, 0x42, 63}},
};

// Read as a byte; anything but 0 turns the switch on.
constexpr Switch Switches[] = {
    {&Record::bGrain, {0x1D, 0x37, 43}},
    {&Record::bLV, {0x2B, 0x3A, 46}},
    {&Record::bPreprocessOption1, {0, 0x28, 56}},
    {&Record::bPreprocessOption2, {0, 0x2A, 58}},
};

// Cut towards zero; what does not fit becomes the nearest number that does.
int32_t Whole(double value) {
    // NaN goes first, since clamp would let it through and converting it to an integer is
    // undefined. 3e9 becomes 2147483647, and -0.9 becomes 0.
    return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp(value, -2147483648.0, 2147483647.0));
}

// One place of one file.
struct Adjustments {
    // Both are references, so the file and the capability record must outlive this object.
    const ImageFileInfo& file;
    const Capability& capability;
    Place place;
    uint32_t base;

    template <class Value>
    std::optional<Value> Get(uint32_t number) const {
        return TagValue<Value>(file, base + number);
    }

    void Fill(Record& record, const Rational& row) const {
        const uint32_t number = row.numbers[place];
        if (number == 0) return;
        if (place == Numbered) {
            Capability::Triple triple;
            std::memcpy(&triple, reinterpret_cast<const char*>(&capability) + row.steps, sizeof triple);
            // The denominator of the step is the number of steps in 1.0. With 10, a stored 0.25
            // becomes 2.5, is cut to 2 and kept as 2/10. If it is 0, the field keeps what it had.
            const int32_t steps = triple.step.iDenominator;
            const auto value = Get<float>(number);
            // In floats, where 0.7 x 10 is 7.
            if (value && steps != 0) record.*row.field = {Whole(*value * static_cast<float>(steps)), steps};
        } else if (const auto value = TagRatio<tagSRATIONAL>(file, base + number)) {
            // Newer files hold the ratio itself, so the capability record plays no part.
            record.*row.field = *value;
        }
    }
    void Fill(Record& record, const Short& row) const {
        const uint32_t number = row.numbers[place];
        if (number == 0) return;
        if (place == Numbered) {
            if (const auto value = Get<float>(number)) {
                // Rounded, not cut, then limited to the field's range: 1.0 gives 32768, 2.0 gives
                // 65535 instead of 65536, and negative values give 0.
                record.*row.field = static_cast<uint16_t>(std::clamp(Whole(std::round(*value * 32768.0)), 0, 65535));
            }
        } else if (const auto value = Get<uint16_t>(number)) {
            record.*row.field = *value;
        }
    }
    std::optional<uint8_t> Byte(uint32_t number) const {
        if (place != Numbered) return Get<uint8_t>(number);
        const auto value = Get<float>(number);
        // Older files store even switches and modes as floats; the fraction is dropped, so 2.0
        // gives 2 and 0.5 gives 0.
        return value ? std::optional(static_cast<uint8_t>(Whole(*value))) : std::nullopt;
    }
    // Without the tag the field keeps its value.
    void FillByte(uint32_t number, uint16_t& field) const { field = Byte(number).value_or(field); }

    void FillAll(Record& record) const {
        for (const Rational& row : Rationals) Fill(record, row);
        for (const Short& row : Shorts) Fill(record, row);
        for (const Short& row : Bytes) {
            // FillByte does not check for 0 itself and would read the tag at the bare base.
            if (row.numbers[place] != 0) FillByte(row.numbers[place], record.*row.field);
        }
        for (const Switch& row : Switches) {
            if (row.numbers[place] == 0) continue;
            if (const auto value = Byte(row.numbers[place])) record.*row.field = *value != 0;
        }
    }
};

// The callers pass four bits, up to 15, but the scale ends at 10: 7 gives 7/10, while 12 gives
// 0/10.
tagSRATIONAL getFringeStep(uint32_t index) { return {index <= 10 ? static_cast<int32_t>(index) : 0, 10}; }

// Older files keep a defringe set in the digits of a float whose bytes stand the wrong way round.
uint32_t DefringeBits(uint32_t value) {
    // 0x0000803F turns round to 0x3F800000, which is the float 1.0, and so gives 1.
    return static_cast<uint32_t>(Whole(std::bit_cast<float>(__builtin_bswap32(value))));
}

void fillAdjustParamFromExtHeaderV2V3(const ImageFileInfo& file, const Capability& capability, Record& record) {
    const Adjustments settings{file, capability, Numbered, OldSetting};
    settings.FillAll(record);
    // White balance and colour mode have no number in older files, so FillAll has not touched
    // them; they come from labels.
    record.usWhiteBalance = getWhiteBalance(file, WhiteBalanceLabel);
    record.usColorMode = getColorMode(file, ColorModeLabel);

    // Two switches make one mode: off gives 0, on gives 1, and on with a non-zero 0x14 gives 2. If
    // it is on but 0x14 is missing, the mode stays.
    if (const auto on = settings.Byte(0x11)) {
        const auto automatic = settings.Byte(0x14);
        if (*on == 0) record.usAberrationMode = 0;
        if (*on != 0 && automatic) record.usAberrationMode = *automatic != 0 ? 2 : 1;
    }
    // A first set that is missing or 0 leaves all the defringe fields alone. A missing second set
    // counts as 0 and writes zeros.
    if (const uint32_t first = settings.Get<uint32_t>(0x15).value_or(0)) {
        const uint32_t a = DefringeBits(first);
        const uint32_t b = DefringeBits(settings.Get<uint32_t>(0x16).value_or(0));
        // Take a = 0x01230506: the digit 1 at the top turns the first set on, the hue is 0x23 =
        // 35, the amount 5/10, and the last byte 6 shifted by one gives the fuzz 3/10. The shift
        // passes over bit 0, which a float cannot keep once the number reaches 2^24. The second
        // set adds 2 to the flags, so both together give 3.
        record.usDefringeFlags = ((a & 0x0F000000) != 0) + 2 * ((b & 0x0F000000) != 0);
        record.usDefringeHue1 = a >> 16 & 255;
        record.srDefringeAmount1 = getFringeStep(a >> 8 & 15);
        record.srDefringeFuzz1 = getFringeStep(a >> 1 & 15);
        record.usDefringeHue2 = b >> 16 & 255;
        record.srDefringeAmount2 = getFringeStep(b >> 8 & 15);
        record.srDefringeFuzz2 = getFringeStep(b >> 1 & 15);
    }
}

void fillAdjustParamFromExtHeaderV4(const ImageFileInfo& file, const Capability& capability, Record& record) {
    const Adjustments settings{file, capability, Extended, Setting};
    // Cleared before the tables are read, so a missing tag means 0 here and not the defaults 1 and
    // 3.
    record.usWhiteBalance = record.usColorMode = 0;
    settings.FillAll(record);
    // A plain number in the file, kept over 1: 5500 becomes 5500/1.
    if (const auto kelvin = settings.Get<uint16_t>(0x24)) record.srColorTemperature = {*kelvin, 1};
}

void fillAdjustParamFromKPXA(const ImageFileInfo& file, const Capability& capability, Record& record) {
    // The base depends on usProcessMode, which must be set before this call;
    // fillAdjustParamFromKPX does so.
    const Adjustments saved{file, capability, Saved, getLastSection(file, record.usProcessMode)};
    saved.FillAll(record);
    if (const auto kelvin = saved.Get<uint16_t>(50)) record.srColorTemperature = {*kelvin, 1};

    if (const auto crop = saved.Get<std::vector<uint16_t>>(31); crop && !crop->empty()) {
        uint16_t* const fields[] = {&record.usCropLeft, &record.usCropTop, &record.usCropRight, &record.usCropBottom};
        // A list that is too short repeats its first number: {5} fills all four fields with 5, and
        // {5, 6} gives 5, 6, 5, 5. The crop rows in Shorts have 0 for Saved, so nothing else
        // writes these fields from a saved section.
        for (size_t i = 0; i < 4; ++i) *fields[i] = (*crop)[i < crop->size() ? i : 0];
    }
    // The tone curve has a set of numbers for each process.
    const uint32_t curve = record.usProcessMode == 1 ? 73 : 64;
    // Nine numbers in a row belong to each set, five bytes and then four ratios: 64 to 72, and 73
    // to 81 for process mode 1.
    saved.FillByte(curve, record.usToneCurveMode);
    saved.FillByte(curve + 1, record.usToneCurve1);
    saved.FillByte(curve + 2, record.usToneCurve2);
    saved.FillByte(curve + 3, record.usToneCurve3);
    saved.FillByte(curve + 4, record.usToneCurve4);
    // A row made on the spot. Its 0 for steps is not read, because only the Numbered branch uses
    // it.
    saved.Fill(record, Rational{&Record::srToneCurveShadows, 0, {0, 0, curve + 5}});
    saved.Fill(record, Rational{&Record::srToneCurveDarks, 0, {0, 0, curve + 6}});
    saved.Fill(record, Rational{&Record::srToneCurveLights, 0, {0, 0, curve + 7}});
    saved.Fill(record, Rational{&Record::srToneCurveHighlights, 0, {0, 0, curve + 8}});
}

}  // namespace

// Sets only the fields named here; the others, usProcessMode among them, keep what the caller put
// there.
void fillAdjustParamDefault(const ImageFileInfo& whole, Record& record) {
    const ImageFileInfo& file = whole.firstFrame();
    for (tagSRATIONAL Record::*field :
         {&Record::srColorExposure, &Record::srColorContrast, &Record::srColorShadow, &Record::srColorHighlight,
          &Record::srColorSaturation, &Record::srColorSharpness, &Record::srColorFillLight,
          &Record::srToneCurveHighlights, &Record::srToneCurveLights, &Record::srToneCurveDarks,
          &Record::srToneCurveShadows}) {
        record.*field = {0, 10};
    }
    record.srHighlightBlend = {10, 10};
    // 32768 is the factor 1.0, so no channel is changed.
    record.usColorAdjustR = record.usColorAdjustG = record.usColorAdjustB = 32768;
    record.usWhiteBalance = 1;
    record.usColorMode = 3;
    record.srChroma = record.srColorLuma = {2, 4};
    record.usOption93 = 10;
    record.usAberrationMode = record.usDefringeFlags = record.usOption89 = 0;

    switch (record.usCameraType) {
        case 20:
            record.srColorStage2B = {2, 4};
            break;
        case 24:
            // Only type 24 looks at the raw format; it then goes on into the settings it shares
            // with 22 and 23.
            record.usCroppedReadout = file.rawDataFormat == 41 || file.rawDataFormat == 42;
            [[fallthrough]];
        case 22:
        case 23:
            record.uiOption84 = 0;
            record.bUseGpu = 0;
    }
}

void fillAdjustParamFromExtHeader(const ImageFileInfo& whole, const Capability& capability, Record& record) {
    const ImageFileInfo& file = whole.firstFrame();
    // Without this tag the process mode stays as the record had it.
    if (const auto mode = TagValue<std::string>(file, MakerNote + Tag::ColorMode)) {
        record.usProcessMode = ProcessModeOfColorMode(*mode);
    }
    (IsNewer(file) ? fillAdjustParamFromExtHeaderV4 : fillAdjustParamFromExtHeaderV2V3)(file, capability, record);
}

void fillAdjustParamFromKPX(const ImageFileInfo& whole, const Capability& capability, Record& record) {
    const ImageFileInfo& file = whole.firstFrame();
    // Has to come before the reader, which picks the saved section and the tone curve numbers by
    // it. Older files end in the same routine as in fillAdjustParamFromExtHeader, as they have
    // just the numbered settings.
    record.usProcessMode = getProcessMode(file);
    (IsNewer(file) ? fillAdjustParamFromKPXA : fillAdjustParamFromExtHeaderV2V3)(file, capability, record);
}

// Two sections are told apart: mode 0 takes the first entry, any other mode the second.
uint32_t getLastSection(const ImageFileInfo& file, uint16_t processMode) { return file.lastSaved[processMode != 0]; }
