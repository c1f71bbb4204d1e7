/*
 * Tests a preview control that develops on a worker thread, mostly with a scripted engine. Each
 * develop announces itself through `begun` and, while `slow` is set, waits for `mayEnd`, so a test
 * can place a request right in the middle of one. Results come back through the event loop, which
 * Shows keeps running. Two tests end the whole program in a child process, and the last compares
 * previews with finished pictures.
 */
#include "cross/TavUpdateControlBase.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <QColorSpace>
#include <QTest>
#include <algorithm>
#include <semaphore>

#include "tests/kit/MemoryShortage.h"
#include "tests/kit/ScriptedPlugin.h"
#include "tests/kit/Windows.h"

namespace {

struct Control : TavUpdateControlBase {
    using TavUpdateControlBase::TavUpdateControlBase;
    // Stops the worker while the object is still a whole Control. After this body a call of
    // InvalidatePreview would no longer reach the override.
    ~Control() override { StopThread(); }
    void InvalidatePreview() override { ++shown; }
    int shown = 0;
};

// Changes the colour space in both places where the file tells it. The camera must already have
// both tags, as what find returns is used directly.
void UseAdobeRGB(SyntheticCamera& camera) {
    std::ranges::find(camera.captureFacts, 0xA001, &FileTag::id)->values = {0xFFFF};
    *std::ranges::find(camera.makerNote, 0x0B, &FileTag::id) = TextTag(0x0B, "AdobeRGB(1998)");
}
QImage FromAdobeRGB(QImage picture) {
    // This only labels the pixels; the conversion after it changes their values.
    picture.setColorSpace(QColorSpace::AdobeRgb);
    picture.convertToColorSpace(QColorSpace::SRgb);
    return picture;
}

// An engine whose develops last until the test lets them go on.
class PreviewTest : public testing::Test, protected ScriptedPlugin {
protected:
    PreviewTest() {
        // Runs within each develop. The value is stored before `begun` is released, so a test that
        // has acquired `begun` may read what that develop stored.
        engine->change = [this](tagAdjustmentParameters& record) {
            developed.push_back(record.srColorFillLight.iNumerator);
            begun.release();
            if (slow) mayEnd.acquire();
        };
        EXPECT_EQ(driver.initDll(folder.Path("Temp"), folder.Path()), 0);
        EXPECT_EQ(driver.setFile(TakePicture(folder, "a.vrf")), 0);
        control = std::make_unique<Control>(driver);
    }

    void Ask(int fillLight, QSize view = {60, 40}) {
        control->UpdateDevelopParam({E_BASE_DEFAULT, Tenths(fillLight), view.width(), view.height()});
    }
    // Comparing floats exactly works because Ask and this both get the value from Tenths.
    bool Shows(int fillLight) {
        return QTest::qWaitFor([&] { return control->GetResultParam().fillLight == Tenths(fillLight); });
    }
    static float Tenths(int fillLight) { return static_cast<float>(fillLight) / 10; }

