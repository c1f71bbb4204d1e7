#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/MXDCMPData.h"

// Several exposures of one scene become one picture with the light of all. Called for one frame after the other, the
// longest exposure first. A frame whose number or exposure time cannot be is refused with FExceptionPixelProc2, and
// nothing has changed.

// Every pixel becomes the mean of all frames, each weighted by how little noise it has there and how well it was
// exposed.
void MXDComposeWFA(const MXDCMPData& data);

// Every pixel is taken from the first frame in which nothing around it is clipped. No stage needs it.
void MXDComposeMaxSelector(const MXDCMPData& data);
