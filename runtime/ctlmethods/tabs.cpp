// The pages of tabs, and methods for them.
//
// The pages are the tab's parts, in the order of their titles. Each page has a window that fills the tab, and
// only that of the selected page is shown.
#include "gui/controls/tabs/tabs.h"

#include "controls/taborder.h"
#include "ctlmethods/ctlmethods.h"
#include "method.h"
#include "objmgr/objects.h"
#include "pictures.h"
#include "shr/profile.h"
#include "shr/text.h"
#include "systemtypes/events.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

using namespace ctlmethods;

namespace {

namespace tabs = gui::tabs;

struct page_state {
    bool is_filled = false, is_constructed = false;
};
struct tab_state {
    bool has_begun = false;
    std::int32_t lost = 0;                 // the place of the selected page that was closed
    const FN_CTLDATA* untitled = nullptr;  // the page that is being moved, whose title is removed meanwhile
};

std::int32_t count(HWND tab) { return static_cast<std::int32_t>(send(tab, TCM_GETITEMCOUNT)); }
std::int32_t chosen(HWND tab) { return static_cast<std::int32_t>(send(tab, TCM_GETCURSEL)); }

std::int32_t place_of(const FN_CTLDATA& page) {
    const std::vector<FN_CTLDATA*>& pages = page.holder->parts;
    return static_cast<std::int32_t>(std::ranges::find(pages, &page) - pages.begin());
}

// Returns the place of a page's title; -1 while it has none.
std::int32_t title_of(const FN_CTLDATA& page) {
    const FN_CTLDATA* const untitled = page.holder->attached.get<tab_state>().untitled;
    if (untitled == &page) return -1;
    return place_of(page) - (untitled && place_of(*untitled) < place_of(page));
}

kept_control page_at(const FN_CTLDATA& tab, std::int32_t place) {
    const bool has = place >= 0 && place < static_cast<std::int32_t>(tab.parts.size());
    return kept_control(has ? tab.parts[static_cast<std::size_t>(place)] : nullptr);
}

std::vector<kept_control> pages_of(const FN_CTLDATA& tab) { return {tab.parts.begin(), tab.parts.end()}; }

// Returns nothing for the usual colour, and for a transparent one.
std::optional<draw::colour> colour_of(const visible_fields& page, attribute name, std::uint32_t usual) {
    const auto wanted = static_cast<std::uint32_t>(page.number(name));
    if (wanted == usual || wanted & transparent_colour) return std::nullopt;
    return colour_of_script(page.number(name));
}

// Adds the picture of a page, or a sign when it can't be found.
std::int32_t add_picture_of(FN_CTLDATA& page) {
    const HWND tab = page.holder->window;
    const std::u16string name = visible_fields(page).text(attribute::picturename);
    if (name.empty()) return -1;
    constexpr picture_fields fields{attribute::none_, attribute::none_, attribute::picturemaskcolor};
    std::shared_ptr<draw::picture_list> pictures = tabs::pictures(tab);
    std::int32_t place = add_picture(page, pictures, name, fields);
    if (place < 0) place = add_picture(page, pictures, u"NotFound!", fields);
    if (place >= 0) tabs::set_pictures(tab, pictures);
    return place;
}

void remove_picture_of(HWND tab, std::int32_t place) {
    const std::optional<tabs::item> old = tabs::at(tab, place);
    if (!old || old->picture < 0) return;
    send(tab, TCM_REMOVEIMAGE, old->picture);
    if (const auto pictures = tabs::pictures(tab); pictures && !pictures->count())
        tabs::set_pictures(tab, nullptr);
}

tabs::item item_of(const FN_CTLDATA& page, std::int32_t picture) {
    const visible_fields fields(page);
    return {fields.text(attribute::text),
            fields.text(attribute::hintlettext),
            picture,
            0,
            fields.is_true(attribute::enabled),
            fields.is_true(attribute::visible),
            colour_of(fields, attribute::tabtextcolor, window_text_colour),
            colour_of(fields, attribute::tabbackcolor, button_face_colour)};
}

// Shows the new page before the old one is hidden, so that the tab's background doesn't flash.
void show_page(FN_CTLDATA& tab, std::int32_t place) {
    const kept_control shown = page_at(tab, place);
    const std::vector<kept_control> pages = pages_of(tab);
    if (shown && visible_fields(*shown).is_true(attribute::visible)) ShowWindow(shown->window, SW_SHOW);
    for (const kept_control& each : pages)
        if (each && (each.get() != shown.get() || !visible_fields(*each).is_true(attribute::visible)))
            ShowWindow(each->window, SW_HIDE);
}

HWND first_in(FN_CTLDATA& page) {
    FN_CTLDATA* around = page.window_around();
    if (!around) return GetFocus();
    for (HWND each : controls::tab_order_of(*around))
        if (IsChild(page.window, each)) return each;
    return page.holder->window;
}

void tell_chosen(const FN_CTLDATA& tab) {
    visible_fields(tab).set(attribute::selectedtab, chosen(tab.window) + 1);
}

bool can_choose(HWND tab, std::int32_t place) {
    const std::optional<tabs::item> found = tabs::at(tab, place);
    return found && found->visible && found->enabled;
}

// Moves a page before the one at the new place, or to the end.
bool move(FN_CTLDATA& tab, item_place from, item_place to) {
    const HWND window = tab.window;
    const kept_control moved = page_at(tab, from.place), shown = page_at(tab, chosen(window)), kept(&tab);
    std::optional<tabs::item> item = tabs::at(window, from.place);
    const std::int32_t last = count(window) - 1;
    // Each of these messages may have run a script that closed a page.
    if (!kept || !moved || !item || place_of(*moved) != from.place || tab.parts.size() != last + 1U)
        return false;
    std::int32_t place = to.place < 0 || to.place > last ? last + 1 : to.place;
    if (from.place < place) --place;
    std::erase(tab.parts, moved.get());
    tab.parts.insert(tab.parts.begin() + place, moved.get());
    const FN_CTLDATA*& untitled = tab.attached.get<tab_state>().untitled;
    untitled = moved.get();
    send(window, TCM_DELETEITEM, from.place);
    untitled = nullptr;
    if (!kept || !moved || tabs::insert(window, place_of(*moved), *item) < 0) return false;
    if (shown) send(window, TCM_SETCURSEL, place_of(*shown));
    if (!kept) return false;
    tell_chosen(tab);
    controls::rebuild_array(tab);
    return true;
}

// Finds a page by its object, class name or number. Returns -1 when there is none.
std::int32_t find_page(COB_THIS* session, const FN_CTLDATA& tab, const value_record& wanted) {
    if (is_class_type(wanted.type)) {
        const auto found = std::ranges::find(tab.parts, wanted.pointer<OB_OBJECT>(), &FN_CTLDATA::object);
        return found == tab.parts.end() ? -1 : static_cast<std::int32_t>(found - tab.parts.begin());
    }
    if (wanted.type != type_string) return ot_get_long_value(session, &wanted) - 1;
    const auto* name = static_cast<const char16_t*>(ot_get_valptr(session, &wanted));
    for (const FN_CTLDATA* page : tab.parts) {
        const char16_t* its_class = nullptr;
        if (page->object) page->object->getClassName(&its_class);
        if (name && its_class && shr_text_compare_no_case(name, its_class) == 0) return place_of(*page);
    }
    return -1;
}

FN_CTLDATA* own_page(COB_THIS* session) {
    FN_CTLDATA* page = app::record_of(session, session->current_object);
    return page && page->holder && &page->holder->family.pages() == &tab_pages() ? page : nullptr;
}

void update_page(FN_CTLDATA& page, attribute changed) {
    FN_CTLDATA& tab = *page.holder;
    const kept_control kept(&page);
    const std::int32_t place = place_of(page);
    const std::optional<tabs::item> old = tabs::at(tab.window, place);
    if (!old || !kept) return;
    std::int32_t picture = old->picture;
    if (changed == attribute::picturename) {
        remove_picture_of(tab.window, place);
        if (!kept) return;
        picture = add_picture_of(page);
        if (!kept) return;
    }
    tabs::set(tab.window, place, item_of(page, picture));
    if (kept && changed == attribute::visible) show_page(tab, chosen(tab.window));
    if (kept) ctlmethods::resize_pages(tab);
}

// Makes the page's controls. Returns false when they exist already.
bool fill(FN_CTLDATA& page) {
    if (std::exchange(page.attached.get<page_state>().is_filled, true)) return false;
    const kept_control kept(&page);
    controls::create_all(page);
    if (!kept) return true;
    controls::number_radio_buttons(page);
    controls::forget_tab_order(page);
    if (page_holder_of(page).takes_event(page, ovm_constructor))
        app::fire_in_all(page.window, ovm_constructor);
    if (kept) pages::begin(page);
    return true;
}

// Selects another page when the selected one was closed.
void show_any(FN_CTLDATA& tab) {
    const kept_control kept(&tab);
    const HWND window = tab.window;
    const std::int32_t last = count(window) - 1;
    if (chosen(window) < 0 && last >= 0) {
        std::int32_t next = std::min(tab.attached.get<tab_state>().lost, last);
        while (next < last && !can_choose(window, next)) ++next;
        while (next > 0 && !can_choose(window, next)) --next;
        // A page must be selected even if a script refuses, since the old one is closed.
        if (!ctlmethods::select_page(tab, next + 1) && kept) {
            send(window, TCM_SETCURSEL, next);
            if (kept) ctlmethods::page_chosen(tab);
        }
    }
    if (kept) tell_chosen(tab);
}

const struct : page_holder {
    bool shows_one() const override { return true; }

    void added(FN_CTLDATA& page) const override {
        const HWND tab = page.holder->window;
        const kept_control kept(&page);
        const std::int32_t picture = add_picture_of(page);
        if (!kept) return;
        const std::int32_t place = place_of(page);
        if (tabs::insert(tab, place, item_of(page, picture)) < 0) return;
        if (place != chosen(tab)) ShowWindow(page.window, SW_HIDE);
    }
    void opened(FN_CTLDATA& page, std::int32_t place) const override {
        const kept_control kept(&page), tab(page.holder);
        if (count(tab->window) == 1 && tab) ctlmethods::page_chosen(*tab);
        if (tab) ctlmethods::resize_pages(*tab);
        if (kept && place >= 1 && place - 1 < place_of(page)) move(*tab, {place_of(page)}, {place - 1});
    }
    void leaves(FN_CTLDATA& page) const override {
        FN_CTLDATA& tab = *page.holder;
        const std::int32_t place = title_of(page);
        const HWND window = tab.window;
        if (place_of(page) >= static_cast<std::int32_t>(tab.parts.size())) return;
        std::erase(tab.parts, &page);
        if (place < 0) {
            tab.attached.get<tab_state>().untitled = nullptr;
            return;
        }
        if (place == chosen(window)) tab.attached.get<tab_state>().lost = place;
        remove_picture_of(window, place);
        send(window, TCM_DELETEITEM, place);
    }
    // The array `control` is updated first, so that scripts don't find the closed page in it.
    void has_lost_page(FN_CTLDATA& tab) const override {
        const kept_control kept(&tab);
        controls::rebuild_array(tab);
        if (kept) show_any(tab);
    }
    void assigned(FN_CTLDATA& page, attribute changed) const override { update_page(page, changed); }
    bool fills_at_once(FN_CTLDATA& page) const override {
        return page.attached.get<page_state>().is_filled =
                   !visible_fields(*page.holder).is_true(attribute::createondemand);
    }
    // The first event of a page is its `constructor`, which it gets only once.
    bool takes_event(FN_CTLDATA& page, std::uint16_t event) const override {
        page_state& state = page.attached.get<page_state>();
        if (event != ovm_constructor) return state.is_constructed;
        return state.is_filled && !std::exchange(state.is_constructed, true);
    }

    void go_to(FN_CTLDATA& page) const override {
        const kept_control kept(&page);
        if (!ctlmethods::select_page(*page.holder, place_of(page) + 1) || !kept) return;
        const HWND focus = GetFocus();
        if (!IsChild(page.window, focus)) controls::lead_to(first_in(page));
    }
    void show(FN_CTLDATA& page) const override { ctlmethods::select_page(*page.holder, place_of(page) + 1); }
    void begins(FN_CTLDATA& tab) const override {
        static const bool later = shr_profile_get_int(u"ov", u"UseTabInitEvent", 0) != 0;
        if (later)
            PostMessageW(tab.window, ctlmethods::tab_begins, 0, 0);
        else
            ctlmethods::select_first_page(tab);
    }
    bool shows_next(FN_CTLDATA& tab, bool backwards) const override {
        const std::int32_t all = count(tab.window), now = all > 1 ? chosen(tab.window) : 0;
        if (all < 2) return false;
        for (std::int32_t step = 1; step < all; ++step) {
            const std::int32_t next = (now + (backwards ? all - step : step)) % all;
            if (!can_choose(tab.window, next)) continue;
            ctlmethods::select_page(tab, next + 1);
            break;
        }
        return true;
    }
} page_family;

}  // namespace

