// The order of plain ASCII texts as ICU has it, without ICU.
#pragma once

#include "shr/sametext.h"

namespace shr {

enum class case_rule { counts, ignored };

// -1, 0 or 1 when the ASCII characters at the start of the texts decide, else `undecided`.
int compare_ascii(const char16_t* a, const char16_t* b, case_rule rule);
// The order by ICU alone.
int compare_by_icu(const char16_t* a, const char16_t* b, case_rule rule);

}  // namespace shr
