// A Gridlet's definition may be any text. What is read without a mistake is written so that it reads the
// same.
#include "gridlet/definition/definition.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    quillon::report mistakes, others;
    const std::u16string text(data, data + size);
    const std::u16string written = gridlet::write(gridlet::read(text, mistakes));
    if (!mistakes.is_empty()) return 0;
    const std::u16string again = gridlet::write(gridlet::read(written, others));
    if (!others.is_empty() || again != written) std::abort();
    return 0;
}
