#include "Library/lib_PixelProc2/Src/Filters/Earlier/Select.h"

#include <utility>

float Select(unsigned int k, unsigned int n, float* arr) {
    auto order = [arr](unsigned int i, unsigned int j) {
        if (arr[i] > arr[j]) std::swap(arr[i], arr[j]);
    };
    unsigned int left = 1, right = n;
    while (right > left + 1) {
        // The middle one of three becomes the pivot; the others end the walks below, even among values that are not
        // numbers.
        std::swap(arr[(left + right) / 2], arr[left + 1]);
        order(left, right);
        order(left + 1, right);
        order(left, left + 1);
        float pivot = arr[left + 1];
        unsigned int i = left + 1, j = right;
        while (true) {
            do ++i;
            while (arr[i] < pivot);
            do --j;
            while (arr[j] > pivot);
            if (j < i) break;
            std::swap(arr[i], arr[j]);
        }
        arr[left + 1] = arr[j];
        arr[j] = pivot;
        if (j >= k) right = j - 1;
        if (j <= k) left = i;
    }
    if (right == left + 1) order(left, right);
    return arr[k];
}
