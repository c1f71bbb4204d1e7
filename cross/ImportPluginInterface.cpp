/*
 * Runs an import as a sequence of host calls, with PluginMain passing each step to its own method.
 * What the host must keep between steps lies in Globals, locked for one call; the engines, path
 * and settings lie in this object and belong to the import prepared last. Prepare must come first,
 * since it numbers the import and starts the engines, and a later step whose number no longer
 * matches leaves them alone. Depending on whether the host can finalize, finish or finalize writes
 * the recorded values and ends the import.
 */
#include "cross/ImportPluginInterface.h"

#include <QString>
#include <atomic>
#include <cstdio>

#include "VRF_ReadLib/cross/CameraCodes.h"
#include "cross/DocumentFacts.h"
#include "cross/ImportPluginScripting.h"
#include "cross/RowDelivery.h"

namespace {

// Taken by one call at a time. Our windows let the host's own events through, and so perhaps a second import.
struct Turn {
    static inline std::atomic_flag taken;
    // The flag's old value tells whether another call holds it. Only the call that found it clear
    // may clear it again, so a refused one does not free the turn of the call it interrupted.
    const bool isFree = !taken.test_and_set();
    ~Turn() {
        if (isFree) taken.clear();
    }
};

}  // namespace

void ImportPluginInterface::PluginMain(int16_t step, AcquireRecord* record, HostHandle* data, int16_t* result) try {
    if (!record) return;
    const Turn turn;
    // Handled before the turn is checked, so it works during an import too, and without touching
    // data or result.
    if (step == ImportAbout) {
        if (StartWindows() != 0) return;
        LocaleInit();
        ShowAbout();
        if (turn.isFree && !m_pImgProc) EndWindows();  // else an import or another call needs them
        return;
    }
    if (!turn.isFree) {
        *result = HostCancelled;
        return;
    }
    *result = 0;
    // Declared after the turn and so destroyed before it: the handle is unlocked before another
    // call can get in.
    const LockedGlobals locked(*record, *data, *result);
    if (!locked.get()) {
        *result = HostMemoryShort;
        return;
    }
    Globals& globals = *locked.get();
    switch (step) {
        case ImportPrepare:
            return DoPrepare(globals);
        case ImportStart:
            return DoStart(globals);
        case ImportContinue:
            return DoContinue(globals);
        case ImportFinish:
            return DoFinish(globals);
        case ImportFinalize:
            return DoFinalize(globals);
    }
} catch (...) {
    // By now the locals are gone, so the globals are unlocked and the turn is given back. Only the
    // parameters can still be used here.
    if (result) *result = HostFailure;
}

void ImportPluginInterface::DoPrepare(Globals& globals) {
    EndImport();  // the host may have dropped the one before
    // Outdates the globals of earlier imports: after a second prepare, those with number 1 no
    // longer match m_uiImport = 2, and their next continue answers HostCancelled.
    globals.import = ++m_uiImport;
    globals.record->maxData = 0;
    globals.record->wantFinalize = true;
    if (!globals.record->buffers || StartWindows() != 0 || ChooseFile() != 0) {
        *globals.result = HostCancelled;
        return EndImport();
    }
    // A reset closes the reader and restores the first values, so it has to come before the
    // recorded action is opened.
    ValidateParameters(globals);
    OpenScriptParams(globals);
}

// With everything that it needs started. Answers 0 when the user wants to have the picture.
int ImportPluginInterface::ChooseFile() {
    if (LocaleInit() != 0) {
        ShowMessage(TextCannotOpen);
        return -1;
    }
    const std::string temporaryFolder = GetTempDirectory();
    if (temporaryFolder.empty()) return -1;
    // The engines come before the file dialog, because SetFile2ImageProcess answers -1 without
    // them.
    if (StartLibraries(temporaryFolder) != 0) return -1;
    if (DoFileSelect(m_sPath) != 0) return -1;
    return GetFillLight(m_iBaseSetting, m_fFillLight, *m_pImgProc);
}

