/*
 * Writes a picture as an uncompressed RGB TIFF through libtiff into an unfinished file, which gets
 * its name only after all other steps have worked. SaveDocument keeps their order: open, pixels,
 * capture data, flush, wait for the disk, close, rename. Failures become exceptions with a
 * readable reason, to which SaveDocument adds the path. EXIF fields come from ForEachField and
 * pass through SetField, which fits them to the type and count that libtiff expects for the tag.
 */
#include "platform/document/SaveDocument.h"

#include <tiffio.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <memory>
#include <stdexcept>

#include "Library/lib_FileIO/Src/UnfinishedFile.h"
#include "Library/lib_FileIO/Src/WaitForDisk.h"
#include "platform/document/ExifBlock.h"

namespace {

namespace fs = std::filesystem;

// libtiff tells only whether a step has worked. What the system had against it is in errno.
template <class Step>
void Require(Step step, const char* otherwise = "no TIFF file can hold it") {
    // Cleared first, or an error left by some earlier call would be reported as the cause. If it
    // is still 0 after a failure, `otherwise` is the reason given.
    errno = 0;
    if (step()) return;
    throw std::runtime_error(errno ? WhyNotWritten({errno, std::generic_category()}) : otherwise);
}

TIFF* Open(UnfinishedFile& file) {
    TIFF* tiff = nullptr;
    Require([&] {
        const int descriptor = file.Make();
        if (descriptor < 0) return false;
        // Mode "w" makes a classic TIFF, whose 32-bit offsets end at 4 GiB. Once this succeeds,
        // TIFFClose closes the descriptor too; only after a failure must it be closed here.
        tiff = TIFFFdOpen(descriptor, "", "w");
        if (!tiff) close(descriptor);
        return tiff != nullptr;
    });
    return tiff;
}

template <class Number>
Number At(const ExifField& field, size_t index) {
    Number number = 0;
    // Copied, because the bytes in the string need not be aligned for Number. The index must lie
    // within the data.
    std::memcpy(&number, field.data.data() + index * sizeof number, sizeof number);
    return number;
}

double ValueOf(const ExifField& field, size_t i) {
    switch (field.type) {
        case TIFF_SHORT:
            return At<uint16_t>(field, i);
        case TIFF_LONG:
            return At<uint32_t>(field, i);
        case TIFF_SBYTE:
            return At<int8_t>(field, i);
        case TIFF_SSHORT:
            return At<int16_t>(field, i);
        case TIFF_SLONG:
            return At<int32_t>(field, i);
        case TIFF_FLOAT:
            return At<float>(field, i);
        case TIFF_DOUBLE:
            return At<double>(field, i);
        case TIFF_RATIONAL: {
            const uint32_t below = At<uint32_t>(field, 2 * i + 1);
            // A fraction is two numbers side by side: 1 and 250 give 0.004, and item 1 starts at
            // number 2. A denominator of 0 gives 0, not infinity.
            return below ? static_cast<double>(At<uint32_t>(field, 2 * i)) / below : 0;
        }
        case TIFF_SRATIONAL: {
            const int32_t below = At<int32_t>(field, 2 * i + 1);
            return below ? static_cast<double>(At<int32_t>(field, 2 * i)) / below : 0;
        }
        default:
            return At<uint8_t>(field, i);
    }
}

template <class Number>
void SetArray(TIFF* tiff, const TIFFField* kind, const ExifField& field) {
    std::vector<Number> numbers(field.count);
    for (size_t i = 0; i < numbers.size(); ++i) numbers[i] = static_cast<Number>(ValueOf(field, i));
    // TIFFSetField is variadic and cannot check its arguments. Some tags take the array alone,
    // others a count before it, whose width depends on the tag; the wrong form would make libtiff
    // misread what follows.
    if (!TIFFFieldPassCount(kind))
        TIFFSetField(tiff, field.tag, numbers.data());
    else if (TIFFFieldWriteCount(kind) == TIFF_VARIABLE2)
        TIFFSetField(tiff, field.tag, static_cast<uint32_t>(numbers.size()), numbers.data());
    else
        TIFFSetField(tiff, field.tag, static_cast<int>(numbers.size()), numbers.data());
}

// Takes a field over into the directory being written, if that knows such a field.
void SetField(TIFF* tiff, const ExifField& field) {
    // The lookup depends on the current directory, so EXIF tags are found only after
    // TIFFCreateEXIFDirectory.
    const TIFFField* kind = TIFFFindField(tiff, field.tag, TIFF_ANY);
    if (!kind) return;
    const TIFFDataType type = TIFFFieldDataType(kind);
    const int count = TIFFFieldWriteCount(kind);  // negative: any
    if (type == TIFF_ASCII) {
        // c_str() ends the text with a zero even where the field's data has none.
        if (field.type == TIFF_ASCII) TIFFSetField(tiff, field.tag, field.data.c_str());
        return;
    }
    // With a fixed count libtiff reads that many numbers without learning the array's length, so
    // any other count is refused.
    if (field.type == TIFF_ASCII || (count > 0 && field.count != static_cast<uint32_t>(count)) ||
        (count < 0 && count != TIFF_VARIABLE2 && field.count > 65535))
        return;
    const bool fraction = type == TIFF_RATIONAL || type == TIFF_SRATIONAL;
    if (count == 1 && fraction) {
        TIFFSetField(tiff, field.tag, ValueOf(field, 0));
    } else if (count == 1) {
        // Goes through int64_t, as a negative double must not be converted straight to an unsigned
        // type: -1 becomes 4294967295, whose low bits are -1 again in a signed field.
        TIFFSetField(tiff, field.tag, static_cast<uint32_t>(static_cast<int64_t>(ValueOf(field, 0))));
    } else if (fraction) {
        // libtiff takes the fractions of some tags as doubles and of others as floats; the size it
        // reports tells which.
        TIFFFieldSetGetSize(kind) == 8 ? SetArray<double>(tiff, kind, field) : SetArray<float>(tiff, kind, field);
    } else if (type == TIFF_SHORT) {
        SetArray<uint16_t>(tiff, kind, field);
    } else if (type == TIFF_LONG) {
        SetArray<uint32_t>(tiff, kind, field);
    } else {
        SetArray<uint8_t>(tiff, kind, field);
    }
}

void WritePixels(TIFF* tiff, const Document& document) {
    // Aims at strips of up to 1 MiB. A pixel takes 6 bytes, so 6000 columns make rows of 36000
    // bytes and strips of 1048576 / 36000 = 29 rows. A longer row than that still gets a strip of
    // its own. The width must be at least 1.
    const uint32_t rowsAStrip = std::max<uint32_t>(1, (1 << 20) / (document.width * 6));
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, document.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, document.height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 16);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 3);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_NONE);
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, rowsAStrip);
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 300.0);
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, 300.0);
    if (!document.profile.empty())
        TIFFSetField(tiff, TIFFTAG_ICCPROFILE, static_cast<uint32_t>(document.profile.size()), document.profile.data());
    const size_t line = size_t{3} * document.width;
    std::vector<uint16_t> samples(rowsAStrip * line);
    for (uint32_t first = 0, strip = 0; first < document.height; first += rowsAStrip, ++strip) {
        // The last strip may be shorter: 100 rows at 29 a strip leave 13 for the fourth.
        const uint32_t rows = std::min(rowsAStrip, document.height - first);
        for (uint32_t row = 0; row < rows; ++row) document.readRow(first + row, samples.data() + row * line);
        const auto bytes = static_cast<tmsize_t>(rows * line * 2);
        Require([&] { return TIFFWriteEncodedStrip(tiff, strip, samples.data(), bytes) == bytes; });
    }
}

