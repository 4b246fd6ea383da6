/*
 * Turns a ribbon's items into rectangles, both for the row of tabs and for the panels of a page. A
 * page starts with its visible panels in their usual form; while they are too wide together, they
 * are laid out again in tighter forms, and those that still find no room are handed back by
 * handle. A panel is filled item by item, in columns of three rows from left to right. The row of
 * tabs has narrowing steps of its own. Nothing is kept between calls: measures go in, and a
 * finished layout comes out.
 */
#include "gui/ribbon/layout.h"

#include <algorithm>

#include "draw/text.h"
#include "gui/theme/theme.h"

namespace gui::ribbon {

namespace {

constexpr int beside_panel = 4, above_rows = 4, rows_in_column = 3, least_large = 44, between = 4;
constexpr int around_field = 2, behind_label = 6, usual_box = 120, spin_box = 60, line_room = 7;
constexpr int more_width = 18;  // of the arrows that lead to what has no room
constexpr int application_width = 44, before_tabs = 4, beside_tab = 12, beside_narrow_tab = 6;

bool is_button(const item& which) {
    return which.kind == kind::tab_button || which.kind == kind::large_button ||
           which.kind == kind::small_button;
}

// Fills columns with rows from the top, and with large buttons that take a whole one.
class columns {
  public:
    columns(const measures& by, panel_form form) : by_(by), form_(form) {}

    // A large button gets a column of its own only in the usual form and directly in the panel; in
    // tighter forms, and inside groups, it is a cell in a row. Hidden items must not reach
    // begin_row(), or they would leave an empty row.
    void add(const item& which) {
        if (which.kind == kind::group)
            add_group(which);
        else if (which.kind == kind::large_button && form_ == panel_form::usual)
            add_large(which);
        else if (which.visible)
            add_cell(which, begin_row());
    }

    // Ends the last column first, because x_ does not hold its width yet. The width still includes
    // the room before the first column, which lay_out_panel() takes off again. The result is moved
    // out, so an object serves for one panel.
    placed_panel finish() {
        end_column();
        made_.width = x_;
        return std::move(made_);
    }

  private:
    // With rows of 24 the tops are 4, 28 and 52; row 3 gives 76, which is the bottom of the last
    // one.
    int top_of(int row) const { return above_rows + row * by_.row(); }

    // The width is set to 0 as it is added, so ending a column twice, as two large buttons side by
    // side do, moves x_ only once.
    void end_column() {
        x_ += std::exchange(column_width_, 0);
        rows_ = 0;
    }

    // Returns the top of the new row.
    int begin_row() {
        if (rows_ == rows_in_column) end_column();
        row_width_ = 0;
        return top_of(rows_++);
    }

    // All visible items of a group share one row, however wide it gets. A group with nothing to
    // show takes no row and draws no line.
    void add_group(const item& group) {
        const std::vector<int>& inside = by_.items.in(group.handle);
        const auto seen = [this](int each) { return by_.items.find(each)->visible; };
        if (!group.visible || std::ranges::none_of(inside, seen)) return;
        // A line needs something before it, so the first group that shows in a panel goes without.
        // With x_ at 60 after the column, the line lies at 63 and the next column starts at 67.
        if (group.separator && !made_.cells.empty()) {
            end_column();
            made_.lines.push_back(x_ + line_room / 2);
            x_ += line_room;
        }
        const int top = begin_row();
        for (const int each : inside)
            if (seen(each)) add_cell(*by_.items.find(each), top);
    }

    // Ending the column leaves rows_ at 0, so the next item starts at the top, to the right of
    // this button. A text 30 wide would give 40 and is raised to 44; one of 50 gives 60.
    void add_large(const item& which) {
        if (!which.visible) return;
        end_column();
        const int text = split(by_, which.text, !which.menu.empty()).width;
        const int width = std::max(least_large, text + 2 * beside_text);
        made_.cells.push_back(
            {which.handle, shape::large, {x_, top_of(0), x_ + width, top_of(rows_in_column)}, {}});
        x_ += width;
    }

    void add_cell(const item& which, int top) {
        cell made{which.handle, shape::usual, {}, {}};
        const int left = x_ + row_width_, bottom = top + by_.row();
        int width = 0;
        // A field is its label, then its box, with 2 on either side. A label that takes 46 with
        // the room behind it puts a usual combo box from 48 to 168 and makes the cell 170 wide.
        if (is_field(which.kind)) {
            const int box = which.kind == kind::spin ? spin_box : widths_of(by_, which).box;
            width = around_field + label_width(which);
            made.box = {left + width, top + 1, left + width + box, bottom - 1};
            width += box + around_field;
        } else if (is_button(which)) {
            // Without a picture a button keeps its text even in the bare form, as nothing else
            // would tell what it is.
            if (form_ == panel_form::bare && picture_of(by_, which)) made.shape = shape::bare;
            width = button_width(by_, which, made.shape != shape::bare);
        } else {
            width =
                3 * beside_text + theme::size_of(theme::part::check_mark).width + by_.text_width(which.text);
        }
        made.place = {left, top, left + width, bottom};
        made_.cells.push_back(made);
        // The column gets as wide as its widest row; row_width_ is where the next cell of the same
        // row starts.
        row_width_ += width;
        column_width_ = std::max(column_width_, row_width_);
    }

