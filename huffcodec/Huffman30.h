#pragma once

#include "interface/EngineInterface.h"

// Decodes the three 12-bit sensor planes of the raw data format 30 into `columns` x `rows` pixels of three floats or
// three 16-bit numbers. Every plane is coded apart and begins at a multiple of 16 bytes. One that cannot be decoded to
// its end keeps what it got. Answers 0, always.
LIBRARY_ENTRY HuffmanDecode30Entry HuffmanDecode30;
