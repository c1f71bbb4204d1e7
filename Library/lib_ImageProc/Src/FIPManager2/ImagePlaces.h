#pragma once

class Intermediates;
struct DevelopJob;

// Says of every picture on which work surface it lies, of which type and how large it is in this request.
void SetImagePlaces(const DevelopJob& job, Intermediates& images);
