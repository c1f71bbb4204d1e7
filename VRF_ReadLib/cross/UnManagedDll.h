#pragma once

#include <string>
#include <utility>

// A library loaded at run time by its path; unloaded with the object. Its names stay invisible to other libraries.
class UnManagedDll {
public:
    UnManagedDll() = default;  // no library
    explicit UnManagedDll(const std::string& path);
    UnManagedDll(UnManagedDll&& other) noexcept : m_handle(std::exchange(other.m_handle, nullptr)) {}
    UnManagedDll& operator=(UnManagedDll&& other) noexcept {
        std::swap(m_handle, other.m_handle);
        return *this;
    }
    ~UnManagedDll();

    bool IsLoaded() const { return m_handle != nullptr; }
    void* Find(const char* name) const;  // null when not loaded or without that name

private:
    void* m_handle = nullptr;
};

// An entry of such a library, called by name: `Finalize(engine)`. Answers the entry's own result, or 4 when the library
// is not loaded or has no such entry.
template <class Signature>
struct DynamicProgramLoad {
    const char* name;

    template <class... Arguments>
    int operator()(const UnManagedDll& library, Arguments&&... arguments) const {
        auto* entry = reinterpret_cast<Signature*>(library.Find(name));
        return entry ? entry(std::forward<Arguments>(arguments)...) : 4;
    }
};
