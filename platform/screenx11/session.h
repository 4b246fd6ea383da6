// The desktop's session: before it ends, the program is asked, so that no unsaved form is lost.
#pragma once

#include <X11/SM/SMlib.h>

#include <functional>
#include <string>
#include <thread>

#include "gui/screen.h"
#include "screenx11/loop.h"

namespace x11 {

class session {
  public:
    // `joined` gets the name under which the session manager knows the program.
    session(gui::input_sink&, loop&, std::function<void(const std::string&)> joined);
    ~session();
    session(const session&) = delete;

    int descriptor() const;  // to wait for; -1 when no session manager runs
    void handle();           // call it when the descriptor has something to read
    void answer(bool may_end);

  private:
    SmcCallbacks answers();  // our callbacks for the session manager
    std::string open(SmcConn& manager);
    void tell(gui::input_kind);
    void ask();
    void close();

    gui::input_sink& sink_;
    SmcConn manager_ = nullptr;
    bool asking_ = false;
    std::thread opening_;  // connects; a dead session manager can block for a second
};

}  // namespace x11
