// Hexadecimal, Base32 and Base64 share one algorithm: each group of 4, 5 or 6 bits becomes a letter of an
// alphabet. The last group is filled up with zeros, and the text with "=" up to whole bytes.
#include <array>
#include <numeric>

#include "shr/crypt.h"

namespace shr::crypt {

namespace {

constexpr std::uint8_t no_letter = 0xFF, passed_over = 0xFE;

struct alphabet {
    int bits;          // bits per letter
    std::size_t step;  // letters that make whole bytes
    bool is_padded;
    std::string_view letters;
    std::array<std::uint8_t, 256> values{};

    constexpr alphabet(int bits, std::size_t step, bool is_padded, std::string_view letters)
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

// Works on whole groups, so that the compiler knows all shift distances.
template <unsigned bits>
std::string encode_bits(const alphabet& with, input data) {
    constexpr std::size_t group_letters = std::lcm(8u, bits) / bits, group_bytes = std::lcm(8u, bits) / 8;
    std::string text((data.size() + group_bytes - 1) / group_bytes * group_letters, '=');
    char* to = text.data();
    const char* const of = with.letters.data();
    const auto write = [&](const std::byte* from, std::size_t size, std::size_t letters) {
        std::uint64_t held = 0;
        for (std::size_t i = 0; i < group_bytes; ++i)
            held = held << 8 | (i < size ? std::to_integer<std::uint64_t>(from[i]) : 0);
        for (std::size_t i = 0; i < letters; ++i)
            *to++ = of[held >> (group_letters - 1 - i) * bits & ((1u << bits) - 1)];
    };
    const std::size_t rest = data.size() % group_bytes;
    const std::byte* const last = data.data() + (data.size() - rest);
    for (const std::byte* at = data.data(); at != last; at += group_bytes)
        write(at, group_bytes, group_letters);
    write(last, rest, (rest * 8 + bits - 1) / bits);
    if (!with.is_padded) text.resize(static_cast<std::size_t>(to - text.data()));
    return text;
}

// Whether so many "=" may follow so many letters.
bool is_end(const alphabet& with, std::size_t letters, std::size_t padding) {
    const std::size_t rest = letters % with.step;
    const bool is_whole = rest * with.bits % 8 < static_cast<std::size_t>(with.bits);
    return is_whole && (padding == 0 || (with.bits > 4 && rest > 0 && rest + padding == with.step));
}

template <unsigned bits>
result decode_bits(const alphabet& with, std::string_view text) {
    result decoded;
    decoded.data.resize(text.size() * bits / 8);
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
        held = held << bits | value;
        count += bits;
        if (count >= 8) {
            count -= 8;
            *to++ = static_cast<std::byte>(held >> count);
        }
    }
    if (!is_end(with, letters, padding)) return {failure::not_encoded};
    decoded.data.resize(static_cast<std::size_t>(to - decoded.data.data()));
    return decoded;
}

bool stands_in_url(unsigned char letter) {
    return (letter >= '0' && letter <= '9') || ((letter | 0x20) >= 'a' && (letter | 0x20) <= 'z') ||
           letter == '-' || letter == '.' || letter == '_' || letter == '~';
}

std::string encode_url(input data) {
    const std::string_view digits = alphabet_of(coding::hex).letters;
    std::string text(data.size() * 3, '%');
    char* to = text.data();
    for (std::byte each : data) {
        const auto letter = std::to_integer<unsigned char>(each);
        if (stands_in_url(letter)) {
            *to++ = static_cast<char>(letter);
        } else {
            *to++ = '%';
            *to++ = digits[letter >> 4];
            *to++ = digits[letter & 15];
        }
    }
    text.resize(static_cast<std::size_t>(to - text.data()));
    return text;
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
    switch (which) {
        case coding::hex: return encode_bits<4>(alphabet_of(which), data);
        case coding::base32: return encode_bits<5>(alphabet_of(which), data);
        case coding::url: return encode_url(data);
        default: return encode_bits<6>(alphabet_of(which), data);
    }
}

result decode(coding which, std::string_view text) {
    switch (which) {
        case coding::hex: return decode_bits<4>(alphabet_of(which), text);
        case coding::base32: return decode_bits<5>(alphabet_of(which), text);
        case coding::url: return decode_url(text);
        default: return decode_bits<6>(alphabet_of(which), text);
    }
}

}  // namespace shr::crypt
