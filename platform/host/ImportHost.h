#pragma once

#include <string>
#include <vector>

#include "platform/host/HostInterface.h"

// What an import left in the editor.
struct ImportedDocument {
    int32_t width = 0;
    int32_t height = 0;
    std::vector<std::vector<uint8_t>> planes;  // without padding; see AcquireRecord for their order and depth
    std::vector<uint8_t> profile;              // ICC
    std::vector<uint8_t> exif;
    std::u16string name;
};

// An image editor without windows of its own, with one import plug-in loaded. One may live at a time.
class ImportHost {
public:
    explicit ImportHost(const std::string& plugin);  // its file; throws std::runtime_error when it doesn't load
    explicit ImportHost(PluginMainEntry* plugin);    // one that is part of the program
    ~ImportHost();
    ImportHost(const ImportHost&) = delete;
    ImportHost& operator=(const ImportHost&) = delete;

    // Runs imports until the plug-in has no more pictures. Answers 0 with a document for each, or the plug-in's error.
    int16_t Import(std::vector<ImportedDocument>& documents);
    void About() { Call(ImportAbout); }

    // Single steps, for hosts that behave otherwise. What the plug-in sees may be changed between them.
    int16_t Call(ImportStep step);
    void EndOfImport();  // gives back what the plug-in kept from step to step
    AcquireRecord record;
    DescriptorParameters descriptors;  // after an import: what a recorded action would hold
    ImportedDocument document;         // the one under way

private:
    void* m_library = nullptr;
    PluginMainEntry* m_entry = nullptr;
    HostHandle m_data = nullptr;  // the plug-in's
};
