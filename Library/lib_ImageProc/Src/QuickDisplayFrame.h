#pragma once

class FIPManagerRequest;
struct RequestSettings;
struct WorkGeometry;

// Turns the geometry of a request for a quick display, which tells where the picture lies on the sensor, into that of
// the small frame that is displayed. Throws StageFailure for crops of other proportions than the cameras offer.
void SetQuickDisplayFrame(const FIPManagerRequest& request, const RequestSettings& settings, WorkGeometry& geometry);
