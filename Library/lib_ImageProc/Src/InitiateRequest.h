/*
 * Declares the calls that develop, measure or compose a picture, each returning its outcome as an
 * int and taking a progress callback.
 */
#pragma once

#include "Library/lib_ImageProc/Src/FReqManager.h"

// One call from merge to answer, an E_ANSWER.
inline constexpr int kDoneWithAutoAdjust = 100;  // done, and the caller's record holds measured values
// Of the three, this one alone can answer kDoneWithAutoAdjust, so callers must not test for
// E_ANSWER_DONE only.
int InitiateQelIpRequest(const EngineRules& rules, tagAdjustmentParameters* record, const FRect& rectangle,
                         uint32_t mode, stSurfacePointer* surfaces, void* rawImage, ProgressCallback progress,
                         int32_t progressBase, uint16_t capacityMiB, void* output);
int InitiateQelAutoAdjustRequest(const EngineRules& rules, tagAdjustmentParameters* record, E_SELF_ADJ kind, uint16_t x,
                                 uint16_t y, uint32_t mode, void* rawImage, stSurfacePointer* surfaces,
                                 ProgressCallback progress);
// The record comes by value, so the caller's own stays as it was.
int InitiateQelComposeRequest(const EngineRules& rules, tagAdjustmentParameters record, const FRect& rectangle,
                              uint32_t mode, stSurfacePointer* surfaces, void* frame, uint16_t total, uint16_t number,
                              double value, ProgressCallback progress, int32_t progressBase);
