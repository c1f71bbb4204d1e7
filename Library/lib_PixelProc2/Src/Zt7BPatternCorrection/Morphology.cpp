/*
 * Works out each mask pixel from its neighbours in a source map. ForMembers turns an element into
 * a list of offsets once and asks a test at each pixel within reach, while ForCross does the same
 * for the fixed cross of five. Closing chains a dilation, a copy back and an erosion. Source and
 * target of a dilation or erosion must not share memory, as later pixels would then read results
 * in place of the source.
 */
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/Morphology.h"

#include <algorithm>
#include <vector>

using Mask = FPixmapTemplate<FPixelClass8Mono>;

// Sets the pixels of `target` that the element does not reach beyond to `isSet(pixel, offsets)`: a pixel of the source,
// and where the members lie from there.
template <class Pixel, class IsSet>
static void ForMembers(const FPixmapTemplate<Pixel>& source, const FPixmapTemplate<Pixel>& target,
                       const StructuringElement& element, const IsSet& isSet) {
    // A width of 5 reaches 2 to either side. A width of 4 reaches 1, so its fourth column is not
    // read.
    const int reachX = (element.width - 1) / 2, reachY = (element.height - 1) / 2;
    // The step between rows in pixels, which may be more than the columns.
    const auto line = source.GetBytesPerLine() / static_cast<int>(sizeof(Pixel));
    std::vector<ptrdiff_t> offsets;
    for (int y = -reachY; y <= reachY; ++y) {
        // Points at the middle of the element's row, so that x may be negative: in a 5 x 3 element
        // the middle row starts from index 7.
        const int* members = element.members.data() + ptrdiff_t{y + reachY} * element.width + reachX;
        for (int x = -reachX; x <= reachX; ++x)
            if (members[x] > 0) offsets.push_back(ptrdiff_t{y} * line + x);
    }
    // Within these limits no offset leaves the map. A map smaller than the element is left as it
    // was.
    for (int y = reachY; y < source.GetRows() - reachY; ++y)
        for (int x = reachX; x < source.GetCols() - reachX; ++x)
            *target.PixelAt(x, y) = isSet(source.PixelAt(x, y), offsets);
}

template <class Pixel>
void ImageDilate(const FPixmapTemplate<Pixel>& source, FPixmapTemplate<Pixel>& target,
                 const StructuringElement& element) {
    ForMembers(source, target, element, [](const Pixel* pixel, const std::vector<ptrdiff_t>& members) {
        // The middle counts only if it is a member. An element without members clears all that is
        // written.
        return std::ranges::any_of(members, [pixel](ptrdiff_t offset) { return pixel[offset] > 0; });
    });
}

template <class Pixel>
void ImageErode(const FPixmapTemplate<Pixel>& source, FPixmapTemplate<Pixel>& target,
                const StructuringElement& element) {
    ForMembers(source, target, element, [](const Pixel* pixel, const std::vector<ptrdiff_t>& members) {
        // Here the middle must be set even if it is no member, so erosion never sets a pixel that
        // was clear.
        return *pixel > 0 && std::ranges::all_of(members, [pixel](ptrdiff_t offset) { return pixel[offset] > 0; });
    });
}

template <class Pixel>
static void Copy(const FPixmapTemplate<Pixel>& from, const FPixmapTemplate<Pixel>& to) {
    for (int y = 0; y < from.GetRows(); ++y) std::copy_n(from.GetRowPtr(y), from.GetCols(), to.GetRowPtr(y));
}

template <class Pixel>
void ImageClose(FPixmapTemplate<Pixel>& first, FPixmapTemplate<Pixel>& second, const StructuringElement& element) {
    ImageDilate(first, second, element);
    // This copies the border too, which the dilation did not write. The erosion reads it next to
    // the edge, so the border of `second` must hold sensible values before the call. With zeros
    // there and three members in a row, 0010100 grows to 0111110 and shrinks to 0011100.
    Copy(second, first);
    ImageErode(first, second, element);
}

template <class Pixel>
void ImageClean(FPixmapTemplate<Pixel>& map) {
    // Such a pixel has no neighbour that changes, so it does not matter that the rows above are done.
    const int cols = map.GetCols();
    for (int y = 1; y < map.GetRows() - 1; ++y) {
        const Pixel *above = map.GetRowPtr(y - 1), *below = map.GetRowPtr(y + 1);
        // The loop reads its own row from this copy and so never reads what it writes.
        const std::vector<Pixel> row(map.GetRowPtr(y), map.GetRowPtr(y) + cols);
        Pixel* to = map.GetRowPtr(y);
        for (int x = 1; x < cols - 1; ++x) {
            const Pixel *a = above + x, *own = &row[static_cast<size_t>(x)], *b = below + x;
            // Joined without branches, and the pixel itself does not count. Two pixels that touch
            // keep each other.
            const bool neighbours = (a[-1] > 0) | (a[0] > 0) | (a[1] > 0) | (own[-1] > 0) | (own[1] > 0) | (b[-1] > 0) |
                                    (b[0] > 0) | (b[1] > 0);
            const auto v = own->v;
            // A pixel that stays keeps its value and is not turned into 1.
            to[x].v = neighbours ? v : 0;
        }
    }
}

// The templates are defined here and not in the header, so a further pixel type needs its own line
// below to link.
#define FOR(Pixel)                                                                                                \
    template void ImageClean(FPixmapTemplate<Pixel>&);                                                            \
    template void ImageDilate(const FPixmapTemplate<Pixel>&, FPixmapTemplate<Pixel>&, const StructuringElement&); \
    template void ImageErode(const FPixmapTemplate<Pixel>&, FPixmapTemplate<Pixel>&, const StructuringElement&);  \
    template void ImageClose(FPixmapTemplate<Pixel>&, FPixmapTemplate<Pixel>&, const StructuringElement&)
FOR(FPixelClass8Mono);
FOR(FPixelClassFlt32Mono);

// Sets the pixels inside the border to `combine` of the pixel and its four direct neighbours, each 1 or 0.
template <class Combine>
static void ForCross(const Mask& source, const Mask& target, const Combine& combine) {
    // The cross reaches one pixel, so the outermost rows and columns of the target keep what they
    // held.
    for (int y = 1; y < source.GetRows() - 1; ++y) {
        const FPixelClass8Mono *above = source.GetRowPtr(y - 1), *row = source.GetRowPtr(y),
                               *below = source.GetRowPtr(y + 1);
        FPixelClass8Mono* to = target.GetRowPtr(y);
        for (int x = 1; x < source.GetCols() - 1; ++x)
            to[x].v = combine(row[x].v != 0, row[x - 1].v != 0, row[x + 1].v != 0, above[x].v != 0, below[x].v != 0);
    }
}

void ImageDilate3x3Cross(const Mask& source, Mask& target) {
    // Folds the five flags into one, 1 if any is set; the erosion below asks for all five.
    ForCross(source, target, [](auto... set) { return (set | ...); });
}

void ImageErode3x3Cross(const Mask& source, Mask& target) {
    ForCross(source, target, [](auto... set) { return (set & ...); });
}

void ImageClose3x3Cross(Mask& first, Mask& second) {
    ImageDilate3x3Cross(first, second);
    // As in ImageClose, the border of `second` comes along and decides the erosion beside it.
    Copy(second, first);
    ImageErode3x3Cross(first, second);
}
