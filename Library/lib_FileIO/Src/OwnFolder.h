#pragma once

#include <string>

// The folder of the library that this code is part of, with a "/" at its end. Empty when nobody can tell.
std::string OwnFolder();
