// Ink pictures that serve many places, as in a column, and XPS documents, for native libraries (oleink.h).

#include "controlrequests.h"
#include "embed/builtincontrols.h"
#include "embed/controlobject.h"
#include "embed/records.h"
#include "hostsites.h"
#include "olecontrolsite.h"
#include "oleink.h"
#include "shr/textview.h"
#include "sysfunc/inkfiles.h"
#include "win/utf8.h"

namespace {

using ole::control, ole::outcome, ole::tell;
namespace member = embed::ink_member;

// Marks that the window shows no place at all. While `shown` equals it,
// `OVROI_ControlSaveData_InkPic` refuses to store ink.
constexpr ole_ink_place no_place{-1, 0};

// One window serves all places: `live` sits in it and takes strokes for the place in `shown`,
// while `other` has no window and paints the rest on request. `live` is a bare pointer, valid only
// as long as `object` is, so get this structure through `places_in`, which checks that.
struct ink_places {
    std::weak_ptr<embed::held_object> object;      // the object that the user draws on
    embed::control_object* live = nullptr;         // `object`, cast to its own class
    std::unique_ptr<embed::control_object> other;  // draws all other places
    ole_ink_place shown = no_place;
    bool is_enabled = true;
    std::string to_save;  // the state of a place that is to be saved next; when empty, that of `live`
};

constexpr bool operator==(ole_ink_place a, ole_ink_place b) {
    return a.first == b.first && a.second == b.second;
}

// Returns null when the control has no places, or another object by now.
ink_places* places_in(const control& its) {
    ink_places* const places = its.attached.find<ink_places>();
    const auto object = places ? places->object.lock() : nullptr;
    // The structure stays attached when the control gets another object. Comparing with the
    // present object keeps callers from using a `live` that belongs to the former one.
    return object && object == its.object() ? places : nullptr;
}

// No ink and unreadable ink both give an empty list, so a damaged value shows as a place without
// strokes, not as an error.
std::vector<ink::stroke> strokes_in(const ob_blob* ink) {
    if (!ink) return {};
    return ink::load({reinterpret_cast<const char*>(ink->data), ink->length})
        .value_or(std::vector<ink::stroke>());
}

// Makes a stored state (embed::control_base) of the ink alone: other properties stay as they are.
std::string ink_alone(std::span<const ink::stroke> strokes) {
    std::string state;
    embed::put_number(state, member::ink);
    embed::put_wide_text(state, win::from_utf8(ink::save(strokes)));
    return state;
}
// Holds both properties even when they are empty. A record left out would keep the former value,
// and the picture or strokes of the last place would show up in this one.
std::string state_of(const char16_t* picture, std::span<const ink::stroke> strokes) {
    std::string state;
    embed::put_number(state, member::picture);
    embed::put_wide_text(state, picture ? picture : u"");
    return state + ink_alone(strokes);
}

// A state is a row of pairs, a number and then a text. The text must be read even for an unwanted
// number, or the reader would take it for the next number. Without a match the result is empty.
std::u16string kept_in(std::string_view state, DISPID wanted) {
    for (embed::record_reader from(state); !from.rest().empty() && !from.failed();) {
        const auto id = static_cast<DISPID>(from.number());
        std::u16string value(from.wide_text());
        if (id == wanted) return value;
    }
    return {};
}

// `to_save` comes first because the host may want a file of a place that the window does not show.
std::string state_to_save(const ink_places& places) {
    return places.to_save.empty() ? places.live->control().state() : places.to_save;
}

// Uses the look of the control's own site, so that places drawn by `other` match the one in the
// window.
void paint(const control& its, embed::control_object& what, draw::painter& on, const RECT& area) {
    what.paint(on, {area.left, area.top, area.right, area.bottom}, ole::look_at(its.site()), {});
}

// The numbers of properties in the interface for hosts, and the size of their values.
struct setting {
    std::uint32_t number;
    DISPID which;
    bool is_short = false;
};
// Numbers without a row, such as 37 and 43, are accepted and ignored by
// `OVROI_ControlUpdate_InkPic`. `is_short` must match what the host passes, as it decides how many
// bytes are read.
constexpr setting settings[] = {{23, member::background},
                                {24, member::collects, true},
                                {25, member::shows_while_drawn},
                                {26, member::mode, true},
                                {27, member::enabled},
                                {28, member::eraser, true},
                                {29, member::eraser_width},
                                {30, member::always_readable},
                                {31, member::takes_pen},
                                {32, member::margin_x},
                                {33, member::margin_y},
                                {34, member::pointer},
                                {35, member::fit, true},
                                {36, member::smooth},
                                {38, member::ignores_pressure},
                                {39, member::colour},
                                {40, member::height},
                                {41, member::width},
                                {42, member::tip, true},
                                {44, member::transparency, true}};

// Copies the bytes because the host's pointer need not be aligned for the type. A short value must
// be read as such: reading four bytes would go past its end. The result is widened with its sign.
template <typename Number>
std::int32_t read_as(const void* value) {
    Number number;
    std::memcpy(&number, value, sizeof number);
    return number;
}

// Ink pictures need no activation, so only the window is shown, hidden or moved.
outcome place(const control& its, const ole_activation& how) {
    constexpr std::uint32_t hide = 2, given_verb = 6, last = 8;
    // The kind 98 of `OVROI_ControlActivate_InkPic` is above this limit, so that function must
    // handle it before it calls here.
    if (how.kind > last) return outcome::unknown_activation;
    const HWND window = its.site().window();
    const bool hides = how.kind == hide || (how.kind == given_verb && how.verb == embed::verb_hide);
    // A rectangle without width means that the window stays where it is. With left 10, right 110,
    // top 5 and bottom 25 it becomes 100 wide and 20 high. Neither this nor the line below
    // activates the window, so the focus stays with the host.
    if (!hides && how.left != how.right)
        SetWindowPos(window, nullptr, how.left, how.top, how.right - how.left, how.bottom - how.top,
                     SWP_NOZORDER | SWP_NOACTIVATE);
    // Kind 8 only moves the window; whether it is visible does not change.
    if (how.kind != last) ShowWindow(window, hides ? SW_HIDE : SW_SHOWNOACTIVATE);
    return outcome::ok;
}

}  // namespace

