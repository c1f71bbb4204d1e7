#pragma once

class Intermediates;
struct RequestSettings;
struct SensorProfile;
struct WorkGeometry;

// Says of every picture on which work surface it lies, of which type and how large it is in this request.
void SetImagePlaces(const RequestSettings& settings, const WorkGeometry& geometry, const SensorProfile& profile,
                    Intermediates& images);
