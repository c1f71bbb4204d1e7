#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Settings.h"

#include <gtest/gtest.h>

TEST(Stage3Settings, NumberMonochromePictures) {
    const struct {
        const char* text;
        bool monochrome;
        uint32_t variant;
    } cases[] = {{"0A9901234", true, 1234}, {"0A9901234", false, 1002},
                 {"SN9    42", true, 42},   {"7", true, 7},
                 {"99abcde", true, 1002},   {"", true, 1002}};
    for (const auto& [text, monochrome, variant] : cases) {
        DevelopJob job;
        job.m_Settings.m_usParamText = text;
        job.m_Settings.m_bBnW = monochrome;
        EXPECT_EQ(Stage3ParamsOf(job).m_uiMonoVariant, variant) << text;
    }
}
