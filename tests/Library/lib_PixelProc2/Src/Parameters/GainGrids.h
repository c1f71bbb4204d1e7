#pragma once

#include <string>

#include "tests/kit/Calibration.h"

// Adds a stored grid of two gains for each channel: the one given, and 5 more.
inline void PutGains(Calibration& camera, const std::string& list, double red, double green, double blue) {
    auto text = [](double number) { return std::to_string(number); };
    camera.Put<uint8_t>(list + "Codes", {1, 2}, {0, 10})
        .List(list, {{"MinGainsR", text(red)},
                     {"MinGainsG", text(green)},
                     {"MinGainsB", text(blue)},
                     {"DeltaR", "0.5"},
                     {"DeltaG", "0.5"},
                     {"DeltaB", "0.5"},
                     {"GainsTableR", list + "Codes"},
                     {"GainsTableG", list + "Codes"},
                     {"GainsTableB", list + "Codes"}});
}
