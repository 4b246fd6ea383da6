#include "screenx11/monitors.h"

#include <xcb/randr.h>

#include <cmath>

namespace x11 {

namespace {

constexpr std::string_view resource = "Xft.dpi:", setting = "Xft/DPI";

double scale_of(double dots) { return dots >= 48 && dots <= 960 ? dots / 96 : 1; }

// Reads what the desktop's settings manager has written; beyond the end all is 0.
class settings_reader {
  public:
    explicit settings_reader(std::string_view data) : data_(data) { high_first_ = number(1) != 0; }

    std::uint32_t number(std::size_t bytes) {
        std::uint32_t value = 0;
        const std::string_view part = take(bytes);
        for (std::size_t i = 0; i < part.size(); ++i)
            value = value << 8 | static_cast<std::uint8_t>(part[high_first_ ? i : part.size() - 1 - i]);
        return value;
    }
    std::string_view take(std::size_t bytes) {
        const std::string_view part = data_.substr(0, bytes);
        data_.remove_prefix(part.size());
        return part;
    }
    std::string_view take_padded(std::size_t bytes) {
        const std::string_view part = take(bytes);
        take(-bytes & 3);
        return part;
    }
    bool at_end() const { return data_.empty(); }

  private:
    std::string_view data_;
    bool high_first_ = false;
};

// A whole number among the settings, else 0.
std::int32_t number_in(std::string_view settings, std::string_view name) {
    enum : std::uint32_t { whole_number, text };
    settings_reader reader(settings);
    reader.take(3 + 4 + 4);  // how often they have changed, and how many there are
    while (!reader.at_end()) {
        const std::uint32_t kind = reader.number(1);
        reader.take(1);
        const bool found = reader.take_padded(reader.number(2)) == name;
        reader.take(4);
        if (kind == whole_number) {
            const auto value = static_cast<std::int32_t>(reader.number(4));
            if (found) return value;
        } else if (kind == text) {
            reader.take_padded(reader.number(4));
        } else {
            reader.take(8);  // a colour
        }
    }
    return 0;
}

std::string settings_of(const connection& display) {
    const xcb_atom_t manager = display.atom("_XSETTINGS_S" + std::to_string(display.screen_number()));
    const owned<xcb_get_selection_owner_reply_t> owner(
        xcb_get_selection_owner_reply(display, xcb_get_selection_owner(display, manager), nullptr));
    if (!owner || owner->owner == XCB_WINDOW_NONE) return {};
    constexpr std::uint32_t most = 256 * 1024;  // in units of 4 bytes
    const owned<xcb_get_property_reply_t> data(xcb_get_property_reply(
        display, xcb_get_property(display, 0, owner->owner, display.atoms().settings, XCB_ATOM_ANY, 0, most),
        nullptr));
    if (!data || data->format != 8) return {};
    return {static_cast<const char*>(xcb_get_property_value(data.get())),
            static_cast<std::size_t>(xcb_get_property_value_length(data.get()))};
}

}  // namespace

double text_scale(const connection& display) {
    const std::string& resources = display.resources();
    std::size_t found = resources.starts_with(resource) ? 0 : resources.find("\n" + std::string(resource));
    if (found == std::string::npos) return scale_of(number_in(settings_of(display), setting) / 1024.0);
    if (found) ++found;
    return scale_of(std::strtod(resources.c_str() + found + resource.size(), nullptr));
}

monitor_list::monitor_list(const connection& display, double scale) : connection_(display), scale_(scale) {
    const auto* const randr = xcb_get_extension_data(display, &xcb_randr_id);
    if (randr && randr->present) {
        const owned<xcb_randr_query_version_reply_t> version(
            xcb_randr_query_version_reply(display, xcb_randr_query_version(display, 1, 5), nullptr));
        if (version && (version->major_version > 1 || version->minor_version >= 5)) {
            first_event_ = randr->first_event;
            xcb_randr_select_input(display, display.root(), XCB_RANDR_NOTIFY_MASK_SCREEN_CHANGE);
        }
    }
    read();
}

std::vector<gui::monitor> monitor_list::get() {
    const std::lock_guard guard(lock_);
    return monitors_;
}

bool monitor_list::handle(const xcb_generic_event_t& event) {
    const int type = event.response_type & 0x7F;
    if (type == XCB_PROPERTY_NOTIFY) {
        const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
        if (change.window != connection_.root() || (change.atom != connection_.atoms().workarea &&
                                                    change.atom != connection_.atoms().current_desktop))
            return false;
    } else if (!first_event_ || type != first_event_ + XCB_RANDR_SCREEN_CHANGE_NOTIFY) {
        return false;
    }
    read();
    return true;
}

void monitor_list::read() {
    const auto logical = [this](int left, int top, int width, int height) {
        const auto of = [this](int pixels) { return static_cast<int>(std::lround(pixels / scale_)); };
        return draw::rectangle{of(left), of(top), of(left + width), of(top + height)};
    };
    std::vector<gui::monitor> found;
    if (first_event_) {
        const owned<xcb_randr_get_monitors_reply_t> answer(xcb_randr_get_monitors_reply(
            connection_, xcb_randr_get_monitors(connection_, connection_.root(), 1), nullptr));
        if (answer)
            for (auto one = xcb_randr_get_monitors_monitors_iterator(answer.get()); one.rem;
                 xcb_randr_monitor_info_next(&one))
                found.push_back({logical(one.data->x, one.data->y, one.data->width, one.data->height),
                                 {},
                                 one.data->primary != 0});
    }
    if (found.empty()) {
        const owned<xcb_get_geometry_reply_t> whole(
            xcb_get_geometry_reply(connection_, xcb_get_geometry(connection_, connection_.root()), nullptr));
        const auto& screen = connection_.screen();
        found.push_back({logical(0, 0, whole ? whole->width : screen.width_in_pixels,
                                 whole ? whole->height : screen.height_in_pixels),
                         {},
                         true});
    }
    if (std::ranges::none_of(found, &gui::monitor::primary)) found.front().primary = true;

    // One area for each desktop, which goes over all monitors.
    const auto areas = connection_.get(connection_.root(), connection_.atoms().workarea);
    const auto desktop = connection_.get(connection_.root(), connection_.atoms().current_desktop);
    std::size_t first = desktop.empty() ? 0 : std::size_t{desktop[0]} * 4;
    if (first + 4 > areas.size()) first = 0;
    draw::rectangle work;
    if (areas.size() >= 4)
        work = logical(static_cast<int>(areas[first]), static_cast<int>(areas[first + 1]),
                       static_cast<int>(areas[first + 2]), static_cast<int>(areas[first + 3]));
    for (gui::monitor& one : found) {
        one.work = one.whole & work;
        if (one.work.empty()) one.work = one.whole;
    }
    const std::lock_guard guard(lock_);
    monitors_ = std::move(found);
}

}  // namespace x11
