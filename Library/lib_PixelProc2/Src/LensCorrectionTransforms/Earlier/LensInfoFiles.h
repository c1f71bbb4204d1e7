#pragma once

#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "interface/EngineInterface.h"

// Lens profiles in files of the file space, "<lens>.lpi" each. Nothing in the engines calls this: whoever reads raw
// files hands profiles over decoded.
namespace FPixelProc2 {

// The folder of the profiles: beside the application, unless another one was set. Not for two threads.
FUnicodeStr GetLensDataURL();
void SetLensDataURL(const FUnicodeStr& url);

// Decodes a lens's profile to "<lens>_TEMPFILE.txt" in the folder for temporary files. False, without such a file, when
// the profile is missing or damaged or the name would lead to another folder.
bool DecodeLensInfoFile(const FUnicodeStr& folderURL, const FUnicodeStr& lensName, HuffmanDecodeLensEntry& decode);
void DeleteTempLensFile(const FUnicodeStr& fileName);

}  // namespace FPixelProc2
