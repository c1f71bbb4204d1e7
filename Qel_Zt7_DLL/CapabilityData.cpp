/*
 * Fills the record that tells a caller the greatest picture size and the ranges of the adjustment
 * fields. Most values are constants; the version, one maximum and one step come from the sensor
 * profile. Several arrays are first filled with a common value and then have single entries
 * replaced, so each fill has to stay ahead of its exceptions.
 */
#include <algorithm>

#include "Qel_Zt7_DLL/EngineLibrary.h"

namespace {

using Triple = tagDllCapabilityData::Triple;
using Pair = tagDllCapabilityData::Pair;

// The caller compares numerators and denominators, not quotients.
constexpr Triple Range(int32_t maximum, int32_t minimum, int32_t step, int32_t denominator) {
    // The three fractions share a denominator and are not reduced: Range(20, -20, 1, 10) is 2.0
    // down to -2.0 in steps of 0.1, and its maximum stays 20/10, not 2/1.
    return {{maximum, denominator}, {minimum, denominator}, {step, denominator}};
}
constexpr Triple kTwoEachWay = Range(20, -20, 1, 10);
constexpr Triple kZeroToOne = Range(10, 0, 1, 10);
constexpr Triple kNotOffered = Range(0, 0, 0, 10);
constexpr Pair kFixedPoint = {32768, 0};

template <class T, size_t n>
void Fill(T (&entries)[n], const T& value) {
    std::fill(std::begin(entries), std::end(entries), value);
}

}  // namespace

void EngineLibrary::SetDllCapabilityData(tagDllCapabilityData* data) const {
    data->ullProcessVersion = m_Profile.processVersion;
    data->usMaxWidth = kMaxWidth;
    data->usMaxHeight = kMaxHeight;
    data->usWord12 = 165;
    data->usField14 = 3;
    Fill(data->aField15, kTwoEachWay);
    // Indices are written as the field's number minus that of the first entry, so this replaces
    // entry 13 of the fill above.
    data->aField15[28 - 15] = kZeroToOne;
    Fill(data->aField29, kFixedPoint);
    data->usField32 = 0x06FF;
    data->usField33 = 0x0FFC;
    Fill(data->aField34, Range(4, 0, 1, 4));
    // Entries 2 and 4 lose their range but keep the denominator 4 of their neighbours.
    data->aField34[36 - 34] = data->aField34[38 - 34] = Range(0, 0, 0, 4);
    data->usField39 = 3;
    data->aField40[0] = Range(20, 0, 1, 10);
    data->aField40[1] = data->aField40[2] = kTwoEachWay;
    data->usField43 = 3;
    data->stField44 = data->stField47 = {50, 0, 1};
    Fill(data->aField45, kZeroToOne);
    Fill(data->aField48, kZeroToOne);
    Fill(data->aField50, kFixedPoint);
    data->ucField53 = 1;
    Fill(data->aField54, Range(10, 1, 1, 10));
    data->ucField56 = 1;
    Fill(data->aField57, kZeroToOne);
    Fill(data->aField59, kFixedPoint);
    data->usWord804 = 31;
    // Whole numbers, hence the denominator 1.
    data->stField68 = Range(10000, 2500, 100, 1);  // kelvin
    data->usField69 = 1;
    data->ucField73 = data->ucField75 = 1;
    data->stField74 = data->stField76 = kNotOffered;
    data->usField84 = 3;
    data->aField85[0] = data->aField85[1] = Range(6, 0, 1, 6);
    data->aField85[2] = data->aField85[3] = kTwoEachWay;
    data->aField89[0] = {1, 0};
    data->aField89[1] = {m_Profile.field90Maximum, 0};
    data->aField89[2] = data->aField89[3] = kFixedPoint;
    data->usField93 = 12;
    data->usField94 = 0x0FFC;
    Fill(data->aucField95, uint8_t{1});
    Fill(data->aField99, kNotOffered);
    data->aField99[0] = data->aField99[1] = kTwoEachWay;
    // Written out because Range allows just one denominator: here the maximum is 1600/1, while the
    // minimum and the step are in sixteenths.
    data->aField99[2] = {{1600, 1}, {0, 16}, {m_Profile.field101StepNumerator, 16}};
    Fill(data->aField105, kFixedPoint);
    data->aField105[109 - 105] = {240, 0};
    data->aucField110[0] = 1;
    data->aucField110[1] = data->aucField110[2] = 0;
    Fill(data->aField113, kNotOffered);
    Fill(data->aField118, kFixedPoint);
    // Replaces the first four entries; any later one keeps the value of the fill.
    std::fill_n(data->aField118, 4, Pair{240, 0});
}
