#pragma once

#include <optional>

#include "Library/lib_PixelProc2/Src/Parameters/ColorShadingGains.h"
#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"

// The older sensor has a colour cast that depends on the place in the picture and on the light. Preprocessing evens it
// out for the white balance of the capture; this takes pictures on to the one that is developed.
class ColorShadingChange {
public:
    explicit ColorShadingChange(const DevelopJob& job);

    // False when both are the same: pictures stay as they are.
    explicit operator bool() const { return m_Gains.has_value(); }
    // In place; a window or a loupe knows its place in the frame.
    void Apply(FPixmapTemplate<FPixelClassFlt32RGB>& colors) const;
    void Apply(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane) const;

private:
    const RequestSettings& m_Settings;
    const WorkGeometry& m_Geometry;
    std::optional<ColorShadingGains> m_Gains;
};
