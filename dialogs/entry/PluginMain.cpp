#include <cstdlib>

#include "dialogs/TavReader.h"
#include "dialogs/ToolkitSession.h"

extern "C" __attribute__((visibility("default"))) PluginMainEntry PluginMain;

void PluginMain(int16_t step, AcquireRecord* record, HostHandle* data, int16_t* result) try {
    if (!ToolkitSession::IsOnItsThread()) {
        if (result) *result = HostFailure;  // with a message of the host's, as we cannot show one
        return;
    }
    static CTavReaderApp theApp;  // made here, since nothing may fail while the host loads us
    theApp.PluginMain(step, record, data, result);
    // A program may exit, or unload us, in the middle of an import. Engines and toolkit still work when this is called,
    // as it has been registered after all that they keep.
    if (step == ImportPrepare && *result == 0) std::atexit([] { theApp.EndAtExit(); });
} catch (...) {
    if (result) *result = HostMemoryShort;
}
