// A message that is answered later, on another thread. It is released under the connection's lock, since
// sd-bus counts references to messages without one.
#pragma once

#include "combus/calls.h"

namespace combus {

class server;

class received_message {
  public:
    // The connection's lock must be held.
    received_message(std::shared_ptr<connection> bus, sd_bus_message* message)
        : bus_(std::move(bus)),
          message_(sd_bus_message_ref(message)),
          sender_(sd_bus_message_get_sender(message)),
          wants_answer_(sd_bus_message_get_expect_reply(message) > 0) {}
    ~received_message() { bus_->let_go(message_); }
    received_message(const received_message&) = delete;
    received_message& operator=(const received_message&) = delete;

    bool wants_answer() const { return wants_answer_; }
    // Replaces objects in the results by their paths. Returns false for results that are too long.
    bool can_send(std::vector<value>& results) const;
    // One of these two is called, once. A caller that has left the bus gets nothing.
    void answer(std::vector<value> results) const;
    void refuse(const std::string& error, std::u16string_view text) const;
    // Sends a signal of an object to the caller alone, before the answer.
    void tell_sender(const std::string& path, const char* interface, const char* signal,
                     std::vector<value> arguments) const;
    const std::string& sender() const { return sender_; }
    std::string path() const { return sd_bus_message_get_path(message_); }
    server& receiver() const;

  private:
    const std::shared_ptr<connection> bus_;
    sd_bus_message* const message_;
    const std::string sender_;
    const bool wants_answer_;
};

}  // namespace combus
