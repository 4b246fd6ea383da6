#pragma once

#include "objmgr/session.h"

namespace objmgr {

// Prevents garbage collections in its scope. They would destroy objects that only native code refers to, such
// as the first items of an array that is being made.
class no_collection {
  public:
    explicit no_collection(COB_THIS* session) : session_(session), former_(session->gc_running) {
        if (!former_) session->gc_running = 1;
    }
    ~no_collection() { session_->gc_running = former_; }
    no_collection(const no_collection&) = delete;
    no_collection& operator=(const no_collection&) = delete;

  private:
    COB_THIS* session_;
    std::uint32_t former_;
};

}  // namespace objmgr
