// Conversions between UTF-16 and bytes.
#include <unicode/utf8.h>

#include <algorithm>
#include <cstring>
#include <iterator>
#include <string>

#include "shr/ansi.h"
#include "shr/text.h"
#include "shr/texts/converter.h"
#include "win/utf8.h"

namespace {

// Page 0 stands for the code page that shr::ansi_name tells.
constexpr std::uint32_t ansi_page = 0, utf8_page = 65001;

bool is_utf8(std::uint32_t page) {
    return page == utf8_page || (page == ansi_page && shr::ansi_name() == std::string_view("UTF-8"));
}

// ICU has several kinds of names for code pages.
shr::converter_owner open_code_page(std::uint32_t page) {
    // Tried in order. The special cases below replace just the first name, so the ibm- name
    // remains as a second try.
    std::string names[] = {"windows-" + std::to_string(page), "ibm-" + std::to_string(page)};
    // 28591 to 28605 are parts of ISO 8859: 28592 gives iso-8859-2.
    if (page > 28590 && page < 28606) names[0] = "iso-8859-" + std::to_string(page - 28590);
    if (page == 20127) names[0] = "us-ascii";
    if (page == 20866) names[0] = "koi8-r";
    if (page == 21866) names[0] = "koi8-u";
    if (page == 54936) names[0] = "gb18030";
    if (page == ansi_page) names[0] = shr::ansi_name();
    for (const std::string& name : names) {
        UErrorCode status = U_ZERO_ERROR;
        shr::converter_owner converter(ICU(ucnv_open)(name.c_str(), &status));
        if (U_FAILURE(status)) continue;
        // A character that the page lacks becomes a question mark.
        ICU(ucnv_setSubstString)(converter.get(), u"?", 1, &status);
        return converter;
    }
    return nullptr;
}

// An overflow counts as success, because ICU then returns the length that the whole text needs. A
// caller can thus measure with a null result first and allocate afterwards.
bool converted(UErrorCode status, std::int32_t length, std::size_t* written) {
    *written = static_cast<std::size_t>(length);
    return U_SUCCESS(status) || status == U_BUFFER_OVERFLOW_ERROR;
}

// ICU counts in 32 bits. Room beyond that is left unused, while a text beyond that is refused by
// the callers.
std::int32_t limited(std::size_t room) {
    return static_cast<std::int32_t>(std::min<std::size_t>(room, INT32_MAX));
}

}  // namespace

std::size_t shr_wide_to_utf8(char* result, std::size_t room, const char16_t* text, std::size_t length) {
    return win::to_utf8({text, length}, result, room);
}

std::size_t shr_utf8_to_wide(char16_t* result, std::size_t room, const char* bytes, std::size_t length) {
    return win::from_utf8({bytes, length}, result, room);
}

std::size_t shr_ansi_to_wide_n(char16_t* result, std::size_t room, const char* bytes, std::size_t length) {
    std::size_t written;
    // After a failure, `written` is 0.
    (void)shr_code_page_to_wide(ansi_page, result, room, bytes, length, &written);
    return written;
}

// Returns false, with `written` 0, when no converter opens or the text is longer than INT32_MAX.
// Success doesn't mean that the text fitted: compare `written` with `room`.
bool shr_wide_to_code_page(std::uint32_t page, char* result, std::size_t room, const char16_t* text,
                           std::size_t length, std::size_t* written) {
    *written = 0;
    // UTF-8 needs no converter, so the limit on the length doesn't apply to it.
    if (is_utf8(page)) return *written = shr_wide_to_utf8(result, room, text, length), true;
    const shr::converter_owner converter = open_code_page(page);
    if (!converter || length > INT32_MAX) return false;
    UErrorCode status = U_ZERO_ERROR;
    // A null result gets room 0, whatever the caller passed, which makes the call a measurement.
    const std::int32_t size = ICU(ucnv_fromUChars)(converter.get(), result, result ? limited(room) : 0, text,
                                                   static_cast<std::int32_t>(length), &status);
    return converted(status, size, written);
}

bool shr_code_page_to_wide(std::uint32_t page, char16_t* result, std::size_t room, const char* bytes,
                           std::size_t length, std::size_t* written) {
    *written = 0;
    if (is_utf8(page)) return *written = shr_utf8_to_wide(result, room, bytes, length), true;
    const shr::converter_owner converter = open_code_page(page);
    if (!converter || length > INT32_MAX) return false;
    UErrorCode status = U_ZERO_ERROR;
    // Here `written` counts UTF-16 units, while `length` counts bytes.
    const std::int32_t size = ICU(ucnv_toUChars)(converter.get(), result, result ? limited(room) : 0, bytes,
                                                 static_cast<std::int32_t>(length), &status);
    return converted(status, size, written);
}
