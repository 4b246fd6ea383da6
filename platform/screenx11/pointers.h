// Makes pointers: stock ones by number, from the theme that the user has chosen, and others from pictures.
#pragma once

#include <xcb/render.h>
#include <xcb/xcb_cursor.h>

#include <map>

#include "draw/geometry.h"
#include "screenx11/connection.h"

namespace x11 {

// A copy of a picture's pixels, to be passed to the display's thread.
struct pixel_block {
    draw::size area;
    std::vector<std::uint32_t> pixels;  // premultiplied ARGB
};

class pointers {
  public:
    explicit pointers(const connection&);
    ~pointers();
    pointers(const pointers&) = delete;

    xcb_cursor_t stock(int number);  // an IDC_ number; 0: an invisible one
    // The caller frees it with xcb_free_cursor.
    xcb_cursor_t make(const pixel_block&, draw::point hot_spot);

  private:
    void prepare();  // called before the first pointer is made

    const connection& connection_;
    bool is_prepared_ = false;
    xcb_cursor_context_t* theme_ = nullptr;
    xcb_render_pictformat_t format_ = 0;
    std::map<int, xcb_cursor_t> stock_;
};

}  // namespace x11
