#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_Util/Src/FDebug.h"

// States whose stages this engine does not have: a request that needs one fails at once and says so.

void IPManager2::NotServed(const char* what) {
    FDebugPrintf("IPManager2: %s is not served.\n", what);
    throw StageFailure{ERROR_REQUEST_TYPE, "IPManager2: Not served."};
}

