/*
 * Builds the develop dialog and keeps the chosen base setting, the slider and the preview in step.
 * A radio button leads to changeSetting and the slider to updateValue; once the dialog is visible,
 * both end in CFillLightDlgCtrl::UpdateControl, which hands setting, fill light and picture size
 * to the worker. The finished picture comes back on the main thread through InvalidatePreview. The
 * constructor makes all widgets before it reads the settings file, since reading looks up the
 * buttons and replaces one of the initial slider values.
 */
#include "dialogs/OFillLightDialog.h"

#include <QButtonGroup>
#include <QFile>
#include <QLabel>
#include <QRadioButton>
#include <QSaveFile>
#include <QVBoxLayout>

#include "Library/lib_FileIO/Src/WaitForDisk.h"
#include "VRF_ReadLib/cross/DialogFacts.h"
#include "dialogs/Look.h"
#include "dialogs/OButton.h"
#include "dialogs/OFillLightSlider.h"
#include "dialogs/OPreviewWnd.h"
#include "dialogs/OView.h"
#include "dialogs/SmallDialogs.h"

namespace {

constexpr int Margin = 19, RowHeight = 18;

// Rows keep their height whatever the font of a language is, so that everything stays in line.
QLabel* Row(const QString& text, bool faint = false) {
    auto* label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);  // names and facts come from files
    label->setFixedHeight(RowHeight);
    label->setProperty("faint", faint);
    return label;
}

// The text of a code, when `first` is the text of code `from` and the others follow.
QString TextOfCode(int code, int from, int to, int first) {
    // Exposure mode 3, with codes from 1 and texts from 109, gives text 111. A code out of range
    // gives an empty string, which makeInfoStr drops.
    return code >= from && code <= to ? LocaleStr(first + code - from) : QString();
}

QString WhiteBalanceText(int code) {
    switch (code) {
        case 1:
            return LocaleStr(TextWhiteBalanceAuto);
        case 11:
            return LocaleStr(TextWhiteBalanceCustom);
        case 13:
            return LocaleStr(TextWhiteBalanceAutoNatural);
        case 14:
            return LocaleStr(TextWhiteBalanceTemperature);
        default:
            // Codes 2 to 10 are the nine texts 114 to 122. Others without a case, such as 12, give
            // nothing.
            return TextOfCode(code, 2, 10, TextWhiteBalance);
    }
}

QString Megabytes(float size) { return QString::number(size, 'f', 2); }

}  // namespace

QString makeInfoStr(const QString& fileName, const tCaptureInfo& info) {
    auto text = [](const std::string& value) { return QString::fromStdString(value); };
    QStringList facts{fileName, text(gLocaleDic.DateTimeFormat(info.dateTime))};
    if (info.fNumber > 0) facts << "F" + QString::number(info.fNumber, 'f', 1);
    if (!info.exposureTime.empty()) facts << text(info.exposureTime) + LocaleStr(TextSeconds);
    if (!info.iso.empty()) facts << "ISO" + text(info.iso);
    facts << TextOfCode(info.exposureMode, 1, 5, TextExposureMode);
    if (!info.focalLength.empty()) {
        // A focal length of "50" with "75" for small film becomes "50mm(75)"; without the second
        // it is just "50mm".
        const QString smallFilm = info.focalLength35mm.empty() ? "" : "(" + text(info.focalLength35mm) + ")";
        facts << text(info.focalLength) + "mm" + smallFilm;
    }
    facts << text(info.resolution) << Megabytes(info.fileSize) + "MB" << WhiteBalanceText(info.whiteBalance)
          << TextOfCode(info.colorMode, 3, 12, TextColorMode);
    // Facts that are unknown would otherwise leave wide gaps between their neighbours. An empty
    // string equals QString(), so this takes out those, too.
    facts.removeAll(QString());
    return facts.join("  ");
}

OFillLightDialog::OFillLightDialog(ImageProcess& driver) : m_driver(driver), m_control(*this, driver) {
    setWindowTitle(LocaleStr(TextDevelopTitle));
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    Look::Apply(*this);

    auto* panel = new OFrameView(this);
    panel->setFixedWidth(220);
    auto* controls = new QVBoxLayout(panel);
    controls->setContentsMargins(13, Margin, 13, Margin);
    controls->setSpacing(0);
    controls->addLayout(Settings());
    controls->addSpacing(27);
    controls->addLayout(FillLight());
    controls->addStretch();

    const ImageFileInfo& file = driver.file();
    const tCaptureInfo info = getCaptureInfo(file);
    // Without a slash rfind gives npos, and adding 1 makes that 0: the whole path is the name
    // then.
    m_sFileInfo = makeInfoStr(QString::fromStdString(file.path.substr(file.path.rfind('/') + 1)), info);
    m_oPreviewWnd = new OPreviewWnd(this);
    m_oFileInfo = Row({});
    // Otherwise the full width of a long line would keep the dialog from getting narrower.
    // adjustFileInfo cuts the text to the width that the layout leaves.
    m_oFileInfo->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    m_oFileInfo->setObjectName("fileInfo");
    auto* facts = new QHBoxLayout;
    facts->addWidget(Row(LocaleStr(TextFileSize).arg(Megabytes(info.fileSize)), true));
    facts->addStretch();
    facts->addWidget(Row(LocaleStr(TextColorSpace).arg(QString::fromStdString(getColorSpace(file))), true));

    auto* picture = new QVBoxLayout;
    picture->setContentsMargins(Margin, Margin, Margin, Margin);
    picture->setSpacing(0);
    picture->addWidget(m_oPreviewWnd, 1);
    picture->addSpacing(10);
    picture->addWidget(m_oFileInfo);
    picture->addLayout(facts);
    picture->addSpacing(17);
    picture->addLayout(Buttons());

    auto* all = new QHBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addWidget(panel);
    all->addLayout(picture, 1);

    ReadSettingsFile();
    // This runs changeSetting by way of idToggled, which puts the stored value on the slider and
    // its text on the label. Nothing is developed yet, as the dialog isn't visible.
    m_oSettings->button(m_eSetting)->setChecked(true);
    m_oSlider->setFocus();
    Look::Resize(*this, sizeHint());
}

