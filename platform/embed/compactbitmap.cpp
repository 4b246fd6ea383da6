/*
 * Packs pictures into bitmaps of 8 bits per pixel with run lengths, and unpacks them. Writing lays
 * the pixels on white, collects a palette, and ignores more low bits of the colours until 256
 * entries suffice; then the rows are packed from the bottom up behind header and palette. Reading
 * checks the header and the size before it makes a picture, then fills the rows in the same order.
 */
#include "embed/compactbitmap.h"

#include <algorithm>
#include <array>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "embed/records.h"

namespace embed {

namespace {

constexpr std::size_t most_colours = 256;

// Adds the white that shows through to each channel. In a premultiplied pixel no channel exceeds
// alpha, so none carries into the next: 0x80400000 gets 0x7F7F7F added and becomes 0xBF7F7F.
std::uint32_t on_white(std::uint32_t pixel) { return (pixel + (255 - (pixel >> 24)) * 0x010101) & 0xFFFFFF; }

struct indexed_picture {
    std::vector<std::uint32_t> colours;
    std::string pixels;
};

// Colours that differ in the ignored bits alone become one. False when there are still too many.
bool find_colours(const draw::picture& from, int ignored_bits, indexed_picture& to) {
    // Three ignored bits give 0xF8F8F8, so channels may differ by up to 7 within one entry.
    const std::uint32_t mask = (0xFFU << ignored_bits & 0xFF) * 0x010101;
    std::unordered_map<std::uint32_t, char> known;
    to = {};
    to.pixels.reserve(from.pixels().size());
    std::uint32_t last = 0;
    for (const std::uint32_t pixel : from.pixels()) {
        // The test for empty matters when the first pixel is 0: it equals the initial `last`, but
        // there is no previous index to repeat.
        if (pixel == last && !to.pixels.empty()) {
            to.pixels += to.pixels.back();
            continue;
        }
        last = pixel;
        const std::uint32_t colour = on_white(pixel);
        // The 257th colour would wrap to index 0, but the size check below returns before that
        // index is used.
        const auto [found, is_new] = known.try_emplace(colour & mask, static_cast<char>(to.colours.size()));
        // The palette keeps the first colour of a group with all its bits, not the masked one.
        if (is_new) to.colours.push_back(colour);
        if (to.colours.size() > most_colours) return false;
        to.pixels += found->second;
    }
    return true;
}

// Runs of one colour are a count and the colour. What lies between them follows a zero and its length.
void put_row(std::string& to, std::string_view row) {
    // A count has one byte, hence 255. Fewer than three single pixels can't follow a zero, because
    // a zero with 0, 1 or 2 is a command, such as the end of a row.
    constexpr std::size_t longest = 255, shortest_between = 3;
    const auto run_at = [&](std::size_t at) {
        const std::size_t end = std::min(row.find_first_not_of(row[at], at), row.size());
        return std::min(end - at, longest);
    };
    for (std::size_t at = 0; at < row.size();) {
        // Gathers pixels until a run of three begins. The row abcddd becomes 0 3 a b c 0, where
        // the last 0 pads to an even length, and then 3 d.
        std::size_t end = at;
        while (end < row.size() && end - at < longest && run_at(end) < shortest_between) ++end;
        if (end - at >= shortest_between) {
            put_number(to, (end - at) << 8, 2);
            to += row.substr(at, end - at);
            to.append((end - at) % 2, '\0');
            at = end;
            continue;
        }
        // One or two pixels before a longer run also come here, as runs of their own: abbb becomes
        // 1 a 3 b.
        const std::size_t run = run_at(at);
        put_number(to, run, 1);
        to += row[at];
        at += run;
    }
    put_number(to, 0, 2);
}

using palette = std::array<std::uint32_t, most_colours>;

// Reads a row of pixels. False for a row that is too long, or not whole.
bool take_row(std::string_view& from, std::span<std::uint32_t> to, const palette& known) {
    const auto colour = [&known](char place) { return known[static_cast<unsigned char>(place)]; };
    while (from.size() >= 2) {
        const auto run = static_cast<unsigned char>(from[0]), other = static_cast<unsigned char>(from[1]);
        const std::size_t between = run ? 0 : other, length = run + between;
        // A row may end early; its remaining pixels keep the white that the picture was made with.
        if (length == 0) return from.remove_prefix(2), true;
        if (length > to.size() || between == 1 || between == 2 || 2 + between + between % 2 > from.size())
            return false;
        if (run)
            std::fill_n(to.begin(), run, colour(from[1]));
        else
            std::transform(from.begin() + 2, from.begin() + 2 + other, to.begin(), colour);
        from.remove_prefix(2 + between + between % 2);
        to = to.subspan(length);
    }
    return false;
}

}  // namespace

std::shared_ptr<draw::picture> read_compact_bitmap(std::string_view bitmap) {
    constexpr std::uint64_t most_in_two_bytes = 255;
    constexpr std::uint32_t longest_side = 0x7FFF;
    record_reader head(bitmap);
    const std::uint32_t kind = head.number(), width = head.number(), height = head.number();
    const std::uint32_t depth = head.number(), packing = head.number();
    head.take(12);
    const std::uint32_t colours = head.number();
    head.take(4);
    if (kind != 40 || depth != (1U | 8U << 16) || packing != 1 || colours > most_colours) return nullptr;
    // All 256 places exist, so an index beyond the given colours reads 0 and stays inside the
    // array.
    palette known{};
    for (std::uint32_t i = 0; i < colours; ++i) known[i] = 0xFF000000 | head.number();
    // Two bytes yield at most 255 pixels, so 1000 bytes can fill 127,500; a header that claims
    // more is refused before memory is taken for it.
    const std::uint64_t all = std::uint64_t{width} * height;
    if (head.failed() || std::max(width, height) > longest_side || all == 0 ||
        all > bitmap.size() / 2 * most_in_two_bytes)
        return nullptr;
    const auto made = std::make_shared<draw::picture>(
        draw::size{static_cast<int>(width), static_cast<int>(height)}, draw::white);
    std::string_view rows = head.rest();
    for (std::size_t y = height; y-- > 0;)
        if (!take_row(rows, made->pixels().subspan(y * width, width), known)) return nullptr;
    return made;
}

std::string compact_bitmap_of(const draw::picture& from) {
    constexpr int most_ignored = 3;
    const auto [width, height] = from.area();
    indexed_picture found;
    int ignored = 0;
    while (!find_colours(from, ignored, found))
        if (++ignored > most_ignored) return {};
    std::string rows;
    for (int y = height; y-- > 0;)
        put_row(rows, std::string_view(found.pixels).substr(static_cast<std::size_t>(y) * width, width));
    put_number(rows, 0x0100, 2);
    std::string bitmap;
    const auto colours = static_cast<std::uint32_t>(found.colours.size());
    // These ten numbers are the 40 bytes of the header, in the order in which read_compact_bitmap
    // takes them.
    for (const std::uint32_t value :
         {40U, static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height), 1U | 8U << 16, 1U,
          static_cast<std::uint32_t>(rows.size()), 0U, 0U, colours, 0U})
        put_number(bitmap, value);
    for (const std::uint32_t colour : found.colours) put_number(bitmap, colour);
    return bitmap + rows;
}

}  // namespace embed
