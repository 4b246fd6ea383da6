// Requests for tests: each runs a function.
#pragma once

#include <atomic>
#include <functional>

#include "objmgr/request.h"

enum class request_kind { synchronous, local_async, remote_async };

class test_request final : public OB_REQUEST {
  public:
    using action = std::function<ob_status(COB_THIS*)>;

    // Counts the requests that exist in the whole process: the constructor adds one and the
    // destructor takes one away, so a test can see whether all were released. It is atomic because
    // requests may be made and destroyed on different threads.
    static inline std::atomic<int> live{0};

    test_request(request_kind kind, action run, action on_abort = {})
        : kind_(kind), run_(std::move(run)), on_abort_(std::move(on_abort)) {
        ++live;
    }
    ~test_request() { --live; }

    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }
    ob_status execute(COB_THIS* session) override { return run_(session); }
    // Without an on_abort action the answer is fail.
    ob_status abort(COB_THIS* session) override { return on_abort_ ? on_abort_(session) : status::fail; }
    void cancel(COB_THIS*) override {}
    // The kind is told by two answers: remote_async is the one for which both this and
    // isLocalAsync() give 0.
    std::uint32_t isSynchronous() override { return kind_ == request_kind::synchronous; }
    std::uint32_t isLocalAsync() override { return kind_ == request_kind::local_async; }
    std::uint32_t isReply() override { return 0; }

  private:
    request_kind kind_;
    action run_, on_abort_;
};

inline slots::counted<test_request> make_request(request_kind kind, test_request::action run,
                                                 test_request::action on_abort = {}) {
    return slots::counted<test_request>(slots::make<test_request>(kind, std::move(run), std::move(on_abort)));
}
