// The clipboard that all programs share, or what is chosen in one, which the middle button pastes. The
// program that offers something keeps it and hands it out when it is asked; texts too long for one request go
// in pieces, each after the one before has been taken.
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

    // From any thread but the display's.
    void offer(std::vector<std::string> kinds);
    // Waits until all is known that other programs have offered before.
    void catch_up();
    std::vector<std::string> offered();
    std::optional<bytes> fetch(const std::string& kind);  // waits for the other program

    // On the display's thread.
    void find_owner();  // who had it before us
    // What its owner has told in another way, before it is asked.
    void expect(const std::vector<std::uint32_t>& targets) { read_targets(targets); }
    bool handle(const xcb_generic_event_t&);
    // Lets the desktop keep what we offer, beyond our end; then calls `done`. False when there is nothing to
    // do.
    bool hand_over(loop::job done);
    void give_up();  // the display is lost

  private:
    struct target {  // what an owner can give, and what it is for us
        std::string kind;
        xcb_atom_t atom;
    };
    struct fetching {
        xcb_window_t window;  // of its own, so that late answers do no harm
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
    std::vector<std::string> own_;  // kinds that we offer
    std::vector<target> theirs_;
    int claims_ = 0;     // on their way to the display; it may tell of earlier owners meanwhile
    int questions_ = 0;  // to owners, for what they offer, that have no answer yet
    std::condition_variable answered_;
};

}  // namespace x11
