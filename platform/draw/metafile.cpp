#include "draw/metafile.h"

#include <emf2svg.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>

#include "draw/filenumbers.h"
#include "draw/libraries.h"

namespace draw {

namespace {

using bytes = std::span<const std::byte>;

constexpr std::uint32_t wmf_key = 0x9AC6CDD7, emf_mark = 0x464D4520;
constexpr std::size_t key_length = 22, head_length = 18;
constexpr int most_pixels_a_side = 2000;

int signed_word(bytes from, std::size_t place) { return static_cast<std::int16_t>(number(from, place, 2)); }

// Converts lengths in a metafile to pixels, 96 to the inch.
size in_pixels(double width, double height, double units_an_inch) {
    const double longest = std::max(width, height);
    const double scale = std::min(96 / units_an_inch, most_pixels_a_side / longest);
    return {std::max(1, static_cast<int>(width * scale + 0.5)),
            std::max(1, static_cast<int>(height * scale + 0.5))};
}

std::optional<picture_file> from_emf(bytes file) {
    static const auto convert = LATE_FUNCTION(emf_library(), emf2svg);
    const auto side = [&](std::size_t low) {
        const auto end = [&](std::size_t place) { return static_cast<std::int32_t>(number(file, place, 4)); };
        return static_cast<double>(end(low + 8)) - end(low);
    };
    const double width = side(24), height = side(28);  // in hundredths of a millimetre
    if (!convert || width <= 0 || height <= 0) return {};
    const size area = in_pixels(width, height, 2540);
    generatorOptions options{};
    options.svgDelimiter = true;
    options.imgWidth = area.width;
    options.imgHeight = area.height;
    std::vector<std::byte> copy(file.begin(), file.end());  // emf2svg changes the byte order in place
    char* text = nullptr;
    std::size_t length = 0;
    const bool converted =
        convert(reinterpret_cast<char*>(copy.data()), copy.size(), &text, &length, &options) != 0;
    const std::unique_ptr<char, decltype(&std::free)> owned(text, std::free);
    if (!converted || !text) return {};
    const auto* const first = reinterpret_cast<const std::byte*>(text);
    return picture_file{{first, first + length}, "svg"};
}

struct wmf_record {
    std::uint32_t function;
    bytes all;  // with the 6 bytes of its length and function
};

// Returns nothing when a record goes beyond the end of the file.
std::vector<wmf_record> wmf_records(bytes file) {
    std::vector<wmf_record> records;
    for (std::size_t at = head_length; at < file.size();) {
        const std::size_t length = std::size_t{number(file, at, 4)} * 2;
        if (length < 6 || length > file.size() - at) return {};
        records.push_back({number(file, at + 4, 2), file.subspan(at, length)});
        if (records.back().function == 0) break;
        at += length;
    }
    return records;
}

constexpr std::uint32_t set_origin = 0x020B, set_extent = 0x020C, stretch_bitmap = 0x0F43,
                        stretch_bits = 0x0B41;

// Whether a record draws nothing.
bool is_setting(std::uint32_t function) {
    static constexpr std::array<std::uint32_t, 20> settings{
        0,      0x001E, 0x0102, 0x0103, 0x0104, 0x0106, 0x0107, 0x0127,     0x012E,    0x0201,
        0x0209, 0x020D, 0x020E, 0x020F, 0x0211, 0x0626, 0x0231, set_origin, set_extent};
    return std::ranges::find(settings, function) != settings.end();
}

// Returns the bitmap of a metafile that draws nothing else, which is common; otherwise nothing. The bitmap
// keeps its own size, and may be run-length encoded, which the decoder for metafiles doesn't know.
std::vector<std::byte> only_bitmap(const std::vector<wmf_record>& records) {
    const wmf_record* found = nullptr;
    for (const wmf_record& record : records) {
        if (is_setting(record.function)) continue;
        if (found || (record.function != stretch_bitmap && record.function != stretch_bits)) return {};
        found = &record;
    }
    if (!found) return {};
    const std::size_t place = found->function == stretch_bitmap ? 28 : 26;
    if (found->all.size() < place + 40) return {};
    const bytes bitmap = found->all.subspan(place);
    // Before the bitmap the record has height, width, y and x in the bitmap, then the same on the page.
    const auto told = [&](int back) { return signed_word(found->all, place - back); };
    const auto is_whole = told(16) == std::abs(static_cast<std::int16_t>(number(bitmap, 8, 4))) &&
                          told(14) == static_cast<int>(number(bitmap, 4, 4)) && told(8) > 0 && told(6) > 0;
    return is_whole ? bitmap_file(bitmap) : std::vector<std::byte>();
}

std::optional<picture_file> from_wmf(bytes file) {
    const bool has_key = number(file, 0, 4) == wmf_key;
    const bytes plain = has_key ? file.subspan(std::min(key_length, file.size())) : file;
    const std::vector<wmf_record> records = wmf_records(plain);
    if (records.empty()) return {};
    if (std::vector<std::byte> bitmap = only_bitmap(records); !bitmap.empty())
        return picture_file{std::move(bitmap), "bmp"};
    int left = signed_word(file, 6), top = signed_word(file, 8);
    size box{signed_word(file, 10) - left, signed_word(file, 12) - top};
    int units = static_cast<int>(number(file, 14, 2));
    if (!has_key) {
        box = {}, left = top = 0;
        for (const wmf_record& record : records) {
            const int y = signed_word(record.all, 6), x = signed_word(record.all, 8);
            if (record.function == set_origin) left = x, top = y;
            if (record.function == set_extent && box.empty()) box = {x, y};
        }
        units = std::max(box.width, box.height) > most_pixels_a_side ? 2540 : 96;
    }
    if (box.empty() || units == 0) return {};
    const size area = in_pixels(box.width, box.height, units);
    // The decoder draws 72 pixels to the inch.
    const int shown_units = std::clamp(box.width * 72 / area.width, 1, 0xFFFF);
    return picture_file{metafile_file(plain, rectangle::at({left, top}, box), shown_units), "wmf"};
}

}  // namespace

static bool is_emf(bytes file) { return number(file, 0, 4) == 1 && number(file, 40, 4) == emf_mark; }

bool is_metafile(bytes file) {
    const std::uint32_t first = number(file, 0, 4);
    return is_emf(file) || first == 0x00090001 || first == 0x00090002 || first == wmf_key;
}

std::optional<picture_file> readable_metafile(bytes file) {
    if (!is_metafile(file)) return {};
    return is_emf(file) ? from_emf(file) : from_wmf(file);
}

std::vector<std::byte> metafile_file(bytes plain, const rectangle& box, int units_an_inch) {
    std::vector<std::byte> file;
    append_number(file, wmf_key, 4);
    append_number(file, 0, 2);
    for (const int value : {box.left, box.top, box.right, box.bottom, units_an_inch, 0, 0})
        append_number(file, value, 2);
    std::uint32_t sum = 0;
    for (std::size_t at = 0; at < file.size(); at += 2) sum ^= number(file, at, 2);
    append_number(file, sum, 2);
    file.insert(file.end(), plain.begin(), plain.end());
    return file;
}

std::vector<std::byte> bitmap_file(bytes bitmap) {
    static constexpr std::uint32_t file_head = 14, core_head = 12, usual_head = 40, masks = 3;
    const std::uint32_t head = number(bitmap, 0, 4);
    if (head > bitmap.size() || (head != core_head && head < usual_head)) return {};
    const std::uint32_t depth = number(bitmap, head == core_head ? 10 : 14, 2);
    std::uint64_t colours = depth <= 8 ? 1U << depth : 0;
    if (head != core_head && number(bitmap, 32, 4) != 0) colours = number(bitmap, 32, 4);
    std::uint64_t before_pixels = head + colours * (head == core_head ? 3 : 4);
    if (head == usual_head && number(bitmap, 16, 4) == masks) before_pixels += 12;
    if (before_pixels >= bitmap.size()) return {};
    std::vector<std::byte> file{std::byte{'B'}, std::byte{'M'}};
    append_number(file, static_cast<std::uint32_t>(file_head + bitmap.size()), 4);
    append_number(file, 0, 4);
    append_number(file, static_cast<std::uint32_t>(file_head + before_pixels), 4);
    file.insert(file.end(), bitmap.begin(), bitmap.end());
    return file;
}

}  // namespace draw