    // The width of a label with the room behind it.
    int label_width(const item& which) const {
        const int picture = picture_of(by_, which) ? small_picture + between : 0;
        const int text = widths_of(by_, which).label;
        return picture + (text ? text + behind_label : 0);
    }

    const measures& by_;
    const panel_form form_;
    placed_panel made_;
    int x_ = beside_panel, rows_ = 0, row_width_ = 0, column_width_ = 0;
};

// The panel's title becomes the text of one large button with an arrow. At the least width of 44
// the panel takes 53: 4 on either side, and 1 for the line at its end.
placed_panel as_button(const measures& by, const item& panel) {
    const int text = split(by, panel.text, true).width;
    const int width = std::max(least_large, text + 2 * beside_text);
    const draw::rectangle place{beside_panel, above_rows, beside_panel + width,
                                above_rows + rows_in_column * by.row()};
    return {panel.handle, width + 2 * beside_panel + 1, {{panel.handle, shape::large, place, {}}}, {}, true};
}

}  // namespace

int measures::text_width(std::u16string_view text) const {
    return text.empty()
               ? 0
               : draw::measure(*font, text, {.single = true, .marks = draw::ampersands::hidden}).width;
}

// Tries each space as the place to break. If the whole is 70 wide, the words 30 and 38, and the
// arrow takes 16, two lines need max(30, 54) = 54 and win. Only a narrower break replaces the
// best, so a tie stays with one line or with the earlier space. The parts are views into the text,
// which has to outlive them.
split_text split(const measures& by, std::u16string_view text, bool has_arrow) {
    const int arrow = has_arrow ? before_arrow + arrow_width : 0;
    split_text best{text, {}, by.text_width(text)};
    for (std::size_t at = text.find(u' '); at != text.npos; at = text.find(u' ', at + 1)) {
        const std::u16string_view first = text.substr(0, at), second = text.substr(at + 1);
        const int width = std::max(by.text_width(first), by.text_width(second) + arrow);
        if (width < best.width) best = {first, second, width};
    }
    return best;
}

// A name for which no picture is found counts like no name. Panels and groups then search their
// items in order, going down into groups, and take the first picture found.
std::shared_ptr<const draw::picture> picture_of(const measures& by, const item& which) {
    if (auto own = which.picture_name.empty() ? nullptr : by.picture(which.picture_name)) return own;
    if (which.kind != kind::panel && which.kind != kind::group) return nullptr;
    for (const int each : by.items.in(which.handle))
        if (auto found = picture_of(by, *by.items.find(each))) return found;
    return nullptr;
}

// A width of zero or less counts as not given, and auto_size drops both given widths. For spins
// add_cell() uses only the label from here.
combo_widths widths_of(const measures& by, const item& which) {
    const auto given = [&](int units) { return which.auto_size ? 0 : by.pixels({units, 0}).width; };
    const int label = given(which.label_width), box = given(which.width);
    return {label > 0 ? label : by.text_width(which.label), box > 0 ? box : usual_box};
}

// With picture, menu and a text of 40 this is 10 + 16 + 4 + 40 + 12 = 82; without the text it is
// 38, as the gap between picture and text goes too.
int button_width(const measures& by, const item& which, bool has_text) {
    const int picture = picture_of(by, which) ? small_picture : 0;
    const int text = has_text ? by.text_width(which.text) : 0;
    return 2 * beside_text + picture + (picture && text ? between : 0) + text +
           (which.menu.empty() ? 0 : arrow_width);
}

placed_panel lay_out_panel(const measures& by, int panel, panel_form form) {
    const item& which = *by.items.find(panel);
    if (form == panel_form::button) return as_button(by, which);
    columns filled(by, form);
    for (const int each : by.items.in(panel)) filled.add(*by.items.find(each));
    placed_panel made = filled.finish();
    made.handle = panel;
    // The title below the rows can be wider than they are. Content of 100 and a title of 60 give 8
    // + 100 + 1 = 109.
    const int content = made.width - beside_panel, title = by.text_width(which.text);
    made.width = 2 * beside_panel + std::max(content, title) + 1;  // 1 for the line at the panel's end
    return made;
}

// Each handle must belong to an item, since what find() returns is used unchecked.
page_layout lay_out_page(const measures& by, std::span<const int> panels, int width) {
    page_layout made;
    int sum = 0;
    for (const int each : panels) {
        if (!by.items.find(each)->visible) continue;
        made.panels.push_back(lay_out_panel(by, each, panel_form::usual));
        sum += made.panels.back().width;
    }
    // One form is tried on all panels, from the last to the first, before the next form begins,
    // and it stops as soon as the sum fits. A form that makes a panel no narrower is skipped.
    for (const panel_form form : {panel_form::small, panel_form::bare, panel_form::button})
        for (std::size_t i = made.panels.size(); i-- && sum > width;) {
            placed_panel next = lay_out_panel(by, made.panels[i].handle, form);
            if (next.width >= made.panels[i].width) continue;
            sum += next.width - made.panels[i].width;
            made.panels[i] = std::move(next);
        }
    // The arrows need 18 as soon as one panel goes. At a width of 300 and a sum of 310, panels go
    // until the rest fits into 282.
    const int room = sum > width ? width - more_width : width;
    while (sum > room && !made.panels.empty()) {
        sum -= made.panels.back().width;
        // Panels leave from the end, so putting each in front keeps their order.
        made.beyond.insert(made.beyond.begin(), made.panels.back().handle);
        made.panels.pop_back();
    }
    return made;
}

namespace {

// The row of tabs gets narrower in a fixed order, too: tab buttons lose their texts, then tabs come closer,
// and then the last ones go.
class tab_row {
  public:
    tab_row(const measures& by, int width) : by_(by), width_(width) {
        const int button = by.items.application_button();
        has_application_ = button && by.items.find(button)->visible;
        for (const int each : by.items.categories())
            if (by.items.find(each)->visible) tabs_.push_back(each);
        for (const int each : by.items.tab_buttons())
            if (by.items.find(each)->visible) buttons_.push_back(each);
    }

