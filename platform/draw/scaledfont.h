// The implementation of all fonts: a typeface at one size, with a table of glyphs and whole-pixel widths for
// the letters that need no shaping. The table is filled in pages of 256 letters; reading it takes no lock.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <string_view>

#include "draw/font.h"
#include "draw/typeface.h"

namespace draw {

class scaled_font final : public font {
  public:
    struct page {
        std::array<std::uint16_t, 256> glyph;  // 0: no glyph, as for control characters
        std::array<std::int16_t, 256> width;   // below 0: the letter must be shaped, or is in another font
    };
    // For the replacement of a missing face: the line height of that face, in parts of the em, and the factor
    // that makes the letters as wide as they were there.
    struct measures {
        double ascent = 0, descent = 0;  // 0: those of the typeface
        double stretch = 1;
    };

    scaled_font(const font_request&, const typeface&, const measures&);
    ~scaled_font() override;

    static const scaled_font& of(const font& any) { return static_cast<const scaled_font&>(any); }

    const typeface& face() const { return face_; }
    double em() const { return em_; }
    double stretch() const { return stretch_; }       // factor for the widths of the letters
    std::uint64_t serial() const { return serial_; }  // identifies this font; never used for another

    const page& letters(char16_t unit) const {
        const page* const found = pages_[unit >> 8].load(std::memory_order_acquire);
        return found ? *found : make_page(unit >> 8);
    }
    // Returns below 0 when a letter needs shaping.
    int plain_width(std::u16string_view text) const {
        int sum = 0;
        for (const char16_t unit : text) {
            const int width = letters(unit).width[unit & 255];
            if (width < 0) return -1;
            sum += width;
        }
        return sum;
    }

  private:
    const page& make_page(unsigned high) const;

    const typeface& face_;
    const std::uint64_t serial_;
    double em_ = 0, stretch_ = 1;
    mutable std::array<std::atomic<const page*>, 256> pages_{};
};

}  // namespace draw
