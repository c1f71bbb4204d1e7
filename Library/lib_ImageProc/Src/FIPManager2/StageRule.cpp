/*
 * Lists the stages of a develop and gives each picture its labels, surface, type and size. The
 * stages come in the order of processing, and DescribePictures adds up their settings on the way,
 * so a changed setting alters the labels of its own stage and later ones but not of those before.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/StageRule.h"

#include <iterator>
#include <utility>

#include "Library/lib_ImageProc/Src/FIPManager.h"

FString RectText(const char* name, const FRect& r) {
    return FString(",%s(%d,%d,%d,%d)", name, r.GetLeft(), r.GetTop(), r.GetRight(), r.GetBottom());
}

// Keep this order: the labels and the search for needed inputs both rely on it.
std::vector<StageRule> GetStages(const DevelopJob& job) {
    return {PreprocessRule(job), InputsRule(job), Stage1Rule(job), Stage2Rule(job),
            Stage2BRule(job),    Stage3Rule(job), Stage4Rule(job)};
}

void DescribePictures(const FIPManagerRequest& request, const DevelopJob& job, Intermediates& images) {
    FUnicodeStr window;
    window.Format("WindowId:%d", job.m_Settings.m_uiWindowId);
    FString settings;  // grows from stage to stage: a label says all that came before it
    auto describe = [&](const std::vector<PictureRule>& pictures) {
        for (const PictureRule& picture : pictures) {
            Intermediate& image = images[picture.image];
            image.m_usFileLabel = window;
            image.m_usFileLabel += picture.name;
            image.m_usLabel = image.m_usFileLabel;
            // Settings of the picture's own replace the sum. Otherwise, with stages adding A and
            // then B, the second one's pictures carry AB.
            image.m_usLabel += picture.settings.value_or(settings);
            image.m_uiSurface = picture.surface;
            image.m_eType = picture.type;
            image.m_szImage = picture.size;
        }
    };
    describe(GetComposedPictures(job));
    for (const StageRule& stage : GetStages(job)) {
        settings += stage.settings;
        describe(stage.makes);
    }
    // Described after the loop, so without settings of their own these carry those of all stages.
    describe(GetQuickDisplayPictures(job));
    describe(GetTables(job));

    const bool composes = request.m_uiType == FIPManagerRequest::Compose;
    if (job.m_Settings.m_bComposed && !composes && job.m_Geometry.m_uiISOReduction < 2) {
        // It is the preprocessed picture. High ISO makes a smaller one of it.
        for (size_t i = 0; i < std::size(kComposed); ++i) {
            // The labels are moved, not copied, so that the picture is known under one name. The
            // pairs go by index, so both lists must keep the same order.
            images[kPreprocessed[i]].m_usLabel = std::exchange(images[kComposed[i]].m_usLabel, {});
            images[kPreprocessed[i]].m_usFileLabel = std::exchange(images[kComposed[i]].m_usFileLabel, {});
        }
    }
}
