/*
 * Compresses and decompresses JPEG pictures with libjpeg, whose errors become C++ exceptions. The
 * picture writer hands its rows to the line writer, which brings them to the file's pixel type and
 * sends the compressed bytes through a buffer to an unfinished file. That file takes the target's
 * place in the line writer's destructor, once all rows are there. The reader holds the whole file
 * in memory and gives out rows from top to bottom, converted on request.
 */
#include "huffcodec/JPEGImageIO.h"

#include <jerror.h>

#include <algorithm>
#include <atomic>
#include <exception>
#include <random>

#include "huffcodec/SCDiskMac.h"

namespace {

// The index is the quality from 0 to 12. The step from 79 down to 78 falls where colour changes to
// full resolution.
constexpr int gJpegQuality[] = {10, 20, 30, 45, 60, 70, 79, 78, 85, 90, 93, 96, 99};
constexpr int kLastWithCoarseColor = 6;

// Where the bytes of an 8-bit colour stand in a pixel.
struct ByteOrder {
    FPixmap::Type type;
    int size, red, green, blue, alpha;  // alpha -1: none
};
constexpr ByteOrder kByteOrders[] = {{FPixmap::BGR24, 3, 2, 1, 0, -1}, {FPixmap::RGB24, 3, 0, 1, 2, -1},
                                     {FPixmap::ARGB32, 4, 1, 2, 3, 0}, {FPixmap::ABGR32, 4, 3, 2, 1, 0},
                                     {FPixmap::BGRA32, 4, 2, 1, 0, 3}, {FPixmap::RGBA32, 4, 0, 1, 2, 3}};

const ByteOrder* FindByteOrder(FPixmap::Type type) {
    const auto* found = std::find_if(std::begin(kByteOrders), std::end(kByteOrders),
                                     [type](const ByteOrder& order) { return order.type == type; });
    return found == std::end(kByteOrders) ? nullptr : found;
}

// The library's errors are thrown through it; its warnings are not shown.
void SetErrorHandlers(jpeg_error_mgr& errors) {
    jpeg_std_error(&errors);
    // libjpeg relies on error_exit not to return, so the throw has to leave through the library's
    // own frames.
    errors.error_exit = [](j_common_ptr jpeg) {
        char text[JMSG_LENGTH_MAX];
        jpeg->err->format_message(jpeg, text);
        throw FExceptionJPEG(text);
    };
    errors.output_message = [](j_common_ptr) {};
}

FUnicodeStr URLFromNative(const uint16_t* path) {
    RegisterStorageClassDisk();
    FUnicodeStr url;
    FFileSpace::ConvertNativeToURL(path, url);
    return url;
}

std::filesystem::path PathOf(const FUnicodeStr& url) {
    FUnicodeStr native;
    if (!FFileSpace::ConvertURLToNative(url, native)) throw FExceptionFileOpen(url.GetASCIIString());
    const unsigned short* units = native;
    return std::u16string(units, units + native.StrLen());
}

// Pictures that somebody protected stay.
void RequireReplaceable(const FUnicodeStr& url) {
    if (!FFileSpace::Exists(url, nullptr)) return;
    FIFile::FileAttribs attribs = {FIFile::FileAttribs::ReadOnly, 0, 0, 0};  // unless a look at it says otherwise
    FFileSpace::GetFileAttribs(url, &attribs);
    if (attribs.flags & FIFile::FileAttribs::ReadOnly) throw FExceptionReadOnly(url.GetASCIIString());
}

}  // namespace

int WriteJPEGImage(const uint16_t* path, int quality, const void* rows, uint32_t width, int32_t height,
                   int32_t bytesPerRow) {
    // The writer is a temporary, so its destructor puts the file in place at the end of this
    // statement. A failure there leaves as an exception before 0 is returned.
    FJPEGImageWriter(URLFromNative(path), quality, true)
        .WriteImage(
            FPixmapTemplate<FPixelClass24RGB>(const_cast<void*>(rows), static_cast<int>(width), height, bytesPerRow));
    return 0;
}

