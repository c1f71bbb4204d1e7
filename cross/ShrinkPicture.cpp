#include "cross/ShrinkPicture.h"

#include <algorithm>
#include <new>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/Lanes.h"

namespace {

// What a row or column adds to a mean that lies over it. Where two means meet within it, each has its share.
struct Share {
    int source;
    float part;  // of the mean
    bool last;   // the mean is complete
};

// Counts in steps of which `to` make a source and `from` a mean.
std::vector<Share> SharesOf(int from, int to) {
    std::vector<Share> shares;
    shares.reserve(static_cast<size_t>(from) + static_cast<size_t>(to));
    int64_t begin = 0, meanEnd = from;
    for (int source = 0; source < from; ++source) {
        const int64_t sourceEnd = (int64_t{source} + 1) * to;
        while (begin < sourceEnd) {
            const int64_t end = std::min(sourceEnd, meanEnd);
            shares.push_back({source, static_cast<float>(end - begin) / static_cast<float>(from), end == meanEnd});
            if (end == meanEnd) meanEnd += from;
            begin = end;
        }
    }
    return shares;
}

void AddRow(const uint8_t* __restrict row, float part, int samples, float* __restrict sums) {
    for (int i = 0; i < samples; ++i) sums[i] += part * row[i];
}

// Reads one sample behind the row.
void ShrinkRow(const float* row, const std::vector<Share>& columns, uint8_t* target) {
    constexpr Float4 rounding = {0.5f, 0.5f, 0.5f};
    constexpr Int4 opaque = {0, 0, 0, 255};
    Float4 mean = rounding;
    for (const Share& column : columns) {
        mean += column.part * LoadFloat4(row + 3 * column.source);
        if (!column.last) continue;
        StoreSamples(target, __builtin_convertvector(mean, Int4) | opaque);
        target += 4;
        mean = rounding;
    }
}

void CopyRow(const uint8_t* row, int columns, QRgb* target) {
    for (int x = 0; x < columns; ++x, row += 3) target[x] = qRgb(row[2], row[1], row[0]);
}

}  // namespace

QImage ShrinkPicture(const uint8_t* pixels, int rowBytes, QSize from, QSize to) {
    QImage picture(to, QImage::Format_RGB32);
    if (picture.isNull()) throw std::bad_alloc();
    if (to == from) {
        for (int y = 0; y < to.height(); ++y) {
            CopyRow(pixels + int64_t{y} * rowBytes, to.width(), reinterpret_cast<QRgb*>(picture.scanLine(y)));
        }
        return picture;
    }

    const std::vector<Share> columns = SharesOf(from.width(), to.width());
    const int samples = 3 * from.width();
    std::vector<float> sums(static_cast<size_t>(samples) + 1);
    int y = 0;
    for (const Share& row : SharesOf(from.height(), to.height())) {
        AddRow(pixels + int64_t{row.source} * rowBytes, row.part, samples, sums.data());
        if (!row.last) continue;
        ShrinkRow(sums.data(), columns, picture.scanLine(y++));
        std::ranges::fill(sums, 0.0f);
    }
    return picture;
}
