#pragma once

#include "interface/EngineInterface.h"

// Decodes the raw data format 6: rows of prefix-coded symbols, each row on its own bytes, three symbols to a pixel. Row
// i ends where row i + 1 begins; `rowOffsets` has an end for the last one, too.
//
// With `rgbOutput`, a symbol names the difference of a channel to the pixel on the left, looked up in `deltaTable`, and
// `output` gets the channels. `symbolRow` holds one row of symbols; what a row lacks stays from the row before.
// Answers 0, always. Without a usable table, or with rows that end before they begin, it does nothing.
LIBRARY_ENTRY HuffmanDecode06Entry HuffmanDecode06;
