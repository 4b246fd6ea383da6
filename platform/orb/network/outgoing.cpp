/*
 * Makes a call that a `request` describes at run time, and returns its result or failure as an
 * `outcome`. `invoke` hands an `outgoing_call` to the ORB, which calls back to write the
 * arguments, and then to read either the returned values or a user exception. Meanwhile
 * `sent_contexts` and `time_limit` set what applies to this thread, and their destructors undo it
 * even when the call throws.
 */
#include "orb/network/outgoing.h"

#include <omniORB4/IOP_C.h>
#include <omniORB4/callDescriptor.h>
#include <omniORB4/internal/orbParameters.h>

#include <algorithm>
#include <optional>

#include "orb/network/contexts.h"
#include "orb/network/failures.h"
#include "orb/network/values.h"

namespace orb {

namespace {

class outgoing_call final : public omniCallDescriptor {
  public:
    // Without a function for local calls, their arguments are written to memory as others to the network.
    outgoing_call(const request& call, references& objects)
        : omniCallDescriptor(nullptr, call.operation.c_str(), call.operation.size() + 1, call.one_way,
                             nullptr, 0, false),
          call_(call),
          objects_(objects) {}

    const outcome& result() const { return result_; }
    bool is_read() const { return is_read_; }

    // Called again for each address that the call is forwarded to.
    void marshalArguments(cdrStream& message) override {
        if (!call_.arguments) return;
        message_values to(message, objects_);
        call_.arguments(to);
        to.finish_writing(false);
    }
    void unmarshalReturnedValues(cdrStream& message) override { read_reply(message); }
    void userException(cdrStream& message, omni::IOP_C* connection, const char* id) override {
        // Set before reading, since `call_.reply` gets it and can tell an exception from returned
        // values. Nothing is thrown for it here, so `invoke` sees a finished call.
        result_ = {failure::user_exception, id};
        read_reply(message);
        if (connection) connection->RequestCompleted(true);  // what was not read is skipped
    }

  private:
    void read_reply(cdrStream& message) {
        if (!call_.reply) return;
        message_values from(message, objects_);
        call_.reply(result_, from);
        from.finish_reading(true);
        // Not reached when reading throws, so `invoke` then returns that failure itself instead of
        // `marshal`.
        is_read_ = true;
    }

    const request& call_;
    references& objects_;
    outcome result_;
    bool is_read_ = false;
};

}  // namespace

time_limit::time_limit(std::chrono::milliseconds limit) {
    const omni_time_t& of_all = omni::orbParameters::clientCallTimeOutPeriod;
    const std::chrono::milliseconds usual(of_all.s * 1000 + of_all.ns / 1'000'000);
    // A limit of the thread takes the place of the ORB's, even if it is longer. With 30 s wanted
    // and 10 s usual, 10000 ms are set. A usual limit of 0 means none, and must not win as the
    // smaller one.
    if (usual.count() > 0) limit = std::min(limit, usual);
    omniORB::setClientThreadCallTimeout(static_cast<CORBA::ULong>(limit.count()));
}

// Leaves the thread without a limit of its own, not with an earlier one, so these objects must not
// be nested.
time_limit::~time_limit() { omniORB::setClientThreadCallTimeout(0); }

outcome invoke(CORBA::Object_ptr target, const request& call, references& objects) {
    if (CORBA::is_nil(target)) return refused(failure::inv_objref);
    outgoing_call sent(call, objects);
    const sent_contexts contexts(call);
    const outcome done = guarded([&] {
        std::optional<time_limit> limit;
        if (call.time_limit.count() > 0) limit.emplace(call.time_limit);
        target->_PR_getobj()->_invoke(sent, false);
    });
    // The reply had more than was read, so the ORB has ended the connection.
    if (!done && sent.is_read()) return {failure::marshal};
    return done ? sent.result() : done;
}

}  // namespace orb
