#include "screenx11/assistance.h"

#include <systemd/sd-bus.h>
#include <time.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string_view>
#include <utility>

namespace x11 {

namespace {

constexpr const char *service = "org.a11y.Bus", *path = "/org/a11y/bus", *status = "org.a11y.Status",
                     *properties = "org.freedesktop.DBus.Properties";

}  // namespace

assistance::assistance(std::function<void()> in_use) : in_use_(std::move(in_use)) {
    if (!std::getenv("DBUS_SESSION_BUS_ADDRESS") && !std::getenv("XDG_RUNTIME_DIR")) return;
    if (sd_bus_open_user(&bus_) < 0) return;
    const auto changed = [](sd_bus_message*, void* self, sd_bus_error*) {
        static_cast<assistance*>(self)->ask();
        return 0;
    };
    sd_bus_match_signal_async(bus_, nullptr, service, path, properties, "PropertiesChanged", changed, nullptr,
                              this);
    ask();
}

assistance::~assistance() { close(); }

void assistance::close() { bus_ = sd_bus_close_unref(bus_); }

void assistance::ask() {
    sd_bus_message* question = nullptr;
    if (sd_bus_message_new_method_call(bus_, &question, service, path, properties, "GetAll") < 0) return;
    sd_bus_message_set_auto_start(question, 0);  // nobody there means that nobody is listening
    sd_bus_message_append(question, "s", status);
    const auto answered = [](sd_bus_message* answer, void* self, sd_bus_error*) {
        static_cast<assistance*>(self)->read(answer);
        return 0;
    };
    sd_bus_call_async(bus_, nullptr, question, answered, this, 0);
    sd_bus_message_unref(question);
}

void assistance::read(sd_bus_message* answer) {
    if (sd_bus_message_is_method_error(answer, nullptr)) return;
    if (sd_bus_message_enter_container(answer, 'a', "{sv}") < 0) return;
    while (sd_bus_message_enter_container(answer, 'e', "sv") > 0) {
        const char* name = nullptr;
        int on = 0;
        sd_bus_message_read(answer, "s", &name);
        if (sd_bus_message_read(answer, "v", "b", &on) < 0) sd_bus_message_skip(answer, "v");
        const std::string_view which(name ? name : "");
        if (on && (which == "ScreenReaderEnabled" || which == "IsEnabled")) found_ = true;
        sd_bus_message_exit_container(answer);
    }
}

pollfd assistance::waits_for() const {
    if (!bus_) return {-1, 0, 0};
    return {sd_bus_get_fd(bus_), static_cast<short>(std::max(sd_bus_get_events(bus_), 0)), 0};
}

int assistance::milliseconds() const {
    std::uint64_t when = UINT64_MAX;
    if (!bus_ || sd_bus_get_timeout(bus_, &when) < 0 || when == UINT64_MAX) return -1;
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    const std::uint64_t micro = std::uint64_t(now.tv_sec) * 1'000'000 + std::uint64_t(now.tv_nsec) / 1000;
    return when <= micro ? 0 : static_cast<int>(std::min<std::uint64_t>((when - micro) / 1000 + 1, 60'000));
}

void assistance::handle() {
    if (!bus_) return;
    int result;
    while ((result = sd_bus_process(bus_, nullptr)) > 0) {
    }
    if (result < 0 || found_) close();
    if (std::exchange(found_, false)) in_use_();
}

}  // namespace x11
