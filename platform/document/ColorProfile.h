#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The ICC profile for pictures in Adobe RGB or in sRGB; empty when it is missing.
std::vector<uint8_t> ReadColorProfile(bool adobeRGB, const std::string& pluginFolder);