OV_METHOD(fnTCMoveTab, success, move)

OV_EXPORT std::uint32_t fnTCSelectTab(COB_THIS* session, std::uint32_t given_count) {
    sysfunc::arguments given(session, given_count);
    const value_record* wanted = given.value();
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    FN_CTLDATA* tab = app::record_of(session, session->current_object);
    const std::int32_t place = tab ? find_page(session, *tab, *wanted) : -1;
    return sysfunc::give_success(session, tab && ctlmethods::select_page(*tab, place + 1));
}

OV_EXPORT std::uint32_t fnPageCreated(COB_THIS* session, std::uint32_t) {
    const FN_CTLDATA* page = own_page(session);
    const page_state* state = page ? page->attached.find<page_state>() : nullptr;
    return sysfunc::give_boolean(session, state && state->is_filled);
}

OV_EXPORT std::uint32_t fnCreatePage(COB_THIS* session, std::uint32_t) {
    FN_CTLDATA* page = own_page(session);
    return sysfunc::give_success(session, page && fill(*page));
}

const page_holder& tab_pages() { return page_family; }

void ctlmethods::fill_all_pages(FN_CTLDATA& tab) {
    for (const kept_control& each : pages_of(tab))
        if (each) fill(*each);
}

void ctlmethods::resize_pages(FN_CTLDATA& tab) {
    RECT area{};
    GetClientRect(tab.window, &area);
    send(tab.window, TCM_ADJUSTRECT, 0, reinterpret_cast<std::intptr_t>(&area));
    for (const kept_control& each : pages_of(tab))
        if (each)
            MoveWindow(each->window, area.left, area.top, std::max(0, area.right - area.left),
                       std::max(0, area.bottom - area.top), true);
}

