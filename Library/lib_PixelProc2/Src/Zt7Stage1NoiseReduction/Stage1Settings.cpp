/*
 * Gathers the strengths for a job, and weighs red and green less than blue for a single exposure
 * whose digital gain isn't 1 in every channel.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Stage1Settings.h"

Zt7Stage1ProcParams SetParameterStage1(const DevelopJob& job) {
    Zt7Stage1ProcParams params;
    params.m_Score = CalculatedImgSore(*job.m_pCambData, job.m_pParameters->usBurstIndex,
                                       job.m_Settings.m_bReducedImageProc, job.m_Capture.m_NoiseParams.m_fNoiseScaling);
    if (!job.m_Settings.m_bComposed && job.m_Capture.m_cfDigitalISOGain != FColorFloat(1)) {
        params.m_cfUnitColor = {0.6f, 0.625f, 1};
    }
    return params;
}
