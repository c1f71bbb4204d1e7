#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/LensDetails.h"

namespace FPixelProc2 {

// Finds in the lens's profile how its chromatic aberration scales red and blue at the capture's focal length, f-number
// and focus distance, between two focal lengths of the table if need be, and writes it to the record's coefficients.
// All are 0 when no row of the table serves. Without a profile, or when the correction isn't automatic, red and blue
// grow or shrink a little, as the signs of the two scales say.
void SelectLens(const LensDetails& lens, float redScale, float blueScale, CACorrectionData& ca);

}  // namespace FPixelProc2
