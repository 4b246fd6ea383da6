// The header of a report: columns, their order and widths, and what lies under the pointer. It is a part of
// its list view, not a window.
#pragma once

#include <cstddef>
#include <vector>

#include "draw/painter.h"
#include "gui/controls/listview/listview.h"
#include "gui/controls/reading.h"

namespace gui {

class header_strip {
  public:
    static constexpr int none = -1;

    std::size_t count() const { return columns_.size(); }
    bool has(int column) const { return column >= 0 && column < static_cast<int>(columns_.size()); }
    list_view::column& operator[](int column) { return columns_[static_cast<std::size_t>(column)]; }
    const list_view::column& operator[](int column) const {
        return columns_[static_cast<std::size_t>(column)];
    }
    void insert(int place, list_view::column added);
    void remove(int column);
    // In the order in which they are shown.
    const std::vector<int>& shown() const { return order_; }
    void move(int column, int x);  // to the place of the column at x

    int width() const;
    struct span {
        int left, right;
    };
    span place_of(int column) const;
    struct hit {
        int column = none;
        bool edge = false;  // on its right edge, which changes the width

        friend bool operator==(const hit&, const hit&) = default;
    };
    hit at(int x) const;

    // What lies under the pointer, and what it holds.
    hit hot, held;
    int sorted = none;  // the column with the arrow of the sort order
    bool sorted_down = false;
    void paint(draw::painter& on, const draw::rectangle& place, int across, const draw::font& font,
               bool enabled, const reading& seen) const;

  private:
    std::vector<list_view::column> columns_;
    std::vector<int> order_;
};

}  // namespace gui