void OFillLightDialog::AddSetting(QLayout& settings, int setting, int text, bool offered) {
    auto* button = new QRadioButton(LocaleStr(text));
    button->setFixedHeight(RowHeight);
    button->setEnabled(offered);
    button->setFocusPolicy(Qt::ClickFocus);  // the tab key leads to the chosen one, arrows to the others
    m_oSettings->addButton(button, setting);
    settings.addWidget(button);
}

QLayout* OFillLightDialog::Settings() {
    m_oSettings = new QButtonGroup(this);
    auto* settings = new QVBoxLayout;
    settings->setSpacing(7);
    settings->addWidget(Row(LocaleStr(TextBaseSetting), true));
    AddSetting(*settings, E_BASE_DEFAULT, TextCameraSetting, true);
    AddSetting(*settings, E_BASE_CAPTURE, TextCaptureSetting, m_driver.file().header.version >= 0x40000);
    AddSetting(*settings, E_BASE_SAVED, TextSavedSetting, m_driver.hasSavedAdjustments());
    // A change of choice comes here twice, for the button that loses it and for the one that gets
    // it. Both need their focus policy changed, but only the second is the new setting.
    connect(m_oSettings, &QButtonGroup::idToggled, this, [this](int setting, bool chosen) {
        m_oSettings->button(setting)->setFocusPolicy(chosen ? Qt::StrongFocus : Qt::ClickFocus);
        if (chosen) changeSetting(setting);
    });
    return settings;
}

QLayout* OFillLightDialog::FillLight() {
    const ImageProcess::Range range = m_driver.getFillLightRange();
    m_oSlider = new OFillLightSlider(this);
    // The slider counts in tenths, as it knows only whole numbers: a fill light of 1.5 is 15.
    // getFillLightSliderValue divides by 10 again.
    m_oSlider->setRange(static_cast<int>(range.minimum * 10), static_cast<int>(range.maximum * 10));
    m_oSlider->setAccessibleName(LocaleStr(TextFillLight));
    // In the order of the base settings, whose numbers serve as indices here. The camera's setting
    // starts in the middle of the range: 0 for ends of -20 and 20.
    m_nValues = {(m_oSlider->minimum() + m_oSlider->maximum()) / 2,
                 getInitialFillLight(m_driver.file(), E_BASE_CAPTURE),
                 getInitialFillLight(m_driver.file(), E_BASE_SAVED)};
    // Only after setRange, which may move the value and so send the signal: updateValue writes to
    // m_oValue, and that is made further down.
    connect(m_oSlider, &QSlider::valueChanged, this, [this] { updateValue(); });

    m_oValue = Row({});
    m_oValue->setObjectName("fillLight");
    auto* title = new QHBoxLayout;
    title->addWidget(Row(LocaleStr(TextFillLight), true));
    title->addStretch();
    title->addWidget(m_oValue);

    auto* steps = new QHBoxLayout;
    steps->setSpacing(6);
    auto addStep = [&](OButton::Face face, const char* name, int step) {
        auto* button = new OButton(face, this);
        button->setObjectName(name);
        button->setAccessibleName(LocaleStr(TextFillLight) + (step < 0 ? " −" : " +"));
        // A step is 0.1 of fill light. At either end setValue keeps the value within the range, so
        // nothing changes and no preview is asked for.
        connect(button, &QPushButton::clicked, this, [this, step] { m_oSlider->setValue(m_oSlider->value() + step); });
        steps->addWidget(button);
    };
    addStep(OButton::Minus, "minus", -1);
    steps->addWidget(m_oSlider, 1);
    addStep(OButton::Plus, "plus", 1);

    auto* fillLight = new QVBoxLayout;
    fillLight->setSpacing(8);
    fillLight->addLayout(title);
    fillLight->addLayout(steps);
    return fillLight;
}

