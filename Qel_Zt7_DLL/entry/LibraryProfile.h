#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"

// The profile of the library that is being linked; each brings its own definition.
const SensorProfile& LibraryProfile();
