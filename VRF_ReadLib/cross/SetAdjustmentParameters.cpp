/*
 * Keeps the presence bits of an adjustment record, which say what an engine is to take from it.
 * The first marking follows what the engine offers, later ones a comparison with the record sent
 * last. Both decide the marks anew, so getPreparationRequestProcess has to come after them, or its
 * corrections are overwritten. SetNumberOfFields counts the bits that are set at the moment of its
 * call.
 */
#include "VRF_ReadLib/cross/SetAdjustmentParameters.h"

#include <bit>
#include <initializer_list>

#include "VRF_ReadLib/cross/ImageFileInfo.h"

namespace {

template <class Value>
bool Offered(Value value) {
    return value != 0;
}
// A step of zero leaves nothing to adjust, so the field isn't offered; of a fraction the numerator
// alone tells. A pair has no step: there, equal ends say the same.
bool Offered(const tagDllCapabilityData::Triple& entry) { return entry.step.iNumerator != 0; }
bool Offered(const tagDllCapabilityData::ShortTriple& entry) { return entry.step != 0; }
bool Offered(const tagDllCapabilityData::Pair& entry) { return entry.maximum != entry.minimum; }

// For a pointer this compares the addresses, not the data behind them.
template <class Value>
bool Same(Value a, Value b) {
    return a == b;
}
bool Same(tagSRATIONAL a, tagSRATIONAL b) { return a.iNumerator == b.iNumerator && a.iDenominator == b.iDenominator; }
bool Same(tagRATIONAL a, tagRATIONAL b) { return a.uiNumerator == b.uiNumerator && a.uiDenominator == b.uiDenominator; }

}  // namespace

// Starts from 0, so a second call doesn't add to the first. Words 0x3FFF and 1 give 14 + 1 = 15.
void SetNumberOfFields(tagAdjustmentParameters& record) {
    record.usFieldCount = 0;
    for (uint32_t word : record.auiPresence) record.usFieldCount += std::popcount(word);
}

void AdjustmentParametersManagementBitFirstGeneration(tagAdjustmentParameters& record,
                                                      const tagDllCapabilityData& capability) {
    record.usFieldCount = 0;
    // Fields that no line below names stay unmarked because of this.
    for (uint32_t& word : record.auiPresence) word = 0;

    auto mark = [&](int field, bool offered) {
        SetFieldPresents(record, static_cast<EAdjustmentParameters>(field), offered);
    };
    auto always = [&](int first, int last) {
        for (int field = first; field <= last; ++field) mark(field, true);
    };
    // Entry i decides field first + i: the third entry of aField15 decides field 17. The array's
    // length sets where the run ends, so a longer array would reach into the fields of the next
    // line.
    auto each = [&](int first, const auto& entries) {
        for (const auto& entry : entries) mark(first++, Offered(entry));
    };
    // For a field that is named twice the later call wins, so the loop that clears six fields has
    // to stay last.
    always(0, 13);
    mark(14, capability.usField14);
    each(15, capability.aField15);
    each(29, capability.aField29);
    mark(32, capability.usField32);
    mark(33, capability.usField33);
    each(34, capability.aField34);
    mark(39, capability.usField39);
    each(40, capability.aField40);
    mark(43, capability.usField43);
    mark(44, Offered(capability.stField44));
    each(45, capability.aField45);
    mark(47, Offered(capability.stField47));
    each(48, capability.aField48);
    each(50, capability.aField50);
    mark(53, capability.ucField53);
    each(54, capability.aField54);
    mark(56, capability.ucField56);
    each(57, capability.aField57);
    each(59, capability.aField59);
    always(62, 67);
    mark(68, Offered(capability.stField68));
    for (int field = 69; field <= 72; ++field) mark(field, capability.usField69);
    mark(73, capability.ucField73);
    mark(74, Offered(capability.stField74));
    mark(75, capability.ucField75);
    mark(76, Offered(capability.stField76));
    always(77, 83);
    mark(84, capability.usField84);
    each(85, capability.aField85);
    each(89, capability.aField89);
    mark(93, capability.usField93);
    mark(94, capability.usField94);
    each(95, capability.aucField95);
    each(99, capability.aField99);
    each(105, capability.aField105);
    each(110, capability.aucField110);
    each(118, capability.aField118);
    // The plug-in has no values of its own for these, whatever the engine offers.
    for (int field : {102, 127, 128, 129, 130, 131}) mark(field, false);
}

void getPreparationRequestProcess(const ImageFileInfo& file, tagAdjustmentParameters& record) {
    checkPointerOfAdjustParam(file, record);
    resetFieldPresentsFromPROP(record);
}

// Sets marks both ways: a pointer that isn't null is marked even where MarkChangedFields found it
// unchanged. For other file types the first two marks stay as they were.
void checkPointerOfAdjustParam(const ImageFileInfo& file, tagAdjustmentParameters& record) {
    using enum EAdjustmentParameters;
    if (file.header.fileType == EmFileType::VRF || file.header.fileType == EmFileType::VRI) {
        SetFieldPresents(record, pCalibrationData, record.pCalibrationData != nullptr);
        SetFieldPresents(record, pExtraData, record.pExtraData != nullptr);
    }
    SetFieldPresents(record, pImageUniqueId, record.pImageUniqueId != nullptr);
}

void resetFieldPresentsFromPROP(tagAdjustmentParameters& record) {
    using enum EAdjustmentParameters;
    // Only takes marks away; a known value that wasn't marked stays unmarked.
    auto unmark = [&](EAdjustmentParameters field, bool unknown) {
        if (unknown) SetFieldPresents(record, field, false);
    };
    unmark(usBracketInfo, record.usBracketInfo == 65535);
    unmark(usBurstIndex, record.usBurstIndex == 65535);
    unmark(usCaptureWhiteBalance, record.usCaptureWhiteBalance == 0);
    unmark(usCaptureColorMode, record.usCaptureColorMode == 0);
    unmark(srExposureNet, record.srExposureNet.iNumerator == -1);
    unmark(srCaptureExposure, record.srCaptureExposure.iNumerator == -1);
    unmark(uiFocusMode, record.uiFocusMode == 0);
}

// The included list expands FIELD for each of its entries, so a field added there is compared here
// too. A type without == needs its own overload of Same.
void MarkChangedFields(tagAdjustmentParameters& record, const tagAdjustmentParameters& last) {
#define FIELD(number, type, name, offset, value, ...) \
    SetFieldPresents(record, EAdjustmentParameters::name, !Same(record.name, last.name));
#include "interface/AdjustmentFields.inc"
}
