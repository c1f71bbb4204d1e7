#pragma once

#include <cstdio>  // before the next one, which needs it

#include <jpeglib.h>

#include <cstdint>
#include <filesystem>
#include <span>
#include <vector>

#include "Library/lib_FileIO/Src/UnfinishedFile.h"
#include "Library/lib_FileSpace/Src/FFileSpace.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "interface/EngineInterface.h"

// JPEG files, written and read through the file space. They serve programs that load this library for its exports; no
// picture that is developed here passes through.

class FExceptionJPEG : public FExceptionIO {
public:
    using FExceptionIO::FExceptionIO;
    const char* What() const override { return "General JPEG I/O exception"; }
};
class FExceptionJPEGPixmapTooSmall : public FExceptionJPEG {
public:
    using FExceptionJPEG::FExceptionJPEG;
    const char* What() const override { return "Pixmap too small."; }
};
class FExceptionJPEGWriteUninitialized : public FExceptionJPEG {
public:
    using FExceptionJPEG::FExceptionJPEG;
    const char* What() const override { return "SetDimensions() must be called before WriteLine()."; }
};
class FExceptionJPEGOutOfOrderOperation : public FExceptionJPEG {
public:
    using FExceptionJPEG::FExceptionJPEG;
    const char* What() const override { return "Operations on JPEG writer must be executed in a specified order."; }
};

class FExceptionPixmap : public FException {
public:
    using FException::FException;
};
class FExceptionUnknownPixelType : public FExceptionPixmap {
public:
    using FExceptionPixmap::FExceptionPixmap;
    const char* What() const override { return "Unknown pixel type"; }
};
class FExceptionBitDepthMismatch : public FExceptionPixmap {
public:
    using FExceptionPixmap::FExceptionPixmap;
    const char* What() const override { return "Bit depths of the two pixel types don't match."; }
};

// Both exports take native paths in UTF-16 and 24-bit RGB rows, and answer 0 or throw one of the engines' exceptions.

// `quality` goes from 0 to 12; above 6 colours keep their full resolution.
LIBRARY_ENTRY int WriteJPEGImage(const uint16_t* path, int quality, const void* rows, uint32_t width, int32_t height,
                                 int32_t bytesPerRow);
// Writes a picture of at most 160 x 160 pixels to the file "kqpmdzs812m" in `folder`. `path`, the picture that it
// belongs to, is not touched.
LIBRARY_ENTRY int WriteThumbnail(const uint16_t* path, const void* unused, const void* rows, uint32_t width,
                                 int32_t height, int32_t bytesPerRow, const uint16_t* folder);
void WriteThumbnail(const FPixmap& image,
                    const FUnicodeStr& folderURL = FFileSpace::GetStandardFolderURL(FFileSpace::TemporaryFolder));

// A new file of the temporary folder, open for both directions, or null.
FIFile* jfio_tmpfile();

// Writes a file line by line: SetDimensions, then perhaps WriteProfile, then WriteLine for every row. The destructor
// finishes the file, and only then is an older one of that name replaced. It throws when that fails, unless another
// exception is on its way. Without all its rows there is no new file.
class FJPEGLineWriter {
public:
    FJPEGLineWriter(const unsigned short* url, int quality, bool noJFIF);
    ~FJPEGLineWriter() noexcept(false);
    FJPEGLineWriter(const FJPEGLineWriter&) = delete;

    void SetDimensions(uint32_t width, uint32_t height, FPixmap::Type type);  // 8Mono or 24RGB
    void WriteProfile(std::span<const uint8_t> profile);
    void WriteLine(const void* row, FPixmap::Type type);  // the file's type, or any with 8-bit colours for 24RGB

private:
    struct Compressor : jpeg_compress_struct {
        Compressor();
        ~Compressor() { jpeg_destroy_compress(this); }
        jpeg_error_mgr errors;
    };
    struct Destination : jpeg_destination_mgr {
        Destination();
        FIFilePtr file;
        std::vector<JOCTET> buffer;
    };

    FUnicodeStr m_URL;
    std::filesystem::path m_Path;  // the same place
    UnfinishedFile m_Unfinished;
    Destination m_Destination;
    Compressor m_Compressor;
    std::vector<uint8_t> m_Row;  // in the file's pixel type
    FPixmap::Type m_Type = FPixmap::None;
    int m_iQuality;  // index
    bool m_bNoJFIF;
    int m_iExceptions;  // on their way when the writer began
};

// Writes whole pictures.
class FJPEGImageWriter {
public:
    FJPEGImageWriter(const unsigned short* url, int quality, bool noJFIF) : m_Lines(url, quality, noJFIF) {}
    void WriteProfile(std::span<const uint8_t> profile) { m_Profile = profile; }  // it is read by WriteImage
    void WriteImage(const FPixmap& image);                                        // 8Mono, 24RGB or 24BGR

private:
    FJPEGLineWriter m_Lines;
    std::span<const uint8_t> m_Profile;
};

class FJPEGImageReader {
public:
    explicit FJPEGImageReader(const unsigned short* url);
    explicit FJPEGImageReader(std::vector<uint8_t> file);

    void SetDownscaleFactor(int factor);  // halves the size so many times, up to three
    void GetDimensions(int& cols, int& rows, FPixmap::Type& type) const;
    // Grey pictures are read as 8Mono; colours also as any 24, 32 or 48-bit type, 30RGBL and 30BGRL.
    void ReadImage(const FPixmap& image);
    void ReadImageLine(int row, void* destination, FPixmap::Type type);  // the next one; `row` is for messages

private:
    struct Decompressor : jpeg_decompress_struct {
        Decompressor();
        ~Decompressor() { jpeg_destroy_decompress(this); }
        jpeg_error_mgr errors;
    };

    std::vector<uint8_t> m_File;
    Decompressor m_Decompressor;
    std::vector<uint8_t> m_Row;
    bool m_bStarted = false;
};
