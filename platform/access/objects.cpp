// Answers the calls of screen readers about objects, by one table. Properties are in properties.cpp.
#include <systemd/sd-bus.h>

#include <algorithm>
#include <cstring>

#include "access/request.h"
#include "access/text.h"
#include "win/utf8.h"

namespace readers {

namespace {

using gui::accessible;
using gui::accessible_role;

// One row for each role, so that GetRole and GetRoleName answer from the same place and can't
// disagree.
struct role_entry {
    accessible_role role;
    std::uint32_t number;
    const char* name;
};
// Searched from the front by role, so the first row of a role wins. Numbers may repeat: client,
// pane, border and page all answer 39, "panel", so a number can't be turned back into a role.
constexpr role_entry roles[] = {
    {accessible_role::title_bar, 104, "title bar"},
    {accessible_role::menu_bar, 34, "menu bar"},
    {accessible_role::scroll_bar, 48, "scroll bar"},
    {accessible_role::alert, 2, "alert"},
    {accessible_role::window, 23, "frame"},
    {accessible_role::client, 39, "panel"},
    {accessible_role::menu, 33, "menu"},
    {accessible_role::menu_item, 35, "menu item"},
    {accessible_role::tool_tip, 64, "tool tip"},
    {accessible_role::application, 75, "application"},
    {accessible_role::document, 82, "document frame"},
    {accessible_role::pane, 39, "panel"},
    {accessible_role::chart, 80, "chart"},
    {accessible_role::dialog, 16, "dialog"},
    {accessible_role::border, 39, "panel"},
    {accessible_role::group, 99, "grouping"},
    {accessible_role::separator, 50, "separator"},
    {accessible_role::tool_bar, 63, "tool bar"},
    {accessible_role::status_bar, 54, "status bar"},
    {accessible_role::table, 55, "table"},
    {accessible_role::column_header, 57, "table column header"},
    {accessible_role::row_header, 58, "table row header"},
    {accessible_role::column, 10, "column header"},
    {accessible_role::row, 90, "table row"},
    {accessible_role::cell, 56, "table cell"},
    {accessible_role::link, 88, "link"},
    {accessible_role::list, 98, "list box"},
    {accessible_role::list_item, 32, "list item"},
    {accessible_role::tree, 65, "tree"},
    {accessible_role::tree_item, 91, "tree item"},
    {accessible_role::tab, 37, "page tab"},
    {accessible_role::page, 39, "panel"},
    {accessible_role::indicator, 103, "level bar"},
    {accessible_role::picture, 27, "image"},
    {accessible_role::label, 29, "label"},
    {accessible_role::text, 79, "entry"},
    {accessible_role::button, 43, "push button"},
    {accessible_role::check_box, 7, "check box"},
    {accessible_role::radio_button, 44, "radio button"},
    {accessible_role::combo_box, 11, "combo box"},
    {accessible_role::drop_list, 11, "combo box"},
    {accessible_role::progress_bar, 42, "progress bar"},
    {accessible_role::slider, 51, "slider"},
    {accessible_role::spin_button, 52, "spin button"},
    {accessible_role::tab_list, 38, "page tab list"},
};

// The flags come before the table. A password field answers 40 even when it has several lines,
// text with several lines answers 61, and only text with one line reaches its row, 79. A role
// without a row answers 67. The result is a copy, but its name points to a literal and stays
// valid.
role_entry role_of(const accessible& what) {
    if (what.password) return {what.role, 40, "password text"};
    if (what.role == accessible_role::text && what.several_lines) return {what.role, 61, "text"};
    const auto* const found = std::ranges::find(roles, what.role, &role_entry::role);
    return found == std::end(roles) ? role_entry{what.role, 67, "unknown"} : *found;
}

int role(request& r) { return r.reply("u", role_of(r.what).number); }
int role_name(request& r) { return r.reply("s", role_of(r.what).name); }

// Packs the flags into a set of 64 bits, sent as two words with the lower one first.
int state(request& r) {
    const accessible& w = r.what;
    // A disabled field isn't writable, though it doesn't count as read-only either: it lacks both
    // 7 and 43.
    const bool writable = w.text && !w.read_only && w.enabled;
    struct bit {
        bool on;
        int number;
    };
    // One flag may set two bits, as enabled does with 8 and 24 and visible with 25 and 30. Text
    // has either 17 or 26, never both. A number must stay below 64, or it would write past the two
    // words.
    const bit bits[]{{r.self.is_active(r.about), 1},
                     {w.checked, 4},
                     {writable, 7},
                     {w.enabled, 8},
                     {w.expandable, 9},
                     {w.expanded, 10},
                     {w.focusable, 11},
                     {r.self.is_focused(r.about), 12},
                     {w.modal, 16},
                     {w.text && w.several_lines, 17},
                     {w.pressed, 20},
                     {w.selectable, 22},
                     {w.selected, 23},
                     {w.enabled, 24},
                     {w.visible, 25},
                     {w.text && !w.several_lines, 26},
                     {w.visible, 30},
                     {w.mixed, 32},
                     {w.text.has_value(), 38},
                     {w.checkable, 41},
                     {w.read_only, 43}};
    std::uint32_t words[2]{};
    // Number 38 goes to word 38 / 32 = 1, as bit 38 % 32 = 6. The remainder is taken before the
    // shift.
    for (const bit& one : bits)
        if (one.on) words[one.number / 32] |= 1U << one.number % 32;
    // An array in a list of values starts with its length, here 2.
    return r.reply("au", 2, words[0], words[1]);
}

// The place starts as -1, which server::child refuses, so a call whose number can't be read gets
// the null object and not the first child.
int child_at(request& r) {
    int place = -1;
    r.read("i", &place);
    return reply_object(r, r.self.child(r.about, r.what, place));
}

// The number of children is not fixed when this is compiled, so the array is opened, filled one by
// one and closed. It must be closed before reply_with sends the message.
int children(request& r) {
    return reply_with(r, [&](sd_bus_message* reply) {
        sd_bus_message_open_container(reply, 'a', "(so)");
        for (const object& one : r.self.children(r.about, r.what)) r.self.append(reply, one);
        return sd_bus_message_close_container(reply);
    });
}

// The application has no window, and answers 0 without asking the server.
int place_in_parent(request& r) { return r.reply("i", r.about.window ? r.self.place_in_parent(r.about) : 0); }

// An object without a window stands for the application; path_of gives it the root path.
int application(request& r) { return reply_object(r, object()); }

// Built for each call from what the object has now, so the list can change during its life: a text
// that becomes read-only loses the editable interface. The application gets its own interface in
// place of the component one, which needs a window.
int interfaces(request& r) {
    std::vector<const char*> all{accessible_calls};
    if (!r.about.window) all.push_back(application_calls);
    if (r.about.window) all.push_back(component_calls);
    if (!r.what.action.empty()) all.push_back(action_calls);
    if (r.what.text) all.push_back(text_calls);
    if (r.what.text && !r.what.read_only) all.push_back(editable_calls);
    if (r.what.value) all.push_back(value_calls);
    if (!r.what.columns.empty()) all.push_back(table_calls);
    if (r.what.role == accessible_role::cell) all.push_back(cell_calls);
    // The list is passed without a length; the null marks its end.
    all.push_back(nullptr);
    return reply_with(r, [&](sd_bus_message* reply) {
        // The cast is needed only for the parameter's type. The strings are copied into the
        // message and not changed.
        return sd_bus_message_append_strv(reply, const_cast<char**>(all.data()));
    });
}

int no_relations(request& r) { return r.reply("a(ua(so))", 0); }
// A level of 0 means that the object has none, and the entry is left out. The string made for the
// level lives until the reply has been built.
int attributes(request& r) {
    if (!r.what.level) return r.reply("a{ss}", 1, "toolkit", "orvant");
    return r.reply("a{ss}", 2, "toolkit", "orvant", "level", std::to_string(r.what.level).c_str());
}
// With a null locale, setlocale changes nothing and returns the present one.
int locale(request& r) { return r.reply("s", std::setlocale(LC_MESSAGES, nullptr)); }

// Returns the object's area on the screen (0), in its window (1) or in its parent (2).
draw::rectangle area_for(request& r, std::uint32_t from) {
    // Climbs to the outermost window, since the object may lie in a window inside of other
    // windows.
    HWND top = r.about.window;
    while (const HWND next = r.self.windows().parent(top)) top = next;
    // Any number but 1 and 2 is taken as 0. The object then has no window, and the area stays as
    // it is on the screen.
    const object around = from == 1 ? object{top} : from == 2 ? r.self.parent(r.about) : object();
    const auto outer = around.window ? r.self.ask(around) : std::nullopt;
    // With the object at 120, 80 on the screen and the outer one at 100, 50, the result starts at
    // 20, 30. If the outer object no longer answers, or a top window is asked for its place in its
    // parent, the screen's numbers are returned.
    return outer ? r.what.place.moved(-outer->place.left, -outer->place.top) : r.what.place;
}

// The last two numbers are a width and a height, not the right and bottom edges. When the kind
// can't be read it stays 0, the screen.
int extents(request& r) {
    std::uint32_t from = 0;
    r.read("u", &from);
    const draw::rectangle area = area_for(r, from);
    return r.reply("(iiii)", area.left, area.top, area.width(), area.height());
}
int position(request& r) {
    std::uint32_t from = 0;
    r.read("u", &from);
    const draw::rectangle area = area_for(r, from);
    return r.reply("ii", area.left, area.top);
}
// The size is the same in all three systems, so the kind of coordinates isn't asked for.
int size(request& r) { return r.reply("ii", r.what.place.width(), r.what.place.height()); }
// The point comes in the system that the caller names, so the area is moved into that system
// before the two are compared.
int contains(request& r) {
    int x = 0, y = 0;
    std::uint32_t from = 0;
    r.read("iiu", &x, &y, &from);
    return r.reply("b", static_cast<int>(area_for(r, from).contains(draw::point{x, y})));
}
// Goes down from the object to the innermost one that holds the point. A point outside of the
// object itself gives the null object.
int object_at_point(request& r) {
    int x = 0, y = 0;
    std::uint32_t from = 0;
    r.read("iiu", &x, &y, &from);
    const draw::rectangle area = area_for(r, from);
    // Children give their places on the screen, so the point is brought there first. If the object
    // is at 120, 80 on the screen and at 20, 30 in its window, the point 25, 35 of the window
    // becomes 125, 85.
    const draw::point on_screen = draw::point{x, y} - area.corner() + r.what.place.corner();
    std::optional<object> found;
    if (r.what.place.contains(on_screen)) found = r.about;
    // Each round goes one level down, and the first round in which no child holds the point ends
    // the search.
    for (bool deeper = found.has_value(); deeper;) {
        deeper = false;
        // Asked anew on each level, since a window can go away meanwhile. The list is then empty,
        // and the last object found is the answer.
        const auto whole = r.self.ask(*found);
        for (const object& child : whole ? r.self.children(*found, *whole) : std::vector<object>()) {
            const auto inner = r.self.ask(child);
            // Children that have gone are passed over. Where children overlap, the first in the
            // order of server::children wins, so parts come before inner windows.
            if (!inner || !inner->place.contains(on_screen)) continue;
            found = child;
            deeper = true;
            break;
        }
    }
    return reply_object(r, found);
}
// Decided by the window alone: a part answers like the window it is in, 3 when that has a parent
// and 7 when not.
int layer(request& r) { return r.reply("u", r.self.windows().parent(r.about.window) ? 3 : 7); }
// Focus goes to a whole window; a part can't be given it here, so its window takes it.
int take_focus(request& r) {
    return r.reply("b", static_cast<int>(r.self.windows().take_focus(r.about.window)));
}

// An object has one action at most, so the number that the caller sends isn't read.
int action_name(request& r) { return r.reply("s", win::to_utf8(r.what.action).c_str()); }
int action_key(request& r) { return r.reply("s", win::to_utf8(r.what.shortcut).c_str()); }
// Must agree with the property NActions: one entry when there is an action, none otherwise. The
// middle string is left empty.
int actions(request& r) {
    if (r.what.action.empty()) return r.reply("a(sss)", 0);
    return r.reply("a(sss)", 1, win::to_utf8(r.what.action).c_str(), "",
                   win::to_utf8(r.what.shortcut).c_str());
}
// A disabled object refuses at once, without the window being asked. Here the part is passed on,
// so a single item can be acted on.
int act(request& r) {
    const bool can = !r.what.action.empty() && r.what.enabled;
    return r.reply("b", static_cast<int>(can && r.self.windows().act(r.about.window, r.about.part)));
}

// Places count whole characters, not UTF-16 units, so the text is converted before it is cut. In a
// text of 5 characters, 2 and -1 give 2 to 5, 3 and 99 give 3 to 5, and 4 and 2 give an empty
// string at 4.
int whole_text(request& r) {
    int begin = 0, end = -1;
    r.read("ii", &begin, &end);
    const std::u32string text = win::characters(r.text());
    const int length = static_cast<int>(text.size());
    // The beginning is limited first, because it is the lower limit of the end. Without this,
    // substr would throw for a beginning after the text.
    begin = std::clamp(begin, 0, length);
    end = end < 0 ? length : std::clamp(end, begin, length);
    return r.reply("s", utf8(std::u32string_view(text).substr(begin, end - begin)).c_str());
}

// Sends a part with its two ends, the second just after its last character. The part must lie
// inside the text, since substr throws when it begins after the end.
int reply_part(request& r, std::u32string_view text, span part) {
    return r.reply("sii", utf8(text.substr(part.begin, part.end - part.begin)).c_str(), part.begin, part.end);
}
// The kind is used directly as a value of unit, so the order of that type's values matters here.
// Kinds above 4 count as 4.
int string_at(request& r) {
    int place = 0;
    std::uint32_t kind = 0;
    r.read("iu", &place, &kind);
    const std::u32string text = win::characters(r.text());
    return reply_part(r, text, around(text, place, static_cast<unit>(std::min(kind, 4U))));
}
// The kinds are the character, then two for each other unit: its start and its end.
unit unit_of_boundary(std::uint32_t kind) {
    constexpr unit units[]{unit::character, unit::word, unit::word, unit::sentence,
                           unit::sentence,  unit::line, unit::line};
    // Kind 4 gives a sentence, and so does 3: whether the start or the end was meant makes no
    // difference. Kinds above 6 count as a line.
    return units[std::min<std::size_t>(kind, std::size(units) - 1)];
}
// Side is -1 for the unit before the place, 0 for the one at it and 1 for the one after. As a
// template it gives three functions of the type that the table of calls needs.
template <int Side>
int text_beside(request& r) {
    int place = 0;
    std::uint32_t kind = 0;
    r.read("iu", &place, &kind);
    const std::u32string text = win::characters(r.text());
    span part = around(text, place, unit_of_boundary(kind));
    // The character just before this unit belongs to the previous one, so looking around it finds
    // that whole unit. At the start of the text there is none, and the answer is empty.
    if (Side < 0) part = part.begin > 0 ? around(text, part.begin - 1, unit_of_boundary(kind)) : span{0, 0};
    if (Side > 0) {
        const int length = static_cast<int>(text.size());
        // The end of a part is already the first character of the next one, so nothing is added.
        // After the last unit comes an empty part at the text's end.
        part = part.end < length ? around(text, part.end, unit_of_boundary(kind)) : span{length, length};
    }
    return reply_part(r, text, part);
}
// A place outside of the text gives 0, not an error.
int character_at(request& r) {
    int place = 0;
    r.read("i", &place);
    const std::u32string text = win::characters(r.text());
    const bool inside = place >= 0 && place < static_cast<int>(text.size());
    return r.reply("i", inside ? static_cast<int>(text[place]) : 0);
}
// There is one selection or none: when the anchor and the caret are equal, nothing is selected.
int selections(request& r) { return r.reply("i", r.what.anchor != r.what.caret ? 1 : 0); }
// The anchor lies after the caret when the selection was made backwards, so the two are sorted
// first. They count UTF-16 units, and are turned into characters for the reader.
int selection(request& r) {
    const auto [first, last] = std::minmax(r.what.anchor, r.what.caret);
    return r.reply("ii", to_characters(r.text(), first), to_characters(r.text(), last));
}
// All calls that move the caret or the selection end here. The ends come in characters and are
// turned into units, and what.before is added, since the window counts from further ahead than
// this object's text. With before 10, ends that convert to 3 and 5 become 13 and 15.
int select(request& r, int begin, int end) {
    const bool done = r.self.windows().select(r.about.window, r.what.before + to_units(r.text(), begin),
                                              r.what.before + to_units(r.text(), end));
    return r.reply("b", static_cast<int>(done));
}
// A caret is a selection whose two ends are the same.
int set_caret(request& r) {
    int place = 0;
    r.read("i", &place);
    return select(r, place, place);
}
int add_selection(request& r) {
    int begin = 0, end = 0;
    r.read("ii", &begin, &end);
    return select(r, begin, end);
}
// The number comes first in the message, so it has to be read to reach the ends, but it isn't used
// further.
int set_selection(request& r) {
    int number = 0, begin = 0, end = 0;
    r.read("iii", &number, &begin, &end);
    return select(r, begin, end);
}
// Draws the selection together at the caret. The caret is turned into characters because select
// turns its ends back into units.
int no_selection(request& r) {
    return select(r, to_characters(r.text(), r.what.caret), to_characters(r.text(), r.what.caret));
}
// Reports the whole text as one run without attributes: no entries, then its beginning 0 and its
// length in characters.
int text_attributes(request& r) {
    return r.reply("a{ss}ii", 0, 0, static_cast<int>(win::characters(r.text()).size()));
}
int no_attributes(request& r) { return r.reply("a{ss}", 0); }
// The string belongs to the message, and is converted while that still exists. The new text goes
// to the window, whichever part was called.
int write_text(request& r) {
    const char* text = "";
    r.read("s", &text);
    return r.reply("b", static_cast<int>(r.self.windows().write(r.about.window, win::from_utf8(text))));
}

// A function answers by sending its own reply, and returns the result of that, negative on
// failure.
struct call {
    const char *interface, *name;
    int (*answer)(request&);
};
// Found by interface and name together, as GetName and GetAttributes alone would not do:
// GetAttributes has one function for objects and another for text. Names whose answers don't
// differ share a function.
constexpr call calls[] = {
    {accessible_calls, "GetRole", role},
    {accessible_calls, "GetRoleName", role_name},
    {accessible_calls, "GetLocalizedRoleName", role_name},
    {accessible_calls, "GetState", state},
    {accessible_calls, "GetChildAtIndex", child_at},
    {accessible_calls, "GetChildren", children},
    {accessible_calls, "GetIndexInParent", place_in_parent},
    {accessible_calls, "GetApplication", application},
    {accessible_calls, "GetInterfaces", interfaces},
    {accessible_calls, "GetRelationSet", no_relations},
    {accessible_calls, "GetAttributes", attributes},
    {application_calls, "GetLocale", locale},
    {component_calls, "GetExtents", extents},
    {component_calls, "GetPosition", position},
    {component_calls, "GetSize", size},
    {component_calls, "Contains", contains},
    {component_calls, "GetAccessibleAtPoint", object_at_point},
    {component_calls, "GetLayer", layer},
    {component_calls, "GrabFocus", take_focus},
    {action_calls, "GetName", action_name},
    {action_calls, "GetLocalizedName", action_name},
    {action_calls, "GetKeyBinding", action_key},
    {action_calls, "GetActions", actions},
    {action_calls, "DoAction", act},
    {text_calls, "GetText", whole_text},
    {text_calls, "GetStringAtOffset", string_at},
    {text_calls, "GetTextAtOffset", text_beside<0>},
    {text_calls, "GetTextBeforeOffset", text_beside<-1>},
    {text_calls, "GetTextAfterOffset", text_beside<1>},
    {text_calls, "GetCharacterAtOffset", character_at},
    {text_calls, "GetNSelections", selections},
    {text_calls, "GetSelection", selection},
    {text_calls, "SetCaretOffset", set_caret},
    {text_calls, "AddSelection", add_selection},
    {text_calls, "SetSelection", set_selection},
    {text_calls, "RemoveSelection", no_selection},
    {text_calls, "GetAttributes", text_attributes},
    {text_calls, "GetAttributeRun", text_attributes},
    {text_calls, "GetDefaultAttributes", no_attributes},
    {text_calls, "GetDefaultAttributeSet", no_attributes},
    {editable_calls, "SetTextContents", write_text},
};

}  // namespace

// Called on the server's thread for each message to a path below the objects' one. The object is
// asked about itself once, before the call is looked up, so the functions find its description in
// the request. Returning 0 leaves the message to the bus library, which answers that the call is
// unknown.
int answer(server& self, sd_bus_message* message) {
    const char* const interface = sd_bus_message_get_interface(message);
    const char* const member = sd_bus_message_get_member(message);
    if (!interface || !member) return 0;
    const auto about = object_at(sd_bus_message_get_path(message));
    if (!about) return 0;
    request made{self, message, *about, {}};
    if (about->window) {
        auto what = self.ask(*about);
        if (!what)
            return sd_bus_reply_method_errorf(message, SD_BUS_ERROR_UNKNOWN_OBJECT, "It is gone, or busy.");
        made.what = std::move(*what);
    } else {
        // No window describes the application, so its name and role are filled in here; the other
        // fields keep their defaults.
        made.what.name = win::from_utf8(program_invocation_short_name);
        made.what.role = accessible_role::application;
    }
    // Calls about properties name the interface they mean in their arguments, so they can't be
    // found in the table of calls.
    if (std::string_view(interface) == property_calls) return answer_property(made, member);
    for (const call& one : calls)
        if (std::string_view(one.interface) == interface && std::string_view(one.name) == member)
            return one.answer(made);
    return answer_table(made, interface, member);
}

}  // namespace readers
