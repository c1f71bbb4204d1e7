/*
 * Uses the develop dialog as a person would, by mouse and keyboard, and reads the outcome from its
 * widgets, its result and the settings file beside the picture. DialogTest writes a synthetic
 * picture, loads it into the driver and opens the dialog on it. The driver is shared with the
 * dialog's worker, so a dialog has to be gone before the driver or the engine's script changes.
 * The tests at the end compare pixels from a working engine and check how the preview is scaled.
 */
#include "dialogs/OFillLightDialog.h"

#include <gmock/gmock.h>

#include <QLabel>
#include <QMessageBox>
#include <QRadioButton>
#include <QTest>
#include <QTimer>
#include <fstream>
#include <iterator>

#include "VRF_ReadLib/cross/AdjustmentParameters.h"
#include "VRF_ReadLib/cross/DialogFacts.h"
#include "dialogs/Look.h"
#include "dialogs/OButton.h"
#include "dialogs/OFillLightSlider.h"
#include "dialogs/OPreviewWnd.h"
#include "dialogs/SmallDialogs.h"
#include "tests/kit/FailingDisk.h"
#include "tests/kit/ScriptedPlugin.h"
#include "tests/kit/Windows.h"

namespace {

// A photographer at the develop dialog.
class DialogTest : public testing::Test, protected ScriptedPlugin {
protected:
    DialogTest() {
        setenv("LANGUAGE", "en", 1);  // dates, too, are told in the user's language
        gLocaleDic.Init(PRODUCT_DIR "/Plugin_String_Both.txt");
        EXPECT_EQ(driver.initDll(folder.Path("Temp"), folder.Path()), 0);
        // The saved setting has -13/10 and the capture setting 4/10, which the tests see as -1.3
        // and 0.4.
        camera.savedAdjustments = {{{{9, 10, {-13, 10}}}, {}, {}}};
        camera.header.captureSettings.push_back({9, 10, {4, 10}});
        Open(camera);
    }

    void Open(const SyntheticCamera& with, const std::string& name = "a.vrf") {
        dialog.reset();  // its worker uses the driver
        EXPECT_EQ(driver.setFile(TakePicture(folder, name, with)), 0);
        Show();
    }
    void Show() {
        // Without this, make_unique would build the new dialog while the old one still lived, and
        // two workers would share the driver.
        dialog.reset();
        dialog = std::make_unique<OFillLightDialog>(driver);
        dialog->show();
        dialog->activateWindow();
        // Key presses need an active window, as only there does a widget have the focus.
        EXPECT_TRUE(QTest::qWaitForWindowActive(dialog.get()));
    }
    template <class Widget = QWidget>
    Widget* Find(const char* name) {
        return dialog->findChild<Widget*>(name);
    }
    void Click(const char* name) { QTest::mouseClick(Find(name), Qt::LeftButton); }
    // Counts the base settings in the order of the dialog's children: 0 is the default, 1 the
    // capture setting, 2 the saved one.
    QRadioButton* Setting(int number) { return dialog->findChildren<QRadioButton*>()[number]; }
    // Clicks near the left end, because the middle of a wide radio button may lie beyond the part
    // that takes clicks.
    void Choose(int number) { QTest::mouseClick(Setting(number), Qt::LeftButton, {}, {6, 9}); }
    QSlider* Slider() { return dialog->findChild<QSlider*>(); }
    QString Value() { return Find<QLabel>("fillLight")->text(); }
    // Gives an empty string when there is no such file.
    std::string SettingsFile() {
        std::ifstream file(folder.Path("a.vrf.bin"));
        return {std::istreambuf_iterator<char>(file), {}};
    }

