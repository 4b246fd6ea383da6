// Draws pictures. On pixels, they are scaled if needed and copied; on paper cairo draws them.
#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <string>
#include <utility>

#include "draw/jpeg.h"
#include "draw/painterstate.h"
#include "draw/pixels.h"

namespace draw {

namespace {

// The pixels of a picture, or a changed copy of them.
struct pixel_block {
    // Either a view of the picture's pixels, which must then outlive the block, or a view of
    // `own`. Moving a block keeps the view valid, because the vector's memory moves along; a copy
    // would still look into the vector of the first block.
    std::span<const std::uint32_t> pixels;
    size area;
    std::vector<std::uint32_t> own;
    picture::file photograph;  // the JPEG file with the same pixels, or null

    pixel_block(std::span<const std::uint32_t> from, size s) : pixels(from), area(s) {}
    pixel_block(std::vector<std::uint32_t> made, size s) : area(s), own(std::move(made)) { pixels = own; }
};

// The weights add up to 1000, and 500 rounds: opaque red gives (255 * 299 + 500) / 1000 = 76 in
// all three colours. Premultiplied colours are not above their alpha, so neither is their weighted
// mean, and the result stays premultiplied.
std::uint32_t greyed(std::uint32_t pixel) {
    const std::uint32_t grey =
        ((pixel >> 16 & 255) * 299 + (pixel >> 8 & 255) * 587 + (pixel & 255) * 114 + 500) / 1000;
    return (pixel & 0xFF000000) | grey * 0x010101;
}

// Returns the wanted part of a picture at its own size, changed as the options ask.
pixel_block chosen(const picture& from, const rectangle& part, const picture_options& options) {
    const std::span<const std::uint32_t> pixels =
        from.pixels(std::clamp(options.frame, 0, from.frames() - 1));
    // From percent to a share of 255, rounded down: 0 gives 255, 50 gives 127 and 100 gives 0.
    const std::uint32_t share = (100 - std::clamp(options.transparency, 0, 100)) * 255 / 100;
    const std::size_t width = from.area().width;
    // Unchanged rows of full width lie one after another in the picture, so a view is enough. A
    // narrower part has gaps between its rows and must be copied.
    if (!options.mirrored && !options.key && !options.grey && share == 255 &&
        part.width() == from.area().width) {
        pixel_block whole_rows(pixels.subspan(part.top * width, part.height() * width), part.area());
        // The file holds the entire picture, so it can stand only for all of the pixels, and only
        // while they are unchanged.
        if (part.area() == from.area()) whole_rows.photograph = from.photograph();
        return whole_rows;
    }

    std::vector<std::uint32_t> own;
    own.reserve(static_cast<std::size_t>(part.width()) * part.height());
    for (int y = part.top; y < part.bottom; ++y) {
        const std::uint32_t* const row = pixels.data() + y * width;
        own.insert(own.end(), row + part.left, row + part.right);
        // Reverses just the row that was appended last.
        if (options.mirrored) std::reverse(own.end() - part.width(), own.end());
    }
    if (options.key) {
        // Must come before greying and fading, which change the colours that are compared. Only
        // opaque pixels of exactly this colour match; they become transparent.
        const std::uint32_t key = options.key->with_alpha(255).pixel();
        std::replace(own.begin(), own.end(), key, std::uint32_t{0});
    }
    if (options.grey || share < 255)
        for (std::uint32_t& pixel : own) {
            if (options.grey) pixel = greyed(pixel);
            if (share < 255) pixel = part_of(pixel, share);
        }
    return {std::move(own), part.area()};
}

// Blends a block that already has its final size, with `at` in device pixels. visible() keeps to
// the rectangle of the block, so the indexes below stay inside it.
void lay(painter::state& s, const pixel_block& block, point at) {
    s.visible(rectangle::at(at, block.area), [&](const rectangle& part) {
        for (int y = part.top; y < part.bottom; ++y) {
            std::uint32_t* const row = s.target().row(y);
            const std::uint32_t* const from =
                &block.pixels[static_cast<std::size_t>(y - at.y) * block.area.width];
            for (int x = part.left; x < part.right; ++x)
                if (from[x - at.x]) row[x] = over(row[x], from[x - at.x]);
        }
    });
}

// Gives the pixels a name, so that a PDF stores a picture only once, on however many pages it is drawn.
void name_by_content(cairo_surface_t* surface, const pixel_block& block) {
    // The name is made from the pixels as they are drawn, so equal pictures share it even if they
    // were loaded separately, while a greyed or faded copy gets another. Width and byte count also
    // settle the height.
    const std::string_view bytes(reinterpret_cast<const char*>(block.pixels.data()),
                                 block.pixels.size_bytes());
    const std::string name = std::to_string(std::hash<std::string_view>()(bytes)) + ' ' +
                             std::to_string(block.area.width) + ' ' + std::to_string(bytes.size());
    // On success cairo owns the copy and frees it later; on failure it stays ours and is freed
    // here. Without memory for it the picture merely goes unnamed.
    auto* const copy = reinterpret_cast<unsigned char*>(strdup(name.c_str()));
    if (copy && CAIRO(surface_set_mime_data)(surface, CAIRO_MIME_TYPE_UNIQUE_ID, copy, name.size(), std::free,
                                             copy) != CAIRO_STATUS_SUCCESS)
        std::free(copy);
}

// Stores the JPEG file in the PDF: the pixels would take ten times as much.
void give_file(cairo_surface_t* surface, const picture::file& photograph) {
    // Cairo keeps the pointer to the bytes and does not copy them, so a copy of the handle stays
    // with the surface until cairo calls `free`. If cairo refuses, that call never comes and has
    // to be made here.
    auto* const held = new picture::file(photograph);
    const auto free = [](void* its) { delete static_cast<picture::file*>(its); };
    const auto* const bytes = reinterpret_cast<const unsigned char*>(photograph->data());
    if (CAIRO(surface_set_mime_data)(surface, CAIRO_MIME_TYPE_JPEG, bytes, photograph->size(), free, held) !=
        CAIRO_STATUS_SUCCESS)
        free(held);
}

// Turns pixels back as their JPEG file has them, since a PDF gets both; turn() turns the axes instead.
pixel_block stored_in_file(const pixel_block& upright, const turning& how) {
    // For a quarter turn the sides change places, so an upright block of 30 by 40 becomes 40 by
    // 30; the number of pixels is the same.
    const turning back = how.back();
    std::vector<std::uint32_t> turned(upright.pixels.size());
    turn_pixels(upright.pixels, upright.area, back, turned);
    pixel_block stored(std::move(turned), back.area_of(upright.area));
    stored.photograph = upright.photograph;
    return stored;
}

// Leads from positions in the stored pixels to upright ones. An axis that runs backwards would end
// up below 0, so it is shifted by the upright size: if across is -y and the upright width 30, y
// from 0 to 30 gives 0 to -30, and with the shift 30 to 0.
void turn(cairo_t* c, const turning& how, size upright) {
    const int left = how.across_by_x + how.across_by_y < 0 ? upright.width : 0,
              top = how.down_by_x + how.down_by_y < 0 ? upright.height : 0;
    cairo_matrix_t by;
    CAIRO(matrix_init)(&by, how.across_by_x, how.down_by_x, how.across_by_y, how.down_by_y, left, top);
    CAIRO(transform)(c, &by);
}

// Expects axes on which a pixel of the block is one unit and the block begins at the origin. It
// calls context() again, which keeps such axes only at a level that cairo draws alone.
void fill_with(painter::state& s, const pixel_block& block) {
    cairo_t* const c = s.context();
    cairo_surface_t* const pixels = surface_of(block.pixels, block.area);
    if (s.paper) name_by_content(pixels, block);
    if (s.paper && block.photograph) give_file(pixels, block.photograph);
    CAIRO(set_source_surface)(c, pixels, 0, 0);
    CAIRO(surface_destroy)(pixels);
    // Without this the edges of scaled pictures fade. A PDF would store another picture for it.
    if (!s.paper) CAIRO(pattern_set_extend)(CAIRO(get_source)(c), CAIRO_EXTEND_PAD);
    // The rectangle is exactly the block, so the extended edge pixels serve only for smoothing and
    // are not drawn around it.
    CAIRO(rectangle)(c, 0, 0, block.area.width, block.area.height);
    CAIRO(fill)(c);
}

// Takes `to` in the painter's units and may be called only while by_cairo() holds, since context()
// would otherwise reset the axes set here before fill_with() draws.
void lay_by_cairo(painter::state& s, const pixel_block& block, const rectangle& to) {
    cairo_t* const c = s.context();
    CAIRO(save)(c);
    CAIRO(translate)(c, to.left, to.top);
    // Units for each pixel: 300 pixels across 100 units give a third.
    const double across = static_cast<double>(to.width()) / block.area.width,
                 down = static_cast<double>(to.height()) / block.area.height;
    CAIRO(scale)(c, across, down);
    const turning how = s.paper && block.photograph ? turning_of(*block.photograph) : turning();
    if (how.moves()) {
        // Transformations added later apply to the pixels first, so the stored pixels are turned
        // upright before they are scaled and moved.
        turn(c, how, block.area);
        fill_with(s, stored_in_file(block, how));
    } else {
        fill_with(s, block);
    }
    CAIRO(restore)(c);
}

// Which old pixels a new one covers, and the weight of each.
struct share {
    // The weights in `parts` belong to consecutive old pixels from this one on.
    int first;
    std::vector<float> parts;
};
// The weights fall evenly from the middle of the new pixel to 0 at `reach`. From 2 pixels to 4,
// step is 0.5 and reach 1: new pixel 1 has its middle at 0.75 and takes 0.75 of old pixel 0 and
// 0.25 of old pixel 1. Both lengths must be at least 1.
std::vector<share> shares(int from, int wanted) {
    std::vector<share> all(wanted);
    const double step = static_cast<double>(from) / wanted;
    // Reducing widens the reach to `step`, so that no old pixel is skipped; enlarging needs at
    // least 1 to reach the neighbour.
    const double reach = std::max(1.0, step);
    for (int i = 0; i < wanted; ++i) {
        const double middle = (i + 0.5) * step;
        const int first = std::max(0, static_cast<int>(std::floor(middle - reach)));
        const int last = std::min(from - 1, static_cast<int>(std::floor(middle + reach)));
        all[i].first = first;
        double sum = 0;
        for (int k = first; k <= last; ++k) {
            const double part = std::max(0.0, 1 - std::abs(k + 0.5 - middle) / reach);
            all[i].parts.push_back(static_cast<float>(part));
            sum += part;
        }
        // At the border some of the old pixels are missing. Dividing by the sum makes the weights
        // add up to 1 again, so the edges do not darken. The sum is above 0, as some old middle is
        // at most half a pixel away.
        for (float& part : all[i].parts) part = static_cast<float>(part / sum);
    }
    return all;
}

// The four parts of a pixel.
using parts = std::array<float, 4>;

// First of two passes: changes only the width and keeps the height. The results stay fractions, so
// that rounding happens once, at the end of scaled(). Premultiplied parts can be averaged
// separately without transparent pixels tinting the result.
std::vector<parts> scaled_across(std::span<const std::uint32_t> pixels, size area, int width) {
    const std::vector<share> across = shares(area.width, width);
    std::vector<parts> rows(static_cast<std::size_t>(width) * area.height);
    for (int y = 0; y < area.height; ++y)
        for (int x = 0; x < width; ++x) {
            const std::uint32_t* from = &pixels[static_cast<std::size_t>(y) * area.width + across[x].first];
            parts sum{};
            for (const float part : across[x].parts) {
                for (int i = 0; i < 4; ++i) sum[i] += part * static_cast<float>(*from >> i * 8 & 255);
                ++from;
            }
            rows[static_cast<std::size_t>(y) * width + x] = sum;
        }
    return rows;
}

}  // namespace

// Each new pixel is the weighted mean of the old pixels that it covers; a larger picture is interpolated
// between the middles of the old pixels.
std::vector<std::uint32_t> scaled(std::span<const std::uint32_t> pixels, size area, size to) {
    if (area == to) return {pixels.begin(), pixels.end()};
    const std::vector<parts> rows = scaled_across(pixels, area, to.width);
    const std::vector<share> down = shares(area.height, to.height);
    std::vector<std::uint32_t> result(static_cast<std::size_t>(to.width) * to.height);
    for (int y = 0; y < to.height; ++y)
        for (int x = 0; x < to.width; ++x) {
            // Walks down one column of the rows that scaled_across() made, hence the steps of
            // `to.width`.
            const parts* from = &rows[static_cast<std::size_t>(down[y].first) * to.width + x];
            parts sum{};
            for (const float part : down[y].parts) {
                for (int i = 0; i < 4; ++i) sum[i] += part * (*from)[i];
                from += to.width;
            }
            std::uint32_t& pixel = result[static_cast<std::size_t>(y) * to.width + x];
            // The weights add up to 1, so a part stays within 255 and does not spill into the next
            // one; 0.5 rounds it.
            for (int i = 0; i < 4; ++i) pixel |= static_cast<std::uint32_t>(sum[i] + 0.5F) << i * 8;
        }
    return result;
}

// Works out the target in units, picks the best size of the picture, takes the wanted part from it
// with chosen(), and then copies, scales or leaves the drawing to cairo.
void painter::put(point at, const picture& source, const picture_options& options) {
    state& s = *state_;
    if (options.transparency >= 100 || source.area().empty()) return;
    const rectangle all = rectangle::at({}, source.area());
    // What lies outside the picture is cut off; the rest still fills the whole of `options.area`,
    // if one is given.
    const rectangle part = options.part == rectangle{} ? all : options.part & all;
    if (part.empty()) return;
    size wanted = options.area;
    if (wanted == size{})
        wanted = {static_cast<int>(std::lround(part.width() * s.now().dot)),
                  static_cast<int>(std::lround(part.height() * s.now().dot))};
    const rectangle to = rectangle::at(at, wanted);
    if (to.empty()) return;
    // Saves the copying and scaling of what cannot be seen. When cairo draws alone, the level does
    // not hold the transformation, so device() cannot tell.
    if (!s.by_cairo() && (s.device(to) & s.now().clip).empty()) return;

    // Finds how long the whole is if a part of length `of` becomes `length`: 16 of 64 pixels drawn
    // 32 wide mean 128 for the whole. Below it also converts positions between two sizes of the
    // picture.
    const auto as_whole = [](int length, int of, int all_of) {
        return static_cast<int>(std::lround(static_cast<double>(length) * all_of / of));
    };
    // An icon may have been drawn for this very size. For paper the largest one is taken.
    size shown{INT_MAX, INT_MAX};
    if (!s.by_cairo())
        shown = {as_whole(s.device(to).width(), part.width(), all.right),
                 as_whole(s.device(to).height(), part.height(), all.bottom)};
    const picture& best = source.for_size(shown);
    const auto across = [&](int x) { return as_whole(x, all.right, best.area().width); };
    const auto down = [&](int y) { return as_whole(y, all.bottom, best.area().height); };
    // The chosen picture may have another size than `source`, so the edges are converted: 16 to 32
    // of 64 become 32 to 64 of 128. In a much smaller picture a narrow part can round to nothing.
    const rectangle best_part{across(part.left), down(part.top), across(part.right), down(part.bottom)};
    if (best_part.empty()) return;
    // Done before scaling, which would mix the key colour with its neighbours so that it no longer
    // matched.
    const pixel_block block = chosen(best, best_part, options);
    if (s.by_cairo()) return lay_by_cairo(s, block, to);
    const rectangle device = s.device(to);
    if (device.empty()) return;
    if (block.area != device.area()) {
        // With a clip 1000 pixels wide the limit is 2064. Below it the whole picture is scaled,
        // even the hidden parts.
        if (device.width() > 2 * s.now().clip.width() + 64 ||
            device.height() > 2 * s.now().clip.height() + 64) {
            // The picture is much larger than its visible part, so cairo scales only that.
            const scope now = turn(0);
            // The turn by 0 degrees leaves the axes as they are but gives lay_by_cairo() the level
            // it needs, one where cairo draws alone. The scope ends only after the drawing.
            return lay_by_cairo(s, block, to);
        }
        return lay(s, {scaled(block.pixels, block.area, device.area()), device.area()}, device.corner());
    }
    lay(s, block, device.corner());
}

void painter::fill_where(const picture& mask, bool black_parts, point at, const brush& with) {
    state& s = *state_;
    if (!with.fills() || mask.area().empty()) return;
    const std::span<const std::uint32_t> pixels = mask.pixels();
    const auto taken = [&](std::uint32_t pixel) {
        // The green part alone decides between black and white. Pixels with an alpha below 128 are
        // not taken in either case.
        return pixel >> 24 >= 128 && ((pixel >> 8 & 255) < 128) == black_parts;
    };
    const size area = mask.area();
    if (s.by_cairo()) {
        std::vector<std::uint32_t> cover(pixels.size());
        std::transform(pixels.begin(), pixels.end(), cover.begin(),
                       [&](std::uint32_t pixel) { return taken(pixel) ? 0xFF000000 : 0; });
        cairo_t* const c = s.context();
        cairo_surface_t* const surface = surface_of(cover, area);
        // Set before the axes are moved to the mask, so that a pattern starts at the painter's
        // origin, as it does on pixels.
        s.set_source(c, with);
        CAIRO(save)(c);
        CAIRO(translate)(c, at.x, at.y);
        CAIRO(scale)(c, s.now().dot, s.now().dot);
        CAIRO(mask_surface)(c, surface, 0, 0);
        CAIRO(restore)(c);
        CAIRO(surface_destroy)(surface);
        return;
    }
    const fill_source source = s.source_of(with);
    const rectangle to = s.device(rectangle::at(at, area));
    s.visible(to, [&](const rectangle& part) {
        for (int y = part.top; y < part.bottom; ++y) {
            std::uint32_t* const row = s.target().row(y);
            // Takes the nearest mask row above: with 16 rows shown on 24, row 23 gives 23 * 16 /
            // 24 = 15, the last. The quotient stays below `area.height`, because visible() keeps y
            // inside `to`, and 64 bits hold the product.
            const std::size_t from =
                static_cast<std::size_t>(static_cast<std::int64_t>(y - to.top) * area.height / to.height()) *
                area.width;
            for (int x = part.left; x < part.right; ++x)
                if (taken(pixels[from + static_cast<std::int64_t>(x - to.left) * area.width / to.width()]))
                    row[x] = over(row[x], source.at(x, y));
        }
    });
}

}  // namespace draw