int WriteThumbnail(const uint16_t*, const void*, const void* rows, uint32_t width, int32_t height, int32_t bytesPerRow,
                   const uint16_t* folder) {
    WriteThumbnail(
        FPixmapTemplate<FPixelClass24RGB>(const_cast<void*>(rows), static_cast<int>(width), height, bytesPerRow),
        URLFromNative(folder));
    return 0;
}

void WriteThumbnail(const FPixmap& image, const FUnicodeStr& folderURL) {
    constexpr int kLargest = 160, kQuality = 9;
    if (image.GetCols() > kLargest || image.GetRows() > kLargest) {
        throw FExceptionJPEG(FString("Thumbnails can't be larger than %dx%d.", kLargest, kLargest));
    }
    FArray<FUnicodeStr> parts;
    FUnicodeStr url;
    FFileSpace::URLSplitPath(folderURL, parts);
    parts.Add("kqpmdzs812m");
    FFileSpace::URLJoinPath(parts, url, false);
    // The flag has to go before the writer ends, or RequireReplaceable would throw in its
    // destructor. The other flags are written back as they were read.
    FIFile::FileAttribs attribs = {};  // an older thumbnail may be protected
    FFileSpace::GetFileAttribs(url, &attribs);
    attribs.flags &= static_cast<unsigned char>(~FIFile::FileAttribs::ReadOnly);
    FFileSpace::SetFileAttribs(url, &attribs);
    FJPEGImageWriter(url, kQuality, false).WriteImage(image);
}

FIFile* jfio_tmpfile() {
    // The random start makes it unlikely that two processes try the same names, and the atomic
    // increment gives each thread its own number.
    static std::atomic<unsigned int> counter = std::random_device()();
    constexpr auto kNewFile = static_cast<FIFile::OpenMode>(FIFile::ForReading | FIFile::ForWriting | FIFile::OnlyNew);
    try {
        FIFile* file = nullptr;
        // Each null handle moves on to the next number; after 100 of them the answer is null. An
        // FException ends the search at once with the same answer.
        for (int tries = 0; !file && tries < 100; ++tries) {
            FUnicodeStr url = FFileSpace::GetStandardFolderURL(FFileSpace::TemporaryFolder), name;
            name.Format("JPEGTEMP.%u", ++counter);
            url += name;
            file = FFileSpace::CreateFileHandle(url, kNewFile);
        }
        return file;
    } catch (const FException&) {
        return nullptr;
    }
}

FJPEGLineWriter::Compressor::Compressor() : jpeg_compress_struct() {
    SetErrorHandlers(errors);
    // This must be set before jpeg_create_compress, which can already fail and reports through it.
    err = &errors;
    jpeg_create_compress(this);
}

FJPEGLineWriter::Destination::Destination() : jpeg_destination_mgr(), buffer(1 << 16) {
    // libjpeg takes plain function pointers, so the callbacks capture nothing and find their
    // object through jpeg->dest. Being static, these two can be called from the others.
    static constexpr auto start = [](j_compress_ptr jpeg) {
        auto& self = static_cast<Destination&>(*jpeg->dest);
        self.next_output_byte = self.buffer.data();
        self.free_in_buffer = self.buffer.size();
    };
    static constexpr auto write = [](j_compress_ptr jpeg, size_t count) {
        auto& self = static_cast<Destination&>(*jpeg->dest);
        if (self.file->Write(self.buffer.data(), count) != 0) ERREXIT(jpeg, JERR_FILE_WRITE);
    };
    init_destination = start;
    // libjpeg calls this when the buffer is full and expects all of it to go out, whatever
    // free_in_buffer says at that moment.
    empty_output_buffer = [](j_compress_ptr jpeg) -> boolean {
        write(jpeg, static_cast<Destination&>(*jpeg->dest).buffer.size());
        start(jpeg);
        return TRUE;
    };
    term_destination = [](j_compress_ptr jpeg) {
        auto& self = static_cast<Destination&>(*jpeg->dest);
        write(jpeg, self.buffer.size() - self.free_in_buffer);
        self.file->Flush();
    };
}

