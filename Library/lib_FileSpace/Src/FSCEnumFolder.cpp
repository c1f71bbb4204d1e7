#include "Library/lib_FileSpace/Src/FSCEnumFolder.h"

#include "Library/lib_FileSpace/Src/FFileSpace.h"

FIFolder* FSCEnumFolder::CreateFolderHandle(unsigned short const* name, bool create) {
    FUnicodeStr fileName;
    return FFileSpace::CreateFolderHandle(name, fileName, create);
}

void FSCEnumFolder::FindFolders(FArray<FUnicodeStr>& names) { FFileSpace::FindSchemes(names); }

void FSCEnumFolder::Rename(unsigned short const*, unsigned short const*) {
    throw FException("Cannot rename storage classes");
}

void FSCEnumFolder::DeleteFolder(unsigned short const*, FolderDeleteMode) {
    throw FException("Cannot delete storage classes");
}

bool FSCEnumFolder::GetFolderAttribs(FolderAttribs* attribs) {
    attribs->flags |= FolderAttribs::ReadOnly;
    attribs->flags &= static_cast<unsigned char>(~FolderAttribs::Bundle);
    return true;
}
