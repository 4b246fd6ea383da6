/*
 * Finds out how a JPEG file asks to be turned and moves pixels accordingly. A walk over the
 * segments before the pixels leads to the EXIF entry with the turning; its number selects a row of
 * a table, and its place lets the request be overwritten in the file. The same walk finds the
 * frame header, which tells the number of colours.
 */
#include "draw/jpeg.h"

#include <algorithm>
#include <optional>

#include "draw/filenumbers.h"

namespace draw {

namespace {

using bytes = std::span<const std::byte>;

// Reads a number in the byte order of JPEG segments. The camera's data inside them may have another one.
std::uint32_t number_in(bytes from, std::size_t place, int length) {
    return number(from, place, length, std::endian::big);
}

// Returns where the first segment begins that `wanted` accepts. Segments come before the pixels.
template <typename Wanted>
std::optional<std::size_t> find_segment(bytes jpeg, Wanted&& wanted) {
    // Starts behind the two bytes that open the file. A segment's length counts its own two bytes
    // but not the two of the marker: a length of 16 at place 2 leads to place 20.
    for (std::size_t at = 2; at + 9 < jpeg.size() && number_in(jpeg, at, 1) == 0xFF;
         at += 2 + number_in(jpeg, at + 2, 2))
        if (wanted(at, number_in(jpeg, at + 1, 1))) return at;
    return std::nullopt;
}

// The turnings in the order of their EXIF numbers, from 1.
constexpr turning turnings[]{{1, 0, 0, 1}, {-1, 0, 0, 1}, {-1, 0, 0, -1}, {1, 0, 0, -1},
                             {0, 1, 1, 0}, {0, -1, 1, 0}, {0, -1, -1, 0}, {0, 1, -1, 0}};

struct told_turning {
    std::size_t place;  // of the byte with the turning's EXIF number
    std::uint32_t number;
};

std::optional<told_turning> find_turning(bytes jpeg) {
    constexpr std::uint32_t exif = 0x45786966, orientation = 0x112, entry_size = 12;
    if (number_in(jpeg, 0, 2) != 0xFFD8) return std::nullopt;
    const auto segment = find_segment(jpeg, [&](std::size_t at, std::uint32_t kind) {
        return kind == 0xE1 && number_in(jpeg, at + 4, 4) == exif;
    });
    if (!segment) return std::nullopt;
    // Skips the marker, the length and the six bytes of the EXIF name. Places inside the EXIF data
    // count from here.
    const std::size_t begin = *segment + 10;
    const bytes told = jpeg.subspan(std::min(begin, jpeg.size()));
    const std::endian order = number(told, 0, 1) == 'I' ? std::endian::little : std::endian::big;
    const std::size_t table = number(told, 4, 4, order);
    const std::uint32_t entries = number(told, table, 2, order);
    for (std::size_t i = 0; i < entries; ++i) {
        const std::size_t entry = table + 2 + i * entry_size;
        if (number(told, entry, 2, order) != orientation) continue;
        const std::uint32_t chosen = number(told, entry + 8, 2, order);
        if (chosen < 1 || chosen > std::size(turnings)) return std::nullopt;
        // The number has two bytes and is at most 8, so its low byte holds all of it: the first in
        // little endian, the second in big endian.
        return told_turning{begin + entry + (order == std::endian::little ? 8 : 9), chosen};
    }
    return std::nullopt;
}

}  // namespace

turning turning_of(bytes jpeg) {
    const auto told = find_turning(jpeg);
    return told ? turnings[told->number - 1] : turning();
}

void turn_pixels(std::span<const std::uint32_t> from, size area, const turning& how,
                 std::span<std::uint32_t> to) {
    const size upright = how.area_of(area);
    // Steps in `to` for one stored pixel to the right and one row down. With {0, -1, 1, 0}, an
    // area of 3 x 2 becomes 2 x 3, across is 2, down is -1 and the start is 1: the first row goes
    // to 1, 3, 5 and the second to 0, 2, 4.
    const std::ptrdiff_t across = how.across_by_x + std::ptrdiff_t{how.down_by_x} * upright.width,
                         down = how.across_by_y + std::ptrdiff_t{how.down_by_y} * upright.width;
    const bool from_right = how.across_by_x + how.across_by_y < 0,
               from_below = how.down_by_x + how.down_by_y < 0;
    std::ptrdiff_t row = (from_right ? upright.width - 1 : 0) +
                         (from_below ? std::ptrdiff_t{upright.height - 1} * upright.width : 0);
    auto next = from.begin();
    for (int y = 0; y < area.height; ++y, row += down)
        for (std::ptrdiff_t x = 0, at = row; x < area.width; ++x, at += across) to[at] = *next++;
}

bool has_usual_colours(bytes jpeg) {
    const auto frame = find_segment(jpeg, [](std::size_t, std::uint32_t kind) {
        // These three kinds lie within the range of the frame headers but are none.
        return kind >= 0xC0 && kind <= 0xCF && kind != 0xC4 && kind != 0xC8 && kind != 0xCC;
    });
    // The count of colours follows the marker, length, precision, height and width, nine bytes in
    // all. Without a frame it is 0, and the answer is false.
    const std::uint32_t colours = frame ? number_in(jpeg, *frame + 9, 1) : 0;
    return colours == 3 || colours == 1;
}

std::string unturned_photograph(std::string file) {
    const auto told = find_turning(std::as_bytes(std::span(file)));
    // Number 1 selects the turning that moves nothing. Overwriting one byte keeps the file's
    // length and all places in it.
    if (told) file[told->place] = 1;
    return file;
}

}  // namespace draw
