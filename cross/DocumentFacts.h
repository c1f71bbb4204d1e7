#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "platform/host/HostInterface.h"

// What the host learns about a picture besides its pixels. Where the host has no room for it, the picture comes
// without.

void DescribePixels(AcquireRecord& record, AcquireRecord::Mode mode, uint32_t width, uint32_t height);
void HandOverProfile(AcquireRecord& record, bool adobeRGB, const std::string& pluginFolder);
void HandOverExif(const AcquireRecord& record, std::span<const uint8_t> exif);
