#pragma once

#include <cstdint>

#include "interface/EngineInterface.h"

struct ImageFileInfo;

// Where a develop starts from.
enum E_BASE_SETTING {
    E_BASE_DEFAULT,  // the camera's defaults
    E_BASE_CAPTURE,  // what the camera was set to
    E_BASE_SAVED,    // what the desktop developer saved in the file
};

// The adjustments of a develop: the defaults first, and on top of them what the base setting says. A value that the
// file lacks leaves its field as it is. Older files count in the steps that the engine's capability record tells. Of a
// multi-frame file the first frame counts.
void fillAdjustParamDefault(const ImageFileInfo& file, tagAdjustmentParameters& record);
void fillAdjustParamFromExtHeader(const ImageFileInfo& file, const tagDllCapabilityData& capability,
                                  tagAdjustmentParameters& record);
void fillAdjustParamFromKPX(const ImageFileInfo& file, const tagDllCapabilityData& capability,
                            tagAdjustmentParameters& record);

// Where a newer file keeps the adjustments saved for a process mode: the base of their tags.
uint32_t getLastSection(const ImageFileInfo& file, uint16_t processMode);
