// Work for a session's thread, behind all that waits there already. That of clients is its own affair, which
// runs whenever a script yields.
#pragma once

#include <functional>

#include "request.h"

namespace distrib {

class OV_INTERFACE session_work final : public OB_LOCAL_REQUEST {
  public:
    enum kind { own, for_client };
    session_work(kind whose, std::function<void(COB_THIS* session)> body)
        : is_own_(whose == own), body_(std::move(body)) {}

    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }
    ob_status execute(COB_THIS* session) override {
        body_(session);
        return status::ok;
    }
    std::uint32_t isSynchronous() override { return 0; }
    std::uint32_t isLocalAsync() override { return is_own_; }

  private:
    const bool is_own_;
    const std::function<void(COB_THIS* session)> body_;
};

}  // namespace distrib
