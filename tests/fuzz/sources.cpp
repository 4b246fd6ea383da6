// Sources of any text must not harm the compiler, and what it accepts must be sound code.
#include "../compiler/anysource.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static any_source compiler;
    if (!compiler.compile(std::u16string(data, data + size)).empty()) std::abort();
    return 0;
}