std::uint32_t OVROI_ControlInsert_XPS(control* own) {
    return tell(own, {}, [](control& its) { return its.insert_class(u"Orvant.XPSDocument", {}); });
}

// These objects exist only on another platform.
std::uint32_t OVROI_ControlInsert_WPF(control* own) {
    return tell(own, {}, [](control&) { return outcome::object_not_created; });
}

std::uint32_t OVROI_ControlActivate_DNET(control* own, const ole_activation* how) {
    return tell(own, ole::codes::activating,
                [how](control& its) { return its.has_object() ? place(its, *how) : outcome::no_object; });
}

std::uint32_t OVROI_ControlInsert_InkPic(control* own) {
    return tell(own, {}, [](control& its) {
        if (const outcome done = its.insert_class(u"Orvant.InkPicture", {}); done != outcome::ok) return done;
        ink_places& places = its.attached.get<ink_places>();
        // Clears what an earlier ink picture in the same control left, such as its shown place or
        // a waiting state.
        places = {};
        places.object = its.object();
        places.live = dynamic_cast<embed::control_object*>(its.object().get());
        places.other =
            embed::control_in(embed::folder_of_control(*embed::control_named(u"Orvant.InkPicture")));
        return places.live && places.other ? outcome::ok : outcome::object_not_created;
    });
}

// Moves the window to a place and loads that place's picture and ink, or, for kind 98, only keeps
// them for the next file to be saved.
std::uint32_t OVROI_ControlActivate_InkPic(control* own, const ole_ink_activation* how) {
    return tell(own, {}, [how](control& its) {
        constexpr std::uint32_t to_be_saved = 98;
        ink_places* const places = places_in(its);
        if (!places) return outcome::no_object;
        const HWND window = its.site().window();
        const bool is_drawing = window && GetCapture() == window;
        // While the pointer is captured a stroke is being drawn, and loading another place would
        // replace the ink under it. The host gets success, though nothing has changed, also when
        // the picture is disabled.
        if (!places->is_enabled || is_drawing) return outcome::ok;
        std::string state = state_of(how->picture, strokes_in(how->ink));
        if (how->how.kind == to_be_saved) {
            places->to_save = std::move(state);
            return outcome::ok;
        }
        if (const outcome done = place(its, how->how); done != outcome::ok) return done;
        places->to_save.clear();
        // Asked after `place`, which may have just shown or hidden the window. When hidden, it
        // shows no place, so later strokes can't be stored under an old one.
        const bool is_shown = IsWindowVisible(window);
        if (is_shown) (void)places->live->control().set_state(state);  // can't fail for this state
        places->shown = is_shown ? how->place : no_place;
        return outcome::ok;
    });
}

