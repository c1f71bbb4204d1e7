#include "huffcodec/JPEGImageIO.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <tuple>

#include "huffcodec/SCDiskMac.h"
#include "tests/kit/FailingDisk.h"
#include "tests/kit/Pictures.h"
#include "tests/kit/TempFolder.h"

namespace {

// What stands before the picture's data.
struct Segments {
    std::vector<std::vector<uint8_t>> app0, profile;
    int sampling = 0;  // of the first colour, 0x22 for half resolution of the others

    explicit Segments(const std::string& path) {
        std::ifstream file(path);
        const std::vector<uint8_t> bytes{std::istreambuf_iterator<char>(file), {}};
        for (size_t at = 2; at + 4 < bytes.size() && bytes[at + 1] != 0xDA;) {
            const size_t size = bytes[at + 2] * 256u + bytes[at + 3];
            const std::vector<uint8_t> payload(&bytes[at + 4], &bytes[at + 2 + size]);
            if (bytes[at + 1] == 0xE0) app0.push_back(payload);
            if (bytes[at + 1] == 0xE2) profile.push_back(payload);
            if (bytes[at + 1] == 0xC0) sampling = payload[7];
            at += 2 + size;
        }
    }
};

class JPEGFiles : public testing::Test {
protected:
    JPEGFiles() { RegisterStorageClassDisk(); }
    ~JPEGFiles() override { FFileSpace::UnRegisterAllStorageClasses(); }
    FUnicodeStr URL(const std::string& name) const {
        FUnicodeStr url;
        FFileSpace::ConvertNativeToURL(FUnicodeStr(temp.Path(name).c_str()), url);
        return url;
    }
    size_t CountFiles() const {
        return static_cast<size_t>(std::distance(std::filesystem::directory_iterator(temp.Path()), {}));
    }

