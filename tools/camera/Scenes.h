#pragma once

#include <array>
#include <functional>
#include <string>

// Red, green and blue in front of the synthetic camera, linear: 0 is black, at 1 the sensor clips.
using Light = std::array<float, 3>;

// What the camera looks at: x and y run from 0 to 1 across the picture and a little beyond, where the frame goes on.
using Scene = std::function<Light(float x, float y)>;

Scene FlatScene(Light light = {0.18f, 0.18f, 0.18f});
Scene RampScene();     // grey, from black on the left to clipping on the right
Scene PatchesScene();  // 4 x 3 patches: red, green, blue, clipped; cyan, magenta, yellow, skin; four greys
Scene CheckerScene(int squares = 8);  // so many squares across and down, and a red one in the top left corner
// A binary portable pixmap (P6) with the usual sRGB values; throws std::runtime_error when it cannot be read.
Scene PictureScene(const std::string& path);
