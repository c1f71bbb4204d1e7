/*
 * Holds the toolkit session and the progress window between the calls of the import. StartWindows
 * must succeed before LocaleInit, which uses the session unchecked, and EndWindows deletes the
 * progress window before the session.
 */
#pragma once

#include <memory>

#include "cross/CLocaleDictionary.h"
#include "cross/ImportPluginInterface.h"

class OProgressDialog;
class ToolkitSession;

// The plug-in with its windows.
class CTavReaderApp : public ImportPluginInterface {
public:
    // Constructor and destructor are defined in the .cpp file, where the types behind the two
    // unique_ptr members are complete.
    CTavReaderApp();
    ~CTavReaderApp() override;

protected:
    int StartWindows() override;
    void EndWindows() override;
    int LocaleInit() override;
    std::string GetLocaleCode() override { return gLocaleDic.GetLocaleCode(); }
    int DoFileSelect(std::string& path) override;
    int GetFillLight(int& baseSetting, float& fillLight, ImageProcess& driver) override;
    int ShowProgress(bool show) override;
    void SetProgressCallback(ImageProcess& driver) override;
    void ShowMessage(eKeyId text) override;
    void ShowAbout() override;
    std::string GetTempDirectory() override;

private:
    std::unique_ptr<ToolkitSession> m_session;
    std::unique_ptr<OProgressDialog> m_progress;
};