bool ctlmethods::select_page(FN_CTLDATA& tab, std::int32_t page) {
    tab.attached.get<tab_state>().has_begun = true;
    return tabs::choose(tab.window, page - 1);
}

void ctlmethods::select_first_page(FN_CTLDATA& tab) {
    if (tab.window && chosen(tab.window) >= 0 && !tab.attached.get<tab_state>().has_begun)
        ctlmethods::select_page(tab, chosen(tab.window) + 1);
}

void ctlmethods::show_chosen_page(FN_CTLDATA& tab) { show_page(tab, chosen(tab.window)); }

void ctlmethods::page_chosen(FN_CTLDATA& tab) {
    const kept_control kept(&tab);
    tell_chosen(tab);
    const kept_control page = page_at(tab, chosen(tab.window));
    if (page) fill(*page);
    if (!kept) return;
    const bool had_focus = IsChild(tab.window, GetFocus());
    show_page(tab, chosen(tab.window));
    if (!had_focus || !page || IsChild(page->window, GetFocus())) return;
    controls::lead_to(first_in(*page));
}

std::int32_t ctlmethods::tab_at_cursor(FN_CTLDATA& tab) {
    const std::int64_t place = hit_at_cursor<gui::TCHITTESTINFO>(tab.window, TCM_HITTEST);
    return static_cast<std::int32_t>(place < 0 ? -1 : place + 1);
}
