#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColor.h"

// Sorts short lists, or picks a value by its rank. Equal values count one by one.

// In descending order; equal values keep theirs.
void InsertionSort(float* list, int n);
