/*
 * Works out the samples that a layered sensor would record of a scene, and packs them with tags
 * and calibration into the sections of a raw file. The constructor sets the geometry and the
 * default facts. Expose goes backwards from the finished picture: to linear light, to what the
 * layers see, to samples without the white balance gains and above the black level. Sections joins
 * a frame with the settings of that moment, so a change made after Expose reaches the file but not
 * the samples. Calibration states the same gains and the inverse of the layer matrix, by which
 * development finds back to the scene.
 */
#include "tools/camera/SyntheticCamera.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <thread>

#include "BuildSettings.h"

namespace {

// The most that 14 bits hold; brighter samples clip here.
constexpr int LARGEST_SAMPLE = 16383;
constexpr int SPECIAL_ROW_SAMPLES = 2944;  // decoders know the older sensor's special pixels at this width only

// Roughly normal noise of deviation 1, quickly: the sum of four even ones.
class SensorNoise {
public:
    explicit SensorNoise(uint64_t seed) : m_uiState(seed) {}
    float Next() {
        // These are the steps of SplitMix64: a counter moved by a fixed odd number, then mixed.
        // Nearby seeds therefore still give unrelated values.
        uint64_t z = m_uiState += 0x9E3779B97F4A7C15;
        z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
        z = (z ^ z >> 27) * 0x94D049BB133111EB;
        z ^= z >> 31;
        // Four 16-bit parts of one number, each 0 to 65535, have a mean sum of 2 x 65535 and a
        // deviation of 65535 / sqrt(3). The next line takes off the one and divides by the other,
        // so results stay within about 3.46 of zero.
        const int sum = (z & 65535) + (z >> 16 & 65535) + (z >> 32 & 65535) + (z >> 48);
        return (sum - 2 * 65535) * (1.7320508f / 65535);
    }

private:
    uint64_t m_uiState;
};

// The light that becomes a value of the finished picture, which the engines take through their tone curve. 16383 is
// white; what shines brighter is told as so many times white.
float LevelOf(float value) {
    static constexpr float Levels[] = {0,    126,  260,  401,  547,  701,  869,  1057, 1278,
                                       1553, 1911, 2391, 3032, 3901, 5183, 7486, 16383};
    // Written this way round, the test sends NaN to 0 as well.
    if (!(value > 0)) return 0;
    // Besides telling how bright a lamp is, this keeps `below` at 15 or less, so that `below + 1`
    // stays inside the 17 levels.
    if (value >= 1) return value * 16383;
    // The levels stand 1/16 apart: 0.5 gives place 8 and 1278, 0.53125 gives 8.5 and 1415.5,
    // halfway to 1553.
    const float place = value * 16;
    const int below = static_cast<int>(place);
    return std::lerp(Levels[below], Levels[below + 1], place - below);
}

// What each layer of the sensor sees of the picture's red, green and blue; blue lies on top and sees nearly all light.
constexpr Light LAYERS[3] = {{0.618f, 0.450f, -0.068f}, {0.341f, 0.642f, 0.018f}, {0.197f, 0.558f, 0.246f}};
// Its inverse, by which the engines go back.
const std::vector<float> COLOUR_MATRIX = {2.9063f,  -2.9219f, 1.0156f,  -1.5781f, 3.25f,
                                          -0.6719f, 1.2578f,  -5.0391f, 4.7813f};
// The variance of a layer's samples, v above black, at ISO 100: constant + slope x v.
constexpr float NOISE[3][2] = {{97, 0.19f}, {61, 0.11f}, {21, 0.43f}};

// The older sensor has special pixels, one in 16 columns and 4 rows. What belongs there travels behind the row; in its
// place stands something else. `scale`: the samples that a pixel is wide and high.
SensorPlane SendSpecialSamplesApart(const SensorPlane& plane, int scale) {
    // Each stretch of 16 x scale columns adds `scale` samples, which makes a sixteenth: 2944
    // columns become 3128, and 5888 at scale 2 become 6256. This holds for widths that are a
    // multiple of 16 x scale.
    SensorPlane sent{plane.columns + plane.columns / 16, plane.rows, {}};
    for (int y = 0; y < plane.rows; ++y) {
        const auto row = plane.samples.begin() + ptrdiff_t{y} * plane.columns;
        std::vector<uint16_t> changed(row, row + plane.columns);
        for (int x = 0; x < plane.columns; x += 16 * scale) {
            for (int i = x; i < x + scale; ++i) {
                // Each row carries its samples behind it, also the three in four whose own places
                // stay as they were. `row` points into the untouched plane, so the true value is
                // sent even where half of it stands in the place.
                changed.push_back(row[i]);
                if (y / scale % 4 == 0) changed[i] = row[i] / 2;
            }
        }
        sent.samples.insert(sent.samples.end(), changed.begin(), changed.end());
    }
    return sent;
}

}  // namespace

