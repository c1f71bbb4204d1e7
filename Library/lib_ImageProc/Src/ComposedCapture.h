#pragma once

#include <array>
#include <limits>
#include <optional>

#include "Library/lib_PixelProc2/Src/Parameters/MXDCMPData.h"

// What an engine keeps of a window's series of exposures, from its first frame to every later develop.
struct ComposedCapture {
    bool m_bComplete = false;  // all frames are in one picture

    // For each frame, how much brighter the longest one is; the largest float marks a frame that is not there. With the
    // last frame the doubles become those to the composed picture.
    template <class Value>
    using Ratios = std::array<Value, MXDCMPData::kMostFrames>;
    template <class Value>
    static constexpr Ratios<Value> NoFrames() {
        Ratios<Value> none;
        none.fill(std::numeric_limits<float>::max());
        return none;
    }
    Ratios<double> m_adExposureRatio = NoFrames<double>();
    Ratios<float> m_afExposureRatio = NoFrames<float>();

    // Of the composed picture: black, white, and the range of its tone table. One set is for colours, one for
    // monochrome, as far as each was measured.
    std::array<std::optional<std::array<double, 3>>, 2> m_aRanges;
};
