// Writes a program for the GPU as the engine reads it: encipher program.cl result. A line `#include "file"` takes in
// another file of the same folder.
#include <filesystem>
#include <fstream>
#include <iostream>
#include <string>

#include "Library/lib_OpenCLApp/Src/KernelCipher.h"

static std::string TextOf(const std::filesystem::path& path) {
    std::ifstream file(path);
    if (!file) throw std::runtime_error("cannot read " + path.string());
    const std::string start = "#include \"";
    std::string text, line;
    while (std::getline(file, line)) {
        if (line.starts_with(start)) {
            text += TextOf(path.parent_path() / line.substr(start.size(), line.rfind('"') - start.size()));
        } else {
            text += line + '\n';
        }
    }
    return text;
}

int main(int argc, char** argv) {
    try {
        if (argc != 3) throw std::runtime_error("usage: encipher program.cl result");
        std::ofstream result(argv[2], std::ios::binary);
        result << Encipher(TextOf(argv[1])) << std::flush;
        if (!result) throw std::runtime_error(std::string("cannot write ") + argv[2]);
        return 0;
    } catch (const std::exception& problem) {
        std::cerr << problem.what() << '\n';
        return 1;
    }
}
