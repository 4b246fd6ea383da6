// Runs a function on a session's thread, as a request of the session itself (`own`) or of a client. A request
// that the client awaits has the id of the client's call: if the session waits for an answer within that
// call, the request runs at once.
#pragma once

#include <functional>

#include "objmgr/request.h"

namespace distrib {

class OV_INTERFACE session_work : public OB_LOCAL_REQUEST {
  public:
    enum kind { own, for_client, awaited };
    session_work(kind whose, std::function<void(COB_THIS* session)> body)
        : whose_(whose), body_(std::move(body)) {}

    ob_status execute(COB_THIS* session) override {
        body_(session);
        return status::ok;
    }
    std::uint32_t isSynchronous() override { return whose_ == awaited; }
    std::uint32_t isLocalAsync() override { return whose_ == own; }

  private:
    const kind whose_;
    const std::function<void(COB_THIS* session)> body_;
};

}  // namespace distrib
