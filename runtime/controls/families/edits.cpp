// Edit controls with one line and with several.
#include "edits.h"

#include "controls/typedtexts.h"
#include "gui/controls/edit/edit.h"
#include "gui/keys.h"
#include "systemtypes/events.h"

namespace {

bool has_lines(const FN_CTLDATA& edit) { return gui::style_of(edit.window).style & ES_MULTILINE; }

void set_limit(FN_CTLDATA& edit) {
    constexpr std::uint16_t most = 32768;
    const visible_fields fields(edit);
    const attribute name = fields.has(attribute::limit) ? attribute::limit : attribute::maximumlength;
    const auto limit = static_cast<std::uint16_t>(fields.number(name));
    SendMessageW(edit.window, EM_LIMITTEXT, std::min(limit, most), 0);
}

// Keeps the attribute `text` equal to what the control shows.
void keep_text(FN_CTLDATA& edit) { visible_fields(edit).set(attribute::text, win::text_of(edit.window)); }

void keep_change(FN_CTLDATA& edit) {
    const auto part = gui::edit::replaced(edit.window);
    if (!part ||
        !visible_fields(edit).replace(attribute::text, part->whole - part->text.size() + part->removed,
                                      part->place, part->removed, part->text))
        keep_text(edit);
}

// A transparent edit shows no placeholder.
void set_placeholder(FN_CTLDATA& edit) {
    const visible_fields fields(edit);
    if (!fields.has(attribute::placeholdertext)) return;
    const std::u16string text =
        fields.number(attribute::transparency) > 0 ? u"" : fields.text(attribute::placeholdertext);
    SendMessageW(edit.window, EM_SETCUEBANNER, 0, reinterpret_cast<LPARAM>(text.c_str()));
}

// Whether Enter begins a new line: it does unless a button of the window takes it.
bool enter_makes_line(FN_CTLDATA& edit) {
    if (!has_lines(edit)) return false;
    return visible_fields(edit).is_true(attribute::ignoredefaultbutton) || !enter_presses_button(edit);
}

// Whether to ignore a letter whose key has already done something else, or that a read-only edit refuses.
bool drops_letter(FN_CTLDATA& edit, WPARAM letter) {
    if (letter == VK_TAB) return GetKeyState(VK_CONTROL) >= 0 || !has_lines(edit);
    if (letter == VK_RETURN) return !enter_makes_line(edit);
    if (letter < u' ' || !visible_fields(edit).is_true(attribute::displayonly)) return false;
    MessageBeep(0);
    return true;
}

}  // namespace

void edit_family::made(FN_CTLDATA& edit) const {
    const kept_control kept(&edit);
    set_limit(edit);
    set_placeholder(edit);
    if (has_lines(edit)) set_tab_stops(edit, EM_SETTABSTOPS);
    if (kept) keep_text(edit);
}

void edit_family::assigned(FN_CTLDATA& edit, attribute changed) const {
    switch (changed) {
        case attribute::limit:
        case attribute::maximumlength: return set_limit(edit);
        case attribute::placeholdertext:
        case attribute::transparency: return set_placeholder(edit);
        case attribute::text:
        case attribute::textcase: return keep_text(edit);
        case attribute::tabstops: return set_tab_stops(edit, EM_SETTABSTOPS);
        default: return;
    }
}

bool edit_family::wants_key(FN_CTLDATA& edit, std::uint32_t key) const {
    return key == VK_RETURN && enter_makes_line(edit);
}

std::optional<LRESULT> edit_family::take(FN_CTLDATA& edit, std::uint32_t message, WPARAM wparam,
                                         LPARAM) const {
    if (message == WM_CHAR && drops_letter(edit, wparam)) return 0;
    return {};
}

void edit_family::tell_typed(FN_CTLDATA& edit) const { ::tell_typed(edit, edit.window, ovm_enmodified); }

std::uint16_t edit_family::tells(FN_CTLDATA& edit, std::int32_t code, std::uint16_t event, LPARAM) const {
    if (code == EN_UPDATE) keep_change(edit);
    if (code == EN_KILLFOCUS) tell_left(edit, edit.window);
    return event;
}

const control_family& edits() {
    static constexpr edit_family family;
    return family;
}
