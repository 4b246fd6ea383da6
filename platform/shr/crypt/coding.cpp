// Hexadecimal, Base32 and Base64 share one algorithm: each group of 4, 5 or 6 bits becomes a letter of an
// alphabet. The last group is filled up with zeros, and the text with "=" up to whole bytes.
#include <array>

#include "shr/crypt.h"
#include "shr/fileaddress.h"

namespace shr::crypt {

namespace {

constexpr std::uint8_t no_letter = 0xFF, passed_over = 0xFE;

struct alphabet {
    unsigned bits;     // bits per letter
    std::size_t step;  // letters that make whole bytes
    bool is_padded;
    std::string_view letters;
    std::array<std::uint8_t, 256> values{};

    constexpr alphabet(unsigned bits, std::size_t step, bool is_padded, std::string_view letters)
        : bits(bits), step(step), is_padded(is_padded), letters(letters) {
        values.fill(no_letter);
        for (char each : std::string_view(" \t\r\n")) values[static_cast<unsigned char>(each)] = passed_over;
        for (std::size_t i = 0; i < letters.size(); ++i) {
            const auto letter = static_cast<unsigned char>(letters[i]);
            values[letter] = static_cast<std::uint8_t>(i);
            if (bits < 6 && letter >= 'A') values[letter | 0x20u] = static_cast<std::uint8_t>(i);
        }
    }
};

// In the order of `coding`.
constexpr alphabet alphabets[] = {
    {4, 2, false, "0123456789ABCDEF"},
    {6, 4, true, "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"},
    {6, 4, false, "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_"},
    {5, 8, true, "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567"},
};
const alphabet& alphabet_of(coding which) { return alphabets[static_cast<std::size_t>(which)]; }

std::string encode_bits(const alphabet& with, input data) {
    const std::size_t whole = with.bits * with.step;
    std::string text((data.size() * 8 + whole - 1) / whole * with.step, '=');
    char* to = text.data();
    const std::uint32_t mask = (1u << with.bits) - 1;
    std::uint32_t held = 0;
    unsigned count = 0;  // number of bits in `held` that are not written yet
    for (const std::byte each : data) {
        held = held << 8 | std::to_integer<std::uint32_t>(each);
        count += 8;
        while (count >= with.bits) {
            count -= with.bits;
            *to++ = with.letters[held >> count & mask];
        }
    }
    if (count) *to++ = with.letters[held << (with.bits - count) & mask];
    if (!with.is_padded) text.resize(static_cast<std::size_t>(to - text.data()));
    return text;
}

// Whether so many "=" may follow so many letters.
bool is_end(const alphabet& with, std::size_t letters, std::size_t padding) {
    const std::size_t rest = letters % with.step;
    const bool is_whole = rest * with.bits % 8 < with.bits;
    return is_whole && (padding == 0 || (with.bits > 4 && rest > 0 && rest + padding == with.step));
}

result decode_bits(const alphabet& with, std::string_view text) {
    result decoded;
    decoded.data.resize(text.size() * with.bits / 8);
    std::byte* to = decoded.data.data();
    std::size_t letters = 0, padding = 0;
    std::uint32_t held = 0;
    unsigned count = 0;  // number of bits in `held` that are not written yet
    for (char each : text) {
        const std::uint8_t value = with.values[static_cast<unsigned char>(each)];
        if (value >= passed_over || padding > 0) {
            if (value == passed_over) continue;
            if (each != '=') return {failure::not_encoded};
            ++padding;
            continue;
        }
        ++letters;
        held = held << with.bits | value;
        count += with.bits;
        if (count >= 8) {
            count -= 8;
            *to++ = static_cast<std::byte>(held >> count);
        }
    }
    if (!is_end(with, letters, padding)) return {failure::not_encoded};
    decoded.data.resize(static_cast<std::size_t>(to - decoded.data.data()));
    return decoded;
}

result decode_url(std::string_view text) {
    const auto& values = alphabet_of(coding::hex).values;
    result decoded;
    decoded.data.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        auto letter = static_cast<unsigned char>(text[i]);
        if (letter == '%') {
            if (text.size() - i < 3) return {failure::not_encoded};
            const unsigned high = values[static_cast<unsigned char>(text[i + 1])];
            const unsigned low = values[static_cast<unsigned char>(text[i + 2])];
            if (high > 15 || low > 15) return {failure::not_encoded};
            letter = static_cast<unsigned char>(high << 4 | low);
            i += 2;
        }
        decoded.data.push_back(std::byte{letter});
    }
    return decoded;
}

}  // namespace

std::string encode(coding which, input data) {
    return which == coding::url
               ? escaped_in_address({reinterpret_cast<const char*>(data.data()), data.size()}, "-._~")
               : encode_bits(alphabet_of(which), data);
}

result decode(coding which, std::string_view text) {
    return which == coding::url ? decode_url(text) : decode_bits(alphabet_of(which), text);
}

}  // namespace shr::crypt