std::vector<float> DecodedPixels(const RawFrame& frame) {
    const auto& [red, green, blue] = frame;
    const int scale = blue.columns / red.columns;  // 2 when blue has the finer grid
    std::vector<float> pixels;
    // Red and green plus the blue block: 6 values a pixel with the finer blue, 3 with equal
    // planes.
    pixels.reserve(red.samples.size() * (2 + scale * scale));
    for (int y = 0; y < red.rows; ++y)
        for (int x = 0; x < red.columns; ++x) {
            pixels.push_back(red.samples[y * red.columns + x]);
            pixels.push_back(green.samples[y * green.columns + x]);
            // At scale 2, i = 2 is the lower left sample of the block: i / 2 = 1 row down, i % 2 =
            // 0 columns along.
            for (int i = 0; i < scale * scale; ++i)
                pixels.push_back(blue.samples[(y * scale + i / scale) * blue.columns + x * scale + i % scale]);
        }
    return pixels;
}

SyntheticCamera::SyntheticCamera(uint32_t format, Frame size, bool low) : dataFormat(format), lowResolution(low) {
    struct Sensor {
        uint32_t format;
        int32_t columns, rows;
        Area active;
        uint16_t blackLevel;
        std::array<uint16_t, 4> processVersion;
    };
    static constexpr Sensor Sensors[] = {{35, 5888, 3672, {216, 28, 5639, 3643}, 2048, {3, 1, 3, 0}},
                                         {37, 5888, 3776, {216, 80, 5639, 3695}, 2048, {3, 1, 3, 0}},
                                         {39, 6656, 4480, {232, 176, 6423, 4303}, 256, {4, 0, 1, 0}},
                                         {41, 5504, 3680, {40, 32, 5463, 3647}, 256, {4, 0, 1, 0}}};
    // The table decides which formats exist; the name list of the command line has to agree with
    // it.
    const Sensor* sensor = std::find_if(std::begin(Sensors), std::end(Sensors),
                                        [&](const Sensor& candidate) { return candidate.format == format; });
    if (sensor == std::end(Sensors)) throw std::invalid_argument("no sensor writes this data format");

    const bool tiny = size == Frame::Tiny;
    // A tiny frame in high resolution would have 512 red columns, not the 2944 by which the
    // special pixels are known.
    if (format == 35 && tiny && !low) throw std::invalid_argument("decoders know this sensor by its width");
    const int divisor = low ? 2 : 1;
    columns = (tiny ? 1024 : sensor->columns) / divisor;
    rows = (tiny ? 768 : sensor->rows) / divisor;
    const Area full = tiny ? Area{64, 48, 959, 719} : sensor->active;
    // Right and bottom belong to the area, so they are halved as the first column and row outside
    // it: 5639 becomes 5640 / 2 - 1 = 2819. With left at 108 the width is 2712, half of 5424.
    active = {full.left / divisor, full.top / divisor, (full.right + 1) / divisor - 1, (full.bottom + 1) / divisor - 1};
    blackLevel = sensor->blackLevel;
    header.processVersion = sensor->processVersion;
    header.width = active.right + 1 - active.left;
    header.height = active.bottom + 1 - active.top;
    // These tags are separate from captureISO and exposureTime. Whoever changes those must change
    // the tags too, as the command line tool does.
    captureFacts = {{0x829A, 5, {1, 250}},                   // exposure time in seconds
                    {0x829D, 5, {56, 10}},                   // F-number
                    {0x8827, 3, {100}},                      // ISO
                    TextTag(0x9003, "2024:06:21 12:00:00"),  // taken at
                    {0x920A, 5, {50, 1}},                    // focal length in mm
                    {0xA001, 3, {1}}};                       // sRGB
    makerNote = {TextTag(0x04, low ? "LOW" : "HI"), TextTag(0x08, "P"), TextTag(0x0B, "sRGB"), TextTag(0x58, "Auto"),
                 TextTag(0x59, "Standard")};
    properties = {{"CAMMANUF", "KESTA"}, {"CAMMODEL", OLD_CAMERA_MODELS[14]}};
}

