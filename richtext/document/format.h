// Formats of letters and paragraphs. Lengths are in units of 7,200 to the inch: a point has 100, a twip 5.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "draw/colour.h"

namespace rich_text {

inline constexpr std::int32_t units_per_inch = 7200, units_per_point = 100, units_per_twip = 5;
inline constexpr std::int32_t units_per_pixel = units_per_inch / 96;

// A font name that many formats share.
class face_name {
  public:
    face_name() = default;
    explicit face_name(std::u16string_view name) : text_(std::make_shared<const std::u16string>(name)) {}

    std::u16string_view text() const { return text_ ? std::u16string_view(*text_) : std::u16string_view(); }
    friend bool operator==(const face_name& a, const face_name& b) {
        return a.text_ == b.text_ || a.text() == b.text();
    }

  private:
    std::shared_ptr<const std::u16string> text_;
};

// The bytes of a picture file that many insets share.
class shared_bytes {
  public:
    shared_bytes() = default;
    explicit shared_bytes(std::string bytes)
        : bytes_(std::make_shared<const std::string>(std::move(bytes))) {}

    std::string_view view() const { return bytes_ ? std::string_view(*bytes_) : std::string_view(); }
    const char* data() const { return view().data(); }
    std::size_t size() const { return view().size(); }
    bool empty() const { return view().empty(); }
    const char* begin() const { return data(); }
    const char* end() const { return data() + size(); }
    friend bool operator==(const shared_bytes& a, const shared_bytes& b) {
        return a.bytes_ == b.bytes_ || a.view() == b.view();
    }

  private:
    std::shared_ptr<const std::string> bytes_;
};

// A picture or page number in a text, where `inset_letter` stands for it. It never changes.
struct inset {
    enum class kind : std::uint8_t { picture, page_number, page_count };

    kind is = kind::picture;
    // The picture file, unchanged. The painter decodes it, and caches the result.
    shared_bytes bytes;
    std::int32_t width = 0, height = 0;

    friend bool operator==(const inset&, const inset&) = default;
};
inline constexpr char16_t inset_letter = u'\xFFFC';

enum class raising : std::uint8_t { none, superscript, subscript };

struct text_format {
    face_name face;
    std::shared_ptr<const rich_text::inset> inset;  // null for letters
    std::int32_t size = 12 * units_per_point;
    draw::colour colour = draw::transparent;  // transparent: the window's text colour
    draw::colour ground = draw::transparent;
    bool bold = false, italic = false, underlined = false, struck = false;
    raising raised = raising::none;

    friend bool operator==(const text_format&, const text_format&) = default;
};

enum class alignment : std::uint8_t { left, centre, right, justified };

struct tab_stop {
    enum class kind : std::uint8_t { left, centre, right, decimal };

    std::int32_t place = 0;  // from the left edge of the text, as indents are
    kind is = kind::left;
    char16_t leader = 0;  // fills the room before the place; 0 for none

    friend bool operator==(const tab_stop&, const tab_stop&) = default;
};

// Sorted by place. Paragraphs share the list until one changes its own.
class tab_stops {
  public:
    tab_stops() = default;
    tab_stops(std::initializer_list<tab_stop> all) : all_(std::make_shared<std::vector<tab_stop>>(all)) {}

    std::span<const tab_stop> view() const {
        return all_ ? std::span<const tab_stop>(*all_) : std::span<const tab_stop>();
    }
    auto begin() const { return view().begin(); }
    auto end() const { return view().end(); }
    std::size_t size() const { return view().size(); }
    const tab_stop& operator[](std::size_t stop) const { return view()[stop]; }

    std::vector<tab_stop>& change() {
        if (!all_ || all_.use_count() > 1) all_ = std::make_shared<std::vector<tab_stop>>(begin(), end());
        return *all_;
    }
    friend bool operator==(const tab_stops& a, const tab_stops& b) {
        return a.all_ == b.all_ || std::ranges::equal(a, b);
    }

  private:
    std::shared_ptr<std::vector<tab_stop>> all_;
};

struct line_spacing {
    enum class kind : std::uint8_t { percent, at_least, exact };

    kind is = kind::percent;
    std::int32_t amount = 100;  // percent, or a length

    friend bool operator==(const line_spacing&, const line_spacing&) = default;
};

struct paragraph_format {
    std::int32_t left_indent = 0, right_indent = 0;
    std::int32_t first_indent = 0;  // of the first line, added to the left one; may be negative
    std::int32_t space_before = 0, space_after = 0;
    line_spacing spacing;
    tab_stops tabs;
    rich_text::alignment alignment = rich_text::alignment::left;
    bool right_to_left = false;  // lines begin on the right; left and right keep their meaning
    bool begins_page = false;
    bool stays_with_next = false;  // on the same page

    friend bool operator==(const paragraph_format&, const paragraph_format&) = default;
};

}  // namespace rich_text
