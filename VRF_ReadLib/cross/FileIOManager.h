#pragma once

#include <string>

#include "VRF_ReadLib/cross/ImageFileInfo.h"
#include "VRF_ReadLib/cross/UnManagedDll.h"

// The readers of the container, and the library that decodes what they find.
class FileIOManager {
public:
    // The folder ends in "/"; an empty one stands for the plug-in's own. `status` becomes 0, or 3 when the decoder
    // library does not load.
    FileIOManager(std::string pluginFolder, int& status);

    const UnManagedDll& huffcodec() const { return m_huffcodec; }

    // Fills an `info` made for this file. EmNotFound: all is there but adjustments saved by the desktop developer.
    // Any other failure refuses the file. Of files that are not single-frame containers only path, size and type are
    // found.
    EmReturn readFileInfo(const std::string& path, ImageFileInfo& info) const;

private:
    UnManagedDll m_huffcodec;
};
