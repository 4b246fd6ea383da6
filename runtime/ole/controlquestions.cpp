// Functions for host programs that scripts don't have.
#include "automation/outsidecall.h"
#include "com/mediatypes.h"
#include "com/registry.h"
#include "controlrequests.h"
#include "draw/painter.h"
#include "embed/controlobject.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "hostsites.h"
#include "ole/classmembers.h"
#include "olecontrols.h"
#include "oledispatchers.h"
#include "shr/textview.h"
#include "sysfunc/arguments.h"
#include "systemtypes/enumerations.h"
#include "win/path.h"

using ole::control, ole::outcome, ole::plain, ole::tell, ole::tell_plain;
namespace codes = ole::codes;

namespace {

// Lets host programs ask about a control and steer it: settings, verbs, lists of members, work in
// place, the stored form, keys and messages. Most functions run a lambda in tell() or
// tell_plain(), which turn its outcome into the returned number. give() clears the answer
// beforehand, so the caller reads zero if the question is never put. Some results are handed over
// and must be given back, such as the bytes from OVROI_ControlGetBinary.
template <class Answer, class Question>
std::uint32_t give(control* own, Answer* answer, Question question) {
    *answer = {};
    return tell(own, {}, [&](control& its) { *answer = static_cast<Answer>(question(its)); });
}

// Starts from a copy of the present settings and sets them together, so a change to one field
// leaves the others as they were.
template <class Change>
std::uint32_t set(control* own, Change change) {
    return tell(own, {}, [&](control& its) {
        ole::control_settings wanted = its.settings();
        change(wanted);
        its.set(wanted);
    });
}

// The order matters to list_members(): three kinds that list, the three that count in the same
// order, and declaring last.
enum listing : std::uint32_t {
    functions,
    events,
    properties,
    function_count,
    event_count,
    property_count,
    declaring
};

void report(const std::vector<ole::shown_member>& lines, const ole_members_listing& to) {
    for (const ole::shown_member& each : lines) {
        // A null-terminated list of names, or null to leave out nothing. A member found in it is
        // skipped together with the values below it.
        const char16_t* const* left_out = to.left_out;
        while (left_out && *left_out && each.name != *left_out) ++left_out;
        if (left_out && *left_out) continue;
        // A negative answer from the receiver ends the whole listing, also from within the values
        // of a member.
        if (to.report(each.line.c_str(), to.context) < 0) return;
        for (const ole::shown_member& value : each.below)
            if (to.report(value.line.c_str(), to.context) < 0) return;
    }
}

outcome list_members(IUnknown& object, ole_members_listing& what) {
    // Handled before the check for a receiver, since declaring doesn't report lines and uses
    // context for its target instead.
    if (what.kind == declaring) {
        const auto* const target = static_cast<const ole_events_target*>(what.context);
        return ole::declare_events(target->session, target->class_handle, object) ? outcome::ok
                                                                                  : outcome::not_declared;
    }
    if (what.kind > declaring || !what.report) return outcome::no_record;
    const ole::class_members members = ole::members_of(object, com::class_kind::control);
    const std::vector<ole::shown_member>* const groups[] = {&members.functions, &members.events,
                                                            &members.properties};
    // Listing and counting share one index: event_count is 4, and 4 % 3 is 1, the place of events.
    const auto& lines = *groups[what.kind % std::size(groups)];
    if (what.kind < function_count) return report(lines, what), outcome::ok;
    // Counts members alone. Three properties with two values each give 3, and names in left_out
    // are counted too.
    what.count = static_cast<std::uint32_t>(lines.size());
    // A null line tells the receiver that the count is ready. Its answer isn't used.
    what.report(nullptr, what.context);
    return outcome::ok;
}

}  // namespace

// The question is an expression on its, converted to a number, so true becomes 1.
#define OV_CONTROL_QUESTION(name, question)                                \
    std::uint32_t name(control* own, std::uint32_t* answer) {              \
        return give(own, answer, [](control& its) { return (question); }); \
    }
