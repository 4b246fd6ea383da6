// Scroll bars, track bars and progress bars. The control limits the position, and the field follows.
#include "gui/controls/ranges.h"

#include "controls/controls.h"

namespace {

struct question {
    std::uint32_t message;
    std::int64_t first, second;
};

// Sends messages, each of which may run a script. So their numbers have been read before.
void send(const kept_control& bar, std::span<const question> all) {
    for (const question& each : all)
        if (bar) SendMessageW(bar->window, each.message, static_cast<WPARAM>(each.first), each.second);
}

void store_position(const kept_control& bar, std::int32_t position) {
    if (bar && bar->object) visible_fields(*bar).set(attribute::position, position);
}

// Gives a scroll bar the system's thickness, if its object wants that.
void take_usual_thickness(const kept_control& bar) {
    const visible_fields fields(*bar);
    const bool upright = fields.has(attribute::standardwidth);
    if (!fields.is_true(upright ? attribute::standardwidth : attribute::standardheight)) return;
    const draw::size now = gui::area_of(bar->window).area();
    SetWindowPos(bar->window, nullptr, 0, 0, upright ? GetSystemMetrics(SM_CXVSCROLL) : now.width,
                 upright ? now.height : GetSystemMetrics(SM_CYHSCROLL),
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

const struct : control_family {
    // A transparent scroll bar takes no input.
    void choose_styles(const visible_fields& fields, control_styles& styles) const override {
        if (fields.number(attribute::transparency) > 0) styles.style |= WS_DISABLED;
    }
    void made(FN_CTLDATA& record) const override {
        const kept_control bar(&record);
        take_usual_thickness(bar);
        if (!bar || !bar->object) return;
        const visible_fields fields(record);
        const SCROLLINFO range{sizeof range,
                               SIF_RANGE | SIF_POS,
                               fields.number(attribute::minimum),
                               fields.number(attribute::maximum),
                               0,
                               fields.number(attribute::position),
                               0};
        store_position(bar, SetScrollInfo(bar->window, SB_CTL, &range, true));
    }
    void assigned(FN_CTLDATA& bar, attribute changed) const override {
        const kept_control kept(&bar);
        if (changed == attribute::transparency)
            EnableWindow(bar.window, visible_fields(bar).number(changed) <= 0);
        if (kept) made(bar);
    }
    // Dragging moves the thumb. For arrows and pages, the program's script sets the position.
    std::uint16_t tells(FN_CTLDATA& bar, std::int32_t code, std::uint16_t event, LPARAM) const override {
        if (code != SB_THUMBTRACK && code != SB_THUMBPOSITION) return event;
        SCROLLINFO dragged{};
        dragged.fMask = SIF_TRACKPOS;
        if (!GetScrollInfo(bar.window, SB_CTL, &dragged)) return event;
        dragged.fMask = SIF_POS;
        dragged.nPos = dragged.nTrackPos;
        store_position(kept_control(&bar), SetScrollInfo(bar.window, SB_CTL, &dragged, true));
        return event;
    }
} scroll_bar_family;

const struct : control_family {
    void made(FN_CTLDATA& record) const override {
        const kept_control bar(&record);
        const visible_fields fields(record);
        const question all[]{
            {gui::TBM_SETRANGEMIN, 0, fields.number(attribute::minimum)},
            {gui::TBM_SETRANGEMAX, 1, fields.number(attribute::maximum)},
            {TBM_SETLINESIZE, 0, std::max(1, fields.number(attribute::linesize))},
            {TBM_SETPAGESIZE, 0, fields.number(attribute::pagesize)},
            {TBM_SETTICFREQ, fields.number(attribute::tickfrequency), 0},
            {TBM_SETTHUMBLENGTH, fields.number(attribute::thumblength), 0},
            {TBM_SETPOS, 1, fields.number(attribute::position)},
        };
        send(bar, all);
        if (bar) store_position(bar, gui::track_bar::position(bar->window));
    }
    void assigned(FN_CTLDATA& bar, attribute) const override { made(bar); }
    std::uint16_t tells(FN_CTLDATA& record, std::int32_t code, std::uint16_t event, LPARAM) const override {
        const kept_control bar(&record);
        if (code >= SB_LINEUP && code <= SB_ENDSCROLL)
            store_position(bar, gui::track_bar::position(bar->window));
        return event;
    }
} track_bar_family;

const struct : control_family {
    void made(FN_CTLDATA& record) const override {
        const kept_control bar(&record);
        const visible_fields fields(record);
        const question all[]{
            {gui::PBM_SETRANGE32, fields.number(attribute::minimum), fields.number(attribute::maximum)},
            {PBM_SETSTEP, fields.number(attribute::step), 0},
            {PBM_SETPOS, fields.number(attribute::position), 0},
        };
        send(bar, all);
        if (bar) store_position(bar, gui::progress::position(bar->window));
    }
    void assigned(FN_CTLDATA& bar, attribute) const override { made(bar); }
} progress_bar_family;

}  // namespace

const control_family& scroll_bars() { return scroll_bar_family; }
const control_family& track_bars() { return track_bar_family; }
const control_family& progress_bars() { return progress_bar_family; }
