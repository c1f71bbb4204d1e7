/*
 * Adds a repeating key to each byte, then applies an XOR; Decipher undoes both.
 */
#include "Library/lib_OpenCLApp/Src/KernelCipher.h"

#include "BuildSettings.h"

static constexpr size_t kKeyLength = sizeof GPU_KERNEL_KEY - 1;

std::string Encipher(std::string text) {
    for (size_t i = 0; i < text.size(); ++i) {
        text[i] = static_cast<char>((text[i] + GPU_KERNEL_KEY[i % kKeyLength]) ^ GPU_KERNEL_XOR);
    }
    return text;
}

std::string Decipher(std::string bytes) {
    for (size_t i = 0; i < bytes.size(); ++i) {
        // The XOR came last, so it is undone first; the cast wraps to a byte.
        bytes[i] = static_cast<char>((bytes[i] ^ GPU_KERNEL_XOR) - GPU_KERNEL_KEY[i % kKeyLength]);
    }
    return bytes;
}