QLayout* OFillLightDialog::Buttons() {
    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(20);
    buttons->addStretch();
    auto add = [&](int text, const char* name, auto&& action) {
        auto* button = new OButton(LocaleStr(text), this);
        button->setObjectName(name);
        connect(button, &QPushButton::clicked, this, action);
        buttons->addWidget(button);
        return button;
    };
    add(TextOk, "ok", [this] { accept(); })->setDefault(true);
    add(TextCancel, "cancel", [this] { reject(); });
    add(TextFinish, "finish", [this] { Finish(); });
    return buttons;
}

// Brings back the slider value that was last used with this setting. m_eSetting has to change
// first, because updateValue stores the slider's value under it.
void OFillLightDialog::changeSetting(int setting) {
    m_eSetting = setting;
    // The signal would come only if the two settings have different values, but the preview has to
    // change in any case. So it is held back, and updateValue is called once by hand.
    const QSignalBlocker blocker(m_oSlider);
    m_oSlider->setValue(m_nValues[setting]);
    updateValue();
}

float OFillLightDialog::getFillLightSliderValue() const { return static_cast<float>(m_oSlider->value()) / 10; }

void OFillLightDialog::updateValue() {
    m_nValues[m_eSetting] = m_oSlider->value();
    m_oValue->setText(QString::number(getFillLightSliderValue(), 'f', 1));
    // While the dialog is being built there is no preview to renew; showEvent asks for the first
    // one.
    if (isVisible()) m_control.UpdateControl();
}

QString OFillLightDialog::SettingsFile() const { return QString::fromStdString(m_driver.file().path) + ".bin"; }

// Reads what Finish wrote: the setting in the first line, the slider's value in the second.
// "1\n-5\n" means setting 1 with a fill light of -0.5. A file that is absent or has no line break
// changes nothing, and text that is no number counts as 0.
void OFillLightDialog::ReadSettingsFile() {
    QFile file(SettingsFile());
    if (!file.open(QIODevice::ReadOnly)) return;
    const QList<QByteArray> lines = file.read(64).split('\n');
    if (lines.size() < 2) return;
    const int setting = lines[0].trimmed().toInt();
    const QAbstractButton* button = m_oSettings->button(setting);
    // An unknown number has no button, and a setting that this picture doesn't offer has a
    // disabled one. Both fall back to the default, which then gets the stored value; setValue
    // later brings that into the slider's range.
    m_eSetting = button && button->isEnabled() ? setting : E_BASE_DEFAULT;
    m_nValues[m_eSetting] = lines[1].trimmed().toInt();
}

// Keeps the settings for this file and leaves the picture for another time.
void OFillLightDialog::Finish() {
    const QByteArray settings = QByteArray::number(m_eSetting) + "\n" + QByteArray::number(m_oSlider->value()) + "\n";
    QSaveFile file(SettingsFile());
    // The order counts: QSaveFile writes to a temporary file, whose contents go to the disk before
    // commit gives it the final name. If a step before that fails, earlier settings stay as they
    // were.
    const bool written = file.open(QIODevice::WriteOnly) && file.write(settings) == settings.size() && file.flush() &&
                         !WaitForDisk(file.handle());
    // After a failure the dialog stays open, so the user can try again or leave in another way.
    if (!written || !file.commit() || WaitForName(SettingsFile().toStdString())) return ShowMessage(this, TextNotSaved);
    // Closes as Cancel does: DoModal returns false, and no picture is made now.
    reject();
}

// Needs the label's final width, so it runs again whenever the dialog is resized or shown. The
// tooltip has the full line, but only when the label can't show it.
void OFillLightDialog::adjustFileInfo() {
    const QString shown = m_oFileInfo->fontMetrics().elidedText(m_sFileInfo, Qt::ElideRight, m_oFileInfo->width());
    m_oFileInfo->setText(shown);
    // A tooltip takes text that looks like HTML for HTML; the conversion shows a file name with
    // such signs in it as it is.
    m_oFileInfo->setToolTip(shown == m_sFileInfo ? QString() : Qt::convertFromPlainText(m_sFileInfo));
}

void OFillLightDialog::resizeEvent(QResizeEvent* event) {
    QDialog::resizeEvent(event);
    adjustFileInfo();
    if (isVisible()) m_control.UpdateControl();
}

void OFillLightDialog::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    adjustFileInfo();
    // Asking again on a later show costs little: UpdateDevelopParam returns at once when the
    // result at hand has the same parameters and no request is open.
    m_control.UpdateControl();
}

// The size is part of the request, so a resized window gets a preview developed anew for it.
void CFillLightDlgCtrl::UpdateControl() {
    const QSize size = m_dialog.previewWnd().PictureSize();
    UpdateDevelopParam({m_dialog.getDevelopSetting(), m_dialog.getFillLightSliderValue(), size.width(), size.height()});
}

// Takes the latest result, which may be newer than the job that sent the notice. After a failed
// develop it is still the previous picture.
void CFillLightDlgCtrl::InvalidatePreview() { m_dialog.previewWnd().Show(GetResultBitmap()); }
