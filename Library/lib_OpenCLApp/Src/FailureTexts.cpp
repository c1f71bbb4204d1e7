/*
 * Turns a failed device step into the lines that the GPU log shows for it. A table, searched from
 * the top, pairs kernel names and calls with wordings; where an entry leaves a text open, or none
 * fits, the usual wording is used. The match with the kernel's name is kept from the search,
 * because the text is formatted from it. After that the level, the call or buffer and the status
 * take the places of their marks, and what is not empty goes to the log.
 */
#include "Library/lib_OpenCLApp/Src/FailureTexts.h"

#include <algorithm>
#include <cstring>
#include <regex>
#include <string>

#include "Library/lib_OpenCLApp/Src/GPULog.h"

namespace {

// These are bits, so that one entry can cover several calls. kAnyCall is 2 + 4 + 8 + 16 = 30 and
// leaves out kBuffer, so a buffer that could not be made does not fit an entry with kAnyCall.
constexpr int kBuffer = GPUStep::CreateBuffer, kKernel = GPUStep::CreateKernel, kArguments = GPUStep::SetArguments,
              kRun = GPUStep::Enqueue | GPUStep::Finish, kAnyCall = kKernel | kArguments | kRun;

// `kernels` is a regular expression. In a text $& stands for the kernel's name, $1 for the part of it in parentheses, #
// for the level, @ for the call or the buffer, and %d for the status.
struct Wording {
    // Has to match the whole name, not a part of it: "CreateEdgeMap" would not fit a kernel named
    // CreateEdgeMap2. An entry for a family of kernels therefore ends in .* or lists its names
    // with |.
    const char* kernels;
    int calls;
    const char* what;    // null for the usual text
    const char* status;  // the same; none when empty
    const char* program = nullptr;
};

// The compiler joins these literals with the one that follows them in an entry, so LAB ": $&: @
// \n" is a single text. Marks in the joined text work as in the others.
#define LAB "ERROR : Zt7 Stage3 with GPU: Zt7LCE_GPU_Lab"
#define DWT "ERROR : Zt7LCE_GPU_Lab_DWT_"

// The first that fits counts.
constexpr Wording kWordings[] = {
    {"CreateEdgeMap", kKernel | kArguments, nullptr, "ERROR[#] : $&: status=%d\n"},
    {"CreateEdgeMap", kRun, nullptr, "ERROR : [#]$&: status=%d\n"},
    {"BlendOutput", kBuffer, "ERROR : [#] Blend: CreateBuffer for @\n", "ERROR : [#] Blend: status=%d\n"},
    {"NagativeClip", kBuffer, "ERROR : Nagative clip: CreateBuffer for @\n", "ERROR : Nagative clip: status=%d\n"},
    {"NagativeClip", kKernel | kArguments, "ERROR :  Nagative clip: @ \n", "ERROR :  Nagative clip: status=%d\n"},
    {"NagativeClip", kRun, "ERROR : Nagative clip: @ \n", "ERROR : Nagative clip: status=%d\n"},
    {"BilateralFilterMonoWFA", kKernel, "ERROR : $&: Create Kernel \n", nullptr},
    {"BilateralFilterMonoWFA", kArguments | kRun, "ERROR : $&: @\n", nullptr},

    {"ApplyISOGain", kBuffer, "ERROR : CCMRawBlending: CreateBuffer for @\n", "ERROR : CCMRawBlending: status=%d\n"},
    {"CAcorrection", kAnyCall, "ERROR :  $&: @ \n", nullptr},

    {"BilateralFilterLuma(WFA)?", kKernel, "ERROR : $&: Create Kernel \n", nullptr},
    {"BlueOutlierRemoval", kArguments, "ERROR : $&: Set Argument Kernel \n", nullptr, "PNK2B_D"},
    {"BilateralUpsamplingWFA|ApplyResidual", kArguments, "ERROR : $&: Set Argument kernel \n", nullptr, "PNK2B_D"},
    {"CreateSharpL", kArguments, "ERROR : $&: Set Kernel Arg \n", nullptr, "PNK2B_D"},

    {"Zt7ColorMixing|Zt7FillMonoIn|Zt7LCEThrd", kKernel, "Fail in creating kernel object $&\n", ""},
    {"Zt7ColorMixing", kAnyCall, "ERROR : Zt7Colormixing: @ \n", "ERROR : Zt7Colormixing: status=%d\n"},
    {"Zt7FillMonoIn", kBuffer, "ERROR : Zt7LCE: CreateBuffer for @\n", "ERROR : Zt7LCE: status=%d\n"},
    {"kSharpenZt7.*", kBuffer, "ERROR : SharpenZt7: CreateBuffer for @\n", "ERROR : SharpenZt7: status=%d\n"},
    {"kSharpenZt7.*", kKernel, "ERROR : Create Kernel : $&: status=%d\n", ""},
    {"kSharpenZt7.*", kAnyCall, "ERROR : SharpenZt7: @ \n", "ERROR : SharpenZt7: status=%d\n"},

    {"CopyL_fromLab", kBuffer, LAB ": CreateBuffer for @: status=%d\n", ""},
    {"padding_Image", kBuffer, LAB "_DWT_Main: creating buffer @\n", ""},
    {"rgb2lab_Image|padding_Image|CopyResult_Image", kKernel, LAB " Main: Fail in creating kernel object $&\n", ""},
    {"lab2rgb_Image", kKernel, LAB " Main: creating kernel object $&\n", ""},
    {"CopyL_fromLab", kKernel, LAB ": creating kernel object clKernel_$&\n", ""},
    {"PasteL_toLab", kKernel, LAB ": creating kernel object clKernel_PasteL_fromLab: status=%d\n", ""},
    {".*Lab|.*lab.*|(padding|CopyResult)_Image", kArguments, LAB ": Set Kernel Argument: $&\n", ""},
    {"CopyL_fromLab", kRun, LAB ": $&: @ status=%d\n", ""},
    {"padding(_Image)", kRun, LAB ": Padding$1: @ \n", ""},
    {".*Lab|.*lab.*|CopyResult_Image", kRun, LAB ": $&: @ \n", ""},

    {"splitImage_Quad", kBuffer, LAB "_DWT_FWD: creating buffer @\n", ""},
    {"getImageDWT_Quad", kBuffer, LAB "_DWT_BWD: creating buffer @\n", ""},
    {"ApplyGain_DWT", kBuffer, LAB "_DWT_ApplyGain: creating buffer @: status = %d\n", ""},
    {"USM_2D", kBuffer, DWT "USM: creating buffer @: status=%d\n", ""},
    {"splitImage_Quad|dwt_fwd.*|mergeImage_Quad", kKernel, DWT "FWD: creating kernel object $&: status=%d\n", ""},
    {"getImageDWT_Quad|dwt_bwd.*|mergeImageDWT.*", kKernel, DWT "BWD: creating kernel object $&: status=%d\n", ""},
    {"ApplyGain_DWT", kKernel, DWT "ApplyGain: creating kernel object $&: status=%d\n", ""},
    {"USM_2D", kKernel, DWT "USM: creating kernel object $&: status=%d\n", ""},
    {"splitImage_Quad|dwt_fwd.*|mergeImage_Quad", kArguments, DWT "FWD: Set Kernel Argument: $&: status=%d\n", ""},
    {"getImageDWT_Quad|dwt_bwd.*|mergeImageDWT.*", kArguments, DWT "BWD: Set Kernel Argument: $&: status=%d\n", ""},
    {"ApplyGain_DWT", kArguments, DWT "ApplyGain: Set kernel arguments: status=%d\n", ""},
    {"USM_2D", kArguments, DWT "USM: Set Kernel Argument: $&: status=%d\n", ""},
    {"dwt_fwd_lift_not_sep_part(.)", kRun, DWT "FWD: Enqueue Kernel: DWT_FWD_Part$1: status=%d\n", ""},
    {"dwt_bwd_lift_not_sep_part(.)", kRun, DWT "BWD: Enqueue Kernel: DWT_BWD_Part$1: status=%d\n", ""},
    {"splitImage_Quad|mergeImage_Quad", kRun, DWT "FWD: Enqueue Kernel: $&: status=%d\n", ""},
    {"getImageDWT_Quad|mergeImageDWT.*", kRun, DWT "BWD: Enqueue Kernel: $&: status=%d\n", ""},
    {"ApplyGain_DWT", kRun, DWT "ApplyGain: Enqueue Kernel: status=%d\n", ""},
    {"USM_2D", kRun, DWT "USM: Enqueue Kernel: $&: status=%d\n", ""},
};

#undef DWT
#undef LAB

// What stands for @ when the step is not about a buffer. The empty text at the end is for a value
// that is not a single call, such as two bits joined.
const char* NameOf(GPUStep::Call call) {
    switch (call) {
        case GPUStep::CreateBuffer:
            return "CreateBuffer";
        case GPUStep::CreateKernel:
            return "CreateKernel";
        case GPUStep::SetArguments:
            return "Set Kernel Argument";
        case GPUStep::Enqueue:
            return "clEnqueueNDRangeKernel";
        case GPUStep::Finish:
            return "clFinish";
    }
    return "";
}

// Replaces the first mark alone and leaves a text without the mark unchanged, so a wording may
// hold each mark once at most.
void Replace(std::string& text, const char* mark, const std::string& value) {
    if (const size_t place = text.find(mark); place != text.npos) text.replace(place, std::strlen(mark), value);
}

}  // namespace