// Paints one place that the window does not cover.
std::uint32_t OVROI_ControlShow_InkPic(control* own, const ole_ink_drawing* what) {
    return tell(own, {}, [what](control& its) {
        const ink_places* const places = places_in(its);
        if (!places) return outcome::no_object;
        // The window already shows this place, perhaps with strokes newer than the ink given here.
        if (places->shown == what->place) return outcome::ok;
        // What can't be read leaves the place empty.
        (void)places->other->control().set_state(state_of(what->picture, strokes_in(what->ink)));
        if (draw::painter* const on = draw::painter::of_number(static_cast<std::uint32_t>(what->how.on)))
            paint(its, *places->other, *on, what->how.area);
        return outcome::ok;
    });
}

std::uint32_t OVROI_ControlUpdate_InkPic(control* own, const ole_ink_property* what) {
    return tell(own, {}, [what](control& its) {
        ink_places* const places = places_in(its);
        const auto* const found = std::ranges::find(settings, what->number, &setting::number);
        if (!places || found == std::end(settings)) return outcome::ok;
        const std::int32_t value =
            found->is_short ? read_as<std::int16_t>(what->value) : read_as<std::int32_t>(what->value);
        // Kept here as well as in the controls, since `OVROI_ControlActivate_InkPic` checks it
        // before it loads anything.
        if (found->which == member::enabled) places->is_enabled = value != 0;
        std::string state;
        embed::put_number(state, static_cast<std::uint32_t>(found->which));
        embed::put_wide_text(state, shr::digits(value));
        // Both must get each setting, or a place would look different as soon as the window moves
        // to it.
        for (embed::control_object* const each : {places->live, places->other.get()})
            (void)each->control().set_state(state);  // never fails: these properties are numbers
        return outcome::ok;
    });
}

// Reached from `host_site::has_changed` after a change of the ink. The ink is taken from `live`
// and goes with its place to the site's `take_ink`.
std::uint32_t OVROI_ControlSaveData_InkPic(control* own) {
    return tell(own, {}, [](control& its) {
        const ink_places* const places = places_in(its);
        if (!places || places->shown == no_place) return outcome::no_object;
        const std::string ink = win::to_utf8(kept_in(places->live->control().state(), member::ink));
        std::string blob;
        // The length goes before the bytes so that the whole can be read as an `ob_blob`. `drawn`
        // points into this string, which lasts only until this function returns.
        embed::put_number(blob, ink.size());
        blob += ink;
        const ole_drawn_ink drawn{places->shown, reinterpret_cast<const ob_blob*>(blob.data())};
        return its.site().take_ink(drawn) ? outcome::ok : outcome::not_saved;
    });
}

// Returns 0 when there are no places, the ink can't be read or the file is not written.
std::uint32_t OVROI_ControlSaveInk_InkPic(control* own, const char16_t* file, std::int32_t format,
                                          std::int32_t compression) {
    const ink_places* const places = own ? places_in(*own) : nullptr;
    if (!places) return 0;
    const auto strokes = ink::load(win::to_utf8(kept_in(state_to_save(*places), member::ink)));
    return strokes && save_into(file, ink_bytes(*strokes, format, compression));
}

std::uint32_t OVROI_ControlSavePicture_InkPic(control* own, const char16_t* file, std::uint16_t with_ink,
                                              std::uint16_t format) {
    const ink_places* const places = own ? places_in(*own) : nullptr;
    if (!places) return 0;
    // The picture is made with `other`, so the window and the strokes in `live` stay untouched.
    // What is left in `other` does no harm: `OVROI_ControlShow_InkPic` sets picture and ink anew
    // before it paints.
    embed::window_control& other = places->other->control();
    if (!other.set_state(state_to_save(*places))) return 0;
    // Must follow the full state, which would bring the strokes back. Only the ink is replaced;
    // the picture below it stays.
    if (!with_ink) (void)other.set_state(ink_alone({}));  // never fails without ink
    RECT area{};
    GetClientRect(own->site().window(), &area);
    // A client area starts at 0, 0, so right and bottom are its width and height.
    draw::picture seen({area.right, area.bottom}, draw::white);
    draw::painter on(seen);
    paint(*own, *places->other, on, area);
    ink::view whole;
    whole.area = seen.area();
    whole.picture = &seen;
    whole.place = draw::rectangle::at({}, seen.area());
    return save_into(file, ink_picture_bytes(whole, format));
}
