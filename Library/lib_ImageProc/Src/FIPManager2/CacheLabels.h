#pragma once

class FIPManagerRequest;
class Intermediates;
struct DevelopJob;

// Gives every intermediate the label of this request: two requests with the same settings so far have the same label.
void MakeCacheLabels(const FIPManagerRequest& request, const DevelopJob& job, Intermediates& images);
