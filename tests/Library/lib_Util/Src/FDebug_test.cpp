/*
 * Checks debug output, assertion reports and the GPU log. Debug text and reports reach a listener
 * that the fixture installs and removes again; the log goes to a file and stays with the first one
 * that could be opened. Each of the printing functions cuts a line that is too long and still ends
 * it with its newline.
 */
#include "Library/lib_Util/Src/FDebug.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/TempFolder.h"

namespace {

// Collects what the listener hears. The listener is a lambda without captures, so the text has to
// be static, and it is cleared for each test.
class DebugPrint : public testing::Test {
protected:
    DebugPrint() {
        heard.clear();
        SetDebugListener([](const char* text) { heard += text; });
    }
    ~DebugPrint() override { SetDebugListener(nullptr); }

    static inline std::string heard;
};

TEST_F(DebugPrint, HandsItsTextToTheListener) {
    EXPECT_EQ(FDebugPrintf("%d%%", 50), 3);
    EXPECT_EQ(heard, "50%");
    // The 3001 characters are cut to 2047, of which the last is still the newline.
    EXPECT_EQ(FDebugPrintf("%3000d\n", 1), 2047);
    EXPECT_EQ(heard.size(), 3u + 2047u);
    EXPECT_EQ(heard.back(), '\n');
}

TEST_F(DebugPrint, AssertionsThrowTheirReportAndAssumptionsReturn) {
    // Bit 1 of the flags makes it an assumption, which reports and returns instead of throwing;
    // bit 2 adds the parameter. So 2 throws and shows 255, and 3 returns and shows 0xFFFFFFFF as
    // -1. File and test are copied as text, percent signs included, and null becomes a question
    // mark.
    struct {
        const char *file, *test;
        unsigned int flags, param;
        const char* report;
    } const cases[] = {
        {nullptr, nullptr, 0, 0, "\nASSERTION FAILED\n\tFile:  ?\n\tLine:  12\n\tTest:  ?\n"},
        {"a%n", "x %% 2", 2, 255,
         "\nASSERTION FAILED\n\tFile:  a%n\n\tLine:  12\n\tTest:  x %% 2\n\tParam: 0x000000FF = 255\n"},
        {"a", "b", 3, 0xFFFFFFFF,
         "\nASSUMPTION FAILED\n\tFile:  a\n\tLine:  12\n\tTest:  b\n\tParam: 0xFFFFFFFF = -1\n"},
    };
    for (const auto& [file, test, flags, param, report] : cases) {
        heard.clear();
        std::string thrown;
        try {
            AssertError(file, 12, test, flags, param);
        } catch (const FException& exception) {
            thrown = exception.Why();
        }
        EXPECT_EQ(heard, report);
        EXPECT_EQ(thrown, flags & 1 ? "" : report);
    }
}

// One test, since the log stays open for the life of the process.
TEST(GPULog, StaysWithTheFirstFileThatOpens) {
    TempFolder folder;
    std::string missing = folder.Path("none/log.txt"), first = folder.Path("first"), second = folder.Path("second");
    // The folder does not exist, so this text is lost, and the next name gets its chance.
    GPULogFile(missing.data(), "lost\n");
    GPULogFile(first.data(), "100%s\n");
    // The name given here is ignored, since the first file is already open: all later lines go
    // there, and the second file must not exist at the end.
    EXPECT_EQ(FGPUDebugLogPrintf(second.data(), "%s %d\n", "two", 2), 6);
    EXPECT_EQ(FGPUDebugLogPrintf(second.data(), "%-3000d\n", 3), 2047);
    GPULogFile(first.data(), "four\n");

    std::stringstream log;
    log << std::ifstream(first).rdbuf();
    std::string time = "[0-9][0-9]/[0-9][0-9]/[0-9][0-9] [0-9][0-9]:[0-9][0-9]:[0-9][0-9] ";
    EXPECT_THAT(log.str(),
                testing::MatchesRegex(time + "100%s\n" + time + "two 2\n" + time + "3 +\n" + time + "four\n"));
    EXPECT_FALSE(std::filesystem::exists(second));
}

}  // namespace
