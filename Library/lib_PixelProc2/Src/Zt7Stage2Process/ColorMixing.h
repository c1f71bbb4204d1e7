#pragma once

// Band function for monochrome pictures: every pixel of the first map, a 48RGB picture, becomes one weighted sum of its
// channels. The parameter is an FColorFloat of weights, which count in proportion to their sum; a sum of 0 gives equal
// parts.
void XDoColorMixing(void* record);
