#pragma once

#include <vector>

#include "VRF_ReadLib/cross/ImageFileInfo.h"

enum E_THUMBNAIL { E_THUMBNAIL_COLOR, E_THUMBNAIL_MONOCHROME, E_THUMBNAIL_AS_TAKEN };

// The small picture that a single-frame file carries, as a JPEG file or a 24-bit bitmap file. EmNoStructure when there
// is none, or one of an unknown kind.
EmReturn readVrfThumbnail(const ImageFileInfo& info, E_THUMBNAIL kind, std::vector<uint8_t>& picture);
