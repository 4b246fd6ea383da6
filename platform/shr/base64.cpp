/*
 * Turns bytes into Base64 text and back. Both directions push their input into a 32-bit
 * accumulator from below and cut pieces off its low end, so bits that were used already leave at
 * the top. Writing picks the last two letters by the variant, while reading uses one table that
 * knows both pairs.
 */
#include "shr/base64.h"

#include <array>

namespace shr {

namespace {

constexpr std::string_view letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";
constexpr std::string_view last_letters[] = {"+/", "-_"};
constexpr std::uint8_t no_letter = 64;

// Has an entry for each of the 256 byte values, so any input can be an index once it is cast to
// unsigned.
constexpr std::array<std::uint8_t, 256> values = [] {
    std::array<std::uint8_t, 256> table;
    table.fill(no_letter);
    for (std::uint8_t value = 0; value < 62; ++value)
        table[static_cast<std::uint8_t>(letters[value])] = value;
    for (const std::string_view last : last_letters)
        for (std::uint8_t value = 62; value < 64; ++value)
            table[static_cast<std::uint8_t>(last[value - 62u])] = value;
    return table;
}();

}  // namespace

std::string to_base64(std::string_view bytes, base64 how) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    const std::string_view last = last_letters[static_cast<std::size_t>(how)];
    std::uint32_t bits = 0;
    int count = 0;  // of bits that are not written yet
    const auto put = [&](std::uint32_t value) { text += value < 62 ? letters[value] : last[value - 62]; };
    for (const char byte : bytes) {
        bits = bits << 8 | static_cast<std::uint8_t>(byte);
        for (count += 8; count >= 6;) put(bits >> (count -= 6) & 63);
    }
    // The 2 or 4 bits left over are filled up with zeros: the byte 0x4D gives 010011 and 01|0000,
    // so "TQ" and then "==".
    if (count) put(bits << (6 - count) & 63);
    if (how == base64::usual) text.append((4 - text.size() % 4) % 4, '=');
    return text;
}

std::optional<std::string> from_base64(std::string_view text) {
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3 + 2);
    std::uint32_t bits = 0;
    std::size_t read = 0, filling = 0;
    for (const char letter : text) {
        if (letter == '\r' || letter == '\n') continue;
        if (letter == '=') {
            ++filling;
            continue;
        }
        const std::uint8_t value = values[static_cast<std::uint8_t>(letter)];
        // After padding only more padding or line ends may follow.
        if (value == no_letter || filling) return std::nullopt;
        bits = bits << 6 | value;
        // Of four letters, each but the first completes a byte.
        if (const std::size_t place = read++ % 4) bytes += static_cast<char>(bits >> (6 - 2 * place));
    }
    // A single left-over letter has 6 bits, too few for a byte. Padding may be missing, but if
    // there is some, it has to complete the four: "TQ=" fails, since 2 + 1 is 3.
    if (read % 4 == 1 || (filling && (filling > 2 || (read + filling) % 4))) return std::nullopt;
    return bytes;
}

}  // namespace shr
