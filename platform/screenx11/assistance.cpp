/*
 * Asks the accessibility service on the user's D-Bus whether a screen reader is enabled, and tells
 * the program through `in_use_`. The constructor subscribes to changes and sends the first
 * question. Answers and signals are dispatched from within `handle`, which the owner calls when
 * the descriptor of `waits_for` is ready or the time of `milliseconds` has passed. `read` just
 * sets `found_`, and `handle` acts on it afterwards.
 */
#include "screenx11/assistance.h"

#include <systemd/sd-bus.h>
#include <time.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string_view>
#include <utility>

#include "win/latelibrary.h"

namespace x11 {

namespace {

const win::late_library& library() {
    static const win::late_library found("libsystemd.so.0");
    return found;
}

#define BUS(name) LATE_CALL(library(), sd_bus_##name)

constexpr const char *service = "org.a11y.Bus", *path = "/org/a11y/bus", *status = "org.a11y.Status",
                     *properties = "org.freedesktop.DBus.Properties";

}  // namespace

assistance::assistance(std::function<void()> in_use) : in_use_(std::move(in_use)) {
    // Without either variable sd-bus has no address to connect to, so `bus_` stays null and
    // `handle` does nothing.
    if (!std::getenv("DBUS_SESSION_BUS_ADDRESS") && !std::getenv("XDG_RUNTIME_DIR")) return;
    if (!library() || BUS(open_user)(&bus_) < 0) return;
    const auto changed = [](sd_bus_message*, void* self, sd_bus_error*) {
        static_cast<assistance*>(self)->ask();
        return 0;
    };
    // The accessibility service may start later, and then already know of a reader.
    const char *change = "PropertiesChanged",
               *start =
                   "type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',"
                   "arg0='org.a11y.Bus'";
    BUS(match_signal_async)(bus_, nullptr, nullptr, path, properties, change, changed, nullptr, this);
    BUS(add_match_async)(bus_, nullptr, start, changed, nullptr, this);
    ask();
}

assistance::~assistance() { close(); }

void assistance::close() {
    if (bus_) bus_ = BUS(close_unref)(bus_);
}

void assistance::ask() {
    sd_bus_message* question = nullptr;
    if (BUS(message_new_method_call)(bus_, &question, service, path, properties, "GetAll") < 0) return;
    BUS(message_set_auto_start)(question, 0);  // don't start the service: without it no reader is running
    BUS(message_append)(question, "s", status);
    const auto answered = [](sd_bus_message* answer, void* self, sd_bus_error*) {
        static_cast<assistance*>(self)->read(answer);
        return 0;
    };
    BUS(call_async)(bus_, nullptr, question, answered, this, 0);
    BUS(message_unref)(question);
}

void assistance::read(sd_bus_message* answer) {
    if (BUS(message_is_method_error)(answer, nullptr)) return;
    if (BUS(message_enter_container)(answer, 'a', "{sv}") < 0) return;
    while (BUS(message_enter_container)(answer, 'e', "sv") > 0) {
        const char* name = nullptr;
        int on = 0;
        BUS(message_read)(answer, "s", &name);
        // A property that isn't a boolean makes the read fail; it is skipped so that the entry can
        // be left and the next one entered.
        if (BUS(message_read)(answer, "v", "b", &on) < 0) BUS(message_skip)(answer, "v");
        const std::string_view which(name ? name : "");
        if (on && (which == "ScreenReaderEnabled" || which == "IsEnabled")) found_ = true;
        BUS(message_exit_container)(answer);
    }
}

pollfd assistance::waits_for() const {
    if (!bus_) return {-1, 0, 0};
    return {BUS(get_fd)(bus_), static_cast<short>(std::max(BUS(get_events)(bus_), 0)), 0};
}

// sd-bus gives the deadline as absolute monotonic microseconds. The rest is rounded up, so that
// poll doesn't wake before it: 1500 microseconds left give 1500 / 1000 + 1 = 2. A deadline already
// reached gives 0, and a wait is cut to a minute.
int assistance::milliseconds() const {
    std::uint64_t when = UINT64_MAX;
    if (!bus_ || BUS(get_timeout)(bus_, &when) < 0 || when == UINT64_MAX) return -1;
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    const std::uint64_t micro = std::uint64_t(now.tv_sec) * 1'000'000 + std::uint64_t(now.tv_nsec) / 1000;
    return when <= micro ? 0 : static_cast<int>(std::min<std::uint64_t>((when - micro) / 1000 + 1, 60'000));
}

void assistance::handle() {
    if (!bus_) return;
    int result;
    while ((result = BUS(process)(bus_, nullptr)) > 0) {
    }
    // The bus is closed here and not in a callback, as callbacks run inside `process`, which still
    // uses it. With `bus_` null later calls return at once, so the program is told no more than
    // once.
    if (result < 0 || found_) close();
    if (std::exchange(found_, false)) in_use_();
}

}  // namespace x11
