// train-upscaler: teaches the upscaler's networks to enlarge photographs, and writes the table that holds them.

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <fstream>
#include <iterator>
#include <random>
#include <span>
#include <sstream>
#include <stdexcept>
#include <string_view>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "tools/upscaler/Photographs.h"
#include "tools/upscaler/Training.h"

namespace {

constexpr char kUsage[] =
    "usage: train-upscaler LIST FOLDER [THREADS]\n"
    "Writes the table of the upscaler's networks to its output, and how well they do beside the bicubic filter to the\n"
    "other. LIST names photographs below FOLDER, from which they \"learn\" or which \"judge\" them.\n";

constexpr char kTitle[] =
    "// The upscaler's networks. train-upscaler made them from the photographs of tools/upscaler/photographs.txt, and\n"
    "// makes the same again: build/release/tools/train-upscaler tools/upscaler/photographs.txt /usr/share "
    ">THIS-FILE\n";

// Model 0 is the fixed FirstModel. Models 1 to 24 are trained for the factors 1 + model / 8, from
// 1.125 to 4.
constexpr int kMax = 65535, kModels = 25;

struct Photographs {
    std::vector<Photograph> learn, judge;
};

Photographs ReadPhotographs(const std::string& list, const std::string& folder) {
    Photographs photographs;
    std::ifstream file(list);
    if (!file) throw std::runtime_error(list + " cannot be read");
    for (std::string line, use, name; std::getline(file, line);) {
        std::istringstream words(line);
        // Empty lines and those that begin with # are passed over. Words end at blanks, so a name
        // cannot contain one, and whatever follows the name is ignored.
        if (!(words >> use) || use.starts_with('#')) continue;
        if (!(words >> name) || (use != "learn" && use != "judge")) throw std::runtime_error("no such use: " + line);
        // One line of the list adds two photographs, as shown and linear, to the same side, so no
        // line is both learned from and judged by.
        std::ranges::move(ReadPhotograph(folder, name),
                          std::back_inserter(use == "learn" ? photographs.learn : photographs.judge));
    }
    return photographs;
}

// Calls `use` for each pixel that the networks would change.
template <class Use>
int ForPixels(const Enlarged& picture, const Use& use) {
    // Pixels near the edge are left out. Lessons look 2 pixels to each side, so with a margin of 3
    // they stay inside the picture. A picture with fewer than 7 rows or columns has no such pixels
    // and gives 0.
    constexpr int kMargin = 3;
    int count = 0;
    for (int y = kMargin; y < picture.luma.rows - kMargin; ++y) {
        for (int x = kMargin; x < picture.luma.cols - kMargin; ++x) {
            if (picture.mask[y][x] == 0) use(x, y), ++count;
        }
    }
    return count;
}

// How far luma is from the original, 1 for the largest sample.
double MeanSquareError(const Enlarged& picture, const Luma& luma) {
    // Needs at least one pixel, or it would divide by zero. Its callers leave out pictures below a
    // least count before they ask.
    double sum = 0;
    const int count = ForPixels(picture, [&](int x, int y) {
        const double error = (luma[y][x] - picture.original[y][x]) / kMax;
        sum += error * error;
    });
    return sum / count;
}

// Every picture counts the same: by how much its error grows or shrinks.
void AddLessons(const Enlarged& picture, std::mt19937& random, std::vector<Lesson>& lessons) {
    constexpr size_t kFewest = 500, kMost = 5000;
    constexpr double kUnseen = 5e-7;  // a fifth of a display's step
    std::vector<std::pair<int, int>> places;
    ForPixels(picture, [&](int x, int y) { places.emplace_back(x, y); });
    if (places.size() < kFewest) return;
    // Shuffling and then cutting off picks up to 5000 places at random, without taking one twice.
    std::shuffle(places.begin(), places.end(), random);
    places.resize(std::min(places.size(), kMost));
    // Dividing by the error of the bicubic filter makes the loss relative: for a picture that the
    // network leaves as it is, the weighted errors add up to about 1, sharp or soft. Dividing by
    // the number of places keeps large pictures from counting more. kUnseen prevents a division by
    // zero and stops nearly faultless pictures from outweighing the rest.
    const double weight = 1 / (MeanSquareError(picture, picture.luma) + kUnseen) / static_cast<double>(places.size());
    for (const auto& [x, y] : places) {
        Lesson& lesson = lessons.emplace_back();
        // Row by row from the top left, the order that AddSlopes expects: k = 0 is two up and two
        // to the left, k = 12 the pixel itself.
        for (int k = 0; k < 25; ++k) lesson.seen[k] = picture.luma[y + k / 5 - 2][x + k % 5 - 2] / kMax;
        lesson.wanted = picture.original[y][x] / kMax;
        lesson.weight = static_cast<float>(weight);
    }
}

std::vector<Lesson> MakeLessons(const std::vector<Photograph>& photographs, float factor) {
    // A generator for each call, with a fixed seed: a model's lessons do not depend on which
    // thread makes them or on what was made before.
    std::mt19937 random(1);
    std::vector<Lesson> lessons;
    for (const Photograph& photograph : photographs) {
        const Luma blurred = Blur(photograph.whole, factor / 2);
        // Three originals and two ways of reducing make six pictures of a photograph, or twelve
        // for each line of the list. The blur grows with the factor, so that larger enlargements
        // also learn from softer pictures.
        for (const Luma* original : {&photograph.whole, &photograph.halved, &blurred}) {
            for (Reduction reduction : {Reduction::AreaMean, Reduction::Lanczos}) {
                AddLessons(ReduceAndEnlarge(*original, factor, reduction), random, lessons);
            }
        }
    }
    return lessons;
}

// One line on how much smaller the network's errors are than those of the bicubic filter.
std::string Judge(const SRCNN& net, const std::vector<Photograph>& photographs, float factor, Reduction reduction) {
    constexpr int kFewest = 1000;
    // `worst` begins at infinity, so the first finite gain replaces it.
    double sum = 0, worst = INFINITY, growth = 0;
    int count = 0;
    std::string worstName;
    for (const Photograph& photograph : photographs) {
        for (const Luma* original : {&photograph.whole, &photograph.halved}) {
            const Enlarged picture = ReduceAndEnlarge(*original, factor, reduction);
            if (ForPixels(picture, [](int, int) {}) < kFewest) continue;
            Luma refined = picture.luma;
            // The network works in place on a copy, because the luma before it is still needed for
            // the comparison.
            SRCNN_subimage(net, refined, kMax, (kMax + 1) / 2);
            const double before = MeanSquareError(picture, picture.luma), after = MeanSquareError(picture, refined);
            const double gain = 10 * std::log10(before / after);
            sum += gain, ++count;
            if (gain >= worst) continue;
            worst = gain;
            // The change of the root error in steps of an 8-bit display; a negative number means
            // that the error became smaller.
            growth = 255 * (std::sqrt(after) - std::sqrt(before));
            worstName = photograph.name + (original == &photograph.halved ? " (halved)" : "");
        }
    }
    char line[200];
    std::snprintf(line, sizeof line, "x %.3f, %s: %+.2f dB in the mean of %d, at worst %+.2f (%+.2f of 255) for ",
                  factor, reduction == Reduction::AreaMean ? "area mean" : "Lanczos  ", sum / count, count, worst,
                  growth);
    // The name is added after the formatting, so a long one is not cut off by the fixed buffer.
    return line + worstName + "\n";
}

// Below 1.08 almost nothing is to be gained: luma goes through the second filter and the first map as it is. The first
// filter and the last bias are what this network has always had. They have no effect: no map takes the filter, and the
// first map's bias makes up for the last one.
SRCNN FirstModel() {
    SRCNN net = {};
    net.bias1[0] = 0.0041926606f;
    constexpr float kWeights[] = {-0.22213815f, -0.23907736f, 0.2437373f,  0.5500884f,  -0.92499745f,
                                  -0.2207853f,  0.09561577f,  0.60560894f, -0.08598354f};
    std::copy_n(kWeights, 9, net.weights1[0]);
    net.bias3 = -0.014972209f;
    net.bias2[0] = -net.bias3;
    net.weights1[1][4] = net.weights2[0][1] = net.weights3[0][4] = 1;
    return net;
}

// Few digits are enough, and the table stays readable.
void RoundNumbers(SRCNN& net) {
    // The network is treated as one row of floats, which holds as long as SRCNN consists of floats
    // alone. Five digits turn 0.123456 into 0.12346.
    auto* numbers = reinterpret_cast<float*>(&net);
    std::for_each_n(numbers, sizeof net / sizeof(float), [](float& number) {
        char text[32];
        std::snprintf(text, sizeof text, "%.5g", number);
        number = std::strtof(text, nullptr);
    });
}

void AddLine(std::string& text, std::initializer_list<std::span<const float>> parts) {
    for (std::span<const float> part : parts) {
        for (float number : part) {
            char digits[32];
            // to_chars writes the shortest text that reads back as the same float, so rounded
            // numbers come out with their few digits, and whole ones without a point, as in "16,".
            text.append(digits, std::to_chars(digits, std::end(digits), number).ptr) += ',';
        }
    }
    text += '\n';
}

// The sizes of each layer, then the bias and the weights of each of its filters.
std::string TextOf(const SRCNN& net, float factor) {
    char title[40];
    std::snprintf(title, sizeof title, "{  // x %g\n", factor);
    std::string text = title;
    AddLine(text, {{{16, 3, 3}}});
    for (int i = 0; i < 16; ++i) AddLine(text, {{&net.bias1[i], 1}, net.weights1[i]});
    AddLine(text, {{{16, 8, 1, 1}}});
    for (int j = 0; j < 8; ++j) AddLine(text, {{&net.bias2[j], 1}, net.weights2[j]});
    AddLine(text, {{{8, 1, 3, 3}}});
    AddLine(text, {{&net.bias3, 1}});
    for (const auto& weights : net.weights3) AddLine(text, {weights});
    return text + "},\n";
}

void Run(const std::string& list, const std::string& folder, uint32_t threads) {
    const Photographs photographs = ReadPhotographs(list, folder);
    if (photographs.learn.empty() || photographs.judge.empty())
        throw std::runtime_error(list + " must name photographs to learn from, and others to judge by");
    // Threads finish in any order, but each puts its text into the place of its model, so the
    // table comes out in the order of the factors and no lock is needed.
    std::string models[kModels] = {TextOf(FirstModel(), 1)};
    ForRowBands(kModels - 1, threads, [&](int first, int last) {
        // The bands count from 0 and include `last`, while model 0 is already there, hence the 1:
        // a band from 0 to 5 trains the models 1 to 6.
        for (int model = first + 1; model <= last + 1; ++model) {
            const float factor = 1 + static_cast<float>(model) / 8;
            SRCNN net = Train(MakeLessons(photographs.learn, factor));
            // Rounded before it is judged, so the figures reported belong to the very numbers that
            // are written.
            RoundNumbers(net);
            models[model] = TextOf(net, factor);
            for (Reduction reduction : {Reduction::AreaMean, Reduction::Lanczos}) {
                // These lines appear as models get ready, so with several threads their order can
                // change from run to run.
                std::fputs(Judge(net, photographs.judge, factor, reduction).c_str(), stderr);
            }
        }
    });
    // The table is printed after the last model is done; a failure before that leaves the output
    // empty instead of holding part of a table.
    std::fputs(kTitle, stdout);
    for (const std::string& model : models) std::fputs(model.c_str(), stdout);
    // The flush brings out write errors, such as a full disk, while they can still be reported.
    if (std::fflush(stdout)) throw std::runtime_error("the table cannot be written");
}

uint32_t ReadThreads(std::string_view text) {
    uint32_t threads = 0;
    const char* end = text.data() + text.size();
    // The whole text must be a number: "4x" stops before the end. "-1" is not read at all, and an
    // empty text or a number too large for 32 bits leaves `threads` at 0, so these are refused
    // too.
    if (std::from_chars(text.data(), end, threads).ptr != end || threads == 0)
        throw std::runtime_error("THREADS must be a number from 1 on");
    return threads;
}

}  // namespace

int main(int count, char** arguments) {
    // The program's own name is counted, so this allows two or three arguments. Without the third
    // there are as many threads as the system has cores.
    if (count < 3 || count > 4) {
        std::fputs(kUsage, stderr);
        return 2;
    }
    try {
        Run(arguments[1], arguments[2], count == 4 ? ReadThreads(arguments[3]) : NumSysCores());
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "train-upscaler: %s\n", error.what());
        return 1;
    }
}
