// An object that one of our shared libraries makes, once in a process. The library is loaded by the first
// get(), and stays.
//
//     constinit win::late_part<transport> part(u"combus.dll", "ov_open_transport");
#pragma once

#include <atomic>
#include <mutex>

#include "win/module.h"

namespace win {

template <typename Part>
class late_part {
  public:
    // `opener` is an exported function without arguments that returns the object.
    constexpr late_part(const char16_t* library, const char* opener) : library_(library), opener_(opener) {}

    // Returns null when the library or its function is missing.
    Part* get() {
        if (Part* const other = used_instead_.load(std::memory_order_acquire)) return other;
        std::call_once(opened_, [this] {
            const HMODULE library = LoadLibraryW(library_);
            const auto open =
                library ? reinterpret_cast<Part* (*)()>(GetProcAddress(library, opener_)) : nullptr;
            if (open) own_ = open();
        });
        return own_;
    }
    // For tests: get() returns this object from now on. Null brings back the library's own.
    void use(Part* other) { used_instead_.store(other, std::memory_order_release); }

  private:
    const char16_t* library_;
    const char* opener_;
    std::once_flag opened_;
    Part* own_ = nullptr;
    std::atomic<Part*> used_instead_{nullptr};
};

}  // namespace win