// Without a component manners() is 0: then GetIsButton answers 0, but GetOKToSetFocus answers 1,
// because it tests that a flag is absent.
OV_CONTROL_QUESTION(OVROI_ControlCanPaste, its.can_paste())
OV_CONTROL_QUESTION(OVROI_ControlCanPasteLink, its.can_paste_link())
OV_CONTROL_QUESTION(OVROI_ControlCanPasteSpecial, its.can_paste() || its.can_paste_link())
OV_CONTROL_QUESTION(OVROI_ControlGetIsButton, (its.manners() & embed::like_button) != 0)
OV_CONTROL_QUESTION(OVROI_ControlGetIsOCX, its.is_component())
OV_CONTROL_QUESTION(OVROI_ControlGetIsExclusive, its.has_property_of(ole::one_of_several))
OV_CONTROL_QUESTION(OVROI_ControlGetIsTriState, its.has_property_of(ole::with_third_state))
OV_CONTROL_QUESTION(OVROI_ControlGetOKToSetFocus, (its.manners() & embed::never_focused) == 0)
OV_CONTROL_QUESTION(OVROI_ControlGetDisplayType, its.settings().shown)
OV_CONTROL_QUESTION(OVROI_ControlGetContentsAllowed, its.settings().allowed)
OV_CONTROL_QUESTION(OVROI_ControlGetLinkUpdateOptions, its.settings().link_update)

std::uint32_t OVROI_ControlGetInvisibleAtRuntime(control* own, std::uint32_t* is) {
    *is = 0;
    return tell(own, codes::using_object, [is](control& its) {
        *is = (its.manners() & embed::never_seen) != 0;
        // An empty control gets 0 in is as well as the outcome no_object, so the caller can tell
        // it from a visible component.
        return its.has_object() ? outcome::ok : outcome::no_object;
    });
}

// Components are never shown as an icon.
std::uint32_t OVROI_ControlSetDisplayType(control* own, std::uint32_t code) {
    return set(own, [&](ole::control_settings& wanted) {
        // For a component the wish is dropped without an error, and the settings are set again
        // unchanged.
        if (!own->is_component()) wanted.shown = static_cast<ole::display>(code);
    });
}
std::uint32_t OVROI_ControlSetContentsAllowed(control* own, std::uint32_t code) {
    return set(
        own, [code](ole::control_settings& wanted) { wanted.allowed = static_cast<embed::contents>(code); });
}
std::uint32_t OVROI_ControlSetLinkUpdateOptions(control* own, std::uint32_t code) {
    return set(own, [code](ole::control_settings& wanted) { wanted.link_update = code; });
}
std::uint32_t OVROI_ControlSetSizeMode(control* own, std::uint32_t code) {
    return set(own, [code](ole::control_settings& wanted) { wanted.size_mode = code; });
}
std::uint32_t OVROI_ControlSetIsDropTarget(control* own, std::uint32_t takes_drops) {
    return tell(own, {}, [takes_drops](control& its) { its.take_drops(takes_drops != 0); });
}

std::uint32_t OVROI_ControlSetResizeFlag(control* own, std::uint32_t) {
    // The flag isn't used: the control is simply drawn again at its present size.
    return tell(own, {}, [](control& its) { its.site().repaint(); });
}
std::uint32_t OVROI_ControlDrawMode(control* own, std::uint32_t) {
    return OVROI_ControlSetResizeFlag(own, 0);
}

std::uint32_t OVROI_ControlShow(control* own, const ole_drawing* how) {
    return tell(own, {}, [how](control& its) {
        draw::painter* const on = draw::painter::of_number(static_cast<std::uint32_t>(how->on));
        const RECT& area = how->area;
        // A number that belongs to no painter draws nothing and isn't reported.
        if (on) its.paint(*on, {area.left, area.top, area.right, area.bottom}, ole::look_at(its.site()));
    });
}

std::uint32_t OVROI_ControlAddVerbsToMenu(control* own, const ole_verb_menu* where) {
    return tell(own, codes::using_object, [where](control& its) {
        const auto menu = gui::menu::of_number(static_cast<std::uint32_t>(where->menu));
        // A zero in is_set is treated like a control without an object, so no entry is added.
        if (!its.has_object() || !where->is_set) return outcome::no_object;
        // The range must hold at least one command, since first becomes the command of the entry.
        if (!menu || where->first > where->last) return outcome::no_record;
        // The text depends on what can be done: other objects are opened, a component active in
        // place is edited, and the rest show their properties. With a short type name of Chart the
        // first case reads "&Open Chart", where & marks the letter to press.
        const char16_t* const verb = !its.is_component()        ? u"&Open "
                                     : its.object()->in_place() ? u"&Edit "
                                                                : u"&Properties of ";
        menu->insert(where->position,
                     {.text = verb + its.object()->short_type_name(), .command = where->first});
        return outcome::ok;
    });
}

