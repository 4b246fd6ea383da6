#include <atomic>

#include "orb/orb.h"
#include "win/module.h"

namespace orb {

namespace {

std::atomic<adapter*> used_instead;

}  // namespace

adapter* open_adapter() {
    if (adapter* const other = used_instead.load(std::memory_order_acquire)) return other;
    static adapter* const found = [] {
        const HMODULE library = LoadLibraryW(u"orb.dll");
        const auto open =
            library ? reinterpret_cast<open_adapter_function>(GetProcAddress(library, "ov_open_orb"))
                    : nullptr;
        return open ? open() : nullptr;
    }();
    return found;
}

void use_adapter(adapter* other) { used_instead.store(other, std::memory_order_release); }

}  // namespace orb
