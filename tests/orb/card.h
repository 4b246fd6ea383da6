// A servant for tests, with the interface in orbpeer.idl.
#pragma once

#include <unistd.h>

#include <atomic>
#include <mutex>

#include "orb/orb.h"

// Returns the network's adapter, which all tests of a process share.
inline orb::adapter& test_network() {
    // A static local is set up once, even if several threads come here first at the same time, so
    // start() runs once and later calls get the same adapter.
    static orb::adapter& started = [&]() -> orb::adapter& {
        orb::adapter& found = *orb::open_adapter();
        // Port 0 lets the system pick a free port, so test programs can run side by side; the
        // tests ask listens_at() for the address.
        found.start({.listen_ssl = "127.0.0.1:0"});
        return found;
    }();
    return started;
}

class test_card final : public orb::servant {
  public:
    explicit test_card(orb::adapter& adapter) : adapter_(adapter) {}
    ~test_card() override { ++ended; }

    // Counts the destroyed cards of the whole process; atomic, because the last reference to a
    // card may be dropped on another thread.
    static inline std::atomic<int> ended = 0;

    std::string repository_id() const override { return "IDL:shop/card:1.0"; }
    std::unique_ptr<orb::incoming_call> begin(std::string_view operation, const orb::caller& from) override;

    orb::caller last_caller() const {
        const std::scoped_lock lock(mutex_);
        return last_caller_;
    }

  private:
    friend class test_card_call;

    orb::adapter& adapter_;
    // Guards noted_ and last_caller_. run() holds it to its end, so calls of one card run one
    // after another, and a wait also holds up begin() and last_caller().
    mutable std::mutex mutex_;
    std::string noted_;
    orb::caller last_caller_;
};

// Sends back the arguments of a call, except for the operations that `run` names.
class test_card_call final : public orb::incoming_call {
  public:
    test_card_call(test_card& card, std::string_view operation) : card_(card), operation_(operation) {}
    // The object is held until here, so write_reply() can still send it back. The card must
    // outlive its calls, which refer to it.
    ~test_card_call() override { card_.adapter_.release(object_); }

    // Values are read in the order in which write_reply() writes them; the comma operator keeps
    // that order from left to right.
    void read_arguments(orb::stream& from) override {
        if (operation_ == "numbers") {
            a_ = from.read_short(), b_ = from.read_ushort(), c_ = from.read_long(), d_ = from.read_ulong();
            e_ = from.read_longlong(), f_ = from.read_float(), g_ = from.read_double();
        } else if (operation_ == "others") {
            yes_ = from.read_boolean(), octet_ = from.read_octet(), letter_ = from.read_char();
            text_ = from.read_string(), bytes_ = from.read_octets();
        } else if (operation_ == "same") {
            object_ = from.read_object();
        } else if (operation_ == "refuse" || operation_ == "note") {
            text_ = from.read_string();
        } else if (operation_ == "wait") {
            c_ = from.read_long();
        }
    }
    orb::outcome run() override {
        const std::scoped_lock lock(card_.mutex_);
        if (operation_ == "refuse") return {orb::failure::user_exception, "IDL:shop/refused:1.0"};
        if (operation_ == "fail") return {orb::failure::no_permission};
        // An int is no std::exception, so a handler for that type alone wouldn't catch it.
        if (operation_ == "throw") throw 5;
        // The argument is in milliseconds: 200 becomes 200,000 microseconds.
        if (operation_ == "wait") usleep(static_cast<useconds_t>(c_) * 1000);
        if (operation_ == "note") card_.noted_ = text_;
        if (operation_ == "noted") text_ = card_.noted_;
        if (operation_ == "_get_title") text_ = "Menü";
        return {};
    }
    void write_reply(orb::stream& to) const override {
        if (operation_ == "numbers") {
            to.write_short(a_), to.write_ushort(b_), to.write_long(c_), to.write_ulong(d_);
            to.write_longlong(e_), to.write_float(f_), to.write_double(g_);
        } else if (operation_ == "others") {
            to.write_boolean(yes_), to.write_octet(octet_), to.write_char(letter_);
            to.write_string(text_), to.write_octets(bytes_);
        } else if (operation_ == "same") {
            to.write_object(object_);
        } else if (operation_ == "refuse") {
            // These are the members of the exception that run() named: the text that came in, then
            // 17.
            to.write_string(text_), to.write_long(17);
        } else if (operation_ == "noted" || operation_ == "_get_title") {
            to.write_string(text_);
        } else if (operation_ == "unwritable") {
            // A lone E4 byte only begins a character in UTF-8, and is none by itself.
            to.write_char('\xE4');
        }
    }

  private:
    test_card& card_;
    const std::string operation_;
    std::int16_t a_ = 0;
    std::uint16_t b_ = 0;
    std::int32_t c_ = 0;
    std::uint32_t d_ = 0;
    std::int64_t e_ = 0;
    float f_ = 0;
    double g_ = 0;
    bool yes_ = false;
    std::uint8_t octet_ = 0;
    char letter_ = ' ';
    std::string text_, bytes_;
    orb::handle object_ = 0;
};

inline std::unique_ptr<orb::incoming_call> test_card::begin(std::string_view operation,
                                                            const orb::caller& from) {
    const std::scoped_lock lock(mutex_);
    last_caller_ = from;
    // Operations missing here get no call object and never reach run(), so a new one needs its
    // name in this list, too.
    for (const char* const known : {"numbers", "others", "same", "refuse", "fail", "wait", "note", "noted",
                                    "throw", "unwritable", "_get_title"})
        if (operation == known) return std::make_unique<test_card_call>(*this, operation);
    return nullptr;
}
