// Keys go to a screen reader first, which keeps those that are commands to it.
//
// Later input waits with such a key, so that nothing overtakes it, but for a second at most. A reader that
// has let a key wait too long is still told of the next keys, but these go on at once until it answers again.
// All this runs on the display's thread; answers come from any.
#pragma once

#include <bitset>
#include <cstdint>
#include <deque>
#include <functional>

#include "screenx11/connection.h"
#include "screenx11/loop.h"

namespace x11 {

class offered_keys {
  public:
    using answer = std::function<void(bool keeps)>;
    struct ways {
        std::function<bool(const xcb_key_press_event_t&, answer)> offer;  // false: there is no reader
        std::function<void(const xcb_generic_event_t&)> go_on;
    };
    offered_keys(loop& jobs, ways);

    // Takes events of keys, buttons, pointer and focus: each goes on now, later or never. False for others.
    bool take(event& next);

  private:
    void hand_on();
    bool is_held_back(event& next);
    void answered(std::uint64_t number, bool keeps);
    void decide(bool keeps);

    loop& jobs_;
    const ways ways_;
    std::deque<event> waiting_;
    event offered_;  // the press that waits for its answer
    std::uint64_t number_ = 0;
    bool answers_ = true;
    std::bitset<256> kept_;  // keys that the reader kept; it gets their release, too
};

}  // namespace x11