    std::atomic<bool> slow = false;
    // Counts are kept, so a release that comes before its acquire isn't lost.
    std::counting_semaphore<> begun{0}, mayEnd{0};
    std::vector<int> developed;  // the fill light of each
    ImageProcess driver;
    // Declared last and so destroyed first: its worker uses the driver, the semaphores and the
    // vector above.
    std::unique_ptr<Control> control;
};

TEST_F(PreviewTest, EndsWithTheLastOfManyRequests) {
    slow = true;
    Ask(1);
    begun.acquire();
    for (int i = 2; i <= 15; ++i) Ask(i);
    // Must come before the release. Otherwise the develop of 15 could still find `slow` set and
    // wait for a second count that nobody gives.
    slow = false;
    mayEnd.release();
    ASSERT_TRUE(Shows(15));
    EXPECT_EQ(developed, (std::vector{1, 15}));
    EXPECT_TRUE(QTest::qWaitFor([&] { return control->shown > 0; }));
    EXPECT_EQ(control->shown, 1);  // the first one was cancelled
    EXPECT_EQ(control->GetResultBitmap().size(), QSize(16, 12));
}

// Each request comes while the one before is being developed, as when one drags a slider for long.
TEST_F(PreviewTest, FollowsRequestsThatNeverPause) {
    slow = true;
    Ask(1);
    for (int i = 2; i <= 11; ++i) {
        begun.acquire();
        Ask(i);
        mayEnd.release();
    }
    slow = false;
    mayEnd.release();
    ASSERT_TRUE(Shows(11));
    // Here overtaken develops may not all be cancelled, or only the last of the 11 would be shown
    // and the user would see nothing move during a long drag.
    EXPECT_TRUE(QTest::qWaitFor([&] { return control->shown >= 6; })) << control->shown;
}

TEST_F(PreviewTest, AReturnToWhatIsShownEndsTheDevelopUnderWay) {
    Ask(3);
    ASSERT_TRUE(Shows(3));
    Ask(3);
    slow = true;
    Ask(4);
    // The first count is left over from the develop of 3; the second is that of 4, which is now
    // held.
    begun.acquire();
    begun.acquire();
    Ask(3);
    slow = false;
    mayEnd.release();
    // The result on show is still the old 3, so Shows(3) alone would be true at once. This waits
    // until the third develop has begun and is in the list.
    begun.acquire();
    EXPECT_TRUE(Shows(3));
    EXPECT_EQ(developed, (std::vector{3, 4, 3}));
}

TEST_F(PreviewTest, AFailureLeavesThePreview) {
    Ask(3);
    ASSERT_TRUE(Shows(3));
    engine->steps = {{-13, 0}};
    Ask(4);
    // A failure is notified too, which makes the count 2. Without this wait the checks below could
    // pass before the develop of 4 had failed.
    ASSERT_TRUE(QTest::qWaitFor([&] { return control->shown == 2; }));
    EXPECT_TRUE(Shows(3));
    EXPECT_FALSE(control->GetResultBitmap().isNull());
    engine->steps = {};
    Ask(4);  // may succeed next time
    EXPECT_TRUE(Shows(4));
}

// Where the system had none for the first request. However often the same is asked for, it is developed once.
TEST_F(PreviewTest, TriesAgainForAThread) {
    {
        const ThreadShortage shortage;
        Ask(3);
    }
    for (int i = 0; i < 1000; ++i) Ask(3);
    EXPECT_TRUE(Shows(3));
    EXPECT_EQ(developed, std::vector{3});
}

TEST_F(PreviewTest, CanEndInTheMiddleOfADevelop) {
    slow = true;
    Ask(1);
    begun.acquire();
    // Given beforehand, as the control's destructor waits for the worker, which may be waiting for
    // this count.
    mayEnd.release();
    control.reset();
    // The driver outlives the control, so it must be back at its own callback before it is used
    // again.
    EXPECT_EQ(driver.progress, &ImageProcess::progressBarCallBackPreliminary);
    slow = false;
    EXPECT_EQ(driver.process(E_BASE_DEFAULT, 0, E_DEVELOP_16BIT), 0);
}

// The engines go next.
TEST_F(PreviewTest, EndsWhenTheProgramExits) {
    // In this style the child process starts anew and runs the test from the beginning, so it has
    // its own worker; a plain fork would copy only the calling thread.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto exitInTheMiddle = [this] {
        static std::atomic<bool> developing;
        // Exit handlers run in reverse order, so this one comes after those registered once the
        // new control is at work. If a develop is still running by then, the child ends with 1.
        std::atexit([] { _exit(developing ? 1 : 0); });
        control.reset();
        control = std::make_unique<Control>(driver);
        engine->change = [this](tagAdjustmentParameters&) {
            developing = true;
            begun.release();
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            developing = false;
        };
        Ask(1);
        begun.acquire();
        std::exit(2);
    };
    EXPECT_EXIT(exitInTheMiddle(), testing::ExitedWithCode(0), "");
}

// Until the worker ends, it needs what the first preview made, though that goes before.
TEST_F(PreviewTest, CanStillDevelopWhileTheProgramExits) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    SyntheticCamera camera;
    UseAdobeRGB(camera);
    ASSERT_EQ(driver.setFile(TakePicture(folder, "a.vrf", camera)), 0);
    const auto exitBetween = [this] {
        // Static because a handler for atexit can't capture anything.
        static auto* test = this;
        // Registered before the first preview, so it runs after the static objects which that
        // preview created have been destroyed.
        std::atexit([] {
            const QImage before = test->control->GetResultBitmap();
            test->Ask(2);
            while (test->control->GetResultParam().fillLight != Tenths(2)) std::this_thread::yield();
            _exit(test->control->GetResultBitmap() == before ? 0 : 1);
        });
        Ask(1);
        mallopt(M_PERTURB, 1);  // overwrites memory that is given back
        if (Shows(1)) std::exit(2);
    };
    EXPECT_EXIT(exitBetween(), testing::ExitedWithCode(0), "");
}

