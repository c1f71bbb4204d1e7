#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/RequestSettings.h"

class FIPManagerRequest;

// What the request asks for. Whether its picture is composed is for the caller to say.
RequestSettings SettingsOf(const FIPManagerRequest& request);
