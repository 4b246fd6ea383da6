#include "shr/compound.h"

// Whatever can be read can be written and read again.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto read = shr::read_compound({reinterpret_cast<const char*>(data), size});
    if (!read) return 0;
    const auto written = shr::write_compound(*read);
    if (written && !shr::read_compound(*written)) __builtin_trap();
    return 0;
}
