/*
 * Develops the sensor data of one file at a time through an engine plug-in and keeps the resulting
 * bitmaps. initDll has to succeed first; setFile then picks the engine by version, decodes the
 * sensor data into a borrowed surface and fills a capture record. process copies that record, lays
 * the chosen base settings and the fill light over it, and lets Develop join the engine's strips
 * into one output for each purpose. Between these calls m_engine, m_raw and m_sent carry the
 * state: an empty m_raw stops process, and m_sent notes which settings the engine has taken.
 */
#include "VRF_ReadLib/cross/ImageProcess.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

#include "Library/lib_Util/Src/Rationals.h"
#include "VRF_ReadLib/cross/CameraCodes.h"
#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"
#include "VRF_ReadLib/cross/Compatible.h"
#include "VRF_ReadLib/cross/FieldReader.h"
#include "VRF_ReadLib/cross/LensData.h"
#include "VRF_ReadLib/cross/RecordFacts.h"
#include "VRF_ReadLib/cross/SetAdjustmentParameters.h"
#include "interface/HighISO.h"

namespace {

constexpr uint16_t WindowId = 1;
constexpr uint32_t BitmapHeaderSize = ClassImageProcessingConst::BitmapHeaderSize;

// The crop comes from the file: it is cut to the picture, and when nothing is left the picture stays whole.
void ClipCrop(tagAdjustmentParameters& record, uint16_t width, uint16_t height) {
    // For a picture 6000 wide, a crop from 100 to 7000 ends at 6000 and becomes 5900 wide.
    record.usCropRight = std::min(record.usCropRight, width);
    record.usCropBottom = std::min(record.usCropBottom, height);
    if (record.usCropLeft >= record.usCropRight || record.usCropTop >= record.usCropBottom) {
        record.usCropLeft = record.usCropTop = 0;
        record.usCropRight = width;
        record.usCropBottom = height;
    }
    record.usWidth = record.usCropRight - record.usCropLeft;
    record.usHeight = record.usCropBottom - record.usCropTop;
}

const tagDllCapabilityData::Triple& FillLight(const tagDllCapabilityData& capability, bool monochrome) {
    // Each triple holds maximum, minimum and step in this order, which the callers' structured
    // bindings rely on.
    return capability.aField15[monochrome ? 12 : 6];
}

// The user's fill light in the steps of the engine, within its limits.
void SetFillLight(tagAdjustmentParameters& record, const tagDllCapabilityData& capability, float fillLight) {
    const bool monochrome = record.usProcessMode == 1;
    const auto& [maximum, minimum, step] = FillLight(capability, monochrome);
    // The value becomes a numerator over the step's denominator: 0.37 with a denominator of 10
    // gives 3.7, cut to 3, so 3/10. The limits are compared by numerator alone and therefore have
    // to share that denominator. A NaN ends at the minimum, because fmax prefers the number.
    float steps = std::trunc(fillLight * static_cast<float>(step.iDenominator));
    steps = std::fmin(std::fmax(steps, static_cast<float>(minimum.iNumerator)), static_cast<float>(maximum.iNumerator));
    (monochrome ? record.srMonoFillLight : record.srColorFillLight) = {static_cast<int32_t>(steps), step.iDenominator};
}

// Fits the cropped picture into `boxWidth` x `boxHeight`, but makes it no larger than it will be when it is finished,
// nor than the engine's colours, which at high resolution have half the sensor's columns and rows. Below that, the
// engine wants an odd number of the sensor's columns and an even one of its rows, or shifts the picture.
void FitPreview(tagAdjustmentParameters& record, const Header& image, bool portrait, int boxWidth, int boxHeight) {
    auto side = [](int wanted, uint32_t whole) {
        // A side that is not given, 0 or below, becomes an eighth of the image. The upper limit
        // leaves room for making the columns odd further down.
        return static_cast<float>(std::clamp(wanted > 0 ? wanted : static_cast<int>(whole / 8), 1, 65534));
    };
    const float pw = side(boxWidth, image.width), ph = side(boxHeight, image.height);
    // The crop gets its share of the box, and only the ratio of the two sides is used from here
    // on. A crop of 3000 x 2000 from 6000 x 4000 in a box of 900 x 600 gives 450 x 300; the ratio
    // of two thirds leaves the columns at 900 and makes the rows 600.
    const float w = std::max(1.0f, std::trunc(record.usWidth / static_cast<float>(image.width) * pw));
    const float h = std::max(1.0f, std::trunc(record.usHeight / static_cast<float>(image.height) * ph));
    const float ratio = h / w;
    float columns = pw, rows = ph;
    if (portrait) {
        // The sensor's columns will stand upright, so the height of the box bounds them; the sides
        // are swapped at the end.
        columns = ph;
        rows = ratio * ph;
    } else if (ratio > 0.6666667f) {
        columns = ph / ratio;
    } else {
        rows = ratio * pw;
    }
    const int reduction = std::max(ReductionAtISO(record.usCameraType, static_cast<float>(record.uiIsoSpeed)),
                                   record.uiImageSizeMode == IMAGE_SIZE_LOW ? 1 : 2);
    const int mostColumns = std::max(record.usWidth / reduction, 1);
    const int mostRows = std::max(record.usHeight / reduction, 1);
    rows = std::max(rows, 1.0f);
    // When one side reaches its limit, both take theirs, which keeps the shape of the crop.
    const bool all = columns >= mostColumns || rows >= mostRows;
    // Setting the lowest bit makes the columns odd, 900 to 901; adding 1 and clearing that bit
    // rounds the rows up to even, 601 to 602, while 600 stays.
    record.usWidth = all ? mostColumns : static_cast<int>(columns) | 1;
    record.usHeight = all ? mostRows : static_cast<int>(rows + 1) & ~1;
    if (portrait) std::swap(record.usWidth, record.usHeight);
}

// Engines never finish with the data of another sensor than their own: the first one's comes with process version 3,
// the second one's with all later versions.
bool IsOwnSensor(const ImageFileInfo& file) {
    const uint32_t major = MajorVersion(file.checkVRFFileVersion());
    const uint16_t camera = CameraType(file);
    // Below version 3 no sensor is ruled out.
    return major < 3 || (major == 3 ? camera == 22 || camera == 23 : camera == 24);
}

// What one develop call left behind its bitmap header.
struct Strip {
    uint32_t width, rows, padding;  // padding: bytes at the end of each row
    std::span<const uint8_t> pixels;
};

// False when the header does not fit the buffer, or there are no pixels.
bool ReadStrip(const ZeroedBytes& bytes, Strip& strip) {
    const std::span<const uint8_t> header(bytes.data(), BitmapHeaderSize);
    auto number = [&](size_t offset) { return FieldReader(header.subspan(offset), false).Next<uint32_t>(); };
    const uint32_t fileSize = number(2);
    // Held in 64 bits, so that even the lowest 32-bit number has an absolute value.
    const int64_t height = static_cast<int32_t>(number(22));  // negative: the top row comes first
    strip.width = number(18);
    strip.rows = static_cast<uint32_t>(std::abs(height));
    if (number(10) != BitmapHeaderSize || fileSize <= BitmapHeaderSize || fileSize > bytes.size()) return false;
    // Must come before the division by the rows below.
    if (strip.rows == 0 || strip.width == 0) return false;

    strip.pixels = {bytes.data() + BitmapHeaderSize, fileSize - BitmapHeaderSize};
    const uint32_t bits = number(28) & 0xFFFF;
    // The row length follows from the data: 3040 bytes in 10 rows are 304 each, and 101 pixels of
    // 24 bits take 303, which leaves a padding of 1. Should the pixels need more than a row has,
    // the subtraction wraps, but the last line then refuses the strip.
    const uint64_t rowBytes = strip.pixels.size() / strip.rows;
    const uint64_t pixelBytes = uint64_t{strip.width} * bits / 8;
    strip.padding = static_cast<uint32_t>(rowBytes - pixelBytes);
    return (bits == 24 || bits == 48) && pixelBytes <= rowBytes;
}

}  // namespace

