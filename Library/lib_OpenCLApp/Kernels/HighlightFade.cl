// How much a rule for shadows still holds at a brightness, in whole numbers from 0 to 14343: all for black, almost
// nothing from a tenth of the range on.
float HighlightFade(float level) { return pown(1 - level / 14343, 64); }