std::uint32_t OVROI_ControlSelect(control* own, const ole_verb_menu* how) {
    return tell(own, codes::saving, [how](control& its) {
        const outcome selected = its.select(how->is_set != 0);
        if (selected == outcome::ok && how->adds) {
            // A copy, because the caller's record is constant. When the object is being deselected
            // is_set is 0, which OVROI_ControlAddVerbsToMenu would refuse, so it is set to 1 here.
            ole_verb_menu verbs = *how;
            verbs.is_set = 1;
            OVROI_ControlAddVerbsToMenu(&its, &verbs);
        }
        // The outcome of the selection is returned even if the menu entry couldn't be added.
        return selected;
    });
}

std::uint32_t OVROI_ControlBrowseClass(control* own, HWND owner) {
    return tell(own, codes::using_object, [owner](control& its) {
        if (!its.has_object()) return outcome::no_object;
        const auto id = its.class_id();
        // Only components have a class id, so other objects end here.
        if (!id) return outcome::class_id_unknown;
        const std::u16string type = its.object()->type_name(),
                             registered = com::registered_text(com::class_key(*id) + u"\\ProgID");
        // Where the registry has no ProgID for the class, the type name stands in for it.
        ole::browse_class(owner, {.id = *id, .prog_id = registered.empty() ? type : registered, .name = type},
                          its.identity());
        return outcome::ok;
    });
}

std::uint32_t OVROI_ControlEnumSyntax(control* own, ole_members_listing* what) {
    return tell(own, codes::using_object, [what](control& its) {
        if (!its.has_object()) return outcome::no_object;
        // Only a component has members to list. Other objects end with class_id_unknown, as does
        // one without an identity.
        const auto object = its.is_component() ? its.identity() : nullptr;
        return object ? list_members(*object, *what) : outcome::class_id_unknown;
    });
}

std::uint32_t OVROI_ControlListBox(control* own, const ole_members_box* where) {
    // Called by report() for each line. It captures nothing, so it can serve as the plain function
    // in the listing; the box comes through context.
    const auto add = [](const char16_t* line, void* context) {
        const auto& box = *static_cast<const ole_members_box*>(context);
        // Combo boxes and list boxes have their own messages for the same task, so both are passed
        // and the box decides.
        const auto tell = [&](std::uint32_t for_combo, std::uint32_t for_list, std::intptr_t row) {
            return SendMessageW(box.box, box.is_drop_down ? for_combo : for_list, static_cast<WPARAM>(row),
                                reinterpret_cast<LPARAM>(line));
        };
        // Enumerations share many values, which are listed once.
        const auto length = static_cast<std::intptr_t>(std::u16string_view(line).size());
        std::intptr_t before = -1, row = -1;  // a search finds all rows that begin with the line
        // Each search starts behind the row before. A row that begins with the line but is longer
        // isn't the same, so the search goes on from there. With rows "Redder" and "Red", the line
        // "Red" first finds row 0, of length 6, then row 1, of length 3, and stops.
        while ((row = tell(CB_FINDSTRING, LB_FINDSTRING, before)) > before &&
               tell(CB_GETLBTEXTLEN, LB_GETTEXTLEN, row) != length)
            before = row;
        // The search gives -1 when nothing matches, and wraps to an earlier row after the last
        // one. Both are no greater than before, which means that the line is new.
        if (row <= before) tell(CB_ADDSTRING, LB_ADDSTRING, 0);
        return 0;
    };
    // Copied because context isn't constant. Box and listing need to live only until the call
    // below returns.
    ole_members_box box = *where;
    ole_members_listing listing{where->kind, add, &box, 0, nullptr};
    return OVROI_ControlEnumSyntax(own, &listing);
}

// Work in place in a host's window.
std::uint32_t OVROI_ControlInPlaceWindowActivated(control* own, std::uint32_t, std::uint32_t is_active) {
    return tell(own, {}, [is_active](control& its) { its.window_activated(is_active != 0); });
}
std::uint32_t OVROI_ControlInPlaceResizeBorder(control* own, std::uint32_t is_frame, const RECT* area) {
    return tell(own, {}, [=](control& its) {
        its.place_tools(is_frame ? embed::tool_border::frame : embed::tool_border::document,
                        {area->left, area->top, area->right, area->bottom});
    });
}
// The object fills the control's window, which the caller has moved.
std::uint32_t OVROI_ControlInPlaceSetObjectRects(control* own, const RECT*, const RECT*) {
    // Both rectangles are ignored, and drawing again is enough.
    return OVROI_ControlSetResizeFlag(own, 1);
}
std::uint32_t OVROI_ControlInPlaceTranslateAccel(control* own, const MSG* key) {
    // The temporary shared pointer keeps the control alive until takes_key() has returned, in case
    // the key closes it.
    return own && own->shared_from_this()->takes_key(*key);
}
std::uint32_t OVROI_ControlPointInIPWindow(control* own, std::int32_t x, std::int32_t y) {
    return own && own->is_work_at({x, y});
}

