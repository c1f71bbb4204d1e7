// develop: a raw file becomes a finished 16-bit picture, by the same road as in the plug-in or through the plug-in
// itself.

#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <new>
#include <stdexcept>

#include "Library/lib_FileIO/Src/InUseLock.h"
#include "VRF_ReadLib/cross/CameraCodes.h"
#include "VRF_ReadLib/cross/DialogFacts.h"
#include "VRF_ReadLib/cross/ImageProcess.h"
#include "platform/document/ColorProfile.h"
#include "platform/document/SaveDocument.h"
#include "platform/host/HostInterface.h"
#include "platform/host/ImportHost.h"
#include "tools/camera/SyntheticCamera.h"
#include "tools/develop/Options.h"

namespace {

namespace fs = std::filesystem;

constexpr char Usage[] =
    "usage: develop [FILE.vrf] [--base default|capture|saved] [--fill-light N]\n"
    "       develop --import\n"
    "Develops a raw file and writes a 16-bit TIFF into the current folder. Without a file the synthetic camera takes\n"
    "a picture first.\n"
    "  --base NAME      start from the camera's defaults, from what it was set to (as it is without this option), or\n"
    "                   from the adjustments saved in the file\n"
    "  --fill-light N   brightens the shadows; -2 to 2, without this option as the adjustments have it\n"
    "  --import         choose the file and its settings in the windows of the plug-in, as in an image editor\n";

constexpr char MemoryShort[] = "there is too little memory";

// Asked right after the system has refused it.
std::runtime_error NotWritten(const std::string& path) {
    // The reason is taken from errno, so a caller throws this directly after the call that failed,
    // before another system call can change the number.
    return std::runtime_error(path + " cannot be written: " + WhyNotWritten({errno, std::generic_category()}));
}

// A folder of its own for what lives as long as the program. Those of killed ones go when the next one is made.
class WorkFolder {
public:
    WorkFolder() {
        constexpr char name[] = "vrf-develop-#-#.unfinished";
        const std::string place = fs::temp_directory_path();
        // The sweep comes before Make, and it is given the same Remove that the destructor uses,
        // so a folder left behind goes by the same narrow rule as our own.
        SweepUnused(place, name, Remove);
        path = m_lock.Make(place, name);
        // An empty path is how Make reports failure. As the constructor throws, the destructor
        // does not run, and Remove is not called with an empty folder name, which would aim at
        // "/lake.vrf" and "/spill".
        if (path.empty()) throw NotWritten(place);
    }
    // This body runs before the members are destroyed, so the folder goes while the lock is still
    // held.
    ~WorkFolder() { Remove(path); }
    WorkFolder(const WorkFolder&) = delete;
    WorkFolder& operator=(const WorkFolder&) = delete;

    std::string Picture() const { return path + "/lake.vrf"; }
    std::string Spill() const { return path + "/spill"; }

private:
    // With what we put there, and nothing else.
    static void Remove(const std::string& folder) {
        // Errors are dropped, as a destructor has nobody to tell. The last call removes the folder
        // only when it is empty, so a file that somebody else put there stays, and the folder with
        // it.
        std::error_code ignored;
        for (const char* name : {"/lake.vrf", "/spill"}) fs::remove_all(folder + name, ignored);
        fs::remove(folder, ignored);
    }

