// The clipboard that all programs share, or the selected text of a program, which the middle button pastes.
// The program that offers data keeps it and hands it out on request; data too long for one request is sent in
// pieces, each after the one before has been taken.
//
// The display tells of each new owner, which is asked at once what it offers. What we offer ourselves never
// goes through the display.
#pragma once

#include <condition_variable>
#include <functional>
#include <future>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "gui/screen.h"
#include "screenx11/connection.h"
#include "screenx11/loop.h"

namespace x11 {

class clipboard {
  public:
    using bytes = std::vector<std::byte>;
    static constexpr std::string_view plain_text = "text/plain;charset=utf-8";

    using giver = std::function<bytes(std::string_view kind)>;

    clipboard(const connection&, loop&, xcb_atom_t selection, giver);

    // Call these on any thread but the display's.
    void offer(std::vector<std::string> kinds);
    // Waits until the latest offers of other programs are known.
    void catch_up();
    std::vector<std::string> offered();
    std::optional<bytes> fetch(const std::string& kind);  // waits for the other program

    // Call these on the display's thread.
    void find_owner();  // a program may have offered something before we started
    // Takes the kinds that the owner offers, when it has told them by itself.
    void expect(const std::vector<std::uint32_t>& targets) { read_targets(targets); }
    bool handle(const xcb_generic_event_t&);
    // Asks the desktop to keep what we offer when this program has ended, and then calls `done`. False when
    // there is nothing to keep, or no program that keeps it.
    bool hand_over(loop::job done);
    void give_up();  // the display is lost

  private:
    struct target {  // a kind that an owner offers, and its atom
        std::string kind;
        xcb_atom_t atom;
    };
    struct fetching {
        xcb_window_t window;  // each fetch has its own, so that late answers do no harm
        xcb_atom_t target;
        std::promise<std::optional<bytes>> answer;
        bytes data;
        bool in_pieces = false;
    };
    struct sending {
        xcb_window_t to;
        xcb_atom_t property, type;
        std::shared_ptr<const bytes> data;
        std::size_t sent = 0;
        std::uint32_t steps = 0;
    };

    void begin(xcb_atom_t target, std::promise<std::optional<bytes>> answer);
    void watch(xcb_window_t fetch, bool in_pieces, std::size_t wanted, int left);
    void finish(std::list<fetching>::iterator, bool complete);
    void arrived(std::list<fetching>::iterator);
    void owner_changed(xcb_window_t owner, xcb_timestamp_t time);
    void read_targets(const std::vector<std::uint32_t>& atoms);

    void answer(const xcb_selection_request_event_t&);
    bool provide(xcb_window_t to, xcb_atom_t target, xcb_atom_t property);
    bool provide_several(xcb_window_t to, xcb_atom_t property);
    void send_piece(std::list<sending>::iterator);
    void watch_sending(xcb_window_t to, xcb_atom_t property, std::uint32_t steps);
    std::vector<target> own_targets();

    const connection& connection_;
    loop& loop_;
    const xcb_atom_t selection_;
    const giver give_;
    const xcb_window_t window_;
    std::uint8_t first_event_ = 0;
    std::size_t piece_ = 0;
    xcb_timestamp_t owned_since_ = XCB_CURRENT_TIME;
    std::unordered_map<xcb_atom_t, std::string> names_;
    std::list<fetching> fetches_;
    std::list<sending> sendings_;
    loop::job handed_over_;

    std::mutex lock_;
    std::vector<std::string> own_;  // the kinds that we offer
    std::vector<target> theirs_;
    int claims_ = 0;     // our claims on their way to the display, which may still tell of earlier owners
    int questions_ = 0;  // questions to owners about what they offer, still without an answer
    std::condition_variable answered_;
};

}  // namespace x11
