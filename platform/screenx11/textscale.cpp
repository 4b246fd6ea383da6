/*
 * Works out how many pixels a logical pixel has from a dots-per-inch setting. `read` prefers the
 * text resource on the root window and turns to the settings manager's binary property only when
 * that resource is absent. The constructor must find the manager's window before its first `read`.
 * Later, `changes_by` filters events, reads both sources afresh and swaps the result into the
 * atomic value that other threads get from `now`.
 */
#include "screenx11/textscale.h"

namespace x11 {

namespace {

constexpr std::string_view resource = "Xft.dpi:", setting = "Xft/DPI";

// 96 dots give 1 and 144 give 1.5. Values outside the range, such as the 0 of a missing setting,
// also give 1.
double scale_of(double dots) { return dots >= 48 && dots <= 960 ? dots / 96 : 1; }

// Reads what the desktop's settings manager has written. Beyond the end it returns 0.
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
        // Skips up to the next multiple of four: 1 byte after 7, none after 8.
        take(-bytes & 3);
        return part;
    }
    bool at_end() const { return data_.empty(); }

  private:
    std::string_view data_;
    bool high_first_ = false;
};

// Returns the whole number with this name among the settings, else 0.
std::int32_t number_in(std::string_view settings, std::string_view name) {
    enum : std::uint32_t { whole_number, text };
    settings_reader reader(settings);
    // Only 3 bytes are left of the first field, since the constructor has taken the byte order.
    reader.take(3 + 4 + 4);  // skips the byte order, the serial number and the number of settings
    while (!reader.at_end()) {
        const std::uint32_t kind = reader.number(1);
        reader.take(1);
        const bool found = reader.take_padded(reader.number(2)) == name;
        reader.take(4);
        if (kind == whole_number) {
            const auto value = static_cast<std::int32_t>(reader.number(4));
            // Returns only after the value is read, so that other settings are skipped whole.
            if (found) return value;
        } else if (kind == text) {
            reader.take_padded(reader.number(4));
        } else {
            reader.take(8);  // a colour
        }
    }
    return 0;
}

}  // namespace

text_scale::text_scale(const connection& display)
    : connection_(display),
      selection_(display.atom("_XSETTINGS_S" + std::to_string(display.screen_number()))) {
    find_manager();
    scale_ = read();
}

void text_scale::find_manager() {
    manager_ = connection_.owner_of(selection_);
    const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    if (manager_) xcb_change_window_attributes(connection_, manager_, XCB_CW_EVENT_MASK, &events);
}

double text_scale::read() const {
    const std::string resources = connection_.bytes(connection_.root(), XCB_ATOM_RESOURCE_MANAGER);
    // The name must begin a line, or the end of a longer name would match.
    std::size_t found = resources.starts_with(resource) ? 0 : resources.find("\n" + std::string(resource));
    if (found != std::string::npos)
        return scale_of(std::strtod(resources.c_str() + resources.find(':', found) + 1, nullptr));
    if (!manager_) return 1;
    // The setting counts in 1024ths: 147456 is 144 dots, so 1.5.
    return scale_of(number_in(connection_.bytes(manager_, connection_.atoms().settings), setting) / 1024.0);
}

bool text_scale::changes_by(const xcb_generic_event_t& event) {
    // Drops the bit that marks events sent by other clients, as the manager's announcement is.
    const int type = event.response_type & 0x7F;
    if (type == XCB_CLIENT_MESSAGE) {
        // A settings manager announces itself when it starts.
        const auto& told = reinterpret_cast<const xcb_client_message_event_t&>(event);
        if (told.type != connection_.atoms().manager || told.data.data32[1] != selection_) return false;
        find_manager();
    } else if (type == XCB_PROPERTY_NOTIFY) {
        const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
        if (change.atom != XCB_ATOM_RESOURCE_MANAGER && change.atom != connection_.atoms().settings)
            return false;
    } else {
        return false;
    }
    const double scale = read();
    // `exchange` returns the old scale, so rewriting the same value reports no change.
    return scale_.exchange(scale) != scale;
}

}  // namespace x11
