#include "screenx11/pens.h"

#include <algorithm>
#include <cmath>

#include "win/latelibrary.h"

namespace x11 {

namespace {

constexpr std::uint32_t of_pens = XCB_INPUT_XI_EVENT_MASK_MOTION | XCB_INPUT_XI_EVENT_MASK_BUTTON_PRESS |
                                  XCB_INPUT_XI_EVENT_MASK_BUTTON_RELEASE;

const win::late_library& library() {
    static const auto found = win::late_library::if_there("libxcb-xinput.so.0");
    return found;
}

#define XINPUT(name) LATE_CALL(library(), xcb_input_xi_##name)

double number_of(xcb_input_fp3232_t value) { return value.integral + value.frac / 4294967296.0; }

void select(const connection& on, xcb_window_t window, xcb_input_device_id_t device, std::uint32_t events) {
    const struct {
        xcb_input_event_mask_t head;
        std::uint32_t events;
    } wanted{{device, 1}, events};
    XINPUT(select_events)(on, window, 1, &wanted.head);
}

bool names_eraser(std::string_view name) {
    constexpr std::string_view sought = "eraser";
    const auto same = [](char a, char b) { return (a | 0x20) == b; };
    return std::search(name.begin(), name.end(), sought.begin(), sought.end(), same) != name.end();
}

}  // namespace

pens::pens(const connection& display) : connection_(display) {}

void pens::prepare() {
    auto* const extension = static_cast<xcb_extension_t*>(library().find("xcb_input_id"));
    const auto* const found = extension ? xcb_get_extension_data(connection_, extension) : nullptr;
    if (!found || !found->present) return;
    const auto version = connection_.ask(XINPUT(query_version), XINPUT(query_version_reply), 2, 0);
    if (!version || version->major_version < 2) return;
    extension_ = found->major_opcode;
    select(connection_, connection_.root(), XCB_INPUT_DEVICE_ALL, XCB_INPUT_XI_EVENT_MASK_HIERARCHY);
    find();
}

void pens::find() {
    pens_.clear();
    const auto answer =
        connection_.ask(XINPUT(query_device), XINPUT(query_device_reply), XCB_INPUT_DEVICE_ALL);
    if (!answer) return;
    const xcb_atom_t pressure = connection_.atom("Abs Pressure");
    const char* next = reinterpret_cast<const char*>(answer.get() + 1);
    for (int left = answer->num_infos; left > 0; --left) {
        const auto& info = *reinterpret_cast<const xcb_input_xi_device_info_t*>(next);
        next += sizeof info;
        if (info.type == XCB_INPUT_DEVICE_TYPE_SLAVE_POINTER) add(info, next, pressure);
        next += (info.name_len + 3) / 4 * 4;
        for (int classes = info.num_classes; classes > 0; --classes)
            next += reinterpret_cast<const xcb_input_device_class_t*>(next)->len * 4;
    }
}

void pens::add(const xcb_input_xi_device_info_t& info, const char* behind, xcb_atom_t pressure) {
    pen found;
    found.is_eraser = names_eraser({behind, info.name_len});
    behind += (info.name_len + 3) / 4 * 4;
    for (int left = info.num_classes; left > 0; --left) {
        const auto& its_class = *reinterpret_cast<const xcb_input_valuator_class_t*>(behind);
        behind += its_class.len * 4;
        if (its_class.type != XCB_INPUT_DEVICE_CLASS_TYPE_VALUATOR) continue;
        found.axes[its_class.number] = {number_of(its_class.min), number_of(its_class.max),
                                        number_of(its_class.value)};
        if (its_class.label == pressure) found.pressure = its_class.number;
    }
    if (found.pressure) pens_[info.deviceid] = std::move(found);
}

void pens::watch(xcb_window_t window) const {
    for (const auto& [device, pen] : pens_) select(connection_, window, device, of_pens);
}

bool pens::take(const xcb_generic_event_t& event) {
    const auto& told = reinterpret_cast<const xcb_input_button_press_event_t&>(event);
    if (!extension_ || told.extension != extension_) return false;
    if (told.event_type == XCB_INPUT_HIERARCHY) {
        find();
        return true;
    }
    if (const auto found = pens_.find(told.deviceid); found != pens_.end()) read(found->second, told);
    return false;
}

// An axis that the event leaves out keeps its value.
void pens::read(pen& from, const xcb_input_button_press_event_t& event) {
    const auto* const mask = reinterpret_cast<const std::uint32_t*>(&event + 1) + event.buttons_len;
    const auto* value = reinterpret_cast<const xcb_input_fp3232_t*>(mask + event.valuators_len);
    for (unsigned number = 0; number < event.valuators_len * 32U; ++number)
        if (mask[number / 32] >> number % 32 & 1) from.axes[number].value = number_of(*value++);
    way_.push_back({from.axes[0].part(), from.axes[1].part(), from.axes[from.pressure].part()});
    time_ = event.time;
    last_ = from.is_eraser ? gui::pointing::eraser : gui::pointing::pen;
}

void pens::complete(gui::input& made, xcb_timestamp_t time, draw::size screen) {
    const std::vector<moved> way = std::exchange(way_, {});
    if (time != time_) return;
    constexpr double most_pressure = 32767, near_enough = 2;
    made.device = last_;
    for (const moved& each : way)
        made.way.push_back({each.x * screen.width, each.y * screen.height,
                            static_cast<int>(std::lround(each.pressure * most_pressure))});
    // Far from the pointer the pen's place is wrong: a press may lack one, or the pen has a part of the
    // screen.
    gui::pen_point& last = made.way.back();
    const double x = made.on_screen.x + 0.5, y = made.on_screen.y + 0.5;
    if (std::abs(last.x - x) <= near_enough && std::abs(last.y - y) <= near_enough) return;
    made.way = {{x, y, last.pressure}};
}

}  // namespace x11
