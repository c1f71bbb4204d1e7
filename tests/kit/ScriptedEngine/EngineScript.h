#pragma once

#include <functional>
#include <string>
#include <vector>

#include "interface/EngineInterface.h"

// What an entry was called with; arguments that it does not have stay as here.
struct EngineCall {
    std::string entry;
    tagAdjustmentParameters record = {};
    tagstRECT rectangle = {};
    uint32_t mode = 0;
    void* rawImage = nullptr;
    uint16_t capacity = 0;
    uint32_t kind = 0;  // E_SELF_ADJ or E_FREE_DLL
    uint16_t x = 0, y = 0, windowId = 0;
    float composeValue = 0;
    uint16_t composeTotal = 0, composeNumber = 0;
    std::string key = "", spillFolder = "";
};

// What an engine is to do, and what it was asked.
struct EngineScript {
    tagDllCapabilityData capability = {};
    int initializeAnswer = 0;
    int sizeAnswer = 0;           // of queryAllocationSize
    int columns = 16, rows = 12;  // of a developed picture
    // One after the other for the calls of a develop, which starts with any mode but 8. Answers of 0 and 3 deliver so
    // many rows, 0 meaning all that are left. Calls beyond the last step are answered like {0, 0}.
    struct Step {
        int answer, rows;
    };
    std::vector<Step> steps = {{0, 0}};
    int otherAnswer = 0;                                   // of the entries that are not named here
    std::vector<int> borrow;                               // megabytes, borrowed when none are held; -13 when refused
    std::function<void(tagAdjustmentParameters&)> change;  // what a develop does to the caller's record

    std::vector<EngineCall> calls;
    size_t held = 0;  // borrowed blocks

    // The samples of the picture; channel 0 is blue. 24-bit pictures have the low byte.
    static uint16_t Sample(int x, int y, int channel) {
        return static_cast<uint16_t>(257 * x + 1031 * y + 21 * channel);
    }
};
