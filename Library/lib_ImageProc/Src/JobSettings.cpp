/*
 * Turns the raw fields of a request and its parameter record into the settings that later steps,
 * such as GeometryOf, read. SettingsOf only reads the request and dereferences its parameter set
 * and sensor profile unchecked, so both must be in place before the call. Numbers outside the
 * known tables fall back to a default instead of failing.
 */
#include "Library/lib_ImageProc/Src/JobSettings.h"

#include <iterator>

#include "Library/lib_ImageProc/Src/FIPManager.h"

namespace {

// The entry of a 1-based table, or its default when the number names none.
template <size_t n>
const char* Named(const char* const (&names)[n], uint32_t number, const char* otherwise) {
    // The test for 1 keeps 0 from wrapping round in the subtraction. In the white balance table 2
    // gives "Daylight", while 0 and 12 give the default.
    return number >= 1 && number <= n ? names[number - 1] : otherwise;
}

constexpr const char* kWhiteBalanceNames[] = {"Auto",         "Daylight",    "Shade",    "Overcast",
                                              "Incandescent", "Fluorescent", "Flash",    "Custom",
                                              "Monochrome",   "AutoLSP",     "ColorTemp"};
constexpr const char* kColorModeNames[] = {"Sepia",     "Monochrome",  "Standard",  "Vivid",
                                           "Neutral",   "Portrait",    "Landscape", "LCBlue",
                                           "SunsetRed", "ForestGreen", "LCYellow",  "Cinema"};

// Clockwise turn for an orientation number; values not listed, mirrored ones included, count as
// unturned.
uint16_t Degrees(uint16_t orientation) {
    switch (orientation) {
        case 6:
            return 90;
        case 3:
            return 180;
        case 8:
            return 270;
        default:
            return 0;
    }
}

// The low byte of the field chooses; the rest says more about the file's own colour space.
uint32_t OutputColorSpace(uint32_t field) {
    // A field of 0x0103 has the low byte 3 and gives kSpaces[2], which is 4. A low byte of 0 or
    // above 5 gives 2.
    constexpr uint32_t kSpaces[] = {2, 3, 4, 8, 11};
    uint32_t number = field & 0xFF;
    return number >= 1 && number <= std::size(kSpaces) ? kSpaces[number - 1] : 2;
}

}  // namespace

RequestSettings SettingsOf(const FIPManagerRequest& request) {
    RequestSettings settings;
    const tagAdjustmentParameters& record = *request.m_pParameterSet;
    settings.m_uiKind = request.m_uiKind;
    settings.m_uiWindowId = record.usWindowId;
    settings.m_uiCameraType = record.usCameraType;
    settings.m_usParamText = static_cast<const char*>(record.pImageUniqueId);
    // Whatever is not the low size counts as the high one.
    settings.m_eImageSize = record.uiImageSizeMode == IMAGE_SIZE_LOW ? IMAGE_SIZE_LOW : IMAGE_SIZE_HI;
    settings.m_uiRotate = Degrees(record.usOrientation);
    settings.m_uiColorSpace = OutputColorSpace(record.uiColorSpace);

    settings.m_bBnW = request.m_bBnW;
    settings.m_eWB = record.usWhiteBalance;
    // Black and white overrides only the names; m_eWB and m_eColorMode keep the record's numbers.
    settings.m_usWBName = settings.m_bBnW ? "Auto" : Named(kWhiteBalanceNames, settings.m_eWB, "Auto");
    settings.m_eColorMode = record.usColorMode;
    settings.m_usColorModeName =
        settings.m_bBnW ? "Standard" : Named(kColorModeNames, settings.m_eColorMode, "Standard");

    // Gray balance and defringe count as picked whatever their coordinates. Auto adjustment needs
    // both above 0, so a point on the first row or column counts as none.
    settings.m_bPickedPoint =
        request.m_uiType == FIPManagerRequest::GrayBalance || request.m_uiType == FIPManagerRequest::Defringe ||
        (request.m_uiType == FIPManagerRequest::AutoAdjust && request.m_fPickedX > 0 && request.m_fPickedY > 0);
    settings.m_bLoupeReq = IsLoupeMode(settings.m_uiKind);
    settings.m_bReducedImageProc = IsPreviewMode(settings.m_uiKind);
    settings.m_bZoom = settings.m_uiKind == MODE_ZOOM;
    settings.m_bQuickDisplay = settings.m_uiKind == MODE_QUICK_DISPLAY;
    settings.m_bField66Is3 = record.uiImageHeaderWord2 == 3;
    settings.m_uiOutFormat = request.m_uiOutputBitDepth == 16 ? 3 : 2;
    const SensorProfile& profile = *request.m_pProfile;
    // A profile whose field90Maximum is 0 makes the record's cropped readout flag count for
    // nothing.
    settings.m_bCroppedReadout = profile.field90Maximum != 0 && record.usCroppedReadout != 0;
    // GeometryOf then checks the work size against workFrameOther instead of workFrame. The
    // profile's first camera type without cropped readout is the one case that keeps workFrame.
    settings.m_bOtherFrame = settings.m_bCroppedReadout || settings.m_uiCameraType != profile.cameraTypes[0];
    return settings;
}
