/*
 * Keeps the nested levels and layers of a painter and fills areas with colours, hatches and
 * repeated pictures. enter() copies the top level and leave() pops it, first putting down the
 * layer if one began there, so the two must be called in pairs. Direct fills cut the area with
 * visible() and write to the last layer. For cairo, context() supplies a context on that same
 * layer, and set_source() makes a pattern from a brush, with the tile of source_of() unless cairo
 * draws everything.
 */
#include "draw/painterstate.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <cwchar>
#include <utility>

#include "draw/pixels.h"

namespace draw {

// The body runs before `own` is freed, so cairo lets go of the pixels while they still exist. A
// layer that was moved from holds null here and frees nothing.
layer::~layer() {
    if (context) CAIRO(destroy)(context);
    if (surface) CAIRO(surface_destroy)(surface);
}

// Swapping vectors leaves their memory where it is, so `pixels` and the surface still point into
// `own` after a move, also when `layers` grows.
void layer::swap(layer& other) noexcept {
    std::swap(pixels, other.pixels);
    std::swap(stride, other.stride);
    std::swap(area, other.area);
    std::swap(own, other.own);
    std::swap(surface, other.surface);
    std::swap(context, other.context);
}

// Rounds the edges, not the size, so that rectangles that touch in units also touch in pixels: at
// scale 1.5 the units 0 to 1 and 1 to 2 become pixels 0 to 2 and 2 to 3.
rectangle painter::state::device(const rectangle& area) const {
    return {device_x(area.left), device_y(area.top), device_x(area.right), device_y(area.bottom)};
}

// Rounds down, but at least to 1: at scale 1.5 a width of 1 gives 1 and a width of 2 gives 3. The
// 0.01 saves a pixel when the product falls just short of a whole number.
int painter::state::thickness(double width) const {
    return std::max(1, static_cast<int>(std::floor(width * std::min(now().scale_x, now().scale_y) + 0.01)));
}

cairo_t* painter::state::context() {
    layer& on = target();
    if (!on.context) {
        on.surface = CAIRO(image_surface_create_for_data)(reinterpret_cast<unsigned char*>(on.pixels),
                                                          CAIRO_FORMAT_ARGB32, on.area.width(),
                                                          on.area.height(), on.stride * 4);
        // Cairo thus counts in pixels of the canvas, as row() does, although a layer may begin
        // elsewhere.
        CAIRO(surface_set_device_offset)(on.surface, -on.area.left, -on.area.top);
        on.context = CAIRO(create)(on.surface);
    }
    cairo_t* const c = on.context;
    if (by_cairo()) return c;
    CAIRO(identity_matrix)(c);
    CAIRO(reset_clip)(c);
    // For an empty clip visible() adds nothing to the path; a rectangle without area makes cairo
    // draw nowhere.
    if (now().clip.empty()) CAIRO(rectangle)(c, 0, 0, 0, 0);
    visible(now().clip, [c](const rectangle& part) {
        CAIRO(rectangle)(c, part.left, part.top, part.width(), part.height());
    });
    CAIRO(clip)(c);
    return c;
}

void painter::state::enter() {
    levels.push_back(now());
    // A level inside a faded one must not inherit its share, or leave() would end the same layer
    // twice.
    levels.back().faded = whole;
    if (by_cairo()) CAIRO(save)(context());
}

void painter::state::leave() {
    const int share = now().faded;
    if (by_cairo()) {
        cairo_t* const c = context();
        // The group was begun inside this level, so it is popped and painted before restore() ends
        // the level for cairo.
        if (share != whole) {
            CAIRO(pop_group_to_source)(c);
            CAIRO(paint_with_alpha)(c, share / 255.0);
        }
        CAIRO(restore)(c);
    } else if (share != whole) {
        end_layer(share);
    }
    levels.pop_back();
}

void painter::state::begin_layer() {
    layer made;
    made.area = now().clip;
    made.stride = made.area.width();
    // New elements are 0, which is fully transparent, so untouched places leave the canvas as it
    // is.
    made.own.resize(static_cast<std::size_t>(made.area.width()) * made.area.height());
    made.pixels = made.own.data();
    layers.push_back(std::move(made));
}

void painter::state::end_layer(int share) {
    // The layer is taken off first, so that target() below is the one beneath it. Its pixels stay
    // at the same address.
    const layer done = std::move(layers.back());
    layers.pop_back();
    const std::uint32_t* from = done.pixels;
    for (int y = done.area.top; y < done.area.bottom; ++y, from += done.stride) {
        std::uint32_t* const row = target().row(y) + done.area.left;
        for (int x = 0; x < done.area.width(); ++x)
            if (from[x]) row[x] = over(row[x], part_of(from[x], share));
    }
}

// Uses wmemset, which is several times as fast as a plain loop.
static void fill_pixels(std::uint32_t* first, int count, std::uint32_t pixel) {
    static_assert(sizeof(wchar_t) == sizeof(pixel));
    std::wmemset(reinterpret_cast<wchar_t*>(first), static_cast<wchar_t>(pixel),
                 static_cast<std::size_t>(count));
}

void painter::state::fill_device(const rectangle& area, const fill_source& source) {
    visible(area, [&](const rectangle& part) {
        for (int y = part.top; y < part.bottom; ++y) {
            std::uint32_t* const row = target().row(y);
            // Only an opaque single colour may overwrite what is there; a tile or a translucent
            // colour is blended pixel by pixel.
            if (!source.tile.empty())
                for (int x = part.left; x < part.right; ++x) row[x] = over(row[x], source.at(x, y));
            else if (source.pixel >> 24 == 255)
                fill_pixels(row + part.left, part.width(), source.pixel);
            else
                for (int x = part.left; x < part.right; ++x) row[x] = over(row[x], source.pixel);
        }
    });
}

namespace {

// Returns a square tile with sides of `distance` pixels and lines of width `thick`.
std::vector<std::uint32_t> hatched(const brush& with, int distance, int thick) {
    std::vector<std::uint32_t> tile(static_cast<std::size_t>(distance) * distance);
    const std::uint32_t ground = with.ground.pixel(), ink = over(ground, with.ink.pixel());
    for (int y = 0; y < distance; ++y) {
        for (int x = 0; x < distance; ++x) {
            const bool across = y < thick, down = x < thick;
            // Adding `distance` keeps the remainder from being negative. With distance 8 and
            // thickness 1, `falling` holds where x equals y and `rising` where x + y is 7, so both
            // diagonals go on without a break in the next tile.
            const bool falling = (x - y + distance) % distance < thick,
                       rising = (x + y + 1) % distance < thick;
            bool line = false;
            switch (with.lines) {
                case hatch::horizontal: line = across; break;
                case hatch::vertical: line = down; break;
                case hatch::falling: line = falling; break;
                case hatch::rising: line = rising; break;
                case hatch::cross: line = across || down; break;
                case hatch::diagonal_cross: line = falling || rising; break;
                case hatch::none: break;
            }
            tile[static_cast<std::size_t>(y) * distance + x] = line ? ink : ground;
        }
    }
    return tile;
}

// In units, from the start of one line to the start of the next.
constexpr int hatch_distance = 8;

}  // namespace

fill_source painter::state::source_of(const brush& with) const {
    if (!with.tile && with.lines == hatch::none) return {with.ink.pixel()};
    fill_source source;
    // The pattern hangs on the painter's origin, not on the filled area, so neighbouring areas fit
    // together.
    source.from = {device_x(0), device_y(0)};
    if (!with.tile) {
        source.width = source.height =
            std::max(2, static_cast<int>(std::lround(hatch_distance * now().scale_y)));
        source.tile = hatched(with, source.width, thickness(1));
        return source;
    }
    const size natural = with.tile->area();
    // At least 1 each way, since fill_source::at() divides by these sizes.
    const size wanted{std::max(1, static_cast<int>(std::lround(natural.width * now().scale_x))),
                      std::max(1, static_cast<int>(std::lround(natural.height * now().scale_y)))};
    const picture& best = with.tile->for_size(wanted);
    source.tile = scaled(best.pixels(), best.area(), wanted);
    source.width = wanted.width;
    source.height = wanted.height;
    return source;
}

void painter::state::set_source(cairo_t* c, const brush& with) {
    if (!with.tile && with.lines == hatch::none) {
        const colour& ink = with.ink;
        return CAIRO(set_source_rgba)(c, ink.red / 255.0, ink.green / 255.0, ink.blue / 255.0,
                                      ink.alpha / 255.0);
    }
    fill_source source;
    double finer = 1;  // pixels of the tile for each unit
    if (!by_cairo()) {
        source = source_of(with);
    } else if (with.tile) {
        const std::span<const std::uint32_t> pixels = std::as_const(*with.tile).pixels();
        source.tile.assign(pixels.begin(), pixels.end());
        source.width = with.tile->area().width;
        source.height = with.tile->area().height;
        // The matrix below leads from units to tile pixels. A pixel is `dot` units wide, hence the
        // inverse.
        finer = 1 / now().dot;
    } else {
        static constexpr int fine = 8;
        source.width = source.height = hatch_distance * fine;
        source.tile = hatched(with, source.width, fine);
        finer = fine / now().dot;
    }
    cairo_surface_t* const tile = surface_of(source.tile, {source.width, source.height});
    CAIRO(set_source_surface)(c, tile, 0, 0);
    // The pattern keeps its own reference to the surface.
    CAIRO(surface_destroy)(tile);
    cairo_pattern_t* const pattern = CAIRO(get_source)(c);
    cairo_matrix_t to_tile;
    CAIRO(matrix_init)(&to_tile, finer, 0, 0, finer, -source.from.x, -source.from.y);
    CAIRO(pattern_set_matrix)(pattern, &to_tile);
    CAIRO(pattern_set_extend)(pattern, CAIRO_EXTEND_REPEAT);
}

cairo_surface_t* surface_of(std::span<const std::uint32_t> pixels, size area) {
    cairo_surface_t* const made = CAIRO(image_surface_create)(CAIRO_FORMAT_ARGB32, area.width, area.height);
    // A failed surface has no pixels to write to. It is still returned, and the caller must
    // destroy it like any other.
    if (CAIRO(surface_status)(made) != CAIRO_STATUS_SUCCESS) return made;
    unsigned char* row = CAIRO(image_surface_get_data)(made);
    const int stride = CAIRO(image_surface_get_stride)(made);
    for (int y = 0; y < area.height; ++y, row += stride)
        std::memcpy(row, &pixels[static_cast<std::size_t>(y) * area.width], area.width * std::size_t{4});
    CAIRO(surface_mark_dirty)(made);
    return made;
}

}  // namespace draw
