#pragma once

#include <memory>
#include <span>
#include <string>

#include "VRF_ReadLib/cross/AdjustmentParameters.h"
#include "VRF_ReadLib/cross/FileIOManager.h"
#include "VRF_ReadLib/cross/FileIOVrfRawImage.h"
#include "VRF_ReadLib/cross/ImageProcessingManager.h"
#include "VRF_ReadLib/cross/SentSettings.h"
#include "VRF_ReadLib/cross/VersionCheckManager.h"
#include "VRF_ReadLib/cross/ZeroedBytes.h"

enum E_DEVELOP_PURPOSE {
    E_DEVELOP_BITMAP,   // full size, 24 bits a pixel
    E_DEVELOP_16BIT,    // full size, 48 bits a pixel
    E_DEVELOP_PREVIEW,  // small, 24 bits a pixel
};

// The develop driver of one import: starts the libraries, reads a file, develops it as often as asked. Its operations
// must not overlap, and only one driver may have a file at a time, from its first setFile to its end: to the engines
// all of them are the same window, with memory for one picture. So several pictures at once take as many processes.
// Fork them before the first develop: engines have threads, and a copy without them hangs when it develops or exits.
// A driver may live until the program exits, but then nothing may be developing: a progress callback cancels, and
// leaves exit() to whoever called process. Of the program and its libraries only one at a time may have drivers: when
// the last of one library ends, engines and broker end for all.
class ImageProcess {
public:
    ImageProcess() = default;
    // With initDll, whose answer only a call of its own tells.
    ImageProcess(const std::string& temporaryFolder, const std::string& pluginFolder) {
        initDll(temporaryFolder, pluginFolder);
    }
    ~ImageProcess();
    ImageProcess(const ImageProcess&) = delete;
    ImageProcess& operator=(const ImageProcess&) = delete;

    // Loads everything that lies beside the plug-in; an empty plug-in folder is the plug-in's own. The temporary folder
    // is for the engines alone: other files in it are deleted, unless it is one for all programs, such as /tmp. Answers
    // 0; -1 without decoders, -3 without a willing memory broker, -2 when it refuses the sizes, -4 without a willing
    // engine. What did not start can be tried again.
    int initDll(const std::string& temporaryFolder, std::string pluginFolder);

    // Reads a file and decodes its sensor data; the one before is forgotten. Answers 0 when it can be developed; -9
    // when it is no raw file, -1 when no engine serves it or none was started, -3 when it has no size, MemoryShort, or
    // what the reader of the file says.
    int setFile(const std::string& path);
    static constexpr int MemoryShort = 10;
    bool isCameraUnknown() const { return m_cameraUnknown; }  // whether a -1 meant that no engine serves the file

    // Answers 0; 1 when the progress callback cancelled, -2 without a file, -3 when the engine cannot tell the size of
    // its output, -4 when it fails. Previews may be smaller than width x height, or a column and a row larger; 0 stands
    // for an eighth of the picture. Both must be in the proportion of file().header, also where the picture is turned:
    // in another box the preview is squeezed or too large.
    int process(int baseSetting, float fillLight, E_DEVELOP_PURPOSE purpose, int width = 0, int height = 0);
    // Why the last develop failed: what the engine answered, or E_ANSWER_NO_MEMORY when there was none for the driver.
    int failure() const { return m_failure; }

    // The decoded sensor data; empty without a file.
    std::span<const uint8_t> getRaw() const;

    // What the last develop of each purpose left, until the next one. The 48-bit pixels come without their bitmap
    // header: blue, green, red, in rows that end with `rowPadding` bytes. Behind the last row there may be more bytes.
    std::span<const uint8_t> getBitmap() const { return Output(E_DEVELOP_BITMAP); }
    std::span<const uint8_t> getPreview() const { return Output(E_DEVELOP_PREVIEW); }
    std::span<const uint8_t> get16bitRGB() const;
    // Of the last develop of any purpose.
    uint32_t developedWidth = 0;
    uint32_t developedHeight = 0;
    uint32_t rowPadding = 0;

    const ImageFileInfo& file() const { return m_file; }
    bool hasSavedAdjustments() const { return m_savedAdjustments; }

    // The fill light that the file's engine offers; nothing but 0 without a file.
    struct Range {
        float minimum = 0, maximum = 0;
    };
    Range getFillLightRange() const;

    static int progressBarCallBackPreliminary(int) { return 0; }                // lets every develop run to its end
    ProgressCallback progress = &ImageProcess::progressBarCallBackPreliminary;  // gets percentages; 1 cancels

private:
    int setFileBase();
    void ForgetFile();
    tagAdjustmentParameters Adjustments(int baseSetting, float fillLight) const;
    int Develop(const tagAdjustmentParameters& settings, E_DEVELOP_PURPOSE purpose);
    std::span<const uint8_t> Output(E_DEVELOP_PURPOSE purpose) const {
        return {m_outputs[purpose].data(), m_outputs[purpose].size()};
    }

    std::unique_ptr<FileIOManager> m_files;
    std::unique_ptr<ImageProcessingManager> m_memory;
    std::unique_ptr<VersionCheckManager> m_engines;

    ImageFileInfo m_file;
    bool m_savedAdjustments = true;
    const ClassDllCapabilityData* m_engine = nullptr;  // serves the file
    BorrowedSurface m_rawImage;
    RawImageInfo m_raw;
    std::string m_uniqueId;
    uint8_t m_histogram[128] = {};            // the engine's to fill
    tagAdjustmentParameters m_captureRecord;  // what does not depend on the user
    SentSettings m_sent;
    bool m_cameraUnknown = false;
    int m_failure = E_ANSWER_DONE;
    ZeroedBytes m_outputs[3];  // by purpose
};
