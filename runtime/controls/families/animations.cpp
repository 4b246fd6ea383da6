// The animation control, which plays a clip while the program goes on.
#include "controls/controls.h"
#include "draw/clip.h"
#include "draw/painter.h"
#include "gui/controls/button/button.h"
#include "sysfunc/arguments.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

// Tells this timer's ticks from others in take, and lets stop end the right one.
constexpr std::uintptr_t its_timer = 0xC119;
constexpr int for_ever = -1;

// The playing state attached to each control. open replaces it as a whole, and the clip is null
// when no file is named.
struct player {
    std::shared_ptr<draw::clip> clip;
    int first = 0, last = 0, now = 0;
    int rounds = 0;  // to begin after this one; below 0: endless
    // `has_told` means that the start event has gone out, so a stop event is still owed.
    bool runs = false, has_told = false;
};

void tell(const kept_control& control, std::uint16_t event) { app::fire(control->window, 0, 0, event); }

void show(FN_CTLDATA& control, int frame) {
    control.attached.get<player>().now = frame;
    InvalidateRect(control.window, nullptr, true);
}

// The mark is cleared before the event is fired, so a script that stops the clip again in that
// event causes no second one. A clip stopped before its first tick fires neither event.
void stop(const kept_control& control) {
    player& its = control->attached.get<player>();
    KillTimer(control->window, its_timer);
    its.runs = false;
    if (std::exchange(its.has_told, false)) tell(control, ovm_animatestop);
}

// Starts to play. The event `animatestart` follows with the timer's first tick, since a clip may start while
// its window is still being opened.
void play(FN_CTLDATA& control, int from, int to, int rounds) {
    player& its = control.attached.get<player>();
    its.first = from;
    its.last = to;
    // The round now starting is not counted: 3 leaves 2 to come, while 0 and 1 both leave none, so
    // the clip plays once.
    its.rounds = rounds < 0 ? for_ever : std::max(0, rounds - 1);
    its.runs = true;
    show(control, from);
    // Setting a timer with the same id replaces the running one, so play may be called while a
    // clip is playing. The clip must not be null here.
    SetTimer(control.window, its_timer, static_cast<std::uint32_t>(its.clip->delay()), nullptr);
}

void go_on(const kept_control& control) {
    // Looks the player up anew at each use, since the start event may run a script that opens
    // another clip or closes the control.
    const auto its = [&]() -> player& { return control->attached.get<player>(); };
    if (!its().runs) return;
    if (!std::exchange(its().has_told, true)) tell(control, ovm_animatestart);
    // The script may have closed the control or stopped the clip in the event just fired.
    if (!control || !its().runs) return;
    // For frames 2 to 4 and two rounds, the ticks show 3 and 4, then 2 again with no rounds left,
    // then 3 and 4, and the next tick stops. The last frame thus stays for a full delay.
    if (its().now < its().last) return show(*control, its().now + 1);
    if (!its().rounds) return stop(control);
    if (its().rounds > 0) --its().rounds;
    show(*control, its().first);
}

void paint(const kept_control& control, draw::painter& on, const draw::rectangle& area) {
    if (!control) return;
    const player& its = control->attached.get<player>();
    if (!its.clip) return;
    const draw::size size = its.clip->area();
    const draw::picture& frame = its.clip->frame(its.now);
    draw::picture_options how;
    // The clip's first pixel has the background colour.
    if (visible_fields(*control).is_true(attribute::transparent)) how.key = frame.at({0, 0});
    // Centres the frame. One larger than the control starts outside it: 140 pixels in a width of
    // 100 begin 20 to the left.
    on.put({area.left + (area.width() - size.width) / 2, area.top + (area.height() - size.height) / 2}, frame,
           how);
}

