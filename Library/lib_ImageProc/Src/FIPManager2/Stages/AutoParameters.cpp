#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"

// Measures the preprocessed picture before it is developed.

void IPManager2::priStageAutoProcessZt7() {
    if (!StartStage(30)) return;
    const FSize size = m_Geometry.m_szWork;
    int g = m_Settings.IsLow() ? 1 : 2;
    if (!Restore(EImage::PreprocessOut, 1, FPixmap::Flt32RGB, size) ||
        !Restore(EImage::PreprocessBlue, 0, FPixmap::Flt32Mono, FSize(g * size.GetCols(), g * size.GetRows()))) {
        return Fail(ERROR_MEMORY, "IPManager2::priStageAutoProcessZt7:Cache allocation failed.");
    }
    auto request = std::make_unique<FIPERequestZt7StageAutoParam>();
    request->m_pPreprocessImage = MapOf<FPixelClassFlt32RGB>(EImage::PreprocessOut);
    request->m_pPreprocessedBlue = MapOf<FPixelClassFlt32Mono>(EImage::PreprocessBlue);
    PostStage(std::move(request), 30, 30);
}

void IPManager2::priWaitStageAutoProcessZt7() {
    if (!StageEnded(30)) return;
    FinishStage({}, m_bGPUProcessing ? STATE_GPU_COMBINE : STATE_STAGE1, "priWaitStageAutoProcessZt7");
}
