#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "Library/lib_ImageProc/Src/FIPManager2/Intermediates.h"
#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_Strings/Src/FString.h"

class FIPManagerRequest;

// The states, as the machine numbers them: a stage's wait state follows its start state.
enum EState : uint32_t {
    STATE_IDLE = 0,
    STATE_SETUP = 1,
    STATE_COMPOSE_SETUP = 9,
    STATE_COMPOSE = 11,
    STATE_PREPROCESS = 13,
    STATE_STAGE1 = 15,
    STATE_STAGE2 = 17,
    STATE_STAGE2B = 19,
    STATE_STAGE3 = 21,
    STATE_TONE_LUT = 23,
    STATE_RETINEX_LUT = 25,
    STATE_GAMMA_LUT = 26,
    STATE_STAGE4 = 27,
    STATE_PACKAGE = 29,
    STATE_PACKAGE_QUICK_DISPLAY = 30,
    STATE_AUTO_ADJUST = 31,
    STATE_GRAY_BALANCE = 32,
    STATE_DEFRINGE = 33,
    STATE_QUICK_DISPLAY_SETUP = 38,
    STATE_QUICK_DISPLAY = 39,
    STATE_AUTO_PARAMETERS = 41,
    STATE_GPU_COMBINE = 43,
};

// The work surfaces, with their megabytes.
enum ESurface : uint32_t {
    kSurface0,  // 420; also lends work memory to the stages up to 2B
    kSurface1,  // 250 or more; the same to stage 4
    kSurface2,  // 180; the same to stage 3
    kSurface3,  // 74
    kSurface4,  // 31
    kSurface5,  // 31; for quick displays only: they drop what others have there
};

// By which label a picture or a table is found, and where it lies when a stage works with it.
struct PictureRule {
    EImage image;
    FString name;  // its label begins with it
    ESurface surface;
    FPixmap::Type type = FPixmap::None;  // of a table
    FSize size = {};
    std::optional<FString> settings = {};  // instead of those of all stages so far
};

// What a stage says of itself, at the top of its file, for the request at hand.
struct StageRule {
    EState state;
    std::vector<EImage> reads = {};  // in the order in which they are laid on their surfaces
    std::vector<PictureRule> makes;
    // What its pictures depend on besides its inputs, as a text. It goes into their labels and into those of all later
    // stages: a request with the same settings so far finds the picture again.
    FString settings;
};

StageRule PreprocessRule(const DevelopJob& job);
StageRule InputsRule(const DevelopJob& job);
StageRule Stage1Rule(const DevelopJob& job);
StageRule Stage2Rule(const DevelopJob& job);
StageRule Stage2BRule(const DevelopJob& job);
StageRule Stage3Rule(const DevelopJob& job);
StageRule Stage4Rule(const DevelopJob& job);
std::vector<StageRule> GetStages(const DevelopJob& job);  // in this order
// What does not lie on the way of a develop.
std::vector<PictureRule> GetComposedPictures(const DevelopJob& job);
std::vector<PictureRule> GetQuickDisplayPictures(const DevelopJob& job);
std::vector<PictureRule> GetTables(const DevelopJob& job);

// Gives every picture its label and its place in this request.
void DescribePictures(const FIPManagerRequest& request, const DevelopJob& job, Intermediates& images);

// Settings that several of them tell.
bool RemovesGhosts(const DevelopJob& job);
FString WhiteBalanceText(const DevelopJob& job);
FString ToneText(const DevelopJob& job);
FString ToneCurveText(const DevelopJob& job);
FString OutputText(const DevelopJob& job);
FString RectText(const char* name, const FRect& r);
