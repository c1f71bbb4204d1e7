#pragma once

#include <string>
#include <vector>

#include "Library/lib_OpenCLApp/Src/OpenCLLibrary.h"

// The program of a GPU stage as it lies on disk: its source, enciphered, or what a device made of it before.
struct KernelFile {
    enum { NOT_NAMED = -1, NOT_READABLE = -100, NOT_WRITABLE = -101 };

    struct Binary {
        cl_device_id device;
        std::vector<unsigned char> code;
    };

    std::string m_sourceFileName;
    std::string m_binaryFileName;
    std::string m_source;
    std::vector<Binary> m_Binaries;

    // They return 0, or one of the above with nothing changed.
    int LoadSourceFile();
    int LoadSourceFile_NoDecode();  // of a text that is not enciphered
    // A file that is shorter than its own table says is not readable.
    int LoadBinaryFile();
    // Puts bytes behind those that the file has, so that the table and the binaries can be written one after the other.
    static int WriteBinaryFile(const std::string& path, const void* data, size_t size);
};
