/*
 * Turns an incoming request into a job and decides in which state its processing begins.
 * TakeRequest fills the job step by step, each step using what earlier ones have set, then
 * describes the pictures and looks for those that exist already. From that priSetup chooses the
 * start, clears away what is stale and reports the first progress. Input that cannot be used
 * leaves by way of a StageFailure.
 */
#include <ctime>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_ImageProc/Src/JobGeometry.h"
#include "Library/lib_ImageProc/Src/JobSettings.h"
#include "Library/lib_OpenCLApp/Src/GPUAvailable.h"
#include "Library/lib_Util/Src/FDebug.h"

static void SetWindowIdToAll(const FIPManagerRequest& request) {
    // Both arrays must hold six surfaces, none of them null.
    for (int i = 0; i < 6; ++i) {
        request.m_apWorkSurfaces[i]->SetWindowId(request.m_pParameterSet->usWindowId);
        request.m_apExtraSurfaces[i]->SetWindowId(request.m_pParameterSet->usWindowId);
    }
}

// Calibration data always comes in a buffer of this size, zeros behind the data.
static constexpr uint32_t kCalibrationBytes = 8764600;

// The order matters: settings come before values and geometry, which read them, and the files
// before the question whether the picture is composed.
void IPManager2::TakeRequest() {
    FDebugPrintf("priSetup(): Setting up new request.\n");
    priCleanup();

    FIPManagerRequest& request = *m_pCurrentRequest;
    if (!request.m_pParameterSet) throw StageFailure{ERROR_MEMORY, "IPManager2::priSetup: No parameter set."};
    const tagAdjustmentParameters& record = *request.m_pParameterSet;
    if (!record.pCalibrationData) {
        FDebugPrintf("-------------- Camfile Ptr NULL ------------------------\n");
        throw StageFailure{ERROR_CALIBRATION, ""};
    }
    // The length is fixed and not taken from the record, so the caller's buffer must really be
    // that long.
    m_pCambData = std::make_unique<FCamdata>(static_cast<unsigned char*>(record.pCalibrationData), kCalibrationBytes);
    GetGPUInformation();
    // A fresh job drops whatever the previous request left. It holds plain pointers to the
    // profile, the calibration data and the record, which must outlive its use.
    m_Job = DevelopJob();
    m_Job.m_pProfile = request.m_pProfile;
    m_Job.m_pCambData = m_pCambData.get();
    m_Job.m_pParameters = &record;
    m_Job.m_Settings = SettingsOf(request);
    m_Job.m_Values.Take(record, m_Job.m_Settings.m_bBnW);
    m_Job.m_Geometry = GeometryOf(request, m_Job.m_Settings, *m_pCambData);
    FDebugPrintf("This is the exposure sent by application: %f \n", m_Job.m_Values.m_dExposure);

    // The first work surface speaks for all twelve: if it has no window yet, each of them gets the
    // one of this request.
    if (request.m_apWorkSurfaces[0]->GetWindowId() == stSurfacePointer::kNoWindow) SetWindowIdToAll(request);
    m_Pictures.SetBuffersFromRequest(request);
    m_Files = PreliminaryFiles(request, m_Job.m_Values.m_bHPByPass);
    // Corrects the settings after the fact, since the answer depends on m_Files. It must stand
    // before the pictures are described, whose labels depend on it.
    m_Job.m_Settings.m_bComposed = IsComposed();
    // Until it is measured in colour, the tones of monochrome stand in, and the other way round.
    const auto& ranges = request.m_pComposition->m_aRanges;
    const bool bnw = m_Job.m_Settings.m_bBnW;
    // Three choices in turn: the range measured for this mode, the one of the other mode, and last
    // the default that the new job came with.
    m_Job.m_adComposedRange = ranges[bnw].value_or(ranges[!bnw].value_or(m_Job.m_adComposedRange));
    // Outputs are written once: keeping their intermediates would only cost time.
    const uint32_t kind = m_Job.m_Settings.m_uiKind;
    const bool once = kind == MODE_NEXT_STRIP || IsOutputMode(kind);
    // Outputs and further strips switch both flags off, a loupe just the second.
    m_Pictures.SetKeeping(!once, !once && !IsLoupeMode(kind));

    // Labels must be complete before the search, and the search before ChooseRestart, which goes
    // by what was found.
    DescribePictures(request, m_Job, m_Pictures.GetAll());
    m_Pictures.FindAll();
}

