/*
 * Checks the surface that hands out one block of memory piece by piece to labelled objects.
 * Objects are placed one behind the other; when one goes, those behind it move down, so a pointer
 * to their data has to be looked up again. Between requests the order is RemoveAllReferences, then
 * IsOnSurface for what is still needed, then CompressSurface, which drops the rest.
 */
#include "Library/lib_ImageProc/Src/stSurfacePointer.h"

#include <gtest/gtest.h>

#include <cstring>

#include "Library/lib_Util/Src/FException.h"

namespace {

constexpr uint32_t kSlack = stSurfacePointer::kSlack;

// The surface works in memory that the fixture owns. The vector is declared first and so outlives
// the surface.
class Surface : public testing::Test {
protected:
    Surface() : memory(400000) {
        surface.SetBlocK(memory.data());
        surface.SetMemorySize(static_cast<uint32_t>(memory.size()));
    }
    void Add(const char* label, uint32_t size, unsigned char content) {
        // The address has to be taken before AddBlock, which moves the free block on behind the
        // new object.
        unsigned char* place = surface.GetBlock();
        surface.AddBlock(size, stSurfaceObject(label, 3, 4));
        std::memset(place, content, size);
    }
    // The label has to be on the surface: for others FindObject answers a null pointer, which
    // would be read here.
    unsigned char ContentOf(const char* label) { return *surface.FindObject(stSurfaceObject(label, 0, 0)).m_pData; }
    std::string Labels() {
        std::string labels;
        for (const stSurfaceObject& object : surface.GetObjects()) labels += object.m_usLabel.GetASCIIString();
        return labels;
    }

    std::vector<unsigned char> memory;
    stSurfacePointer surface;
};

TEST_F(Surface, PlacesObjectsOneBehindTheOtherWithSlack) {
    Add("a", 1000, 1);
    EXPECT_EQ(surface.GetBlock(), memory.data() + 1000 + kSlack);
    EXPECT_EQ(surface.GetBlockSize(), memory.size() - 1000 - kSlack);
    uint32_t free = surface.GetBlockSize();
    // A block fits while it leaves more than kSlack bytes free. 1 << 32 would become 0 in 32 bits
    // and seem to fit.
    EXPECT_TRUE(surface.HaveSpace(free - kSlack - 1));
    EXPECT_FALSE(surface.HaveSpace(free - kSlack));
    EXPECT_FALSE(surface.HaveSpace(uint64_t{1} << 32));
    EXPECT_THROW(surface.AddBlock(free - kSlack + 1, stSurfaceObject("b", 0, 0)), FException);
}

TEST_F(Surface, FindsByLabelAndSizeOrByLabelAlone) {
    Add("a", 10, 1);
    EXPECT_TRUE(surface.FindObject(stSurfaceObject("a", 3, 4)).m_pData);
    EXPECT_FALSE(surface.FindObject(stSurfaceObject("a", 3, 5)).m_pData);
    EXPECT_TRUE(surface.FindObject(stSurfaceObject("a", 0, 0)).m_pData);
    EXPECT_FALSE(surface.FindObject(stSurfaceObject("A", 0, 0)).m_pData);
}

// Each starts at a multiple of 8.
TEST_F(Surface, ClosesGapsWhereverTheyOpen) {
    // The 197 bytes of b take up 200. Once a is gone, b and c move to the front with their
    // contents, and 200 + 296 bytes and two slacks are in use.
    Add("a", 100, 1);
    Add("b", 197, 2);
    Add("c", 296, 3);
    surface.RemoveRefnBlock("a");
    EXPECT_EQ(Labels(), "bc");
    EXPECT_EQ(ContentOf("b"), 2);
    EXPECT_EQ(ContentOf("c"), 3);
    EXPECT_EQ(surface.GetBlock(), memory.data() + 200 + 296 + 2 * kSlack);

    surface.RemoveBlock("b");  // not the last one
    EXPECT_EQ(Labels(), "bc");
    surface.RemoveReference("c");
    surface.RemoveBlock("c");
    EXPECT_EQ(Labels(), "b");
    EXPECT_EQ(surface.GetBlockSize(), memory.size() - 200 - kSlack);
}

// One request ends, the next marks what it needs, the rest makes room.
TEST_F(Surface, KeepsFromRequestToRequestWhatIsMarked) {
    for (const char* label : {"a", "b", "c", "d"}) Add(label, 96, static_cast<unsigned char>(label[0]));
    // This sets the free block back to the start but leaves the objects where they are, so they
    // can still be found. IsOnSurface does more than ask: it marks b and d to be kept.
    surface.RemoveAllReferences();
    EXPECT_EQ(surface.GetBlock(), memory.data());
    EXPECT_TRUE(surface.IsOnSurface(stSurfaceObject("b", 0, 0)));
    EXPECT_TRUE(surface.IsOnSurface(stSurfaceObject("d", 3, 4)));
    surface.CompressSurface();
    EXPECT_EQ(Labels(), "bd");
    EXPECT_EQ(ContentOf("b"), 'b');
    EXPECT_EQ(ContentOf("d"), 'd');
    EXPECT_EQ(surface.GetBlock(), memory.data() + 2 * (96 + kSlack));

    // The marks last for one round; with none set, everything goes.
    surface.RemoveAllReferences();
    surface.CompressSurface();
    EXPECT_EQ(Labels(), "");
    EXPECT_EQ(surface.GetBlockSize(), memory.size());
}

TEST_F(Surface, TellsWhichTablesWent) {
    for (const char* label : {"Tone", "Gamma", "Stage4Temp"}) Add(label, 10, 1);
    surface.RemoveAllReferences();
    // Called for its mark alone, which keeps Tone. Gamma goes and sets its flag, Stage4Temp goes
    // without one, and tables that were never there leave theirs false.
    surface.IsOnSurface(stSurfaceObject("Tone", 0, 0));
    bool tone = false, editor = false, rtnx = false, gamma = false, ungamma = false;
    surface.CompressSurfaceLUT(tone, editor, rtnx, gamma, ungamma);
    EXPECT_EQ(Labels(), "Tone");
    EXPECT_TRUE(gamma && !tone && !editor && !rtnx && !ungamma);
}

}  // namespace
