#include "shr/profile.h"

// Whatever the file holds, a value that was set is read back, and another setting stays.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const shr::settings read({reinterpret_cast<const char*>(data), size});
    (void)read.number(u"section", u"key");
    if (const std::optional<shr::settings> changed = read.with(u"section", u"key", u"välue"))
        if (changed->find(u"section", u"key") != u"välue" ||
            changed->find(u"a", u"b") != read.find(u"a", u"b"))
            std::abort();
    return 0;
}
