// Items that are chosen from the column's `values` in a list.
#include "gridlet/definition/definition.h"
#include "gui/controls/combobox/combobox.h"
#include "itemkind.h"

namespace gridlet {

namespace {

class listed_kind final : public list_kind {
  public:
    // The rows of the list are as high as those of a grid.
    HWND make_window(HWND view, const placed_item& item) const override {
        constexpr std::int32_t around_text = 9, frame = 6;
        const HWND list = make_editor(view, item, u"combobox", CBS_DROPDOWNLIST | WS_VSCROLL,
                                      item.at.from_right ? WS_EX_RIGHT : 0);
        const std::int32_t line = draw::find_font(item.at.font)->height() + around_text;
        SendMessageW(list, CB_SETITEMHEIGHT, 0, line);
        SendMessageW(list, CB_SETITEMHEIGHT, static_cast<WPARAM>(-1), item.at.framed(0).height() - frame);
        for (const value_pair& each : read_pairs((*item.at.of)[property::values]))
            SendMessageW(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(each.shown.c_str()));
        return list;
    }

    std::u16string text_in(HWND editor, const typed_form&) const override {
        return gui::combo_box::text(editor, static_cast<int>(SendMessageW(editor, CB_GETCURSEL, 0, 0)));
    }

    void set_text(HWND editor, const std::u16string& text, const typed_form&) const override {
        auto row = static_cast<int>(SendMessageW(editor, CB_GETCOUNT, 0, 0)) - 1;
        while (row >= 0 && gui::combo_box::text(editor, row) != text) --row;
        SendMessageW(editor, CB_SETCURSEL, static_cast<WPARAM>(row), 0);
    }
};

}  // namespace

void list_kind::drop_down(HWND editor) const { SendMessageW(editor, CB_SHOWDROPDOWN, 1, 0); }

editor_event list_kind::event_of(std::uint16_t code) const {
    switch (code) {
        case CBN_SELCHANGE: return editor_event::chosen;
        case CBN_CLOSEUP: return editor_event::closed;
        case CBN_KILLFOCUS: return editor_event::left;
        default: return editor_event::nothing;
    }
}

const item_kind& listed_items() {
    static constexpr listed_kind kind;
    return kind;
}

}  // namespace gridlet
