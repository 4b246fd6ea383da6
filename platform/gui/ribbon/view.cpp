/*
 * Paints the items of a bar and works out which part of a button opens its menu. paint_item()
 * looks up the item of a cell and chooses one of three forms: the label beside a box, a large
 * button with its picture over two lines of text, or a row. The forms share an offset from the
 * side where reading begins; next() turns it into a place and moves it on, so most code needs no
 * thought of mirrored windows. The line in paint_face() and the part from arrow_part() use the
 * same measures and have to change together.
 */
#include "gui/ribbon/view.h"

#include <algorithm>

namespace gui::ribbon {

namespace {

constexpr int above_picture = 4, above_text = 38, between = 4, behind_label = 6;

// Paints one item, piece by piece from the side where people begin to read.
class item_painter {
  public:
    item_painter(draw::painter& on, const measures& by, const item& which, const draw::rectangle& place,
                 const item_state& state)
        : on_(on), by_(by), which_(which), place_(place), state_(state) {
        // A check box shows its state in its mark instead of its face, and a panel shows none.
        if (which.kind != kind::panel && which.checked && which.kind != kind::check_box)
            state_.how |= theme::state::checked;
    }

    void paint_large() {
        paint_face(above_text);
        const draw::rectangle picture{place_.left, place_.top + above_picture, place_.right,
                                      place_.top + above_picture + large_picture};
        if (const auto its_own = picture_of(by_, which_)) put_picture(on_, *its_own, picture, enabled());
        // split() is told whether the button opens something, as the arrow shares the second line
        // with the text.
        const split_text text = split(by_, which_.text, opens());
        const int line = by_.line(), top = place_.top + above_text;
        const draw::rectangle second{place_.left, top + line, place_.right, top + 2 * line};
        write({place_.left, top, place_.right, top + line}, text.first, draw::align::centre);
        const int width = by_.text_width(text.second),
                  all = width + (width && opens() ? before_arrow + arrow_width : 0);
        // Centres the text and arrow of the second line as one group. Without a menu, a text 20
        // wide in a place 60 wide starts at (60 - 20) / 2 = 20.
        from_ = (place_.width() - all) / 2;
        if (width) write(next(width, second), text.second, draw::align::left);
        from_ += before_arrow;
        // Without text in the second line the arrow gets the whole of that line as its area.
        if (opens()) arrow(width ? next(arrow_width, second) : second);
    }

    // has_text is false for bare cells, which still show their picture or mark and their arrow.
    void paint_row(bool has_text) {
        paint_face(0);
        from_ = beside_text;
        // The mark takes the place of the picture, so a check box never shows one in a row.
        if (which_.kind == kind::check_box) {
            theme::paint(on_, theme::part::check_mark, mark_state(),
                         next(theme::size_of(theme::part::check_mark).width, place_));
            from_ += beside_text;
        } else if (const auto picture = picture_of(by_, which_)) {
            put_picture(on_, *picture, next(small_picture, place_), enabled());
            from_ += between;
        }
        const int text = has_text ? by_.text_width(which_.text) : 0;
        if (text) write(next(text, place_), which_.text, draw::align::left);
        if (!opens()) return;
        // The arrow is placed from the far end, wherever the text ended, so the offset is set anew
        // rather than moved on.
        from_ = place_.width() - arrow_width - beside_text + 2;
        arrow(next(arrow_width, place_));
    }

    // Paints the label of a field, which is a window itself.
    void paint_label(int width) {
        from_ = 2;
        if (const auto picture = picture_of(by_, which_)) {
            put_picture(on_, *picture, next(small_picture, place_), enabled());
            from_ += between;
        }
        // The label gets what is left before the box: with a width of 100 and no picture, 100 - 2
        // - 6 = 92. In a narrow place the width stops at 0 instead of turning negative.
        write(next(std::max(0, width - from_ - behind_label), place_), which_.label, draw::align::left);
    }

  private:
    bool enabled() const { return !(state_.how & theme::state::disabled); }
    bool opens() const { return which_.kind == kind::panel || !which_.menu.empty(); }

    // Takes the next piece of the given width and moves the offset past it. In a place from 100 to
    // 200 with the offset at 10, a piece 16 wide lies from 110 to 126, or from 174 to 190 when
    // mirrored. Top and bottom come from the other area, such as a line of text.
    draw::rectangle next(int width, const draw::rectangle& in) {
        const int from = std::exchange(from_, from_ + width);
        const int left = state_.mirrored ? place_.right - from - width : place_.left + from;
        return {left, in.top, left + width, in.bottom};
    }

