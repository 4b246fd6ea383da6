/*
 * Formats text in the manner of printf, with UTF-16 as the result and either chars or UTF-16 as
 * the format. write walks through the format, read_conversion takes a conversion apart, and
 * put_argument fetches its argument and passes it to the function for its kind. These write to an
 * output, which hides whether a fixed buffer or a growing string receives the text. The argument
 * list is shared by reference, so widths, precisions and values must be read in the order of the
 * format.
 */
#include "shr/format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <string>
#include <string_view>

#include "shr/text.h"

namespace {

// Takes the text, either into a buffer of fixed size or into a string that grows.
class output {
  public:
    // One place is held back for the ending 0 that write_into adds. Size 0 must not wrap around to
    // a huge room.
    output(char16_t* out, std::size_t size) : at_(out), room_(size ? size - 1 : 0) {}
    explicit output(std::u16string& text) : text_(&text) {}

    void put(std::u16string_view part) {
        if (text_) {
            text_->append(part);
            return;
        }
        std::size_t length = std::min(part.size(), room_);
        at_ = std::copy_n(part.data(), length, at_);
        room_ -= length;
    }
    void fill(std::int64_t count, char16_t unit) {
        // A negative count writes nothing, so callers needn't check it. A full buffer ends the
        // loop early, however wide the field.
        for (; count > 0 && (text_ || room_ > 0); --count) put({&unit, 1});
    }
    char16_t* end() const { return at_; }

  private:
    std::u16string* text_ = nullptr;
    char16_t* at_ = nullptr;
    std::size_t room_ = 0;
};

constexpr int widest = 1 << 20;  // larger widths and precisions are a mistake and cut

// Holds what stands after the %. Precision -1 means that none was given, and `bits` is the size of
// an integer argument.
struct conversion {
    std::string flags;
    int width = 0;
    int precision = -1;
    int bits = 32;
    bool narrow = false;
    char16_t type = 0;

