#include "dialogs/ToolkitSession.h"

#include <dlfcn.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <QApplication>
#include <QDir>
#include <QJsonArray>
#include <QJsonObject>
#include <QLibraryInfo>
#include <QPluginLoader>
#include <QThread>
#include <clocale>
#include <cstdio>
#include <cstring>
#include <optional>

namespace {

bool ReachesX() {
    xcb_connection_t* connection = xcb_connect(nullptr, nullptr);
    const bool reached = xcb_connection_has_error(connection) == 0;
    xcb_disconnect(connection);
    return reached;
}

bool ReachesWayland() {
    const QString name = qEnvironmentVariable("WAYLAND_DISPLAY");
    if (name.isEmpty()) return false;
    const QByteArray path = QDir(qEnvironmentVariable("XDG_RUNTIME_DIR")).absoluteFilePath(name).toLocal8Bit();
    sockaddr_un address{AF_UNIX, {}};
    if (path.size() >= static_cast<qsizetype>(sizeof address.sun_path)) return false;
    std::memcpy(address.sun_path, path.data(), path.size());
    const int probe = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const bool reached = connect(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(probe);
    return reached;
}

bool HasPlugin(const QString& platform) {
    QStringList folders{qEnvironmentVariable("QT_QPA_PLATFORM_PLUGIN_PATH")};
    for (const QString& folder : QCoreApplication::libraryPaths()) folders << folder + "/platforms";
    folders.removeAll(QString());
    for (const QString& folder : folders) {
        for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files)) {
            const QJsonObject facts = QPluginLoader(file.filePath()).metaData().value("MetaData").toObject();
            if (facts.value("Keys").toArray().contains(platform)) return true;
        }
    }
    return false;
}

// Answers for platforms with a window of our own among others. Those that take a whole screen have a host that started
// them.
bool CanStart(const QString& entry) {
    const QString platform = entry.section(':', 0, 0).toLower();  // options may follow
    if (!HasPlugin(platform)) return false;
    if (platform == "xcb") return ReachesX();
    if (platform.startsWith("wayland")) return ReachesWayland();
    return platform == "offscreen" || platform == "minimal" || platform == "vnc";
}

// What to start Qt with; empty leaves it the choice. Qt ends the whole process when it finds no display, so we look
// first.
std::optional<QString> FindPlatform() {
    const QStringList named = qEnvironmentVariable("QT_QPA_PLATFORM").split(';', Qt::SkipEmptyParts);
    for (const QString& entry : named) {
        if (CanStart(entry)) return entry;
    }
    if (!named.isEmpty()) return std::nullopt;
    if (CanStart("xcb")) return QString();
    if (CanStart("wayland")) return "wayland";
    return std::nullopt;
}

// On many desktops Qt loads GTK 3 for their theme, and no process survives two kinds of GTK.
bool HasAnotherGtk() {
    for (const char* name : {"libgtk-x11-2.0.so.0", "libgtk-4.so.1"}) {
        if (void* gtk = dlopen(name, RTLD_LAZY | RTLD_NOLOAD)) {
            dlclose(gtk);
            return true;
        }
    }
    return false;
}

}  // namespace

bool ToolkitSession::IsOnItsThread() {
    const QCoreApplication* application = QCoreApplication::instance();
    // Without one Qt stays with the first thread that it meets, and that must not end before the program.
    if (application ? application->thread() == QThread::currentThread() : gettid() == getpid()) return true;
    std::fputs("VRF import: the program must call from its main thread, or from that of its QApplication.\n", stderr);
    return false;
}

std::unique_ptr<ToolkitSession> ToolkitSession::Start() {
    std::unique_ptr<ToolkitSession> session(new ToolkitSession);
    if (const QCoreApplication* host = QCoreApplication::instance()) {
        if (qobject_cast<const QApplication*>(host)) return session;
        std::fputs("VRF import: the program has an application object that cannot show its windows.\n", stderr);
        return nullptr;
    }
    const std::optional<QString> platform = FindPlatform();
    if (!platform) {
        std::fputs("VRF import: there is no display to show its windows on.\n", stderr);
        return nullptr;
    }
    session->StartToolkit(*platform);
    return session;
}

void ToolkitSession::StartToolkit(const QString& platform) {
    m_platform = platform.toLocal8Bit();
    m_argumentCount = platform.isEmpty() ? 1 : 3;
    m_arguments[2] = m_platform.data();
    m_hostLocale = std::setlocale(LC_ALL, nullptr);
    const std::string numbers = std::setlocale(LC_NUMERIC, nullptr);
    // Numbers must stay as the host writes them, maybe into a file at this moment. Qt takes over the user's locale with
    // the first application of a process, so that one ends at once. The desktop's own file panel needs the rest.
    { const QCoreApplication first(m_argumentCount, m_arguments); }
    std::setlocale(LC_ALL, "");
    std::setlocale(LC_NUMERIC, numbers.c_str());
    if (HasAnotherGtk()) {
        QApplication::setDesktopSettingsAware(false);
        m_arguments[m_argumentCount++] = m_themeOption;  // goes before the user's QT_QPA_PLATFORMTHEME
        m_arguments[m_argumentCount++] = m_theme;
    }
    m_application = std::make_unique<QApplication>(m_argumentCount, m_arguments);
    std::setlocale(LC_NUMERIC, numbers.c_str());  // the desktop's theme may have taken over the user's, too
    // Our windows come one after the other; the toolkit must not take the end of one for the end of all.
    m_application->setQuitOnLastWindowClosed(false);
}

void ToolkitSession::SetLanguage(const std::string& language) {
    if (!m_application) return;
    m_application->removeTranslator(&m_translator);
    const QString folder = QLibraryInfo::path(QLibraryInfo::TranslationsPath);
    if (m_translator.load(QLocale(QString::fromStdString(language)), "qtbase", "_", folder)) {
        m_application->installTranslator(&m_translator);
    }
}

ToolkitSession::ToolkitSession() = default;
ToolkitSession::~ToolkitSession() {
    if (!m_hostLocale.empty()) std::setlocale(LC_ALL, m_hostLocale.c_str());
}
