/*
 * Tells the kind of a picture from its first bytes, and converts between whole files, bytes
 * without a header and PNG. Insets are made from whole files, so bytes that lack the header need
 * one before that step.
 */
#include "picturefiles.h"

#include <algorithm>
#include <span>

#include "bytes.h"
#include "draw/fewerpixels.h"
#include "draw/jpeg.h"
#include "draw/metafile.h"
#include "draw/photograph.h"
#include "storybuilder.h"

namespace rich_text {

namespace {

constexpr std::string_view metafile_key("\xD7\xCD\xC6\x9A", 4);
constexpr std::size_t metafile_header = 22;

std::string text_of(const std::vector<std::byte>& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

}  // namespace

picture_kind kind_of_picture(std::string_view file) {
    if (file.starts_with("\x89PNG\r\n")) return picture_kind::png;
    if (file.starts_with("\xFF\xD8\xFF")) return picture_kind::jpeg;
    if (file.starts_with("BM")) return picture_kind::bitmap;
    if (file.starts_with(metafile_key)) return picture_kind::metafile;
    // The size is tested before substr, which would throw for a file shorter than 40 bytes.
    const bool is_enhanced = number_at(file, 0, 4) == 1 && file.size() > 44 && file.substr(40, 4) == " EMF";
    return is_enhanced ? picture_kind::enhanced_metafile : picture_kind::other;
}

std::string file_of_bitmap(std::string_view bytes) {
    return text_of(draw::bitmap_file(std::as_bytes(std::span(bytes))));
}

std::string file_of_metafile(std::string_view bytes, std::int32_t width, std::int32_t height) {
    // The limits keep the size positive and within 16 bits: a size of 0 becomes 1 twip.
    const auto measure = [](std::int32_t units) { return std::clamp(units / units_per_twip, 1, INT16_MAX); };
    constexpr int twips_per_inch = 1440;
    return text_of(draw::metafile_file(std::as_bytes(std::span(bytes)),
                                       {0, 0, measure(width), measure(height)}, twips_per_inch));
}

std::string_view metafile_without_header(std::string_view file) {
    // Shorter files give an empty view instead of an exception. The view refers to the caller's
    // bytes and does not outlive them.
    return file.substr(std::min(metafile_header, file.size()));
}

std::string png_of_picture(std::string_view file) {
    const auto shown = draw::read_picture(std::as_bytes(std::span(file)));
    return shown ? text_of(draw::write_picture(*shown)) : std::string();
}

std::shared_ptr<const inset> inset_of_picture(std::string file, std::int32_t width, std::int32_t height) {
    // Pictures of other kinds are converted to PNG when they are written, so they must be readable.
    const picture_kind kind = kind_of_picture(file);
    const bool is_kept = kind == picture_kind::png || kind == picture_kind::jpeg || is_metafile(kind);
    // Documents ignore the orientation mark of photographs, so a new one is turned upright here.
    const bool is_new = width <= 0 || height <= 0;
    file = is_new ? draw::upright_photograph(std::move(file)) : draw::unturned_photograph(std::move(file));
    // A PNG, JPEG or metafile whose size is given skips this check, so it is not tested for being
    // readable.
    if (is_new || !is_kept) {
        const auto bytes = std::as_bytes(std::span(file));
        draw::size area = draw::measure_picture(bytes);
        // Decoding the whole picture is tried only if measuring finds no size. If that fails as
        // well, the file is no picture and the result is null.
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