void take_size(const FN_CTLDATA& control, draw::size size) {
    SetWindowPos(control.window, nullptr, 0, 0, size.width, size.height,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void open(FN_CTLDATA& record) {
    const kept_control control(&record);
    // Ends the old clip first, while its player still knows whether a stop event is owed. The
    // event may close the control, hence the check that follows, and the fields are read only
    // afterwards.
    stop(control);
    if (!control) return;
    const visible_fields fields(record);
    const std::u16string name = fields.text(attribute::filename);
    player& its = record.attached.get<player>();
    // Resets frames, rounds and marks along with the clip, so nothing of the old playback remains.
    its = {name.empty() ? nullptr : draw::clip::read(windows::find_bytes(record.session, name))};
    InvalidateRect(record.window, nullptr, true);
    if (!its.clip) return;
    if (fields.is_true(attribute::autoplay)) play(record, 0, its.clip->frames() - 1, for_ever);
    // Comes after the new clip is stored, because a change of size is compared with the stored
    // clip in assigned.
    if (fields.is_true(attribute::originalsize)) take_size(record, its.clip->area());
}

const struct : control_family {
    void made(FN_CTLDATA& record) const override {
        // The drawing function holds the control as a kept_control and not by reference, so that
        // paint can see when it is gone.
        const auto paint_it = [control = kept_control(&record)](draw::painter& on,
                                                                const draw::rectangle& area) {
            paint(control, on, area);
        };
        gui::button::draw_as(record.window, gui::button::drawing{paint_it});
        open(record);
    }
    void assigned(FN_CTLDATA& record, attribute changed) const override {
        const visible_fields fields(record);
        const std::shared_ptr<draw::clip> clip = record.attached.get<player>().clip;
        switch (changed) {
            case attribute::filename:
            case attribute::autoplay: return open(record);
            case attribute::originalsize:
                // Only switching the field on changes the size; switching it off leaves the
                // control as it is.
                if (clip && fields.is_true(changed)) take_size(record, clip->area());
                return;
            // `originalsize` becomes false when the control no longer has the clip's size.
            case attribute::width:
            case attribute::height:
                // With a clip of 100 by 80, setting the width to 120 clears the field, while a
                // size equal to the clip's leaves it alone.
                if (clip && IsWindow(record.window) && gui::area_of(record.window).area() != clip->area())
                    fields.set(attribute::originalsize, 0);
                return;
            default: InvalidateRect(record.window, nullptr, true);
        }
    }
    std::optional<LRESULT> take(FN_CTLDATA& record, std::uint32_t message, WPARAM timer,
                                LPARAM) const override {
        if (message != WM_TIMER || timer != its_timer) return {};
        go_on(kept_control(&record));
        return 0;
    }
} family;

constexpr int most_frames = 65535;

// Plays the frames `from` to `to`; -1 stands for the last one.
bool play_clip(FN_CTLDATA& record, std::int32_t from, std::int32_t to, std::int32_t rounds) {
    const auto clip = record.attached.get<player>().clip;
    if (from < 0 || to < -1 || to > most_frames || rounds < -1 || rounds > most_frames) return false;
    // An end beyond the clip is cut to its last frame: with 10 frames, both 50 and -1 give 9. A
    // start after that end is refused.
    const int last = to < 0 ? clip->frames() - 1 : std::min(to, clip->frames() - 1);
    if (from > last) return false;
    play(record, from, last, rounds);
    return true;
}

bool seek(FN_CTLDATA& record, std::int32_t frame) {
    const kept_control control(&record);
    if (frame < 0 || frame >= record.attached.get<player>().clip->frames()) return false;
    // Without this the next tick would move on from the frame sought. The stop event may close the
    // control, so show is called only if it is still there.
    stop(control);
    if (control) show(record, frame);
    return true;
}

// Returns the current object's control; null when it has no clip.
FN_CTLDATA* clip_of(COB_THIS* session) {
    FN_CTLDATA* const record = app::record_of(session, session->current_object);
    // Callers may use the clip without a check of their own, as play_clip and seek do.
    return record && record->window && record->attached.get<player>().clip ? record : nullptr;
}

}  // namespace

const control_family& animations() { return family; }

OV_EXPORT std::uint32_t fnPlayAnimation(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::int32_t from = given.long_number(), to = given.long_number(), rounds = given.long_number();
    // The arguments are taken in the order of the call before asking for nulls; a single null
    // makes the call fail without touching the control.
    FN_CTLDATA* const record = given.has_null() ? nullptr : clip_of(session);
    return sysfunc::give_success(session, record && play_clip(*record, from, to, rounds));
}
OV_EXPORT std::uint32_t fnSeekAnimation(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::int32_t frame = given.long_number();
    FN_CTLDATA* const record = given.has_null() ? nullptr : clip_of(session);
    return sysfunc::give_success(session, record && seek(*record, frame));
}
OV_EXPORT std::uint32_t fnStopAnimation(COB_THIS* session, std::uint32_t) {
    FN_CTLDATA* const record = clip_of(session);
    // A clip that is not playing also counts as success; only a missing clip or control makes the
    // call fail.
    if (record) stop(kept_control(record));
    return sysfunc::give_success(session, record != nullptr);
}
