#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/Preprocess/Binning.h"

// Maps and colours have the work grid, the blue plane that of the sensor.
static void BinPreprocessed(FIPERequestZt7StageAutoParam& request) {
    const WorkGeometry& geometry = request.m_Geometry;
    const Binning binning = GetBinning(static_cast<int>(request.m_uiBinning), geometry.OnWorkGrid(geometry.m_rcActive),
                                       geometry.m_szWork, *request.m_pProfile);
    DoBinning(*request.m_pPreprocessImage, binning, request.m_Scratch);
    DoBinning(*request.m_pPreprocessedBlue, binning * geometry.m_iWorkScale, request.m_Scratch);
    DoBinning(*request.m_pSatMap, binning, request.m_Scratch);
    DoBinning(*request.m_pGhostMap, binning, request.m_Scratch);
    DoBinning(*request.m_pRtnxMap, binning, request.m_Scratch);
}

void priProcessZt7AutoMode(FIPERequestZt7StageAutoParam& request) {
    if (request.m_uiBinning > 1) BinPreprocessed(request);
}
