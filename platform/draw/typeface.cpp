#include "draw/typeface.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <array>
#include <cmath>
#include <cstring>
#include <map>

#include "draw/libraries.h"

namespace draw {

namespace {

FT_Library library() {
    static const FT_Library opened = [] {
        FT_Library made = nullptr;
        FREETYPE(Init_FreeType)(&made);
        return made;
    }();
    return opened;
}

bool flag(FcPattern* pattern, const char* name, bool usual) {
    FcBool value = usual;
    FONTCONFIG(PatternGetBool)(pattern, name, 0, &value);
    return value != FcFalse;
}

int number(FcPattern* pattern, const char* name, int usual) {
    int value = usual;
    FONTCONFIG(PatternGetInteger)(pattern, name, 0, &value);
    return value;
}

// How glyphs are loaded and drawn, as the user has chosen for the desktop.
struct rendering {
    int load_flags, mode;
    bool blue_first = false;
};
rendering rendering_of(FcPattern* pattern) {
    const int style =
        flag(pattern, FC_HINTING, true) ? number(pattern, FC_HINT_STYLE, FC_HINT_FULL) : FC_HINT_NONE;
    const int order = number(pattern, FC_RGBA, FC_RGBA_UNKNOWN);
    rendering how{FT_LOAD_DEFAULT, FT_RENDER_MODE_NORMAL};
    if (!flag(pattern, FC_ANTIALIAS, true)) {
        how = {FT_LOAD_TARGET_MONO, FT_RENDER_MODE_MONO};
    } else if (order == FC_RGBA_RGB || order == FC_RGBA_BGR) {
        how = {FT_LOAD_TARGET_LCD, FT_RENDER_MODE_LCD, order == FC_RGBA_BGR};
    }
    if (style == FC_HINT_SLIGHT && how.mode != FT_RENDER_MODE_MONO) how.load_flags = FT_LOAD_TARGET_LIGHT;
    if (style == FC_HINT_NONE) how.load_flags = FT_LOAD_NO_HINTING;
    if (flag(pattern, FC_AUTOHINT, false)) how.load_flags |= FT_LOAD_FORCE_AUTOHINT;
    if (!flag(pattern, FC_EMBEDDED_BITMAP, true)) how.load_flags |= FT_LOAD_NO_BITMAP;
    return how;
}

// Scales a coloured glyph down; each new pixel is the mean of those that it covers.
std::vector<std::uint8_t> shrunk(const FT_Bitmap& from, int width, int height) {
    std::vector<std::uint8_t> bytes(static_cast<std::size_t>(width) * height * 4);
    for (int y = 0; y < height; ++y) {
        const int top = y * from.rows / height, bottom = std::max<int>(top + 1, (y + 1) * from.rows / height);
        for (int x = 0; x < width; ++x) {
            const int left = x * from.width / width,
                      right = std::max<int>(left + 1, (x + 1) * from.width / width);
            std::array<unsigned, 4> sum{};
            for (int row = top; row < bottom; ++row) {
                const std::uint8_t* at = from.buffer + row * from.pitch + left * 4;
                for (int column = left; column < right; ++column, at += 4)
                    for (int part = 0; part < 4; ++part) sum[part] += at[part];
            }
            std::uint8_t* const to = &bytes[(static_cast<std::size_t>(y) * width + x) * 4];
            for (int part = 0; part < 4; ++part)
                to[part] = static_cast<std::uint8_t>(sum[part] / ((bottom - top) * (right - left)));
        }
    }
    return bytes;
}

void copy_grey(const FT_Bitmap& from, glyph_picture& to) {
    to.bytes.resize(static_cast<std::size_t>(to.width) * to.height);
    for (int y = 0; y < to.height; ++y) {
        const std::uint8_t* const row = from.buffer + y * from.pitch;
        std::uint8_t* const out = &to.bytes[static_cast<std::size_t>(y) * to.width];
        if (from.pixel_mode == FT_PIXEL_MODE_MONO) {
            for (int x = 0; x < to.width; ++x) out[x] = row[x / 8] >> (7 - x % 8) & 1 ? 255 : 0;
        } else {
            std::memcpy(out, row, to.width);
        }
    }
}

void copy_triple(const FT_Bitmap& from, bool blue_first, glyph_picture& to) {
    to.kind = glyph_kind::triple;
    to.bytes.resize(static_cast<std::size_t>(to.width) * to.height * 3);
    for (int y = 0; y < to.height; ++y)
        for (int x = 0; x < to.width; ++x)
            for (int part = 0; part < 3; ++part)
                to.bytes[(static_cast<std::size_t>(y) * to.width + x) * 3 + part] =
                    from.buffer[y * from.pitch + x * 3 + (blue_first ? 2 - part : part)];
}

}  // namespace

const typeface* typeface::of_pattern(FcPattern* pattern) {
    FcChar8* file = nullptr;
    if (FONTCONFIG(PatternGetString)(pattern, FC_FILE, 0, &file) != FcResultMatch) return nullptr;
    const int index = number(pattern, FC_INDEX, 0);
    const rendering how = rendering_of(pattern);
    const bool embolden = flag(pattern, FC_EMBOLDEN, false);
    FcMatrix* matrix = nullptr;
    FONTCONFIG(PatternGetMatrix)(pattern, FC_MATRIX, 0, &matrix);
    const double slant = matrix ? matrix->xy : 0;

    using key = std::tuple<std::string, int, int, int, bool, bool, double>;
    static std::mutex lock;
    static auto& opened = *new std::map<key, std::unique_ptr<typeface>>;
    const std::lock_guard hold(lock);
    std::unique_ptr<typeface>& found = opened[{reinterpret_cast<const char*>(file), index, how.load_flags,
                                               how.mode, how.blue_first, embolden, slant}];
    if (found) return found->face_ ? found.get() : nullptr;

    found.reset(new typeface);
    if (FREETYPE(New_Face)(library(), reinterpret_cast<const char*>(file), index, &found->face_) != 0) {
        found->face_ = nullptr;
        return nullptr;
    }
    if (!found->face_->charmap && found->face_->num_charmaps > 0)
        FREETYPE(Set_Charmap)(found->face_, found->face_->charmaps[0]);
    found->file_ = {reinterpret_cast<const char*>(file), index};
    FONTCONFIG(PatternReference)(pattern);
    found->pattern_ = pattern;
    FcChar8* family = nullptr;
    if (FONTCONFIG(PatternGetString)(pattern, FC_FAMILY, 0, &family) == FcResultMatch)
        found->family_ = reinterpret_cast<const char*>(family);
    found->load_flags_ = how.load_flags;
    found->render_mode_ = how.mode;
    found->blue_first_ = how.blue_first;
    found->embolden_ = embolden;
    found->slant_ = slant;
    found->read_measures();
    return found.get();
}

void typeface::read_measures() {
    const double em = face_->units_per_EM ? face_->units_per_EM : 1;
    ascent_ = face_->ascender / em;
    descent_ = -face_->descender / em;
    gap_ = std::max(0, face_->height - face_->ascender + face_->descender) / em;
    if (const auto* table = static_cast<const TT_OS2*>(FREETYPE(Get_Sfnt_Table)(face_, FT_SFNT_OS2));
        table && table->usWinAscent) {
        ascent_ = table->usWinAscent / em;
        descent_ = table->usWinDescent / em;
    }
    if (ascent_ + descent_ <= 0) ascent_ = 0.9, descent_ = 0.2;  // bitmap fonts have no such measures
    underline_ = -face_->underline_position / em;
    underline_height_ = face_->underline_thickness / em;
    if (underline_height_ <= 0) underline_ = 0.1, underline_height_ = 0.06;

    // How often letters occur in a thousand of English text; the last ones are the space and capitals.
    static constexpr struct {
        char letter;
        int often;
    } usual[] = {{'a', 64}, {'b', 14}, {'c', 27},  {'d', 35}, {'e', 100}, {'f', 20}, {'g', 14}, {'h', 42},
                 {'i', 63}, {'j', 3},  {'k', 6},   {'l', 35}, {'m', 20},  {'n', 56}, {'o', 56}, {'p', 17},
                 {'q', 4},  {'r', 49}, {'s', 56},  {'t', 71}, {'u', 31},  {'v', 10}, {'w', 18}, {'x', 3},
                 {'y', 18}, {'z', 2},  {' ', 166}, {'S', 6},  {'A', 6},   {'M', 6}};
    double sum = 0;
    int count = 0;
    for (const auto& [letter, often] : usual) {
        sum += advance(glyph(static_cast<char32_t>(letter))) * often;
        count += often;
    }
    average_width_ = sum / count;
}

std::uint32_t typeface::glyph(char32_t letter) const {
    const std::lock_guard hold(lock_);
    const std::uint32_t found = FREETYPE(Get_Char_Index)(face_, letter);
    // Symbol fonts have their letters from 0xF000 on.
    return found || letter > 0xFF ? found : FREETYPE(Get_Char_Index)(face_, 0xF000 + letter);
}

bool typeface::has_plain_outlines() const { return FT_IS_SCALABLE(face_) && !FT_HAS_COLOR(face_); }

double typeface::advance(std::uint32_t glyph) const {
    const std::lock_guard hold(lock_);
    FT_Fixed units = 0;
    if (!FT_IS_SCALABLE(face_) || FREETYPE(Get_Advance)(face_, glyph, FT_LOAD_NO_SCALE, &units) != 0)
        return 0.5;
    return static_cast<double>(units) / face_->units_per_EM + (embolden_ ? 1.0 / 24 : 0);
}

bool typeface::render(std::uint32_t glyph, glyph_size size, unsigned phase) const {
    int flags = load_flags_;
    if (FT_IS_SCALABLE(face_)) {
        // Set_Char_Size makes FreeType prepare the hints anew, so it is called only for another size.
        if (size != prepared_ && FREETYPE(Set_Char_Size)(face_, size.x, size.y, 72, 72) != 0) return false;
        prepared_ = size;
    } else {
        if (face_->num_fixed_sizes == 0 || FREETYPE(Select_Size)(face_, 0) != 0) return false;
    }
    if (FT_HAS_COLOR(face_)) flags |= FT_LOAD_COLOR;
    if (FREETYPE(Load_Glyph)(face_, glyph, flags) != 0 &&
        FREETYPE(Load_Glyph)(face_, glyph, FT_LOAD_NO_HINTING) != 0)
        return false;

    FT_GlyphSlot slot = face_->glyph;
    if (slot->format == FT_GLYPH_FORMAT_OUTLINE) {
        if (embolden_) FREETYPE(Outline_Embolden)(&slot->outline, size.y / 24);
        if (slant_ != 0) {
            const FT_Matrix lean{0x10000, static_cast<FT_Fixed>(slant_ * 0x10000), 0, 0x10000};
            FREETYPE(Outline_Transform)(&slot->outline, &lean);
        }
        FREETYPE(Outline_Translate)(&slot->outline, phase * 64 / strike::phases, 0);
    }
    return FREETYPE(Render_Glyph)(slot, static_cast<FT_Render_Mode>(render_mode_)) == 0;
}

std::unique_ptr<glyph_picture> typeface::draw(std::uint32_t glyph, glyph_size size, unsigned phase) const {
    auto made = std::make_unique<glyph_picture>();
    const std::lock_guard hold(lock_);
    if (!render(glyph, size, phase)) return made;
    const FT_GlyphSlot slot = face_->glyph;
    const FT_Bitmap& bitmap = slot->bitmap;
    made->left = slot->bitmap_left;
    made->top = -slot->bitmap_top;
    made->width = bitmap.width;
    made->height = bitmap.rows;
    if (!bitmap.width || !bitmap.rows) return made;
    switch (bitmap.pixel_mode) {
        case FT_PIXEL_MODE_LCD:
            made->width /= 3;
            copy_triple(bitmap, blue_first_, *made);
            break;
        case FT_PIXEL_MODE_BGRA: {
            // Coloured glyphs are bitmaps of one size, which are scaled here.
            const double share =
                static_cast<double>(size.y) / std::max<FT_Pos>(face_->size->metrics.y_ppem * 64, 1);
            made->kind = glyph_kind::coloured;
            made->left = static_cast<int>(std::lround(made->left * share));
            made->top = static_cast<int>(std::lround(made->top * share));
            made->width = std::max(1, static_cast<int>(std::lround(bitmap.width * share)));
            made->height = std::max(1, static_cast<int>(std::lround(bitmap.rows * share)));
            made->bytes = shrunk(bitmap, made->width, made->height);
            break;
        }
        case FT_PIXEL_MODE_MONO:
        case FT_PIXEL_MODE_GRAY: copy_grey(bitmap, *made); break;
        default: made->width = made->height = 0;
    }
    return made;
}

std::shared_ptr<const strike> typeface::at_size(glyph_size size) const {
    constexpr std::size_t most = 48;  // of all typefaces; zooming a view needs many for a short time
    static std::mutex lock;
    static auto& strikes =
        *new std::map<std::pair<const typeface*, glyph_size>, std::shared_ptr<const strike>>;
    const std::lock_guard hold(lock);
    if (strikes.size() == most && !strikes.contains({this, size})) strikes.clear();
    std::shared_ptr<const strike>& found = strikes[{this, size}];
    if (!found) found = std::make_shared<strike>(*this, size);
    return found;
}

const glyph_picture& strike::picture(std::uint32_t glyph, unsigned phase) const {
    const std::lock_guard hold(lock_);
    std::unique_ptr<const glyph_picture>& found = pictures_[glyph * phases + phase];
    if (!found) found = face_.draw(glyph, size_, phase);
    return *found;
}

}  // namespace draw
