#pragma once

#include <QTranslator>
#include <memory>
#include <string>

class QApplication;

// Qt for as long as we have windows: the host's own where it has one, else one of ours.
class ToolkitSession {
public:
    // False, and a line on standard error, when another thread than that of the windows calls.
    static bool IsOnItsThread();

    // Null, and a line on standard error, when no windows can be shown.
    static std::unique_ptr<ToolkitSession> Start();
    ~ToolkitSession();

    // Of the toolkit's own windows and buttons, such as "de". A host's toolkit keeps that of the host.
    void SetLanguage(const std::string& language);

private:
    ToolkitSession();
    void StartToolkit(const QString& platform);

    int m_argumentCount = 1;
    char m_name[18] = "vrf_import_plugin";
    char m_option[10] = "-platform";
    QByteArray m_platform;
    char m_themeOption[15] = "-platformtheme";
    char m_theme[8] = "generic";
    char* m_arguments[6] = {m_name, m_option};
    std::string m_hostLocale;  // set back at the end
    std::unique_ptr<QApplication> m_application;
    QTranslator m_translator;
};