int ImportPluginInterface::StartLibraries(const std::string& temporaryFolder) {
    // Stays set when starting fails; DoPrepare then releases it through EndImport.
    m_pImgProc = std::make_unique<ImageProcess>();
    const int answer = m_pImgProc->initDll(temporaryFolder, m_sFolder);
    if (answer == 0) return 0;
    const char* name = answer == -1 ? "huffcodec.dylib" : answer == -4 ? "Sensor/*.dylib" : "surfacebroker.dylib";
    std::fprintf(stderr, "VRF import: %s%s cannot be started.\n", m_sFolder.c_str(), name);
    return answer;
}

int ImportPluginInterface::Develop(const Globals& globals) {
    if (!m_pImgProc || !IsCurrent(globals)) return 1;
    if (globals.dialogs) ShowProgress(true);  // without a window the develop goes on
    SetProgressCallback(*m_pImgProc);
    const int answer = m_pImgProc->process(m_iBaseSetting, m_fFillLight, E_DEVELOP_16BIT);
    if (globals.dialogs) ShowProgress(false);
    return answer;
}

void ImportPluginInterface::DoStart(Globals& globals) {
    AcquireRecord& record = *globals.record;
    globals.acquireAgain = record.acquireAgain = false;
    ValidateParameters(globals);
    // Has to precede DescribePixels and the delivery, which use the mode, alpha and invert values
    // read here.
    ReadScriptParams(globals);
    if (const int answer = Develop(globals)) {
        // Develop answers 1 when there are no engines, so this test also keeps failure() from
        // being called on null.
        if (globals.dialogs && answer != 1) {
            ShowMessage(m_pImgProc->failure() == E_ANSWER_NO_MEMORY ? TextMemoryShort : TextCannotOpen);
        }
        *globals.result = HostCancelled;
        CloseScriptParams(globals);
        record.wantFinalize = true;
        return;
    }
    // Without a finalize step the import ends at finish. Closing the list clears acquireAgain, so
    // no further picture is asked for.
    if (!record.canFinalize) CloseScriptParams(globals);

    // Without a slash rfind gives npos, and adding 1 wraps to 0: the whole path is the name.
    m_sDocumentName = QString::fromStdString(m_sPath.substr(m_sPath.rfind('/') + 1)).toStdU16String();
    record.documentName = m_sDocumentName.c_str();
    record.alpha = globals.alpha;
    record.data = nullptr;
    DescribePixels(record, globals.imageMode, m_pImgProc->developedWidth, m_pImgProc->developedHeight);
    HandOverProfile(record, getColorSpaceFromTag(m_pImgProc->file()) == 2, m_sFolder);
    HandOverExif(record, m_pImgProc->file().exif);
}

void ImportPluginInterface::DoContinue(Globals& globals) {
    AcquireRecord& record = *globals.record;
    *globals.result = m_pImgProc && IsCurrent(globals)
                          ? DeliverRows(globals, {m_pImgProc->get16bitRGB(), m_pImgProc->rowPadding})
                          : static_cast<int16_t>(HostCancelled);
    if (*globals.result != 0) return;
    // The rows already went over within DeliverRows; this clears the rectangle its last strip left
    // in the record.
    record.top = record.left = record.bottom = record.right = 0;
    record.acquireAgain = false;
    record.wantFinalize = true;
}

void ImportPluginInterface::DoFinish(Globals& globals) {
    globals.record->acquireAgain = globals.acquireAgain;
    CreateDescriptor(globals);
    // More pictures may follow before finalize, so the descriptors are kept and the engines stay
    // up until then.
    if (globals.record->canFinalize) return;
    CheckAndWriteScriptParams(globals);
    if (IsCurrent(globals)) EndImport();
}

void ImportPluginInterface::DoFinalize(Globals& globals) {
    // An outdated import must not end the engines and windows of the newer one, but its own reader
    // and descriptors are still dealt with below.
    if (IsCurrent(globals)) EndImport();
    CloseScriptParams(globals);
    CheckAndWriteScriptParams(globals);
}

void ImportPluginInterface::EndImport() {
    m_pImgProc.reset();
    EndWindows();
}

void ImportPluginInterface::EndAtExit() {
    const Turn turn;
    // The turn is taken when the process exits from within a step, and then nothing is ended.
    if (turn.isFree) EndImport();
}