ImageProcess::~ImageProcess() {
    // The engine gives its blocks back before the broker ends, and is unloaded after it.
    m_files.reset();
    m_rawImage.Return();
    if (m_memory) {
        m_memory->deleteSurface();
        ForgetFile();
    }
    m_memory.reset();
    m_engines.reset();
}

// Each part is kept only once it has been set up completely, so a call after a failure builds just
// what is still lacking. The answer tells which part failed: -1 files, -2 the surface, -3 memory,
// -4 engines.
int ImageProcess::initDll(const std::string& temporaryFolder, std::string pluginFolder) {
    if (pluginFolder.empty()) pluginFolder = getCurrentDirA();
    if (!pluginFolder.ends_with('/')) pluginFolder += '/';

    int status = 0;
    if (!m_files) {
        auto files = std::make_unique<FileIOManager>(pluginFolder, status);
        if (status != 0) return -1;
        m_files = std::move(files);
    }
    if (!m_memory) {
        auto memory = std::make_unique<ImageProcessingManager>(pluginFolder, status);
        if (status != 0) return -3;
        if (memory->initSurface() != 0) return -2;
        m_memory = std::move(memory);
    }
    if (!m_engines) {
        auto engines = std::make_unique<VersionCheckManager>(temporaryFolder, pluginFolder, status);
        if (status != 0) return -4;
        m_engines = std::move(engines);
    }
    return 0;
}

