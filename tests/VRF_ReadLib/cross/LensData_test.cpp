/*
 * Checks that getLensData finds a lens profile by the model named in a file's tags and decodes it
 * with huffcodec. Small profile blocks are built in memory and written to a temporary folder.
 */
#include "VRF_ReadLib/cross/LensData.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/VRF_ReadLib/cross/TaggedFile.h"
#include "tests/kit/TempFolder.h"
#include "tools/camera/ByteWriter.h"

namespace {

// With a table of 8-bit codes the coded data is the text itself.
std::vector<uint8_t> LensBlock(const std::string& text, uint32_t length) {
    ByteWriter out;
    out.Zeros(112);
    // The top five bits hold the code length, 8, and the low ones the symbol, so 'A' has the entry
    // 0x40000041.
    for (uint32_t i = 0; i < 256; ++i) out.Put(8u << 27 | i);
    return out.Text(text).Put(length).Zeros(28).Take();
}

TEST(LensData, ProfileOfTheFilesLensIsRead) {
    const TempFolder folder;
    auto write = [&](const char* name, const std::vector<uint8_t>& block) {
        std::ofstream(folder.Path(name), std::ios::binary)
            .write(reinterpret_cast<const char*>(block.data()), block.size());
    };
    const std::string text = "1\nLens 50mm\n3\n4\n";
    std::filesystem::create_directory(folder.Path("inner"));
    // The last three hold good blocks too, so when they are refused below it is for their names,
    // not their content.
    for (const char* name : {"50.lpi", ".lpi", ".hidden.lpi", "inner/50.lpi"})
        write(name, LensBlock(text, text.size()));
    write("long.lpi", LensBlock(std::string(30000, 'x'), 30000));
    write("short.lpi", {1, 2, 3});

    const UnManagedDll huffcodec(PRODUCT_DIR "/huffcodec.dylib");
    auto profile = [&](const ImageFileInfo& file) {
        // Starts out filled, so a failure that leaves the old text in place is noticed.
        std::string read = "an earlier one";
        const EmReturn status = getLensData(huffcodec, file, folder.Path(), read);
        EXPECT_EQ(status, read.empty() ? EmNoStructure : EmOk);
        return read;
    };
    // Older files name the lens in a property, newer ones in the maker note.
    EXPECT_EQ(profile(TaggedFile(0x20003).Set(EmTagID::Property + Tag::LensModel, "50")), text);
    EXPECT_EQ(profile(TaggedFile().Set(EmTagID::MakerNote + Tag::LensModel, "50")), text);
    for (const char* model : {"", "none", "long", "short", ".hidden", "inner/50", "../lens/50", "/etc/passwd"}) {
        EXPECT_EQ(profile(TaggedFile().Set(EmTagID::MakerNote + Tag::LensModel, model)), "") << model;
    }
}

}  // namespace
