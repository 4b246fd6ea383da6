// How a Gridlet looks in windows and on paper: its layout, the texts of its items, and the mark of the
// current row. It refers to the Gridlet, so its owner must keep that alive.
#pragma once

#include "gridlet/definition/shown.h"
#include "gridlet/operations/children.h"
#include "gridlet/operations/grouptree.h"
#include "gridletgraph.h"
#include "layout.h"
#include "richtext.h"

namespace gridlet {

class item_kind;

// Whether the text is RTF, and not plain.
inline bool is_formatted(std::u16string_view stored) { return stored.starts_with(u"{\\rtf"); }

class looks {
  public:
    looks(contents& of, group_tree& groups, children& offered)
        : of_(of), groups_(groups), offered_(offered), layout_(*this) {}

    contents& of() const { return of_; }
    group_tree& groups() const { return groups_; }
    children& offered() const { return offered_; }
    gridlet::layout& layout() { return layout_; }

    // Two versions are equal as long as everything looks the same.
    struct version {
        contents::version of;
        std::uint64_t groups = 0, marks = 0, children = 0;

        bool operator==(const version&) const = default;
    };
    version now() const { return {of_.now(), groups_.version(), marks_, offered_.version()}; }

    const row_mark& mark() const { return mark_; }
    void mark_current_row(const row_mark& mark);
    void rows_are_marked() { ++marks_; }

    // The text that people read in an element. Row 0 stands for a band without rows.
    std::u16string text_in_band(const element_place& shown, std::int32_t row);
    std::u16string text_of(const element& column, const value& item);
    // Whether an item that was copied with its text means the same here. A value with a name must show the
    // same text, since `p` may be "paid" there and "private" here. Dates and numbers may have another format.
    bool is_shown_as(const element& column, const value& item, std::u16string_view text);
    // Returns null for a plain text, and without the library of rich texts.
    std::shared_ptr<const rich_text::shown_text> formatted_text(std::u16string_view stored,
                                                                const draw::font_request& font);
    // A graph of the rows in the band's group, or of all rows.
    graph graph_in_band(const element& shown, const band_place& band);
    void set_page(std::int32_t page, std::int32_t pages);

  private:
    struct column_look {
        const item_kind& kind;
        item_format format;
    };
    struct formatted_look {
        draw::font_request font;
        std::shared_ptr<const rich_text::shown_text> shown;
    };

    contents& of_;
    group_tree& groups_;
    children& offered_;
    row_mark mark_;
    std::uint64_t marks_ = 0;                        // counts changes of the marks
    std::map<const element*, column_look> columns_;  // how columns show their values
    std::uint64_t columns_of_ = 0;                   // the version of the definition that `columns_` is for
    std::unordered_map<std::u16string, formatted_look> formatted_;  // those that were painted lately
    gridlet::layout layout_;
};

}  // namespace gridlet
