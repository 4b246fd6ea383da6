/*
 * Keeps the picture that stands for an object in one stream, which lies in the control folder if
 * there is one and else in the storage itself. `put_picture` draws the pixels as a metafile with a
 * single bitmap command, and `put_metafile` writes it behind the head that `presentation_in`
 * reads. `picture_in` goes back to pixels: for a metafile it tries the layout of `drawing_of`
 * first, then the general reader. The offsets in `own_picture_in` therefore depend on each command
 * that `drawing_of` writes.
 */
#include "embed/storedpicture.h"

#include <algorithm>
#include <span>

#include "draw/metafile.h"
#include "embed/compactbitmap.h"
#include "embed/records.h"
#include "embed/storedfile.h"

namespace embed {

namespace {

constexpr std::u16string_view picture_stream = u"\2OlePres000";
constexpr std::uint32_t metafile_format = 3, bitmap_format = 8, enhanced_format = 14, content = 1, icon = 4;

struct presentation {
    std::uint32_t format = 0;
    metafile picture{};
};

// Chooses the folder as `put_metafile` does. If the two differed, a picture just written would not
// be found.
std::shared_ptr<shr::compound_member> stream_in(const shr::compound_member& storage) {
    const auto control = control_folder(storage);
    return (control ? *control : storage).find(picture_stream);
}

std::optional<presentation> presentation_in(const shr::compound_member& storage) {
    const auto stream = stream_in(storage);
    if (!stream) return {};
    record_reader reader(stream->bytes);
    const std::uint32_t mark = reader.number();
    if (mark != 0xFFFFFFFF && mark != 0xFFFFFFFE) return {};  // a format with a name
    presentation found;
    found.format = reader.number();
    const std::uint32_t device = reader.number();
    // The length counts its own four bytes, so 4 skips nothing. Neither does 0, which would wrap
    // without the max.
    reader.take(std::max(device, 4U) - 4);
    found.picture.is_icon = reader.number() == icon;
    reader.take(12);  // which part, how it is kept up to date, nothing
    found.picture.width = static_cast<std::int32_t>(reader.number());
    found.picture.height = static_cast<std::int32_t>(reader.number());
    found.picture.bytes = reader.take(reader.number());
    // One check covers the fields above, since a failure lasts.
    if (reader.failed()) return {};
    return found;
}

void put_command(std::string& to, int function, std::initializer_list<int> values,
                 std::string_view more = {}) {
    // Counted in units of 16 bits: three for the size and the function, then the values and
    // `more`, which must have an even length.
    put_number(to, 3 + values.size() + more.size() / 2);
    put_number(to, static_cast<std::uint32_t>(function), 2);
    for (const int value : values) put_number(to, static_cast<std::uint32_t>(value), 2);
    to += more;
}

std::string drawing_of(const draw::picture& from) {
    const auto [width, height] = from.area();
    std::string bitmap = compact_bitmap_of(from);
    if (bitmap.empty()) bitmap = bitmap_of(from);
    bitmap.append(bitmap.size() % 2, '\0');
    std::string commands;
    put_command(commands, 0x0103, {8});  // each axis has its own scale
    put_command(commands, 0x020B, {0, 0});
    // Heights come before widths, as metafile commands hold their arguments from the last to the
    // first.
    put_command(commands, 0x020C, {height, width});
    const std::size_t before = commands.size();
    put_command(commands, 0x0F43, {0x20, 0xCC, 0, height, width, 0, 0, height, width, 0, 0}, bitmap);
    // This command has at least 3 + 11 = 14 units and the others have 5 at the most, so no search
    // for the longest is needed.
    const std::size_t longest = (commands.size() - before) / 2;
    put_command(commands, 0, {});
    std::string file;
    put_number(file, 0x00090001);
    put_number(file, 0x0300, 2);
    put_number(file, 9 + commands.size() / 2);
    put_number(file, 0, 2);
    put_number(file, longest);
    put_number(file, 0, 2);
    return file + commands;
}

// Reads a drawing made by drawing_of. Null for those of other programs, which may hold more than one bitmap.
std::shared_ptr<const draw::picture> own_picture_in(std::string_view drawing) {
    // The file's head of 18 bytes and commands of 8, 10 and 10 bytes put the bitmap command at 46.
    // Its function stands at 50, and its 11 values run from 52 to 74, where the bitmap begins. The
    // closing command has 6 bytes.
    constexpr std::size_t head = 74, end = 6, command = 46;
    if (drawing.size() < head + end || drawing.substr(50, 2) != "\x43\x0F") return nullptr;
    record_reader length(drawing.substr(46));
    // The command must reach right up to the closing one, so a drawing with further commands gives
    // null.
    if (std::size_t{length.number()} * 2 != drawing.size() - command - end) return nullptr;
    return read_compact_bitmap(drawing.substr(head, drawing.size() - head - end));
}

}  // namespace

std::shared_ptr<shr::compound_member> control_folder(const shr::compound_member& storage) {
    auto found = storage.find(control_folder_name);
    return found && found->is_folder ? found : nullptr;
}

std::optional<std::string> picture_file(const draw::picture& from, std::string_view media_type) {
    const std::string bitmap = media_type == "image/bmp" ? bitmap_of(from) : "";
    const auto file = media_type == "image/png" ? draw::write_picture(from)
                      : !bitmap.empty()         ? draw::bitmap_file(std::as_bytes(std::span(bitmap)))
                                                : std::vector<std::byte>();
    if (file.empty()) return {};
    return std::string(reinterpret_cast<const char*>(file.data()), file.size());
}

// Rows from below, each a multiple of four bytes.
std::string bitmap_of(const draw::picture& from) {
    const auto [width, height] = from.area();
    std::string bitmap;
    for (const int value : {40, width, height, 1 | 24 << 16, 0, 0, 0, 0, 0, 0})
        put_number(bitmap, static_cast<std::uint32_t>(value));
    const auto pixels = from.pixels();
    for (int y = height; y-- > 0;) {
        for (int x = 0; x < width; ++x) {
            // On white paper, since metafiles know nothing transparent.
            const std::uint32_t pixel = pixels[static_cast<std::size_t>(y) * width + x];
            // The colours must be premultiplied by alpha, or a channel could carry into the next.
            // Half-transparent red, 0x80800000, gets 0x7F of white in each channel and becomes
            // 0xFF7F7F. Writing three bytes drops the alpha.
            const std::uint32_t white = 255 - (pixel >> 24);
            put_number(bitmap, pixel + white * 0x010101, 3);
        }
        // With three bytes a pixel, width % 4 bytes are left to fill: 5 pixels take 15 bytes and 1
        // more.
        bitmap.append(static_cast<std::size_t>(width) % 4, '\0');
    }
    return bitmap;
}

void put_metafile(shr::compound_member& storage, const metafile& picture) {
    std::string stream;
    // Together with the size below, a head of 40 bytes in the order in which `presentation_in`
    // reads it.
    for (const std::uint32_t value :
         {0xFFFFFFFF, metafile_format, 4U, picture.is_icon ? icon : content, 0xFFFFFFFF, 2U, 0U,
          static_cast<std::uint32_t>(picture.width), static_cast<std::uint32_t>(picture.height)})
        put_number(stream, value);
    put_number(stream, picture.bytes.size());
    const auto control = control_folder(storage);
    put_stream(control ? *control : storage, picture_stream, stream + picture.bytes);
}

std::optional<metafile> metafile_in(const shr::compound_member& storage) {
    auto found = presentation_in(storage);
    // Other formats give nothing, so `write_older_object` leaves such pictures out.
    if (!found || found->format != metafile_format) return {};
    return std::move(found->picture);
}

std::optional<metafile> metafile_of(const stored_picture& picture) {
    // The drawing commands hold each side in a signed number of 16 bits.
    constexpr int longest_side = 0x7FFF;
    const draw::size area = picture.shown->area();
    if (area.empty() || std::max(area.width, area.height) > longest_side) return {};
    return metafile{drawing_of(*picture.shown), picture.width, picture.height, picture.is_icon};
}

bool put_picture(shr::compound_member& storage, const stored_picture& picture) {
    const auto made = metafile_of(picture);
    // If no metafile could be made, the storage keeps its former picture.
    if (made) put_metafile(storage, *made);
    return made.has_value();
}

// Asks for the stream alone, so a picture that `picture_in` can't read counts, too.
bool has_picture(const shr::compound_member& storage) { return stream_in(storage) != nullptr; }

std::optional<stored_picture> picture_in(const shr::compound_member& storage) {
    const auto found = presentation_in(storage);
    if (!found) return {};
    const auto bytes = std::as_bytes(std::span(found->picture.bytes));
    std::shared_ptr<const draw::picture> shown;
    if (found->format == bitmap_format)
        shown = draw::read_picture(draw::bitmap_file(bytes));
    else if (found->format == metafile_format)
        shown = own_picture_in(found->picture.bytes);
    // Also reached by metafiles that `own_picture_in` didn't take. Plain bitmaps are left out, as
    // they were already read above.
    if (!shown && (found->format == metafile_format || found->format == enhanced_format))
        shown = draw::read_picture(bytes);
    if (!shown) return {};
    return stored_picture{shown, found->picture.width, found->picture.height, found->picture.is_icon};
}

}  // namespace embed
