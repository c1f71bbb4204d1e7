// What all programs share. Pictures lie in rows without padding; their channels side by side.
#pragma OPENCL FP_CONTRACT OFF

// Of the pixel that this work item makes.
size_t PixelIndex(void) { return get_global_id(1) * get_global_size(0) + get_global_id(0); }