void ImageProcess::ForgetFile() {
    // Needs the engine's library, so it comes before m_engine is cleared; the null then keeps a
    // second call from finalizing again.
    if (m_engine) m_memory->finalizeEditingImage(m_engine->library, WindowId, E_FREE_DLL_ALL);
    m_engine = nullptr;
    m_file = {};
    m_savedAdjustments = true;
    // With the size back at 0, process answers -2 before it touches the old capture record, whose
    // pointers lead into the data dropped here.
    m_raw = {};
    m_sent = {};
    for (ZeroedBytes& output : m_outputs) output = {};
}

int ImageProcess::setFile(const std::string& path) try {
    m_cameraUnknown = false;
    // initDll makes m_engines last, so its presence means that m_files and m_memory exist, too.
    if (!m_engines) return -1;
    ForgetFile();
    const EmReturn status = m_files->readFileInfo(path, m_file);
    // EmNotFound is no failure here: the file can be developed, only without saved adjustments.
    m_savedAdjustments = status != EmNotFound;
    if (status != EmOk && status != EmNotFound) return status;
    const int answer = setFileBase();
    // m_engine may be set already when a later step fails; the emptied m_raw keeps process from
    // using it.
    if (answer != 0) m_raw = {};
    return answer;
} catch (const std::bad_alloc&) {
    ForgetFile();
    return MemoryShort;
}

int ImageProcess::setFileBase() {
    const Header& header = m_file.header;
    if (header.fileType != EmFileType::VRF) return -9;
    if (const EmReturn status = m_files->readRawImageDataFormat(m_file)) return status;
    // Unsigned, so a side of 0 wraps to the largest number and is refused as well. What passes is
    // 1 to 65535, which Adjustments can cast to 16 bits without loss.
    if (header.width - 1 >= 65535 || header.height - 1 >= 65535) return -3;

    const ClassDllCapabilityData* engine =
        m_engines->selectDllCapabilityDataSub(m_file.fileVersion(), m_file.checkVRFFileVersion());
    m_cameraUnknown = !engine || !IsOwnSensor(m_file);
    if (m_cameraUnknown) return -1;
    m_engine = engine;

    // A member, because the engine reads the decoded image again in every develop; `work` is
    // needed for the decoding only and goes back at the end.
    if (m_rawImage.Borrow(RawImageMegabytes, 0x10000) != 0) return MemoryShort;
    BorrowedSurface work;
    if (work.Borrow(CodedDataMegabytes, 0x20000) != 0) return MemoryShort;
    auto bytes = [](const BorrowedSurface& surface, size_t megabytes) {
        return std::span(static_cast<uint8_t*>(surface.Block()), megabytes << 20);
    };
    if (const int status = m_files->readRawImage(m_file, LensFolder(), bytes(m_rawImage, RawImageMegabytes),
                                                 bytes(work, CodedDataMegabytes), m_raw)) {
        return status;
    }
    m_cameraUnknown = !IsOwnSensor(m_file);  // the file may have changed since it was looked at
    if (m_cameraUnknown) return -1;

    m_uniqueId = ImageUniqueId(m_file);
    tagAdjustmentParameters& record = m_captureRecord = {};
    fillAdjustParamFromFileInfo(m_file, m_raw.headerWord2, record);
    record.usWindowId = WindowId;
    // The record holds bare pointers to members, and so do the copies that Adjustments makes.
    // These members must not be replaced while a develop runs.
    record.pCalibrationData = m_raw.calibrationData.data();
    record.pImageUniqueId = m_uniqueId.data();
    record.pPathBuffer = m_histogram;
    record.usZoomLeft = record.usZoomTop = 0xFFFF;
    record.usZoomRight = record.usZoomBottom = 0;
    record.srValue101 = {0x7FFFFFFF, 0x7FFFFFFF};
    record.usOption122 = record.usOption123 = 0xFFFF;
    record.usOption124 = record.usOption125 = 0;
    record.bAutoFirstStrip = 0;
    // Giving the surface back can fail, too; setFile then clears m_raw as for any other failure.
    return work.Return();
}

