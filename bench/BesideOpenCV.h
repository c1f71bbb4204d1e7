#pragma once

#include <benchmark/benchmark.h>
#include <sched.h>

#include <algorithm>
#include <opencv2/imgproc.hpp>

#include "Library/lib_Util/Src/FRect.h"
#include "tests/kit/Pictures.h"

// For all that makes another size of a picture: one large picture, and OpenCV's resize of it as the yardstick.

constexpr int kCols = 5424, kRows = 3616;

inline FSize Percent(int64_t percent) {
    return {static_cast<int>(kCols * percent / 100), static_cast<int>(kRows * percent / 100)};
}

// Keeps this thread and all that it starts to one core, if told so.
class OneCore {
public:
    explicit OneCore(bool only) {
        sched_getaffinity(0, sizeof m_All, &m_All);
        cv::setNumThreads(only ? 1 : -1);  // first: it counts the cores only once
        if (!only) return;
        cpu_set_t one;
        CPU_ZERO(&one);
        CPU_SET(sched_getcpu(), &one);
        sched_setaffinity(0, sizeof one, &one);
    }
    ~OneCore() { sched_setaffinity(0, sizeof m_All, &m_All); }
    OneCore(const OneCore&) = delete;
    OneCore& operator=(const OneCore&) = delete;

private:
    cpu_set_t m_All;
};

template <class Pixel>
const Picture<Pixel>& LargePicture() {
    static const auto picture = Paint<Pixel>(kCols, kRows, Noise(0, 16383));
    return picture;
}

// Runs `work(picture, target)` for a target of this size, on one core or on all.
template <class Pixel, class Work>
void Measure(benchmark::State& state, FSize size, bool onOneCore, const Work& work) {
    Picture<Pixel> target(size.GetCols(), size.GetRows());
    const Picture<Pixel>& picture = LargePicture<Pixel>();
    OneCore cores(onOneCore);
    for (auto _ : state) work(picture, target);
    state.counters["s/pixel"] =
        benchmark::Counter(static_cast<double>(target.Count()),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

template <class Pixel>
void MeasureCopy(benchmark::State& state, FSize size, bool onOneCore) {
    Measure<Pixel>(state, size, onOneCore, [](const Picture<Pixel>& picture, Picture<Pixel>& target) {
        std::copy_n(picture.begin(), target.Count(), target.begin());
        benchmark::ClobberMemory();
    });
}

template <class Pixel>
void MeasureOpenCV(benchmark::State& state, FSize size, bool onOneCore, bool cubic) {
    using Sample = typename Pixel::Sample;
    constexpr int kType = CV_MAKETYPE(cv::DataType<Sample>::depth, sizeof(Pixel) / sizeof(Sample));
    Measure<Pixel>(state, size, onOneCore, [=](const Picture<Pixel>& picture, Picture<Pixel>& target) {
        cv::Mat from(kRows, kCols, kType, picture.begin()),
            to(target.GetRows(), target.GetCols(), kType, target.begin());
        cv::resize(from, to, to.size(), 0, 0, cubic ? cv::INTER_CUBIC : cv::INTER_LINEAR);
    });
}