// The order of the members in the class matters: m_Path needs m_URL, and m_Unfinished needs
// m_Path. They are destroyed in reverse, so the file handle goes before m_Unfinished. The clamp
// keeps the index inside gJpegQuality; 15 becomes 12.
FJPEGLineWriter::FJPEGLineWriter(const unsigned short* url, int quality, bool noJFIF)
    : m_URL(url),
      m_Path(PathOf(m_URL)),
      m_Unfinished(m_Path.parent_path()),
      m_iQuality(std::clamp(quality, 0, 12)),
      m_bNoJFIF(noJFIF),
      m_iExceptions(std::uncaught_exceptions()) {
    m_Destination.file.reset(new FSCFileMac(m_Unfinished.Make(), m_Path));
}

FJPEGLineWriter::~FJPEGLineWriter() noexcept(false) {
    // A higher count than at construction means that another exception is destroying this object,
    // and a second throw would end the program. Comparing counts still lets a writer throw that
    // was itself made during an unwinding.
    const bool mayThrow = std::uncaught_exceptions() == m_iExceptions;
    try {
        // An empty m_Row tells that SetDimensions did not succeed. Then, as with rows missing, the
        // target is left as it was.
        if (m_Row.empty() || m_Compressor.next_scanline < m_Compressor.image_height) return;
        // This writes the last buffer and flushes the file through term_destination, so it must
        // come before Replace.
        jpeg_finish_compress(&m_Compressor);
        RequireReplaceable(m_URL);
        // Replace answers true on failure.
        if (m_Unfinished.Replace(m_Path)) throw FExceptionFileIO(m_URL.GetASCIIString());
    } catch (...) {
        if (mayThrow) throw;
    }
}

void FJPEGLineWriter::SetDimensions(uint32_t width, uint32_t height, FPixmap::Type type) {
    if (type != FPixmap::Mono8 && type != FPixmap::RGB24) {
        throw FExceptionUnknownPixelType("JPEGLineWriter: while setting dimensions");
    }
    m_Compressor.dest = &m_Destination;
    m_Compressor.image_width = width;
    m_Compressor.image_height = height;
    m_Compressor.input_components = type == FPixmap::RGB24 ? 3 : 1;
    m_Compressor.in_color_space = type == FPixmap::RGB24 ? JCS_RGB : JCS_GRAYSCALE;
    // The defaults depend on in_color_space, so it is set before them. They also reset the JFIF
    // flag, the sampling and the quality, so those follow.
    jpeg_set_defaults(&m_Compressor);
    m_Compressor.write_JFIF_header = !m_bNoJFIF;
    // Component 0 of a colour picture is brightness, by default sampled 2 x 2 against 1 x 1 for
    // the two colour components. At 1 x 1 all three have the same resolution.
    if (m_iQuality > kLastWithCoarseColor) {
        m_Compressor.comp_info[0].h_samp_factor = m_Compressor.comp_info[0].v_samp_factor = 1;
    }
    jpeg_set_quality(&m_Compressor, gJpegQuality[m_iQuality], TRUE);
    jpeg_start_compress(&m_Compressor, TRUE);
    m_Type = type;
    // Sized last, because the other methods take a filled m_Row as the sign that compression has
    // started. If libjpeg throws above, it stays empty and the destructor replaces nothing.
    m_Row.resize(size_t{width} * static_cast<size_t>(m_Compressor.input_components));
}

void FJPEGLineWriter::WriteProfile(std::span<const uint8_t> profile) {
    // The length field of a marker goes up to 65535 and counts its own two bytes. A full part
    // makes 12 + 2 + 65518 = 65532 bytes, the 12 being the name with its closing zero.
    constexpr size_t kPart = 65518;  // what a marker holds of it
    constexpr char kName[] = "ICC_PROFILE";
    if (m_Row.empty()) throw FExceptionJPEGWriteUninitialized("JPEGLineWriter::WriteProfile()");
    if (m_Compressor.next_scanline > 0) {
        throw FExceptionJPEGOutOfOrderOperation("ICC Profiles must be written before the first WriteLine()");
    }
    // Rounds up: 100000 bytes make two parts, of 65518 and 34482. An empty profile makes none, so
    // no marker is written.
    const size_t count = (profile.size() + kPart - 1) / kPart;
    if (count > 255) throw FExceptionJPEG("The ICC profile is too large for a JPEG file.");
    for (size_t i = 0; i < count; ++i) {
        const auto part = profile.subspan(i * kPart, std::min(kPart, profile.size() - i * kPart));
        auto write = [this](int byte) { jpeg_write_m_byte(&m_Compressor, byte); };
        jpeg_write_m_header(&m_Compressor, JPEG_APP0 + 2, static_cast<unsigned int>(sizeof kName + 2 + part.size()));
        std::for_each(std::begin(kName), std::end(kName), write);
        write(static_cast<int>(i + 1));
        write(static_cast<int>(count));
        std::for_each(part.begin(), part.end(), write);
    }
}