ImageProcess::Range ImageProcess::getFillLightRange() const {
    if (!m_engine) return {};
    // These are the limits for colour; the ones for monochrome can differ, and SetFillLight cuts
    // to those when the record is monochrome.
    const auto& [maximum, minimum, step] = FillLight(m_engine->capability, false);
    return {static_cast<float>(SRAT2FLOAT(minimum)), static_cast<float>(SRAT2FLOAT(maximum))};
}

tagAdjustmentParameters ImageProcess::Adjustments(int baseSetting, float fillLight) const {
    tagAdjustmentParameters record = m_captureRecord;
    // The order matters: defaults first, then the base setting over them, then the crop is cut, as
    // the file may have set it. The fill light comes after the base setting because the process
    // mode decides which of its two fields is written.
    fillAdjustParamDefault(m_file, record);
    const auto width = static_cast<uint16_t>(m_file.header.width), height = static_cast<uint16_t>(m_file.header.height);
    record.usCropRight = width;
    record.usCropBottom = height;
    if (baseSetting == E_BASE_DEFAULT) record.usProcessMode = 0;
    if (baseSetting == E_BASE_CAPTURE) fillAdjustParamFromExtHeader(m_file, m_engine->capability, record);
    if (baseSetting == E_BASE_SAVED) fillAdjustParamFromKPX(m_file, m_engine->capability, record);
    ClipCrop(record, width, height);
    SetFillLight(record, m_engine->capability, fillLight);
    // The plug-in develops without these, whatever the file says.
    record.usAberrationMode = record.usDefringeFlags = record.usOption89 = 0;
    record.bPreprocessOption1 = record.bPreprocessOption2 = 0;
    getPreparationRequestProcess(m_file, record);  // MarkNews marks anew what a develop sends
    return record;
}

int ImageProcess::process(int baseSetting, float fillLight, E_DEVELOP_PURPOSE purpose, int width, int height) try {
    m_failure = E_ANSWER_DONE;
    if (m_raw.size == 0) return -2;
    // Also keeps `purpose` within the tables of modes and outputs that Develop indexes with it.
    if (purpose < E_DEVELOP_BITMAP || purpose > E_DEVELOP_PREVIEW) return 0;

    tagAdjustmentParameters record = Adjustments(baseSetting, fillLight);
    if (purpose == E_DEVELOP_PREVIEW) {
        const uint32_t rotation = m_file.header.rotation;
        FitPreview(record, m_file.header, rotation == 90 || rotation == 270, width, height);
    }
    // Runs after FitPreview, so that the marks are made from the final sizes.
    m_sent.MarkNews(record, m_engine->capability, purpose);
    record.usFieldCount = 128;
    return Develop(record, purpose);
} catch (const std::bad_alloc&) {
    // Memory may have run out after the engine took the settings, so nothing is assumed about what
    // it holds.
    m_sent = {};
    m_failure = E_ANSWER_NO_MEMORY;
    return -4;
}

