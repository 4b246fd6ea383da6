// Items that are typed: as text, through an edit mask, or as dates with a calendar.
#include "gridlet/rows/itemtext.h"
#include "gridlet/view/looks.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/masks/editmask.h"
#include "gui/keys.h"
#include "itemkind.h"
#include "shr/textview.h"
#include "typedmask.h"

namespace gridlet {

namespace {

std::uint32_t align_of(const placed_item& item) {
    if (item.at.align == draw::align::left) return 0;
    return item.at.align == draw::align::right ? ES_RIGHT : ES_CENTER;
}

// Whether the mask has places for all letters of the item. Otherwise the rest would be lost.
bool has_room(const placed_item& item, const typed_form& form) {
    value stored;
    if (item.its_type != type::text ||
        item.in.of().get_item(item.row, {item.at.column}, buffer::main, false, stored) < 0)
        return true;
    const auto mask = gui::make_text_mask(gui::mask_kind::text, form.format, *form.there);
    const std::u16string plain(shr::trim_right(text_behind(form, stored.text)));
    return !mask || shr::folded(mask->value(mask->shown(plain))) == shr::folded(plain);
}

class typed_kind final : public item_kind {
  public:
    constexpr typed_kind() : item_kind(change::by_field) {}

    HWND make_window(HWND view, const placed_item& item) const override {
        const bool has_lines = item.at.area.height() >= 2 * draw::find_font(item.at.font)->height() + 4;
        const std::uint32_t lines = has_lines ? ES_MULTILINE | ES_AUTOVSCROLL : ES_AUTOHSCROLL;
        const HWND made = make_editor(view, item, u"edit", align_of(item) | lines);
        const std::int32_t longest = item.at.of->type.detail;
        if (item.its_type == type::text && longest > 0)
            SendMessageW(made, EM_LIMITTEXT, static_cast<WPARAM>(longest), 0);
        return made;
    }

    std::u16string text_in(HWND editor, const typed_form& form) const override {
        const std::u16string text = item_kind::text_in(editor, form);
        return form.its_type == type::text ? text : typed_behind(form, text);
    }
    void set_text(HWND editor, const std::u16string& text, const typed_form& form) const override {
        item_kind::set_text(editor, text_to_type(form, text), form);
    }
};

class masked_kind final : public item_kind {
  public:
    explicit constexpr masked_kind(change how) : item_kind(how) {}

    HWND make_window(HWND view, const placed_item& item) const override {
        const shr::country& there = item.in.of().country();
        const typed_form form{item.its_type, &there, std::u16string((*item.at.of)[property::format])};
        if (!has_room(item, form)) return nullptr;
        const HWND made = make_editor(view, item, u"editmask", ES_AUTOHSCROLL | align_of(item));
        if (!gui::edit_mask::set_mask(made, mask_kind_of(form.its_type), mask_to_type(form), there)) {
            if (made) DestroyWindow(made);
            return nullptr;
        }
        if (changes == change::by_calendar)
            gui::edit_mask::set_calendar(made, gui::edit_mask::calendar_colours());
        return made;
    }

    std::u16string field_text(const element& column, const typed_form& form,
                              std::u16string_view plain) const override {
        const typed_form its_own{form.its_type, form.there, std::u16string(column[property::format])};
        return gui::make_text_mask(mask_kind_of(form.its_type), mask_to_type(its_own), *form.there)
            ->shown(plain);
    }

    // Returns a part of a date as it was typed, so that it is refused and the old value stays.
    std::u16string text_in(HWND editor, const typed_form& form) const override {
        if (std::u16string value = gui::edit_mask::begun_value(editor); !value.empty()) return value;
        const std::u16string text = item_kind::text_in(editor, form);
        if (text.find_first_of(u"0123456789") == text.npos) return u"";
        // A half-typed date must be refused, also when `read_typed` could read it, such as 23.8.2 in Hungary.
        // The underscore makes it invalid.
        value item;
        return form.its_type != type::text && read_typed(text, form.its_type, *form.there, item)
                   ? text + u" _"
                   : text;
    }

    void drop_down(HWND editor) const override {
        if (changes == change::by_calendar) SendMessageW(editor, WM_SYSKEYDOWN, VK_DOWN, 0);
    }
};

}  // namespace

const item_kind& typed_items() {
    static constexpr typed_kind kind;
    return kind;
}

const item_kind& masked_items() {
    static constexpr masked_kind kind(item_kind::change::by_field);
    return kind;
}

const item_kind& dated_items() {
    static constexpr masked_kind kind(item_kind::change::by_calendar);
    return kind;
}

}  // namespace gridlet
