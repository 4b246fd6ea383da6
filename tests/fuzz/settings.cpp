#include "shr/profile.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    shr::settings read({reinterpret_cast<const char*>(data), size});
    (void)read.number(u"section", u"key");
    return 0;
}
