#pragma once

#include <cstdint>

#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "interface/EngineInterface.h"

// The window's merged adjustment record, and from where on a changed field makes the pipeline run again.

// Takes the present fields of `incoming` into the set, and all its pointers; answers an ERestartClass.
uint32_t UpdateParams(const tagAdjustmentParameters& incoming, tagAdjustmentParameters& set);
// The record says enough to found a window's set.
bool AllFieldsSet(const tagAdjustmentParameters& record);