// Interfaces of the control.
std::uint32_t OVROI_ControlGetDispatcher(control* own, automation::dispatcher** lent) {
    *lent = own ? own->members() : nullptr;
    return own ? 0 : ole::told(outcome::no_control, {});
}
std::uint32_t OVROI_ControlGetDispatchObInst(control* own, COB_THIS* session, OB_OBJECT** object) {
    // An empty control and a missing one get different outcomes.
    if (!own || !own->has_object()) return ole::told(own ? outcome::no_object : outcome::no_control, {});
    return OVROI_DispatcherCreateObInst(own->members(), session, object);
}
std::uint32_t OVROI_ControlsysGetOleIDataObject(control* own, IDataObject** data) {
    *data = nullptr;
    // On success the caller owns a reference to the data object and must release it.
    return tell(own, {}, [data](control& its) {
        if (!its.has_object()) return outcome::no_control;
        *data = its.data_object().release();
        return *data ? outcome::ok : outcome::interface_missing;
    });
}
std::uint32_t OVROI_ControlGetIUnknown(control* own, IUnknown** object) {
    *object = nullptr;
    // As with the data object, release() passes the reference to the caller.
    return tell_plain(own, [object](control& its) {
        *object = its.identity().release();
        return *object ? outcome::ok : outcome::no_object;
    });
}
std::uint32_t OVROI_ControlSetIROIClientSite(control* own, IROIControlSite* site) {
    // own must point to a control. The shared pointer holds it while its site is replaced.
    const std::shared_ptr<control> its = own->shared_from_this();
    // Session and form object are taken over from the old site, so they must be read before
    // move_to() replaces it.
    auto made = std::make_unique<ole::host_site>(site, its->site().session(), its->site().form_object());
    made->belongs_to(*its);
    its->move_to(std::move(made));
    return 0;
}
std::uint32_t OVROI_ControlGetIROIControlSite(control* own, IROIControlSite** site) {
    *site = ole::site_for_hosts(*own);
    return 0;
}

// The stored form of the object.
std::uint32_t OVROI_ControlHasBinary(control* own, std::uint32_t* has) {
    *has = own && own->has_object();
    return own ? 0 : plain(outcome::no_control);
}
std::uint32_t OVROI_ControlSetBinary(control* own, const ob_blob* stored) {
    // A null control goes on to tell_plain(), so that a missing control is reported ahead of a
    // missing record.
    if (own && !stored) return plain(outcome::no_record);
    return tell_plain(own, [stored](control& its) {
        // The length is passed along, so null bytes inside the stored form don't cut it short.
        return its.load({reinterpret_cast<const char*>(stored->data), stored->length});
    });
}
std::uint32_t OVROI_ControlGetBinary(control* own, ole_binary* stored) {
    if (own && !stored) return plain(outcome::no_record);
    if (stored) *stored = {};
    return tell_plain(own, [stored](control& its) {
        auto bytes = its.stored();
        if (!bytes) return outcome::no_object;
        // The string stays on the heap because the record points into its bytes. Its address goes
        // along as the handle, from which OVROI_ControlFreeBinary can delete it.
        const auto* const held = new std::string(std::move(*bytes));
        *stored = {held->data(), static_cast<std::uint32_t>(held->size()),
                   reinterpret_cast<std::uintptr_t>(held)};
        return outcome::ok;
    });
}
std::uint32_t OVROI_ControlFreeBinary(control* own, ole_binary* stored) {
    if (!own || !stored) return plain(own ? outcome::no_record : outcome::no_control);
    // The record is cleared afterwards, so freeing it a second time deletes a null pointer, which
    // does nothing.
    delete reinterpret_cast<const std::string*>(stored->handle);
    *stored = {};
    return 0;
}