// A compose request whose series is already complete can be finished by ChooseRestart itself. It
// is then no longer busy, and the pictures are left alone.
void IPManager2::priSetup() {
    TakeRequest();
    m_uiState = ChooseRestart();
    if (!m_pCurrentRequest->m_Status.IsBusy()) return;
    TidyUp(m_uiState);
    // Only now may the request be cancelled: what its settings made stale is gone.
    if (!StartStage(1)) return;
    FDebugPrintf("############ priSetup Elapsed Time = %g\n", m_RequestTimer.Elapsed());
}

// As long as frames of a series are missing, a develop shows the one that comes with it.
bool IPManager2::IsComposed() const {
    const FIPManagerRequest& request = *m_pCurrentRequest;
    // The type is asked first: a compose request counts as composed even while its series is
    // incomplete.
    if (request.m_uiType == FIPManagerRequest::Compose) return true;
    if (request.m_uiKind == MODE_PRELIMINARY_FILES) return false;
    return request.m_pComposition->m_bComplete || m_Files.HoldComposition();
}

// Leaves m_bGPUProcessing true if the GPU was asked for and the check accepted it. The log path is
// set in either case, as PostStage hands it on with every stage.
void IPManager2::GetGPUInformation() {
    // The log stands beside the spill folder: its location less the last four characters.
    std::string folder = FICache::Create()->GetMemBridgeLocation().GetBytes();
    if (folder.size() >= 4) folder.resize(folder.size() - 4);
    std::time_t now = std::time(nullptr);
    std::tm day = {};
    localtime_r(&now, &day);
    char name[64];
    std::strftime(name, sizeof name, "GPU_Processing_Log_%y%m%d.txt", &day);
    m_sGPULogPath = folder + name;

    const tagAdjustmentParameters& record = *m_pCurrentRequest->m_pParameterSet;
    // Reset first, so that no early exit keeps the answer of an earlier request.
    m_bGPUProcessing = false;
    // Just the lowest bit counts: 3 asks for the GPU, 2 does not.
    if (!(record.bUseGpu & 1)) return;
    // Points into the member string, which must not change while the log is written.
    char* log = m_sGPULogPath.data();
    FGPUDebugLogPrintf(log, "Get Structure GPU information in Vesko \n");
    const auto* gpu = static_cast<const tagGPUInformation*>(record.pGpuInfo);
    // Asking for the GPU without describing it is an error, whereas a GPU that fails the check
    // below merely leaves the work to the CPU.
    if (!gpu) {
        FGPUDebugLogPrintf(log, "Not get Structure GPU information in Vesko. \n");
        FDebugPrintf("IPManager2::priSetup: Not get Structure GPU information in PellionDLL..\n");
        throw StageFailure{ERROR_GEOMETRY, "IPManager2::priSetup: Not get Structure GPU information in PellionDLL."};
    }
    FPixelProc2::GPUAvailableParams params = {0, gpu->device_id, gpu->platform_id};
    CheckGPUAvailable(params, log);
    m_bGPUProcessing = params.result == 1;
    if (!m_bGPUProcessing) return;

    FGPUDebugLogPrintf(log, "Structure GPU information : device_id = %d\n", gpu->device_id);
    FGPUDebugLogPrintf(log, "Structure GPU information : platform_id = %u\n",
                       static_cast<unsigned int>(gpu->platform_id));
    FGPUDebugLogPrintf(log, "Structure GPU information : platform_vendor = %s\n", gpu->platform_vendor);
    FGPUDebugLogPrintf(log, "Structure GPU information : platform_version = %s\n", gpu->platform_version);
    FGPUDebugLogPrintf(log, "Structure GPU information : Driver_Version = %s\n", gpu->Driver_Version);
    FGPUDebugLogPrintf(log, "Structure GPU information : VRAM = %u\n", gpu->VRAM);
}
