#pragma once

#include <QDialog>
#include <string>

#include "cross/eKeyId.h"

class QCheckBox;
class QProgressBar;

// What went wrong, until the user has read it.
void ShowMessage(QWidget* parent, eKeyId text);

// Stays on the screen while the caller works.
class OProgressDialog : public QDialog {
public:
    OProgressDialog();
    void ShowNow();                // answers when it has been drawn
    void SetPercent(int percent);  // lets the screen follow, but takes no input

private:
    QProgressBar* m_oBar;
};

class OVersionDialog : public QDialog {
public:
    explicit OVersionDialog(const std::string& pluginFolder);  // where its picture lies
    void DoModal() { exec(); }
};

// A word of caution that the user can do without next time.
class OCautionDialog : public QDialog {
public:
    OCautionDialog();
    bool DoModal() { return exec() == Accepted; }  // false when it was only closed
    bool isChecked() const;

private:
    QCheckBox* m_oCheck;
};
