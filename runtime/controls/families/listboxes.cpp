// List boxes and drop-downs. The field `item` holds their first rows, and doesn't follow later changes.
#include "controls/controls.h"
#include "controls/typedtexts.h"
#include "ctlmethods/ctlmethods.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/listbox/listbox.h"
#include "gui/keys.h"
#include "objmgr/objects.h"
#include "windows/windows.h"

namespace {

// Attached to a list when its first rows are there, so that they aren't added again.
struct has_rows {};

// Adds the first rows, with the pictures that their object names for them.
void fill(FN_CTLDATA& list, std::uint32_t add, std::uint32_t set_data) {
    if (list.attached.find<has_rows>()) return;
    list.attached.get<has_rows>();
    const kept_control kept(&list);
    ctlmethods::add_list_pictures(list);
    const std::vector<std::int32_t> pictures = visible_fields(list).numbers(attribute::itempictureindex);
    const std::vector<std::u16string> texts = visible_fields(list).texts(attribute::item);
    for (std::size_t i = 0; i < texts.size() && kept; ++i) {
        const LRESULT row = SendMessageW(list.window, add, 0, reinterpret_cast<LPARAM>(texts[i].c_str()));
        if (kept && i < pictures.size() && row >= 0)
            SendMessageW(list.window, set_data, static_cast<WPARAM>(row), pictures[i]);
    }
}

const struct : control_family {
    void made(FN_CTLDATA& list) const override {
        const kept_control kept(&list);
        set_tab_stops(list, LB_SETTABSTOPS);
        if (kept) fill(list, LB_ADDSTRING, LB_SETITEMDATA);
    }
    void assigned(FN_CTLDATA& list, attribute changed) const override {
        if (changed == attribute::tabstops) set_tab_stops(list, LB_SETTABSTOPS);
    }
    bool takes_text(const FN_CTLDATA&) const override { return true; }
    std::int32_t chosen_item(FN_CTLDATA& list) const override {
        const LRESULT row = SendMessageW(list.window, LB_GETCURSEL, 0, 0);
        return static_cast<std::int32_t>(row < 0 ? -1 : row + 1);
    }
    std::int32_t pointed_item(FN_CTLDATA& list) const override {
        return ctlmethods::list_item_at_cursor(list);
    }
} list_box_family;

const struct : control_family {
    void choose_styles(const visible_fields& fields, control_styles& styles) const override {
        const bool edits = fields.is_true(attribute::allowediting),
                   shows = fields.is_true(attribute::showlist);
        styles.style |= shows ? CBS_SIMPLE : edits ? CBS_DROPDOWN : CBS_DROPDOWNLIST;
        if (!(styles.style & WS_BORDER) && !(styles.extended_style & WS_EX_CLIENTEDGE))
            styles.style |= CBS_NOFRAME;
    }
    void made(FN_CTLDATA& list) const override {
        const kept_control kept(&list);
        const bool is_new = !list.attached.find<has_rows>();
        fill(list, CB_ADDSTRING, CB_SETITEMDATA);
        if (kept) SendMessageW(list.window, CB_LIMITTEXT, limit_of(list), 0);
        if (kept && is_new) SetWindowTextW(list.window, visible_fields(list).text(attribute::text).c_str());
        if (kept) note_text(list);
    }
    void assigned(FN_CTLDATA& list, attribute changed) const override {
        if (changed == attribute::text) note_text(list);
        if (changed == attribute::limit) SendMessageW(list.window, CB_LIMITTEXT, limit_of(list), 0);
        // These fields decide the kind of drop-down together.
        if (changed == attribute::allowediting || changed == attribute::showlist) controls::recreate(list);
    }
    void tell_typed(FN_CTLDATA& list) const override {
        ::tell_typed(list, gui::combo_box::edit_of(list.window), ovm_cbnmodified);
    }
    // The attribute `text` is updated before the event, whose script may read it.
    std::uint16_t tells(FN_CTLDATA& list, std::int32_t code, std::uint16_t event, LPARAM) const override {
        if (code == CBN_SELCHANGE || code == CBN_EDITCHANGE || code == CBN_KILLFOCUS) note_text(list);
        if (code == CBN_KILLFOCUS) tell_left(list, gui::combo_box::edit_of(list.window));
        // The edit inside has the focus, but it has no record. So the window remembers the drop-down.
        if (code == CBN_SETFOCUS) windows::note_focus(list.window);
        return event;
    }
    void has_told(FN_CTLDATA& list, std::int32_t code, std::uint16_t, LPARAM,
                  event_result& result) const override {
        if (code != CBN_SELCHANGE) return;
        const event_result modified = app::fire(list.session, list.object, 0, 0, ovm_cbnmodified);
        if (modified && modified.answer) result = modified;
    }
    bool takes_text(const FN_CTLDATA&) const override { return true; }
    std::int32_t chosen_item(FN_CTLDATA& list) const override {
        const LRESULT row = SendMessageW(list.window, CB_GETCURSEL, 0, 0);
        return static_cast<std::int32_t>(row < 0 ? -1 : row + 1);
    }

  private:
    static void note_text(FN_CTLDATA& list) {
        visible_fields(list).set(attribute::text, win::text_of(list.window));
    }
    static WPARAM limit_of(const FN_CTLDATA& list) {
        return static_cast<std::uint16_t>(visible_fields(list).number(attribute::limit));
    }
} drop_down_family;

}  // namespace

const control_family& list_boxes() { return list_box_family; }
const control_family& drop_downs() { return drop_down_family; }
