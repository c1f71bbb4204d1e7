#include "Library/lib_FileIO/Src/UnfinishedFile.h"

#include <gmock/gmock.h>

#include <fstream>
#include <future>
#include <optional>
#include <thread>

#include "tests/kit/TempFolder.h"

namespace {

namespace fs = std::filesystem;

std::vector<std::string> Names(const TempFolder& folder) {
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder.Path())) names.push_back(entry.path().filename());
    return names;
}

TEST(UnfinishedFile, LeavesAloneWhatIsAnothers) {
    const TempFolder folder;
    const std::vector<std::string> others = {"vrf-2024-12-holiday.zip.part", "vrf-1-2b.unfinished",
                                             "vrf-1-.unfinished"};
    for (const std::string& name : others) std::ofstream(folder.Path(name)) << name;
    std::ofstream(folder.Path("a.tif")) << "a.tif";
    std::ofstream(folder.Path("vrf-4000000-0.unfinished")) << "half a picture";
    std::optional<UnfinishedFile> first(folder.Path()), second(folder.Path());
    ASSERT_FALSE(first->Path().empty());
    EXPECT_NE(first->Path(), second->Path());
    EXPECT_FALSE(fs::exists(folder.Path("vrf-4000000-0.unfinished")));  // of a process that has ended

    EXPECT_EQ(first->MoveTo(folder.Path("a.tif")), std::errc::file_exists);
    EXPECT_EQ(first->MoveTo(folder.Path("b.tif")), std::error_code());
    EXPECT_EQ(second->MoveTo(folder.Path("b.tif")), std::errc::file_exists);
    EXPECT_EQ(fs::file_size(folder.Path("a.tif")), 5u);
    first.reset();
    second.reset();
    EXPECT_THAT(Names(folder), testing::IsSupersetOf(others));
    EXPECT_EQ(Names(folder).size(), others.size() + 2);

    UnfinishedFile newer(folder.Path());
    EXPECT_EQ(newer.Replace(folder.Path("a.tif")), std::error_code());
    EXPECT_EQ(fs::file_size(folder.Path("a.tif")), 0u);
    EXPECT_TRUE(UnfinishedFile(folder.Path("missing")).Path().empty());
}

// Each that is made sweeps the folder while others are just being made.
TEST(UnfinishedFile, BelongsToOneOfManyThatWriteAtOnce) {
    const TempFolder folder;
    std::vector<std::future<int>> writers;
    for (int writer = 0; writer < 16; ++writer) {
        writers.push_back(std::async(std::launch::async, [&folder, writer] {
            int lost = 0;
            for (int i = 0; i < 200; ++i) {
                const UnfinishedFile file(folder.Path());
                std::ofstream(file.Path()) << writer;
                std::this_thread::yield();
                int found = -1;
                std::ifstream(file.Path()) >> found;
                lost += found != writer;
            }
            return lost;
        }));
    }
    for (std::future<int>& lost : writers) EXPECT_EQ(lost.get(), 0);
}

}  // namespace
