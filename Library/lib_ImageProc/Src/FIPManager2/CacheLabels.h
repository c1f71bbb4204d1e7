#pragma once

#include "Library/lib_Strings/Src/FUnicodeStr.h"

class FIPManagerRequest;
class Intermediates;
struct RequestSettings;
struct StageValues;
struct WorkGeometry;

// Whether a composition lies there says more about the labels of its window than its settings do.
FUnicodeStr ScaleMapLabel(uint16_t windowId);

// Gives every intermediate the label of this request: two requests with the same settings so far have the same label.
void MakeCacheLabels(const FIPManagerRequest& request, const RequestSettings& settings, const StageValues& values,
                     const WorkGeometry& geometry, bool composed, Intermediates& images);