void FJPEGLineWriter::WriteLine(const void* row, FPixmap::Type type) {
    if (m_Row.empty()) throw FExceptionJPEGWriteUninitialized("JPEGLineWriter::WriteLine()");
    // libjpeg would only warn about surplus rows, and warnings are silenced here.
    if (m_Compressor.next_scanline >= m_Compressor.image_height) {
        throw FExceptionJPEG("More scan lines written than rows specified.");
    }
    const auto* from = static_cast<const uint8_t*>(row);
    if (type != m_Type) {
        if (m_Type != FPixmap::RGB24) {
            throw FExceptionUnknownPixelType("JPEGLineWriter: Unknown source pixel type");
        }
        const ByteOrder* order = FindByteOrder(type);
        if (!order && type >= FPixmap::RGBL30 && type <= FPixmap::Flt32RGB) throw FExceptionBitDepthMismatch("");
        if (!order) throw FExceptionUnknownPixelType("JPEGLineWriter: Unknown dest pixel type");
        // m_Row has three bytes a pixel, the source order->size. A BGR24 pixel 10, 20, 30 becomes
        // 30, 20, 10; alpha is dropped.
        for (size_t i = 0; i < m_Row.size(); i += 3, from += order->size) {
            m_Row[i] = from[order->red], m_Row[i + 1] = from[order->green], m_Row[i + 2] = from[order->blue];
        }
        from = m_Row.data();
    }
    auto* line = const_cast<JSAMPLE*>(from);
    jpeg_write_scanlines(&m_Compressor, &line, 1);
}

void FJPEGImageWriter::WriteImage(const FPixmap& image) {
    const FPixmap::Type type = image.GetPixelType();
    const bool isColor = type == FPixmap::RGB24 || type == FPixmap::BGR24;
    if (!isColor && type != FPixmap::Mono8) throw FExceptionUnknownPixelType("");
    // BGR24 pictures are declared as RGB24, and WriteLine swaps the bytes of each row. The profile
    // has to come between this call and the first row.
    m_Lines.SetDimensions(static_cast<uint32_t>(image.GetCols()), static_cast<uint32_t>(image.GetRows()),
                          isColor ? FPixmap::RGB24 : type);
    m_Lines.WriteProfile(m_Profile);
    for (int y = 0; y < image.GetRows(); ++y) m_Lines.WriteLine(image.GetRowPtr(y), type);
}

FJPEGImageReader::Decompressor::Decompressor() : jpeg_decompress_struct() {
    SetErrorHandlers(errors);
    err = &errors;
    jpeg_create_decompress(this);
}

static std::vector<uint8_t> ReadFile(const unsigned short* url) {
    const FIFilePtr file(FFileSpace::CreateFileHandle(url, FIFile::ForReading));
    if (!file) {
        throw FExceptionFileNotFound(
            FString("JPEGImageReader: Cannot open file '%s'", FUnicodeStr(url).GetASCIIString()));
    }
    std::vector<uint8_t> bytes(file->GetFileSize());
    file->Read(bytes.data(), bytes.size());
    return bytes;
}

FJPEGImageReader::FJPEGImageReader(const unsigned short* url) : FJPEGImageReader(ReadFile(url)) {}

FJPEGImageReader::FJPEGImageReader(std::vector<uint8_t> file) : m_File(std::move(file)) {
    // libjpeg keeps a pointer into m_File, so the vector must not change while the decompressor
    // lives. It is declared first and thus destroyed last.
    jpeg_mem_src(&m_Decompressor, m_File.data(), m_File.size());
    jpeg_read_header(&m_Decompressor, TRUE);
    jpeg_calc_output_dimensions(&m_Decompressor);
}