RawFrame SyntheticCamera::Expose(const Scene& scene, float noise, uint64_t seed) const {
    // The active area maps to 0 to 1 of the scene; columns outside it get an x below 0 or above 1.
    const float width = active.right + 1 - active.left;
    const float height = active.bottom + 1 - active.top;
    const float gain = sensorISO / 100;
    // Light falls as the set ISO exceeds the sensor's. Set to 800 with the sensor at 100 it is
    // 1/8, which leaves three stops to the engine; with both at 800 it is 1 again, but gain 8
    // raises the noise.
    const float light = std::exp2(exposure) * exposureTime / 4000 * gain / (captureISO / 100);
    const int step = lowResolution ? 1 : 2;  // blue samples across one of red or green
    RawFrame frame;
    for (int layer = 0; layer < 3; ++layer) {
        const int size = layer < 2 ? step : 1;
        frame[layer] = {columns / size, rows / size, {}};
        // The planes get their full size before the threads start. Each thread then writes rows of
        // its own, and no lock is needed.
        frame[layer].samples.resize(size_t{1} * frame[layer].columns * frame[layer].rows);
    }

    auto exposeRow = [&](int row) {  // of red and green, with the rows of blue that it covers
        std::vector<Light> levels(size_t{1} * columns * step);
        for (int i = 0; i < step; ++i)
            for (int column = 0; column < columns; ++column) {
                const float x = (column + 0.5f - active.left) / width;
                const float y = (row * step + i + 0.5f - active.top) / height;
                Light& level = levels[size_t{1} * i * columns + column];
                level = scene(x, y);
                // Exposure scales linear light, so it must come after the tone curve has been
                // undone.
                for (float& value : level) value = LevelOf(value) * light;
            }
        for (int layer = 0; layer < 3; ++layer) {
            SensorPlane& plane = frame[layer];
            const int size = layer < 2 ? step : 1;
            const auto& [red, green, blue] = LAYERS[layer];
            // Each layer of each row has a noise stream of its own, so the samples don't depend on
            // how many threads share the work.
            SensorNoise sensorNoise((seed * 3 + layer) * 65536 + row);
            for (int i = 0; i < step / size; ++i)
                for (int column = 0; column < plane.columns; ++column) {
                    float seen = 0;
                    // A red or green sample is the mean of the blue-sized spots it covers. The
                    // first layer's weight for blue is negative, so each spot is held at 0 before
                    // it counts and can't darken its neighbours.
                    for (int k = 0; k < size * size; ++k) {
                        const Light& at = levels[size_t{1} * (i + k / size) * columns + column * size + k % size];
                        seen += std::max(red * at[0] + green * at[1] + blue * at[2], 0.f) / (size * size);
                    }
                    // Development multiplies by these gains, so they are divided out here.
                    seen /= whiteBalance[layer];
                    // The part that grows with light belongs to the signal before amplification,
                    // and gain then multiplies the deviation. For the middle layer, 800 above
                    // black at gain 8 gives 64 x (61 + 0.11 x 100) = 4608, a deviation of about
                    // 68; at gain 1 it is about 12.
                    const float variance = gain * gain * (NOISE[layer][0] + NOISE[layer][1] * seen / gain);
                    const float sample = blackLevel + seen + noise * std::sqrt(variance) * sensorNoise.Next();
                    // With the finer blue, row 10 writes row 10 of red and green but rows 20 and
                    // 21 of blue.
                    plane.samples[size_t{1} * (row * step / size + i) * plane.columns + column] =
                        std::clamp<int>(std::lrint(sample), 0, LARGEST_SAMPLE);
                }
        }
    };
    std::vector<std::thread> threads;
    // hardware_concurrency may answer 0 when it doesn't know, hence at least one worker. Scenes
    // are called from several threads at once and have to bear that.
    const int workers = std::clamp<int>(std::thread::hardware_concurrency(), 1, 16);
    for (int first = 0; first < workers; ++first)
        threads.emplace_back([&, first] {
            // Rows are dealt out in turn: of four workers, the second takes 1, 5, 9 and so on,
            // which spreads costly parts of a scene.
            for (int row = first; row < rows / step; row += workers) exposeRow(row);
        });
    for (std::thread& thread : threads) thread.join();
    return frame;
}

