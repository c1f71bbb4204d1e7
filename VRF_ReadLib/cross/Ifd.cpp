#include "VRF_ReadLib/cross/Ifd.h"

const IfdEntry* Ifd::findIfdEntry(uint32_t tagId) const {
    auto found = m_entries.find(tagId);
    return found == m_entries.end() ? nullptr : &found->second;
}

EmReturn Ifd::getTagValue(uint32_t tagId, std::string& text) const {
    const IfdEntry* entry = findIfdEntry(tagId);
    if (!entry) return EmNotFound;
    if (entry->size() == 0) return EmWrongType;
    text = entry->str();
    // Cameras write colour modes with and without blanks; their names have none.
    if (tagId == EmTagID::ColorModeLabel || tagId == EmTagID::Property + Tag::ColorMode) std::erase(text, ' ');
    return EmOk;
}
