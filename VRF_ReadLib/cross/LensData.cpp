/*
 * Turns the lens name in a picture's tags into a file name, reads that profile whole and has the
 * codec unpack it into a text. A step that fails ends in EmNoStructure, with `profile` already
 * cleared.
 */
#include "VRF_ReadLib/cross/LensData.h"

#include <filesystem>

#include "BuildSettings.h"
#include "VRF_ReadLib/cross/DynamicProgramLoad.h"
#include "VRF_ReadLib/cross/FieldReader.h"
#include "VRF_ReadLib/cross/TagValue.h"

namespace {

constexpr size_t LongestBlock = 1 << 20;
constexpr size_t LongestProfile = 30000;  // with its final zero
constexpr size_t Trailer = 32;            // begins with the decoded length

// The camera's name of the lens becomes a file name: it must not lead out of the folder.
std::string LensModel(const ImageFileInfo& file) {
    const std::string model = TagValue<std::string>(file, EmTagID::Property + Tag::LensModel)
                                  .value_or(TagText(file, EmTagID::MakerNote + Tag::LensModel));
    // A name such as "50/1.4" becomes empty, which getLensData treats as no profile.
    return model.find('/') == std::string::npos && !model.starts_with('.') ? model : "";
}

}  // namespace

std::string LensFolder() {
    std::error_code error;
    // If the link cannot be read, the path before LENS_FOLDER is empty and the result is relative
    // to the working directory.
    return std::filesystem::read_symlink("/proc/self/exe", error).parent_path() / LENS_FOLDER;
}

EmReturn getLensData(const UnManagedDll& huffcodec, const ImageFileInfo& file, const std::string& folder,
                     std::string& profile) {
    profile.clear();
    const std::string model = LensModel(file);
    FileIORead reader;
    std::vector<uint8_t> block;
    // The order matters: the size is checked before anything is read, and last(Trailer) below
    // needs at least 32 bytes.
    if (model.empty() || reader.openRead(folder + "/" + model + ".lpi") || reader.size() > LongestBlock ||
        reader.readBytes(reader.size(), block) || block.size() < Trailer) {
        return EmNoStructure;
    }
    const auto length = FieldReader(std::span(block).last(Trailer), false).Next<uint32_t>();
    std::string decoded(LongestProfile, '\0');
    // The codec is not told how large the buffer is, so the announced length is checked before
    // decoding. At most 29999 passes, which leaves one zero at the end.
    if (length >= LongestProfile ||
        dllExecuteHuffmanDecodeLens(huffcodec, block.data(), static_cast<uint32_t>(block.size()), decoded.data())) {
        return EmNoStructure;
    }
    // Cuts off the zeros that filled the buffer behind the text.
    decoded.resize(length);
    profile = std::move(decoded);
    return EmOk;
}
