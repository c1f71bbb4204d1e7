#pragma once

// The k-th smallest of arr[1] to arr[n], for k from 1 to n. Leaves them in another order.
float Select(unsigned int k, unsigned int n, float* arr);
