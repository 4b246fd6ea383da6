// What runs later on the session's own thread, in its turn and without a reply.
#pragma once

#include "objmgr/request.h"

class OV_INTERFACE posted_request : public OB_REQUEST {
  public:
    ob_status abort(COB_THIS* session) override {
        cancel(session);
        return status::ok;
    }
    void cancel(COB_THIS*) override {}
    std::uint32_t isSynchronous() final { return 0; }
    std::uint32_t isLocalAsync() final { return 1; }
    std::uint32_t isReply() final { return 0; }

  protected:
    ~posted_request() = default;
};
