#pragma once

#include "values/value.h"

// Writes the value as users see it: "null" for null. For a value without such a form it writes an empty text
// and returns 0. `size` counts units with the ending 0; longer text is cut.
OV_EXPORT std::uint32_t FN_FormatData(COB_THIS* session, const value_record* value, char16_t* text,
                                      std::uint32_t size);