TEST_F(PreviewTest, ShowsTheThinnestCrop) {
    engine->columns = 500;
    engine->steps = {{0, 1}};
    Ask(3);
    ASSERT_TRUE(Shows(3));
    // At 60 of 500 columns a row shrinks to 0.12 of its height, yet at least one whole row must
    // remain.
    EXPECT_EQ(control->GetResultBitmap().size(), QSize(60, 1));
}

TEST_F(PreviewTest, ShowsAdobeRGBFilesInSRGB) {
    constexpr QSize size(450, 300);  // Qt would share the work among threads
    engine->columns = size.width();
    engine->rows = size.height();
    Ask(3, size);
    ASSERT_TRUE(Shows(3));
    // The reference comes from the same engine output without the Adobe RGB mark, converted here.
    const QImage expected = FromAdobeRGB(control->GetResultBitmap());
    control.reset();
    SyntheticCamera camera;
    UseAdobeRGB(camera);
    ASSERT_EQ(driver.setFile(TakePicture(folder, "a.vrf", camera)), 0);
    control = std::make_unique<Control>(driver);
    EXPECT_FALSE(WaitsForThreadsOfQt([&] {
        Ask(3, size);
        EXPECT_TRUE(Shows(3));
    }));
    const QImage preview = control->GetResultBitmap();
    for (int i = 0; i < 4 * preview.width() * preview.height(); ++i) {
        EXPECT_NEAR(preview.constBits()[i], expected.constBits()[i], 1) << i;
    }
}

// With an engine that works on pixels.
TEST(Preview, LooksLikeTheFinishedPicture) {
    const TempFolder folder;
    ImageProcess driver;
    ASSERT_EQ(driver.initDll(folder.Path("Temp"), PRODUCT_DIR), 0);
    const struct {
        int iso;
        uint32_t rotation;
        bool adobe;
        double difference;  // of 255; more when the preview is developed at its own size
        std::vector<int64_t> crop = {0, 0, 896, 672};
    } cases[] = {{100, 0, false, 4},
                 {100, 90, true, 5},
                 {1600, 0, false, 2.6},
                 {1600, 270, true, 2.6},
                 {800, 0, false, 2.6, {201, 101, 801, 501}}};
    for (const auto& [iso, rotation, adobe, difference, crop] : cases) {
        SyntheticCamera camera;
        camera.header.rotation = rotation;
        if (adobe) UseAdobeRGB(camera);
        camera.savedAdjustments.emplace()[0] = {{31, 3, crop}};
        camera.captureISO = camera.sensorISO = static_cast<float>(iso);
        std::ranges::find(camera.captureFacts, 0x8827, &FileTag::id)->values = {iso};
        ASSERT_EQ(driver.setFile(TakePicture(folder, "a.vrf", camera, LakeScene())), 0);
        ASSERT_EQ(driver.process(E_BASE_SAVED, 0, E_DEVELOP_BITMAP), 0);
        const auto bitmap = driver.getBitmap();
        QImage finished = QImage::fromData(bitmap.data(), static_cast<int>(bitmap.size()), "BMP");
        // The finished bitmap still has Adobe RGB values, whereas the preview is already in sRGB.
        if (adobe) finished = FromAdobeRGB(finished);

        Control control(driver);
        EXPECT_FALSE(WaitsForThreadsOfQt([&] {
            control.UpdateDevelopParam({E_BASE_SAVED, 0, 300, 200});
            ASSERT_TRUE(QTest::qWaitFor([&] { return control.shown > 0; }, 40000));
        }));
        const QImage preview = control.GetResultBitmap();
        // The height is the limit in all cases: 896x672 becomes about 267x200, turned by 90
        // degrees 150x200, and the crop of 600x400 just 300x200.
        EXPECT_EQ(preview.height(), 200);
        const QImage wanted = finished.scaled(preview.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        double sum = 0;
        for (int i = 0; i < preview.width() * preview.height(); ++i) {
            const QPoint at(i % preview.width(), i / preview.width());
            // Green alone is compared, and the mean of the differences counts, so single pixels
            // may differ more.
            sum += std::abs(qGreen(preview.pixel(at)) - qGreen(wanted.pixel(at)));
        }
        EXPECT_LT(sum / preview.width() / preview.height(), difference) << "ISO " << iso << ", turned by " << rotation;
    }
}

}  // namespace
