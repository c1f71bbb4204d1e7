#include "Library/lib_FileIO/Src/OwnFolder.h"

#include <dlfcn.h>
#include <unistd.h>

#include <climits>
#include <filesystem>

// Who loads a library may name it relative to the current folder, and go to another one before the first call. Kept
// without memory to allocate: nothing may fail while a library is being loaded.
static char gFolderAtLoad[PATH_MAX];
__attribute__((constructor)) static void KeepFolder() {
    if (!getcwd(gFolderAtLoad, sizeof gFolderAtLoad)) gFolderAtLoad[0] = 0;
}

std::string OwnFolder() {
    Dl_info own;
    if (!dladdr(reinterpret_cast<void*>(&OwnFolder), &own)) return {};
    return (std::filesystem::path(gFolderAtLoad) / own.dli_fname).replace_filename("");
}
