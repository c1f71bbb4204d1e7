/*
 * Makes kCorvelProfile the sensor profile that this library answers with.
 */
#include "Qel_Zt7_DLL/entry/LibraryProfile.h"

const SensorProfile& LibraryProfile() { return kCorvelProfile; }
