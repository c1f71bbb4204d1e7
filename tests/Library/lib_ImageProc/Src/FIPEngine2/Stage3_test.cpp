/*
 * Checks how the number of a monochrome variant is read from the end of a parameter text, with
 * 1002 wherever none can be had.
 */
#include <gtest/gtest.h>

#include "Library/lib_ImageProc/Src/FIPEngine2/StageRecords.h"

// Only the tail counts: "0A9901234" gives 1234, not 9901234. Blanks before the digits do no harm.
TEST(Stage3Record, NumbersMonochromePictures) {
    const struct {
        const char* text;
        bool monochrome;
        uint32_t variant;
    } cases[] = {{"0A9901234", true, 1234}, {"0A9901234", false, 1002},
                 {"SN9    42", true, 42},   {"7", true, 7},
                 {"99abcde", true, 1002},   {"", true, 1002}};
    for (const auto& [text, monochrome, variant] : cases) {
        DevelopJob job;
        job.m_pProfile = &kPellionProfile;
        job.m_Settings.m_usParamText = text;
        job.m_Settings.m_bBnW = monochrome;
        FIPERequestZt7Stage3 request;
        request.m_pJob = &job;
        EXPECT_EQ(Stage3RecordOf(request).m_uiMonoVariant, variant) << text;
    }
}
