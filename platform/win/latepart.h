// What a shared object of ours makes and a process has once. It is loaded by the first who asks, and stays.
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
    // The exported function takes no arguments and gives the part.
    constexpr late_part(const char16_t* library, const char* opener) : library_(library), opener_(opener) {}

    // Null when it can't be had.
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
    // For tests: this one counts from now on. Null brings back the machine's own.
    void use(Part* other) { used_instead_.store(other, std::memory_order_release); }

  private:
    const char16_t* library_;
    const char* opener_;
    std::once_flag opened_;
    Part* own_ = nullptr;
    std::atomic<Part*> used_instead_{nullptr};
};

}  // namespace win
