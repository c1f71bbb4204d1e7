#pragma once

// Band functions that convert the rows of their second map, a float RGB picture, in place: to luma Y and the colour
// differences U and V of standard television, and back. A round trip is exact to about five digits.
void XDoRGB2YUV(void* record);
void XDoYUV2RGB(void* record);
