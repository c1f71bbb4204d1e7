#pragma once

#include "VRF_ReadLib/cross/ImageFileInfo.h"

// Reads the adjustments that the desktop developer saved in the file into the tag list. EmNotFound without any.
EmReturn readKpx(FileIORead& file, ImageFileInfo& info);

// How long their section is, as the file claims.
EmReturn getKpxOffsetLength(const ImageFileInfo& info, uint32_t& length);
