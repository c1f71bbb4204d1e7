/*
 * Runs the decoding of lens files on a storage that keeps its files in a map in memory. The
 * fixture registers this storage under the scheme "memory", the functions under test reach it
 * through URLs, and the tests compare the map before and after. A fake decoder takes the length of
 * its text from the tail of the block.
 */
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/Earlier/LensInfoFiles.h"

#include <gtest/gtest.h>

#include "BuildSettings.h"
#include "tests/Library/lib_FileSpace/Src/MemoryStorage.h"

using namespace FPixelProc2;

namespace {

class Storage : public MemoryStorage {
    // A folder type other than the application's leads to "temporary", which is where the tests
    // look for the decoded text.
    bool GetStandardFolderURL(FFileSpace::StandardFolderType type, FUnicodeStr& url) const override {
        url = type == FFileSpace::ApplicationFolder ? "memory://application" : "memory://temporary";
        return true;
    }
};

class LensInfoFiles : public testing::Test {
protected:
    LensInfoFiles() { FFileSpace::RegisterStorageClass(FUnicodeStr("memory"), storage); }
    ~LensInfoFiles() override {
        // The handles have to be counted before the storage is unregistered, since that deletes
        // it.
        EXPECT_EQ(storage->openHandles, 0);
        FFileSpace::UnRegisterAllStorageClasses();
    }

    // A block whose text is `length` times its first byte; "x" is damage.
    static std::string Block(char letter, uint32_t length, size_t size = 1200) {
        std::string block(size, letter);
        // The length stands 32 bytes before the end, at offset 1168 of 1200, so a block needs at
        // least 32 bytes.
        memcpy(&block[size - 32], &length, sizeof length);
        return block;
    }
    // Has no bound of its own: the caller's buffer must hold as many bytes as the block asks for.
    // Damage is reported only after the text is written.
    static int Decode(const void* block, uint32_t size, void* text) {
        uint32_t length;
        memcpy(&length, static_cast<const char*>(block) + size - 32, sizeof length);
        memset(text, *static_cast<const char*>(block), length);
        return *static_cast<const char*>(block) == 'x' ? -1 : 0;
    }

    MemoryStorage* storage = new Storage;  // the file space deletes it
};

TEST_F(LensInfoFiles, DecodesToATemporaryFileAndRemovesIt) {
    storage->files = {{"lenses/50mm.lpi", Block('a', 3)}, {"temporary/50mm_TEMPFILE.txt", "an older one"}};
    EXPECT_TRUE(DecodeLensInfoFile("memory://lenses", "50mm", Decode));
    // The older text was longer, so a file that was merely overwritten from its start would show a
    // remainder here.
    EXPECT_EQ(storage->files["temporary/50mm_TEMPFILE.txt"], "aaa");
    DeleteTempLensFile("50mm_TEMPFILE.txt");
    EXPECT_EQ(storage->files.size(), 1u);
}

TEST_F(LensInfoFiles, RefusesDamageAndNamesThatLeadElsewhere) {
    // Except for "missing", the refused names have a file at the very path they lead to, so a
    // refusal cannot come from a file that is not there.
    const std::map<std::string, std::string> files = {
        {"lenses/damaged.lpi", Block('x', 3)},
        {"lenses/long text.lpi", Block('a', 30001)},
        {"lenses/short.lpi", "abc"},
        {"lenses/long.lpi", Block('a', 3, 30001)},
        {"lenses/../secret.lpi", Block('a', 3)},
        {"lenses/a\\b.lpi", Block('a', 3)},
        {"lenses/.lpi", Block('a', 3)},
        {"temporary/../secret_TEMPFILE.txt", "kept"},
    };
    storage->files = files;
    for (const char* name : {"damaged", "long text", "short", "long", "missing", "../secret", "a\\b", ""})
        EXPECT_FALSE(DecodeLensInfoFile("memory://lenses", name, Decode)) << name;
    DeleteTempLensFile("../secret_TEMPFILE.txt");
    // Comparing the whole map also proves that no temporary file was left behind and that the one
    // outside the folder was not deleted.
    EXPECT_EQ(storage->files, files);
}

TEST_F(LensInfoFiles, ProfilesLieBesideTheApplication) {
    // This has to come before the call of SetLensDataURL, which replaces the default.
    EXPECT_TRUE(GetLensDataURL() == (std::string("memory://application/") + LENS_FOLDER + "/").c_str());
    SetLensDataURL("memory://lenses");
    EXPECT_TRUE(GetLensDataURL() == "memory://lenses");
    SetLensDataURL("");
}

}  // namespace
