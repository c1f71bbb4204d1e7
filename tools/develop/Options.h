/*
 * Reads the command line of the developing program into one Options value, going through the
 * arguments once from left to right. Options that need a value take the next argument along, and
 * what doesn't begin with a dash is the file. The first thing that makes no sense ends the reading
 * with an exception whose text is meant for the user.
 */
#pragma once

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <stdexcept>
#include <string>

#include "VRF_ReadLib/cross/AdjustmentParameters.h"

// What the command line asks for.
struct Options {
    enum class Task { Develop, Import, Help };

    Task task = Task::Develop;
    std::optional<std::string> file;  // without one the synthetic camera takes a picture
    int base = E_BASE_CAPTURE;
    std::optional<float> fillLight;
};

// Throws std::invalid_argument with a sentence when it makes no sense.
inline Options ReadOptions(int count, const char* const* arguments) {
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string argument = arguments[i];
        // Looked up ahead of need; the branches that use it skip it with ++i. A missing value is
        // empty, which both of them refuse.
        const std::string value = i + 1 < count ? arguments[i + 1] : "";
        if (argument == "--help" || argument == "-h") {
            options.task = Options::Task::Help;
            return options;
        } else if (argument == "--import") {
            // Any companion is refused, whether it stands before or after.
            if (count > 2) throw std::invalid_argument("--import stands alone: its windows ask for all else");
            options.task = Options::Task::Import;
        } else if (argument == "--base") {
            const char* const names[] = {"default", "capture", "saved"};
            const auto* name = std::find(std::begin(names), std::end(names), value);
            if (name == std::end(names)) throw std::invalid_argument("--base takes default, capture or saved");
            // The position in `names` becomes the number, so saved is 2; the order there has to
            // match the values that E_BASE_CAPTURE belongs to.
            options.base = static_cast<int>(name - names);
            ++i;
        } else if (argument == "--fill-light") {
            char* end = nullptr;
            const float fillLight = std::strtof(value.c_str(), &end);
            // `end` must reach the end of the text, which refuses 1x. The negated range also
            // refuses nan, which strtof accepts.
            if (value.empty() || *end || !(fillLight >= -2 && fillLight <= 2))
                throw std::invalid_argument("--fill-light takes a number from -2 to 2");
            options.fillLight = fillLight;
            ++i;
        } else if (argument.starts_with("-")) {
            // A value such as -2 doesn't get here, as its option has skipped it. A file whose name
            // begins with a dash needs ./ in front.
            throw std::invalid_argument("there is no option " + argument);
        } else if (argument.empty()) {
            throw std::invalid_argument("the name of the file is empty");
        } else if (options.file) {
            throw std::invalid_argument("one file at a time, not " + *options.file + " and " + argument);
        } else {
            options.file = argument;
        }
    }
    return options;
}
