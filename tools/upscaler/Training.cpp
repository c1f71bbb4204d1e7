/*
 * Trains one small network of three layers to turn a 5 x 5 patch of enlarged luma into the
 * original value of its middle pixel. Train packs the lessons into groups of eight, which are
 * computed side by side in the lanes of Float8. For a batch of groups AddSlopes sums up the
 * slopes, and Stepper then moves the network's numbers against them. The network stays unchanged
 * while a batch is summed, and the Stepper's running means last for the whole training.
 */
#include "tools/upscaler/Training.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numbers>
#include <random>
#include <stdexcept>

#include "Library/lib_PixelProc2/Src/Work/Lanes.h"

namespace {

using Numbers = std::array<float, sizeof(SRCNN) / sizeof(float)>;

// Eight lessons side by side, and what they say about each number of the network.
struct Lessons8 {
    Float8 seen[25], wanted, weight;
};
// The members must follow the order and the sizes of those in SRCNN: Stepper reads both as plain
// rows of numbers, and number i of the network belongs to the eight lanes from 8 * i on.
struct Slopes8 {
    Float8 bias1[16], weights1[16][9], bias2[8], weights2[8][16], bias3, weights3[8][9];
};
// One step therefore learns from 1024 lessons.
constexpr size_t kBatch = 128;  // times eight lessons between two steps

Float8 Positive(Float8 v) { return v > 0 ? v : Float8{}; }

// Adds how the squared error grows with each number, by going back through the layers.
void AddSlopes(const SRCNN& net, const Lessons8& lessons, Slopes8& slopes) {
    // Adding to an empty Float8 spreads a single number over the eight lanes.
    Float8 first[9][16], second[9][8], made = Float8{} + net.bias3;
    for (int at = 0; at < 9; ++at) {
        // The corner of one of nine 3 x 3 windows within the 5 x 5 patch. For at = 4 it is 5 + 1 =
        // 6, and the middle of that window, k = 4, is 6 + 6 = 12, the middle of the patch.
        const Float8* seen = lessons.seen + at / 3 * 5 + at % 3;
        for (int i = 0; i < 16; ++i) {
            Float8 sum = Float8{} + net.bias1[i];
            for (int k = 0; k < 9; ++k) sum += net.weights1[i][k] * seen[k / 3 * 5 + k % 3];
            first[at][i] = Positive(sum);
        }
        for (int j = 0; j < 8; ++j) {
            Float8 sum = Float8{} + net.bias2[j];
            for (int i = 0; i < 16; ++i) sum += net.weights2[j][i] * first[at][i];
            second[at][j] = Positive(sum);
            // One pixel is made, so each place meets exactly one weight of the last filter, the
            // one with its own number.
            made += net.weights3[j][at] * second[at][j];
        }
    }
    // The slope of half the weighted square. The missing factor of 2 hardly matters, as Adam
    // divides by the size of the slopes.
    const Float8 error = (made - lessons.wanted) * lessons.weight;
    slopes.bias3 += error;
    for (int at = 0; at < 9; ++at) {
        const Float8* seen = lessons.seen + at / 3 * 5 + at % 3;
        Float8 back[16] = {};
        for (int j = 0; j < 8; ++j) {
            slopes.weights3[j][at] += error * second[at][j];
            // Where Positive has cut a value to 0, a small change of the numbers before it has no
            // effect, so nothing flows back there.
            const Float8 slope = second[at][j] > 0 ? error * net.weights3[j][at] : Float8{};
            slopes.bias2[j] += slope;
            for (int i = 0; i < 16; ++i) {
                slopes.weights2[j][i] += slope * first[at][i];
                // The share of the first layer is gathered from the eight second maps before the
                // loop below uses it.
                back[i] += slope * net.weights2[j][i];
            }
        }
        for (int i = 0; i < 16; ++i) {
            const Float8 slope = first[at][i] > 0 ? back[i] : Float8{};
            slopes.bias1[i] += slope;
            for (int k = 0; k < 9; ++k) slopes.weights1[i][k] += slope * seen[k / 3 * 5 + k % 3];
        }
    }
}

// The first filter and the first map hand luma on; the others have something to begin with, but no effect yet.
SRCNN Start(std::mt19937& random) {
    std::normal_distribution<float> some(0, 0.3f);
    SRCNN net = {};
    // From 1 on, so that filter 0 keeps its zeros around the middle weight set below. The others
    // need differing numbers: equal filters would get equal slopes and remain equal.
    for (int i = 1; i < 16; ++i) {
        for (float& weight : net.weights1[i]) weight = some(random);
    }
    for (int j = 1; j < 8; ++j) {
        for (float& weight : net.weights2[j]) weight = some(random);
        for (float& weight : net.weights3[j]) weight = some(random) / 10;
    }
    net.weights1[0][4] = net.weights2[0][0] = net.weights3[0][4] = 1;
    return net;
}

// Adam: steps that are long where the slopes agree.
class Stepper {
public:
    void Step(SRCNN& net, const Slopes8& slopes, float length) {
        constexpr float kMean = 0.9f, kSquare = 0.999f;
        // These hold 0.9 and 0.999 to the power of the steps taken. The means begin at 0 and are
        // too small at first; dividing by 1 minus the part makes up for it. In step one the mean
        // is 0.1 x slope and is divided by 0.1, the square likewise, so a number moves by about
        // `length` whatever the size of its slope.
        m_fMeanPart *= kMean, m_fSquarePart *= kSquare;
        Numbers numbers = std::bit_cast<Numbers>(net);
        const auto* lanes = reinterpret_cast<const float*>(&slopes);
        for (size_t i = 0; i < numbers.size(); ++i) {
            float slope = 0;
            for (int lane = 0; lane < 8; ++lane) slope += lanes[8 * i + lane];
            // From the sum over lanes and groups to the mean of one lesson, so the slope does not
            // depend on the size of the batch.
            slope /= 8 * kBatch;
            m_Mean[i] = kMean * m_Mean[i] + (1 - kMean) * slope;
            m_Square[i] = kSquare * m_Square[i] + (1 - kSquare) * slope * slope;
            numbers[i] -=
                length * m_Mean[i] / (1 - m_fMeanPart) / (std::sqrt(m_Square[i] / (1 - m_fSquarePart)) + 1e-8f);
        }
        net = std::bit_cast<SRCNN>(numbers);
    }

private:
    Numbers m_Mean = {}, m_Square = {};
    float m_fMeanPart = 1, m_fSquarePart = 1;
};

}  // namespace

