// Items with ink: what the user has written or drawn with a pen, such as a signature. The item's text is a
// document of strokes, which people don't read.
#include "draw/painter.h"
#include "gridlet/operations/contents.h"
#include "gridlet/view/looks.h"
#include "gui/controls/ink/inkpicture.h"
#include "gui/controls/ink/penhold.h"
#include "ink/paint.h"
#include "itemkind.h"
#include "win/utf8.h"

namespace gridlet {

namespace {

std::vector<ink::stroke> strokes_of(std::u16string_view text) {
    return ink::load(win::to_utf8(text)).value_or(std::vector<ink::stroke>());
}

void show(draw::painter& on, const std::vector<ink::stroke>& strokes, const item_look& look) {
    if (look.on_screen)
        gui::paint_ink(on, strokes, gui::theme::colours().window, false);
    else
        ink::paint(on, strokes);
}

class drawn_kind final : public item_kind {
  public:
    constexpr drawn_kind() : item_kind(change::by_field) {}

    std::optional<std::u16string> text(looks&, const element&, const value& item) const override {
        return item.is_null ? std::nullopt : std::optional(std::u16string());
    }

    std::int32_t width(const element&, type, const draw::font&) const override { return least_room().width; }

    // Strokes that don't fit into the item are scaled down, without the empty space around them.
    bool paint(draw::painter& on, const placed_item& item, const item_look& look) const override {
        value stored;
        if (item.in.of().get_item(item.row, {item.at.column}, buffer::main, false, stored) < 0) return false;
        const std::vector<ink::stroke> strokes = strokes_of(stored.text);
        draw::rectangle used;
        for (const ink::stroke& each : strokes) used = used | ink::to_units(each.bounds());
        if (used.empty()) return true;
        const draw::rectangle room = item.at.area.shrunk(item.at.margin, 1);
        const auto inside = on.clip(room);
        const auto corner = on.move_origin(room.corner());
        if (room.moved(-room.left, -room.top).contains(used)) return show(on, strokes, look), true;
        const double scale =
            std::min({1.0, double(room.width()) / used.width(), double(room.height()) / used.height()});
        const int above = (room.height() - static_cast<int>(used.height() * scale)) / 2;
        const auto middle = on.move_origin({0, above});
        const auto smaller = on.scale(scale, scale);
        const auto cut = on.move_origin({-used.left, -used.top});
        show(on, strokes, look);
        return true;
    }

    HWND make_window(HWND view, const placed_item& item) const override {
        const HWND made = make_editor(view, item, u"inkpicture", 0);
        gui::ink_picture::set(made, {.auto_erase = true, .fit = gui::ink_picture::fit::corner});
        return made;
    }

    draw::size least_room() const override { return {240, 90}; }

    std::u16string text_in(HWND editor, const typed_form&) const override {
        return win::from_utf8(ink::save(gui::ink_picture::strokes(editor)));
    }

    void set_text(HWND editor, const std::u16string& text, const typed_form&) const override {
        gui::ink_picture::show(editor, strokes_of(text));
    }
};

}  // namespace

const item_kind& drawn_items() {
    static constexpr drawn_kind kind;
    return kind;
}

}  // namespace gridlet
