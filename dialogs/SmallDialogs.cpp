/*
 * Builds the small windows in code; the dialogs hand their widgets to a layout, which makes the
 * window their owner. The progress window runs no event loop of its own: ShowNow and SetPercent
 * process pending events by hand, because the caller keeps the thread busy between them. The
 * others block in exec until the user closes them.
 */
#include "dialogs/SmallDialogs.h"

#include <QCheckBox>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QLabel>
#include <QMessageBox>
#include <QPixmap>
#include <QProgressBar>
#include <QVBoxLayout>
#include <QWindow>

#include "BuildSettings.h"
#include "dialogs/Look.h"
#include "dialogs/OButton.h"

namespace {

constexpr int LongestWait = 500;  // milliseconds for a window to appear

}  // namespace

void ShowMessage(QWidget* parent, eKeyId text) {
    QMessageBox message(QMessageBox::Warning, LocaleStr(TextMessageTitle), LocaleStr(text), QMessageBox::Ok, parent);
    Look::Apply(message);
    message.exec();
}

OProgressDialog::OProgressDialog() : m_oBar(new QProgressBar) {
    setWindowTitle(LocaleStr(TextMessageTitle));
    // Naming the hints one by one leaves out the close button, so the title bar offers no way to
    // end the window during the work.
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    setModal(true);
    Look::Apply(*this);
    m_oBar->setTextVisible(false);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 20, 24, 22);
    layout->setSpacing(12);
    layout->addWidget(new QLabel(LocaleStr(TextProgress)));
    layout->addWidget(m_oBar);
    // Only after the widgets are in the layout does its size hint give the height that they need.
    setFixedSize(320, layout->sizeHint().height());
}

void OProgressDialog::ShowNow() {
    show();
    QElapsedTimer time;
    time.start();
    // A window system shows windows in its own time, and what is drawn before that is lost. The
    // limit keeps a window that is never exposed, such as a covered one, from holding up the work.
    while (!windowHandle()->isExposed() && time.elapsed() < LongestWait) {
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents, 10);
    }
    // Draws at once, whereas update would wait for an event loop that the caller may not reach
    // soon.
    repaint();
}

void OProgressDialog::SetPercent(int percent) {
    // Repeated values return early, so a caller may report often without paying for event
    // processing each time.
    if (percent == m_oBar->value()) return;
    m_oBar->setValue(percent);
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

OVersionDialog::OVersionDialog(const std::string& pluginFolder) {
    setWindowTitle(LocaleStr(TextVersionTitle));
    Look::Apply(*this);
    auto* picture = new QLabel;
    QPixmap image(QString::fromStdString(pluginFolder + "Ps_plugin_version.png"));
    // Two pixels of the picture to each unit of the layout: one 640 pixels wide takes up 320.
    image.setDevicePixelRatio(2);
    picture->setPixmap(image);

    auto* texts = new QVBoxLayout;
    texts->setContentsMargins(24, 16, 24, 20);
    texts->setSpacing(6);
    auto* version = new QLabel(QString("Version ") + PLUGIN_VERSION);
    version->setStyleSheet("font-size: 15px;");
    texts->addWidget(version);
    for (const char* line : {"© Kesta. All rights reserved.", "Uses the Qt toolkit under the LGPL, version 3."}) {
        auto* label = new QLabel(QString::fromUtf8(line));
        label->setProperty("faint", true);
        texts->addWidget(label);
    }
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(picture);
    layout->addLayout(texts);
    // The window keeps to the size hint of its contents, so the picture and texts decide its size.
    layout->setSizeConstraint(QLayout::SetFixedSize);
}

OCautionDialog::OCautionDialog() : m_oCheck(new QCheckBox(LocaleStr(TextCautionNeverAgain))) {
    setWindowTitle(LocaleStr(TextCautionTitle));
    Look::Apply(*this);
    auto* message = new QLabel(LocaleStr(TextCaution));
    message->setWordWrap(true);
    auto* ok = new OButton(LocaleStr(TextCautionOk), this);
    // Only this button leads to Accepted; closing the window gives Rejected, which DoModal reports
    // as false.
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);
    auto* bottom = new QHBoxLayout;
    bottom->addWidget(m_oCheck);
    bottom->addStretch();
    bottom->addWidget(ok);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 20, 24, 20);
    layout->setSpacing(24);
    layout->addWidget(message);
    layout->addLayout(bottom);
    setFixedWidth(460);
}

bool OCautionDialog::isChecked() const { return m_oCheck->isChecked(); }
