// A sheet over a picture, on which people draw, erase and select: what ink pictures and the ink picture in
// OLE controls have in common. What the pen does is in inkboard.cpp, how it looks in inkboardview.cpp.
#pragma once

#include <memory>
#include <optional>

#include "gui/controls/ink/inkpicture.h"
#include "gui/controls/ink/penhold.h"
#include "gui/pen.h"
#include "ink/gestures.h"

namespace gui {

// What a board asks of its window, and tells it.
class ink_board_window {
  public:
    virtual HWND window() const = 0;
    // Whether the window has been destroyed. Ask after each `tell_` call.
    virtual bool gone() const = 0;
    virtual draw::size room() const = 0;
    virtual void redraw(const draw::rectangle& area) = 0;
    // The window has to hold the pointer while the pen is down.
    virtual void keep_pointer(bool on) = 0;
    // These two return true when the program refuses the gesture or the stroke.
    virtual bool tell_gesture(ink::tap kind) = 0;
    virtual bool tell_stroke() = 0;
    virtual void tell_selection() = 0;
    virtual void tell_change() = 0;  // of the ink, when the pen is lifted

  protected:
    ~ink_board_window() = default;
};

// The pen as it has come down: taken from the message before anything else is sent.
struct pen_touch {
    pen_touch(HWND window, draw::point at);

    draw::point place;
    std::vector<ink::point> points;
    pointing device;
};

class ink_board {
  public:
    explicit ink_board(ink_board_window& its_window) : its_(its_window) {}

    void set(const ink_picture::settings&);
    const ink::sheet& sheet() const { return sheet_; }
    void show(std::vector<ink::stroke>);
    // Puts back the ink that was there before, with what was selected.
    void put_back(ink::sheet);
    void show_picture(std::shared_ptr<const draw::picture>);
    bool is_drawing() const { return pen_ && does_ == doing::drawing; }
    ink::view view(draw::size room, draw::colour ground) const;

    void press(const pen_touch&);
    // Call this when the pointer moves, with the pen down or not.
    void move(draw::point place);
    void lift(draw::point place);
    // Call this when another window has got the pointer.
    void lose_pointer();
    // Handles a key. Returns false when it does nothing on the board.
    bool press_key(std::uintptr_t key);

    void paint(draw::painter&, draw::size room, draw::colour ground) const;

  private:
    enum class doing : std::uint8_t { nothing, drawing, erasing, looping, moving };

    // inkboard.cpp
    doing wanted(pointing device) const;
    void follow(const std::vector<ink::point>& points);
    void end();
    void stop();
    void erase(const std::vector<ink::point>& way);
    void take_stroke(ink::stroke);
    bool take_gesture(const ink::stroke&);
    void take_loop(const ink::stroke&);
    template <typename Change>
    void change_selection(Change);

    // inkboardview.cpp
    draw::rectangle room_for_ink(draw::size room) const;
    draw::rectangle picture_place(draw::size room) const;
    draw::rectangle selection_frame() const;
    void take_size_of_picture();
    void redraw(const draw::rectangle& of_sheet);
    void redraw_selection();
    void show_tool(std::optional<draw::point> pointer = {});

    ink_board_window& its_;
    ink_picture::settings settings_;
    ink::sheet sheet_;
    std::shared_ptr<const draw::picture> picture_;
    pen_hold pen_;  // the stroke, or the loop around what is to be selected
    ink::taps taps_;
    doing does_ = doing::nothing;
    ink::point last_;  // of the eraser, or of what is moved
    int ring_ = 0;     // the width of the eraser that the pointer shows, else 0
};

}  // namespace gui
