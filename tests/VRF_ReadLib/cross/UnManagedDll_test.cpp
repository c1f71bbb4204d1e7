#include "VRF_ReadLib/cross/UnManagedDll.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdlib>

namespace {

constexpr DynamicProgramLoad<int(int)> Abs{"abs"};
constexpr DynamicProgramLoad<int(int)> Missing{"noSuchEntry"};

std::string CLibrary() {
    Dl_info info;
    dladdr(dlsym(RTLD_DEFAULT, "abs"), &info);
    return info.dli_fname;
}

TEST(UnManagedDll, CallsEntriesByNameAndAnswers4WithoutThem) {
    UnManagedDll library(CLibrary());
    ASSERT_TRUE(library.IsLoaded());
    EXPECT_EQ(Abs(library, -7), 7);
    EXPECT_EQ(Missing(library, -7), 4);
}

// "abs" is a name of this process: a library that is not there must not fall back on it.
TEST(UnManagedDll, WithoutLibraryNothingIsFound) {
    for (const char* path : {"", "libm.so.6", "/no/such/library.dylib"}) {
        UnManagedDll library(path);
        EXPECT_FALSE(library.IsLoaded()) << path;
        EXPECT_EQ(Abs(library, -7), 4) << path;
    }
}

}  // namespace
