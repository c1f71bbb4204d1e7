/*
 * Carries one request from the caller's parameters to a single answer code. Each entry point
 * builds its own FReqManager, merges the parameters, sets the request up and runs it, and only
 * then reads m_Status, so that order must hold. After success, developing and auto adjustment hand
 * the caller's record back to the manager to be completed. A failure has its error code translated
 * by FailureResult.
 */
#include "Library/lib_ImageProc/Src/InitiateRequest.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Parameters/MXDCMPData.h"
#include "Library/lib_Util/Src/FDebug.h"

// What a failed request answers. Some codes have a number of their own only for callers that can meet them.
static int FailureResult(uint32_t error, bool develop, bool gpu) {
    // The flags follow the caller: developing passes true for both, auto adjustment only gpu,
    // composing neither. ERROR_GPU_PROGRAM thus becomes E_ANSWER_NO_GPU_PROGRAM for the first two
    // and plain E_ANSWER_FAILED for a compose request.
    switch (error) {
        case ERROR_GEOMETRY:
        case ERROR_CALIBRATION:
            return E_ANSWER_REFUSED;
        case ERROR_REQUEST_TYPE:
            return E_ANSWER_UNKNOWN_REQUEST;
        case ERROR_STAGE:
            return E_ANSWER_STAGE_FAILED;
        case ERROR_MEMORY:
            return E_ANSWER_NO_MEMORY;
        case ERROR_EXCEPTION:
            return E_ANSWER_EXCEPTION;
        case ERROR_NO_QUICK_DISPLAY:
            return develop ? E_ANSWER_NO_QUICK_DISPLAY : E_ANSWER_FAILED;
        case ERROR_GPU_PROGRAM:
            return gpu ? E_ANSWER_NO_GPU_PROGRAM : E_ANSWER_FAILED;
        case ERROR_GPU:
            return gpu ? E_ANSWER_GPU_FAILED : E_ANSWER_FAILED;
        case ERROR_READ_PRELIMINARY:
            return E_ANSWER_CANNOT_READ;
        case ERROR_WRITE_PRELIMINARY:
            return E_ANSWER_CANNOT_WRITE;
        default:
            return E_ANSWER_FAILED;
    }
}

int InitiateQelIpRequest(const EngineRules& rules, tagAdjustmentParameters* record, const FRect& rectangle,
                         uint32_t mode, stSurfacePointer* surfaces, void* rawImage, ProgressCallback progress,
                         int32_t progressBase, uint16_t capacityMiB, void* output) {
    FReqManager manager(rules, record, rectangle, mode, rawImage, capacityMiB, output);
    manager.SetInitialProgress(progressBase);
    // The merge comes before setup, and its failure is answered as lack of memory, while a failed
    // setup gives the general failure.
    if (!manager.UpdateAdjustParams()) return E_ANSWER_NO_MEMORY;
    if (!manager.SetupProcessRequest(surfaces, progress)) return E_ANSWER_FAILED;
    manager.Run();

    FIPManagerRequest& request = manager.GetRequest();
    E_SELF_ADJ kind = record->usProcessMode == 1 ? E_SELF_ADJ_AUTO_MONO : E_SELF_ADJ_AUTO;
    if (request.m_Status.IsComplete()) {
        // The record is completed before the compose check, so this happens even when the answer
        // is E_ANSWER_COMPOSE_FIRST. InitiateQelAutoAdjustRequest tests in the other order and
        // skips this step then.
        manager.CompleteAutoAdjustRequest(record, kind);
        if (request.m_bComposeNeeded) return E_ANSWER_COMPOSE_FIRST;
        return request.m_bMeasured ? kDoneWithAutoAdjust : int{E_ANSWER_DONE};
    }
    if (request.m_Status.IsCancelled()) return E_ANSWER_CANCELLED;
    if (request.m_Status.IsDivided()) {
        // For a divided request the two plain output modes go straight to the answer; in other
        // modes the record is completed as after a full run.
        if (mode != MODE_OUTPUT_8 && mode != MODE_OUTPUT_16) manager.CompleteAutoAdjustRequest(record, kind);
        return E_ANSWER_PART_DONE;
    }
    return FailureResult(request.m_Status.ErrorCode(), true, true);
}

