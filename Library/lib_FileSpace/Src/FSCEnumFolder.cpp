#include "Library/lib_FileSpace/Src/FSCEnumFolder.h"

#include "Library/lib_FileSpace/Src/FFileSpace.h"

FIFolder* FSCEnumFolder::CreateFolderHandle(const unsigned short* name, bool create) {
    FUnicodeStr fileName;
    return FFileSpace::CreateFolderHandle(name, fileName, create);
}

void FSCEnumFolder::FindFolders(FArray<FUnicodeStr>& names) { FFileSpace::FindSchemes(names); }

void FSCEnumFolder::Rename(const unsigned short*, const unsigned short*) {
    throw FException("Cannot rename storage classes");
}

void FSCEnumFolder::DeleteFolder(const unsigned short*, FolderDeleteMode) {
    throw FException("Cannot delete storage classes");
}

bool FSCEnumFolder::GetFolderAttribs(FolderAttribs* attribs) {
    attribs->flags |= FolderAttribs::ReadOnly;
    attribs->flags &= static_cast<unsigned char>(~FolderAttribs::Bundle);
    return true;
}
