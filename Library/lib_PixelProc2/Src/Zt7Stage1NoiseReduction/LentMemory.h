#pragma once

#include <new>

#include "Library/lib_PixelProc2/Src/Parameters/StageParams.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_Util/Src/FException.h"

inline constexpr char kStage1NoMemory[] =
    "============================== >>>>>>>>>>>>>>>>>>   Zt7Stage1NoiseReduction()  ============================== "
    ">>>>>>>>>>>>>>>>>>  \n"
    "============================== >>>>>>>>>>>>>>>>>> Insufficient memory supplied ============================== "
    ">>>>>>>>>>>>>>>>>>  \n"
    "============================== >>>>>>>>>>>>>>>>>>            EXITING           ============================== "
    ">>>>>>>>>>>>>>>>>>  \n";

// Runs `work(memory)` with the scratch memory of a request. Where that is too small, std::bad_alloc tells the caller
// so.
template <class Work>
void WithLentMemory(const Zt7Stage1ProcParams& params, const Work& work) {
    MEM_INFO memory(params.m_pScratch, params.m_uiScratchSize);
    try {
        work(memory);
    } catch (const FExceptionPixelProc2&) {
        throw std::bad_alloc();
    }
}
