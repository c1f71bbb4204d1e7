#pragma once

#include <cstdio>
#include <memory>

struct CloseFile {
    void operator()(FILE* file) const { fclose(file); }
};

// An open file of the standard library, closed at the end of its scope.
using FileHandle = std::unique_ptr<FILE, CloseFile>;