// Who took the picture with what goes into the main directory, all else about the capture into one of its own.
bool WriteExif(TIFF* tiff, std::span<const uint8_t> exif) {
    ForEachField(exif, ExifDirectory::Main, [&](const ExifField& field) {
        for (uint16_t tag : {TIFFTAG_IMAGEDESCRIPTION, TIFFTAG_MAKE, TIFFTAG_MODEL, TIFFTAG_DATETIME, TIFFTAG_ARTIST,
                             TIFFTAG_COPYRIGHT})
            if (field.tag == tag) SetField(tiff, field);
    });
    uint64_t place = 0;
    // The offset of the EXIF directory is known only once that is written, and by then the main
    // one is already in the file. So the main directory goes first with 0 in this entry, is loaded
    // again as directory 0 and gets the real offset, which the flush in SaveDocument stores.
    TIFFSetField(tiff, TIFFTAG_EXIFIFD, place);  // room for it
    // The two calls report differently: TIFFWriteDirectory answers 0 for failure,
    // TIFFCreateEXIFDirectory 0 for success.
    bool written = TIFFWriteDirectory(tiff) && TIFFCreateEXIFDirectory(tiff) == 0;
    if (written) TIFFSetField(tiff, EXIFTAG_EXIFVERSION, "0230");  // unless the camera says another
    if (written) ForEachField(exif, ExifDirectory::Exif, [&](const ExifField& field) { SetField(tiff, field); });
    return written && TIFFWriteCustomDirectory(tiff, &place) && TIFFSetDirectory(tiff, 0) &&
           TIFFSetField(tiff, TIFFTAG_EXIFIFD, place);
}

// Gives the file the first name that is free.
std::string MoveToNewName(UnfinishedFile& file, const fs::path& path) {
    fs::path name = path;
    for (int i = 2;; ++i) {
        const std::error_code error = file.MoveTo(name);
        if (!error) return name;
        // Only a taken name is worth another try; any other error ends the loop.
        if (error != std::errc::file_exists) throw std::runtime_error(WhyNotWritten(error));
        // Built from `path`, not from the last attempt, so photo-2.tif is followed by photo-3.tif
        // and not by photo-2-3.tif.
        name.replace_filename(path.stem().string() + "-" + std::to_string(i) + path.extension().string());
    }
}

}  // namespace

std::string WhyNotWritten(const std::error_code& error) {
    return error == std::errc::no_space_on_device ? "the disk is full" : error.message();
}

std::string SaveDocument(const Document& document, const std::string& path) try {
    // Declared before `tiff`, so that when a step throws, the TIFF is closed before this object
    // goes.
    UnfinishedFile file(fs::path(path).parent_path());
    // Without handlers libtiff prints nothing of its own. This holds for the whole process, not
    // just for this file.
    TIFFSetWarningHandler(nullptr);
    TIFFSetErrorHandler(nullptr);
    std::unique_ptr<TIFF, void (*)(TIFF*)> tiff(Open(file), TIFFClose);
    WritePixels(tiff.get(), document);
    if (!document.exif.empty())
        Require([&] { return WriteExif(tiff.get(), document.exif); },
                "what is known of the capture could not be added");
    Require([&] { return TIFFFlush(tiff.get()) == 1; });
    // Comes after the flush, when libtiff has handed over its data, and before the close, as it
    // needs the open descriptor.
    if (const std::error_code error = WaitForDisk(TIFFFileno(tiff.get())))
        throw std::runtime_error(WhyNotWritten(error));
    tiff.reset();
    return MoveToNewName(file, path);
} catch (const std::runtime_error& error) {
    // The locals are already destroyed here, but the parameters can still be used. Other
    // exceptions, such as std::bad_alloc, pass through unchanged.
    throw std::runtime_error(path + " cannot be written: " + error.what());
}
