/*
 * Writes each input to a file and takes the plug-in through its whole use: open, read the facts,
 * make thumbnails, develop. The driver works with scripted engines in a temporary folder, and both
 * last from the first input to the end of the process. Seeds are complete containers of current,
 * big-endian and older cameras.
 */
#include <fstream>

#include "BuildSettings.h"
#include "VRF_ReadLib/cross/DialogFacts.h"
#include "VRF_ReadLib/cross/ImageProcess.h"
#include "VRF_ReadLib/cross/Thumbnail.h"
#include "fuzz/FuzzTarget.h"
#include "fuzz/OlderSections.h"
#include "fuzz/SmallCamera.h"
#include "tests/kit/ScriptedEngine/ScriptedEngine.h"
#include "tests/kit/TempFolder.h"

// A whole file, with all that the plug-in does to it.

namespace {

// Members are destroyed in reverse order: the driver goes before the engines it loaded, and the
// folder with their files goes last.
struct Plugin {
    TempFolder folder;
    std::vector<std::unique_ptr<ScriptedEngine>> engines;
    ImageProcess driver;

    Plugin() {
        for (const char* name : {"huffcodec.dylib", "surfacebroker.dylib"})
            std::filesystem::create_symlink(std::string(PRODUCT_DIR "/") + name, folder.Path(name));
        for (uint64_t major : {1, 2, 3, 4}) {
            engines.push_back(
                std::make_unique<ScriptedEngine>(folder.Path("Sensor/" + std::to_string(major) + ".dylib")));
            tagDllCapabilityData& capability = (*engines.back())->capability;
            std::memset(&capability, 1, sizeof capability);  // offers all fields
            capability.ullProcessVersion = major == 3   ? ProcessVersion(3, 1, 3, 0)
                                           : major == 4 ? ProcessVersion(4, 0, 1, 0)
                                                        : ProcessVersion(major, 9, 9, 9);
        }
        // Comes last, when the links and engines are in the folder. Without a working driver no
        // input would test anything, hence the abort.
        if (driver.initDll("", folder.Path()) != 0) std::abort();
    }
};

}  // namespace

std::vector<std::vector<uint8_t>> Seeds() {
    using Frame = SyntheticCamera::Frame;
    std::vector<std::vector<uint8_t>> seeds;
    auto add = [&](SyntheticCamera camera, const FileSection* raw = nullptr) {
        camera = Shrunk(camera);
        camera.calibrationCoding = 0;  // the quickest to read; the others have targets of their own
        std::vector<FileSection> sections = camera.Sections(camera.Expose(PatchesScene(), 1));
        if (raw) {
            // The raw section is the second one here; RawSectionOf turns the preview off and finds
            // it first.
            sections[1] = *raw;
            sections.push_back({"IMA2", SectionHeader(0, 3, 2, 2).Zeros(16).Take()});  // the thumbnail, a bitmap
        }
        seeds.push_back(WriteContainer(camera.header, sections));
    };
    add(SyntheticCamera(37));
    add(SyntheticCamera(35, Frame::Tiny, true));

    SyntheticCamera rich(39);
    rich.previewByteOrder = rich.header.byteOrder = std::endian::big;
    rich.savedAdjustments = {{{{1, 1, {2}}, {5, 10, {3, 10}}, {31, 3, {1, 1, 9, 3}}}, {{22, 10, {-3, 10}}}, {}}};
    rich.header.captureSettings = {{1, 1, {2}}, {5, 10, {3, 10}}, {0x1F, 3, {1}}, {0x24, 3, {5000}}};
    add(rich);

    SyntheticCamera old;
    old.header.numberedSettings = {{5, 0.7f}, {0x11, 1.0f}, {0x14, 1.0f}, {0x15, 1.0f}, {0x1D, 1.0f}};
    const FileSection sections[] = {Section06(), Section30()};
    // Version 0x20002 goes with the format 6 section, 0x20003 with format 30. The camera is passed
    // by value, so the second round starts from the unshrunk one.
    for (int i : {0, 1}) {
        old.header.version = 0x20002 + i;
        old.properties[1].second = OLD_CAMERA_MODELS[10 * i];
        add(old, &sections[i]);
    }
    return seeds;
}

void RunCase(std::span<const uint8_t> input) {
    // Built on the first call only, as setting up engines for each input would be slow.
    static Plugin plugin;
    const std::string path = plugin.folder.Path("picture.vrf");
    // The stream is a temporary that closes at the end of this statement, so the file is complete
    // before setFile opens it.
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(input.data()), static_cast<std::streamsize>(input.size()));

    ImageProcess& driver = plugin.driver;
    // The calls below that only read the file's facts are made even after a failure; developing
    // needs the answer 0.
    const int answer = driver.setFile(path);
    const ImageFileInfo& file = driver.file();
    getCaptureInfo(file);
    getColorSpace(file);
    std::vector<uint8_t> picture;
    for (E_THUMBNAIL kind : {E_THUMBNAIL_AS_TAKEN, E_THUMBNAIL_MONOCHROME}) readVrfThumbnail(file, kind, picture);
    for (int baseSetting : {E_BASE_DEFAULT, E_BASE_CAPTURE, E_BASE_SAVED}) {
        // Fill light comes in tenths: 15 is handed on as 1.5.
        const int fillLight = getInitialFillLight(file, baseSetting);
        if (answer == 0) driver.process(baseSetting, static_cast<float>(fillLight) / 10, E_DEVELOP_PREVIEW);
    }
    // The engines outlive this input, and their records of calls would otherwise grow with every
    // run.
    for (const auto& engine : plugin.engines) (*engine)->calls.clear();
}
