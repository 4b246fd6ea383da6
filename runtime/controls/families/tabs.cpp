// The tab control. Its pages are user objects: see ctlmethods/tabs.cpp.
#include "gui/controls/tabs/tabs.h"

#include "controls/toldvalues.h"
#include "ctlmethods/ctlmethods.h"
#include "innercontrols.h"

namespace {

void set_sides(const FN_CTLDATA& tab) {
    using gui::tabs::side;
    constexpr side sides[]{side::top, side::bottom, side::left, side::right};
    const auto wanted = static_cast<std::size_t>(visible_fields(tab).number(attribute::tabposition));
    gui::tabs::set_side(tab.window, wanted < std::size(sides) ? sides[wanted] : side::top);
}

void set_alignment(const FN_CTLDATA& tab) {
    constexpr draw::align across[]{draw::align::left, draw::align::centre, draw::align::right};
    const visible_fields fields(tab);
    const auto wanted = static_cast<std::size_t>(fields.number(attribute::alignment));
    if (wanted >= std::size(across)) fields.set(attribute::alignment, 0);
    gui::tabs::set_alignment(tab.window, wanted < std::size(across) ? across[wanted] : draw::align::left);
}

// Selects the page in the attribute `selectedtab`, which is set back if there is no such page.
void select(FN_CTLDATA& tab) {
    const kept_control kept(&tab);
    const visible_fields fields(tab);
    const HWND window = tab.window;
    const std::int32_t wanted = fields.number(attribute::selectedtab);
    const bool is_there = wanted >= 1 && wanted <= SendMessageW(window, TCM_GETITEMCOUNT, 0, 0);
    if (is_there && ctlmethods::select_page(tab, wanted)) return;
    if (kept)
        fields.set(attribute::selectedtab,
                   static_cast<std::int32_t>(SendMessageW(window, TCM_GETCURSEL, 0, 0)) + 1);
}

const struct : control_family {
    void made(FN_CTLDATA& tab) const override {
        set_sides(tab);
        set_alignment(tab);
    }
    // The event for the first page comes later, when the window is open (page_holder::begins).
    void filled(FN_CTLDATA& tab) const override {
        const kept_control kept(&tab);
        SendMessageW(tab.window, TCM_SETCURSEL,
                     static_cast<WPARAM>(visible_fields(tab).number(attribute::selectedtab) - 1), 0);
        if (kept) ctlmethods::resize_pages(tab);
        if (kept) ctlmethods::show_chosen_page(tab);
    }

    void assigned(FN_CTLDATA& tab, attribute changed) const override {
        switch (changed) {
            case attribute::selectedtab: return select(tab);
            case attribute::createondemand:
                if (!visible_fields(tab).is_true(changed)) ctlmethods::fill_all_pages(tab);
                return;
            case attribute::tabposition: set_sides(tab); break;
            case attribute::alignment: set_alignment(tab); break;
            default: break;
        }
        ctlmethods::resize_pages(tab);
    }

    std::optional<LRESULT> take(FN_CTLDATA& tab, std::uint32_t message, WPARAM wparam,
                                LPARAM lparam) const override {
        if (const auto answer = hand_on(tab, message, wparam, lparam)) return answer;
        if (message == ctlmethods::tab_begins) return ctlmethods::select_first_page(tab), 0;
        if (message != WM_SIZE) return {};
        // The control computes the area of its pages from its own size, so it gets the message first.
        const kept_control kept(&tab);
        CallWindowProcW(tab.replaced, tab.window, message, wparam, lparam);
        if (kept) ctlmethods::resize_pages(tab);
        return {};
    }

    std::uint16_t tells(FN_CTLDATA& tab, std::int32_t code, std::uint16_t event, LPARAM) const override {
        if (code == TCN_SELCHANGE) ctlmethods::page_chosen(tab);
        return event;
    }
    const page_holder& pages() const override { return tab_pages(); }
    std::int32_t pointed_item(FN_CTLDATA& tab) const override { return ctlmethods::tab_at_cursor(tab); }

    void tell_arguments(FN_CTLDATA&, std::uint16_t event, LPARAM lparam,
                        std::span<value_record> values) const override {
        if (values.empty()) return;
        if (event == ovm_tcnkeydown) return tell_key(told_by<gui::NMTCKEYDOWN>(lparam), values);
        const auto what = told_by<gui::NMTABS>(lparam);
        set(values[0], what.iNow + 1);
        if (values.size() > 1) set(values[1], what.iNew + 1);
    }
} family;

}  // namespace

const control_family& tabs() { return family; }
