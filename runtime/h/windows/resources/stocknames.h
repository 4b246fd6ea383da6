// The names that end in "!", by which programs ask for pictures, icons and pointers that are always there.
// resources/stocknames.def has them. Letters count without case.
#pragma once

#include <cstdint>

#include "export.h"

struct FN_STOCKNAME {
    const char16_t* name;
    std::uint16_t id;
};

// The number of the first that has the name, else 0.
OV_EXPORT std::uint16_t FN_ResGetBitmapID(const char16_t* name);
OV_EXPORT std::uint16_t FN_ResGetIconID(const char16_t* name);
OV_EXPORT std::uint16_t FN_ResGetCursorID(const char16_t* name);
// Null beyond the last one.
OV_EXPORT const char16_t* FN_ResGetBitmapName(std::uint32_t row);
OV_EXPORT const FN_STOCKNAME* FN_ResGetBitmapTable(std::uint32_t* count);
OV_EXPORT const FN_STOCKNAME* FN_ResGetIconTable(std::uint32_t* count);
OV_EXPORT const FN_STOCKNAME* FN_ResGetCursorTable(std::uint32_t* count);
