#include <gtest/gtest.h>

#include <string>

#include "Library/lib_FileIO/Src/FFileInput.h"
#include "Library/lib_FileIO/Src/FFileOutput.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/TempFolder.h"

namespace {

class FileStreams : public testing::Test {
protected:
    FFileInput Open(const std::string& content) {
        FFileOutput(path.c_str(), FFileOutput::Binary).Write(content.data(), content.size());
        return FFileInput(path.c_str(), FFileInput::Binary);
    }
    // What the action throws, as "class: reason".
    template <class Action>
    static std::string Thrown(Action action) {
        try {
            action();
        } catch (const FExceptionFileIO& exception) {
            return exception.What() + std::string(": ") + exception.Why();
        }
        return "nothing";
    }

    TempFolder folder;
    std::string path = folder.Path("100%s%%.txt");
    char buffer[32] = {};
};

TEST_F(FileStreams, ReadsWhatIsThereAndTellsTheEnd) {
    FFileInput file = Open("0123456789");
    EXPECT_EQ(file.Size(), 10u);
    file.Read(buffer, 10);
    EXPECT_STREQ(buffer, "0123456789");
    EXPECT_EQ(Thrown([&] { file.Read(buffer, 1); }), "End-of-file: FFileInput: end of file while reading.");
    EXPECT_TRUE(file.AtEOF());

    EXPECT_EQ(Thrown([&] { Open("0123456789").Read(buffer, 20); }),
              "File read failed: Didn't read as many bytes as requested.");
    EXPECT_EQ(Open("0123456789").ReadUpTo(buffer, 20), 10u);
}

TEST_F(FileStreams, ReadsLinesAndSkipsEmptyOnes) {
    std::string longLine(3000, 'x');
    FFileInput file = Open("\na\r\n\r\n\nb\n" + longLine);
    for (const std::string& line : {std::string(), std::string("a\r"), std::string("b"), longLine}) {
        EXPECT_FALSE(file.AtEOF());
        EXPECT_STREQ(file.ReadLine(), line.c_str());
    }
    EXPECT_TRUE(file.AtEOF());
    EXPECT_THROW(file.ReadLine(), FExceptionEOF);
}

TEST_F(FileStreams, RefusesWhatItCannotRead) {
    auto missing = [&] { FFileInput(path.c_str(), FFileInput::Text); };
    EXPECT_EQ(Thrown(missing), "File or path not found: FFileInput: Cannot open file " + path);
    auto isFolder = [&] { FFileInput(folder.Path().c_str(), FFileInput::Binary); };
    EXPECT_EQ(Thrown(isFolder), "File open failed: FFileInput");

    EXPECT_EQ(Thrown([&] { Open("Qelvan Compressed File 1.0\n"); }), "File open failed: FFileInput");
    EXPECT_EQ(Thrown([&] { Open("Qelvan Compressed File 2.3\n"); }),
              "File read failed: FFileInput: Decompressor open failed");
    EXPECT_STREQ(Open("Qelvan Compressed File list").ReadLine(), "Qelvan Compressed File list");
}

TEST_F(FileStreams, AFailedWriteIsThrown) {
    FFileOutput full("/dev/full", FFileOutput::Binary);
    EXPECT_EQ(Thrown([&] { full.WriteString("x"); }), "File read failed: FFileOutput: failed while writing.");
    EXPECT_THROW(FFileOutput(folder.Path("none/x").c_str(), FFileOutput::Text), FExceptionFileOpen);
}

}  // namespace
