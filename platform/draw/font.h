// Fonts by the names that programs use. A face that is not installed gets a replacement of the same average
// width and line height, so that a text fits where it fitted before.
//
// Fonts are shared by all threads and never change; two equal requests give the same font.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace draw {

struct font_request {
    std::u16string face;
    int pixels = 0;  // above 0: the em, below 0: the height of a line; 0: 12
    int weight = 400;
    bool italic = false, underlined = false, struck = false;
    std::uint8_t char_set = 0;          // 2: a font of symbols
    std::uint8_t pitch_and_family = 0;  // chooses a replacement when the face is unknown

    friend bool operator==(const font_request&, const font_request&) = default;
};

class font {
  public:
    virtual ~font() = default;
    font(const font&) = delete;
    font& operator=(const font&) = delete;

    const font_request& request() const { return request_; }
    int ascent() const { return ascent_; }  // from the top of a line to the baseline
    int height() const { return height_; }  // of a line
    int gap() const { return gap_; }        // which documents leave above each line
    int average_width() const { return average_width_; }
    int widest() const { return widest_; }  // width of the widest usual letter
    // Returns the width of one line; control characters have none.
    int width(std::u16string_view) const;
    // Returns the width of a text of plain letters, or below 0 when one of them needs shaping.
    int plain_width(std::u16string_view) const;

  protected:
    explicit font(const font_request& request) : request_(request) {}

    font_request request_;
    int ascent_ = 0, height_ = 0, gap_ = 0, average_width_ = 0, widest_ = 0;
};

// Never returns null.
std::shared_ptr<const font> find_font(const font_request&);
// Returns the installed faces, sorted.
std::vector<std::u16string> font_faces();

}  // namespace draw
