#pragma once

#include "Library/lib_OpenCLApp/Src/OpenCLApp.h"
#include "tests/kit/OpenCLLayer/OpenCLLayer.h"

// Lets the processor pass for a GPU, for this program and every engine that it loads.
OpenCLLayer& PretendGPU();

// That GPU, ready to run the programs of the product.
OpenCLApp& TestGPU();
