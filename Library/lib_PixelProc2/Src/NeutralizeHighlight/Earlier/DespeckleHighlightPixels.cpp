/*
 * Visits a sparse lattice of pixels and compares each with the extremes of its neighbours in a 4 x
 * 4 window. One accessor makes the three chroma channels and the four blue samples look like seven
 * channels, so one loop serves them all. A first pass over the window looks for clipping, a second
 * finds the range of each channel.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/DespeckleHighlightPixels.h"

#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/Window.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseModels.h"

namespace FPixelProc2 {

// Highlight pixels lie so far apart that none is in the window of another: each sees its surroundings as they were.
void DespeckleHighlightPixels(FPixmapTemplate<FPixelClassFlt32RGB>& chroma,
                              FPixmapTemplate<FPixelClassFlt32Mono>& blue) {
    constexpr float kClip = 14300;
    constexpr int kChannels = 7;
    constexpr NoiseModel kNoise[kChannels] = {kChromaNoise.r,  kChromaNoise.g,  kChromaNoise.b, kBluePlaneNoise,
                                              kBluePlaneNoise, kBluePlaneNoise, kBluePlaneNoise};
    auto sample = [&](int channel, int x, int y) -> float& {
        if (channel < 3) return (&chroma.PixelAt(x, y)->r)[channel];
        // Channels 3 to 6 are the blue samples of one chroma pixel: 5 gives column 2x, row 2y + 1.
        return blue.PixelAt(2 * x + (channel - 3) % 2, 2 * y + (channel - 3) / 2)->v;
    };
    ForHighlightPixels(chroma, [&](int x, int y) {
        if (y == chroma.GetRows() - 1) return;
        bool clips = false;
        // The window holds the pixel itself too, and one clipped sample keeps all seven channels
        // as they are.
        ForWindow(chroma, x, y, [&](int i, int j) {
            for (int c = 0; c < kChannels; ++c) clips |= sample(c, i, j) >= kClip;
        });
        for (int c = 0; !clips && c < kChannels; ++c) {
            float most = 0, least = 1999999.9f, level = 0;
            ForWindow(chroma, x, y, [&](int i, int j) {
                if (i == x && j == y) return;
                level = sample(c, i, j);  // of the last one in the end
                most = std::max(most, level), least = std::min(least, level);
            });
            float& value = sample(c, x, y);
            const float noise = kNoise[c].Deviation(level);
            // With a highest neighbour of 500 and noise of 20, 515 stays and 530 becomes 500.
            if (value - most > noise)
                value = most;
            else if (least - value > noise)
                value = least;
        }
    });
}

}  // namespace FPixelProc2
