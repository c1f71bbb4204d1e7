/*
 * Supplies despeckling tests with a picture to work on and a comparison of the result. The picture
 * is a slight slope with noise, in which specks hit whole pixels or single channels.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <string_view>

#include "tests/kit/Cores.h"
#include "tests/kit/Pictures.h"

// A quiet picture with a speck here and there, for despeckling.
class Specks {
public:
    Specks(double level, double noise, double speck) : m_fLevel(level), m_fNoise(noise), m_fSpeck(speck) {}
    double operator()(int x, int y, int channel) {
        // Drawn once per pixel and kept for its other channels, so channel 0 has to be asked for
        // first. About one pixel in twenty gets a speck.
        if (channel == 0) m_fFactor = m_Random() < 0.05 ? m_Random() * 2 - 1 : 0;
        // One sample in fifty gets a speck of its own in place of the pixel's.
        double speck = m_Random() < 0.02 ? m_Random() * 2 - 1 : m_fFactor;
        return m_fLevel + 3 * x - 2 * y + 40 * channel + m_fNoise * m_Random() + m_fSpeck * speck;
    }

private:
    double m_fLevel, m_fNoise, m_fSpeck, m_fFactor = 0;
    Noise m_Random{0, 1, 7};
};

// Answers how many pixels are not as they were before.
template <class Pixel>
int ExpectSame(const Picture<Pixel>& picture, const Picture<Pixel>& expected, const Picture<Pixel>& before) {
    // Comparing bytes lets equal NaNs pass and tells 0 from -0.
    auto bytes = [](const Pixel& pixel) {
        return std::string_view(reinterpret_cast<const char*>(&pixel), sizeof pixel);
    };
    int different = 0, changed = 0;
    for (size_t i = 0; i < picture.Count(); ++i) {
        different += bytes(picture.begin()[i]) != bytes(expected.begin()[i]);
        changed += bytes(before.begin()[i]) != bytes(expected.begin()[i]);
    }
    EXPECT_EQ(different, 0) << "of " << changed << " that were to change";
    return changed;
}
