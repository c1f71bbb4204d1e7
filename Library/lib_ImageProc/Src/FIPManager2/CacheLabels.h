#pragma once

class FIPManagerRequest;
class Intermediates;
struct RequestSettings;
struct StageValues;
struct WorkGeometry;

// Gives every intermediate the label of this request: two requests with the same settings so far have the same label.
// `composed`: the window's picture is composed of several frames.
void MakeCacheLabels(const FIPManagerRequest& request, const RequestSettings& settings, const StageValues& values,
                     const WorkGeometry& geometry, bool composed, Intermediates& images);
