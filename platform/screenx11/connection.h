// The connection to the X server, which is called the display here. Only the display's thread uses it.
#pragma once

#include <xcb/xcb.h>

#include <array>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace x11 {

struct freeing {
    void operator()(void* memory) const { std::free(memory); }
};
template <class Type>
using owned = std::unique_ptr<Type, freeing>;  // memory from xcb that we have to free
using event = owned<xcb_generic_event_t>;

struct atom_table {
#define OV_ATOM(member, name) xcb_atom_t member;
#include "screenx11/atoms.def"
#undef OV_ATOM
};

class connection {
  public:
    // Returns null, and the reason, when there is no display.
    static std::unique_ptr<connection> open(std::u16string& why_not);
    ~connection();
    connection(const connection&) = delete;

    operator xcb_connection_t*() const { return raw_; }
    bool lost() const { return xcb_connection_has_error(raw_) != 0; }

    const xcb_screen_t& screen() const { return *screen_; }
    int screen_number() const { return number_; }
    xcb_window_t root() const { return screen_->root; }
    const xcb_visualtype_t& visual() const { return *visual_; }
    // Whether pixels can be sent as they are: 32 bits, with red, green and blue at the same places as ours.
    bool plain_pixels() const { return plain_pixels_; }
    int bits_per_pixel() const { return bits_per_pixel_; }
    bool local() const { return local_; }  // the display can take file descriptors
    const atom_table& atoms() const { return atoms_; }

    // Sends a request and waits for the reply, which is null when the request has failed:
    //
    //     const auto place = connection.ask(xcb_get_geometry, xcb_get_geometry_reply, window);
    template <class Request, class Read, class... Arguments>
    auto ask(Request request, Read read, Arguments... arguments) const {
        auto* const reply = read(raw_, request(raw_, arguments...), nullptr);
        return owned<std::remove_reference_t<decltype(*reply)>>(reply);
    }

    xcb_atom_t atom(std::string_view name) const;
    xcb_window_t make_window() const;  // an invisible one, whose changes of properties are told

    void set(xcb_window_t window, xcb_atom_t property, xcb_atom_t type,
             std::span<const std::uint32_t> values) const;
    void set(xcb_window_t window, xcb_atom_t property, xcb_atom_t type, std::string_view bytes) const;
    std::vector<std::uint32_t> get(xcb_window_t window, xcb_atom_t property) const;
    std::string bytes(xcb_window_t window, xcb_atom_t property) const;
    xcb_window_t owner_of(xcb_atom_t selection) const;  // XCB_WINDOW_NONE: no window has it
    void tell(xcb_window_t to, xcb_atom_t type, const std::array<std::uint32_t, 5>& data) const;
    // Sends a message about a window to the window manager.
    void tell_manager(xcb_window_t window, xcb_atom_t type, const std::array<std::uint32_t, 5>& data) const;

  private:
    connection() = default;
    bool choose_visual();
    owned<xcb_get_property_reply_t> read(xcb_window_t window, xcb_atom_t property, int bits) const;
    void send(xcb_window_t to, std::uint32_t events, xcb_window_t about, xcb_atom_t type,
              const std::array<std::uint32_t, 5>& data) const;

    xcb_connection_t* raw_ = nullptr;
    int number_ = 0;
    const xcb_screen_t* screen_ = nullptr;
    const xcb_visualtype_t* visual_ = nullptr;
    bool plain_pixels_ = false, local_ = false;
    int bits_per_pixel_ = 32;
    atom_table atoms_{};
};

}  // namespace x11
