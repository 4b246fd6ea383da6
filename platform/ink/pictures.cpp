#include <array>
#include <memory>

#include "draw/pixbuf.h"
#include "draw/printjob.h"
#include "ink/files.h"
#include "ink/paint.h"

namespace ink {

namespace {

void paint_view(draw::painter& on, const view& what) {
    on.fill({0, 0, what.area.width, what.area.height}, what.ground);
    if (what.picture) on.put(what.place.corner(), *what.picture, {.area = what.place.area()});
    paint(on, what.strokes);
}

std::string save_pdf(const view& what) {
    const auto length = [](int units) { return static_cast<int>(units * per_pixel + 0.5); };
    std::string file;
    const auto job = draw::print_job::open(
        u"",
        {.bytes = &file, .width = length(what.area.width), .height = length(what.area.height), .units = 96});
    if (!job) return {};
    paint_view(job->page(), what);
    return job->close() ? file : std::string();
}

// Red, green and blue of each pixel.
std::string colours_of(const draw::picture& from) {
    std::string all;
    all.reserve(from.pixels().size() * 3);
    for (const std::uint32_t pixel : from.pixels())
        for (const int shift : {16, 8, 0}) all += static_cast<char>(pixel >> shift);
    return all;
}

std::string encode(const draw::picture& from, const char* kind) {
    static const auto make = LATE_FUNCTION(draw::pixbuf_library(), gdk_pixbuf_new_from_data);
    static const auto save = LATE_FUNCTION(draw::pixbuf_library(), gdk_pixbuf_save_to_bufferv);
    static const auto free = LATE_FUNCTION(draw::pixbuf_library(), g_free);
    if (!make || !save || !free) return {};
    const std::string colours = colours_of(from);
    const draw::size area = from.area();
    GdkPixbuf* const pixels = make(reinterpret_cast<const guchar*>(colours.data()), GDK_COLORSPACE_RGB, FALSE,
                                   8, area.width, area.height, area.width * 3, nullptr, nullptr);
    if (!pixels) return {};
    gchar* bytes = nullptr;
    gsize length = 0;
    std::string file;
    if (save(pixels, &bytes, &length, kind, nullptr, nullptr, nullptr)) file.assign(bytes, length);
    free(bytes);
    draw::pixbuf().unref(pixels);
    return file;
}

}  // namespace

std::string save_picture(const view& what, picture_format as) {
    if (what.area.empty()) return {};
    if (as == picture_format::pdf) return save_pdf(what);
    const draw::size pixels = what.pixels.empty() ? what.area : what.pixels;
    const bool is_png = as == picture_format::png;
    draw::picture sheet(pixels, is_png ? draw::transparent : draw::white);
    {
        draw::painter on(sheet);
        const auto stretched =
            on.scale(double(pixels.width) / what.area.width, double(pixels.height) / what.area.height);
        paint_view(on, what);
    }
    if (is_png) {
        const std::vector<std::byte> bytes = draw::write_picture(sheet);
        return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
    }
    return encode(sheet, as == picture_format::bmp ? "bmp" : as == picture_format::jpeg ? "jpeg" : "tiff");
}

}  // namespace ink
