// A compiled mask is a text with a terminating 0, in which characters that Unicode reserves for internal use
// stand for the fields. All others stand for themselves. The country whose signs and names it shows may come
// first.
#pragma once

#include <algorithm>
#include <string_view>

#include "shr/country.h"
#include "shr/datetime.h"

namespace shr::mask {

enum code : char16_t {
    section_end = 0xFDD0,
    nothing,  // keeps a section from being empty
    general,
    digit,
    spare_digit,
    point,
    group,
    percent,
    exponent_with_sign,
    exponent_with_minus,
    exponent_digit,
    character,
    // These are followed by the number of their letters.
    day,
    month,
    year,
    hour,
    minute,
    second,
    fraction,
    half_of_day,
    small_half_of_day,
    for_country,  // followed by the country's address in four letters
    last_code = 0xFDEF
};

inline bool is_code(char16_t unit) { return unit >= section_end && unit <= last_code; }
inline bool is_digit_code(char16_t unit) { return unit == digit || unit == spare_digit; }

// Returns a section, counted from 0; empty when the mask has fewer.
inline std::u16string_view section(const char16_t* compiled, int number) {
    const char16_t* end = compiled;
    for (; *end && (*end != section_end || number); ++end)
        if (*end == section_end) {
            --number;
            compiled = end + 1;
        }
    return number ? std::u16string_view() : std::u16string_view(compiled, end);
}

// Fills a buffer, and cuts what does not fit beside the terminating 0.
class writer {
  public:
    writer(char16_t* text, std::uint32_t size) : text_(text), size_(size) {}

    void put(char16_t unit) {
        if (length_ + 1 < size_) text_[length_] = unit;
        ++length_;
    }
    void put(std::u16string_view text) {
        for (char16_t unit : text) put(unit);
    }
    void put_literal(char16_t unit) {
        if (!is_code(unit)) put(unit);
    }
    // Puts zeros in front, up to the width.
    void put_number(std::uint32_t number, int width) {
        if (number >= 10 || width > 1) put_number(number / 10, width - 1);
        put(static_cast<char16_t>(u'0' + number % 10));
    }

    // Counts also what was cut.
    std::size_t length() const { return length_; }
    bool is_whole() const { return length_ < size_; }
    // Ends the text and returns its length.
    std::uint32_t finish() {
        if (!size_) return 0;
        length_ = std::min(length_, size_ - 1);
        text_[length_] = 0;
        return static_cast<std::uint32_t>(length_);
    }

  private:
    char16_t* text_;
    std::size_t size_;
    std::size_t length_ = 0;
};

// A country is written as its address of 48 bits, in four letters that are neither a code nor 0.
constexpr int address_letters = 4, letter_bits = 12;
constexpr char16_t first_letter = 0x1000;

inline void put_country(writer& out, const country& its) {
    if (its.is_plain) return;
    out.put(for_country);
    auto address = reinterpret_cast<std::uintptr_t>(&its);
    for (int i = 0; i < address_letters; ++i, address >>= letter_bits)
        out.put(static_cast<char16_t>(first_letter + address % first_letter));
}
// Moves `compiled` behind the country.
inline const country& take_country(const char16_t*& compiled) {
    if (*compiled != for_country) return plain_country;
    std::uintptr_t address = 0;
    for (int i = address_letters; i; --i) address = address << letter_bits | (compiled[i] - first_letter);
    compiled += 1 + address_letters;
    return *reinterpret_cast<const country*>(address);
}

// `number` is the text that the number has without a mask (number.h), or empty for null.
void write_number(writer& out, const char16_t* compiled, std::u16string_view number);
// Without a record the value is null.
void write_datetime(writer& out, const char16_t* compiled, const shr_datetime* record);

}  // namespace shr::mask
