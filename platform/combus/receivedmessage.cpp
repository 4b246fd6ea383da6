/*
 * Builds and sends the replies and signals for one received message, with objects in the values
 * replaced by paths first. answer falls back on refuse when the values are too long or can't be
 * sent, and no reply goes out when the caller expects none.
 */
#include "combus/receivedmessage.h"

#include "combus/server.h"

namespace combus {

bool received_message::can_send(std::vector<value>& results) const {
    bus_->served().give_paths(results, sender_);
    return do_fit(results);
}

void received_message::answer(std::vector<value> results) const {
    if (!wants_answer_) return;
    // The paths are given before the caller is looked for. If it has left in the meantime,
    // look_for_caller also removes the holds just added for it; in the other order they could
    // remain for good.
    const bool is_short_enough = can_send(results);
    bus_->served().look_for_caller(sender_);
    if (!is_short_enough)
        return refuse("org.freedesktop.DBus.Error.LimitsExceeded", u"The answer is too long");
    int done = 0;
    bus_->use([&](sd_bus* bus) {
        sd_bus_message* made = nullptr;
        done = sd_bus_message_new_method_return(message_, &made);
        // After the first failure the other steps are skipped, and the message is released even if
        // it was never made, as unref accepts null.
        for (const value& each : results)
            if (done >= 0) done = append(made, each);
        if (done >= 0) done = sd_bus_send(bus, made, nullptr);
        sd_bus_message_unref(made);
    });
    if (done < 0) refuse("org.freedesktop.DBus.Error.Failed", u"The result can't be sent");
}

void received_message::tell_sender(const std::string& path, const char* interface, const char* signal,
                                   std::vector<value> arguments) const {
    bus_->served().give_paths(arguments, sender_);
    if (!do_fit(arguments)) return;
    bus_->use([&](sd_bus* bus) {
        sd_bus_message* made = nullptr;
        int done = sd_bus_message_new_signal(bus, &made, path.c_str(), interface, signal);
        if (done >= 0) done = sd_bus_message_set_destination(made, sender_.c_str());
        for (const value& each : arguments)
            if (done >= 0) done = append(made, each);
        if (done >= 0) sd_bus_send(bus, made, nullptr);
        sd_bus_message_unref(made);
    });
}

server& received_message::receiver() const { return bus_->served(); }

void received_message::refuse(const std::string& error, std::u16string_view text) const {
    if (!wants_answer_) return;
    const std::string told = text_for_bus(text);
    bus_->use([&](sd_bus* bus) {
        sd_bus_message* made = nullptr;
        const sd_bus_error reason{error.c_str(), told.c_str(), 0};
        if (sd_bus_message_new_method_error(message_, &made, &reason) >= 0) sd_bus_send(bus, made, nullptr);
        sd_bus_message_unref(made);
    });
}

}  // namespace combus
