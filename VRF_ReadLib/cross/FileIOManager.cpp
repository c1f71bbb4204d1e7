/*
 * Decides from a file's name and first bytes what it is and passes it to the reader for that type.
 * readFileInfo goes further only into single-frame containers, whose info the raw image methods
 * then need. The decoder library is loaded once, in the constructor, and lent to each raw image
 * read.
 */
#include "VRF_ReadLib/cross/FileIOManager.h"

#include "VRF_ReadLib/cross/Compatible.h"
#include "VRF_ReadLib/cross/FileIOVRFfileInfo.h"

namespace {

// The type that the name tells, when the file begins as such files do; EmWrongFile otherwise.
EmReturn getFileType(FileIORead& file, const std::string& path, EmFileType& type) {
    static constexpr struct {
        std::string_view extension;
        EmFileType type;
        std::string_view magic;
    } known[] = {
        {".vrf", EmFileType::VRF, "QELb"},      {".VRF", EmFileType::VRF, "QELb"},
        {".jpg", EmFileType::JPEG, "\xFF\xD8"}, {".jpeg", EmFileType::JPEG, "\xFF\xD8"},
        {".jpe", EmFileType::JPEG, "\xFF\xD8"}, {".tif", EmFileType::TIFF, "MM"},
        {".tif", EmFileType::TIFF, "II"},       {".tiff", EmFileType::TIFF, "MM"},
        {".tiff", EmFileType::TIFF, "II"},      {".avi", EmFileType::AVI, "RIFF"},
        {".AVI", EmFileType::AVI, "RIFF"},      {".vri", EmFileType::VRI, "QELi"},
        {".VRI", EmFileType::VRI, "QELi"},      {".dng", EmFileType::DNG, "MM"},
        {".dng", EmFileType::DNG, "II"},
    };
    std::string start;
    // A file of fewer than 4 bytes fails here with EmBeyondEnd.
    if (EmReturn status = file.readBytes(4, start)) return status;
    for (const auto& entry : known) {
        // Name and start must both fit: a .tif that begins with II passes over the MM row and
        // matches the next. Case counts, so an extension is found only in the spellings listed.
        if (path.ends_with(entry.extension) && start.starts_with(entry.magic)) {
            type = entry.type;
            return EmOk;
        }
    }
    return EmWrongFile;
}

}  // namespace

FileIOManager::FileIOManager(std::string pluginFolder, int& status) {
    if (pluginFolder.empty()) pluginFolder = getCurrentDirA();
    // Plain concatenation, so the folder has to bring its own slash.
    m_huffcodec = UnManagedDll(pluginFolder + "huffcodec.dylib");
    status = m_huffcodec.IsLoaded() ? 0 : 3;
}

EmReturn FileIOManager::readFileInfo(const std::string& path, ImageFileInfo& info) const {
    FileIORead file;
    if (EmReturn status = file.openRead(path)) return status;
    info.path = path;
    info.fileSize = file.size();
    // The type is stored before the rest is read, so it is known even when readVrfInfo fails;
    // readThumbnail relies on that.
    if (EmReturn status = getFileType(file, path, info.header.fileType)) return status;
    switch (info.header.fileType) {
        case EmFileType::VRF:
            return readVrfInfo(file, info);
        case EmFileType::AVI:
            return EmNotFound;
        default:
            return EmOk;
    }
}

EmReturn FileIOManager::readRawImageDataFormat(ImageFileInfo& info) const {
    if (info.header.fileType == EmFileType::VRF) return readVrfRawImageDataformat(info);
    if (info.header.fileType != EmFileType::VRI || info.frames.empty()) return EmWrongFile;
    const EmReturn status = readVrfRawImageDataformat(info.frames.front());
    // The lookup fills the info of the frame; that of the file gets a copy.
    if (status == EmOk) info.rawDataFormat = info.frames.front().rawDataFormat;
    return status;
}

int FileIOManager::readRawImage(ImageFileInfo& info, const std::string& lensFolder, std::span<uint8_t> image,
                                std::span<uint8_t> work, RawImageInfo& raw) const {
    if (info.header.fileType != EmFileType::VRF) return EmWrongFile;
    return readVrfRawImage(m_huffcodec, info, lensFolder, image, work, raw);
}

EmReturn FileIOManager::readThumbnail(const std::string& path, E_THUMBNAIL kind, std::vector<uint8_t>& picture) const {
    ImageFileInfo info;
    const EmReturn status = readFileInfo(path, info);
    // Once the type is known the status is passed over, so a damaged EXIF block or missing
    // adjustments do not keep a picture back.
    if (info.header.fileType == EmFileType::VRF) return readVrfThumbnail(info, kind, picture);
    // Without a type, the status tells why the file was refused.
    return info.header.fileType == EmFileType::None ? status : EmWrongFile;
}
