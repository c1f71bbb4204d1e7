/*
 * Provides scenes: functions that answer the light at a position, with x running right and y down,
 * both from 0 to 1 across the picture. Some are plain test patterns and one samples a picture
 * file. The lake is computed from hashed noise and painted from back to front, later parts
 * covering earlier ones. Nothing changes between calls, so a position gives the same light each
 * time.
 */
#include "tools/camera/Scenes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>

#include "tools/camera/PictureFile.h"

Scene FlatScene(Light light) {
    return [=](float, float) { return light; };
}

Scene RampScene() {
    return [](float x, float) { return Light{x, x, x}; };
}

Scene PatchesScene() {
    return [](float x, float y) {
        static constexpr Light Patches[3][4] = {
            {{0.7f, 0.2f, 0.2f}, {0.25f, 0.6f, 0.25f}, {0.2f, 0.25f, 0.65f}, {1, 1, 1}},
            {{0.15f, 0.6f, 0.7f}, {0.7f, 0.3f, 0.6f}, {0.9f, 0.8f, 0.2f}, {0.8f, 0.6f, 0.5f}},
            {{0.15f, 0.15f, 0.15f}, {0.35f, 0.35f, 0.35f}, {0.6f, 0.6f, 0.6f}, {0.85f, 0.85f, 0.85f}}};
        // The clamp matters at the far edges: y = 1 gives 3, which must fall into the last row, 2.
        return Patches[std::clamp<int>(y * 3, 0, 2)][std::clamp<int>(x * 4, 0, 3)];
    };
}

Scene CheckerScene(int squares) {
    return [=](float x, float y) {
        const int column = std::floor(x * squares);
        const int row = std::floor(y * squares);
        // The single red square at the top left shows whether a picture was mirrored or turned.
        if (column <= 0 && row <= 0) return Light{0.8f, 0.15f, 0.15f};
        return (column + row) % 2 ? Light{0.15f, 0.15f, 0.15f} : Light{0.8f, 0.8f, 0.8f};
    };
}

Scene PictureScene(const std::string& path) {
    // The file is read here, so a bad one throws when the scene is made and not at its first use.
    // Copies of the function share the pixels.
    return [picture = std::make_shared<PictureFile>(ReadPicture(path))](float x, float y) {
        // Between the four nearest pixels.
        const float column = std::clamp(x * picture->columns - 0.5f, 0.f, picture->columns - 1.f);
        const float row = std::clamp(y * picture->rows - 0.5f, 0.f, picture->rows - 1.f);
        const int left = column, top = row;
        // At the last pixel the neighbour is that pixel itself.
        const int right = std::min(left + 1, picture->columns - 1), bottom = std::min(top + 1, picture->rows - 1);
        auto at = [&](int c, int r, int channel) {
            return picture->pixels[size_t{1} * r * picture->columns + c][channel] / 65535.f;
        };
        Light light;
        for (int i = 0; i < 3; ++i) {
            const float upper = std::lerp(at(left, top, i), at(right, top, i), column - left);
            const float lower = std::lerp(at(left, bottom, i), at(right, bottom, i), column - left);
            light[i] = std::lerp(upper, lower, row - top);
        }
        return light;
    };
}

// --- the lake ---

