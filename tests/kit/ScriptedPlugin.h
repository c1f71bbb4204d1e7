#pragma once

#include <gtest/gtest.h>

#include <fstream>

#include "tests/kit/ScriptedEngine/ScriptedEngine.h"
#include "tests/kit/TempFolder.h"
#include "tools/camera/SyntheticCamera.h"

// A plug-in's folder with a scripted engine that offers fill light from -2 to 2, for files of the first sensor.
struct ScriptedPlugin {
    ScriptedPlugin() : engine(folder.Path("Sensor/engine.dylib")) {
        for (const char* name : {"huffcodec.dylib", "surfacebroker.dylib", "Profiles"}) {
            std::filesystem::create_symlink(std::string(PRODUCT_DIR "/") + name, folder.Path(name));
        }
        engine->capability.ullProcessVersion = ProcessVersion(3, 1, 3, 0);
        engine->capability.aField15[6] = {{20, 10}, {-20, 10}, {1, 10}};
    }

    TempFolder folder;
    ScriptedEngine engine;
};

// Takes a small picture and answers the path of its file.
inline std::string TakePicture(const TempFolder& folder, const std::string& name,
                               const SyntheticCamera& camera = SyntheticCamera(), const Scene& scene = PatchesScene()) {
    const std::vector<uint8_t> file = camera.Write(camera.Expose(scene));
    std::ofstream(folder.Path(name), std::ios::binary)
        .write(reinterpret_cast<const char*>(file.data()), static_cast<std::streamsize>(file.size()));
    return folder.Path(name);
}