    std::string path;
    InUseLock m_lock;
};

void TakePicture(const fs::path& path) {
    const SyntheticCamera camera(37, SyntheticCamera::Frame::Real);
    const std::vector<uint8_t> bytes = camera.Write(camera.Expose(LakeScene(), 1));
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // One test covers a failed open, write or flush, as the stream keeps its failed state. Without
    // the flush, trouble with the last buffered bytes would come up in the destructor, where it
    // goes unnoticed.
    if (!file.flush()) throw NotWritten(path);
}

int ShowProgress(int percent) {
    // The carriage return makes each number overwrite the one before. Nothing is printed when
    // stderr goes to a file or a pipe, where these lines would pile up.
    if (isatty(STDERR_FILENO) && percent <= 100) std::fprintf(stderr, "\rdeveloping: %d %% ", percent);
    return 0;
}

// The order matters: a folder can pass the test for reading, so it is sorted out first. A missing
// file is no folder, then fails in access, and errno gives the system's own words for it. Only a
// file that can be read is judged by what the driver said.
std::string WhyNot(const std::string& file, int answer, bool cameraUnknown) {
    std::error_code ignored;
    if (fs::is_directory(file, ignored)) return "it is a folder";
    if (access(file.c_str(), R_OK) != 0) return std::generic_category().message(errno);
    if (cameraUnknown) return "no engine knows its camera";
    switch (answer) {
        case -9:
            return "it is no raw file of these cameras";
        case ImageProcess::MemoryShort:
            return MemoryShort;
        default:
            return "it is damaged, or no raw file";
    }
}

const char* WhyFailed(int engineAnswer) {
    switch (engineAnswer) {
        case E_ANSWER_NO_MEMORY:
            return MemoryShort;
        case E_ANSWER_REFUSED:
            return "the camera's calibration data in it is damaged";
        default:
            return "it is damaged";
    }
}

// A look at the last develop, whose pixels are blue, green and red.
Document DocumentOf(const ImageProcess& driver) {
    const uint32_t width = driver.developedWidth;
    // The row reader keeps a reference to the driver and copies nothing until it is called. The
    // driver must therefore outlive the document and must not develop again before the document is
    // saved.
    auto readRow = [&driver, width](uint32_t row, uint16_t* samples) {
        // Three samples of two bytes make 6 bytes a pixel: a picture 100 pixels wide has lines of
        // 600 bytes, and the padding comes on top before the next line starts.
        const size_t line = size_t{6} * width;
        std::memcpy(samples, driver.get16bitRGB().data() + row * (line + driver.rowPadding), line);
        // Exchanging the first and the third sample of a pixel turns blue, green, red into red,
        // green, blue.
        for (uint32_t x = 0; x < width; ++x) std::swap(samples[3 * x], samples[3 * x + 2]);
    };
    // The profile is left empty here; Run puts it in before it saves.
    return {width, driver.developedHeight, readRow, {}, driver.file().exif};
}

void Save(const Document& document, const fs::path& photo) {
    // The stem drops folder and extension: "trip/lake.vrf" asks for "lake.tif" in the current
    // folder. The path that SaveDocument answers is the one printed, not the one asked for.
    const std::string path = SaveDocument(document, photo.stem().string() + ".tif");
    std::printf("%s, %u x %u pixels\n", fs::absolute(path).c_str(), document.width, document.height);
}

// Two levels up from the running program, with links resolved: /x/tools/develop gives /x/product/.
// The slash at the end is needed, because Import appends a file name directly.
std::string ProductFolder() { return fs::canonical("/proc/self/exe").parent_path().parent_path() / "product/"; }

// What the plug-in hands to an editor. Its planes are red, green, blue and an opacity that is full everywhere.
Document DocumentOf(const ImportedDocument& imported) {
    const auto width = static_cast<uint32_t>(imported.width);
    auto readRow = [&imported, width](uint32_t row, uint16_t* samples) {
        for (uint32_t color = 0; color < 3; ++color) {
            // A plane holds one colour, two bytes a sample and no padding, so row 2 of a picture
            // 100 wide begins at byte 400. The samples are copied with memcpy because the plane is
            // an array of bytes. The fourth plane, opacity, is left out.
            const uint8_t* plane = imported.planes[color].data() + size_t{2} * row * width;
            for (uint32_t x = 0; x < width; ++x) std::memcpy(&samples[3 * x + color], plane + 2 * x, 2);
        }
    };
    return {width, static_cast<uint32_t>(imported.height), readRow, imported.profile, imported.exif};
}

// Answers the program's exit code.
int Import() {
    ImportHost host(ProductFolder() + "vrf_import_plugin.dylib");
    std::vector<ImportedDocument> documents;
    const int16_t answer = host.Import(documents);
    // Saving comes before the answer is looked at, so pictures that arrived ahead of a failure or
    // a cancel are kept.
    for (const ImportedDocument& imported : documents) Save(DocumentOf(imported), imported.name);
    // Who cancels knows it, and the plug-in tells its other reasons itself.
    if (answer != 0 && answer != HostCancelled) throw std::runtime_error("the import has failed");
    return answer == 0 ? 0 : 1;
}

void Run(const Options& options) {
    // Declared first and so destroyed last: the driver, which is given the spill path, is gone
    // before the folder is removed.
    const WorkFolder folder;
    const std::string file = options.file.value_or(folder.Picture());
    // Picture() merely names the path; the file comes into being here, and only when the user
    // named none.
    if (!options.file) TakePicture(file);
    const std::string products = ProductFolder();
    ImageProcess driver;
    if (driver.initDll(folder.Spill(), products)) throw std::runtime_error("the engines cannot be started");
    if (const int answer = driver.setFile(file))
        throw std::runtime_error(file + " cannot be opened: " + WhyNot(file, answer, driver.isCameraUnknown()));
    // Asked after setFile, since the adjustments are found in the opened file.
    if (options.base == E_BASE_SAVED && !driver.hasSavedAdjustments())
        throw std::runtime_error(file + " has no saved adjustments");
    driver.progress = ShowProgress;
    // The initial value depends on the chosen base and counts tenths: 15 becomes 1.5. A number
    // from the command line replaces it, even when it is 0.
    const int tenths = getInitialFillLight(driver.file(), options.base);
    const float fillLight = options.fillLight.value_or(static_cast<float>(tenths) / 10);
    const int answer = driver.process(options.base, fillLight, E_DEVELOP_16BIT);
    // Blanks cover the progress line, whose longest form, "developing: 100 % ", has 18 characters.
    // This comes before the answer is tested, so that an error message starts on an empty line.
    if (isatty(STDERR_FILENO)) std::fputs("\r                  \r", stderr);
    if (answer) throw std::runtime_error(file + " cannot be developed: " + WhyFailed(driver.failure()));

    Document document = DocumentOf(driver);
    // The profile stays in a vector of its own until Save has returned, so it holds whether the
    // document copies it or refers to it.
    const std::vector<uint8_t> profile = ReadColorProfile(getColorSpaceFromTag(driver.file()) == 2, products);
    document.profile = profile;
    Save(document, file);
}

}  // namespace

// Exit codes: 0 when done or when help was asked for, 1 when the work failed or an import was
// cancelled, 2 for wrong arguments. The handler for invalid_argument must stand before the one for
// std::exception, its base class, or the usage would not be shown.
int main(int count, char** arguments) {
    try {
        const Options options = ReadOptions(count, arguments);
        switch (options.task) {
            case Options::Task::Help:
                std::fputs(Usage, stdout);
                return 0;
            case Options::Task::Import:
                return Import();
            case Options::Task::Develop:
                Run(options);
        }
        return 0;
    } catch (const std::invalid_argument& error) {
        std::fprintf(stderr, "develop: %s\n%s", error.what(), Usage);
        return 2;
    } catch (const std::bad_alloc&) {
        std::fprintf(stderr, "develop: %s\n", MemoryShort);
        return 1;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "develop: %s\n", error.what());
        return 1;
    }
}
