#include "tools/camera/Scenes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <vector>

Scene FlatScene(Light light) {
    return [=](float, float) { return light; };
}

Scene RampScene() {
    return [](float x, float) { return Light{x, x, x}; };
}

Scene PatchesScene() {
    return [](float x, float y) {
        static constexpr Light Patches[3][4] = {
            {{0.6f, 0.05f, 0.05f}, {0.05f, 0.6f, 0.05f}, {0.05f, 0.05f, 0.6f}, {1, 1, 1}},
            {{0.05f, 0.4f, 0.5f}, {0.5f, 0.05f, 0.4f}, {0.6f, 0.5f, 0.05f}, {0.45f, 0.27f, 0.2f}},
            {{0.02f, 0.02f, 0.02f}, {0.1f, 0.1f, 0.1f}, {0.3f, 0.3f, 0.3f}, {0.7f, 0.7f, 0.7f}}};
        return Patches[std::clamp<int>(y * 3, 0, 2)][std::clamp<int>(x * 4, 0, 3)];
    };
}

Scene CheckerScene(int squares) {
    return [=](float x, float y) {
        const int column = std::floor(x * squares);
        const int row = std::floor(y * squares);
        if (column <= 0 && row <= 0) return Light{0.6f, 0.02f, 0.02f};
        return (column + row) % 2 ? Light{0.02f, 0.02f, 0.02f} : Light{0.6f, 0.6f, 0.6f};
    };
}

Scene PictureScene(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    std::string magic;
    int64_t header[3] = {};  // columns, rows, largest value
    file >> magic;
    for (int64_t& number : header) {
        while ((file >> std::ws).peek() == '#') file.ignore(1 << 20, '\n');
        file >> number;
    }
    file.get();
    const int64_t columns = header[0], rows = header[1], largest = header[2];
    if (!file || magic != "P6" || columns < 1 || rows < 1 || columns > 65535 || rows > 65535 || largest < 1 ||
        largest > 65535)
        throw std::runtime_error(path + " is no binary portable pixmap (P6)");
    const int sampleBytes = largest > 255 ? 2 : 1;
    const size_t byteCount = columns * rows * 3 * sampleBytes;
    const bool there = std::filesystem::file_size(path) >= byteCount;  // before room is made for it
    auto bytes = std::make_shared<std::vector<uint8_t>>(there ? byteCount : 0);
    if (!there || !file.read(reinterpret_cast<char*>(bytes->data()), byteCount))
        throw std::runtime_error(path + " ends too early");

    std::vector<float> linear(largest + 1);
    for (size_t i = 0; i < linear.size(); ++i) {
        const float value = i / float(largest);
        linear[i] = value <= 0.04045f ? value / 12.92f : std::pow((value + 0.055f) / 1.055f, 2.4f);
    }
    return [=, linear = std::move(linear)](float x, float y) {
        const int64_t column = std::clamp<int64_t>(x * columns, 0, columns - 1);
        const int64_t row = std::clamp<int64_t>(y * rows, 0, rows - 1);
        const uint8_t* pixel = bytes->data() + (row * columns + column) * 3 * sampleBytes;
        auto sample = [&](int channel) {
            const size_t value = sampleBytes == 1 ? pixel[channel] : pixel[2 * channel] << 8 | pixel[2 * channel + 1];
            return linear[std::min(value, linear.size() - 1)];
        };
        return Light{sample(0), sample(1), sample(2)};
    };
}
