#pragma once

#include <span>

#include "cross/Globals.h"

// The developed picture: blue, green and red 16-bit samples, in rows that end with `rowPadding` bytes.
struct DevelopedRows {
    std::span<const uint8_t> bytes;
    uint32_t rowPadding;
};

// Hands the picture to the host, plane by plane in strips as high as its buffers allow. The record says how many rows,
// columns and planes the document has. Answers the first error of the host.
int16_t DeliverRows(const Globals& globals, const DevelopedRows& picture);
