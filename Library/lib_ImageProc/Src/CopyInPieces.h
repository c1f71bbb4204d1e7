#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

// Splits an amount of bytes so that all cores move some: `move` gets where a piece begins and how long it is.
template <class Move>
void InPieces(uint64_t size, Move move) {
    constexpr uint64_t kPiece = 1 << 20;
    ForRowBands(static_cast<uint32_t>((size + kPiece - 1) / kPiece), NumSysCores(), [&](int first, int last) {
        uint64_t begin = static_cast<uint64_t>(first) * kPiece;
        move(begin, std::min((static_cast<uint64_t>(last) + 1) * kPiece, size) - begin);
    });
}

// A memcpy on all cores.
inline void CopyInPieces(void* to, const void* from, uint64_t size) {
    InPieces(size, [&](uint64_t begin, uint64_t length) {
        std::memcpy(static_cast<unsigned char*>(to) + begin, static_cast<const unsigned char*>(from) + begin, length);
    });
}