    // When only a part of the button opens its menu, a line separates that part while the pointer is over the
    // button.
    void paint_face(int height_of_upper) {
        theme::paint(on_, theme::part::tool_button, state_.how, place_.shrunk(0, 1));
        const bool is_split = which_.default_command && opens() && !which_.clicked.empty();
        if (!is_split || !enabled() || !(state_.how & (theme::state::hot | theme::state::pressed))) return;
        const draw::colour line = theme::colours().line;
        // The line is 1 wide, so its mirrored left edge lies at + 2 and not + 3: both forms keep
        // arrow_width + 2 free on the side of the arrow.
        const int x = state_.mirrored ? place_.left + arrow_width + 2 : place_.right - arrow_width - 3;
        // A large button is divided across, above its text; a row, which passes 0, is divided from
        // top to bottom.
        if (height_of_upper)
            on_.fill({place_.left + 1, place_.top + height_of_upper - 1, place_.right - 1,
                      place_.top + height_of_upper},
                     line);
        else
            on_.fill({x, place_.top + 4, x + 1, place_.bottom - 4}, line);
    }

    theme::state mark_state() const {
        // The third state counts only where three states are allowed, and it then wins over
        // checked.
        const bool is_mixed = which_.three_state && which_.third_state;
        return state_.how | theme::when(is_mixed, theme::state::mixed) |
               theme::when(which_.checked && !is_mixed, theme::state::checked);
    }

    void write(const draw::rectangle& area, std::u16string_view text, draw::align across) {
        on_.write(area, text, *by_.font, theme::text_colour(theme::part::tool_button, state_.how),
                  {.across = state_.mirrored && across == draw::align::left ? draw::align::right : across,
                   .down = draw::level::middle,
                   .single = true,
                   .marks = draw::ampersands::hidden,
                   .too_long = draw::shorten::end,
                   .right_to_left = state_.mirrored,
                   .beyond = true});
    }

    void arrow(const draw::rectangle& area) {
        theme::paint(on_, theme::part::arrow_down, theme::when(!enabled(), theme::state::disabled), area);
    }

    draw::painter& on_;
    const measures& by_;
    const item& which_;
    const draw::rectangle place_;
    item_state state_;
    int from_ = 0;
};

}  // namespace

void put_picture(draw::painter& on, const draw::picture& which, const draw::rectangle& area, bool enabled) {
    const draw::picture& fitting = which.for_size({area.height(), area.height()});
    const draw::size own = fitting.area();
    const int most = std::min(area.width(), area.height()), longest = std::max(own.width, own.height);
    // The longer side of the picture decides its scale. One of pixels, 64 by 32, in an area of 32
    // by 32 gets the length 32 and is shown as 32 by 16; one of 16 by 16 keeps its size there,
    // while a drawn one grows to 32.
    const int length = which.is_drawn() ? most : std::min(most, longest);
    // The divisor is at least 1, so an empty picture causes no division by zero.
    const draw::size shown{own.width * length / std::max(1, longest),
                           own.height * length / std::max(1, longest)};
    on.put({area.left + (area.width() - shown.width) / 2, area.top + (area.height() - shown.height) / 2},
           which, {.area = shown, .grey = !enabled, .transparency = enabled ? 0 : 50});
}

draw::rectangle arrow_part(const cell& which, const item& what) {
    // A button is divided only if it has a default command, a menu and an event of its own for the
    // rest.
    if (!what.default_command || what.menu.empty() || what.clicked.empty()) return {};
    draw::rectangle part = which.place;
    if (which.shape == shape::large)
        part.top += above_text;
    else
        part.left = part.right - arrow_width - 3;
    return part;
}

void paint_item(draw::painter& on, const measures& by, const cell& which, const draw::rectangle& place,
                const item_state& state) {
    // The result of find() is used unchecked, so a cell must not outlive its item.
    const item& what = *by.items.find(which.handle);
    item_painter painter(on, by, what, place, state);
    if (!which.box.empty())
        painter.paint_label(which.box.left - which.place.left);
    else if (which.shape == shape::large)
        painter.paint_large();
    else
        painter.paint_row(which.shape != shape::bare);
}

}  // namespace gui::ribbon
