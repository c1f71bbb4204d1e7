#pragma once

#include <string>
#include <system_error>

// Systems take into memory what is written, and write it later. Only then do some network shares tell that they are
// full, and a memory card may have been pulled out by then. So whoever saves a file waits twice.

// Until an open file is on its disk: with the descriptor that wrote it, before it replaces an older one. What has no
// disk, such as a pipe, is not waited for.
std::error_code WaitForDisk(int file);
// Until a new name is there, too.
std::error_code WaitForName(const std::string& path);
