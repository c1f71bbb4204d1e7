#pragma once

#include "interface/EngineInterface.h"

// Decodes the three sensor planes of the raw data formats 31, 32 and 35 to 42 into floats, interleaved by pixel. The
// samples of even formats are signed and come out doubled.
//
// A pixel holds one float of each plane. A plane with twice the resolution of the others puts a 2 x 2 block, row by
// row, into three floats more; a pixel then covers 2 x 2 of `columns` x `rows`. Plane i always begins at float i.
//
// Every plane is coded apart and begins at a multiple of 16 bytes. `dataSize` bounds them all, 0 when it is not known.
// A plane that cannot be decoded to its end keeps what it got, and a line on standard output tells where it broke.
// All processors work on it, each with some megabytes of memory if there are any. Answers 0, always.
LIBRARY_ENTRY HuffmanDecode31Entry HuffmanDecode31;

// How many of the 18 codes are in use.
LIBRARY_ENTRY const int iHUFFMAN_TABLE_ELEMENTS;
// The top n bits of a byte.
LIBRARY_ENTRY const uint8_t ulCODE_MASK[8];
