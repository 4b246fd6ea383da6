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

std::uint32_t on_white(std::uint32_t pixel) { return (pixel + (255 - (pixel >> 24)) * 0x010101) & 0xFFFFFF; }

struct indexed_picture {
    std::vector<std::uint32_t> palette;
    std::string pixels;
};

// Colours that differ in their lowest bits alone become the one that was there first. False when there are
// too many all the same.
bool find_colours(const draw::picture& from, int ignored_bits, indexed_picture& to) {
    const std::uint32_t mask = (0xFFU << ignored_bits & 0xFF) * 0x010101;
    std::unordered_map<std::uint32_t, char> known;
    to = {};
    to.pixels.reserve(from.pixels().size());
    std::uint32_t last = 0;
    for (const std::uint32_t pixel : from.pixels()) {
        if (pixel == last && !to.pixels.empty()) {
            to.pixels += to.pixels.back();
            continue;
        }
        last = pixel;
        const std::uint32_t colour = on_white(pixel);
        const auto [found, is_new] = known.try_emplace(colour & mask, static_cast<char>(to.palette.size()));
        if (is_new) to.palette.push_back(colour);
        if (to.palette.size() > most_colours) return false;
        to.pixels += found->second;
    }
    return true;
}

// Runs of one colour are a count and the colour. What lies between them follows a zero and its length.
void put_row(std::string& to, std::string_view row) {
    constexpr std::size_t longest = 255, shortest_between = 3;
    const auto run_at = [&](std::size_t at) {
        const std::size_t end = std::min(row.find_first_not_of(row[at], at), row.size());
        return std::min(end - at, longest);
    };
    for (std::size_t at = 0; at < row.size();) {
        std::size_t end = at;
        while (end < row.size() && end - at < longest && run_at(end) < shortest_between) ++end;
        if (end - at >= shortest_between) {
            put_number(to, (end - at) << 8, 2);
            to += row.substr(at, end - at);
            to.append((end - at) % 2, '\0');
            at = end;
            continue;
        }
        const std::size_t run = run_at(at);
        put_number(to, run, 1);
        to += row[at];
        at += run;
    }
    put_number(to, 0, 2);
}

}  // namespace

std::shared_ptr<draw::picture> read_compact_bitmap(std::string_view bitmap) {
    constexpr std::uint64_t most_in_a_byte = 255;
    constexpr std::uint32_t longest_side = 0x7FFF;
    record_reader head(bitmap);
    const std::uint32_t kind = head.number(), width = head.number(), height = head.number();
    const std::uint32_t depth = head.number(), packing = head.number();
    head.take(12);
    const std::uint32_t colours = head.number();
    head.take(4);
    const std::string_view table = head.take(std::size_t{std::min<std::uint32_t>(colours, 257)} * 4);
    const std::uint64_t all = std::uint64_t{width} * height;
    if (head.failed() || kind != 40 || depth != (1U | 8U << 16) || packing != 1 || colours > most_colours ||
        std::max(width, height) > longest_side || all == 0 || all > bitmap.size() * most_in_a_byte)
        return nullptr;
    std::array<std::uint32_t, most_colours> palette{};
    record_reader entries(table);
    for (std::uint32_t i = 0; i < colours; ++i) palette[i] = 0xFF000000 | entries.number();
    const auto colour = [&palette](char place) { return palette[static_cast<unsigned char>(place)]; };

    const auto made = std::make_shared<draw::picture>(
        draw::size{static_cast<int>(width), static_cast<int>(height)}, draw::white);
    const std::span<std::uint32_t> pixels = made->pixels();
    const std::string_view rows = head.rest();
    std::size_t at = 0;
    for (std::size_t y = height; y-- > 0;) {
        std::uint32_t* to = &pixels[y * width];
        std::size_t room = width;
        for (;;) {
            if (rows.size() - at < 2) return nullptr;
            const std::size_t run = static_cast<unsigned char>(rows[at]);
            const std::size_t between = run ? 0 : static_cast<unsigned char>(rows[at + 1]);
            const char first = rows[at + 1];
            at += 2;
            if (run == 0 && between == 0) break;  // the row's end
            if (std::max(run, between) > room || between > rows.size() - at || between == 1 || between == 2)
                return nullptr;
            for (std::size_t i = 0; i < between; ++i) to[i] = colour(rows[at + i]);
            std::fill_n(to + between, run, colour(first));
            at += between + between % 2;
            to += run + between;
            room -= run + between;
            if (at > rows.size()) return nullptr;
        }
    }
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
    const auto colours = static_cast<std::uint32_t>(found.palette.size());
    for (const std::uint32_t value :
         {40U, static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height), 1U | 8U << 16, 1U,
          static_cast<std::uint32_t>(rows.size()), 0U, 0U, colours, 0U})
        put_number(bitmap, value);
    for (const std::uint32_t colour : found.palette) put_number(bitmap, colour);
    return bitmap + rows;
}

}  // namespace embed
