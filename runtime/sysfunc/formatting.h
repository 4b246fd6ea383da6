// Values as text.
#pragma once

#include "values/value.h"

// Writes the value in the usual form for people: "null" for null, and nothing for what has no such form, with
// the answer 0. The size counts units with the ending 0; longer text is cut.
OV_EXPORT std::uint32_t FN_FormatData(COB_THIS* session, const value_record* value, char16_t* text,
                                      std::uint32_t size);
