#include "Library/lib_PixelProc2/Src/Filters/PixAdaptLUT.h"

#include <cstdio>
#include <new>

#include "Library/lib_Util/Src/FDebug.h"

PixAdaptLUT::PixAdaptLUT(const double* values, const int32_t* indices, int32_t count, int32_t size)
    : m_pTable(new (std::nothrow) float[size]()), m_iSize(size) {
    if (!m_pTable) return;
    int32_t filled = 0;
    for (int32_t k = 0; k + 1 < count; ++k) {
        if (filled >= indices[k + 1]) continue;
        auto start = static_cast<float>(values[k]);
        auto rise = static_cast<float>(values[k + 1] - values[k]);
        auto run = static_cast<float>(indices[k + 1] - indices[k]);
        for (; filled < indices[k + 1]; ++filled)
            m_pTable[filled] = static_cast<float>(filled - indices[k]) / run * rise + start;
    }
    if (filled > 0) m_pTable[filled - 1] = static_cast<float>(values[count - 1]);
}

void PixAdaptLUT::DumpLUT(const FUnicodeStr& path) const {
    if (!IsAvailable()) return;
    std::FILE* file = std::fopen(path.GetASCIIString(), "wb");
    size_t written = file ? std::fwrite(m_pTable.get(), sizeof(float), static_cast<size_t>(m_iSize), file) : 0;
    bool closed = file && std::fclose(file) == 0;
    if (written != static_cast<size_t>(m_iSize) || !closed) FDebugPrintf("PixAdaptLUT: the table was not written\n");
}

void Initialize_ptsBlendNRLUT(double* values, float strength, const Zt7Stage2BProcParams& params) {
    constexpr int kPoints = 15;
    // Three steps of the strength, for dark, middle and bright pixels.
    auto steps = [&](double dark, int middleFrom, double middle, int brightFrom, double bright) {
        for (int i = 0; i < kPoints; ++i) {
            double part = i < middleFrom ? dark : i < brightFrom ? middle : bright;
            values[i] = Limit(part * strength, static_cast<double>(0.1f), 1.0);
        }
    };
    if (params.m_usColorMode == "Portrait") return steps(0.7, 6, 0.6, 8, 0.5);
    if (params.m_bBnW) return steps(0.6, 8, 0.5, 10, 0.4);

    static constexpr double kLevels[5][kPoints] = {
        {},
        {0.33, 0.33, 0.33, 0.33, 0.33, 0.33, 0.33, 0.33, 0.34, 0.34, 0.36, 0.39, 0.43, 0.46, 0.46},
        {0.5, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5, 0.51, 0.52, 0.53, 0.56, 0.6, 0.66, 0.7, 0.7},
        {0.62, 0.62, 0.62, 0.62, 0.62, 0.62, 0.62, 0.63, 0.64, 0.66, 0.69, 0.74, 0.82, 0.87, 0.87},
        {0.72, 0.72, 0.72, 0.72, 0.72, 0.72, 0.72, 0.73, 0.74, 0.76, 0.8, 0.86, 0.94, 1.0, 1.0},
    };
    float level = std::trunc(params.m_fLumaIndex + 0.5f);
    int row = level >= 0 && level < 4 ? static_cast<int>(level) : 4;
    std::copy_n(kLevels[row], kPoints, values);
}
