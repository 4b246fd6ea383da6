// Controls in which the user writes, and the keys that write there.
#pragma once

#include "win/message.h"

namespace gui {

// A control that takes letters. Keys that write there are no shortcuts.
class letter_taker {
  public:
    virtual bool takes_letters() { return true; }
    virtual bool takes_delete() { return takes_letters(); }

  protected:
    ~letter_taker() = default;
};

class written_text : public letter_taker {
  public:
    virtual bool can_write() const = 0;  // whether people may change the text
    virtual bool several_lines() const { return true; }
    bool takes_letters() override { return can_write(); }

  protected:
    ~written_text() = default;
};

// Whether a key that was pressed writes or erases, wherever people can write.
bool is_for_writing(const MSG& pressed);
// Whether the key writes or erases in the control that gets it.
bool is_written(const MSG& pressed);

}  // namespace gui