int InitiateQelAutoAdjustRequest(const EngineRules& rules, tagAdjustmentParameters* record, E_SELF_ADJ kind, uint16_t x,
                                 uint16_t y, uint32_t mode, void* rawImage, stSurfacePointer* surfaces,
                                 ProgressCallback progress) {
    FReqManager manager(rules, record, FRect(), mode, rawImage, 0, nullptr);
    if (!manager.UpdateAdjustParams()) return E_ANSWER_NO_MEMORY;
    switch (kind) {
        case E_SELF_ADJ_AUTO:
        case E_SELF_ADJ_AUTO_MONO:
            // No point was picked: -1 cannot be mistaken for a caller's coordinate, since x and y
            // are unsigned.
            manager.SetupAutoAdjustRequest(surfaces, -1, -1, kind == E_SELF_ADJ_AUTO_MONO, progress);
            break;
        case E_SELF_ADJ_AUTO_AT_POINT:
        case E_SELF_ADJ_AUTO_AT_POINT_MONO:
            manager.SetupAutoAdjustRequest(surfaces, x, y, kind == E_SELF_ADJ_AUTO_AT_POINT_MONO, progress);
            break;
        case E_SELF_ADJ_GRAY_BALANCE:
            manager.SetupGrayBalanceRequest(surfaces, x, y, progress);
            break;
        case E_SELF_ADJ_DEFRINGE:
            manager.SetupDefringeRequest(surfaces, x, y, progress);
            break;
        default:
            FDebugPrintf("InitiateQelAutoAdjustRequest(): Unknown request type\n");
            return E_ANSWER_UNKNOWN_REQUEST;
    }
    manager.Run();

    const FAsync& status = manager.GetRequest().m_Status;
    if (manager.GetRequest().m_bComposeNeeded) return E_ANSWER_COMPOSE_FIRST;
    if (status.IsComplete()) {
        if (kind == E_SELF_ADJ_GRAY_BALANCE) {
            manager.CompleteGrayBalanceRequest(record);
        } else if (kind == E_SELF_ADJ_DEFRINGE) {
            manager.CompletedefringeRequest(record);
        } else {
            manager.CompleteAutoAdjustRequest(record, kind);
        }
        return E_ANSWER_DONE;
    }
    return status.IsCancelled() ? int{E_ANSWER_CANCELLED} : FailureResult(status.ErrorCode(), false, true);
}

int InitiateQelComposeRequest(const EngineRules& rules, tagAdjustmentParameters record, const FRect& rectangle,
                              uint32_t mode, stSurfacePointer* surfaces, void* frame, uint16_t total, uint16_t number,
                              double value, ProgressCallback progress, int32_t progressBase) {
    // Frames count from 1. With a total of 3, number 4 is refused, and a total of 0 refuses every
    // number, as none is both at least 1 and at most 0.
    if (number < 1 || number > std::min<int>(total, MXDCMPData::kMostFrames)) return E_ANSWER_REFUSED;
    // The manager gets the address of this function's own copy, so whatever it changes in the
    // record is gone on return.
    FReqManager manager(rules, &record, rectangle, mode, frame, 0, nullptr);
    manager.SetInitialProgress(progressBase);
    if (!manager.SetupAdjustParams()) return E_ANSWER_NO_MEMORY;
    manager.SetupComposeRequest(surfaces, total, number, value, progress);
    manager.Run();

    const FIPManagerRequest& request = manager.GetRequest();
    // A frame that went well gives E_ANSWER_DONE; E_ANSWER_COMPOSED needs the request to report
    // that all are composed.
    if (request.m_Status.IsComplete()) return request.m_bAllComposed ? E_ANSWER_COMPOSED : E_ANSWER_DONE;
    if (request.m_Status.IsCancelled()) return E_ANSWER_CANCELLED;
    if (request.m_Status.IsDivided()) return E_ANSWER_PART_DONE;
    return FailureResult(request.m_Status.ErrorCode(), false, false);
}
