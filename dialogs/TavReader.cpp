#include "dialogs/TavReader.h"

#include <QDir>
#include <QFileDialog>
#include <QHeaderView>
#include <QStandardPaths>
#include <QTreeView>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "dialogs/Look.h"
#include "dialogs/OFillLightDialog.h"
#include "dialogs/SmallDialogs.h"
#include "dialogs/ToolkitSession.h"

namespace {

namespace fs = std::filesystem;

OProgressDialog* gProgress = nullptr;  // what the develop callback reports to

int SetProgressWrap(int percent) {
    if (gProgress) gProgress->SetPercent(percent);
    return 0;  // the finished picture is never cancelled
}

// Where programs keep the user's data.
fs::path UserData() {
    const char* data = std::getenv("XDG_DATA_HOME");
    if (data && *data == '/') return data;  // relative ones don't count
    const char* home = std::getenv("HOME");
    return home && *home == '/' ? fs::path(home) / ".local/share" : fs::path();
}

}  // namespace

CTavReaderApp::CTavReaderApp() = default;
CTavReaderApp::~CTavReaderApp() {
    // Whatever is still open belongs to a process that ends, with half of the toolkit gone already.
    m_progress.release();
    m_session.release();
}

int CTavReaderApp::StartWindows() {
    if (!m_session) m_session = ToolkitSession::Start();
    return m_session ? 0 : -1;
}

void CTavReaderApp::EndWindows() {
    ShowProgress(false);
    m_session.reset();
}

int CTavReaderApp::LocaleInit() {
    const int answer = gLocaleDic.Init(m_sFolder + "Plugin_String_Both.txt");
    m_session->SetLanguage(gLocaleDic.GetLanguage());
    return answer;
}

int CTavReaderApp::DoFileSelect(std::string& path) {
    QString folder = path.empty() ? QStandardPaths::writableLocation(QStandardPaths::PicturesLocation)
                                  : QString::fromStdString(fs::path(path).parent_path());
    for (;;) {
        if (!QDir(folder).exists()) folder = QDir::homePath();  // or its name is taken for that of a file
        // A new one for each choice: a panel that opens again may answer the file chosen before.
        QFileDialog panel(nullptr, QString(), folder, "VRF (*.vrf *.VRF)");
        panel.setFileMode(QFileDialog::ExistingFile);
        Look::Resize(panel, {860, 520});
        if (auto* files = panel.findChild<QTreeView*>("treeView")) {
            files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        }
        if (panel.exec() != QDialog::Accepted) return -1;
        const std::string chosen = panel.selectedFiles().value(0).toStdString();
        const int answer = SetFile2ImageProcess(chosen);
        if (answer == 0) {
            path = chosen;
            return 0;
        }
        ShowMessage(answer == ImageProcess::MemoryShort ? TextMemoryShort : TextCannotOpen);
        folder = QString::fromStdString(fs::path(chosen).parent_path());
    }
}

int CTavReaderApp::GetFillLight(int& baseSetting, float& fillLight, ImageProcess& driver) {
    OFillLightDialog dialog(driver);
    if (!dialog.DoModal()) return 1;
    baseSetting = dialog.getDevelopSetting();
    fillLight = dialog.getFillLightSliderValue();
    return 0;
}

int CTavReaderApp::ShowProgress(bool show) {
    m_progress.reset(show ? new OProgressDialog : nullptr);
    gProgress = m_progress.get();
    if (m_progress) m_progress->ShowNow();
    return 0;
}

void CTavReaderApp::SetProgressCallback(ImageProcess& driver) { driver.progress = SetProgressWrap; }

void CTavReaderApp::ShowMessage(eKeyId text) { ::ShowMessage(nullptr, text); }

void CTavReaderApp::ShowAbout() { OVersionDialog(m_sFolder).DoModal(); }

std::string CTavReaderApp::GetTempDirectory() {
    const fs::path data = UserData();
    if (data.empty()) {
        std::fputs("VRF import: without HOME there is no folder for temporary files.\n", stderr);
        return {};
    }
    // Its files are deleted at each start: whoever put a link here must not choose which.
    const fs::path folder = data / "KESTA Plugin" / "Temp";
    std::error_code ignored;
    if (!fs::is_symlink(fs::symlink_status(folder, ignored))) return folder;
    std::fprintf(stderr, "VRF import: %s must be a folder of its own, not a link.\n", folder.c_str());
    return {};
}
