/*
 * Loads the built library at run time, looks up its exported names, decodes one pixel through one
 * of them and checks that closing the library really unloads it.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include "interface/EngineInterface.h"

namespace {

// The plug-in loads the library for each file anew; nothing may keep it in memory.
TEST(HuffcodecLibrary, ExportsItsEntriesAndUnloads) {
    const char* path = PRODUCT_DIR "/huffcodec.dylib";
    void* library = dlopen(path, RTLD_NOW | RTLD_LOCAL);
    ASSERT_TRUE(library) << dlerror();
    for (const char* name :
         {"HuffmanDecode06", "HuffmanDecode30", "HuffmanDecode31", "HuffmanDecodeCAMF_forWq5", "HuffmanDecodeLens",
          "WriteJPEGImage", "WriteThumbnail", "iHUFFMAN_TABLE_ELEMENTS", "ulCODE_MASK"}) {
        EXPECT_TRUE(dlsym(library, name)) << name;
    }
    auto* decode = reinterpret_cast<HuffmanDecode31Entry*>(dlsym(library, "HuffmanDecode31"));
    // Only the first of the three entries is set: a single pixel, which must come out as its
    // initial value, 7.
    const int32_t sizes[3] = {1, 0, 0};
    const uint16_t columns[3] = {1, 0, 0}, rows[3] = {1, 0, 0}, initialValues[3] = {7, 0, 0};
    const uint16_t codes[18] = {}, lengths[18] = {1};
    float pixel[3] = {};
    EXPECT_EQ(decode("", pixel, 1, 1, sizes, codes, lengths, initialValues, 0, 0, 33, 1, columns, rows), 0);
    EXPECT_EQ(pixel[0], 7);

    EXPECT_EQ(dlclose(library), 0);
    // RTLD_NOLOAD finds a library only while it is still loaded, so a null handle shows that
    // dlclose let it go.
    EXPECT_FALSE(dlopen(path, RTLD_NOW | RTLD_NOLOAD));
}

}  // namespace
