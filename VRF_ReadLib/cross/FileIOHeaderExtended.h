#pragma once

#include "VRF_ReadLib/cross/ImageFileInfo.h"

// Reads the capture settings that follow the container's header, from the current position on, into the tag list.
EmReturn readHeaderExtended(FileIORead& file, ImageFileInfo& info);
