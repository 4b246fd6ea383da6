// What a window asks of the control inside it, and what the control asks of its window.
//
// Beside this a control has IDispatch for its members, IProvideClassInfo for their description, and
// IConnectionPointContainer for its events; controlbase.h makes all of them. It belongs to the thread of its
// window.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "com/dispatch.h"
#include "draw/painter.h"
#include "gui/window.h"

namespace embed {

// Properties of the window around a control. Its colours also come with each call that paints.
enum ambient : DISPID {
    ambient_back_colour = -701,  // 0x00BBGGRR
    ambient_display_name = -702,
    ambient_text_colour = -704,
    ambient_locale = -705,
    ambient_font = -703,               // comes with each call that paints
    ambient_reflects_messages = -706,  // `take` also gets messages that windows inside of it send
    ambient_text_alignment = -708,     // 1 left, 2 centre, 3 right
    ambient_user_mode = -709,          // the program runs
    ambient_ui_dead = -710,            // users can't use it
    ambient_grab_handles = -711,
    ambient_hatching = -712,
    ambient_is_default = -713,  // the Enter key presses it now
    ambient_letters = -714,     // underlined letters choose controls
    ambient_auto_clip = -715
};

class control_host {
  public:
    virtual void repaint() = 0;
    // DISP_E_MEMBERNOTFOUND for what the window doesn't tell.
    [[nodiscard]] virtual HRESULT ambient(DISPID which, com::variant& value) = 0;
    // Values of the object in the form: `x`, `y`, `width`, `height`, `visible`, `default`, `cancel`.
    [[nodiscard]] virtual HRESULT form_value(std::u16string_view name, std::int32_t& value) = 0;
    [[nodiscard]] virtual HRESULT set_form_value(std::u16string_view name, std::int32_t value) = 0;
    // Called before and after a bindable property changes. Scripts may refuse the change.
    virtual bool may_change(std::u16string_view property) = 0;
    virtual void has_changed(std::u16string_view property) = 0;
    // The components that the form's controls hold, in their order, this one among them.
    virtual std::vector<com::reference<IUnknown>> objects_around() = 0;
    // Works as `form_value`, for values of any type. Also knows `name` (the class of the object in the form),
    // `hwnd`, and `parent` (always null).
    [[nodiscard]] virtual HRESULT form_property(std::u16string_view name, com::variant& value) = 0;

  protected:
    ~control_host() = default;
};

// How the window around a control treats it.
enum manner : std::uint32_t {
    never_seen = 0x400,      // while the program runs
    like_button = 0x1000,    // the Enter and Escape keys may press it, as a click and as the space key
    like_label = 0x2000,     // never has the focus
    without_focus = 0x4000,  // never has the focus either
    never_focused = never_seen | like_label | without_focus
};

struct window_message {
    HWND window;
    std::uint32_t message;
    WPARAM wparam;
    LPARAM lparam;
};

class window_control : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x3B0C7E52, 0x91AD, 0x4F6E, {0xA7, 0x13, 0x5D, 0x28, 0xE4, 0x60, 0xBF, 0x9C}};

    // Called with null when the window goes.
    virtual void set_host(control_host* host) = 0;
    // Called also without a window: on paper, or for a picture that is stored.
    virtual void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look) = 0;
    // Called before the window handles the message as usual. Returns true when that is not to follow.
    virtual bool take(const window_message& message, LRESULT& answer) = 0;
    // Whether the control takes a key that would otherwise move the focus or press a button.
    virtual bool wants_key(std::uint32_t key) = 0;
    // Whether letters are typed into the control. If not, they choose the control with the letter underlined.
    virtual bool takes_text() = 0;

    // All data of the control, for storing. False, without a change, for bytes that it can't read.
    virtual std::string state() = 0;
    [[nodiscard]] virtual bool set_state(std::string_view bytes) = 0;

  protected:
    ~window_control() = default;
};

// A control without this interface is an ordinary one, and is painted anew when its window changes.
class mannered_control : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x5D02C9F4, 0x7B1E, 0x46A3, {0x95, 0xC8, 0x0F, 0x6A, 0xB3, 0x27, 0xE1, 0x4D}};

    virtual std::uint32_t manners() = 0;
    // A property of the window around the control has changed.
    virtual void ambient_changed(DISPID which) = 0;

  protected:
    ~mannered_control() = default;
};

}  // namespace embed
