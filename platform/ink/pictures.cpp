
/*
 * Makes a file of a sheet by painting the same view on a PDF page or on a picture in memory.
 * Pictures are scaled to the pixels asked for and then encoded; a PDF keeps the sheet's own size
 * and ignores `pixels`. An empty text stands for failure.
 */
#include "draw/photograph.h"
#include "draw/printjob.h"
#include "ink/files.h"
#include "ink/paint.h"

namespace ink {

namespace {

void paint_view(draw::painter& on, const view& what) {
    // The order matters: the picture covers the ground, and the ink covers both.
    on.fill({0, 0, what.area.width, what.area.height}, what.ground);
    if (what.picture) on.put(what.place.corner(), *what.picture, {.area = what.place.area()});
    paint(on, what.strokes);
}

std::string save_pdf(const view& what) {
    // Converts to 0.01 mm, rounded to the nearest. Adding 0.5 is enough because save_picture() has
    // refused empty areas.
    const auto length = [](int units) { return static_cast<int>(units * per_pixel + 0.5); };
    std::string file;
    const auto job = draw::print_job::open(
        u"",
        {.bytes = &file, .width = length(what.area.width), .height = length(what.area.height), .units = 96});
    if (!job) return {};
    paint_view(job->page(), what);
    // The bytes count as complete after close() has succeeded.
    return job->close() ? file : std::string();
}

}  // namespace

std::string save_picture(const view& what, picture_format as) {
    // Also keeps the scale below from dividing by zero.
    if (what.area.empty()) return {};
    if (as == picture_format::pdf) return save_pdf(what);
    const draw::size pixels = what.pixels.empty() ? what.area : what.pixels;
    const bool is_png = as == picture_format::png;
    // Formats other than PNG start out white, so a transparent ground shows as white there.
    draw::picture sheet(pixels, is_png ? draw::transparent : draw::white);
    {
        draw::painter on(sheet);
        // An area of 200 by 100 in 400 by 100 pixels is scaled by 2 and 1, so the sheet may be
        // distorted.
        const auto stretched =
            on.scale(double(pixels.width) / what.area.width, double(pixels.height) / what.area.height);
        paint_view(on, what);
    }
    if (is_png) {
        const std::vector<std::byte> bytes = draw::write_picture(sheet);
        return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
    }
    return draw::encode_picture(sheet, as == picture_format::bmp    ? "bmp"
                                       : as == picture_format::jpeg ? "jpeg"
                                                                    : "tiff");
}

}  // namespace ink
