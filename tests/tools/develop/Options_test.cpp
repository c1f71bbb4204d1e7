/*
 * Runs the option parser of the develop tool on literal argument lists. The first test holds lists
 * it must accept, the second lists it must refuse with an exception that names the cause.
 */
#include "tools/develop/Options.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// Puts a program name in front, as main would receive it. The vector is taken by value, so the
// caller's list stays as it was.
Options Read(std::vector<const char*> arguments) {
    arguments.insert(arguments.begin(), "develop");
    return ReadOptions(static_cast<int>(arguments.size()), arguments.data());
}

TEST(DevelopOptions, AreTakenInAnyOrder) {
    EXPECT_FALSE(Read({}).file);
    for (const Options& options : {Read({"a.vrf", "--base", "saved", "--fill-light", "-1.5"}),
                                   Read({"--fill-light", "-1.5", "--base", "saved", "a.vrf"})}) {
        EXPECT_EQ(options.file, "a.vrf");
        EXPECT_EQ(options.base, E_BASE_SAVED);
        // The value starts with a dash like an option and must still be taken as a number. -1.5 is
        // exact in binary, so plain equality holds.
        EXPECT_EQ(options.fillLight, -1.5f);
    }
    EXPECT_EQ(Read({"--import"}).task, Options::Task::Import);
    EXPECT_EQ(Read({"a.vrf", "--help"}).task, Options::Task::Help);
}

// Whatever is not understood must not become a picture that nobody asked for.
TEST(DevelopOptions, AreRefusedWithTheirReason) {
    const struct {
        std::vector<const char*> arguments;
        const char* reason;
    } cases[] = {
        {{""}, "empty"},
        {{"a.vrf", "b.vrf"}, "one file"},
        {{"--import", "a.vrf"}, "--import"},
        {{"--bass", "saved"}, "--bass"},
        {{"a.vrf", "--base"}, "--base takes"},
        {{"--fill-light", "2.1"}, "--fill-light takes"},
        {{"--fill-light", "nan"}, "--fill-light takes"},
    };
    for (const auto& c : cases) {
        try {
            Read(c.arguments);
            // Reached when nothing was thrown; the reason tells which case it was.
            ADD_FAILURE() << c.reason;
        } catch (const std::invalid_argument& error) {
            EXPECT_NE(std::string(error.what()).find(c.reason), std::string::npos) << error.what();
        }
    }
}

}  // namespace
