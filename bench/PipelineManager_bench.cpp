#include "bench/Develops.h"

// What the pipeline manager itself costs.
const bool kStagesRest = true;
