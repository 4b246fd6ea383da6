// Typed formatting of text, in the manner of printf. %s takes UTF-16 text, %S and %hs take UTF-8; a null text
// gives "(null)". Integers have 32 bits, also as %ld and %lu; %lld, %Ld and %I64d take 64, %hd the low 16. %p
// is an address of 16 digits, %c a UTF-16 unit. Flags, width and precision, also as *, are those of C;
// numbers are always in C's form, whatever the locale. %I (without 64 or 32) indents a trace line and
// elsewhere gives nothing. What is no conversion stands in the result as it is.
#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <string>

// Writes at most `size` units with the terminating 0, and cuts longer text. Returns the length written.
std::size_t shr_format(char16_t* out, std::size_t size, const char* format, va_list arguments);
std::size_t shr_format(char16_t* out, std::size_t size, const char16_t* format, va_list arguments);
std::size_t shr_format_args(char16_t* out, std::size_t size, const char* format, ...);
std::size_t shr_format_args(char16_t* out, std::size_t size, const char16_t* format, ...);

namespace shr {

std::u16string format(const char* format, ...);
std::u16string format(const char16_t* format, ...);
std::u16string format_list(const char* format, va_list arguments, std::uint32_t indent = 0);
std::u16string format_list(const char16_t* format, va_list arguments, std::uint32_t indent = 0);

}  // namespace shr
