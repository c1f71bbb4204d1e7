#pragma once

#include <optional>

// A step of a stage that the device did not do.
struct GPUStep {
    enum Call { CreateBuffer = 1, CreateKernel = 2, SetArguments = 4, Enqueue = 8, Finish = 16 };

    const char* program;
    const char* kernel;
    Call call;
    const char* buffer = "";   // its name, when it could not be made
    std::optional<int> level;  // of the passes over one picture
};

// Tells the GPU log of it, in two lines or one. The lines are not alike, but those who read the log know them.
void LogFailure(const GPUStep& step, int status);
