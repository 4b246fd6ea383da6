/*
 * Plays both parts in a drag, with separate state for each: `over_` for a drag that is over one of
 * our windows, `own_` for one that starts here. Messages come in through `take`, which hands
 * places and drops to the window as input; the window's reply returns through `answer` and goes on
 * to the source. A drag of our own starts with `begin` and then runs on a timer: `look` follows
 * the pointer until the button is up and decides about the drop, while `told_status` records what
 * the target replies.
 */
#include "screenx11/dragging.h"

#include "screenx11/display.h"

namespace x11 {

using gui::drop_effect, gui::input_kind;

namespace {

constexpr std::uint32_t version = 5;
constexpr std::chrono::milliseconds next_look(20);
constexpr std::chrono::milliseconds better_answer(500);  // wait for a better answer than the first refusal
constexpr std::chrono::seconds patience(5);  // the wait for the other program, once the button is released

}  // namespace

// The display is still being built when this runs, so its connection and `jobs` must be declared
// before its `dragging` member.
dragging::dragging(display& owner, clipboard::giver give)
    : data(owner.link(), owner.jobs, owner.link().atoms().xdnd_selection, std::move(give)),
      display_(owner),
      connection_(owner.link()) {}

std::uint32_t dragging::atom_of(drop_effect effect) const {
    const atom_table& atoms = connection_.atoms();
    // The effect's number is the index, so the order here must be that of `drop_effect`, with
    // numbers from 0 to 3.
    const xcb_atom_t all[]{XCB_ATOM_NONE, atoms.xdnd_copy, atoms.xdnd_move, atoms.xdnd_link};
    return all[static_cast<std::size_t>(effect)];
}

// An unknown action counts as copying, as the protocol says.
drop_effect dragging::effect_of(std::uint32_t atom) const {
    for (const drop_effect each : {drop_effect::none, drop_effect::move, drop_effect::link})
        if (atom == atom_of(each)) return each;
    return drop_effect::copy;
}

// Drags over one of our windows, also from other programs.

void dragging::tell_window(input_kind kind, gui::input what) const {
    what.kind = kind;
    what.window = over_.window;
    what.effect = over_.wanted;
    display_.sink().take(std::move(what));
}

void dragging::send_status() const {
    constexpr std::uint32_t accepts = 1, wants_all_places = 2;
    const bool takes = over_.answer != drop_effect::none;
    // The second value is 3 when the window accepts and 2 when it refuses, so the source keeps
    // sending places even after a refusal.
    connection_.tell(over_.source, connection_.atoms().xdnd_status,
                     {over_.target, (takes ? accepts : 0) | wants_all_places, 0, 0, atom_of(over_.answer)});
}

void dragging::entered(const toplevel& window, const xcb_client_message_event_t& message) {
    const std::uint32_t* const told = message.data.data32;
    // Starting afresh also resets the answer to none, so a new drag is refused until the window
    // has answered.
    over_ = {told[0], window.number(), window.window()};
    const bool has_more = told[1] & 1;
    // The message has room for three types. If bit 0 says that there are more, the full list is
    // read from a property of the source window.
    data.expect(has_more ? connection_.get(over_.source, connection_.atoms().xdnd_types)
                         : std::vector<std::uint32_t>(told + 2, told + 5));
}

bool dragging::take(const toplevel& window, const xcb_client_message_event_t& message) {
    const atom_table& atoms = connection_.atoms();
    const std::uint32_t* const told = message.data.data32;
    if (message.type == atoms.xdnd_enter) {
        entered(window, message);
    } else if (message.type == atoms.xdnd_status || message.type == atoms.xdnd_finished) {
        told_status(message);
    } else if (message.type != atoms.xdnd_position && message.type != atoms.xdnd_leave &&
               message.type != atoms.xdnd_drop) {
        return false;
    } else if (told[0] != over_.source || window.number() != over_.target) {
        // Only an enter message sets `over_`, so it is handled before this check. Status and
        // finished messages concern `own_` and are not compared with `over_` at all.
        return true;  // the message belongs to a drag that is over
    } else if (message.type == atoms.xdnd_position) {
        gui::input what;
        // x is in the upper 16 bits and y in the lower. The signed casts keep negative places:
        // 0x0064FFF6 is x 100, y -10.
        what.on_screen = window.from_root(
            {static_cast<std::int16_t>(told[2] >> 16), static_cast<std::int16_t>(told[2] & 0xFFFF)});
        over_.wanted = effect_of(told[4]);
        tell_window(input_kind::dragged_over, std::move(what));
        send_status();
    } else if (message.type == atoms.xdnd_leave) {
        tell_window(input_kind::dragged_away);
        over_ = {};
    } else {
        display_.note_work();
        // `over_` stays filled after a drop, because `answer` still needs the source and target
        // for the finished message.
        tell_window(input_kind::dropped);
    }
    return true;
}

void dragging::answer(HWND window, drop_effect effect, bool is_dropped) {
    if (!over_.source || window != over_.window) return;
    const drop_effect before = std::exchange(over_.answer, effect);
    if (is_dropped) {
        connection_.tell(over_.source, connection_.atoms().xdnd_finished,
                         {over_.target, effect != drop_effect::none, atom_of(effect), 0, 0});
        // With no source left, further answers for this drag are ignored.
        over_ = {};
    } else if (before != effect) {
        // Each place has already been answered with the last effect, so another status is due only
        // when the effect changes.
        send_status();
    }
}

// Drags from one of our windows. The display tells where the pointer is, since other windows get its events.

xcb_window_t dragging::target_at(int x, int y) const {
    // Goes down from the root through the child under the point and returns the first window that
    // supports the protocol, so a frame without the property is passed through. x and y stay
    // relative to the root in each round.
    for (xcb_window_t window = connection_.root();;) {
        const auto below = connection_.ask(xcb_translate_coordinates, xcb_translate_coordinates_reply,
                                           connection_.root(), window, x, y);
        if (!below || !below->child) return XCB_WINDOW_NONE;
        window = below->child;
        if (!connection_.get(window, connection_.atoms().xdnd_aware).empty()) return window;
    }
}

void dragging::begin(HWND from) {
    const toplevel* const window = display_.find(from);
    own_ = {.from = from, .source = window ? window->number() : xcb_window_t{XCB_WINDOW_NONE}};
    ++looks_;
    if (!window) return end(drop_effect::none);
    std::vector<std::uint32_t> types;
    for (const std::string& kind : data.offered()) types.push_back(connection_.atom(kind));
    // This must precede the first look, since `move` reads the property for its enter message and
    // the target may read it too.
    connection_.set(own_.source, connection_.atoms().xdnd_types, XCB_ATOM_ATOM, types);
    look();
}

void dragging::look_later() {
    display_.jobs.later(next_look, [this, number = looks_] {
        // The number stops a timer from an earlier drag, and `from` stops one whose drag has ended
        // without a successor. So two chains of looks never run side by side.
        if (number == looks_ && own_.from) look();
    });
}

void dragging::move(xcb_window_t target) {
    const atom_table& atoms = connection_.atoms();
    if (own_.target) connection_.tell(own_.target, atoms.xdnd_leave, {own_.source, 0, 0, 0, 0});
    own_.target = target;
    // No real place has this value. After a move to no window it stays, so each look searches for
    // a target again even if the pointer rests.
    own_.place = ~0U;
    own_.waits = false;
    own_.answer = drop_effect::none;
    if (!target) return tell_source(input_kind::drag_answered, own_.answer);
    std::vector<std::uint32_t> types = connection_.get(own_.source, atoms.xdnd_types);
    const std::uint32_t has_more = types.size() > 3;
    // Cuts the list or fills it with zeros: five types send the first three with `has_more` 1, one
    // type sends itself and two zeros.
    types.resize(3);
    const auto theirs = connection_.get(target, atoms.xdnd_aware);
    own_.version = theirs.empty() ? version : std::min(version, theirs[0]);
    connection_.tell(target, atoms.xdnd_enter,
                     {own_.source, own_.version << 24 | has_more, types[0], types[1], types[2]});
}

void dragging::look() {
    const atom_table& atoms = connection_.atoms();
    const loop::clock::time_point now = loop::clock::now();
    if (own_.is_released) {
        if (now > own_.patience) return cancel();
    } else {
        const auto pointer = connection_.ask(xcb_query_pointer, xcb_query_pointer_reply, connection_.root());
        if (!pointer) return cancel();
        own_.is_released = !(pointer->mask & XCB_KEY_BUT_MASK_BUTTON_1);
        // Renewed in each look until the release is seen, so from then on it is the time of
        // release plus five seconds.
        own_.patience = now + patience;
        // x goes into the upper half: (300, 200) gives 0x012C00C8. The 16-bit cast keeps the sign
        // of y out of the half for x.
        const std::uint32_t place =
            static_cast<std::uint32_t>(pointer->root_x) << 16 | static_cast<std::uint16_t>(pointer->root_y);
        // Keys that are released together with the button, or shortly before, still count.
        const drop_effect wanted =
            own_.is_released ? own_.wanted : gui::effect_of_keys(keyboard::modifiers(pointer->mask));
        if (place != own_.place || wanted != own_.wanted) {
            const xcb_window_t target = target_at(pointer->root_x, pointer->root_y);
            if (target != own_.target) move(target);
            // A target that has not answered yet gets the latest place after its answer.
            if (target && (!own_.waits || own_.is_released)) {
                // Place and effect are stored only when sent, so a look that had to wait finds the
                // difference again next time. The look that sees the release is the last to read
                // the pointer, and therefore sends even to a target that still owes an answer.
                own_.place = place;
                own_.wanted = wanted;
                own_.waits = true;
                connection_.tell(target, atoms.xdnd_position,
                                 {own_.source, 0, place, XCB_CURRENT_TIME, atom_of(wanted)});
            }
        }
    }
    // A drop needs an answer to the last place sent. If none comes, the looks go on until
    // `patience` has passed.
    if (own_.is_released && !own_.is_dropped && !own_.waits) {
        if (own_.answer != drop_effect::none) {
            own_.is_dropped = true;
            connection_.tell(own_.target, atoms.xdnd_drop, {own_.source, 0, XCB_CURRENT_TIME, 0, 0});
        } else if (!own_.target || now > own_.patience - patience + better_answer) {
            return cancel();
        }
    }
    look_later();
}

void dragging::told_status(const xcb_client_message_event_t& message) {
    const std::uint32_t* const told = message.data.data32;
    // Replies from a target that the pointer has left are dropped here, so they can't change the
    // answer of the present one.
    if (!own_.from || told[0] != own_.target) return;
    const bool accepts = told[1] & 1;
    if (message.type == connection_.atoms().xdnd_finished) {
        if (!own_.is_dropped) return;
        // Older programs only say that they have finished, not with which effect: their last answer counts.
        if (own_.version < version) return end(own_.answer);
        return end(accepts ? effect_of(told[2]) : drop_effect::none);
    }
    own_.waits = false;
    own_.answer = accepts ? effect_of(told[4]) : drop_effect::none;
    tell_source(input_kind::drag_answered, own_.answer);
}

void dragging::cancel() {
    if (!own_.from) return;
    // Takes leave of the target. After a drop that would be too late, as the target already has
    // the drop message.
    if (!own_.is_dropped) move(XCB_WINDOW_NONE);
    end(drop_effect::none);
}

void dragging::end(drop_effect effect) {
    // The source must be told first, because the next line clears `from`, which says where to send
    // it. Clearing it also stops the timer and makes late replies count for nothing.
    tell_source(input_kind::drag_ended, effect);
    own_ = {};
}

void dragging::tell_source(input_kind kind, drop_effect effect) {
    gui::input what{kind};
    what.window = own_.from;
    what.effect = effect;
    display_.sink().take(std::move(what));
}

}  // namespace x11
