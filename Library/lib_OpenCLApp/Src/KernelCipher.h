#pragma once

#include <string>

// Turns the text of a GPU program into the bytes of its file. What it makes of those is the text again. The cipher
// keeps nobody out; its key is in the build settings.
std::string Encipher(std::string text);
std::string Decipher(std::string bytes);
