/*
 * Keeps a descriptor as a flat run of records in one handle. A writer appends records until
 * closeWriter turns its bytes into a handle; a reader steps through a copy of such a handle with
 * nextKey, and the getters answer from the record it has reached. Readers and writers live on the
 * heap from their open call to the matching close, which deletes them and must therefore be the
 * last call. An object inside a descriptor is its class followed by the bytes of its own
 * descriptor.
 */
#include "platform/host/HostDescriptors.h"

#include <algorithm>
#include <cstring>

#include "platform/host/HostMemory.h"

namespace {

// These numbers are stored in the descriptors, so changing their order changes the meaning of
// bytes already written.
enum class Kind : uint32_t { Count, UnitFloat, Enumerated, Boolean, Object };

struct ValueHead {
    uint32_t key;
    Kind kind;
    uint32_t size;
};

struct UnitFloat {
    double value;
    uint64_t unit;  // as long as the value: equal descriptors have equal bytes, without holes between them
};

}  // namespace

struct HostWriter {
    std::vector<uint8_t> bytes;

    void Append(const void* data, size_t size) {
        const auto* first = static_cast<const uint8_t*>(data);
        bytes.insert(bytes.end(), first, first + size);
    }
    template <class Value>
    int16_t Put(uint32_t key, Kind kind, const Value& value) {
        // Stores the value's bytes as they lie in memory, so Value must be trivially copyable and
        // free of pointers. A count makes 16 bytes: 12 of head and 4 of value.
        const ValueHead head{key, kind, sizeof value};
        Append(&head, sizeof head);
        Append(&value, sizeof value);
        return 0;
    }
};

struct HostReader {
    // A copy, so the handle may be replaced or disposed of while the reader is open. Being const,
    // it also keeps `value` pointing to valid bytes.
    const std::vector<uint8_t> bytes;
    std::vector<uint32_t> missing;  // required keys that have not come yet
    size_t next = 0;
    ValueHead head = {};
    const uint8_t* value = nullptr;

    bool Next() {
        // Reset first, so that after the end or a record cut short the getters fail instead of
        // answering from the record before.
        value = nullptr;
        if (bytes.size() - next < sizeof head) return false;
        std::memcpy(&head, &bytes[next], sizeof head);
        next += sizeof head;
        // `next` never passes the end, which keeps this subtraction from wrapping around.
        if (head.size > bytes.size() - next) return false;
        value = bytes.data() + next;
        next += head.size;
        // Reaching the key is enough; whether its value is then fetched, or has the expected kind,
        // makes no difference here.
        std::erase(missing, head.key);
        return true;
    }
    template <class Value>
    int16_t Get(Kind kind, Value& result) const {
        if (!value || head.kind != kind || head.size != sizeof result) return HostFailure;
        std::memcpy(&result, value, sizeof result);
        return 0;
    }
};

const DescriptorSuite HostDescriptors = {
    .openReader = [](HostHandle descriptor, const uint32_t* requiredKeys) -> DescriptorReader {
        if (!descriptor) return nullptr;
        auto* reader = new HostReader{descriptor->bytes, {}};
        for (; requiredKeys && *requiredKeys; ++requiredKeys) reader->missing.push_back(*requiredKeys);
        return reader;
    },
    .nextKey =
        [](DescriptorReader reader, uint32_t* key) {
            if (!reader->Next()) return false;
            *key = reader->head.key;
            return true;
        },
    .getCount = [](DescriptorReader reader, uint32_t* count) { return reader->Get(Kind::Count, *count); },
    .getUnitFloat = [](DescriptorReader reader, uint32_t unit, double* value) -> int16_t {
        UnitFloat stored{};
        // A value in another unit is refused, not converted, and the caller's variable stays as it
        // was.
        if (reader->Get(Kind::UnitFloat, stored) != 0 || stored.unit != unit) return HostFailure;
        *value = stored.value;
        return 0;
    },
    .getEnumerated = [](DescriptorReader reader, uint32_t* value) { return reader->Get(Kind::Enumerated, *value); },
    .getBoolean = [](DescriptorReader reader, bool* value) { return reader->Get(Kind::Boolean, *value); },
    .getObject = [](DescriptorReader reader, uint32_t objectClass, HostHandle* value) -> int16_t {
        uint32_t stored = 0;
        // Get cannot serve here, since an object's size varies. It needs at least the class;
        // nothing after that gives an empty descriptor.
        if (!reader->value || reader->head.kind != Kind::Object || reader->head.size < sizeof stored)
            return HostFailure;
        std::memcpy(&stored, reader->value, sizeof stored);
        if (stored != objectClass) return HostFailure;
        *value = MakeHandle({reader->value + sizeof stored, reader->value + reader->head.size});
        return 0;
    },
    .closeReader = [](DescriptorReader reader) -> int16_t {
        // Taken before the reader is deleted. Keys that nextKey has not reached count as missing,
        // so a caller must read to the end for a true answer.
        const bool complete = reader->missing.empty();
        delete reader;
        return complete ? 0 : HostMissingValue;
    },

    .openWriter = []() -> DescriptorWriter { return new HostWriter; },
    .putCount = [](DescriptorWriter writer, uint32_t key,
                   uint32_t count) { return writer->Put(key, Kind::Count, count); },
    .putUnitFloat =
        [](DescriptorWriter writer, uint32_t key, uint32_t unit, double value) {
            return writer->Put(key, Kind::UnitFloat, UnitFloat{value, unit});
        },
    .putEnumerated = [](DescriptorWriter writer, uint32_t key, uint32_t /*type*/,
                        uint32_t value) { return writer->Put(key, Kind::Enumerated, value); },
    .putBoolean = [](DescriptorWriter writer, uint32_t key,
                     bool value) { return writer->Put(key, Kind::Boolean, value); },
    .putObject = [](DescriptorWriter writer, uint32_t key, uint32_t objectClass, HostHandle value) -> int16_t {
        // The size covers the class as well: an inner descriptor of 16 bytes is stored with size
        // 20.
        const ValueHead head{key, Kind::Object, static_cast<uint32_t>(sizeof objectClass + value->bytes.size())};
        writer->Append(&head, sizeof head);
        writer->Append(&objectClass, sizeof objectClass);
        writer->Append(value->bytes.data(), value->bytes.size());
        return 0;
    },
    .closeWriter = [](DescriptorWriter writer, HostHandle* descriptor) -> int16_t {
        *descriptor = MakeHandle(std::move(writer->bytes));
        delete writer;
        return 0;
    },
};
