#pragma once

#include <QTranslator>
#include <memory>

class QApplication;

// Qt for as long as we have windows: the host's own where it has one, else one of ours.
class ToolkitSession {
public:
    // Null, and a line on standard error, when there is no display to show windows on.
    static std::unique_ptr<ToolkitSession> Start();
    ~ToolkitSession();

private:
    ToolkitSession();

    int m_argumentCount = 1;
    char m_name[18] = "vrf_import_plugin";
    char* m_arguments[2] = {m_name, nullptr};
    std::unique_ptr<QApplication> m_application;
    QTranslator m_translator;  // for the toolkit's own windows
};
