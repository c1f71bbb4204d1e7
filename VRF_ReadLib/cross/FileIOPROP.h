#pragma once

#include "VRF_ReadLib/cross/ImageFileInfo.h"

// Reads the named properties; those that are known by name become tags too.
EmReturn readProp(FileIORead& file, ImageFileInfo& info);