    bool has(char flag) const { return flags.find(flag) != flags.npos; }
};

// On some platforms va_list is an array, which decays to a pointer as a parameter. Inside a struct
// it can be passed by reference, so a va_arg in one function moves the list for the others too.
struct variadic {
    va_list list;
};

template <typename Char>
int read_number(const Char*& at, variadic& arguments) {
    if (*at == '*') {
        ++at;
        return std::clamp(va_arg(arguments.list, int), -widest, widest);
    }
    int number = 0;
    // Cutting at each digit keeps the product within int. Without digits the number is 0, so %.f
    // has precision 0.
    for (; *at >= '0' && *at <= '9'; ++at) number = std::min(number * 10 + (*at - '0'), widest);
    return number;
}

template <typename Char>
void read_length(const Char*& at, conversion& asked) {
    if (*at == 'h') {
        asked.narrow = true;
        asked.bits = 16;
        if (*++at == 'h') asked.bits = 8, ++at;
    } else if (*at == 'I' && ((at[1] == '6' && at[2] == '4') || (at[1] == '3' && at[2] == '2'))) {
        asked.bits = at[1] == '6' ? 64 : 32;
        at += 3;
    } else if (*at == 'l' && at[1] == 'l') {
        asked.bits = 64;
        at += 2;
    } else if (*at == 'L' || *at == 'z' || *at == 'j' || *at == 't') {
        asked.bits = 64;
        ++at;
    } else if (*at == 'l' || *at == 'w') {
        // As on Windows, long has 32 bits, so `bits` stays as it is.
        ++at;
    }
}

template <typename Char>
conversion read_conversion(const Char*& at, variadic& arguments) {
    conversion asked;
    for (; std::u16string_view(u"-+ #0").find(*at) != std::u16string_view::npos; ++at)
        asked.flags += static_cast<char>(*at);
    asked.width = read_number(at, arguments);
    if (asked.width < 0) {
        // A negative width can come from * and means alignment to the left. The clamp in
        // read_number makes the negation fit.
        asked.flags += '-';
        asked.width = -asked.width;
    }
    if (*at == '.') {
        ++at;
        asked.precision = std::max(read_number(at, arguments), -1);
    }
    read_length(at, asked);
    asked.type = static_cast<char16_t>(*at);
    // At the end of the format the position stays, so that the loop in write finds the 0.
    if (*at) ++at;
    return asked;
}

// A sign, then zeros, then the text, in a field of the width asked for.
void put_field(output& out, const conversion& asked, std::u16string_view text, std::u16string_view sign = {},
               bool has_zeros = false) {
    // Negative when the text is wider than the field, and then nothing is filled. %08.2f of -3.5
    // lacks 3 and gives -0003.50.
    const std::int64_t missing = asked.width - static_cast<std::int64_t>(sign.size() + text.size());
    if (!has_zeros && !asked.has('-')) out.fill(missing, u' ');
    out.put(sign);
    if (has_zeros) out.fill(missing, u'0');
    out.put(text);
    if (asked.has('-')) out.fill(missing, u' ');
}

void put_integer(output& out, const conversion& asked, std::uint64_t value) {
    const bool is_signed = asked.type == 'd' || asked.type == 'i';
    const int unused_bits = 64 - asked.bits;
    // Moving the wanted bits to the top and back drops the others and spreads the sign: 0xFF
    // becomes -1 for %hhd and 255 for %hhu.
    value <<= unused_bits;
    value = is_signed ? static_cast<std::uint64_t>(static_cast<std::int64_t>(value) >> unused_bits)
                      : value >> unused_bits;
    // Flags, width and precision are left to snprintf: %08X becomes %0*.*llX. It takes a precision
    // of -1 as none.
    const std::string form = "%" + asked.flags + "*.*ll" + static_cast<char>(asked.type);
    constexpr int longest = 32;
    // 64 bits take at most 22 octal digits, so 32 more places also hold a sign or prefix and the
    // ending 0.
    std::string text(static_cast<std::size_t>(std::max(asked.width, asked.precision) + longest), '\0');
    text.resize(static_cast<std::size_t>(
        std::snprintf(text.data(), text.size(), form.c_str(), asked.width, asked.precision, value)));
    out.put(std::u16string(text.begin(), text.end()));
}

void put_floating(output& out, const conversion& asked, double value) {
    char16_t type = asked.type | 0x20;
    char digits[1500];
    auto form = type == 'e'   ? std::chars_format::scientific
                : type == 'f' ? std::chars_format::fixed
                              : std::chars_format::general;
    // The largest double has 309 digits before the point; with 1100 behind it, the buffer still
    // suffices.
    int precision = asked.precision < 0 ? 6 : std::min(asked.precision, 1100);
    char* end = std::to_chars(digits, digits + sizeof digits, std::fabs(value), form, precision).ptr;
    if (asked.type < 'a') std::transform(digits, end, digits, [](char c) { return c >= 'a' ? c - 32 : c; });
    const bool is_negative = std::signbit(value) && !std::isnan(value);
    put_field(out, asked, std::u16string(digits, end),
              is_negative      ? u"-"
              : asked.has('+') ? u"+"
              : asked.has(' ') ? u" "
                               : u"",
              asked.has('0') && !asked.has('-') && std::isfinite(value));
}

// A text with a precision needs no ending 0.
template <typename Char>
std::size_t length_up_to(const Char* text, int precision) {
    // The limit is tested first, so no unit beyond the precision is read.
    std::size_t length = 0, limit = precision < 0 ? SIZE_MAX : static_cast<std::size_t>(precision);
    while (length < limit && text[length]) ++length;
    return length;
}

void put_text(output& out, const conversion& asked, const char16_t* text) {
    if (!text) text = u"(null)";
    put_field(out, asked, {text, length_up_to(text, asked.precision)});
}

void put_narrow_text(output& out, const conversion& asked, const char* text) {
    if (!text) return put_text(out, asked, nullptr);
    std::size_t length = length_up_to(text, asked.precision);
    // UTF-8 has at least as many bytes as UTF-16 has units, so this is room enough. The precision
    // counts bytes here, but units in put_text.
    std::u16string wide(length, u'\0');
    wide.resize(shr_utf8_to_wide(wide.data(), length, text, length));
    put_field(out, asked, wide);
}

// Returns false when there is no such conversion.
bool put_argument(output& out, conversion asked, variadic& arguments, std::uint32_t indent) {
    switch (asked.type) {
        case 'd':
        case 'i':
        case 'u':
        case 'x':
        case 'X':
        case 'o':
            // Arguments smaller than int arrive as int, so 8 and 16 bits are read as 32 and cut by
            // put_integer.
            put_integer(out, asked,
                        asked.bits == 64 ? va_arg(arguments.list, std::uint64_t)
                                         : va_arg(arguments.list, std::uint32_t));
            return true;
        case 'p':
            // `asked` is a copy and may be changed. A pointer gets 16 digits: 0x1F gives
            // 000000000000001F.
            asked.type = 'X';
            asked.bits = 64;
            asked.precision = 16;
            put_integer(out, asked, reinterpret_cast<std::uintptr_t>(va_arg(arguments.list, void*)));
            return true;
        case 'e':
        case 'E':
        case 'f':
        case 'F':
        case 'g':
        case 'G': put_floating(out, asked, va_arg(arguments.list, double)); return true;
        case 'c':
        case 'C': {
            auto unit = static_cast<char16_t>(va_arg(arguments.list, int));
            put_field(out, asked, {&unit, 1});
            return true;
        }
        case 's':
        case 'S':
            // %s takes UTF-16 even when the format is made of chars; %hs and %S take UTF-8.
            if (asked.narrow || asked.type == 'S')
                put_narrow_text(out, asked, va_arg(arguments.list, const char*));
            else
                put_text(out, asked, va_arg(arguments.list, const char16_t*));
            return true;
        case 'I': out.fill(indent, u' '); return true;
        case '%': out.put(u"%"); return true;
        default: return false;
    }
}

template <typename Char>
void write(output& out, const Char* format, va_list list, std::uint32_t indent) {
    variadic arguments;
    // Reads from a copy, so the caller still has to end its own list.
    va_copy(arguments.list, list);
    while (*format) {
        const Char* start = format;
        if (*format == '%') {
            ++format;
            conversion asked = read_conversion(format, arguments);
            // After a failure `start` still points at the %, so the unknown conversion is written
            // out below as it stands.
            if (put_argument(out, asked, arguments, indent)) continue;
        } else {
            while (*format && *format != '%') ++format;
        }
        // Chars are widened as unsigned, so that 0xE9 becomes U+00E9 and not a negative value's
        // unit.
        if constexpr (sizeof(Char) == 2)
            out.put({start, format});
        else
            for (; start < format; ++start) out.fill(1, static_cast<unsigned char>(*start));
    }
    va_end(arguments.list);
}

template <typename Char>
std::size_t write_into(char16_t* buffer, std::size_t size, const Char* format, va_list arguments) {
    if (size == 0) return 0;
    output out(buffer, size);
    write(out, format, arguments, 0);
    *out.end() = 0;
    // The length written, without the ending 0. Unlike snprintf, it doesn't tell how much a cut
    // text would have needed.
    return static_cast<std::size_t>(out.end() - buffer);
}

template <typename Char>
std::u16string written(const Char* format, va_list arguments, std::uint32_t indent) {
    std::u16string text;
    output out(text);
    write(out, format, arguments, indent);
    return text;
}

}  // namespace

std::size_t shr_format(char16_t* out, std::size_t size, const char* format, va_list arguments) {
    return write_into(out, size, format, arguments);
}
std::size_t shr_format(char16_t* out, std::size_t size, const char16_t* format, va_list arguments) {
    return write_into(out, size, format, arguments);
}

std::size_t shr_format_args(char16_t* out, std::size_t size, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::size_t length = write_into(out, size, format, arguments);
    va_end(arguments);
    return length;
}
std::size_t shr_format_args(char16_t* out, std::size_t size, const char16_t* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::size_t length = write_into(out, size, format, arguments);
    va_end(arguments);
    return length;
}

std::u16string shr::format(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::u16string text = written(format, arguments, 0);
    va_end(arguments);
    return text;
}
std::u16string shr::format(const char16_t* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::u16string text = written(format, arguments, 0);
    va_end(arguments);
    return text;
}

std::u16string shr::format_list(const char* format, va_list arguments, std::uint32_t indent) {
    return written(format, arguments, indent);
}
std::u16string shr::format_list(const char16_t* format, va_list arguments, std::uint32_t indent) {
    return written(format, arguments, indent);
}
