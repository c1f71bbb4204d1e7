/*
 * Applies the white balance and fades bright pixels to grey, eight at a time. The constructor
 * settles the thresholds once for a job; then FindRebuilt looks up which pixels of a row the map
 * marks, and HighlightNeutralize takes those lanes along with the colours. Both methods are const
 * and change no member, so threads can share one object. The sensor gain serves the comparison
 * with the thresholds and is divided out of the result again.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/HighlightNeutralization.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/UsableGain.h"

HighlightLevels::HighlightLevels(const DevelopJob& job)
    : m_cfGains(UsableGain(FColorFloat32(job.m_Capture.m_cfWBGains))), m_fSensorGain(SensorGainOf(job)) {
    const bool composed = job.m_Settings.m_bComposed;
    const bool early = job.m_Values.m_bHPByPass || job.m_pProfile->neutralizesEarly;
    m_bByShare = HasDigitalGain(job);

    struct Levels {
        float low, lowByBlend, high, highByBlend;
    };
    // The first case that holds wins. With digital gain the levels are shares of a clip level,
    // otherwise brightnesses. In the early case a blend of 0.5 gives 8000 + 1200 = 9200 as the
    // start and 12500 - 9200 = 3300 as the range.
    const Levels levels = m_bByShare ? Levels{0.58f, 0.4f, 0.8f, 0.2f}
                          : composed ? Levels{5000, 0, 7000, 0}
                          : early    ? Levels{8000, 2400, 11000, 3000}
                                     : Levels{32000, 32000, 44000, 36000};
    const auto blend = static_cast<float>(job.m_Values.m_dHighB);
    m_fLow = levels.low + levels.lowByBlend * blend;
    m_fRange = levels.high + levels.highByBlend * blend - m_fLow;
    // Makes a rebuilt pixel at least 1 - blend grey: a blend of 0.5 gives a start of 0.78, a range
    // of 0.12 and this level at 0.84, halfway.
    m_fRebuiltLevel = m_fLow + (1 - blend) * m_fRange;
    if (!m_bByShare) return;
    // HighlightNeutralize divides balanced colours by these levels, so the white balance has to be
    // in them to cancel out.
    m_cfClipLevels = {22000 / m_fSensorGain * m_cfGains.r, 24000 / m_fSensorGain * m_cfGains.g,
                      14000 / m_fSensorGain * m_cfGains.b};
}

RebuiltMapPlace::RebuiltMapPlace(const Zt7Stage2ProcParams& params, FSize image) {
    if (!params.m_pGhostMap) return;
    const FPixmapTemplate<FPixelClass8Mono>& map = *params.m_pGhostMap;
    const FRect place =
        params.m_rcInGhostMap.IsEmpty() ? FRect(0, 0, map.GetCols(), map.GetRows()) : params.m_rcInGhostMap;
    m_fLeft = static_cast<float>(place.GetLeft());
    m_fTop = static_cast<float>(place.GetTop());
    // Map columns for one pixel: 1000 of them under an image 4000 wide give 0.25.
    m_fCols = static_cast<float>(place.GetCols()) / static_cast<float>(image.GetCols());
    m_fRows = static_cast<float>(place.GetRows()) / static_cast<float>(image.GetRows());
}

HighlightNeutralization::HighlightNeutralization(const DevelopJob& job, const Zt7Stage2ProcParams& params, FSize image)
    : HighlightLevels(job), m_pRebuiltMap(params.m_pGhostMap), m_szImage(image), m_InMap(params, image) {}

bool HighlightNeutralization::FindRebuilt(int row, std::vector<int32_t>& rebuilt) const {
    if (!m_bByShare || !m_pRebuiltMap) return false;
    const int cols = m_pRebuiltMap->GetCols();
    auto line = [&](float y) {
        // ceil can land one past the last row, and the place itself may reach beyond the map.
        return m_pRebuiltMap->GetRowPtr(std::clamp(static_cast<int>(y), 0, m_pRebuiltMap->GetRows() - 1));
    };
    const float y = m_InMap.m_fTop + static_cast<float>(row) * m_InMap.m_fRows;
    const FPixelClass8Mono *upper = line(std::floor(y)), *lower = line(std::ceil(y));
    auto isMarked = [](FPixelClass8Mono cell) { return cell != 0; };
    if (std::none_of(upper, upper + cols, isMarked) && std::none_of(lower, lower + cols, isMarked)) return false;

    // The caller loads eight lanes from a pixel on, so the last pixel needs entries behind it.
    // assign also clears what an earlier row left.
    rebuilt.assign(m_szImage.GetCols() + 8, 0);
    for (int i = 0; i < m_szImage.GetCols(); ++i) {
        const float x = m_InMap.m_fLeft + static_cast<float>(i) * m_InMap.m_fCols;
        const int left = std::clamp(static_cast<int>(std::floor(x)), 0, cols - 1);
        const int right = std::clamp(static_cast<int>(std::ceil(x)), 0, cols - 1);
        // -1 sets all bits of the lane, which makes it a mask. One marked cell of the four around
        // the position is enough.
        if (upper[left] || upper[right] || lower[left] || lower[right]) rebuilt[i] = -1;
    }
    return true;
}

Color8 HighlightNeutralization::HighlightNeutralize(const Color8& color, Int8 rebuilt) const {
    const float k = m_fSensorGain;
    const Color8 balanced = color * AllColor8(m_cfGains), c = balanced * AllFloat8(k);
    const Float8 grey = c.b * 0.33333334f + (c.g * 0.33333334f + c.r * 0.33333334f);
    Float8 brightness = grey;
    if (m_bByShare) {
        const Color8 share = balanced / AllColor8(m_cfClipLevels);
        // The median of three: shares 0.9, 0.5 and 0.7 give max(0.5, min(0.9, 0.7)) = 0.7, so a
        // single clipped channel does not decide.
        brightness = Max8(Min8(share.r, share.g), Min8(Max8(share.r, share.g), share.b));
        brightness = rebuilt ? Max8(brightness, AllFloat8(m_fRebuiltLevel)) : brightness;
    }
    const Float8 part = Min8(Max8((brightness - m_fLow) / m_fRange, Float8{}), AllFloat8(1));
    const Float8 rest = 1 - part;
    return ForChannels([&](Float8 v) { return (grey * part + v * rest) / k; }, c);
}
