// What typing asks of a control in which people write.
#pragma once

namespace gui {

class written_text {
  public:
    virtual bool can_write() const = 0;  // whether people may change the text
    virtual bool several_lines() const { return true; }

  protected:
    ~written_text() = default;
};

// What somebody has typed on while the control with the focus could not take it, for when that can again.
void return_typed();

}  // namespace gui
