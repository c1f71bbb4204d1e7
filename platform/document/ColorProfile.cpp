/*
 * Copies the chosen ICC file byte for byte; a stream that failed to open ends at once, which gives
 * the empty vector.
 */
#include "platform/document/ColorProfile.h"

#include <filesystem>
#include <fstream>
#include <iterator>

#include "BuildSettings.h"

std::vector<uint8_t> ReadColorProfile(bool adobeRGB, const std::string& pluginFolder) {
    const char* name = adobeRGB ? "AdobeRGB1998.icc" : "sRGB Color Space Profile.icm";
    std::ifstream file(std::filesystem::path(pluginFolder) / PROFILE_FOLDER / name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}
