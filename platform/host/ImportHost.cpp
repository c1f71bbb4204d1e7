/*
 * Plays the editor's part for an import plug-in: loads it, fills the record with callbacks and
 * collects one document for each picture. Import calls prepare, then start, continue and finish as
 * long as another picture is announced, and at the end finalize if wanted. Meanwhile the plug-in
 * hands over pixels through AdvanceState and facts through the property suite. These callbacks get
 * no context and find their data through globals, so only one ImportHost may exist at a time.
 */
#include "platform/host/ImportHost.h"

#include <dlfcn.h>

#include <cstring>
#include <map>
#include <stdexcept>
#include <utility>

#include "platform/host/HostDescriptors.h"
#include "platform/host/HostMemory.h"

namespace {

ImportHost* gHost = nullptr;
std::map<std::pair<uint32_t, uint32_t>, std::vector<uint8_t>> gProperties;

constexpr auto Exif = std::pair(FourCharacters("8BIM"), FourCharacters("EXIF"));

const PropertySuite Properties = {
    .get = [](uint32_t suite, uint32_t key, HostHandle* value) -> int16_t {
        const auto property = gProperties.find({suite, key});
        if (property == gProperties.end()) return HostFailure;
        *value = MakeHandle(property->second);
        return 0;
    },
    .set = [](uint32_t suite, uint32_t key, HostHandle value) -> int16_t {
        gProperties[{suite, key}] = value->bytes;
        return 0;
    },
};

// Moves the strip of the record into the document, or out of it.
int16_t AdvanceState() {
    const AcquireRecord& record = gHost->record;
    ImportedDocument& document = gHost->document;
    // Rounded up to whole bytes: 10 columns of 1 bit take (10 + 7) / 8 = 2 bytes, 10 columns of 16
    // bits take 20.
    const size_t rowBytes = (static_cast<size_t>(record.columns) * static_cast<size_t>(record.depth) + 7) / 8;
    const size_t planeBytes = rowBytes * static_cast<size_t>(record.rows);
    // `left`, `right` and `columnBytes` play no part here: a strip has to span whole rows, with
    // the samples of a plane side by side.
    if (!record.data || record.top < 0 || record.bottom > record.rows || record.firstPlane < 0 ||
        record.lastPlane >= record.planes || static_cast<size_t>(record.rowBytes) < rowBytes) {
        return HostFailure;
    }
    // Resizing to the same size keeps what earlier strips have brought.
    document.planes.resize(static_cast<size_t>(record.planes));
    const uint8_t* strip = record.data;
    for (int16_t plane = record.firstPlane; plane <= record.lastPlane; ++plane, strip += record.planeBytes) {
        std::vector<uint8_t>& bytes = document.planes[static_cast<size_t>(plane)];
        bytes.resize(planeBytes);
        for (int32_t y = record.top; y < record.bottom; ++y) {
            uint8_t* kept = &bytes[static_cast<size_t>(y) * rowBytes];
            // Rows count from `top` in the strip but from 0 in the document: with `top` at 100,
            // row 103 is the strip's row 3.
            uint8_t* handed = const_cast<uint8_t*>(strip) + int64_t{y - record.top} * record.rowBytes;
            record.wantReadBack ? std::memcpy(handed, kept, rowBytes) : std::memcpy(kept, handed, rowBytes);
        }
    }
    return 0;
}

}  // namespace

// Once the other constructor has finished, the destructor runs even if this body throws, and so
// closes the library and clears gHost.
ImportHost::ImportHost(const std::string& plugin) : ImportHost(static_cast<PluginMainEntry*>(nullptr)) {
    m_library = dlopen(plugin.c_str(), RTLD_NOW | RTLD_LOCAL);
    m_entry = m_library ? reinterpret_cast<PluginMainEntry*>(dlsym(m_library, "PluginMain")) : nullptr;
    if (!m_entry) throw std::runtime_error(dlerror());
}

ImportHost::ImportHost(PluginMainEntry* plugin)
    : record{}, descriptors{&HostDescriptors, nullptr, DescriptorParameters::Display}, m_entry(plugin) {
    gHost = this;
    record.abort = [] { return false; };
    record.progress = [](int32_t, int32_t) {};
    record.advanceState = AdvanceState;
    record.buffers = &HostBuffers;
    record.handles = &HostHandles;
    record.properties = &Properties;
    record.descriptors = &descriptors;
    record.canReadBack = record.canFinalize = true;
}

ImportHost::~ImportHost() {
    EndOfImport();
    // Kept by EndOfImport, because the descriptor outlasts a single import.
    HostHandles.dispose(descriptors.descriptor);
    if (m_library) dlclose(m_library);
    gHost = nullptr;
}

int16_t ImportHost::Call(ImportStep step) {
    // A plug-in that leaves the result untouched has succeeded.
    int16_t result = 0;
    m_entry(step, &record, &m_data, &result);
    return result;
}

void ImportHost::EndOfImport() {
    // Exchanged for null, so that a second run, as in the destructor after Import, disposes of
    // nothing twice.
    HostHandles.dispose(std::exchange(m_data, nullptr));
    HostHandles.dispose(std::exchange(record.profile, nullptr));
    gProperties.clear();
}

int16_t ImportHost::Import(std::vector<ImportedDocument>& documents) {
    int16_t result = Call(ImportPrepare);
    bool more = result == 0;
    while (more) {
        // Starts empty for each picture, or planes of the previous one would remain.
        document = {};
        result = Call(ImportStart);
        if (result == 0) {
            document.width = record.columns;
            document.height = record.rows;
            document.name = record.documentName ? record.documentName : u"";
            if (record.profile) document.profile = record.profile->bytes;
            // Released as soon as it is copied, so that the start of the next picture finds the
            // place empty.
            HostHandles.dispose(std::exchange(record.profile, nullptr));
            // Has to be set by the end of the start step; if it never was, this gives an empty
            // block.
            document.exif = gProperties[Exif];
            result = Call(ImportContinue);
        }
        if (result == 0) result = Call(ImportFinish);
        more = result == 0 && record.acquireAgain;
        // Kept only when all three steps have worked. Pictures finished before a failure stay in
        // `documents`.
        if (result == 0) documents.push_back(std::move(document));
    }
    // Also runs after a failure, and its own answer does not replace `result`.
    if (record.canFinalize && record.wantFinalize) Call(ImportFinalize);
    EndOfImport();
    return result;
}
