// Draws text. On pixels, glyphs are copied from strikes, where each is drawn once for a size; on paper, and
// where text is turned, cairo draws it.
#include <cairo-ft.h>
#include <emmintrin.h>

#include <cmath>
#include <cstring>
#include <mutex>
#include <unordered_map>

#include "draw/painterstate.h"
#include "draw/pixels.h"
#include "draw/shaping.h"
#include "draw/textpieces.h"

namespace draw {

namespace {

// Returns the unrounded width of a letter that needs no shaping; 0 for a control character.
double exact_width(const scaled_font& font, std::uint32_t glyph) {
    return glyph ? font.face().advance(glyph) * font.em() * font.stretch() : 0;
}

// Places letters on paper at fractions of pixels, for even gaps. The whole text keeps its measured width.
template <typename Use>
void each_glyph_on_paper(const scaled_font& font, std::u16string_view text, int width, const Use& use) {
    const auto glyph_of = [&](char16_t unit) { return font.letters(unit).glyph[unit & 255]; };
    double exact = 0, x = 0;
    for (const char16_t unit : text) exact += exact_width(font, glyph_of(unit));
    const double stretch = exact > 0 ? width / exact : 1;
    for (const char16_t unit : text) {
        const std::uint32_t glyph = glyph_of(unit);
        if (glyph) use(font.face(), glyph, x, 0);
        x += exact_width(font, glyph) * stretch;
    }
}

// Places shaped glyphs on paper. Shaping rounds to whole units, so positions come from a much larger font.
template <typename Use>
void each_shaped_on_paper(const scaled_font& font, std::u16string_view text, bool right_to_left,
                          const Use& use) {
    constexpr int finer = 32;
    font_request request = font.request();
    request.pixels = (request.pixels ? request.pixels : 12) * finer;
    const std::shared_ptr<const draw::font> large = find_font(request);
    const auto shaped = shape(scaled_font::of(*large), text, right_to_left);
    const double width = shape(font, text, right_to_left)->width;
    const double across = shaped->width > 0 ? width / shaped->width : 1.0 / finer;
    for (const shaped_glyph& at : shaped->glyphs) use(*at.face, at.glyph, at.x * across, at.y / finer);
}

// Calls use(typeface, glyph, x, y) for each glyph of a text, from its start on the baseline.
template <typename Use>
void each_glyph(const scaled_font& font, std::u16string_view text, bool right_to_left, bool paper,
                const Use& use) {
    const int width = right_to_left ? -1 : font.plain_width(text);
    if (width >= 0 && paper) return each_glyph_on_paper(font, text, width, use);
    if (width >= 0) {
        int x = 0;
        for (const char16_t unit : text) {
            const scaled_font::page& letters = font.letters(unit);
            if (const std::uint32_t glyph = letters.glyph[unit & 255]) use(font.face(), glyph, x, 0);
            x += letters.width[unit & 255];
        }
        return;
    }
    constexpr double fine = 200;  // for larger fonts rounding to whole units hardly matters
    if (paper && font.em() < fine) return each_shaped_on_paper(font, text, right_to_left, use);
    const auto shaped = shape(font, text, right_to_left);
    for (const shaped_glyph& at : shaped->glyphs) use(*at.face, at.glyph, at.x, at.y);
}

// Light text on a dark ground looks thinner than dark text on a light one. So partly covered pixels are
// covered a little more, by this share of 256.
std::uint32_t thicker_for(const colour& ink) {
    return static_cast<std::uint32_t>(ink.brightness() * 90 / 255);
}

// Draws one colour by the cover of each pixel, four at a time, since half of a painted form is text.
class grey_ink {
  public:
    explicit grey_ink(const colour& ink)
        : ink_(_mm_unpacklo_epi8(_mm_set1_epi32(static_cast<int>(ink.pixel())), _mm_setzero_si128())),
          thicker_(_mm_set1_epi16(static_cast<short>(thicker_for(ink)))) {}

    void lay(std::uint32_t* row, const std::uint8_t* cover, int count) const {
        for (; count >= 4; row += 4, cover += 4, count -= 4) {
            std::int32_t four;
            std::memcpy(&four, cover, 4);
            if (four == 0) continue;
            __m128i* const at = reinterpret_cast<__m128i*>(row);
            _mm_storeu_si128(at, laid(_mm_loadu_si128(at), _mm_cvtsi32_si128(four)));
        }
        for (; count > 0; ++row, ++cover, --count)
            if (*cover != 0)
                *row = static_cast<std::uint32_t>(_mm_cvtsi128_si32(
                    laid(_mm_cvtsi32_si128(static_cast<int>(*row)), _mm_cvtsi32_si128(*cover))));
    }

  private:
    // All values have 16 bits: the parts of two pixels, or the covers of four.
    static __m128i times(__m128i a, __m128i b) {
        const __m128i product = _mm_add_epi16(_mm_mullo_epi16(a, b), _mm_set1_epi16(128));
        return _mm_srli_epi16(_mm_add_epi16(product, _mm_srli_epi16(product, 8)), 8);
    }

