// One font file at all sizes: its glyphs, their widths and their pictures.
//
// A typeface lives as long as the process; few files are ever used. Its glyphs are drawn once for each size
// in pixels and kept in a strike.
#pragma once

#include <compare>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

struct _FcPattern;
struct FT_FaceRec_;

namespace draw {

enum class glyph_kind : std::uint8_t {
    grey,      // a byte for each pixel: how much of it the letter covers
    triple,    // three such bytes, for the red, green and blue part of the pixel
    coloured,  // premultiplied ARGB
};

struct glyph_picture {
    int left = 0, top = 0;  // of the upper left pixel, from the glyph's origin; y grows downwards
    int width = 0, height = 0;
    glyph_kind kind = glyph_kind::grey;
    std::vector<std::uint8_t> bytes;
};

// The em in 64ths of a pixel.
struct glyph_size {
    std::int32_t x, y;

    friend auto operator<=>(const glyph_size&, const glyph_size&) = default;
};

class typeface;

class strike {
  public:
    static constexpr unsigned phases = 4;  // positions inside a pixel where a glyph may start

    strike(const typeface& face, glyph_size size) : face_(face), size_(size) {}

    const glyph_picture& picture(std::uint32_t glyph, unsigned phase) const;

  private:
    const typeface& face_;
    const glyph_size size_;
    mutable std::mutex lock_;
    mutable std::unordered_map<std::uint32_t, std::unique_ptr<const glyph_picture>> pictures_;
};

class typeface {
  public:
    // Returns the font that fontconfig has chosen, hinted as the pattern says; null for an unreadable file.
    static const typeface* of_pattern(_FcPattern*);

    std::uint32_t glyph(char32_t letter) const;  // 0: the letter is not in this font
    double advance(std::uint32_t glyph) const;   // width in parts of the em, unhinted
    double ascent() const { return ascent_; }    // in parts of the em, as all that follow
    double descent() const { return descent_; }
    double gap() const { return gap_; }                      // between two lines
    double average_width() const { return average_width_; }  // of usual English text
    double underline() const { return underline_; }          // distance below the baseline
    double underline_height() const { return underline_height_; }
    bool has_plain_outlines() const;  // has neither bitmaps nor colours
    const std::string& family() const { return family_; }
    bool same_file(const typeface& other) const { return file_ == other.file_; }
    _FcPattern* pattern() const { return pattern_; }

    std::shared_ptr<const strike> at_size(glyph_size) const;

  private:
    friend class strike;
    typeface() = default;
    bool render(std::uint32_t glyph, glyph_size, unsigned phase) const;  // draws into face_; needs the lock
    std::unique_ptr<glyph_picture> draw(std::uint32_t glyph, glyph_size, unsigned phase) const;
    void read_measures();

    mutable std::mutex lock_;  // for face_, which only one thread at a time may use
    FT_FaceRec_* face_ = nullptr;
    mutable glyph_size prepared_{};  // the size that face_ is set to
    _FcPattern* pattern_ = nullptr;
    std::string family_;
    std::pair<std::string, int> file_;  // its path, and the number of the font in it
    std::int32_t load_flags_ = 0;
    int render_mode_ = 0;
    bool embolden_ = false, blue_first_ = false;
    double slant_ = 0;
    double ascent_ = 0, descent_ = 0, gap_ = 0, average_width_ = 0, underline_ = 0, underline_height_ = 0;
};

}  // namespace draw
