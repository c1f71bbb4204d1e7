#pragma once

#include <filesystem>

#include "VRF_ReadLib/cross/UnManagedDll.h"
#include "tests/kit/ScriptedEngine/EngineScript.h"

// An engine library without an engine: it does what a test writes into its script. The plug-in finds it like any other
// when its file lies in the folder "Sensor":
//
//     ScriptedEngine engine(folder.Path("Sensor/first.dylib"));
//     engine->capability.ullProcessVersion = ProcessVersion(2, 9, 9, 9);
//
// It stays loaded, with its script, as long as this object lives.
class ScriptedEngine {
public:
    explicit ScriptedEngine(const std::string& path) : m_library(CopyTo(path)) {}
    EngineScript* operator->() const { return reinterpret_cast<EngineScript* (*)()>(m_library.Find("Script"))(); }

private:
    static const std::string& CopyTo(const std::string& path) {
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        std::filesystem::copy_file(SCRIPTED_ENGINE, path);
        return path;
    }
    UnManagedDll m_library;
};
