// synthetic-camera: writes a raw file that shows one of its own scenes, or a picture.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <fstream>
#include <map>
#include <numeric>
#include <stdexcept>

#include "tools/camera/SyntheticCamera.h"

namespace {

// The defaults named here are repeated as texts in Run, and both have to change together.
constexpr char Usage[] =
    "usage: synthetic-camera SCENE FILE.vrf [OPTION...]\n"
    "Writes a raw file as the camera would. SCENE is lake, patches, ramp, checker, flat, or a picture file.\n"
    "  --sensor NAME    first (the default), older, second, cropped\n"
    "  --size NAME      real (the default), tiny\n"
    "  --resolution R   hi (the default), low\n"
    "  --rotation N     how the camera was held: 0, 90, 180, 270\n"
    "  --iso N          sensitivity, 100 by default\n"
    "  --sensor-iso N   how far the sensor itself amplifies, as --iso by default\n"
    "  --exposure N     stops brighter than the scene, 0 by default\n"
    "  --time N         exposure time in microseconds, 4000 by default: of a series, in which light counts by it\n"
    "  --warmth N       red gain by blue gain of the light's white balance, 1.15 by default\n"
    "  --noise N        1 for the sensor's own (the default), 0 for none\n";

const std::map<std::string, uint32_t> Sensors = {{"first", 37}, {"older", 35}, {"second", 39}, {"cropped", 41}};

// Whatever isn't a scene's name is taken for a path, so a misspelt scene ends as a picture that
// cannot be read. A picture file called lake can be reached as ./lake.
Scene ChooseScene(const std::string& name) {
    if (name == "lake") return LakeScene();
    if (name == "flat") return FlatScene();
    if (name == "ramp") return RampScene();
    if (name == "patches") return PatchesScene();
    if (name == "checker") return CheckerScene();
    return PictureScene(name);
}

// `options` is a copy because reading uses it up: `take` removes what it finds, and what remains
// at the end is unknown. A new option must therefore be taken before that check.
void Run(const std::string& scene, const std::string& path, std::map<std::string, std::string> options) {
    auto take = [&](const char* name, const char* otherwise) {
        auto option = options.extract(name);
        return option ? option.mapped() : otherwise;
    };
    auto choose = [&](const char* name, const char* first, const char* second) {
        // The first of the two values is the default; the result tells whether the second was
        // chosen.
        const std::string value = take(name, first);
        if (value != first && value != second) throw std::invalid_argument(std::string(name) + " cannot be " + value);
        return value == second;
    };
    const auto sensor = Sensors.find(take("--sensor", "first"));
    if (sensor == Sensors.end()) throw std::invalid_argument("no such sensor");
    const bool tiny = choose("--size", "real", "tiny");
    const bool low = choose("--resolution", "hi", "low");
    SyntheticCamera camera(sensor->second, tiny ? SyntheticCamera::Frame::Tiny : SyntheticCamera::Frame::Real, low);
    camera.header.rotation = std::stoi(take("--rotation", "0"));
    const std::string iso = take("--iso", "100");
    camera.captureISO = std::stof(iso);
    // Without its own option the sensor amplifies by the whole ISO, so the samples keep their
    // level and get noisier.
    camera.sensorISO = std::stof(take("--sensor-iso", iso.c_str()));
    camera.exposure = std::stof(take("--exposure", "0"));
    const int time = std::stoi(take("--time", "4000")), second = 1000000;
    camera.exposureTime = time;
    const float warmth = std::stof(take("--warmth", "1.154"));
    // The root splits the warmth evenly: red by blue is `warmth`, while red times blue stays 1.96.
    // 1.154 gives about 1.504 and 1.303, close to the camera's own defaults.
    camera.whiteBalance = {1.4f * std::sqrt(warmth), 1, 1.4f / std::sqrt(warmth)};
    // The constructor has entered both tags, so neither search comes back empty.
    std::ranges::find(camera.captureFacts, 0x8827, &FileTag::id)->values = {static_cast<int64_t>(camera.captureISO)};
    // A fraction in lowest terms: 4000 microseconds become 1/250, 2500000 become 5/2.
    std::ranges::find(camera.captureFacts, 0x829A, &FileTag::id)->values = {time / std::gcd(time, second),
                                                                            second / std::gcd(time, second)};
    const float noise = std::stof(take("--noise", "1"));
    if (!options.empty()) throw std::invalid_argument("unknown option " + options.begin()->first);

    // The whole file is made in memory first, so a bad scene or setting fails before `path` is
    // touched.
    const std::vector<uint8_t> bytes = camera.Write(camera.Expose(ChooseScene(scene), noise));
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    // Closing writes out what is still buffered, so the test below notices a disk that filled up
    // at the very end.
    file.close();
    if (!file) {
        std::filesystem::remove(path);
        throw std::runtime_error("cannot write " + path);
    }
}

}  // namespace

int main(int count, char** arguments) {
    // The count includes the program's name: with scene, file and pairs of option and value it is
    // odd and at least 3. This also keeps arguments[i + 1] below within bounds.
    if (count < 3 || count % 2 == 0) {
        std::fputs(Usage, stderr);
        return 2;
    }
    try {
        std::map<std::string, std::string> options;
        // An option given twice keeps its last value.
        for (int i = 3; i < count; i += 2) options[arguments[i]] = arguments[i + 1];
        Run(arguments[1], arguments[2], options);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "synthetic-camera: %s\n", error.what());
        return 1;
    }
}
