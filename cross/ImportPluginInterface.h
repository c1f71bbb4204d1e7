#pragma once

#include <memory>
#include <string>

#include "VRF_ReadLib/cross/Compatible.h"
#include "VRF_ReadLib/cross/ImageProcess.h"
#include "cross/Globals.h"
#include "cross/eKeyId.h"

// An import of a raw file, step by step as the host asks for it: the user chooses a file and how to develop it
// (prepare), it is developed and described (start), its rows go over (continue). The windows are the derived class's.
class ImportPluginInterface {
public:
    explicit ImportPluginInterface(std::string folder = getCurrentDirA()) : m_sFolder(std::move(folder)) {}
    // An import that is open when the process ends is left as it is: engines and toolkit may have gone before.
    virtual ~ImportPluginInterface() { m_pImgProc.release(); }

    // The host's entry, see HostInterface.h. No exception leaves it.
    void PluginMain(int16_t step, AcquireRecord* record, HostHandle* data, int16_t* result);

    void EndImport();  // gives back engines, memory and windows
    void EndAtExit();  // the same, unless the program exits from one of our windows: its import needs them still

protected:
    // What the user sees. Answers of int are 0 for success.
    virtual int StartWindows() = 0;                     // before all others; may be asked again
    virtual void EndWindows() = 0;                      // nothing of them may remain
    virtual int LocaleInit() = 0;                       // loads the texts
    virtual std::string GetLocaleCode() { return {}; }  // such as "de-DE"
    virtual int DoFileSelect(std::string& path) = 0;
    virtual int GetFillLight(int& baseSetting, float& fillLight, ImageProcess& driver) = 0;
    virtual int ShowProgress(bool show) = 0;
    virtual void SetProgressCallback(ImageProcess& driver) = 0;
    virtual void ShowMessage(eKeyId text) = 0;
    virtual void ShowAbout() = 0;
    virtual std::string GetTempDirectory() = 0;  // empty when there is no place for it

    const std::string m_sFolder;  // where the plug-in and all that belongs to it lies, ending in "/"

    int SetFile2ImageProcess(const std::string& path) { return m_pImgProc ? m_pImgProc->setFile(path) : -1; }

private:
    void DoPrepare(Globals& globals);
    void DoStart(Globals& globals);
    void DoContinue(Globals& globals);
    void DoFinish(Globals& globals);
    void DoFinalize(Globals& globals);

    int ChooseFile();
    int StartLibraries(const std::string& temporaryFolder);
    int Develop(const Globals& globals);  // 1 when it was cancelled
    // What is kept here belongs to the import that was prepared last. Others may still be asked for their next step.
    bool IsCurrent(const Globals& globals) const { return globals.import == m_uiImport; }

    uint32_t m_uiImport = 0;                   // how many were prepared
    std::unique_ptr<ImageProcess> m_pImgProc;  // from prepare to the end of the import
    std::string m_sPath;
    std::u16string m_sDocumentName;  // the host reads it until the next import
    int m_iBaseSetting = 0;
    float m_fFillLight = 0;
};
