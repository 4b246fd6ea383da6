#include "draw/photograph.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <span>
#include <string_view>

#include "draw/jpeg.h"
#include "draw/libraries.h"
#include "draw/picture.h"

namespace draw {

// Returns red, green and blue of each pixel.
static std::string colours_of(const picture& from) {
    std::string all;
    all.reserve(from.pixels().size() * 3);
    for (const std::uint32_t pixel : from.pixels())
        for (const int shift : {16, 8, 0}) all += static_cast<char>(pixel >> shift);
    return all;
}

std::string upright_photograph(std::string file) {
    const auto bytes = std::as_bytes(std::span(file));
    if (!turning_of(bytes).moves()) return file;
    const auto shown = read_picture(bytes);
    std::string made = shown ? encode_picture(*shown, "jpeg") : "";
    return made.empty() ? file : made;
}

std::string encode_picture(const picture& from, const char* format) {
    static const auto make = LATE_FUNCTION(pixbuf_library(), gdk_pixbuf_new_from_data);
    static const auto save = LATE_FUNCTION(pixbuf_library(), gdk_pixbuf_save_to_bufferv);
    static const auto free = LATE_FUNCTION(pixbuf_library(), g_free);
    if (!make || !save || !free) return {};
    const std::string colours = colours_of(from);
    const size area = from.area();
    GdkPixbuf* const pixels = make(reinterpret_cast<const guchar*>(colours.data()), GDK_COLORSPACE_RGB, FALSE,
                                   8, area.width, area.height, area.width * 3, nullptr, nullptr);
    if (!pixels) return {};
    char quality[] = "quality", best[] = "92";
    const bool is_jpeg = std::string_view(format) == "jpeg";
    char* names[] = {is_jpeg ? quality : nullptr, nullptr};
    char* values[] = {is_jpeg ? best : nullptr, nullptr};
    gchar* bytes = nullptr;
    gsize length = 0;
    std::string file;
    if (save(pixels, &bytes, &length, format, names, values, nullptr)) file.assign(bytes, length);
    free(bytes);
    LATE_CALL(pixbuf_library(), g_object_unref)(pixels);
    return file;
}

}  // namespace draw
