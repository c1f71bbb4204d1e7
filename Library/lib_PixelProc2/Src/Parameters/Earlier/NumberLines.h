#pragma once

class FFileInput;

// Text files of settings: a number a line, comments after a '%'. They read one line and answer whether it may hold a
// number; the value changes only when it does. Nothing in the engines has such a file.
bool GetLineFloat(FFileInput* file, double& value);
bool GetLineInt(FFileInput* file, unsigned int& value);
