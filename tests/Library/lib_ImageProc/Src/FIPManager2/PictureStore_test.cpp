/*
 * Runs a PictureStore over real memory blocks and checks which pictures can still be had after
 * they were moved off, used up, reworked or handed on to another request. The fixture describes
 * three pictures on surface 1, and Begin and BeginNext play the start of a request and the change
 * to the next one over the same surfaces. Make plays a stage that carves, fills and finishes a
 * picture, and Look brings a picture back and reads its value. The tests run once with six blocks
 * and once with twelve, so pictures that leave their surface have to survive with and without
 * extra surfaces.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/PictureStore.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>

#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_Util/Src/FException.h"

namespace {

// Two colour pictures and what a stage makes of them, on one surface; with and without extra surfaces.
class Store : public testing::TestWithParam<bool> {
protected:
    Store() {
        for (int i = 0; i < 12; ++i) {
            memory[i].resize(1 << 20);
            surfaces[i].SetWindowId(1);
            // All twelve surfaces belong to window 1, but without the parameter the last six get
            // no block. The request below still points to them, so extra surfaces without memory
            // are what the store meets then, not null pointers.
            if (i >= 6 && !GetParam()) continue;
            surfaces[i].SetBlocK(memory[i].data());
            surfaces[i].SetMemorySize(static_cast<uint32_t>(memory[i].size()));
        }
        for (int i = 0; i < 6; ++i) {
            request.m_apWorkSurfaces[i] = &surfaces[i];
            request.m_apExtraSurfaces[i] = &surfaces[6 + i];
        }
        Begin();
    }
    ~Store() override {
        // The body runs before the members are destroyed, so the blocks are still there when the
        // store lets go of them. The cache is reached through a static call and outlives the
        // fixture, so what was moved off into it has to be deleted here or the next test could
        // find it.
        store.Release();
        FICache::Create()->DeleteMemBridge();
    }

    void Place(EImage image, const char* label, FPixmap::Type type, FSize size) {
        // The whole entry is overwritten, so nothing that an earlier request knew about the
        // picture stays in it. The 1 puts every picture on the same surface.
        store[image] = {nullptr, label, label, false, 1, type, size};
    }
    void Begin(bool keeps = true) {
        Place(EImage::Stage1Input, "input", FPixmap::Flt32RGB, FSize(9, 7));
        Place(EImage::Stage1Out, "stage 1", FPixmap::Flt32RGB, FSize(9, 7));
        // 18 by 14 pixels of 6 bytes are 1512 bytes, just as much as the two pictures above take
        // together with 9 by 7 pixels of 12 bytes, 756 each.
        Place(EImage::Stage2BOut, "stage 2B", FPixmap::RGB48, FSize(18, 14));
        store.SetBuffersFromRequest(request);
        store.SetKeeping(keeps, keeps);
        store.FindAll();
        store.CleanSurfaces();
    }
    void BeginNext(bool keeps = true) {
        // The old request lets go first, then the surfaces are told to the store again, and Begin
        // describes the pictures anew. Whatever is found after this was recognised from what the
        // earlier request left behind.
        store.Release();
        store.SetObjectListOnSurface(request, true);
        Begin(keeps);
    }
    void Fill(EImage image, float value) {
        auto* map = store.MapOf<FPixelClassFlt32RGB>(image);
        // Writes 189 floats in one run from the first red sample, which needs a picture of exactly
        // 9 by 7 without gaps between its rows.
        std::fill_n(&map->GetBuffer()->r, 3 * 9 * 7, value);
    }
    void Make(EImage image, float value) {
        // A failed assertion leaves Make only; the test that called it goes on.
        ASSERT_TRUE(store.Carve(image));
        Fill(image, value);
        store.Finish(image);
    }
    // The value that a picture is full of; 0 when it is gone.
    float Look(EImage image) {
        // Looking is not free of effects: Restore may bring the picture back to its surface, so
        // the order of Look calls matters in a test. Mixed contents give -1, which no test fills
        // in.
        if (!store.Restore(image)) return 0;
        const float* samples = &store.MapOf<FPixelClassFlt32RGB>(image)->GetBuffer()->r;
        return std::all_of(samples, samples + 3 * 9 * 7, [&](float s) { return s == *samples; }) ? *samples : -1;
    }

    // Members are destroyed in reverse order, so the store goes first and the blocks that it
    // points into go last.
    std::vector<unsigned char> memory[12];
    stSurfacePointer surfaces[12];
    FIPManagerRequest request;
    PictureStore store;
};
INSTANTIATE_TEST_SUITE_P(, Store, testing::Bool(),
                         [](const auto& extra) { return extra.param ? "TwelveBlocks" : "SixBlocks"; });

TEST_P(Store, HandsFinishedPicturesToTheNextRequest) {
    Make(EImage::Stage1Input, 5);
    ASSERT_TRUE(store.Carve(EImage::Stage1Out));  // its stage never ends
    BeginNext();
    EXPECT_TRUE(store[EImage::Stage1Input].m_bFound);
    EXPECT_FALSE(store[EImage::Stage1Out].m_bFound);
    EXPECT_EQ(Look(EImage::Stage1Input), 5);
    EXPECT_EQ(Look(EImage::Stage1Out), 0);
    EXPECT_TRUE(store.IsInPlace());
}

TEST_P(Store, BringsBackWhatItMovedOff) {
    Make(EImage::Stage1Input, 5);
    Make(EImage::Stage1Out, 6);
    store.MoveOff(EImage::Stage1Input);
    EXPECT_FALSE(store.IsOnItsSurface(EImage::Stage1Input));
    EXPECT_EQ(Look(EImage::Stage1Out), 6);
    EXPECT_EQ(Look(EImage::Stage1Input), 5);

    // Without keeping, only what was there before the request stays.
    BeginNext(false);
    // The 5 was there before this request and comes back after it is moved off. The 7 is made
    // within the request, so moving it off loses it, and the 6 of the request before must not turn
    // up in its place: Look gives 0.
    store.MoveOff(EImage::Stage1Input);
    Make(EImage::Stage1Out, 7);
    store.MoveOff(EImage::Stage1Out);
    EXPECT_EQ(Look(EImage::Stage1Input), 5);
    EXPECT_EQ(Look(EImage::Stage1Out), 0);
}

TEST_P(Store, ForgetsAPictureThatIsMadeAnew) {
    Make(EImage::Stage1Input, 5);
    store.MoveOff(EImage::Stage1Input);
    // A copy with 5 exists elsewhere by now. Making the picture again has to outdate that copy, or
    // the last Look would bring back 5 instead of 6.
    Make(EImage::Stage1Input, 6);
    store.MoveOff(EImage::Stage1Input);
    EXPECT_EQ(Look(EImage::Stage1Input), 6);
}

TEST_P(Store, KeepsWhatAStageUsesUp) {
    for (bool ends : {true, false}) {
        Make(EImage::Stage1Input, 5);
        // Consume announces that the stage will overwrite its input, and the 99 plays that. The 5
        // has to be kept before this, whether the stage ends properly or the request is released
        // in the middle of it.
        store.Consume(EImage::Stage1Input);
        Fill(EImage::Stage1Input, 99);
        ends ? store.FinishStage() : store.Release();
        EXPECT_FALSE(store.IsOnItsSurface(EImage::Stage1Input));
        EXPECT_EQ(Look(EImage::Stage1Input), 5);
        BeginNext();
        // Takes the picture out again, so that the second round doesn't start with what the first
        // one left.
        store.Remove(EImage::Stage1Input);
    }
}

TEST_P(Store, TrustsNoPictureThatAStageHasNotFinishedChanging) {
    Make(EImage::Stage1Input, 5);
    // No Finish follows, so the contents may be half changed, and the next request must not find
    // the picture although its memory is still there.
    store.Rework(EImage::Stage1Input);
    BeginNext();
    EXPECT_EQ(Look(EImage::Stage1Input), 0);
}

TEST_P(Store, FindsAPictureThatAStageHasMadeSmaller) {
    store[EImage::Stage1Input].m_szImage = FSize(12, 10);
    ASSERT_TRUE(store.Carve(EImage::Stage1Input));
    auto& map = *store.MapOf<FPixelClassFlt32RGB>(EImage::Stage1Input);
    // The reference is to the store's own map, so this shrinks the picture in place, from 12 by 10
    // to 9 by 7 over the same buffer. The entry learns of it with TakeNewSize, and only then does
    // it agree with the 9 by 7 that BeginNext asks for.
    map = {map.GetBuffer(), 9, 7};
    Fill(EImage::Stage1Input, 5);
    store.FinishStage();
    store.TakeNewSize(EImage::Stage1Input);
    BeginNext();
    EXPECT_TRUE(store[EImage::Stage1Input].m_bFound);
    store.MoveOff(EImage::Stage1Input);
    EXPECT_EQ(Look(EImage::Stage1Input), 5);
}

TEST_P(Store, LaysAnOutputOverItsInputs) {
    Make(EImage::Stage1Out, 6);
    Make(EImage::Stage1Input, 5);
    // Copies of the maps, so the old places can still be read once the output lies over them.
    const FPixmapTemplate<FPixelClassFlt32RGB> views[] = {*store.MapOf<FPixelClassFlt32RGB>(EImage::Stage1Input),
                                                          *store.MapOf<FPixelClassFlt32RGB>(EImage::Stage1Out)};
    const uint32_t free = surfaces[1].GetBlockSize();
    ASSERT_TRUE(store.CarveOver(EImage::Stage2BOut, EImage::Stage1Input, EImage::Stage1Out));
    for (int x = 0; x < 9; ++x) {
        EXPECT_EQ(views[0].PixelAt(x, 6)->b, 5);
        EXPECT_EQ(views[1].PixelAt(x, 0)->r, 6);
    }
    // Nobody else is given the memory of the two while they are read.
    const MEM_INFO behind = store.Lend(1, "work", free / 2);
    // Row 7 is one past the last row of a picture with rows 0 to 6, so lent memory has to start at
    // or behind the end of both inputs. A null start would fail here too.
    EXPECT_GE(behind.m_pStart, static_cast<void*>(views[0].GetRowPtr(7)));
    EXPECT_GE(behind.m_pStart, static_cast<void*>(views[1].GetRowPtr(7)));
    store.FinishStage();
    EXPECT_EQ(Look(EImage::Stage1Input), 5);
    EXPECT_EQ(Look(EImage::Stage1Out), 6);
}

TEST_P(Store, EmptiesOneSurface) {
    Make(EImage::Stage1Input, 5);
    store.MoveOff(EImage::Stage1Input);
    BeginNext();
    Make(EImage::Stage1Out, 6);
    store.Lend(1, "work", 100);
    const unsigned char* behind = &memory[1].back();
    // Marks the last byte of the block, far behind the pictures and the 100 bytes lent, to see
    // whether the reset clears the block to its very end.
    memory[1].back() = 99;
    // The surfaces are numbered 0 to 11, so 12 is one past the last and must change nothing.
    store.ResetBuffer(request, 12);
    EXPECT_EQ(Look(EImage::Stage1Out), 6);
    store.ResetBuffer(request, 1);
    EXPECT_EQ(*behind, 0);
    EXPECT_EQ(Look(EImage::Stage1Out), 0);
    EXPECT_TRUE(store[EImage::Stage1Input].m_bFound);
    store.FinishStage();

    // On the extra surface, if there is one.
    store.ResetBuffer(request, 6);
    // Surface 6 is the first extra one. With twelve blocks the picture that was moved off lived
    // there and is lost; with six it is kept elsewhere and still gives 5.
    EXPECT_EQ(store[EImage::Stage1Input].m_bFound, !GetParam());
    EXPECT_EQ(Look(EImage::Stage1Input), GetParam() ? 0 : 5);
}

TEST_P(Store, LoadsAPictureAgain) {
    Make(EImage::Stage1Input, 5);
    store.Save(EImage::Stage1Input);
    Fill(EImage::Stage1Input, 99);
    FICacheObject* object = store[EImage::Stage1Input].m_pObj;
    // The size goes in as rows, then columns. A surface without memory and a wrong number of rows
    // are refused, and a refusal leaves the 99 on the surface as it is.
    EXPECT_FALSE(store.LoadObject(stSurfacePointer(), object, FPixmap::Flt32RGB, 7, 9));
    EXPECT_FALSE(store.LoadObject(surfaces[5], object, FPixmap::Flt32RGB, 8, 9));
    EXPECT_EQ(Look(EImage::Stage1Input), 99);
    EXPECT_TRUE(store.LoadObject(surfaces[5], object, FPixmap::Flt32RGB, 7, 9));
    EXPECT_EQ(Look(EImage::Stage1Input), 5);
    EXPECT_TRUE(store.IsInPlace());
}

TEST_P(Store, PrintsKnownPixelsOnly) {
    Make(EImage::Stage1Input, 5);
    PictureStore::PrintObject(nullptr, "");
    PictureStore::PrintObject(store[EImage::Stage1Input].m_pObj, "");
    Place(EImage::Stage2BSharpL, "sharp-L", FPixmap::SRGB48, FSize(9, 7));
    ASSERT_TRUE(store.Carve(EImage::Stage2BSharpL));
    EXPECT_THROW(PictureStore::PrintObject(store[EImage::Stage2BSharpL].m_pObj, ""), FException);
}

// Other managers work with the same cache.
TEST_P(Store, LetsGoOfItsOwnPicturesOnly) {
    Make(EImage::Stage1Input, 5);
    const auto item = std::make_shared<int>();
    store[EImage::Stage1Input].m_pObj->Keep(item);
    PictureStore().Release();
    // One count is the test's own and one is the object's. Another store's Release must not touch
    // the object; this store's own Release drops its share and leaves one.
    EXPECT_EQ(item.use_count(), 2);
    store.Release();
    EXPECT_EQ(item.use_count(), 1);
}

TEST_P(Store, LendsWhatIsFree) {
    // 2 MiB can't come out of a block of 1 MiB, and the answer is an empty MEM_INFO, not an
    // exception.
    EXPECT_EQ(store.Lend(0, "work", 2 << 20).m_pStart, nullptr);
    const MEM_INFO all = store.LendAllOf(0, "work");
    EXPECT_GT(all.m_ullSize, (1u << 20) - 22000u);
    // Nothing is left after everything was lent. FinishStage takes the loan back, and the same
    // start is lent again.
    EXPECT_EQ(store.LendAllOf(0, "more").m_pStart, nullptr);
    store.FinishStage();
    EXPECT_EQ(store.LendAllOf(0, "work").m_pStart, all.m_pStart);
}

}  // namespace
