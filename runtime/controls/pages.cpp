#include "controls/pageholder.h"

namespace {

constexpr struct : page_holder {
} holds_no_pages;

FN_CTLDATA* find_holder(const FN_CTLDATA& around) {
    for (FN_CTLDATA* each : around.parts) {
        if (each->family.pages().shows_one()) return each;
        if (FN_CTLDATA* found = find_holder(*each)) return found;
    }
    return nullptr;
}

HWND around(HWND window) { return GetAncestor(window, GA_PARENT); }
bool is_hidden(HWND window) { return !(GetWindowLongPtrW(window, GWL_STYLE) & WS_VISIBLE); }

bool is_covered_page(HWND window) {
    const FN_CTLDATA* const record = app::record_of(window);
    return record && is_hidden(window) && pages::can_be_chosen(*record);
}

}  // namespace

const page_holder& control_family::pages() const { return holds_no_pages; }

const page_holder& page_holder_of(const FN_CTLDATA& part) {
    return part.holder ? part.holder->family.pages() : holds_no_pages;
}

bool pages::is_one(const FN_CTLDATA& part) {
    return page_holder_of(part).shows_one() && visible_fields(part).is_true(attribute::visible);
}

bool pages::can_be_chosen(const FN_CTLDATA& part) {
    return is_one(part) && visible_fields(part).is_true(attribute::enabled);
}

bool pages::can_press(HWND control) { return IsWindowEnabled(control) && IsWindowVisible(control); }

void pages::show_with(HWND control) {
    for (HWND each = control; each; each = around(each))
        if (is_covered_page(each)) {
            FN_CTLDATA& page = *app::record_of(each);
            page_holder_of(page).show(page);
        }
}

void pages::begin(FN_CTLDATA& opened) {
    const kept_control kept(&opened);
    opened.family.pages().begins(opened);
    if (!kept) return;
    const std::vector<kept_control> parts(opened.parts.begin(), opened.parts.end());
    for (const kept_control& each : parts)
        if (each) begin(*each);
}

bool pages::show_next(FN_CTLDATA& control, bool backwards) {
    FN_CTLDATA* holder = &control;
    while (holder && !holder->family.pages().shows_one() && !holder->as_window) holder = holder->holder;
    if (holder && holder->as_window) holder = find_holder(*holder);
    return holder && holder->family.pages().shows_next(*holder, backwards);
}