// Works on a copy of `calibration`, so repeated calls don't pile up entries. The two lists refer
// to matrices further down by name; a matrix renamed there must be renamed in its list.
std::vector<uint8_t> SyntheticCamera::CalibrationData() const {
    const std::vector<float> gains(whiteBalance.begin(), whiteBalance.end());
    std::vector<float> sectors(2 * 5 * 21, 0);  // of the colour circle: turned by 0, as strong as they are
    std::fill(sectors.begin() + 5 * 21, sectors.end(), 1.f);
    return CalibrationWriter(calibration)
        .List("WhiteBalanceColorCorrections", {{"Auto", "AutoCCMatrix"}})
        .List("WhiteBalanceGains", {{"Auto", "AutoWBGain"}})
        .Matrix<int32_t>("KeepImageArea", {4}, {0, 0, columns - 1, rows - 1})
        .Matrix<int32_t>("ActiveImageArea", {4}, {active.left, active.top, active.right, active.bottom})
        .Matrix<float>("AutoWBGain", {3}, gains)
        .Matrix<float>("SunlightWBGain", {3}, gains)
        .Matrix<float>("AutoCCMatrix", {3, 3}, COLOUR_MATRIX)
        .Matrix<float>("MultiAxisTable_Standard", {2, 5, 21}, sectors)
        .Matrix<float>("CaptureISO", {1}, {captureISO})
        .Matrix<float>("SensorISO", {1}, {sensorISO})
        .Matrix<uint16_t>("CamsysVersion", {3}, {3, 1, 0})
        .Matrix<float>("CaptureShutter", {1}, {exposureTime})
        .Blocks();
}

std::vector<FileSection> SyntheticCamera::Sections(const RawFrame& frame) const {
    const std::endian order = header.byteOrder;
    RawFrame apart;
    const bool special = dataFormat == 35 && frame[0].columns == SPECIAL_ROW_SAMPLES;
    for (size_t i = 0; i < 3 && special; ++i)
        apart[i] = SendSpecialSamplesApart(frame[i], frame[i].columns / SPECIAL_ROW_SAMPLES);

    std::vector<FileSection> sections;
    if (preview) sections.push_back(PreviewSection(captureFacts, makerNote, previewByteOrder));
    sections.push_back(RawImageSection(special ? apart : frame, dataFormat, columns, rows, blackLevel, order));
    sections.push_back(CalibrationSection(CalibrationData(), calibrationCoding, order));
    // The major version stands above the low 16 bits: 0x40000 is 4.0.
    if (header.version < 0x40000) sections.push_back(PropertySection(properties, order));
    if (savedAdjustments) sections.push_back(AdjustmentsSection(*savedAdjustments, previewByteOrder));
    return sections;
}
