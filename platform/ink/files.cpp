/*
 * Turns strokes into InkML, or into a PNG that shows them and carries the same InkML in a text
 * chunk, and back again. Saving paints the picture first and then splices the chunk into the
 * finished file. Loading undoes Base64, looks at the first bytes, and either walks the PNG's
 * chunks or reads the bytes as InkML. Both directions share the marks and the checksum, so a
 * change on one side needs its counterpart on the other.
 */
#include "ink/files.h"

#include <algorithm>
#include <cstring>

#include "draw/filenumbers.h"
#include "ink/inkml.h"
#include "ink/paint.h"
#include "shr/base64.h"

namespace ink {

namespace {

using namespace std::string_view_literals;

// A PNG has a signature, then chunks of length, type, data and checksum. Ink is a text chunk.
constexpr std::string_view png_mark = "\x89PNG\r\n\x1a\n"sv;
// The start of that chunk: its keyword, no compression and no language.
constexpr std::string_view ink_mark = "InkML\0\0\0\0\0"sv;
// Length, type and checksum take 4 bytes each, 12 in all. The header chunk that comes first has 13
// bytes of data, so it fills the 25 bytes after the signature.
constexpr std::size_t around_content = 12, first_piece = 13 + around_content;

// The CRC-32 that PNG uses, computed bit by bit from the lowest bit. It covers a chunk's type and
// data, but not its length.
std::uint32_t check_sum(std::string_view bytes) {
    std::uint32_t sum = ~0U;
    for (const char byte : bytes) {
        sum ^= static_cast<unsigned char>(byte);
        for (int bit = 0; bit < 8; ++bit) sum = sum >> 1 ^ (sum & 1 ? 0xEDB88320U : 0);
    }
    return ~sum;
}

std::string big_endian(std::uint32_t number) {
    return {static_cast<char>(number >> 24), static_cast<char>(number >> 16), static_cast<char>(number >> 8),
            static_cast<char>(number)};
}

std::uint32_t number_at(std::string_view bytes, std::size_t place) {
    return draw::number(std::as_bytes(std::span(bytes)), place, 4, std::endian::big);
}

std::string picture_of(std::span<const stroke> strokes) {
    draw::rectangle area;
    for (const stroke& each : strokes) area = area | to_units(each.bounds());
    // Without strokes a picture of one unit is still made, and the division below doesn't meet a
    // zero.
    if (area.empty()) area = {0, 0, 1, 1};
    constexpr int longest = 4096;  // pixels; larger pictures are scaled down
    // An area 8192 units wide gives 0.5. `side` keeps a very narrow picture at least one pixel
    // wide.
    const double scale = std::min(1.0, double(longest) / std::max(area.width(), area.height()));
    const auto side = [scale](int units) { return std::max(static_cast<int>(units * scale), 1); };
    draw::picture shown({side(area.width()), side(area.height())});
    {
        draw::painter on(draw::canvas{shown.pixels().data(), shown.area().width, shown.area().height,
                                      shown.area().width, scale, area.corner()});
        paint(on, strokes);
    }
    const std::vector<std::byte> bytes = draw::write_picture(shown);
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::string save_png(std::span<const stroke> strokes, bool small) {
    std::string file = picture_of(strokes);
    if (file.size() < png_mark.size() + first_piece) return {};
    // `content` begins with the four letters of the type, which the length leaves out and the
    // checksum takes in.
    const std::string content = "iTXt" + std::string(ink_mark) + write_inkml(strokes, small);
    return file.insert(png_mark.size() + first_piece,
                       big_endian(static_cast<std::uint32_t>(content.size() - 4)) + content +
                           big_endian(check_sum(content)));
}

// Reads the ink in a PNG file.
std::optional<std::vector<stroke>> load_png(std::string_view file) {
    for (std::size_t place = png_mark.size(); file.size() - place >= around_content;) {
        const std::size_t length = number_at(file, place);
        // A length that runs past the end means damage. This check also keeps `place` within the
        // file, as the subtraction in the loop's condition would wrap otherwise.
        if (length > file.size() - place - around_content) return {};
        const std::string_view kind = file.substr(place + 4, 4), content = file.substr(place + 8, length);
        if (kind == "iTXt" && content.starts_with(ink_mark)) {
            if (check_sum(file.substr(place + 4, length + 4)) != number_at(file, place + 8 + length))
                return {};
            return read_inkml(content.substr(ink_mark.size()));
        }
        place += length + around_content;
    }
    return {};
}

std::optional<std::vector<stroke>> load_plain(std::string_view bytes) {
    return bytes.starts_with(png_mark) ? load_png(bytes) : read_inkml(bytes);
}

}  // namespace

std::string save(std::span<const stroke> strokes, format as, compression how) {
    // `none` gives the same InkML as `plain`.
    const bool small = how == compression::small, is_picture = as == format::png || as == format::png_base64;
    if (strokes.empty() && !is_picture) return {};
    std::string file = is_picture ? save_png(strokes, small) : write_inkml(strokes, small);
    return as == format::xml || as == format::png ? file : shr::to_base64(file);
}

std::optional<std::vector<stroke>> load(std::string_view bytes) {
    if (bytes.empty()) return std::vector<stroke>();
    // Base64 is tried first: no other format consists only of its letters.
    if (const std::optional<std::string> packed = shr::from_base64(bytes)) return load_plain(*packed);
    return load_plain(bytes);
}

}  // namespace ink