int ImageProcess::Develop(const tagAdjustmentParameters& settings, E_DEVELOP_PURPOSE purpose) {
    // In the order of E_DEVELOP_PURPOSE, which is the index.
    constexpr EMode modes[] = {MODE_OUTPUT_8, MODE_OUTPUT_16, MODE_PREVIEW};
    uint32_t mode = modes[purpose];
    // The engine calls get this copy, while Sent notes the settings as they were asked for.
    tagAdjustmentParameters record = settings;
    const tagstRECT whole = {0, 0, static_cast<int32_t>(m_file.header.width),
                             static_cast<int32_t>(m_file.header.height)};
    int32_t size = 0;
    if (const int answer = m_memory->getOutputImageSize(m_engine->library, record, whole, mode, size)) {
        return answer == 1 ? 1 : -3;
    }

    // The first strip becomes the output; the rows of the others follow it.
    ZeroedBytes& output = m_outputs[purpose];
    output = {};
    developedWidth = developedHeight = rowPadding = 0;
    size_t end = 0;
    ZeroedBytes buffer;
    // The first call starts the develop; each further one asks for the next strip, as long as the
    // engine answers that only a part is done.
    for (int answer = E_ANSWER_PART_DONE; answer == E_ANSWER_PART_DONE; mode = MODE_NEXT_STRIP) {
        // The first strip's buffer is swapped into `output` and leaves an empty one behind, so the
        // second strip allocates anew and later ones reuse that. Three strips take two
        // allocations.
        if (buffer.size() == 0) buffer = ZeroedBytes(static_cast<size_t>(size));
        if (buffer.size() == 0) {
            m_failure = E_ANSWER_NO_MEMORY;
            return -4;
        }
        answer = m_memory->editImage(m_engine->library, record, {-1, -1, -1, -1}, mode, m_rawImage.Block(), progress,
                                     buffer.data(), size);
        // A cancelled develop has taken the settings, too; of one that failed nobody knows.
        if (answer != E_ANSWER_DONE && answer != E_ANSWER_CANCELLED && answer != E_ANSWER_PART_DONE) {
            m_sent = {};
            m_failure = answer;
            return -4;
        }
        m_sent.Sent(settings, purpose);
        if (answer == E_ANSWER_CANCELLED) return 1;

        Strip strip;
        if (!ReadStrip(buffer, strip)) return -4;
        if (output.size() == 0) {
            end = BitmapHeaderSize + strip.pixels.size();
            std::swap(output, buffer);
        } else {
            // Strips are stacked without converting them, so their rows must match in width and
            // padding. The room is checked by subtraction: with 10000 bytes and `end` at 6000, a
            // strip of up to 4000 fits.
            const bool sameRows = strip.width == developedWidth && strip.padding == rowPadding;
            if (!sameRows || strip.pixels.size() > output.size() - end) return -4;
            std::memcpy(output.data() + end, strip.pixels.data(), strip.pixels.size());
            end += strip.pixels.size();
        }
        developedWidth = strip.width;
        // Strips of 400, 400 and 200 rows add up to 1000. The bitmap header in `output` is still
        // that of the first strip, so the full height stands only here.
        developedHeight += strip.rows;
        rowPadding = strip.padding;
    }
    return 0;
}

std::span<const uint8_t> ImageProcess::getRaw() const {
    // A file may claim more than its planes decode to.
    const size_t size = std::min(static_cast<size_t>(m_raw.size), size_t{RawImageMegabytes} << 20);
    // A view into the borrowed surface, not a copy: it must not be used after that has been
    // returned.
    return {static_cast<const uint8_t*>(m_rawImage.Block()), size};
}

std::span<const uint8_t> ImageProcess::get16bitRGB() const {
    const std::span<const uint8_t> output = Output(E_DEVELOP_16BIT);
    // An empty output has no header to skip, and subspan must not start beyond the end.
    return output.empty() ? output : output.subspan(BitmapHeaderSize);
}