// Notifications from the host.
std::uint32_t OVROI_ControlInvalidate(control* own) {
    return tell_plain(own, [](control& its) { its.site().repaint(); });
}
std::uint32_t OVROI_ControlFreezeEvents(control* own, std::uint32_t begins) {
    return tell_plain(own, [begins](control& its) { its.freeze_events(begins != 0); });
}
std::uint32_t OVROI_ControlSetDisplayName(control* own, const char16_t* name) {
    // A null name counts as empty, and ambient() then reports no display name.
    return tell_plain(own, [name](control& its) { its.set_name(name ? name : u""); });
}
std::uint32_t OVROI_ControlAttributeChanged(control* own, std::uint32_t field) {
    return tell_plain(
        own, [field](control& its) { its.field_changed(field); }, outcome::ok);
}
std::uint32_t OVROI_ControlWindowAttributeChanged(control* own, std::uint32_t field) {
    // Fields of the window and of the control are numbered apart: 25 is the background colour of a
    // window, but has no entry for a control.
    return tell_plain(
        own, [field](control& its) { its.field_changed(field, true); }, outcome::ok);
}
std::uint32_t OVROI_ControlDisplayAsDefault(control* own, std::uint32_t is_default) {
    return tell_plain(
        own, [is_default](control& its) { its.show_as_default(is_default != 0); }, outcome::ok);
}
std::uint32_t OVROI_ControlSetNotify(control* own, ole_notice_receiver notify, std::uintptr_t data) {
    return tell_plain(own, [=](control& its) {
        // A null receiver ends the notices.
        if (!notify) return its.tell_work_to(nullptr);
        its.tell_work_to([=](bool begins) {
            // Work that begins is told as 85, work that ends as 86. The record lives only during
            // the call, so the receiver must copy what it wants to keep.
            const ole_notice what{begins ? 85U : 86U, 0};
            notify(&what, data);
        });
    });
}

// Keys and messages for the object.
std::uint32_t OVROI_ControlEatsEscape(control* own, std::uint32_t* does) {
    return tell_plain(own, [does](control& its) { *does = its.wants_key(VK_ESCAPE); });
}
std::uint32_t OVROI_ControlEatsReturn(control* own, std::uint32_t* does) {
    return tell_plain(own, [does](control& its) { *does = its.wants_key(VK_RETURN); });
}
std::uint32_t OVROI_ControlTranslateAccelerator(control* own, const MSG* key) {
    if (!own) return 0;
    const std::shared_ptr<control> its = own->shared_from_this();
    // The component gets the message only if it wants the key. The result is 1 when it took the
    // message, even if its answer was 0.
    return its->wants_key(static_cast<std::uint32_t>(key->wParam)) &&
           its->take({its->site().window(), key->message, key->wParam, key->lParam});
}

std::uint32_t OVROI_ControlReflectMessage(control* own, HWND, std::uint32_t message, std::uintptr_t wparam,
                                          std::intptr_t lparam, std::intptr_t* answer) {
    // Messages go back to the component shifted by 0x2000, the usual offset for reflected
    // messages: WM_COMMAND, 0x111, arrives as 0x2111.
    constexpr std::uint32_t reflected = 0x2000, first_colour = 0x132, last_colour = 0x138;
    constexpr std::uint32_t told[] = {WM_COMMAND,    WM_DRAWITEM,   WM_MEASUREITEM, WM_DELETEITEM,
                                      WM_VKEYTOITEM, WM_CHARTOITEM, WM_COMPAREITEM, WM_NOTIFY,
                                      WM_HSCROLL,    WM_VSCROLL,    WM_PARENTNOTIFY};
    *answer = 0;
    const bool asks_colour = message >= first_colour && message <= last_colour;
    // Messages outside the list and the colour range aren't passed on, and 0 leaves them to the
    // caller.
    if (!own || (!asks_colour && std::ranges::count(told, message) == 0)) return 0;
    const std::shared_ptr<control> its = own->shared_from_this();
    if (!its->is_component()) return 0;
    *answer = its->take({its->site().window(), message + reflected, wparam, lparam}).value_or(0);
    // A colour message counts as handled only with an answer other than 0, so the caller can fall
    // back on its own colours. The others count as handled whatever the component answers.
    return !asks_colour || *answer != 0;
}

std::uint32_t OVROI_ControlUserClassName(control* own, char16_t* name, std::int32_t room) {
    return tell_plain(own, [=](control& its) {
        if (!its.has_object()) return static_cast<outcome>(E_FAIL);
        const std::u16string told = its.object()->type_name();
        // Room for the closing null is needed, so less than 1 can't work.
        if (told.empty() || room < 1) return outcome::type_name_unknown;
        // copy() returns how many units it wrote, which is where the null belongs. With room for
        // 5, "Drawing" becomes "Draw" and the null goes to index 4.
        name[told.copy(name, static_cast<std::size_t>(room) - 1)] = 0;
        return outcome::ok;
    });
}

