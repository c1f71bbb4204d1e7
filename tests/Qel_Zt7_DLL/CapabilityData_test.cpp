/*
 * Compares the capability record of each profile with an expected image, byte by byte. Bytes
 * builds that image from offsets alone, without using the record's members, so a member that moved
 * would show. The second profile's image is a copy of the first with a few numbers replaced.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "Qel_Zt7_DLL/EngineLibrary.h"

namespace {

// Fills both the expected image and the real record beforehand, so a byte that the engine leaves
// alone matches, and one that it writes unexpectedly does not.
constexpr unsigned char kUntouched = 0xEE;

// The record as callers know it: by offsets.
class Bytes {
public:
    Bytes() { std::memset(m_aBytes, kUntouched, sizeof m_aBytes); }
    // Writes the numbers one behind the other in the given type and repeats the whole list:
    // {32768, 0} as 16-bit numbers, three times from 352, covers the bytes up to 363.
    template <class Number>
    void Put(size_t offset, std::initializer_list<int> numbers, int times = 1) {
        while (times-- > 0) {
            for (int number : numbers) {
                Number value = static_cast<Number>(number);
                std::memcpy(m_aBytes + offset, &value, sizeof value);
                offset += sizeof value;
            }
        }
    }
    // A range is three fractions, in the order maximum, minimum, step, and takes 24 bytes. From
    // 16, thirteen of them end at 16 + 13 * 24 = 328, where the next entry begins. With 20, -20, 1
    // and 10 it runs from -2 to 2 in tenths.
    void PutRange(size_t offset, int maximum, int minimum, int step, int denominator, int times = 1) {
        Put<int32_t>(offset, {maximum, denominator, minimum, denominator, step, denominator}, times);
    }
    unsigned char m_aBytes[sizeof(tagDllCapabilityData)];
};

// Callers were built apart, and compare numerators and denominators: every byte counts, also those left alone.
TEST(CapabilityData, TellsTheSameByteForByte) {
    // Bytes that no Put reaches keep the filler, such as 689 to 691 behind the single byte at 688;
    // the engine must not touch those either.
    Bytes pellion;
    pellion.Put<uint16_t>(0, {0, 3, 1, 3, 10848, 7232, 165, 3});
    pellion.PutRange(16, 20, -20, 1, 10, 13);
    pellion.PutRange(328, 10, 0, 1, 10);
    pellion.Put<uint16_t>(352, {32768, 0}, 3);
    pellion.Put<uint16_t>(364, {0x06FF, 0x0FFC});
    pellion.PutRange(368, 4, 0, 1, 4, 5);
    for (size_t offset : {416, 464}) pellion.PutRange(offset, 0, 0, 0, 4);
    pellion.Put<uint16_t>(488, {3});
    pellion.PutRange(492, 20, 0, 1, 10);
    pellion.PutRange(516, 20, -20, 1, 10, 2);
    pellion.Put<uint16_t>(564, {3, 50, 0, 1});
    pellion.PutRange(572, 10, 0, 1, 10, 2);
    pellion.Put<uint16_t>(620, {50, 0, 1});
    pellion.PutRange(628, 10, 0, 1, 10, 2);
    pellion.Put<uint16_t>(676, {32768, 0}, 3);
    pellion.PutRange(692, 10, 1, 1, 10, 2);
    for (size_t offset : {688, 740, 834, 860, 1008, 1009, 1010, 1011, 1176}) pellion.Put<uint8_t>(offset, {1});
    pellion.PutRange(744, 10, 0, 1, 10, 2);
    pellion.Put<uint16_t>(792, {32768, 0}, 3);
    pellion.Put<uint16_t>(804, {31});
    pellion.PutRange(808, 10000, 2500, 100, 1);
    pellion.Put<uint16_t>(832, {1});
    for (size_t offset : {836, 864}) pellion.PutRange(offset, 0, 0, 0, 10);
    pellion.Put<uint16_t>(888, {3});
    pellion.PutRange(892, 6, 0, 1, 6, 2);
    pellion.PutRange(940, 20, -20, 1, 10, 2);
    pellion.Put<uint16_t>(988, {1, 0, 0, 0, 32768, 0, 32768, 0, 12, 0x0FFC});
    pellion.PutRange(1012, 20, -20, 1, 10, 2);
    pellion.Put<int32_t>(1060, {1600, 1, 0, 16, 0, 16});
    pellion.PutRange(1084, 0, 0, 0, 10, 3);
    pellion.Put<uint16_t>(1156, {32768, 0}, 4);
    pellion.Put<uint16_t>(1172, {240, 0});
    pellion.Put<uint8_t>(1177, {0, 0});
    pellion.PutRange(1180, 0, 0, 0, 10, 5);
    pellion.Put<uint16_t>(1300, {240, 0}, 4);
    pellion.Put<uint16_t>(1316, {32768, 0}, 10);

    Bytes corvel = pellion;
    corvel.Put<uint16_t>(0, {0, 1, 0, 4});
    corvel.Put<uint16_t>(992, {1});
    // Replaces only the step's numerator in the range at 1060: 16 bytes of maximum and minimum
    // come before it.
    corvel.Put<int32_t>(1076, {1});

    for (const auto& [profile, expected] : {std::pair(&kPellionProfile, pellion), std::pair(&kCorvelProfile, corvel)}) {
        tagDllCapabilityData data;
        std::memset(&data, kUntouched, sizeof data);
        EngineLibrary(*profile).SetDllCapabilityData(&data);
        for (size_t i = 0; i < sizeof data; ++i) {
            // The offset in the message leads straight to the entry above that disagrees.
            ASSERT_EQ(reinterpret_cast<unsigned char*>(&data)[i], expected.m_aBytes[i]) << profile->name << ' ' << i;
        }
    }
}

}  // namespace
