#include "picturefiles.h"

#include <algorithm>
#include <span>

#include "bytes.h"
#include "draw/fewerpixels.h"
#include "draw/jpeg.h"
#include "draw/photograph.h"
#include "storybuilder.h"

namespace rich_text {

namespace {

constexpr std::string_view metafile_key("\xD7\xCD\xC6\x9A", 4);
constexpr std::size_t metafile_header = 22;

void add(std::string& to, std::uint32_t number, int size) {
    for (int each = 0; each < size; ++each) to += static_cast<char>(number >> each * 8);
}

}  // namespace

picture_kind kind_of_picture(std::string_view file) {
    if (file.starts_with("\x89PNG\r\n")) return picture_kind::png;
    if (file.starts_with("\xFF\xD8\xFF")) return picture_kind::jpeg;
    if (file.starts_with("BM")) return picture_kind::bitmap;
    if (file.starts_with(metafile_key)) return picture_kind::metafile;
    const bool is_enhanced = number_at(file, 0, 4) == 1 && file.size() > 44 && file.substr(40, 4) == " EMF";
    return is_enhanced ? picture_kind::enhanced_metafile : picture_kind::other;
}

std::string file_of_bitmap(std::string_view bytes) {
    constexpr std::uint32_t file_header = 14, old_header = 12, usual_header = 40, has_masks = 3;
    const std::uint32_t header = number_at(bytes, 0, 4);
    const std::uint32_t depth = number_at(bytes, header == old_header ? 10 : 14, 2);
    std::uint32_t colours = header >= usual_header ? number_at(bytes, 32, 4) : 0;
    if (!colours && depth <= 8) colours = 1U << depth;
    const std::uint32_t masks = header == usual_header && number_at(bytes, 16, 4) == has_masks ? 12 : 0;
    const std::uint32_t palette = std::min(colours, 256U) * (header == old_header ? 3 : 4);
    std::string file = "BM";
    add(file, static_cast<std::uint32_t>(bytes.size()) + file_header, 4);
    add(file, 0, 4);
    add(file, file_header + header + masks + palette, 4);
    return file += bytes;
}

std::string file_of_metafile(std::string_view bytes, std::int32_t width, std::int32_t height) {
    constexpr std::int32_t per_inch = 1440, most = INT16_MAX;
    const auto measure = [&](std::int32_t units) {
        return static_cast<std::uint32_t>(std::clamp(units / units_per_twip, 1, most));
    };
    std::string file(metafile_key);
    add(file, 0, 2);  // no handle
    add(file, 0, 4);  // it begins at 0, 0
    add(file, measure(width), 2);
    add(file, measure(height), 2);
    add(file, per_inch, 2);
    add(file, 0, 4);
    std::uint32_t sum = 0;
    for (std::size_t place = 0; place < file.size(); place += 2) sum ^= number_at(file, place, 2);
    add(file, sum, 2);
    return file += bytes;
}

std::string_view metafile_without_header(std::string_view file) {
    return file.substr(std::min(metafile_header, file.size()));
}

std::string png_of_picture(std::string_view file) {
    const auto shown = draw::read_picture(std::as_bytes(std::span(file)));
    if (!shown) return {};
    const std::vector<std::byte> made = draw::write_picture(*shown);
    return {reinterpret_cast<const char*>(made.data()), made.size()};
}

std::shared_ptr<const inset> inset_of_picture(std::string file, std::int32_t width, std::int32_t height) {
    // Others are written as PNG, and have to be known for that.
    const picture_kind kind = kind_of_picture(file);
    const bool is_kept = kind == picture_kind::png || kind == picture_kind::jpeg || is_metafile(kind);
    // Documents show a photograph's pixels as they are stored, and so do all who read them.
    const bool is_new = width <= 0 || height <= 0;
    file = is_new ? draw::upright_photograph(std::move(file)) : draw::unturned_photograph(std::move(file));
    if (is_new || !is_kept) {
        const auto bytes = std::as_bytes(std::span(file));
        draw::size area = draw::measure_picture(bytes);
        if (area.empty())
            if (const auto shown = draw::read_picture(bytes)) area = shown->area();
        if (area.empty()) return nullptr;
        if (is_new) {
            width = area.width * units_per_pixel;
            height = area.height * units_per_pixel;
        }
    }
    auto made = std::make_shared<inset>();
    made->bytes = shared_bytes(std::move(file));
    made->width = std::min(width, longest_length);
    made->height = std::min(height, longest_length);
    return made;
}

}  // namespace rich_text