// Writes one line or two, depending on the entry. It returns normally, so the caller has to pass
// the failure on itself, as GPUStage::Check does by throwing.
void LogFailure(const GPUStep& step, int status) {
    const bool noBuffer = step.call == GPUStep::CreateBuffer;
    const std::string start = step.level ? "ERROR : [#] $&: " : "ERROR : $&: ";
    // The usual texts. Without a level, a kernel K whose start fails with -5 gives "ERROR : K:
    // clEnqueueNDRangeKernel " and then "ERROR : K: status=-5". With level 2 the second line
    // becomes "ERROR : [2] K: status=-5", while the first shows a level for buffers alone.
    std::string what = noBuffer ? start + "CreateBuffer for @\n" : "ERROR : $&: @ \n", result = start + "status=%d\n";
    // Points into step.kernel instead of copying it, so the name has to stay alive until the texts
    // are formatted.
    std::cmatch kernel;
    const auto fits = [&](const Wording& w) {
        // The call and the program are compared first, so a regular expression is built just for
        // entries that can still fit. An entry without a program fits them all.
        return w.calls & step.call && (!w.program || !std::strcmp(w.program, step.program)) &&
               std::regex_match(step.kernel, kernel, std::regex(w.kernels));
    };
    // The search stops at the first fit, so `kernel` still holds that entry's match: padding_Image
    // in a run gives $1 = _Image and the text "Padding_Image". Order matters in the table: when
    // the kernel Zt7ColorMixing cannot be created, the entry for kKernel must come before the one
    // for kAnyCall, which would fit too.
    if (const auto* own = std::ranges::find_if(kWordings, fits); own != std::end(kWordings)) {
        if (own->what) what = own->what;
        if (own->status) result = own->status;
    } else {
        // After a search without a fit the match is empty. Matching the whole name again gives $&
        // its value for the usual texts.
        std::regex_match(step.kernel, kernel, std::regex(".*"));
    }
    for (const std::string& line : {what, result}) {
        // The $ marks go first, as long as the text is the bare wording. A $ in a buffer's name,
        // put in afterwards, is then not read as a mark.
        std::string text = kernel.format(line);
        // A wording with [#] shows 0 when the step has no level.
        Replace(text, "#", std::to_string(step.level.value_or(0)));
        Replace(text, "@", noBuffer ? step.buffer : NameOf(step.call));
        Replace(text, "%d", std::to_string(status));
        // An entry with an empty status text ends up here with nothing to write, which makes its
        // message a single line. The text goes through %s so that a percent sign left in it is not
        // taken for a format.
        if (!text.empty()) GPULog("%s", text.c_str());
    }
}
