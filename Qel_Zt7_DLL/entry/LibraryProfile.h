#pragma once

#include "Qel_Zt7_DLL/SensorProfile.h"

// The profile of the library that is being linked; each brings its own definition.
const SensorProfile& LibraryProfile();
