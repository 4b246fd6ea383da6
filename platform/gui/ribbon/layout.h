// Where the items of a panel lie, and which panels a page has room for. This only computes: it knows no
// window, and places count from the left or, in mirrored windows, from the right.
//
// A panel has four forms, from its usual one to a single button that opens it. As a page gets narrower, its
// panels take the next form in one fixed order, so a wider page never shows less.
#pragma once

#include <functional>
#include <span>
#include <string_view>
#include <vector>

#include "gui/ribbon.h"

namespace gui::ribbon {

// What the sizes of items depend on.
struct measures {
    const ribbon::items& items;
    std::shared_ptr<const draw::font> font;
    std::function<std::shared_ptr<const draw::picture>(const std::u16string& name)> picture;
    std::function<draw::size(draw::size units)> pixels;

    int line() const { return font->height(); }
    int row() const { return std::max(24, line() + 8); }
    int row_of_tabs() const { return row() + 6; }
    int page() const { return 3 * row() + line() + 10; }
    int text_width(std::u16string_view text) const;  // ampersands only mark letters
};

enum class shape : unsigned char {
    large,  // picture above the text
    usual,  // one row
    bare    // without its text
};

// Parts of a bar that are no items.
enum : int { minimise_part = -1, more_tabs_part = -2, more_panels_part = -3 };

// An item, a part of the bar, or a panel that has become a button.
struct cell {
    int handle = 0;
    ribbon::shape shape = ribbon::shape::usual;
    draw::rectangle place, box;  // the box of a field
};

// The text of a large button: in two lines where that makes it narrower.
struct split_text {
    std::u16string_view first, second;
    int width = 0;  // with the arrow that may stand behind the second line
};
split_text split(const measures&, std::u16string_view text, bool has_arrow);

inline constexpr int arrow_width = 12, before_arrow = 4, large_picture = 32, small_picture = 16,
                     beside_text = 5;

// The picture of an item. A panel or group without one has the first picture among its items.
std::shared_ptr<const draw::picture> picture_of(const measures&, const item& which);
// The width of a button in one row.
int button_width(const measures&, const item& which, bool has_text);

// The widths of a combo box, in pixels: those that its item wants, else what its label and the usual box
// need.
struct combo_widths {
    int label = 0, box = 0;
};
combo_widths widths_of(const measures&, const item& which);

struct placed_panel {
    int handle = 0, width = 0;
    std::vector<cell> cells;  // from the panel's corner on
    std::vector<int> lines;   // between groups
    bool is_button = false;
};

enum class panel_form : unsigned char { usual, small, bare, button };
placed_panel lay_out_panel(const measures&, int panel, panel_form form);

struct page_layout {
    std::vector<placed_panel> panels;  // one beside the other
    std::vector<int> beyond;           // panels without room
};
page_layout lay_out_page(const measures&, std::span<const int> panels, int width);

struct tabs_layout {
    std::vector<cell> cells;  // from the application button to the arrow that minimises
    std::vector<int> beyond;  // categories without room
};
tabs_layout lay_out_tabs(const measures&, int width);

}  // namespace gui::ribbon
