#pragma once

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Stage1Settings.h"

// Takes the colour cast out of places with many ghosts of highlights, in place: the more ghosts there are, the less
// saturated pixels become, greens the most, blues not at all. Does nothing unless the request asks for it and its
// camera needs it.

inline bool WantsGhostColorRemoval(const DevelopJob& job, const Zt7Stage1ProcParams& params) {
    return job.m_Settings.m_uiCameraType == 22 && job.m_Values.m_bGCRemoval && params.m_pGhostMap;
}
// The ghost map is sampled where the sensor has its highlight pixels.
inline constexpr int kGhostRowStep = 4, kGhostColStep = 16;
// Among nothing but ghosts a green keeps e to the power of minus this, a fifth, of its saturation.
inline constexpr float kGhostCast = 1.6094379f;

// A picture that may be a window of the full frame.
void Zt7GhostColorRemovalStage1(const FPixmapTemplate<FPixelClassFlt32RGB>& picture, const DevelopJob& job,
                                const Zt7Stage1ProcParams& params);
// A reduced picture of the whole frame.
void Zt7GhostColorRemovalQuickDis(const FPixmapTemplate<FPixelClassFlt32RGB>& picture, const DevelopJob& job,
                                  const Zt7Stage1ProcParams& params);
