#pragma once

#include <string>

#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_Util/Src/FDebug.h"

// Tells whoever asked for the GPU, in its log, when a stage ran on the processor instead. `stage` is its code word.
class CPUMarker {
public:
    CPUMarker(const FIPERequest& request, const char* stage)
        : m_sPath(request.m_pJob->m_pParameters->bUseGpu & 1 ? request.m_sGPULogPath : std::string()),
          m_pEngine(request.m_pJob->m_pProfile->cpuMarker),
          m_pStage(stage) {
        Log("start");
    }
    ~CPUMarker() { Log("end"); }
    CPUMarker(const CPUMarker&) = delete;
    CPUMarker& operator=(const CPUMarker&) = delete;

private:
    void Log(const char* event) {
        if (m_sPath.empty()) return;
        FGPUDebugLogPrintf(m_sPath.data(), "In %s-%s, CPU process %s !!!! \n", m_pEngine, m_pStage, event);
    }

    std::string m_sPath;
    const char* m_pEngine;
    const char* m_pStage;
};
