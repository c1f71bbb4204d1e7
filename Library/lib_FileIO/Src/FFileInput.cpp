/*
 * Opens a stdio stream, refuses what it cannot use, measures the rest and then hands out bytes or
 * lines. Read builds on ReadUpTo, which like ReadLine starts with CheckState: that turns the
 * stream's lasting error and end flags into exceptions.
 */
#include "Library/lib_FileIO/Src/FFileInput.h"

#include "Library/lib_Util/Src/FException.h"

FFileInput::FFileInput(const char* path, OpenMode) : m_File(fopen(path, "rbe")) {
    FILE* file = m_File.get();
    if (!file) throw FExceptionFileNotFound(FString("FFileInput: Cannot open file %s", path));

    int major = 0, minor = 0;
    // The probe consumes bytes and, in an empty file, meets the end. The rewind below undoes both,
    // so reading starts at byte 0.
    if (fscanf(file, "Qelvan Compressed File %d.%d", &major, &minor) == 2) {
        if (major == 1 && minor == 0) throw FExceptionFileOpen("FFileInput");
        throw FExceptionFileRead("FFileInput: Decompressor open failed");
    }
    bool readable = !ferror(file);  // a folder opens, but cannot be read
    if (!readable || fseeko(file, 0, SEEK_END) != 0) throw FExceptionFileOpen("FFileInput");
    m_ullSize = static_cast<unsigned long long>(ftello(file));
    rewind(file);
}

void FFileInput::CheckState() const {
    if (ferror(m_File.get())) throw FExceptionFileRead("FFileInput: failed while reading.");
    if (AtEOF()) throw FExceptionEOF("FFileInput: end of file while reading.");
}

void FFileInput::Read(volatile void* buffer, unsigned long long count) {
    unsigned long long read = ReadUpTo(buffer, count);
    // With 10 bytes left, Read of 10 succeeds without meeting the end; the next one gets 0 and
    // throws FExceptionEOF. With 4 left, those 4 are consumed before it throws.
    if (read == 0 && count > 0) CheckState();
    if (read < count) throw FExceptionFileRead("Didn't read as many bytes as requested.");
}

unsigned long long FFileInput::ReadUpTo(volatile void* buffer, unsigned long long count) {
    CheckState();
    size_t read = fread(const_cast<void*>(buffer), 1, count, m_File.get());
    if (ferror(m_File.get())) CheckState();  // a broken read is not the end of the file
    return read;
}

FString FFileInput::ReadLine() {
    CheckState();
    FILE* file = m_File.get();
    FString line;
    int byte = getc_unlocked(file);
    for (; byte != EOF && byte != '\n'; byte = getc_unlocked(file)) line += static_cast<char>(byte);
    while (byte == '\n' || byte == '\r') byte = getc_unlocked(file);
    if (ferror(file)) CheckState();
    // This byte begins the next line: "a\n\nb" gives "a", then "b".
    if (byte != EOF) ungetc(byte, file);
    return line;
}
