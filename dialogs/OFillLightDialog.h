#pragma once

#include <QDialog>
#include <array>

#include "dialogs/CFillLightDlgCtrl.h"

class OFillLightSlider;
class OPreviewWnd;
class QButtonGroup;
class QLabel;
class QLayout;
struct tCaptureInfo;

// The develop dialog: a live preview of the file that the driver has open, from which settings it is developed, and its
// fill light. What the user left here for a file lies beside it, in a file of the same name with ".bin" behind it.
class OFillLightDialog : public QDialog {
public:
    explicit OFillLightDialog(ImageProcess& driver);

    bool DoModal() { return exec() == Accepted; }  // true when the user wants to have the picture

    int getDevelopSetting() const { return m_eSetting; }
    float getFillLightSliderValue() const;
    OPreviewWnd& previewWnd() const { return *m_oPreviewWnd; }

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    QLayout* Settings();
    QLayout* FillLight();
    QLayout* Buttons();
    void AddSetting(QLayout& settings, int setting, int text, bool offered);
    void changeSetting(int setting);
    void updateValue();
    void Finish();
    void ReadSettingsFile();
    void adjustFileInfo();
    QString SettingsFile() const;

    ImageProcess& m_driver;
    int m_eSetting = 0;
    std::array<int, 3> m_nValues = {};  // of the slider, for each base setting
    QString m_sFileInfo;

    QButtonGroup* m_oSettings = nullptr;
    OFillLightSlider* m_oSlider = nullptr;
    QLabel* m_oValue = nullptr;
    QLabel* m_oFileInfo = nullptr;
    OPreviewWnd* m_oPreviewWnd = nullptr;
    CFillLightDlgCtrl m_control;  // the last one: it stops before the widgets go
};

// What is known of a capture, in one line.
QString makeInfoStr(const QString& fileName, const tCaptureInfo& info);
