#pragma once

#include "VRF_ReadLib/cross/ImageFileInfo.h"

// Reads every directory of the EXIF block that begins at `tiffOffset` into the tag list.
EmReturn readIdf(FileIORead& file, ImageFileInfo& info, uint64_t tiffOffset);

// Reads `count` directory entries from the current position on into the tag list. Offsets in them count from
// `offsetBase`; `tagBase` is added to their tag numbers.
EmReturn readEntries(FileIORead& file, Ifd& tags, uint64_t count, uint64_t offsetBase, uint32_t tagBase);

// Where the next directory of saved adjustments is: the word behind the `count` entries of the one at `position`, which
// begins with a 32-bit count. 0 when the file cannot be read.
uint32_t getNextApd(FileIORead& file, uint32_t count, uint64_t position);