    // room() is worked out anew before each step, as each step changes what it counts. Once a tab
    // has gone, it also counts the arrow that leads to the missing ones.
    tabs_layout lay_out() {
        if (room() < 0) has_texts_ = false;
        if (room() < 0) beside_tab_ = beside_narrow_tab;
        while (room() < 0 && tabs_.size() > 1) {
            const bool is_active = tabs_.back() == by_.items.active();
            // The active tab stays: when it is the last one, the tab before it goes instead. The
            // loop's condition makes sure that there is one.
            const auto last = tabs_.end() - (is_active ? 2 : 1);
            made_.beyond.insert(made_.beyond.begin(), *last);
            tabs_.erase(last);
        }
        place_tabs();
        place_buttons();
        return std::move(made_);
    }

  private:
    int tab_width(int tab) const { return by_.text_width(by_.items.find(tab)->text) + 2 * beside_tab_; }
    int button_width_of(int button) const {
        const item& which = *by_.items.find(button);
        return button_width(by_, which, has_texts_ || !picture_of(by_, which));
    }
    int start() const { return (has_application_ ? application_width : 0) + before_tabs; }
    int room() const {
        int left = width_ - start() - by_.row() - (made_.beyond.empty() ? 0 : more_width);
        for (const int each : tabs_) left -= tab_width(each);
        for (const int each : buttons_) left -= button_width_of(each);
        return left;
    }

    void add(int handle, int left, int width, shape how = shape::usual) {
        made_.cells.push_back({handle, how, {left, 0, left + width, by_.row_of_tabs()}, {}});
    }

    void place_tabs() {
        if (has_application_) add(by_.items.application_button(), 0, application_width);
        // This is below 0 only when at most one tab is left, so the whole shortage falls on that
        // tab.
        const int missing = std::min(0, room());
        int x = start();
        for (const int each : tabs_) {
            // When there is no room, only the active tab is left: its text is shortened.
            const int width = std::max(0, tab_width(each) + missing);
            add(each, x, width);
            x += width;
        }
        if (!made_.beyond.empty()) add(more_tabs_part, x, more_width);
    }

    // Buttons are set against the right end, before the arrow that minimises, so spare room lies
    // between them and the tabs. The sum of their widths is taken off first to find where the
    // first one starts.
    void place_buttons() {
        int x = width_ - by_.row();
        for (const int each : buttons_) x -= button_width_of(each);
        for (const int each : buttons_) {
            const bool is_bare = !has_texts_ && picture_of(by_, *by_.items.find(each));
            add(each, x, button_width_of(each), is_bare ? shape::bare : shape::usual);
            x += button_width_of(each);
        }
        add(minimise_part, x, by_.row());
    }

    const measures& by_;
    const int width_;
    tabs_layout made_;
    std::vector<int> tabs_, buttons_;
    bool has_application_ = false, has_texts_ = true;
    int beside_tab_ = beside_tab;
};

}  // namespace

tabs_layout lay_out_tabs(const measures& by, int width) { return tab_row(by, width).lay_out(); }

}  // namespace gui::ribbon
