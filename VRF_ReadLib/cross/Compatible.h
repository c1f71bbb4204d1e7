#pragma once

#include <string>

// The folder of the plug-in's own file, ending in "/".
std::string getCurrentDirA();

// Reads a decimal number with "." or ",", whatever the conventions of the process are. False, and a `value` of 0, when
// the text does not begin with a number that a float can hold.
bool floatParse(std::string text, float& value);
