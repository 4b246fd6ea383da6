#include "com/transport.h"

#include <atomic>

#include "win/module.h"

namespace com {

namespace {

std::atomic<transport*> used_instead;

}  // namespace

transport* open_transport() {
    if (transport* const other = used_instead.load(std::memory_order_acquire)) return other;
    static transport* const found = [] {
        const HMODULE library = LoadLibraryW(u"combus.dll");
        const auto open =
            library ? reinterpret_cast<open_transport_function>(GetProcAddress(library, "ov_open_transport"))
                    : nullptr;
        return open ? open() : nullptr;
    }();
    return found;
}

void use_transport(transport* other) { used_instead.store(other, std::memory_order_release); }

}  // namespace com
