#include "VRF_ReadLib/cross/UnManagedDll.h"

#include <dlfcn.h>

UnManagedDll::UnManagedDll(const std::string& path) {
    // Without a folder the loader would search the system's own, and an empty path means the whole process.
    if (path.find('/') != std::string::npos) m_handle = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
}

UnManagedDll::~UnManagedDll() {
    if (m_handle) dlclose(m_handle);
}

void* UnManagedDll::Find(const char* name) const {
    return m_handle ? dlsym(m_handle, name) : nullptr;  // a null handle would search the whole process
}
