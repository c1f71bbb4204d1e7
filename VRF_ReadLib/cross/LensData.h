#pragma once

#include <string>

#include "VRF_ReadLib/cross/ImageFileInfo.h"
#include "VRF_ReadLib/cross/UnManagedDll.h"

// Where the profiles of lenses lie, "<lens model>.lpi" each.
std::string LensFolder();

// Decodes the profile of the lens that took the picture: a text table of correction coefficients. EmNoStructure when
// there is none, or when it is broken; `profile` is then empty.
EmReturn getLensData(const UnManagedDll& huffcodec, const ImageFileInfo& file, const std::string& folder,
                     std::string& profile);
