// Access for test tools to a running program. The user must allow it: the number "EnableTestAPI" at
// HKEY_CURRENT_USER\Software\Dunmere\Orvant\19.0 must be above 0.
#pragma once

#include <memory>

#include "objmgr/session.h"
#include "win/types.h"

namespace testing_tools {

// Lets test tools query the session's windows while it exists. begin() returns null without permission.
class tested_session {
  public:
    static std::unique_ptr<tested_session> begin(COB_THIS* session);
    ~tested_session();
    tested_session(const tested_session&) = delete;
    tested_session& operator=(const tested_session&) = delete;

  private:
    explicit tested_session(COB_THIS* session);

    HWND receiver_;
    std::shared_ptr<void> classes_;  // the program's classes for test tools on D-Bus
};

}  // namespace testing_tools
