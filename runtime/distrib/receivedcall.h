#pragma once

#include "conversation.h"
#include "distrib/failures.h"

namespace distrib {

// A call from another program to an object of this one. It waits for the session's thread and runs there. The
// caller gets an answer; after a posted call, only if that was refused.
class OV_INTERFACE received_call : public OB_REQUEST {
  public:
    // `body` is positioned behind the number of the target.
    received_call(std::shared_ptr<conversation> from, request_kind kind, message_pointer request,
                  const message_reader& body, slots::counted<OB_IREMOTE_REFERENCE> target);

    ob_status execute(COB_THIS* session) override;
    ob_status abort(COB_THIS* session) override;
    void cancel(COB_THIS* session) override { (void)abort(session); }  // abort() also answers the caller
    std::uint32_t isSynchronous() override {
        return kind_ != request_kind::invoke_posted && kind_ != request_kind::release_instance;
    }

  private:
    const std::shared_ptr<conversation> from_;
    const request_kind kind_;
    const std::uint32_t sequence_;
    message_pointer request_;  // kept until its arguments have been read
    const message_reader body_;
    const slots::counted<OB_IREMOTE_REFERENCE> target_;
};

}  // namespace distrib
