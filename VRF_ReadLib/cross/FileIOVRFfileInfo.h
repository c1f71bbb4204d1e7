#pragma once

#include "VRF_ReadLib/cross/ImageFileInfo.h"

// Reads all of a single-frame container but its pictures and calibration data. EmNotFound: it has no saved adjustments.
EmReturn readVrfInfo(FileIORead& file, ImageFileInfo& info);
