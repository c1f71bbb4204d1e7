#pragma once

#include "VRF_ReadLib/cross/ImageFileInfo.h"

// Reads the start of a single-frame or multi-frame container, capture settings included. Sets the byte order of the
// file's numbers. `position`: where the version stands, which is 4 bytes into the container.
EmReturn readHeader(FileIORead& file, ImageFileInfo& info, uint64_t position = 4);
