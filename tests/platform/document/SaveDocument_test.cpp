/*
 * Tests saving a picture as a TIFF file: what other readers find in it, what remains after a
 * failure, and how names are given when one is taken. Failures come from two sides. The write
 * function defined here can refuse after a set number of calls, and FailingDisk brings errors for
 * a file or for its folder. The counters behind write belong to the whole program, so a test that
 * sets a limit has to lift it again.
 */
#include "platform/document/SaveDocument.h"

#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <tiffio.h>

#include <filesystem>
#include <fstream>
#include <future>
#include <memory>

#include "platform/document/ColorProfile.h"
#include "tests/kit/FailingDisk.h"
#include "tests/kit/TempFolder.h"
#include "tools/camera/SyntheticCamera.h"

// A negative number of writes left means no limit. At 0 each further write is refused, because the
// counter stays there.
static int s_iWritesLeft = -1, s_iWriteError = 0;  // what the disk takes, and what it answers from then on
static bool s_bRefused = false;

// The TIFF library's, too.
extern "C" __attribute__((visibility("default"))) ssize_t write(int file, const void* data, size_t size) {
    // Being exported by the program, this definition is found before the one in the C library,
    // also by shared libraries. Without a limit it changes nothing here, so the threads of a test
    // may write at the same time.
    if (s_iWritesLeft >= 0) {
        s_bRefused = s_iWritesLeft == 0;
        if (s_bRefused) return errno = s_iWriteError, -1;
        --s_iWritesLeft;
    }
    // Goes straight to the kernel, since calling write would end up here again.
    return syscall(SYS_write, file, data, size);
}

