/*
 * Turns picture files of several formats into 16-bit RGB pixels. ReadPicture chooses the reader by
 * the first bytes, not by the file's name. Three readers let a library decode to 8 bits a channel
 * and widen the result in FromBytes; ReadPixmap parses the file itself and keeps the finer steps
 * of 16-bit samples. Failures are thrown as half sentences, which ReadPicture completes with the
 * path.
 */
#include "tools/camera/PictureFile.h"

#include <png.h>
#include <tiffio.h>
#include <turbojpeg.h>

#include <fstream>
#include <iterator>
#include <memory>
#include <stdexcept>
#include <string_view>

namespace {

// `step` bytes a pixel, of which the first three count.
PictureFile FromBytes(int columns, int rows, const uint8_t* bytes, int step) {
    PictureFile picture{columns, rows, {}};
    // Starting with a size_t keeps the product from being computed as int, which large pictures
    // would overflow.
    picture.pixels.resize(size_t{1} * columns * rows);
    for (auto& pixel : picture.pixels) {
        // 257 repeats the byte in both halves, so 255 becomes exactly 65535 and 128 becomes 32896.
        for (int c = 0; c < 3; ++c) pixel[c] = bytes[c] * 257;
        bytes += step;
    }
    return picture;
}

PictureFile ReadPng(const std::string& file) {
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, file.data(), file.size())) throw std::runtime_error(image.message);
    // Must be set before PNG_IMAGE_SIZE, which computes the buffer from the format.
    image.format = PNG_FORMAT_RGB;
    std::vector<uint8_t> bytes(PNG_IMAGE_SIZE(image));
    // Without a background colour libpng blends transparent pixels onto the buffer, which is
    // zeroed, so they darken towards black.
    if (!png_image_finish_read(&image, nullptr, bytes.data(), 0, nullptr)) throw std::runtime_error(image.message);
    return FromBytes(image.width, image.height, bytes.data(), 3);
}

PictureFile ReadJpeg(const std::string& file) {
    std::unique_ptr<void, int (*)(void*)> reader(tjInitDecompress(), tjDestroy);
    auto data = reinterpret_cast<const unsigned char*>(file.data());
    int columns, rows, sampling, space;
    if (tjDecompressHeader3(reader.get(), data, file.size(), &columns, &rows, &sampling, &space))
        throw std::runtime_error(tjGetErrorStr2(reader.get()));
    std::vector<uint8_t> bytes(size_t{3} * columns * rows);
    // A pitch of 0 means rows without padding, as FromBytes expects them.
    if (tjDecompress2(reader.get(), data, file.size(), bytes.data(), columns, 0, rows, TJPF_RGB, 0))
        throw std::runtime_error(tjGetErrorStr2(reader.get()));
    return FromBytes(columns, rows, bytes.data(), 3);
}

PictureFile ReadTiff(const std::string& path) {
    // Holds for the whole process, not just for this file.
    TIFFSetWarningHandler(nullptr);
    std::unique_ptr<TIFF, void (*)(TIFF*)> tiff(TIFFOpen(path.c_str(), "r"), TIFFClose);
    uint32_t columns = 0, rows = 0;
    if (!tiff || !TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &columns) ||
        !TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &rows) || columns > 65535 || rows > 65535)
        throw std::runtime_error("it has no size");
    std::vector<uint32_t> pixels(size_t{1} * columns * rows);
    // The top row must be asked for, as libtiff otherwise puts the bottom row first.
    if (!TIFFReadRGBAImageOriented(tiff.get(), columns, rows, pixels.data(), ORIENTATION_TOPLEFT))
        throw std::runtime_error("its pixels cannot be read");
    // libtiff packs red into the lowest byte, so in little-endian memory the order is red, green,
    // blue, alpha; the step of 4 skips alpha.
    return FromBytes(columns, rows, reinterpret_cast<const uint8_t*>(pixels.data()), 4);
}

PictureFile ReadPixmap(std::ifstream& file) {
    int64_t header[3] = {};  // columns, rows, largest value
    file.ignore(2);
    // Comment lines may precede any of the three numbers. A failed read leaves the stream failed,
    // which the check below catches.
    for (int64_t& number : header) {
        while ((file >> std::ws).peek() == '#') file.ignore(1 << 20, '\n');
        file >> number;
    }
    // Exactly one whitespace character ends the header. Skipping more could swallow samples that
    // look like whitespace.
    file.get();
    const int64_t columns = header[0], rows = header[1], largest = header[2];
    if (!file || columns < 1 || rows < 1 || columns > 65535 || rows > 65535 || largest < 1 || largest > 65535)
        throw std::runtime_error("its header makes no sense");
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    const size_t width = largest > 255 ? 2 : 1;
    PictureFile picture{static_cast<int>(columns), static_cast<int>(rows), {}};
    if (bytes.size() < columns * rows * 3 * width) throw std::runtime_error("it ends too early");
    picture.pixels.resize(columns * rows);
    const auto* at = reinterpret_cast<const uint8_t*>(bytes.data());
    for (auto& pixel : picture.pixels)
        for (uint16_t& sample : pixel) {
            const int64_t value = width == 1 ? at[0] : at[0] << 8 | at[1];
            // Samples above the stated maximum count as white. The 64-bit type is needed, as 65535
            // * 65535 exceeds an int.
            sample = std::min(value, largest) * 65535 / largest;
            at += width;
        }
    return picture;
}

}  // namespace

PictureFile ReadPicture(const std::string& path) try {
    std::ifstream file(path, std::ios::binary);
    char start[4] = {};
    file.read(start, sizeof start);
    // Files of fewer than four bytes end here too.
    if (!file) throw std::runtime_error("there is no such file, or it is empty");
    const std::string_view magic(start, sizeof start);
    // The pixmap reader and the string below both need the file from its start.
    file.seekg(0);
    if (magic.starts_with("P6")) return ReadPixmap(file);
    if (magic.starts_with("II") || magic.starts_with("MM")) return ReadTiff(path);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    if (magic == "\x89PNG") return ReadPng(bytes);
    if (magic.starts_with("\xFF\xD8")) return ReadJpeg(bytes);
    throw std::runtime_error("it is no PNG, JPEG, TIFF or portable pixmap");
} catch (const std::runtime_error& error) {
    throw std::runtime_error(path + " cannot be read: " + error.what());
}