    __m128i two(__m128i below, __m128i cover) const {
        const __m128i above = times(ink_, cover);
        const __m128i alpha = _mm_shufflehi_epi16(_mm_shufflelo_epi16(above, 0xFF), 0xFF);
        return _mm_add_epi16(above, times(below, _mm_sub_epi16(_mm_set1_epi16(255), alpha)));
    }

    __m128i laid(__m128i pixels, __m128i covers) const {
        const __m128i zero = _mm_setzero_si128();
        __m128i cover = _mm_unpacklo_epi8(covers, zero);
        const __m128i partly = _mm_mullo_epi16(cover, _mm_sub_epi16(_mm_set1_epi16(255), cover));
        cover = _mm_add_epi16(cover, _mm_mulhi_epu16(partly, thicker_));
        cover = _mm_unpacklo_epi16(cover, cover);  // 0 0 1 1 2 2 3 3
        return _mm_packus_epi16(two(_mm_unpacklo_epi8(pixels, zero), _mm_unpacklo_epi32(cover, cover)),
                                two(_mm_unpackhi_epi8(pixels, zero), _mm_unpackhi_epi32(cover, cover)));
    }

    const __m128i ink_, thicker_;
};

// Whether a device position is far away from any pixel or paper.
bool is_far_away(double x, double y) {
    constexpr double limit = 1 << 24;
    return !(std::abs(x) < limit && std::abs(y) < limit);
}

class glyph_writer {
  public:
    glyph_writer(painter::state& on, const scaled_font& font, const colour& ink)
        : on_(on),
          scale_x_(on.now().scale_x),
          scale_y_(on.now().scale_y),
          ink_(ink.pixel()),
          grey_(ink),
          size_{static_cast<std::int32_t>(std::lround(font.em() * font.stretch() * scale_x_ * 64)),
                static_cast<std::int32_t>(std::lround(font.em() * scale_y_ * 64))} {}

    // Draws a glyph at a device position.
    void glyph(const typeface& face, std::uint32_t glyph, double x, double y) {
        if (is_far_away(x, y)) return;
        if (&face != face_) {
            face_ = &face;
            strike_ = face.at_size(size_);
        }
        const int quarters = static_cast<int>(std::floor(x * strike::phases + 0.5));
        const int whole = quarters >> 2;
        const glyph_picture& picture = strike_->picture(glyph, quarters & 3);
        const int left = whole + picture.left, top = static_cast<int>(std::lround(y)) + picture.top;
        on_.visible({left, top, left + picture.width, top + picture.height},
                    [&](const rectangle& part) { copy(picture, left, top, part); });
    }

  private:
    static_assert(strike::phases == 4);

    void copy(const glyph_picture& picture, int left, int top, const rectangle& part) {
        const int width = part.width();
        for (int y = part.top; y < part.bottom; ++y) {
            std::uint32_t* const row = on_.target().row(y) + part.left;
            const std::size_t first = static_cast<std::size_t>(y - top) * picture.width + (part.left - left);
            const std::uint8_t* const bytes = picture.bytes.data();
            switch (picture.kind) {
                case glyph_kind::grey: grey_.lay(row, bytes + first, width); break;
                case glyph_kind::triple:
                    for (int x = 0; x < width; ++x) lay_triple(row[x], bytes + (first + x) * 3);
                    break;
                case glyph_kind::coloured:
                    for (int x = 0; x < width; ++x) {
                        std::uint32_t pixel;
                        std::memcpy(&pixel, bytes + (first + x) * 4, 4);
                        row[x] = over(row[x], part_of(pixel, ink_ >> 24));
                    }
            }
        }
    }

    // Gives red, green and blue their own cover if the pixel below is opaque; otherwise all get the mean.
    void lay_triple(std::uint32_t& pixel, const std::uint8_t* cover) const {
        const std::uint32_t red = cover[0], green = cover[1], blue = cover[2];
        if ((red | green | blue) == 0) return;
        if (pixel >> 24 != 255) {
            pixel = over(pixel, part_of(ink_, (red + green + blue) / 3));
            return;
        }
        const std::uint32_t alpha = ink_ >> 24;
        const auto part = [&](int shift, std::uint32_t share) {
            const std::uint32_t own = ink_ >> shift & 255, below = pixel >> shift & 255;
            return (own * share + below * (255 - alpha * share / 255) + 127) / 255 << shift;
        };
        pixel = 0xFF000000 | part(16, red) | part(8, green) | part(0, blue);
    }

