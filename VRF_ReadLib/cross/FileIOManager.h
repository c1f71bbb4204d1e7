#pragma once

#include <string>

#include "VRF_ReadLib/cross/FileIOVrfRawImage.h"
#include "VRF_ReadLib/cross/Thumbnail.h"
#include "VRF_ReadLib/cross/UnManagedDll.h"

// The readers of the container, and the library that decodes what they find.
class FileIOManager {
public:
    // The folder ends in "/"; an empty one stands for the plug-in's own. `status` becomes 0, or 3 when the decoder
    // library does not load.
    FileIOManager(std::string pluginFolder, int& status);

    // Fills an `info` made for this file. EmNotFound: all is there but adjustments saved by the desktop developer.
    // Any other failure refuses the file. Of files that are not single-frame containers only path, size and type are
    // found.
    EmReturn readFileInfo(const std::string& path, ImageFileInfo& info) const;

    // Looks up how the sensor data is coded, `info.rawDataFormat`; in a multi-frame file that of its first frame.
    // EmWrongFile for other files, and without frames.
    EmReturn readRawImageDataFormat(ImageFileInfo& info) const;

    // See readVrfRawImage. EmWrongFile for all but single-frame files.
    int readRawImage(ImageFileInfo& info, const std::string& lensFolder, std::span<uint8_t> image,
                     std::span<uint8_t> work, RawImageInfo& raw) const;

    // See readVrfThumbnail. EmWrongFile for all but single-frame files; of those only the pictures need to be sound.
    EmReturn readThumbnail(const std::string& path, E_THUMBNAIL kind, std::vector<uint8_t>& picture) const;

private:
    UnManagedDll m_huffcodec;
};
