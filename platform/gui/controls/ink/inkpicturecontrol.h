// The object behind an ink picture: what the pen does in inkpicture.cpp, how it looks in inkpictureview.cpp.
#pragma once

#include "gui/control.h"
#include "gui/controls/ink/inkpicture.h"
#include "gui/controls/ink/penhold.h"
#include "ink/gestures.h"

namespace gui {

class ink_picture_control final : public control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    void set(const ink_picture::settings&);
    const ink::sheet& sheet() const { return sheet_; }
    void show(std::vector<ink::stroke>);
    void show_picture(std::shared_ptr<const draw::picture>);
    bool is_drawing() const { return hand_ && does_ == doing::drawing; }
    ink::view view() const;

  protected:
    void paint(draw::painter&) override;

  private:
    enum class doing : std::uint8_t { nothing, drawing, erasing, looping, moving };

    // inkpicture.cpp
    bool answer_pen(std::uint32_t number, std::intptr_t second);
    void press(draw::point place);
    void follow(draw::point place);
    void lift();
    void stop();
    doing wanted() const;
    void erase(const std::vector<ink::point>& way);
    void take_stroke(ink::stroke);
    bool is_gesture(const ink::stroke&);
    bool is_refused(std::int32_t code);
    void take_loop(const ink::stroke&);
    bool press_key(std::uintptr_t key);
    template <typename Change>
    void change_selection(Change);

    // inkpictureview.cpp
    draw::rectangle room() const;  // for ink
    draw::rectangle picture_place() const;
    draw::rectangle selection_frame() const;
    void take_size_of_picture();
    void redraw(const draw::rectangle& of_sheet);
    void redraw_selection();
    void show_tool(std::optional<draw::point> pointer = {});

    ink_picture::settings settings_;
    ink::sheet sheet_;
    std::shared_ptr<const draw::picture> picture_;
    pen_hold hand_;  // also the loop around what is to be selected
    ink::taps taps_;
    doing does_ = doing::nothing;
    ink::point last_;  // of the eraser, or of what is moved
    int ring_ = 0;     // the width of the eraser that the pointer shows, else 0
};

}  // namespace gui
