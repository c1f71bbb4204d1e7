/*
 * Turns an encoded lens profile into a text file in the temporary folder, with a decoder that the
 * caller supplies. The profile is read whole, the length of its text is taken from its last bytes,
 * and a file is written only after decoding succeeded. That file stays until DeleteTempLensFile
 * gets its full name, ending included. The profile folder's URL is one variable for the whole
 * process, without a lock.
 */
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/Earlier/LensInfoFiles.h"

#include <cstring>
#include <string>
#include <vector>

#include "BuildSettings.h"
#include "Library/lib_FileSpace/Src/FFileSpace.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

namespace {

FUnicodeStr m_strLensDataURL;

constexpr size_t kLargest = 30000;  // of a file and of the text in it

FIFolderPtr OpenFolder(const FUnicodeStr& url) {
    FUnicodeStr unused;
    return FIFolderPtr(FFileSpace::CreateFolderHandle(url, unused, false));
}
FIFolderPtr OpenTemporaryFolder() { return OpenFolder(FFileSpace::GetStandardFolderURL(FFileSpace::TemporaryFolder)); }

// Names come from pictures.
bool StaysInFolder(const FUnicodeStr& name) {
    // A separator would lead to another folder, and a zero could end the name early. Two dots in a
    // row are refused anywhere, even within a longer name.
    for (unsigned int i = 0; i < name.StrLen(); ++i)
        if (name[i] == '/' || name[i] == '\\' || name[i] == 0) return false;
    return !name.IsEmpty() && !name.Contains("..");
}

// Empty when there is no such file or it cannot be a profile.
std::vector<uint8_t> ReadFile(const FUnicodeStr& folderURL, const FUnicodeStr& name) {
    const FIFolderPtr folder = OpenFolder(folderURL);
    const FIFilePtr file(folder ? folder->CreateFileHandle(name, FIFile::ForReading) : nullptr);
    // The size is checked before memory is taken for it. An empty file gives the same result as a
    // missing one.
    if (!file || file->GetFileSize() > kLargest) return {};
    std::vector<uint8_t> bytes(file->GetFileSize());
    file->Read(bytes.data(), bytes.size());
    return bytes;
}

bool WriteTemporaryFile(const FUnicodeStr& name, const std::vector<char>& text) {
    const FIFolderPtr folder = OpenTemporaryFolder();
    if (!folder) return false;
    // The file is opened as a new one, so one left over from an earlier run has to go first.
    folder->DeleteFile(name);
    constexpr auto kNewFile = static_cast<FIFile::OpenMode>(FIFile::ForWriting | FIFile::OnlyNew);
    FIFilePtr file(folder->CreateFileHandle(name, kNewFile));
    if (!file) return false;
    const bool isWritten = file->Write(text.data(), text.size()) == 0;
    // Closes the file before it may be deleted, as some systems refuse to delete an open one.
    file.reset();
    if (!isWritten) folder->DeleteFile(name);
    return isWritten;
}

}  // namespace

FUnicodeStr GetLensDataURL() {
    FUnicodeStr path;
    // Worked out once and then kept. If the conversion fails, the result stays empty and the next
    // call tries again; setting an empty URL brings the default back in the same way.
    if (m_strLensDataURL.IsEmpty() &&
        FFileSpace::ConvertURLToNative(FFileSpace::GetStandardFolderURL(FFileSpace::ApplicationFolder), path)) {
        path += (std::string("/") + LENS_FOLDER + "/").c_str();
        FFileSpace::ConvertNativeToURL(path, m_strLensDataURL);
    }
    return m_strLensDataURL;
}

void SetLensDataURL(const FUnicodeStr& url) { m_strLensDataURL = url; }

bool DecodeLensInfoFile(const FUnicodeStr& folderURL, const FUnicodeStr& lensName, HuffmanDecodeLensEntry& decode) {
    if (!StaysInFolder(lensName)) return false;
    FUnicodeStr source = lensName, target = lensName;
    source += ".lpi";
    target += "_TEMPFILE.txt";
    const std::vector<uint8_t> block = ReadFile(folderURL, source);
    constexpr size_t kTrailer = 32;  // begins with the length of the text
    // Keeps the subtraction below from wrapping round. In a block of 1000 bytes the length is read
    // from byte 968 on.
    if (block.size() < kTrailer) return false;
    uint32_t length;
    std::memcpy(&length, &block[block.size() - kTrailer], sizeof length);
    if (length > kLargest) return false;
    std::vector<char> text(length);
    // A result of 0 from the decoder means success; after any other nothing is written.
    return decode(block.data(), static_cast<uint32_t>(block.size()), text.data()) == 0 &&
           WriteTemporaryFile(target, text);
}

void DeleteTempLensFile(const FUnicodeStr& fileName) {
    if (!StaysInFolder(fileName)) return;
    const FIFolderPtr folder = OpenTemporaryFolder();
    if (folder && folder->DeleteFile(fileName)) FDebugPrintf("Temporary Lens file deleted\n");
}

}  // namespace FPixelProc2
