// A request that runs later on the session's own thread, in its turn and without a reply.
#pragma once

#include "objmgr/request.h"
#include "win/cause.h"

class OV_INTERFACE posted_request : public OB_REQUEST {
  public:
    ob_status execute(COB_THIS* session) final {
        const win::brought_about scope(cause_);
        return run(session);
    }
    ob_status abort(COB_THIS* session) override {
        cancel(session);
        return status::ok;
    }
    std::uint32_t isSynchronous() final { return 0; }
    std::uint32_t isLocalAsync() final { return 1; }

  protected:
    ~posted_request() = default;

  private:
    virtual ob_status run(COB_THIS* session) = 0;

    const std::uint32_t cause_ = win::cause();
};
