// What a photographer waits for at the develop dialog: from a step of the slider to the new preview on the screen,
// beside the bare develop, and from opening a file of the real size to its first preview.

#include <benchmark/benchmark.h>

#include <QApplication>

#include "cross/CLocaleDictionary.h"
#include "dialogs/OFillLightDialog.h"
#include "dialogs/OFillLightSlider.h"
#include "dialogs/OPreviewWnd.h"
#include "tests/kit/ScriptedPlugin.h"

namespace {

// Counts the paint events on their way to the preview. Returning false lets them pass on; with
// true the preview would never be painted.
class PaintCounter : public QObject {
public:
    bool eventFilter(QObject*, QEvent* event) override {
        painted += event->type() == QEvent::Paint;
        return false;
    }
    int painted = 0;
};

class Desk {
public:
    // The platform has to be set before the QApplication exists, because its constructor reads it.
    // QApplication keeps references to the count and the arguments, so these are static, and it is
    // never deleted.
    Desk() {
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        static int count = 1;
        static char name[] = "bench";
        static char* arguments[] = {name, nullptr};
        new QApplication(count, arguments);
        gLocaleDic.Init(PRODUCT_DIR "/Plugin_String_Both.txt");
        driver.initDll(m_folder.Path("Temp"), PRODUCT_DIR);
        file = TakePicture(m_folder, "a.vrf", SyntheticCamera(37, SyntheticCamera::Frame::Real));
        driver.setFile(file);
    }

    // Until the preview is painted once more with a picture.
    static void Wait(OFillLightDialog& dialog, const PaintCounter& counter, int before) {
        // A paint alone is not enough, as the preview may be painted while it is still empty.
        // WaitForMoreEvents sleeps until something happens, so the wait does not spin.
        while (counter.painted == before || dialog.previewWnd().IsEmpty()) {
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
    }

    ImageProcess driver;
    std::string file;

private:
    TempFolder m_folder;
};

Desk& TheDesk() {
    static Desk desk;
    return desk;
}

void SliderStepToPreview(benchmark::State& state, QSize window) {
    OFillLightDialog dialog(TheDesk().driver);
    dialog.resize(window);
    PaintCounter counter;
    // Installed before show(), so that the very first paint is counted.
    dialog.previewWnd().installEventFilter(&counter);
    dialog.show();
    Desk::Wait(dialog, counter, 0);
    auto* slider = dialog.findChild<QSlider*>();
    for (auto _ : state) {
        // Read before the slider moves, so a paint that comes during setValue counts as well.
        const int before = counter.painted;
        // Walks up to 20 and starts again at -20. The value has to change each time: QSlider
        // reports no change for an equal value, and the wait would find no new paint.
        slider->setValue(slider->value() == 20 ? -20 : slider->value() + 1);
        Desk::Wait(dialog, counter, before);
    }
}
BENCHMARK_CAPTURE(SliderStepToPreview, SmallWindow, QSize(873, 534))->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(SliderStepToPreview, LargeWindow, QSize(1900, 1000))->Unit(benchmark::kMillisecond)->UseRealTime();

void BareDevelopOfAStep(benchmark::State& state) {
    int tenths = 0;
    for (auto _ : state) {
        // The same walk as the slider's, in tenths: 20 is sent as 2.0 and followed by -2.0.
        tenths = tenths == 20 ? -20 : tenths + 1;
        TheDesk().driver.process(0, static_cast<float>(tenths) / 10, E_DEVELOP_PREVIEW, 2 * 615, 2 * 410);
    }
}
BENCHMARK(BareDevelopOfAStep)->Unit(benchmark::kMillisecond)->UseRealTime();

void OpeningAFileToPreview(benchmark::State& state) {
    for (auto _ : state) {
        // Setting the file again is part of the time, as are the building and, at the end of the
        // pass, the destruction of the dialog.
        TheDesk().driver.setFile(TheDesk().file);
        OFillLightDialog dialog(TheDesk().driver);
        dialog.resize(dialog.sizeHint());
        PaintCounter counter;
        dialog.previewWnd().installEventFilter(&counter);
        dialog.show();
        Desk::Wait(dialog, counter, 0);
    }
}
BENCHMARK(OpeningAFileToPreview)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
