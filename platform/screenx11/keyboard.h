// What a key means: its number for programs, and the text that it types in the present layout, with dead keys
// and compose sequences. Each event brings the state of shift and lock keys, so nothing gets out of step.
#pragma once

#include <xkbcommon/xkbcommon-compose.h>
#include <xkbcommon/xkbcommon.h>

#include <memory>
#include <string>

#include "gui/screen.h"
#include "screenx11/connection.h"

namespace x11 {

struct key_meaning {
    std::uint16_t key = 0;  // VK_ number
    std::u16string text;
};

template <auto Release>
struct releasing {
    template <class Type>
    void operator()(Type* what) const {
        Release(what);
    }
};

class keyboard {
  public:
    explicit keyboard(const connection&);

    // Takes events of the keyboard extension; false for others.
    bool handle(const xcb_generic_event_t&);
    key_meaning pressed(std::uint8_t code, std::uint16_t state);
    std::uint16_t key_of(std::uint8_t code, std::uint16_t state);
    gui::display_key as_display_has(const xcb_key_press_event_t&);
    // Translates the modifiers and buttons of an event into those of `gui::input`.
    static std::uint8_t modifiers(std::uint16_t state);
    void forget_compose() {
        if (compose_) xkb_compose_state_reset(compose_.get());
    }

    std::uint16_t state() const { return state_; }  // as last reported
    // Reads layout and dead keys, which takes some milliseconds; else the first key that needs them does.
    bool prepare();  // false when there is no layout

  private:
    void set_state(std::uint16_t state);

    const connection& connection_;
    std::uint8_t first_event_ = 0;  // of the keyboard extension; 0: there is none
    std::int32_t device_ = -1;
    std::uint16_t state_ = 0;
    std::unique_ptr<xkb_context, releasing<xkb_context_unref>> context_;
    std::unique_ptr<xkb_keymap, releasing<xkb_keymap_unref>> map_;
    std::unique_ptr<xkb_state, releasing<xkb_state_unref>> keys_;
    std::unique_ptr<xkb_compose_state, releasing<xkb_compose_state_unref>> compose_;
};

// Returns the VK_ number of a key, by the character without shift in this layout. A letter key of a layout
// without Latin letters has the number from the first layout that has them, else that of its place.
std::uint16_t virtual_key(xkb_keymap* map, xkb_state* state, xkb_keycode_t code);

}  // namespace x11