void FJPEGImageReader::SetDownscaleFactor(int factor) {
    m_Decompressor.scale_num = 1;
    // A factor of 2 asks for 1/4, so 4000 x 3000 becomes 1000 x 750. It has to be set before the
    // first row is read; afterwards libjpeg raises an error.
    m_Decompressor.scale_denom = 1u << std::clamp(factor, 0, 3);
    jpeg_calc_output_dimensions(&m_Decompressor);
}

void FJPEGImageReader::GetDimensions(int& cols, int& rows, FPixmap::Type& type) const {
    const J_COLOR_SPACE space = m_Decompressor.out_color_space;
    // Pictures with four components come out of libjpeg as CMYK by default and end here.
    if (space != JCS_GRAYSCALE && space != JCS_RGB) {
        throw FExceptionUnknownPixelType("JPEGImageReader: while getting dimensions");
    }
    cols = static_cast<int>(m_Decompressor.output_width);
    rows = static_cast<int>(m_Decompressor.output_height);
    type = space == JCS_RGB ? FPixmap::RGB24 : FPixmap::Mono8;
}

void FJPEGImageReader::ReadImage(const FPixmap& image) {
    int cols, rows;
    FPixmap::Type type;
    GetDimensions(cols, rows, type);
    if (image.GetCols() < cols || image.GetRows() < rows) throw FExceptionJPEGPixmapTooSmall("");
    for (int y = 0; y < rows; ++y) ReadImageLine(y, image.GetRowPtr(y), image.GetPixelType());
}

void FJPEGImageReader::ReadImageLine(int row, void* destination, FPixmap::Type type) {
    int cols, rows;
    FPixmap::Type own;
    GetDimensions(cols, rows, own);
    if (!m_bStarted) jpeg_start_decompress(&m_Decompressor);
    m_bStarted = true;
    m_Row.resize(size_t{m_Decompressor.output_width} * static_cast<size_t>(m_Decompressor.output_components));
    // Matching types are decoded straight into the caller's row, which must hold output_width
    // pixels; others pass through m_Row.
    JSAMPROW line = type == own ? static_cast<JSAMPROW>(destination) : m_Row.data();
    // libjpeg answers 0 once all rows have been read, so asking for one too many throws.
    if (jpeg_read_scanlines(&m_Decompressor, &line, 1) != 1) {
        throw FExceptionFileRead(FString("JPEGReadScanline failed at row %d", row));
    }
    if (type == own) return;
    if (own != FPixmap::RGB24) throw FExceptionUnknownPixelType("JPEGReader: Unknown source pixel type");

    const ByteOrder* order = FindByteOrder(type);
    const bool isWide = type == FPixmap::RGB48 || type == FPixmap::SRGB48 || type == FPixmap::BGR48;
    const bool isPacked = type == FPixmap::RGBL30 || type == FPixmap::BGRL30;
    if (!order && !isWide && !isPacked) throw FExceptionUnknownPixelType("Unknown dest pixel type");
    const bool isBlueFirst = type == FPixmap::BGR48 || type == FPixmap::BGRL30;
    for (int x = 0; x < cols; ++x) {
        const uint8_t* from = &m_Row[3 * static_cast<size_t>(x)];
        if (order) {
            uint8_t* to = static_cast<uint8_t*>(destination) + x * order->size;
            to[order->red] = from[0], to[order->green] = from[1], to[order->blue] = from[2];
            // JPEG has no alpha, so the pixels come out opaque.
            if (order->alpha >= 0) to[order->alpha] = 255;
            continue;
        }
        const uint32_t first = from[isBlueFirst ? 2 : 0], second = from[1], third = from[isBlueFirst ? 0 : 2];
        if (isWide) {
            uint16_t* to = static_cast<uint16_t*>(destination) + 3 * x;
            // The sample moves to the upper byte, so 255 becomes 65280.
            to[0] = static_cast<uint16_t>(first << 8);
            to[1] = static_cast<uint16_t>(second << 8);
            to[2] = static_cast<uint16_t>(third << 8);
        } else {
            static_cast<uint32_t*>(destination)[x] = first << 24 | second << 16 | third << 8;
        }
    }
}
