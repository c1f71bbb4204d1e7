/*
 * Follows the file's last word to the section list and copies its entries, of which there may be
 * 255 at most.
 */
#include "VRF_ReadLib/cross/FileIODirectorySection.h"

EmReturn readDirectorySection(FileIORead& file, DirectorySection& directory) {
    directory.entries.clear();
    uint32_t offset = 0, version, count = 0;
    std::string identifier;
    file.seek(file.size() - sizeof offset);
    file.readValue(offset);
    file.seek(offset);
    file.readText(4, identifier);
    file.readValue(version, count);
    // A file whose identifier could not be read ends here too; fail then keeps the earlier status.
    if (identifier != "SECd" || count > 255) return file.fail(EmNotOpened);

    directory.entries.resize(count);
    for (DirectorySectionEntry& entry : directory.entries) {
        file.readValue(entry.offset, entry.length);
        file.readText(4, entry.kind);
    }
    return file.status();
}
