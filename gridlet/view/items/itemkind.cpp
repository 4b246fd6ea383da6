#include "itemkind.h"

#include "gridlet/definition/shown.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/typeahead.h"
#include "gui/numbers.h"
#include "shr/textview.h"

namespace gridlet {

namespace {

// A value with as many digits as items usually have. `places` are those of decimals.
value usual_item(type of, std::int32_t places) {
    value made{of};
    made.is_null = false;
    if (of >= type::date && of <= type::datetime)
        made.moment = {0, 128, 11, 28, 23, 58, 58, 0};
    else if (of == type::decimal)
        (void)read_item(
            places ? u"9999999." + std::u16string(static_cast<std::size_t>(places), u'9') : u"9999999", of,
            made);
    else if (of == type::real || of == type::double_)
        made.number = 99999.99;
    else
        made.integer = 9999999;
    return made;
}

}  // namespace

const item_kind& kind_of(const element& column, type its_type) {
    if (column.kind == kinds::document) return document_items();
    if (column.kind != kinds::column) return typed_items();
    const std::u16string_view wanted = column[property::edit];
    if (!column[property::child].empty() && (wanted.empty() || wanted == u"list")) return offered_items();
    const bool has_calendar = its_type != type::time;
    if (wanted == u"date" && !has_calendar) return masked_items();
#define ITEM_KIND(word, made_by) \
    if (wanted == u## #word) return made_by();
#include "gridlet/definition/itemkinds.def"
#undef ITEM_KIND
    if (!column[property::values].empty()) return listed_items();
    if (its_type == type::boolean) return ticked_items();
    if (its_type < type::date || its_type > type::datetime) return typed_items();
    return has_calendar ? dated_items() : masked_items();
}

std::optional<std::u16string> item_kind::text(looks&, const element&, const value&) const { return {}; }

std::int32_t item_kind::width(const element& column, type its_type, const draw::font& font) const {
    std::int32_t widest = 0;
    for (const value_pair& each : read_pairs(column[property::values]))
        widest = std::max(widest, font.width(each.shown));
    if (widest) return widest;
    const std::int32_t places = column.type.detail < 0 ? 2 : column.type.detail;
    if (its_type != type::text)
        return font.width(shown_text(column, usual_item(its_type, places), shr::user_country()));
    const auto masked = static_cast<std::int32_t>(column[property::format].size());
    const std::int32_t declared = std::max(column.type.detail, masked);
    if (column.type.detail < 1 || declared > longest_text) return longest_text * font.average_width();
    // Short texts are mostly codes of capitals and digits, longer ones may be numbers of books or accounts.
    constexpr std::u16string_view code = u"WM0ABCDE";
    return std::max(font.width(code.substr(0, static_cast<std::size_t>(declared))),
                    declared * std::max(font.average_width(), font.width(u"0")));
}

bool item_kind::paint(draw::painter&, const placed_item&, const item_look&) const { return false; }

std::optional<bool> item_kind::ticked(const placed_item&) const { return {}; }

std::optional<std::u16string> item_kind::pressed(const placed_item&, std::optional<draw::point>) const {
    return {};
}

std::vector<value_pair> item_kind::offers(looks&, const element& column) const {
    return read_pairs(column[property::values]);
}

// Kinds without an editor, and lists, take a pasted text as a choice.
std::optional<offered_text> item_kind::pasted(const placed_item& item, const pasted_text& given) const {
    if (changes != change::by_press && changes != change::by_list) return {};
    const auto found = find_offered(offers(item.in, *item.at.of), given.shown);
    return found ? offered_text{found->shown}
                 : offered_text{std::u16string(shr::trimmed(given.shown)), false};
}

void item_kind::prepare(looks&, std::u16string_view) const {}

HWND item_kind::make_window(HWND, const placed_item&) const { return nullptr; }

std::u16string item_kind::field_text(const element&, const typed_form& form,
                                     std::u16string_view plain) const {
    return text_for_user(plain, form.its_type, *form.there);
}

std::u16string item_kind::text_in(HWND editor, const typed_form&) const { return gui::text_of(editor); }

bool item_kind::is_offered(HWND) const { return true; }

void item_kind::set_text(HWND editor, const std::u16string& text, const typed_form&) const {
    SetWindowTextW(editor, text.c_str());
    SendMessageW(editor, EM_SETSEL, 0, -1);
}

void item_kind::drop_down(HWND) const {}

editor_event item_kind::event_of(std::uint16_t code) const {
    return code == EN_CHANGE      ? editor_event::typed
           : code == EN_KILLFOCUS ? editor_event::left
                                  : editor_event::nothing;
}

std::optional<value_pair> find_offered(std::span<const value_pair> among, std::u16string_view shown) {
    const std::u16string_view wanted = shr::trimmed(shown);
    const auto same = std::ranges::find(among, wanted, &value_pair::shown);
    if (same != among.end()) return *same;
    const auto find = [&](bool is_whole) {
        const auto text_of = [&](std::size_t each) -> const std::u16string& { return among[each].shown; };
        return wanted.empty() ? -1 : gui::find_row(among.size(), -1, wanted, text_of, is_whole);
    };
    const std::int64_t named = find(true), found = named < 0 ? find(false) : named;
    return found < 0 ? std::nullopt : std::optional(among[static_cast<std::size_t>(found)]);
}

HWND make_editor(HWND view, const placed_item& item, const char16_t* window_kind, std::uint32_t style,
                 std::uint32_t frame) {
    if (item.at.from_right) frame |= WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR;
    return CreateWindowExW(frame, window_kind, u"", WS_CHILD | WS_CLIPSIBLINGS | style, 0, 0,
                           item.at.area.width(), item.at.area.height(), view, nullptr, nullptr, nullptr);
}

}  // namespace gridlet
