#include "controls/pageholder.h"
#include "gui/controls/typeahead.h"
#include "gui/typing.h"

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

bool is_another(HWND seen, HWND page) { return seen && seen != page; }
HWND seen_for(HWND page, std::uint32_t pressed) {
    const FN_CTLDATA* const record = app::record_of(page);
    return record ? page_holder_of(*record).seen_for(*record, pressed) : nullptr;
}

constexpr struct : gui::page_turner {
    bool covers(HWND field) const override {
        bool is_covered = false;
        for (HWND each = field; each; each = around(each)) {
            const FN_CTLDATA* const record = is_hidden(each) ? app::record_of(each) : nullptr;
            if (is_hidden(each) && (!record || !pages::is_one(*record))) return false;
            is_covered |= is_hidden(each);
        }
        return is_covered;
    }
    void turn_back(HWND field) const override {
        for (HWND each = field; each; each = around(each))
            if (is_covered_page(each)) {
                FN_CTLDATA& page = *app::record_of(each);
                page_holder_of(page).turn_back(page);
            }
    }
    HWND seen_before(HWND control, std::uint32_t pressed) const override {
        return pages::seen_before(control, pressed);
    }
} turner;
const bool is_known = (gui::turner_of_pages = &turner) != nullptr;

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

bool pages::can_press(HWND control) {
    if (!control || !IsWindowEnabled(control)) return false;
    const std::uint32_t pressed = gui::time_of_letter();
    for (HWND each = control; each; each = around(each))
        if ((is_hidden(each) && !is_covered_page(each)) || is_another(seen_for(each, pressed), each))
            return false;
    return true;
}

bool pages::bring_back(HWND control) {
    if (!IsWindowVisible(control)) turner.turn_back(control);
    return IsWindowVisible(control);
}

void pages::show_with(HWND control) {
    for (HWND each = control; each; each = around(each))
        if (is_covered_page(each)) {
            FN_CTLDATA& page = *app::record_of(each);
            page_holder_of(page).show(page);
        }
}

// In the outermost place, which has the others.
HWND pages::seen_before(HWND control, std::uint32_t pressed, HWND where_they_are) {
    HWND found = nullptr;
    for (HWND each = control; each && !IsChild(each, where_they_are); each = around(each))
        if (const HWND seen = seen_for(each, pressed); is_another(seen, each)) found = seen;
    return found;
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
