#pragma once

class FIPManagerRequest;
class Intermediates;
struct RequestSettings;
struct StageValues;
struct WorkGeometry;

// Gives every intermediate the label of this request: two requests with the same settings so far have the same label.
void MakeCacheLabels(FIPManagerRequest const& request, RequestSettings const& settings, StageValues const& values,
                     WorkGeometry const& geometry, bool composed, Intermediates& images);
