#pragma once

// Band functions that convert the rows of their second map, a float RGB picture, in place.
void XDoRGB2YUV(void* record);
void XDoYUV2RGB(void* record);
