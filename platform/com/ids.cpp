/*
 * Turns ids into text and back and derives ids from names. Both directions of the text go through
 * sixteen bytes in written order, so neither depends on how the machine stores a GUID's numbers.
 * id_of_name hashes a name into such bytes and builds the id from them.
 */
#include "com/ids.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <span>

#include "shr/crypt.h"
#include "win/utf8.h"

namespace com {

namespace {

// The namespace of UUIDs for names of classes.
constexpr std::array<std::uint8_t, 16> names_of_classes = {0x5A, 0x1D, 0x60, 0x7E, 0x33, 0xC9, 0x4F, 0x0B,
                                                           0xA2, 0x18, 0x9E, 0x4C, 0x71, 0xD5, 0x06, 0xBF};
// Each 0 marks the place of a digit; the other units are copied or must match.
constexpr std::u16string_view form = u"{00000000-0000-0000-0000-000000000000}";
using id_bytes = std::array<std::uint8_t, 16>;

// The bytes in the order in which an id is written.
id_bytes bytes_of(const GUID& id) {
    id_bytes bytes{static_cast<std::uint8_t>(id.Data1 >> 24), static_cast<std::uint8_t>(id.Data1 >> 16),
                   static_cast<std::uint8_t>(id.Data1 >> 8),  static_cast<std::uint8_t>(id.Data1),
                   static_cast<std::uint8_t>(id.Data2 >> 8),  static_cast<std::uint8_t>(id.Data2),
                   static_cast<std::uint8_t>(id.Data3 >> 8),  static_cast<std::uint8_t>(id.Data3)};
    std::ranges::copy(id.Data4, bytes.begin() + 8);
    return bytes;
}

GUID id_from(std::span<const std::uint8_t, 16> bytes) {
    GUID id{static_cast<std::uint32_t>(bytes[0] << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3]),
            static_cast<std::uint16_t>(bytes[4] << 8 | bytes[5]),
            static_cast<std::uint16_t>(bytes[6] << 8 | bytes[7]),
            {}};
    std::ranges::copy(bytes.subspan(8), id.Data4);
    return id;
}

int digit(char16_t unit) {
    if (unit >= u'0' && unit <= u'9') return unit - u'0';
    // Setting bit 0x20 folds upper case into lower: F becomes f, letter is 5 and the value 15.
    const int letter = (unit | 0x20) - u'a';
    return letter >= 0 && letter < 6 && unit < 0x80 ? letter + 10 : -1;
}

}  // namespace

std::u16string text_of(const GUID& id) {
    std::u16string text(form);
    const id_bytes bytes = bytes_of(id);
    std::size_t place = 0;
    for (char16_t& unit : text) {
        if (unit != u'0') continue;
        // Even places take the upper half of a byte, odd ones the lower: 0x5A gives 5, then A.
        unit = u"0123456789ABCDEF"[place % 2 ? bytes[place / 2] & 15 : bytes[place / 2] >> 4];
        ++place;
    }
    return text;
}

std::optional<GUID> id_of(std::u16string_view text) {
    if (text.size() != form.size()) return std::nullopt;
    id_bytes bytes{};
    std::size_t place = 0;
    for (std::size_t i = 0; i < form.size(); ++i) {
        if (form[i] != u'0') {
            if (text[i] != form[i]) return std::nullopt;
            continue;
        }
        const int value = digit(text[i]);
        if (value < 0) return std::nullopt;
        // The first digit moves up when the second arrives: 5 and A give 0x05, then 0x5A.
        bytes[place / 2] = static_cast<std::uint8_t>(bytes[place / 2] << 4 | value);
        ++place;
    }
    return id_from(bytes);
}

GUID id_of_name(std::u16string_view name) {
    std::string named(names_of_classes.begin(), names_of_classes.end());
    named += win::to_utf8(name);
    const auto digest = shr::crypt::digest(shr::crypt::hash::sha1, shr::crypt::bytes_of(named));
    id_bytes bytes{};
    if (digest.data.size() < bytes.size()) return GUID_NULL;
    std::memcpy(bytes.data(), digest.data.data(), bytes.size());
    // The upper half of byte 6 becomes the version, 5, and the two top bits of byte 8 become 10,
    // the standard variant: 0xFF turns into 0xBF there.
    bytes[6] = static_cast<std::uint8_t>((bytes[6] & 0x0F) | 0x50);
    bytes[8] = static_cast<std::uint8_t>((bytes[8] & 0x3F) | 0x80);
    return id_from(bytes);
}

// Compares memory, not the written form: on a little-endian machine a first number of 256 sorts
// before 1.
bool id_order::operator()(const GUID& a, const GUID& b) const { return std::memcmp(&a, &b, sizeof a) < 0; }

}  // namespace com