namespace {

Light operator*(const Light& light, float f) { return {light[0] * f, light[1] * f, light[2] * f}; }
Light Mix(const Light& a, const Light& b, float t) {
    return {std::lerp(a[0], b[0], t), std::lerp(a[1], b[1], t), std::lerp(a[2], b[2], t)};
}
// `from` may exceed `to`, which makes the step fall: Step(0.035f, 0, v) is 1 at v = 0 and 0 from
// 0.035 on. The two must differ.
float Step(float from, float to, float value) {  // 0 to 1, softly
    const float t = std::clamp((value - from) / (to - from), 0.f, 1.f);
    return t * t * (3 - 2 * t);
}
// 0 to 1, the same for the same whole numbers.
float Chance(int x, int y) {
    // The multiplications are unsigned, so negative cells and overflow wrap in a defined way.
    uint32_t h = x * 0x8DA6B343u ^ y * 0xD8163841u;
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    h = (h ^ h >> 12) * 0x297A2D39u;
    return (h ^ h >> 15) / 4294967296.f;
}
// Smooth noise from 0 to 1: the chances at the four corners of a unit cell, blended. Step has no
// slope at its ends, which hides the seams between cells.
float Cloudy(float x, float y) {
    const float column = std::floor(x), row = std::floor(y);
    const int c = column, r = row;
    const float s = Step(0, 1, x - column), t = Step(0, 1, y - row);
    return std::lerp(std::lerp(Chance(c, r), Chance(c + 1, r), s), std::lerp(Chance(c, r + 1), Chance(c + 1, r + 1), s),
                     t);
}
// Adds finer noise with less weight. The weights sum to 1, so the result stays between 0 and 1.
float Rough(float x, float y) {
    return 0.55f * Cloudy(x, y) + 0.3f * Cloudy(2 * x, 2 * y) + 0.15f * Cloudy(4 * x, 4 * y);
}

// The height of the waterline, shared by sky, ridges and water.
constexpr float Shore = 0.56f;

Light Sky(float x, float y) {
    const Light light = Mix({0.33f, 0.46f, 0.66f}, {0.97f, 0.80f, 0.62f}, Step(0, Shore, y));
    // The larger factor on y makes clouds wider than they are high.
    return Mix(light, {0.98f, 0.88f, 0.80f}, 0.5f * Step(0.55f, 0.8f, Rough(4 * x, 14 * y)));
}

Light Distance(float x, float y) {
    static constexpr Light Ridges[] = {{0.56f, 0.57f, 0.66f}, {0.36f, 0.42f, 0.47f}, {0.17f, 0.25f, 0.22f}};
    Light light = Sky(x, y);
    for (int i = 0; i < 3; ++i) {
        // From the farthest ridge to the nearest, each 0.045 lower and covering what lies beneath
        // its line. 7 * i gives each its own outline; the fine jagged term is 0 for the farthest.
        const float ridge =
            Shore - 0.13f + 0.045f * i - 0.09f * (Rough(3 * x + 7 * i, 0.5f) - 0.5f) - 0.004f * i * Cloudy(220 * x, i);
        light = Mix(light, Ridges[i], Step(0, 0.0015f, y - ridge));
    }
    return light;
}

Light Water(float x, float y) {
    const float depth = y - Shore;
    // The quotient crowds the waves near the shore and stretches them towards the viewer.
    const float wave = Cloudy(18 * x, 260 * depth / (0.3f + depth)) - 0.5f;
    // Mirrors the view at the shore: without a wave, y = 0.76 lies 0.2 deep and shows what stands
    // at 0.56 - 0.18 = 0.38.
    return Mix(Distance(x, Shore - 0.9f * depth + 0.09f * wave), {0.16f, 0.24f, 0.30f}, 0.35f + 0.25f * wave);
}

// Planks in evening light, and a door to a room without any.
Light Boathouse(float x, float y) {
    const float plank = x * 85;
    // The whole part of `plank` gives each plank a tone of its own; the second term adds grain
    // along it.
    const float grain = Rough(3 * std::floor(plank), 0) * 0.35f + 0.25f * Cloudy(plank * 6, y * 12);
    Light light =
        Light{0.42f, 0.24f, 0.17f} * (0.65f + grain) * (0.55f + 0.45f * Step(0, 0.06f, plank - std::floor(plank)));
    if (x > 0.055f && x < 0.135f && y > 0.52f) {
        // Slanted bright stripes, where the fraction is within about 0.03 of a whole number.
        const float oars = Step(0.47f, 0.5f, std::abs(std::fmod(x * 40 + y, 1.f) - 0.5f));
        light = Light{0.045f, 0.05f, 0.065f} * (0.45f + 0.8f * oars + 0.6f * Cloudy(60 * x, 40 * y));
    }
    return light;
}

// A woven scarf and coat: threads over and under each other.
Light Cloth(float x, float y) {
    const float across = x * 420, down = y * 280;
    const bool over = (static_cast<int>(across) + static_cast<int>(down) / 2) % 2;
    // Distance from the middle of the thread on top, 0 to 0.5; the edges come out darker, which
    // makes threads look round.
    const float thread = std::abs((over ? across - std::floor(across) : down - std::floor(down)) - 0.5f);
    const bool check = std::fmod(x * 26, 1.f) < 0.18f || std::fmod(y * 17, 1.f) < 0.18f;
    return (check ? Light{0.78f, 0.70f, 0.55f} : Light{0.55f, 0.13f, 0.16f}) * (1.08f - 0.75f * thread) *
           (0.7f + 0.4f * Rough(6 * x, 5 * y));
}

// Somebody at the water, the lamp from the right.
bool Person(float x, float y, Light& light) {
    // The factor 1.5 gives px and py the same scale in a 3:2 picture, so equal radii look round.
    const float px = (x - 0.45f) * 1.5f, py = y - 0.60f;
    // Positive below an arch whose top is at y = 0.765. The coat is painted after the neck and
    // covers its lower end.
    const float shoulders = py - 0.165f - 1.1f * px * px;
    if (std::abs(px) < 0.042f && py > 0.08f) light = Light{0.72f, 0.50f, 0.41f} * (0.75f + 3 * px);
    if (shoulders > 0) light = Cloth(x - 0.1f * shoulders, y);
    const float head = std::hypot(px / 0.095f, py / 0.135f);
    const float hair = std::hypot(px / 0.118f, (py + 0.022f) / 0.145f) + 0.02f * Cloudy(px * 900, py * 20);
    // Hair shows outside the face's ellipse and, inside it, above a slanted line across the
    // forehead.
    if (hair < 1 && (head > 0.93f || py < -0.07f + 0.25f * px)) {
        light = Light{0.34f, 0.21f, 0.13f} * (0.5f + 0.9f * Cloudy(px * 1100 + 60 * py, py * 14)) *
                (0.6f + 0.5f * Step(-0.1f, 0.1f, px));
        return true;
    }
    if (head < 1) {
        const float side = 0.72f + 0.30f * Step(-0.09f, 0.09f, px) - 0.12f * head * head;
        light = Light{0.90f, 0.69f, 0.58f} * (side + 0.025f * Rough(px * 420, py * 420));
        // The absolute value of px mirrors one cheek, and below one eye, to both sides.
        const float cheek = std::hypot(std::abs(px) - 0.05f, py - 0.035f);
        light = Mix(light, {0.88f, 0.52f, 0.45f}, 0.35f * Step(0.035f, 0, cheek));
        const float eye = std::hypot((std::abs(px) - 0.036f) / 0.016f, (py + 0.012f) / 0.008f);
        if (eye < 1) light = eye < 0.5f ? Light{0.12f, 0.10f, 0.09f} : Light{0.86f, 0.84f, 0.80f};
        const float mouth = std::hypot(px / 0.028f, (py - 0.068f + 6 * px * px) / 0.007f);
        if (mouth < 1) light = {0.68f, 0.34f, 0.32f};
        const float nose = std::hypot((px - 0.004f) / 0.012f, (py - 0.03f) / 0.006f);
        light = light * (1 - 0.25f * Step(1.2f, 0.4f, nose));
        return true;
    }
    return shoulders > 0;
}

// A branch before all else. Leaves overlap: the nearest of a few cells counts.
bool Leaves(float x, float y, Light& light) {
    if (y > 0.42f * (x - 0.55f) + 0.05f * Cloudy(9 * x, 1)) return false;
    const float u = x * 60, v = y * 40;
    for (int i = 0; i < 9; ++i) {
        // Leaves reach beyond their cells, so the 3 by 3 cells around the point are tried from the
        // upper left; the first leaf that covers it wins.
        const int column = static_cast<int>(u) + i % 3 - 1, row = static_cast<int>(v) + i / 3 - 1;
        const float turn = 6.28f * Chance(column, row), c = std::cos(turn), s = std::sin(turn);
        const float du = u - column - Chance(row, column), dv = v - row - Chance(column + 9, row);
        // Turns the offset into the leaf's own axes, lengthwise and crosswise.
        const float along = c * du + s * dv, aside = c * dv - s * du;
        // The half width is 0.33 in the middle and 0 at the tips, where `along` is 1 or -1; beyond
        // them the limit is negative and nothing passes.
        if (std::abs(aside) > 0.33f * (1 - along * along)) continue;
        const float tone = 0.5f + 0.9f * Chance(column, row + 5);
        light = Mix({0.20f, 0.33f, 0.11f}, {0.62f, 0.66f, 0.25f}, tone - 0.4f) *
                (0.75f + 0.3f * Step(0, 0.03f, std::abs(aside)));
        return true;
    }
    return false;
}

// The glass shines brighter than any picture can show; around it the air glows.
void Lamp(float x, float y, Light& light) {
    const float lx = (x - 0.79f) * 1.5f, ly = y - 0.40f;
    if (std::abs(lx) < 0.006f && ly > 0.05f && y < 0.93f)
        light = Light{0.10f, 0.11f, 0.12f} * (1 + 6 * std::max(lx + 0.002f, 0.f) * 60);
    const float distance = std::hypot(lx, ly);
    // Falls to 0 at a distance of about 0.30; the clamp below keeps it from darkening what lies
    // farther out.
    const float glow = 0.030f / (distance + 0.03f) - 0.09f;
    const Light warm = {1, 0.80f, 0.50f};
    // Bright places gain less, so the glow does not wash them out.
    for (int i = 0; i < 3; ++i) light[i] += std::max(glow, 0.f) * warm[i] * (1 - 0.6f * light[i]);
    if (distance < 0.045f) light = {4, 3.4f, 2.4f};
    if (std::abs(lx) < 0.05f && std::abs(ly + 0.05f) < 0.008f) light = {0.09f, 0.09f, 0.10f};
}

}  // namespace

Scene LakeScene() {
    return [](float x, float y) {
        // The order of these steps is the order of depth. The person and the leaves come after the
        // lamp, so its glow does not lie over them.
        Light light = y < Shore ? Distance(x, y) : Water(x, y);
        if (y > 0.93f - 0.05f * x) light = Light{0.30f, 0.27f, 0.20f} * (0.5f + Rough(90 * x, 60 * y));
        // The gable peaks at x = 0.095, y = 0.36 and drops to about 0.45 at both sides.
        if (x < 0.19f && y > 0.36f + 0.9f * std::abs(x - 0.095f)) light = Boathouse(x, y);
        Lamp(x, y, light);
        Person(x, y, light);
        Leaves(x, y, light);
        return light;
    };
}
