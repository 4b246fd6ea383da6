#include "win/error.h"

#include <cstdio>

#include "win/thread.h"
#include "win/utf8.h"

std::uint32_t GetLastError() { return win::local.last_error; }

void SetLastError(std::uint32_t error) { win::local.last_error = error; }

std::u16string win::error_text(std::uint32_t error) {
    switch (error) {
#define WIN_ERROR_TEXT(name, number, text) \
    case number: return text;
        WIN_ERRORS(WIN_ERROR_TEXT)
#undef WIN_ERROR_TEXT
    }
    char text[48];
    std::snprintf(text, sizeof text, "Error %u (0x%08X).", error, error);
    return from_utf8(text);
}
