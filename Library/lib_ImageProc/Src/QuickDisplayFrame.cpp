#include "Library/lib_ImageProc/Src/QuickDisplayFrame.h"

#include <algorithm>

#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_PixelProc2/Src/Parameters/RequestSettings.h"
#include "Library/lib_PixelProc2/Src/Parameters/WorkGeometry.h"

namespace {

constexpr char kOutOfBounds[] = "IPManager2::priStageQucikDisProcessZt7: Cropping rectangle out of bounds.";

// The crops that cameras offer, on the work grid. A sensor of 3096 columns can also crop to a picture of 2712.
struct CropShape {
    int leastPercent, mostPercent;  // columns by rows
    FSize size, lowSize;
    FSize largeSize, largeLowSize;
};
constexpr CropShape kCropShapes[] = {
    {232, 233, {2712, 1164}, {2704, 1160}, {3096, 1324}, {3088, 1320}},
    {177, 177, {2712, 1524}, {2704, 1520}, {3096, 1740}, {3088, 1736}},
    {149, 150, {2712, 1808}, {2704, 1808}, {3096, 2064}, {3088, 2056}},
    {132, 133, {2408, 1808}, {2400, 1808}, {2752, 2064}, {2736, 2056}},
    {123, 124, {2240, 1808}, {2224, 1808}, {2576, 2064}, {2560, 2056}},
    {100, 100, {1808, 1808}, {1808, 1808}, {2064, 2064}, {2048, 2048}},
};

// Moves a part of `rest` by as much as the crop's middle lies beside the picture's, both `whole` and the crop counted
// in pixels of the sensor, and leaves it inside.
int PlaceOf(int first, int end, int whole, int size, int rest) {
    if (rest <= 0) return rest / 2;
    const int64_t beside = int64_t{first} + end - whole;
    return std::clamp(rest / 2 + static_cast<int>(beside * size / (2 * int64_t{whole})), 0, rest);
}

FRect FindCrop(const FRect& crop, const FRect& active, const FRect& picture, const RequestSettings& settings,
               bool cropsToSmaller) {
    const int percent = crop.IsEmpty() ? 0 : 100 * crop.GetCols() / crop.GetRows();
    const CropShape* shape = std::ranges::find_if(
        kCropShapes, [&](const CropShape& s) { return s.leastPercent <= percent && percent <= s.mostPercent; });
    if (shape == std::end(kCropShapes)) return {};
    const bool large = picture.GetCols() >= kCropShapes[0].largeLowSize.GetCols() && !cropsToSmaller;
    const FSize full = large ? shape->largeSize : shape->size, low = large ? shape->largeLowSize : shape->lowSize;
    const FSize size = settings.IsLow() ? low : full;
    const int left = picture.GetLeft() + PlaceOf(crop.GetLeft(), crop.GetRight(), active.GetCols(), picture.GetCols(),
                                                 picture.GetCols() - size.GetCols());
    const int top = picture.GetTop() + PlaceOf(crop.GetTop(), crop.GetBottom(), active.GetRows(), picture.GetRows(),
                                               picture.GetRows() - size.GetRows());
    return {left, top, left + size.GetCols(), top + size.GetRows()};
}

// How wide all of a crop is shown. The caller may have rounded its rows down.
int ColumnsIn(const FSize& room, const FSize& crop) {
    return std::min(room.GetCols(), (room.GetRows() + 1) * crop.GetCols() / crop.GetRows());
}

// A factor that multiplies whole numbers without an error.
struct Scale {
    int64_t wanted, available;

    int operator()(int edge) const { return static_cast<int>(edge * wanted / available); }
    FRect operator()(const FRect& r) const {
        return {(*this)(r.GetLeft()), (*this)(r.GetTop()), (*this)(r.GetRight()), (*this)(r.GetBottom())};
    }
    int ToEven(int size) const { return static_cast<int>((size * wanted + 2 * available - 1) / (2 * available)) * 2; }
};

}  // namespace

void SetQuickDisplayFrame(const FIPManagerRequest& request, const RequestSettings& settings, WorkGeometry& geometry) {
    constexpr int kWidth = 1024;  // of the picture in the frame that develops leave behind
    const SensorProfile& profile = *request.m_pProfile;
    const FRect picture = geometry.OnWorkGrid(geometry.m_rcActive);
    const FRect crop = FindCrop(request.m_rcCrop, geometry.m_rcActive, picture, settings, geometry.m_bDCCropping);
    const bool turned = settings.m_uiRotate % 180 != 0;
    const FSize room = turned ? Swapped(request.m_szOutput) : request.m_szOutput;

    FSize frame = profile.QuickDisplay(settings.m_bOtherFrame).size;
    Scale scale = {kWidth, picture.GetCols()};
    const int columns = crop.IsEmpty() ? kWidth : ColumnsIn(room, SizeOf(crop));
    if (columns < kWidth) {
        scale = {columns, crop.GetCols()};
        frame = FSize(scale.ToEven(geometry.m_szWork.GetCols()), scale.ToEven(geometry.m_szWork.GetRows()));
    }
    const FRect whole = Whole(frame), all = scale(picture);
    FRect shown = scale(crop);
    shown.SetCols(std::min(shown.GetCols(), room.GetCols()));  // rounding may have given one too many
    shown.SetRows(std::min(shown.GetRows(), room.GetRows()));
    auto isInFrame = [&](const FRect& r) { return !r.IsEmpty() && Common(r, whole) == r; };
    if (!isInFrame(shown) || !isInFrame(all)) throw StageFailure{ERROR_GEOMETRY, kOutOfBounds};

    geometry.m_szReduced = geometry.m_szSharpL = frame;
    geometry.m_rcReducedKeep = whole;
    geometry.m_rcReducedActive = all;
    geometry.m_rcTrim = shown;
    geometry.ClearParts();
    geometry.m_uiStripCount = 1;
    geometry.m_szOutput = turned ? Swapped(SizeOf(shown)) : SizeOf(shown);
    geometry.m_szDelivered = geometry.m_szOutput;
    geometry.m_rcImage = geometry.m_rcCut = Whole(geometry.m_szOutput);
}