namespace {

namespace fs = std::filesystem;

const auto kBlack = [](uint32_t, uint16_t*) {};

// The EXIF block as a camera writes it into a raw file, without the length and the thumbnail around it.
std::vector<uint8_t> ExifOf(std::endian order) {
    SyntheticCamera camera;
    const std::vector<uint8_t> section = PreviewSection(camera.captureFacts, camera.makerNote, order).bytes;
    const std::string_view bytes(reinterpret_cast<const char*>(section.data()), section.size());
    // The block starts at its TIFF header, which depends on the byte order. The length of 4 is
    // given because the headers contain a zero byte, at which a plain string would end.
    const size_t start =
        bytes.find(order == std::endian::little ? std::string_view("II*\0", 4) : std::string_view("MM\0*", 4));
    return {section.begin() + static_cast<ptrdiff_t>(start), section.end()};
}

TEST(SaveDocument, OtherProgramsReadPixelsProfileAndCapture) {
    const TempFolder folder;
    const std::vector<uint8_t> profile = ReadColorProfile(false, PRODUCT_DIR);
    ASSERT_GT(profile.size(), 128u);
    EXPECT_NE(profile, ReadColorProfile(true, PRODUCT_DIR));
    for (std::endian order : {std::endian::little, std::endian::big}) {
        const std::vector<uint8_t> exif = ExifOf(order);
        const auto readRow = [](uint32_t row, uint16_t* samples) {
            // The 18 samples run from 0 to 17 * 3600 = 61200, so they differ from each other and
            // fit into 16 bits. The second row starts with 9 * 3600 = 32400.
            for (uint32_t i = 0; i < 9; ++i) samples[i] = static_cast<uint16_t>(3600 * (9 * row + i));
        };
        // The returned path is the one to open: in the second round a.tif is already taken.
        const std::string path = SaveDocument({3, 2, readRow, profile, exif}, folder.Path("a.tif"));

        std::unique_ptr<TIFF, void (*)(TIFF*)> tiff(TIFFOpen(path.c_str(), "r"), TIFFClose);
        ASSERT_TRUE(tiff);
        uint16_t row[9];
        ASSERT_EQ(TIFFReadScanline(tiff.get(), row, 0), 1);
        ASSERT_EQ(TIFFReadScanline(tiff.get(), row, 1), 1);
        EXPECT_EQ(row[0], 9 * 3600);
        uint32_t size = 0;
        void* data = nullptr;
        ASSERT_TRUE(TIFFGetField(tiff.get(), TIFFTAG_ICCPROFILE, &size, &data));
        EXPECT_EQ(size, profile.size());
        uint64_t place = 0;
        ASSERT_TRUE(TIFFGetField(tiff.get(), TIFFTAG_EXIFIFD, &place));
        // Makes the EXIF directory the current one, so the fields of the picture itself have to be
        // read before.
        ASSERT_TRUE(TIFFReadEXIFDirectory(tiff.get(), place));
        float seconds = 0;
        char* taken = nullptr;
        EXPECT_TRUE(TIFFGetField(tiff.get(), EXIFTAG_EXPOSURETIME, &seconds));
        EXPECT_FLOAT_EQ(seconds, 0.004f);
        EXPECT_TRUE(TIFFGetField(tiff.get(), EXIFTAG_DATETIMEORIGINAL, &taken));
        EXPECT_STREQ(taken, "2024:06:21 12:00:00");
    }
}

TEST(SaveDocument, LeavesNothingHalfWritten) {
    const TempFolder folder;
    EXPECT_THROW(SaveDocument({2, 1, kBlack, {}, {}}, folder.Path("missing/a.tif")), std::runtime_error);
    // Fails while the pixels are being asked for, when the saving has already begun.
    const auto fail = [](uint32_t, uint16_t*) { throw std::runtime_error("no pixels"); };
    EXPECT_THROW(SaveDocument({2, 1, fail, {}, {}}, folder.Path("a.tif")), std::runtime_error);
    EXPECT_TRUE(fs::is_empty(folder.Path()));
}

// Full network shares and broken cards may take all that is written, and tell only who waits.
TEST(SaveDocument, IsDoneWhenThePictureIsOnTheDisk) {
    // Each case names the error, whether the file or its folder meets it, and whether the picture
    // still counts as saved. EINVAL is forgiven for both, EPERM is tested for the folder, and
    // ENOSPC and EIO are real failures.
    const struct {
        int error;
        mode_t kind;
        bool saved;
    } cases[] = {{ENOSPC, S_IFREG, false}, {EIO, S_IFREG, false},   {EINVAL, S_IFREG, true},
                 {EIO, S_IFDIR, false},    {EINVAL, S_IFDIR, true}, {EPERM, S_IFDIR, true}};
    for (const auto& c : cases) {
        const TempFolder folder;
        const FailingDisk disk(c.error, c.kind);
        const auto save = [&] { SaveDocument({2, 1, kBlack, {}, {}}, folder.Path("a.tif")); };
        if (c.saved)
            EXPECT_NO_THROW(save());
        else
            EXPECT_THROW(save(), std::runtime_error);
        // If the file fails, nothing may remain. If its folder fails, the picture already has its
        // name and stays there, although the caller gets an exception.
        EXPECT_EQ(fs::is_empty(folder.Path()), !c.saved && c.kind == S_IFREG);
    }
}

// The descriptor that reads the folder is counted as well. It is there in both counts, so
// comparing them is still right.
auto CountOpenFiles() { return std::distance(fs::directory_iterator("/proc/self/fd"), {}); }

// And keeps none of its room: a file without a name takes it as long as it is open.
TEST(SaveDocument, TellsWhatTheDiskHadAgainstIt) {
    const auto openFiles = CountOpenFiles();
    const struct {
        int error;
        const char* reason;
    } cases[] = {{ENOSPC, "the disk is full"}, {EIO, "Input/output error"}};
    const std::vector<uint8_t> exif = ExifOf(std::endian::little);
    for (const auto& c : cases) {
        const TempFolder folder;
        const auto whyNot = [&] {
            try {
                SaveDocument({2, 1, kBlack, {}, exif}, folder.Path("a.tif"));
            } catch (const std::runtime_error& error) {
                return std::string(error.what());
            }
            return std::string();
        };
        const std::string reason = folder.Path("a.tif") + " cannot be written: " + c.reason;
        s_iWriteError = c.error;
        int writes = 0;
        // Allows 0 writes, then 1, then 2, until a save gets through without a refusal. So each
        // single write of a save is the failing one once.
        do {
            s_iWritesLeft = writes++;
            const std::string answer = whyNot();
            // Lifted before the check, so that the limit covers the save alone.
            s_iWritesLeft = -1;
            EXPECT_EQ(answer, s_bRefused ? reason : "") << writes;
        } while (s_bRefused);
        // Shows that the loop did go through many writes, as it would also end at once if write
        // were not called.
        EXPECT_GT(writes, 10);
        for (mode_t kind : {S_IFREG, S_IFDIR}) {
            const FailingDisk disk(c.error, kind);
            // By now the loop has saved one a.tif here, yet the message has to give the name that
            // was asked for.
            EXPECT_EQ(whyNot(), reason);
        }
    }
    EXPECT_EQ(CountOpenFiles(), openFiles);
}

// As several programs do that develop files of one name.
TEST(SaveDocument, KeepsEveryPictureOfAName) {
    const TempFolder folder;
    std::ofstream(folder.Path("a.tif")) << "old";
    std::vector<std::future<std::string>> pictures;
    for (uint16_t i = 0; i < 30; ++i) {
        // The number is captured by value, as the loop goes on while the thread runs. The folder
        // outlives the threads: it is declared before the futures, whose destructors wait for
        // them.
        pictures.push_back(std::async(std::launch::async, [&folder, i] {
            return SaveDocument({1, 1, [i](uint32_t, uint16_t* samples) { samples[0] = i; }, {}, {}},
                                folder.Path("a.tif"));
        }));
    }
    for (uint16_t i = 0; i < 30; ++i) {
        std::unique_ptr<TIFF, void (*)(TIFF*)> tiff(TIFFOpen(pictures[i].get().c_str(), "r"), TIFFClose);
        uint16_t samples[3] = {};
        ASSERT_TRUE(tiff);
        EXPECT_EQ(TIFFReadScanline(tiff.get(), samples, 0), 1);
        EXPECT_EQ(samples[0], i);
    }
    // The 3 bytes of "old" are still there, so no picture has replaced the file. The 30 pictures
    // stand beside it, and 31 is the last number if counting starts at 2 and leaves no gap.
    EXPECT_EQ(fs::file_size(folder.Path("a.tif")), 3u);
    EXPECT_TRUE(fs::exists(folder.Path("a-31.tif")));
}

// A block is whatever the file says: all that is cut off or bent must be read without harm.
TEST(SaveDocument, TakesDamagedCaptureFacts) {
    const TempFolder folder;
    const std::vector<uint8_t> whole = ExifOf(std::endian::little);
    for (size_t i = 0; i < 160; ++i) {
        std::vector<uint8_t> exif = whole;
        exif[i] ^= 0xFF;
        // Every third block ends just before the bent byte and is therefore merely short, down to
        // an empty one for i = 0. The others keep their length with one byte inverted. A save that
        // throws fails the test.
        if (i % 3 == 0) exif.resize(i);
        SaveDocument({1, 1, kBlack, {}, exif}, folder.Path("a.tif"));
    }
}

}  // namespace
