#pragma once

#include "VRF_ReadLib/cross/ImageFileInfo.h"

// Reads the adjustments that the desktop developer saved in the file into the tag list. EmNotFound without any.
EmReturn readKpx(FileIORead& file, ImageFileInfo& info);
