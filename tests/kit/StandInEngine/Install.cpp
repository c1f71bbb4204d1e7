#include "tests/kit/StandInExecutor.h"

// Linked into an engine library, this makes it run over the stand-in executor from the start.
[[maybe_unused]] static const bool gInstalled = (StandInExecutor::Install(), true);
