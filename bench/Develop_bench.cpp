#include "bench/Develops.h"

// The whole engine at work.
const bool kStagesRest = false;