    SyntheticCamera camera;
    ImageProcess driver;
    std::unique_ptr<OFillLightDialog> dialog;
};

TEST_F(DialogTest, EachBaseSettingKeepsItsFillLight) {
    EXPECT_TRUE(Setting(0)->isChecked());
    EXPECT_EQ(Value(), "0.0");
    // A click is a step of 0.1 and belongs to the setting chosen at the time, so 0.1 is back when
    // setting 0 is chosen again.
    Click("plus");
    Choose(1);
    EXPECT_EQ(Value(), "0.4");
    Choose(2);
    EXPECT_EQ(Value(), "-1.3");
    Click("minus");
    Click("minus");
    Choose(0);
    EXPECT_EQ(Value(), "0.1");
    Choose(2);
    EXPECT_EQ(Value(), "-1.5");
    EXPECT_EQ(dialog->getDevelopSetting(), E_BASE_SAVED);
    EXPECT_FLOAT_EQ(dialog->getFillLightSliderValue(), -1.5f);

    // From -1.5 fifty steps would lead to -6.5, but the range ends at -2.0.
    for (int i = 0; i < 50; ++i) Click("minus");
    EXPECT_EQ(Value(), "-2.0");
}

TEST_F(DialogTest, OffersOnlyWhatTheFileHolds) {
    // Lacks what the fixture adds to its camera, so there is no saved setting to choose; the
    // capture setting is offered all the same.
    SyntheticCamera plain;
    Open(plain);
    EXPECT_TRUE(Setting(1)->isEnabled());
    EXPECT_FALSE(Setting(2)->isEnabled());
    Choose(2);
    EXPECT_TRUE(Setting(0)->isChecked());
}

TEST_F(DialogTest, FinishKeepsTheSettingsForTheFile) {
    Choose(1);
    // From 0.4 nine steps lead to 1.3. The file then has the number of the setting and the fill
    // light in tenths, 1 and 13.
    for (int i = 0; i < 9; ++i) Click("plus");
    Click("finish");
    // The same result as for Escape; only the file shows that the settings were kept.
    EXPECT_EQ(dialog->result(), QDialog::Rejected);
    EXPECT_FALSE(dialog->isVisible());
    EXPECT_EQ(SettingsFile(), "1\n13\n");
    Show();
    EXPECT_TRUE(Setting(1)->isChecked());
    EXPECT_EQ(Value(), "1.3");

    // Where they cannot be kept the user is told, and may still decide otherwise.
    const auto expectRefusal = [this] {
        QString told;
        // Set before the click because the message box runs its own event loop inside it. The
        // timer fires there, reads the text and closes the box; otherwise Click would not return.
        QTimer::singleShot(0, dialog.get(), [&told] {
            auto* message = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
            told = message ? message->text() : QString();
            if (message) message->accept();
        });
        Click("finish");
        EXPECT_EQ(told, LocaleStr(TextNotSaved));
        EXPECT_TRUE(dialog->isVisible());
    };
    {
        const FailingDisk full(ENOSPC, S_IFREG);
        // Makes the value 1.4, so that the check after the refusal can tell the old contents from
        // new ones.
        Click("plus");
        expectRefusal();
        EXPECT_EQ(SettingsFile(), "1\n13\n");
    }
    std::filesystem::remove(folder.Path("a.vrf.bin"));
    // A directory of that name can't be opened for writing, even with room on the disk.
    std::filesystem::create_directory(folder.Path("a.vrf.bin"));
    expectRefusal();
}

TEST_F(DialogTest, TakesAnySettingsFile) {
    // Each line of the file is judged by itself as long as both are there: an unknown setting 7
    // becomes 0 but keeps its 1.0, and 999 tenths are cut to 2.0. A number too large to read gives
    // 0.0, not the camera's 0.4. With the second line missing, the first doesn't count either.
    const struct {
        const char* file;
        int setting;
        const char* value;
    } cases[] = {
        {"7\n10\n", 0, "1.0"}, {"2\n999\n", 2, "2.0"}, {"2\r\n5\r\n", 2, "0.5"}, {"1\n99999999999999999999", 1, "0.0"},
        {"2", 0, "0.0"},       {"", 0, "0.0"},
    };
    for (const auto& [file, setting, value] : cases) {
        std::ofstream(folder.Path("a.vrf.bin")) << file;
        Show();
        EXPECT_TRUE(Setting(setting)->isChecked()) << file;
        EXPECT_EQ(Value(), value) << file;
    }
}

TEST_F(DialogTest, TheKeyboardIsEnough) {
    // The slider must have the focus from the start. On a radio button this key would move to the
    // next setting, which begins at 0.4.
    QTest::keyClick(dialog->focusWidget(), Qt::Key_Right);
    QTest::keyClick(Slider(), Qt::Key_PageUp);
    EXPECT_EQ(Value(), "0.6");
    QTest::keyClick(Slider(), Qt::Key_Tab);
    EXPECT_EQ(dialog->focusWidget(), Find("ok"));
    // Two steps back from the OK button: over the slider to the base settings.
    for (int i = 0; i < 2; ++i) QTest::keyClick(dialog->focusWidget(), Qt::Key_Backtab);
    const QPoint end = Setting(0)->geometry().center() + QPoint(Setting(0)->width() / 2 - 3, 0);
    EXPECT_EQ(dialog->grab().toImage().pixelColor(end), Look::Panel);  // no bar behind it
    QTest::keyClick(dialog->focusWidget(), Qt::Key_Down);
    EXPECT_EQ(dialog->getDevelopSetting(), E_BASE_CAPTURE);
    for (const auto& [key, result] :
         {std::pair{Qt::Key_Return, QDialog::Accepted}, {Qt::Key_Escape, QDialog::Rejected}}) {
        // The key before has closed the dialog, so each needs a new one.
        Show();
        QTest::keyClick(dialog.get(), key);
        EXPECT_FALSE(dialog->isVisible());
        EXPECT_EQ(dialog->result(), result);
    }
}

TEST_F(DialogTest, TheKnobShowsWhetherItIsHeld) {
    // The value is 0.0, the middle of -2.0 to 2.0, so the knob lies at the slider's center.
    const QPoint center = Slider()->mapTo(dialog.get(), Slider()->rect().center());
    const auto knob = [&] {
        QCoreApplication::processEvents();
        // The grabbed image has the screen's real pixels, so the position is multiplied by the
        // device's ratio.
        return dialog->screen()->grabWindow(dialog->winId()).toImage().pixelColor(center * dialog->devicePixelRatio());
    };
    const QColor free = knob();
    QTest::mousePress(Slider(), Qt::LeftButton);
    EXPECT_NE(knob(), free);
    QTest::mouseRelease(Slider(), Qt::LeftButton);
    EXPECT_EQ(knob(), free);
}

TEST_F(DialogTest, CancelEndsADevelopUnderWay) {
    dialog.reset();  // its worker reads the script
    engine->rows = 10000;
    engine->steps.assign(10000, {3, 1});  // a strip each millisecond
    engine->change = [](tagAdjustmentParameters&) { std::this_thread::sleep_for(std::chrono::milliseconds(1)); };
    Show();
    // DoModal blocks until the dialog is closed, so the click has to be arranged beforehand.
    QTimer::singleShot(50, dialog.get(), [this] { Click("cancel"); });
    EXPECT_FALSE(dialog->DoModal());
    // Waits for the worker to end, after which the list of calls can be read. The whole script
    // would take ten seconds or more.
    dialog.reset();
    EXPECT_LT(engine->calls.size(), 5000u);
}

TEST_F(DialogTest, ThePointerIsBusyUntilThereIsAPreviewOrNone) {
    for (const int answer : {0, -1}) {
        dialog.reset();
        engine->steps = {{answer, 0}};
        // Not by Show(), which runs the event loop: the preview could arrive before the busy
        // pointer had been seen.
        dialog = std::make_unique<OFillLightDialog>(driver);
        const OPreviewWnd& preview = dialog->previewWnd();
        EXPECT_EQ(preview.cursor().shape(), Qt::BusyCursor);
        dialog->show();
        EXPECT_TRUE(QTest::qWaitFor([&] { return preview.cursor().shape() == Qt::ArrowCursor; }));
        // A failed develop also ends the waiting, but leaves the view empty.
        EXPECT_EQ(preview.IsEmpty(), answer != 0);
    }
}

// The sizes of a first view, counted from the lower left.
TEST_F(DialogTest, ControlsHaveTheirPlaces) {
    const struct {
        const char* name;
        QRect place;
    } cases[] = {{"minus", {13, 351, 16, 16}},
                 {"plus", {191, 351, 16, 16}},
                 {"ok", {514, 19, 100, 23}},
                 {"cancel", {634, 19, 100, 23}},
                 {"finish", {754, 19, 100, 23}}};
    dialog->resize(dialog->sizeHint());  // the tests' screen is too small for it
    for (const auto& [name, place] : cases) {
        const QWidget* widget = Find(name);
        // The widget's lower left corner. Qt counts y downwards, so it is taken from the dialog's
        // height: the OK button's 19 is the gap beneath it.
        const QPoint corner = widget->mapTo(dialog.get(), QPoint(0, widget->height()));
        EXPECT_EQ(QRect(QPoint(corner.x(), dialog->height() - corner.y()), widget->size()), place) << name;
    }
    for (const QSize size : {QSize(873, 534), QSize(1500, 700), QSize(900, 1000)}) {
        dialog->resize(size);
        const QSize picture = dialog->previewWnd().PictureSize();
        // The picture area stays 3:2 in a wide and in a tall window. One pixel of rounding in the
        // height makes 1.5 in the width.
        EXPECT_NEAR(picture.width(), picture.height() * 1.5, 1.5);
    }
}

TEST_F(DialogTest, FitsIntoASmallScreen) {
    const QSize room(670, 300);  // that a notebook's screen has when it is scaled by two
    // Holds only if the smallest size exceeds the room in neither direction.
    EXPECT_EQ(dialog->minimumSizeHint().expandedTo(room), room);
    EXPECT_LE(dialog->width(), std::max(dialog->screen()->size().width(), room.width()));
}

// Texts that don't fit: their windows' widgets would like to be wider than they are.
QStringList CutTexts(const QWidget& window) {
    QStringList cut;
    for (const QWidget* widget : window.findChildren<QWidget*>()) {
        // Labels and buttons both have this property; a widget without it gives an empty text and
        // is skipped.
        const QString text = widget->property("text").toString();
        if (text.isEmpty() || widget->objectName() == "fileInfo") continue;
        const bool button = dynamic_cast<const OButton*>(widget);
        // An OButton is measured by its text plus 8 pixels, the others by the size they ask for.
        const int wanted = button ? widget->fontMetrics().horizontalAdvance(text) + 8 : widget->sizeHint().width();
        if (wanted > widget->width()) cut << text;
    }
    return cut;
}

TEST_F(DialogTest, NothingIsCutOffInAnyLanguage) {
    for (const char* language :
         {"ja_JP", "en_US", "de_DE", "fr_FR", "ko_KR", "es_ES", "it_IT", "zh_TW", "zh_CN", "ru_RU"}) {
        // The order counts: the dictionary is loaded for the language set here, and the windows
        // are built after it.
        setenv("LANGUAGE", language, 1);
        gLocaleDic.Init(PRODUCT_DIR "/Plugin_String_Both.txt");
        Show();
        OProgressDialog progress;
        OVersionDialog version(PRODUCT_DIR "/");
        OCautionDialog caution;
        for (QWidget* window : std::initializer_list<QWidget*>{dialog.get(), &progress, &version, &caution}) {
            window->show();
            EXPECT_EQ(CutTexts(*window), QStringList()) << language;
            EXPECT_FALSE(window->windowTitle().isEmpty());
        }
    }
    // Otherwise ru_RU, the last one, would stay in the environment for tests that don't set a
    // language.
    unsetenv("LANGUAGE");
}

TEST_F(DialogTest, ALongLineIsCutAndShownWholeByItsToolTip) {
    auto* line = Find<QLabel>("fileInfo");
    // Wide enough for the whole line, so no tool tip is needed.
    dialog->resize(2000, 900);
    const QString whole = line->text();
    EXPECT_TRUE(whole.startsWith("a.vrf  2024-06-21 12:00:00  F5.6  1/250s  ISO100  P  50mm")) << whole.toStdString();
    EXPECT_TRUE(line->toolTip().isEmpty());
    Open(camera, std::string(100, 'w') + ".vrf");
    // Open has replaced the dialog, and the old label went with it.
    line = Find<QLabel>("fileInfo");
    EXPECT_TRUE(line->text().endsWith("…"));
    EXPECT_TRUE(line->toolTip().contains("Standard"));
}

TEST(CaptureInformation, LeavesOutWhatIsUnknown) { EXPECT_EQ(makeInfoStr("a.vrf", {}), "a.vrf  0.00MB"); }

// With an engine that works on pixels.
TEST(DevelopDialog, ShowsWhatTheLastStepOfADragDevelops) {
    const TempFolder folder;
    ImageProcess driver;
    ASSERT_EQ(driver.initDll(folder.Path("Temp"), PRODUCT_DIR), 0);
    ASSERT_EQ(driver.setFile(TakePicture(folder, "a.vrf")), 0);
    const auto dragInNewDialog = [&] {
        auto dialog = std::make_unique<OFillLightDialog>(driver);
        dialog->resize(dialog->sizeHint());
        dialog->show();
        auto* slider = dialog->findChild<QSlider*>();
        const int middle = slider->height() / 2;
        QTest::mousePress(slider, Qt::LeftButton, {}, {20, middle});
        // Each move may ask for another develop, so many requests are overtaken before the button
        // is released.
        for (int x = 21; x < 120; ++x) QTest::mouseMove(slider, {x, middle});
        QTest::mouseRelease(slider, Qt::LeftButton, {}, {120, middle});
        return dialog;
    };
    // The dialog lives only until the end of this statement, so its worker is gone when the driver
    // is used directly below. The same drag is repeated later and must give the same value.
    const float fillLight = dragInNewDialog()->getFillLightSliderValue();
    EXPECT_GT(fillLight, 0.5f);

    QDialog window;
    Look::Apply(window);
    OPreviewWnd expected(&window);
    // Has to be the size of the preview in a dialog at its size hint, or the pictures could not be
    // equal.
    expected.resize(615, 410);
    // Asks for twice the view's size in both directions, which the view then draws into 615 by
    // 410.
    ASSERT_EQ(driver.process(E_BASE_DEFAULT, fillLight, E_DEVELOP_PREVIEW, 2 * 615, 2 * 410), 0);
    const auto bitmap = driver.getPreview();
    expected.Show(QImage::fromData(bitmap.data(), static_cast<int>(bitmap.size()), "BMP"));
    const QImage picture = expected.grab().toImage();

    const auto dialog = dragInNewDialog();
    // Pixel for pixel, so a preview left over from an earlier step of the drag isn't enough.
    EXPECT_TRUE(QTest::qWaitFor([&] { return dialog->previewWnd().grab().toImage() == picture; }, 20000));
}

// As long as there is no preview for its new size, it scales the last one.
TEST(OPreviewWnd, NeedsNoThreadsToScale) {
    OPreviewWnd view(nullptr);
    QImage preview(615, 410, QImage::Format_RGB32);
    preview.fill(Qt::gray);
    view.Show(preview);
    // Enlarged after the preview was given, so the grab has to scale up a picture of 615 by 410.
    view.resize(1000, 700);
    EXPECT_FALSE(WaitsForThreadsOfQt([&] { view.grab(); }));
}

}  // namespace
