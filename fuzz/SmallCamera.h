#pragma once

#include "tools/camera/SyntheticCamera.h"

// Makes a camera's pictures so small that a fuzzer soon comes to every byte of its files.
inline SyntheticCamera Shrunk(SyntheticCamera camera, int columns = 16, int rows = 8) {
    camera.columns = columns;
    camera.rows = rows;
    camera.active = {2, 2, 13, 5};
    camera.header.width = 12;
    camera.header.height = 4;
    return camera;
}

inline std::vector<uint8_t> RawSectionOf(SyntheticCamera camera) {
    camera.preview = false;
    return camera.Sections(camera.Expose(PatchesScene(), 1))[0].bytes;
}
