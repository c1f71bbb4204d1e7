#pragma once

#include "cross/TavUpdateControlBase.h"

class OFillLightDialog;

// Keeps the preview of the develop dialog up to date.
class CFillLightDlgCtrl : public TavUpdateControlBase {
public:
    CFillLightDlgCtrl(OFillLightDialog& dialog, ImageProcess& driver)
        : TavUpdateControlBase(driver), m_dialog(dialog) {}
    ~CFillLightDlgCtrl() override { StopThread(); }

    void UpdateControl();  // something in the dialog has changed

private:
    void InvalidatePreview() override;

    OFillLightDialog& m_dialog;
};
