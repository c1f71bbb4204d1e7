#pragma once

#include "Library/lib_PixelProc2/Src/Color/FColor.h"

// Sorts short lists, or picks a value by its rank. Equal values count one by one.

// In descending order; colours channel by channel, the last form without red.
void InsertionSort(float* list, int n);
void InsertionSort(FColorFloat32* list, int n);
void InsertionSort3(FColorFloat32* list, int n);

float heapMedian3(const float* nine);
float FindThirdMin(const float* list, short n);  // the first value when there are fewer than four

// The k-th largest and smallest. Only values within +-16383 count; where they are too few, that is the answer.
void RankFloat(const float* list, float& top, float& bottom, unsigned int n, unsigned int k);
// One of them, for k up to 24 and values within +-65536.
float BubbleSelectNthTop(const float* list, int n, int k);
float BubbleSelectNthBtm(const float* list, int n, int k);

// Work on list[lo] to list[hi], in ascending order. Indices, if given, move with their values.
void quickSort(float* list, int lo, int hi);
float quickSelect(float* list, int lo, int hi, int k);  // the value that belongs at k; leaves them in another order
float quickSelect(float* list, int* indices, int lo, int hi, int k);
int partition(float* list, int lo, int hi);  // around the last one; answers where it went
int partition(float* list, int* indices, int lo, int hi);
