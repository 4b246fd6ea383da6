// ICU's converter of a code page.
#pragma once

#include <unicode/ucnv.h>

#include <memory>

#include "win/icu.h"

namespace shr {

struct close_converter {
    void operator()(UConverter* converter) const { ICU(ucnv_close)(converter); }
};
using converter_owner = std::unique_ptr<UConverter, close_converter>;

}  // namespace shr