    painter::state& on_;
    const double scale_x_, scale_y_;
    const std::uint32_t ink_;
    const grey_ink grey_;
    const glyph_size size_;
    const typeface* face_ = nullptr;
    std::shared_ptr<const strike> strike_;
};

// Each face is made only once, since cairo opens the file and asks fontconfig every time.
cairo_font_face_t* cairo_face_of(const typeface& face) {
    struct made_faces {
        std::mutex lock;
        std::unordered_map<const typeface*, cairo_font_face_t*> all;
    };
    static made_faces& made = *new made_faces;
    const std::scoped_lock guard(made.lock);
    cairo_font_face_t*& found = made.all[&face];
    if (!found) found = CAIRO(ft_font_face_create_for_pattern)(face.pattern());
    return found;
}

// Text that cairo draws has no hints, since its glyphs don't stand on whole pixels. Except on paper their
// outlines are filled: older versions of cairo put glyphs on whole pixels, and turned texts would look
// uneven.
class cairo_writer {
  public:
    cairo_writer(cairo_t* on, const scaled_font& font, bool paper) : on_(on), paper_(paper) {
        cairo_font_options_t* const options = CAIRO(font_options_create)();
        CAIRO(font_options_set_hint_style)(options, CAIRO_HINT_STYLE_NONE);
        CAIRO(font_options_set_hint_metrics)(options, CAIRO_HINT_METRICS_OFF);
        CAIRO(set_font_options)(on, options);
        CAIRO(font_options_destroy)(options);
        cairo_matrix_t size;
        CAIRO(matrix_init)(&size, font.em() * font.stretch(), 0, 0, font.em(), 0, 0);
        CAIRO(set_font_matrix)(on, &size);
    }
    ~cairo_writer() { flush(); }

    void glyph(const typeface& face, std::uint32_t glyph, double x, double y) {
        double device_x = x, device_y = y;
        CAIRO(user_to_device)(on_, &device_x, &device_y);
        if (is_far_away(device_x, device_y)) return;
        if (&face != face_) {
            flush();
            face_ = &face;
            CAIRO(set_font_face)(on_, cairo_face_of(face));
        }
        glyphs_.push_back({glyph, x, y});
    }

  private:
    void flush() {
        if (glyphs_.empty()) return;
        const auto count = static_cast<int>(glyphs_.size());
        if (paper_ || !face_->has_plain_outlines()) {
            CAIRO(show_glyphs)(on_, glyphs_.data(), count);
        } else {
            CAIRO(glyph_path)(on_, glyphs_.data(), count);
            CAIRO(fill)(on_);
        }
        glyphs_.clear();
    }

    cairo_t* const on_;
    const bool paper_;
    const typeface* face_ = nullptr;
    std::vector<cairo_glyph_t> glyphs_;
};

bool fits(const rectangle& area, std::u16string_view text, const font& with, const text_options& options) {
    bool fits = true;
    lay_out(area, text, with, options, [&](const text_piece& piece) {
        const int right = piece.at.x + with.width(piece.text), foot = piece.at.y + with.height();
        fits &=
            piece.at.x >= area.left && right <= area.right && piece.at.y >= area.top && foot <= area.bottom;
    });
    return fits;
}

}  // namespace

// A text on paper that fits its area is not clipped: cairo would clip at whole points close to the letters,
// and PDF readers, which round to pixels, may then cut off their tops.
void painter::write(const rectangle& area, std::u16string_view text, const font& with, colour ink,
                    const text_options& options) {
    if (text.empty() || ink.clear()) return;
    state& s = *state_;
    if (!s.by_cairo() && !options.beyond && (s.device(area) & s.now().clip).empty()) return;
    const scaled_font& font = scaled_font::of(with);
    std::optional<scope> cut;
    if (!options.beyond && !(s.paper && fits(area, text, with, options))) cut.emplace(clip(area));

    const double line_height = std::max(1.0, font.face().underline_height() * font.em());
    const auto line = [&](double left, double right, double top) {
        if (s.by_cairo()) {
            s.set_source(s.context(), ink);
            CAIRO(rectangle)(s.context(), left, top, right - left, line_height);
            CAIRO(fill)(s.context());
            return;
        }
        const int y = s.device_y(top);
        s.fill_device({s.device_x(left), y, s.device_x(right), y + s.thickness(line_height)}, ink);
    };
    const auto write_piece = [&](const text_piece& piece) {
        const double foot = piece.at.y + font.ascent();
        if (s.by_cairo()) {
            s.set_source(s.context(), ink);
            cairo_writer writer(s.context(), font, s.paper);
            each_glyph(font, piece.text, options.right_to_left, s.paper,
                       [&](const typeface& face, std::uint32_t glyph, double x, double y) {
                           writer.glyph(face, glyph, piece.at.x + x, foot + y);
                       });
        } else {
            glyph_writer writer(s, font, ink);
            const double left = piece.at.x * s.now().scale_x + s.now().x;
            const double top = s.device_y(foot);
            each_glyph(font, piece.text, options.right_to_left, false,
                       [&](const typeface& face, std::uint32_t glyph, double x, double y) {
                           writer.glyph(face, glyph, left + x * s.now().scale_x, top + y * s.now().scale_y);
                       });
        }
        const double below = std::max(1.0, font.face().underline() * font.em() - line_height / 2);
        if (piece.marked_right > piece.marked_left)
            line(piece.at.x + piece.marked_left, piece.at.x + piece.marked_right, foot + below);
        if (!font.request().underlined && !font.request().struck) return;
        const double right = piece.at.x + font.width(piece.text);
        if (font.request().underlined) line(piece.at.x, right, foot + below);
        if (font.request().struck) line(piece.at.x, right, foot - font.em() * 0.26);
    };
    lay_out(area, text, with, options, write_piece);
}

}  // namespace draw
