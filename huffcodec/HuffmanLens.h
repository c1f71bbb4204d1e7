#pragma once

#include "interface/EngineInterface.h"

// Decodes a lens profile into its text, as many bytes as the 32-bit number 32 bytes before the end of the block says.
// Answers -1 when the block is cut short or its code ends more than four bytes before the coded data does.
LIBRARY_ENTRY HuffmanDecodeLensEntry HuffmanDecodeLens;
