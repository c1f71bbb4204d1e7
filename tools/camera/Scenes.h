#pragma once

#include <array>
#include <functional>
#include <string>

// Red, green and blue as the finished picture should show them: 0 is black, 1 is white, what is brighter clips.
using Light = std::array<float, 3>;

// What the camera looks at: x and y run from 0 to 1 across the picture and a little beyond, where the frame goes on.
using Scene = std::function<Light(float x, float y)>;

Scene FlatScene(Light light = {0.5f, 0.5f, 0.5f});
Scene RampScene();                    // grey, from black on the left to white on the right
Scene PatchesScene();                 // 4 x 3 patches: red, green, blue, white; cyan, magenta, yellow, skin; four greys
Scene CheckerScene(int squares = 8);  // so many squares across and down, and a red one in the top left corner
// An evening at a lake: a clear sky, a lamp that clips, a face, woven cloth, leaves, and a boathouse in deep shadow.
Scene LakeScene();
// A picture file (PNG, JPEG, TIFF or binary portable pixmap); throws std::runtime_error when it cannot be read.
Scene PictureScene(const std::string& path);
