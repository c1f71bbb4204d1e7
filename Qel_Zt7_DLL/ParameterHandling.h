#pragma once

#include <cstdint>

#include "interface/EngineInterface.h"

// The window's merged adjustment record, and from where on a changed field makes the pipeline run again.

// The earliest stage that a change touches.
enum ERestartClass : uint32_t {
    RESTART_ALL = 1,
    RESTART_WHITE_BALANCE = 2,  // stage 3 at the latest, as far as its inputs are still good
    RESTART_STAGE1 = 3,
    RESTART_STAGE2 = 4,
    RESTART_STAGE2B = 5,
    RESTART_STAGE3 = 6,
    RESTART_TONE = 7,
    RESTART_NOTHING = 8,  // only the output is packaged again
};

// Takes the present fields of `incoming` into the set, and all its pointers; answers the restart class.
uint32_t UpdateParams(const tagAdjustmentParameters& incoming, tagAdjustmentParameters& set);
// The record says enough to found a window's set.
bool AllFieldsSet(const tagAdjustmentParameters& record);
