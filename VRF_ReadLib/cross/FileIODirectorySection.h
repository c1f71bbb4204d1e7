#pragma once

#include "VRF_ReadLib/cross/ImageFileInfo.h"

// Reads the list of sections, to which the last four bytes of the file lead.
EmReturn readDirectorySection(FileIORead& file, DirectorySection& directory);
