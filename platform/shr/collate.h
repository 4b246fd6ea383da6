// Compares plain ASCII texts in ICU's order without calling ICU.
#pragma once

#include "shr/sametext.h"

namespace shr {

enum class case_rule { counts, ignored };

// Returns -1, 0 or 1 when the ASCII characters at the start of the texts decide, else `undecided`.
int compare_ascii(const char16_t* a, const char16_t* b, case_rule rule);
// Compares by ICU alone.
int compare_by_icu(const char16_t* a, const char16_t* b, case_rule rule);

}  // namespace shr