std::uint32_t OVROI_ControlRunHelp(control* own, HWND) {
    return tell_plain(own, [](control& its) {
        if (!its.has_object()) return static_cast<outcome>(E_FAIL);
        const auto id = its.class_id();
        if (!id) return outcome::class_id_unknown;
        com::reference<ITypeLib> library;
        if (const outcome found = ole::find_library(*id, library); found != outcome::ok) return found;
        // Index -1 asks for the library itself instead of one of its types, and the last argument
        // receives its help file. A failure leaves the text empty, which is tested below.
        com::bstr told;
        (void)library->GetDocumentation(-1, nullptr, nullptr, nullptr, told.receive());  // may be empty
        const std::u16string file(told.view());
        if (file.empty()) return outcome::interface_missing;
        // The program is chosen by the media type of the file's name, and it gets the path in
        // native form.
        return com::open_in_program(com::media_type(file), win::native_path(file)) ? outcome::ok
                                                                                   : outcome::help_not_shown;
    });
}

// Runs a method for a control in a column. Gives no result when an argument is wrong.
std::uint32_t OVROI_ControlInvokeOVMethod(control* own, COB_THIS* session) {
    using namespace sysfunc;
    // Arguments are read in order: name, count, then the array, which isn't read when the count is
    // 0.
    arguments given(session, 3);
    const std::u16string name(given.text());
    const std::uint16_t count = given.uint_number();
    if (given.has_null()) return 0;
    const value_record* const array = count ? given.value() : nullptr;
    if (count && (!array || !array->is_array())) return 0;
    const auto items = automation::items_of(array ? array->pointer<ob_array>() : nullptr, count);
    // An array that yields fewer items than the count is a wrong argument.
    if (items.size() != count) return 0;
    const value_record* const first = items.empty() ? nullptr : items.front();
    // The type of the first item tells an activation kind from a plain integer, so that neither
    // method accepts the other's argument.
    const bool is_kind = first && first->type == system_type::oleactivation::id,
               is_verb = first && first->type == type_int;
    const auto answer = [session](std::uint32_t told) {
        return give_int(session, static_cast<std::int16_t>(told));
    };
    if (shr::same_name(name, u"Activate")) {
        constexpr int usual = 7;
        if (first && !is_kind) return 0;
        // Without an argument Activate uses kind 7.
        const int kind = first ? first->as_int() : usual;
        return answer(tell(own, codes::activating, [kind](control& its) { return its.activate(kind); }));
    }
    if (shr::same_name(name, u"DoVerb")) {
        if (!is_verb) return 0;
        const int verb = first->as_int();
        return answer(tell(own, codes::activating, [verb](control& its) { return its.run(verb); }));
    }
    const bool copies = shr::same_name(name, u"Copy"), updates = shr::same_name(name, u"UpdateLinksDialog");
    // An unknown method gives the script a result of 0, unlike the plain return of 0 for wrong
    // arguments, which gives none.
    if (!copies && !updates) return give_int(session, 0);
    // Copy and UpdateLinksDialog take no arguments.
    if (first) return 0;
    return answer(copies ? OVROI_ControlClipboardCopy(own)
                         : tell(own, codes::using_object, [](control& its) { return its.check_link(); }));
}

std::uint32_t OVROI_ControlGetPropertyForGT(control* own, COB_THIS* session, const char16_t* name) {
    if (!own || !name || !own->has_object()) return 0;
    // Holds the control while its object is asked and the value is handed to the session.
    const std::shared_ptr<control> its = own->shared_from_this();
    if (shr::same_name(name, u"ClassLongName"))
        return sysfunc::give_text(session, its->object()->type_name());
    if (shr::same_name(name, u"ClassShortName"))
        return sysfunc::give_text(session, its->object()->short_type_name());
    if (shr::same_name(name, u"LinkItem")) return sysfunc::give_text(session, its->object()->source());
    // The stored form is made only for ObjectData. An unknown name leaves it empty, and 0 is
    // returned without a value.
    const auto stored = shr::same_name(name, u"ObjectData") ? its->stored() : std::nullopt;
    return stored ? sysfunc::give_blob(session, std::as_bytes(std::span(*stored))) : 0;
}
