// Test tools look into a program that the user has opened to them: with the number "EnableTestAPI" above 0 at
// HKEY_CURRENT_USER\Software\Dunmere\Orvant\19.0.
#pragma once

#include <memory>

#include "objmgr/session.h"
#include "win/types.h"

namespace testing_tools {

// While it lasts, the session's windows answer. Null when the program is not open to tests.
class tested_session {
  public:
    static std::unique_ptr<tested_session> begin(COB_THIS* session);
    ~tested_session();
    tested_session(const tested_session&) = delete;
    tested_session& operator=(const tested_session&) = delete;

  private:
    explicit tested_session(COB_THIS* session);

    HWND receiver_;
    std::shared_ptr<void> classes_;  // of the program, on the bus
};

}  // namespace testing_tools
