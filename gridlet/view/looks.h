// How a Gridlet looks, in windows as on paper: its layout, what people read in its items, and how the current
// row is marked. It refers to the Gridlet, so its owner must keep that alive.
#pragma once

#include "formattedtexts.h"
#include "gridlet/definition/shown.h"
#include "gridlet/operations/children.h"
#include "gridlet/operations/grouptree.h"
#include "gridletgraph.h"
#include "layout.h"

namespace gridlet {

class item_kind;

class looks {
  public:
    looks(contents& of, group_tree& groups, children& offered)
        : of_(of), groups_(groups), offered_(offered), layout_(*this) {}

    contents& of() const { return of_; }
    group_tree& groups() const { return groups_; }
    children& offered() const { return offered_; }
    gridlet::layout& layout() { return layout_; }

    // Equal as long as everything looks the same.
    struct version {
        contents::version of;
        std::uint64_t groups = 0, marks = 0, children = 0;

        bool operator==(const version&) const = default;
    };
    version now() const { return {of_.now(), groups_.version(), marks_, offered_.version()}; }

    const row_mark& mark() const { return mark_; }
    void mark_current_row(const row_mark& mark);
    void rows_are_marked() { ++marks_; }

    // What people read there. Row 0: without a row.
    std::u16string text_in_band(const element_place& shown, std::int32_t row);
    std::u16string text_of(const element& column, const value& item);
    // Whether an item that was copied together with its text is what people read so here. A date or a number
    // is: another format may hide a part of it. But `p` is no text for what they know as "paid".
    bool is_shown_as(const element& column, const value& item, std::u16string_view text);
    // Null for a plain one.
    std::shared_ptr<const rich_text::shown_text> formatted_text(std::u16string_view stored,
                                                                const draw::font_request& font) {
        return formatted_.find(of_.host().rich_text(), stored, font);
    }
    // A graph of the band's group, or of all rows.
    graph graph_in_band(const element& shown, const band_place& band);
    void set_page(std::int32_t page, std::int32_t pages);

  private:
    struct column_look {
        const item_kind& kind;
        item_format format;
    };

    contents& of_;
    group_tree& groups_;
    children& offered_;
    row_mark mark_;
    std::uint64_t marks_ = 0;                        // of rows that are marked
    std::map<const element*, column_look> columns_;  // that were shown
    std::uint64_t columns_of_ = 0;                   // the version of the definition that they belong to
    formatted_texts formatted_;
    gridlet::layout layout_;
};

}  // namespace gridlet
