#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

class FCamdata;

// How bright the scene was, in EV at ISO 100, as aperture, exposure time in seconds and ISO gain tell. 0 when they make
// no sense.
double ExposureValue(double fNumber, double seconds, double isoGain);

// The exposure meter's readings around the picture, 7 rows of 11; in eighths of a stop, 48 being 5 EV.

// The meter's own map has 16 rows of 16 readings.
std::array<uint8_t, 77> ResizeImage_Map(std::span<const uint8_t, 256> map);

// Empty when the calibration data has none. How cameras store them changed with version 1.0.0 of their data; those with
// `oldForm` kept to the first way.
std::vector<int> GetAmbientReadingsFromCamfile(const FCamdata& data, bool oldForm);

// The mean of the readings; that of an ordinary scene when there are none.
double MeanAmbient(std::span<const int> readings);
