#pragma once

#include "Library/lib_PixelProc2/Src/Work/Lanes.h"

// Sixteen values at a time, where the processor can. A loop for both widths is written once, in a file of its own,
// which the source reads for eight lanes and for sixteen.
using Float16 = float __attribute__((vector_size(64)));
using Int16 = int32_t __attribute__((vector_size(64)));

inline bool HasWideLanes() { return __builtin_cpu_supports("avx512dq"); }

// The compiler may use their instructions between these two, and nowhere else: what other files share with this one
// must run on every processor. The warnings are about the compiler's own header.
#ifdef __clang__  // builds the fuzzers
#define WIDE_LANES_BEGIN \
    _Pragma("clang attribute push(__attribute__((target(\"avx512f,avx512dq\"))), apply_to = function)")
#define WIDE_LANES_END _Pragma("clang attribute pop")
#else
#define WIDE_LANES_BEGIN                                                                                   \
    _Pragma("GCC push_options") _Pragma("GCC target(\"avx512f,avx512dq\")") _Pragma("GCC diagnostic push") \
        _Pragma("GCC diagnostic ignored \"-Wuninitialized\"")                                              \
            _Pragma("GCC diagnostic ignored \"-Wmaybe-uninitialized\"")
#define WIDE_LANES_END _Pragma("GCC diagnostic pop") _Pragma("GCC pop_options")
#endif
