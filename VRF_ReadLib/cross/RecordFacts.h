#pragma once

#include <cstdint>
#include <string>

#include "interface/EngineInterface.h"

struct ImageFileInfo;

// What a file says about its capture, for the record that an engine gets: exposure, lens, camera, orientation. A value
// that the file lacks leaves its field as it is, unless the field has a value for "unknown". A multi-frame file is
// described by its first frame. It also sets bAutoFirstStrip: clear that, or the engine develops with its own
// exposure and contrast, not with those of the record.
void fillAdjustParamFromFileInfo(const ImageFileInfo& file, uint32_t imageHeaderWord2, tagAdjustmentParameters& record);

std::string ImageUniqueId(const ImageFileInfo& file);

// 0 colour, 1 monochrome, 65535 unknown.
uint16_t getProcessMode(const ImageFileInfo& file);
