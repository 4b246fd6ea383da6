// Names of stock pictures, icons and pointers, which end in "!": resources/stocknames.def lists them. Upper
// and lower case are the same.
#pragma once

#include <cstdint>

#include "export.h"

struct FN_STOCKNAME {
    const char16_t* name;
    std::uint16_t id;
};

// Return the number of the first entry with the name, or 0.
OV_EXPORT std::uint16_t FN_ResGetBitmapID(const char16_t* name);
OV_EXPORT std::uint16_t FN_ResGetIconID(const char16_t* name);
OV_EXPORT std::uint16_t FN_ResGetCursorID(const char16_t* name);
// Returns null after the last row.
OV_EXPORT const char16_t* FN_ResGetBitmapName(std::uint32_t row);
OV_EXPORT const FN_STOCKNAME* FN_ResGetBitmapTable(std::uint32_t* count);
OV_EXPORT const FN_STOCKNAME* FN_ResGetIconTable(std::uint32_t* count);
OV_EXPORT const FN_STOCKNAME* FN_ResGetCursorTable(std::uint32_t* count);