    TempFolder temp;
    Picture<FPixelClass24RGB> slope = Paint<FPixelClass24RGB>(40, 24, Ramp{20, 3, 2, 10});
};

template <class Pixel>
void ExpectNear(const Picture<Pixel>& read, const Picture<Pixel>& written, int tolerance) {
    const auto *a = reinterpret_cast<const uint8_t*>(read.begin()), *b = reinterpret_cast<uint8_t*>(written.begin());
    for (size_t i = 0; i < read.Count() * sizeof(Pixel); ++i) ASSERT_NEAR(a[i], b[i], tolerance) << i;
}

TEST_F(JPEGFiles, WrittenByTheExportAreReadBack) {
    const struct {
        int quality, tolerance, sampling;
    } cases[] = {{-1, 40, 0x22}, {6, 8, 0x22}, {7, 8, 0x11}, {12, 2, 0x11}, {99, 2, 0x11}};
    const FUnicodeStr path(temp.Path("a.jpg").c_str());
    std::ofstream(temp.Path("a.jpg.part")) << "draft";  // somebody's
    for (const auto& c : cases) {
        EXPECT_EQ(WriteJPEGImage(path, c.quality, slope.begin(), 40, 24, 120), 0);
        Picture<FPixelClass24RGB> read(40, 24);
        FJPEGImageReader(URL("a.jpg")).ReadImage(read);
        ExpectNear(read, slope, c.tolerance);
        EXPECT_EQ(Segments(temp.Path("a.jpg")).sampling, c.sampling);
        EXPECT_TRUE(Segments(temp.Path("a.jpg")).app0.empty());
    }
    EXPECT_EQ(CountFiles(), 2u);
    EXPECT_EQ(std::filesystem::file_size(temp.Path("a.jpg.part")), 5u);
}

TEST_F(JPEGFiles, ThumbnailsAreFilesOfTheirOwn) {
    const FUnicodeStr path(temp.Path("a.jpg").c_str()), folder(temp.Path().c_str());
    std::ofstream(temp.Path("a.jpg")) << "picture";
    for (int i = 0; i < 2; ++i) EXPECT_EQ(WriteThumbnail(path, nullptr, slope.begin(), 40, 24, 120, folder), 0);
    EXPECT_EQ(std::filesystem::file_size(temp.Path("a.jpg")), 7u);
    EXPECT_EQ(Segments(temp.Path("kqpmdzs812m")).app0.size(), 1u);
    EXPECT_THROW(WriteThumbnail(Picture<FPixelClass24RGB>(161, 10), URL("")), FExceptionJPEG);
}

TEST_F(JPEGFiles, CarryProfilesInParts) {
    const auto write = [this](const std::vector<uint8_t>& profile) {
        FJPEGImageWriter writer(URL("a.jpg"), 9, false);
        writer.WriteProfile(profile);
        writer.WriteImage(slope);
    };
    const struct { size_t size, parts; } cases[] = {{0, 0}, {65518, 1}, {65519, 2}, {255 * 65518, 255}};
    for (const auto& c : cases) {
        std::vector<uint8_t> profile(c.size), joined;
        Paint(profile.data(), static_cast<int>(c.size), 1, Noise(0, 255));
        write(profile);
        const auto parts = Segments(temp.Path("a.jpg")).profile;
        ASSERT_EQ(parts.size(), c.parts);
        for (size_t i = 0; i < parts.size(); ++i) {
            EXPECT_STREQ(reinterpret_cast<const char*>(parts[i].data()), "ICC_PROFILE");
            EXPECT_EQ(parts[i][12], i + 1);
            EXPECT_EQ(parts[i][13], c.parts);
            joined.insert(joined.end(), parts[i].begin() + 14, parts[i].end());
        }
        EXPECT_EQ(joined, profile);
    }
    EXPECT_THROW(write(std::vector<uint8_t>(255 * 65518 + 1)), FExceptionJPEG);
}

TEST_F(JPEGFiles, TakeAndGiveOtherPixelTypes) {
    const uint8_t b = 30, g = 90, r = 200, a = 1;
    const struct {
        FPixmap::Type type;
        std::vector<uint8_t> pixel;
        bool written;
    } cases[] = {{FPixmap::RGB24, {r, g, b}, true},           {FPixmap::BGR24, {b, g, r}, true},
                 {FPixmap::ARGB32, {a, r, g, b}, true},       {FPixmap::ABGR32, {a, b, g, r}, true},
                 {FPixmap::BGRA32, {b, g, r, a}, true},       {FPixmap::RGBA32, {r, g, b, a}, true},
                 {FPixmap::RGB48, {0, r, 0, g, 0, b}, false}, {FPixmap::BGR48, {0, b, 0, g, 0, r}, false},
                 {FPixmap::RGBL30, {0, b, g, r}, false},      {FPixmap::BGRL30, {0, r, g, b}, false}};
    for (const auto& c : cases) {
        std::vector<uint8_t> row;
        for (int x = 0; x < 8; ++x) row.insert(row.end(), c.pixel.begin(), c.pixel.end());
        {
            FJPEGLineWriter writer(URL("a.jpg"), 12, true);
            writer.SetDimensions(8, 1, FPixmap::RGB24);
            if (c.written) {
                writer.WriteLine(row.data(), c.type);
                EXPECT_THROW(writer.WriteLine(row.data(), c.type), FExceptionJPEG);
            } else {
                EXPECT_THROW(writer.WriteLine(row.data(), c.type), FExceptionBitDepthMismatch);
            }
        }
        std::vector<uint8_t> read(row.size());
        FJPEGImageReader(URL("a.jpg")).ReadImageLine(0, read.data(), c.type);
        for (size_t i = 0; i < row.size(); ++i) EXPECT_NEAR(read[i], row[i] == a ? 255 : row[i], 3) << c.type;
    }
}

TEST_F(JPEGFiles, AreReadSmallerAndInGrey) {
    const auto grey = Paint<FPixelClass8Mono>(40, 24, Ramp{20, 3, 2});
    FJPEGImageWriter(URL("a.jpg"), 12, false).WriteImage(grey);
    FJPEGImageReader reader(URL("a.jpg"));
    int cols, rows;
    FPixmap::Type type;
    reader.SetDownscaleFactor(2);
    reader.GetDimensions(cols, rows, type);
    EXPECT_EQ(std::tuple(cols, rows, type), std::tuple(10, 6, FPixmap::Mono8));
    EXPECT_THROW(reader.ReadImage(Picture<FPixelClass8Mono>(10, 5)), FExceptionJPEGPixmapTooSmall);
    Picture<FPixelClass8Mono> read(10, 6);
    reader.ReadImage(read);
    ExpectNear(read, Paint<FPixelClass8Mono>(10, 6, Ramp{27.5, 12, 8}), 2);
    EXPECT_THROW(reader.ReadImageLine(6, read.begin(), type), FExceptionFileRead);
    EXPECT_THROW(FJPEGImageReader(URL("a.jpg")).ReadImage(Picture<FPixelClass24RGB>(40, 24)),
                 FExceptionUnknownPixelType);
    EXPECT_THROW(FJPEGImageReader(URL("none")), FExceptionFileNotFound);
    EXPECT_THROW(FJPEGImageReader(std::vector<uint8_t>{1, 2, 3}), FExceptionJPEG);
}

TEST_F(JPEGFiles, OlderOnesStayUntilTheNewOneIsWhole) {
    const FUnicodeStr path(temp.Path("a.jpg").c_str());
    std::ofstream(temp.Path("a.jpg")) << "picture";
    EXPECT_THROW(WriteJPEGImage(path, 9, slope.begin(), 0, 24, 120), FExceptionJPEG);
    EXPECT_THROW(FJPEGImageWriter(URL("a.jpg"), 9, true).WriteImage(Picture<FPixelClass48RGB>(2, 2)),
                 FExceptionUnknownPixelType);
    {
        FJPEGLineWriter writer(URL("a.jpg"), 9, true);
        EXPECT_THROW(writer.WriteLine(slope.begin(), FPixmap::RGB24), FExceptionJPEGWriteUninitialized);
        EXPECT_THROW(writer.WriteProfile({}), FExceptionJPEGWriteUninitialized);
        writer.SetDimensions(40, 24, FPixmap::RGB24);
        writer.WriteLine(slope.begin(), FPixmap::RGB24);
        EXPECT_THROW(writer.WriteProfile({}), FExceptionJPEGOutOfOrderOperation);
    }
    {
        const FailingDisk full(ENOSPC, S_IFREG);
        EXPECT_THROW(WriteJPEGImage(path, 9, slope.begin(), 40, 24, 120), FExceptionFileIO);
    }
    FIFile::FileAttribs attribs = {FIFile::FileAttribs::ReadOnly, 0, 0, 0};
    FFileSpace::SetFileAttribs(URL("a.jpg"), &attribs);
    EXPECT_THROW(WriteJPEGImage(path, 9, slope.begin(), 40, 24, 120), FExceptionReadOnly);
    EXPECT_EQ(std::filesystem::file_size(temp.Path("a.jpg")), 7u);
    EXPECT_EQ(CountFiles(), 1u);
    EXPECT_THROW(WriteJPEGImage(FUnicodeStr(temp.Path("none/a.jpg").c_str()), 9, slope.begin(), 40, 24, 120),
                 FExceptionFileOpen);
}

TEST_F(JPEGFiles, TemporaryFilesAreNewAndReadable) {
    setenv("TMPDIR", temp.Path().c_str(), 1);
    const FIFilePtr first(jfio_tmpfile()), second(jfio_tmpfile());
    unsetenv("TMPDIR");
    ASSERT_TRUE(first && second);
    EXPECT_FALSE(first->GetURL() == second->GetURL());
    char text[3] = {};
    first->Write("ab", 2);
    first->Seek(0);
    first->Read(text, 2);
    EXPECT_STREQ(text, "ab");
}

}  // namespace
