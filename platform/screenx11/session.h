// The desktop's session: before it ends, the program is asked, so that nobody loses an unsaved form.
#pragma once

#include <X11/SM/SMlib.h>

#include <functional>
#include <string>

#include "gui/screen.h"

namespace x11 {

class session {
  public:
    explicit session(gui::input_sink&);
    ~session();
    session(const session&) = delete;

    int descriptor() const;  // to wait for; -1 when no session manager runs
    void handle();           // when there is something to read
    void answer(bool may_end);
    const std::string& id() const { return id_; }

  private:
    void tell(gui::input_kind);
    void ask();
    void close();

    gui::input_sink& sink_;
    SmcConn manager_ = nullptr;
    bool asking_ = false;
    std::string id_;
};

}  // namespace x11