// The lessons are taken by value because they are shuffled here. The generator begins with a fixed
// seed and drives the shuffling as well as the start of the network, so the order of these calls
// is part of the result.
SRCNN Train(std::vector<Lesson> lessons) {
    std::mt19937 random(1);
    // Shuffled before packing, since lessons of one picture arrive together and would otherwise
    // share their groups for the whole training.
    std::shuffle(lessons.begin(), lessons.end(), random);
    // Up to seven lessons that fill no group of eight are left out.
    std::vector<Lessons8> all(lessons.size() / 8);
    for (size_t i = 0; i < all.size() * 8; ++i) {
        const Lesson& lesson = lessons[i];
        for (int k = 0; k < 25; ++k) all[i / 8].seen[k][i % 8] = lesson.seen[k];
        all[i / 8].wanted[i % 8] = lesson.wanted, all[i / 8].weight[i % 8] = lesson.weight;
    }
    // The least is one batch: 128 groups, or 1024 lessons. With fewer, the loop below would take
    // no step and hand back the start.
    if (all.size() < kBatch) throw std::runtime_error("the photographs are too small to learn from");
    constexpr int kRounds = 100;
    SRCNN net = Start(random);
    Stepper stepper;
    for (int round = 0; round < kRounds; ++round) {
        std::shuffle(all.begin(), all.end(), random);
        // Steps shrink along half a cosine: 0.00301 in round 0, 0.00151 in round 50 and about
        // 0.00001 in the last, so the network moves quickly at first and settles in the end.
        const float length = 0.0015f * (1 + std::cos(std::numbers::pi_v<float> * round / kRounds)) + 1e-5f;
        // Groups that do not fill a batch are skipped in this round; the next shuffle decides anew
        // which ones these are.
        for (size_t first = 0; first + kBatch <= all.size(); first += kBatch) {
            Slopes8 slopes = {};
            for (size_t i = first; i < first + kBatch; ++i) AddSlopes(net, all[i], slopes);
            stepper.Step(net, slopes, length);
        }
    }
    return net;
}
