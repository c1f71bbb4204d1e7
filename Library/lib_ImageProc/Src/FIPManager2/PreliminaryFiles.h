#pragma once

#include <cstdint>
#include <string>

#include "Library/lib_ImageProc/Src/FIPManager2/Intermediates.h"

class FIPManagerRequest;
class PictureStore;
struct ComposedCapture;

// The preprocessed picture in files of the caller's, from which a later request takes it as it was. They hold plain
// rows, and their names begin as the caller says.
class PreliminaryFiles {
public:
    PreliminaryFiles() = default;  // none are asked for
    // Throws StageFailure for a request that wants files but names none.
    PreliminaryFiles(const FIPManagerRequest& request, bool bHPByPass);

    bool AreSource() const { return m_bSource; }                       // the picture is taken from them
    bool AreTarget() const { return !m_sPath.empty() && !m_bSource; }  // it goes there once it is made
    bool HoldComposition() const;

    // The pictures lie on their surfaces. A file that cannot be written or read is thrown as StageFailure; those before
    // it are done.
    enum Way { Write, Read };
    void Move(Way way, const PictureStore& pictures) const;
    void Move(Way way, const PictureStore& pictures, ComposedCapture& capture) const;  // and the weights

private:
    std::string NameOf(const char* what) const { return std::string("_") + what + m_sEnding; }
    void MoveImage(Way way, const char* name, const PictureStore& pictures, EImage image) const;
    void MoveBytes(Way way, const char* name, void* bytes, uint64_t size) const;

    std::string m_sPath;
    std::string m_sEnding;             // of their names
    const char* m_pMapName = nullptr;  // the second map's
    bool m_bSource = false;
};
