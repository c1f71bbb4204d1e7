#include "dialogs/ToolkitSession.h"

#include <dlfcn.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <QApplication>
#include <QDir>
#include <QLibraryInfo>
#include <cstdio>
#include <cstring>

namespace {

bool ReachesX(const char* display) {
    xcb_connection_t* connection = xcb_connect(display, nullptr);
    const bool reached = xcb_connection_has_error(connection) == 0;
    xcb_disconnect(connection);
    return reached;
}

bool ReachesWayland() {
    const QString name = qEnvironmentVariable("WAYLAND_DISPLAY");
    const QString plugins = QLibraryInfo::path(QLibraryInfo::PluginsPath) + "/platforms";
    if (name.isEmpty() || QDir(plugins).entryList({"libqwayland*"}).isEmpty()) return false;
    const QByteArray path = QDir(qEnvironmentVariable("XDG_RUNTIME_DIR")).absoluteFilePath(name).toLocal8Bit();
    sockaddr_un address{AF_UNIX, {}};
    if (path.size() >= static_cast<qsizetype>(sizeof address.sun_path)) return false;
    std::memcpy(address.sun_path, path.data(), path.size());
    const int probe = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const bool reached = connect(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(probe);
    return reached;
}

// Qt ends the whole process when it finds no display, so we look first.
bool HasDisplay() {
    const QString platform = qEnvironmentVariable("QT_QPA_PLATFORM");
    if (!platform.isEmpty() && !platform.startsWith("xcb") && !platform.startsWith("wayland")) return true;
    return ReachesX(nullptr) || ReachesWayland();
}

}  // namespace

std::unique_ptr<ToolkitSession> ToolkitSession::Start() {
    if (!qApp && !HasDisplay()) {
        std::fputs("VRF import: there is no display to show its windows on.\n", stderr);
        return nullptr;
    }
    return std::unique_ptr<ToolkitSession>(new ToolkitSession);
}

ToolkitSession::ToolkitSession() {
    if (qApp) return;
    m_application = std::make_unique<QApplication>(m_argumentCount, m_arguments);
    // Our windows come one after the other; the toolkit must not take the end of one for the end of all.
    m_application->setQuitOnLastWindowClosed(false);
    if (m_translator.load(QLocale(), "qtbase", "_", QLibraryInfo::path(QLibraryInfo::TranslationsPath))) {
        m_application->installTranslator(&m_translator);
    }
}

ToolkitSession::~ToolkitSession() = default;
