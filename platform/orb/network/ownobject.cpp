#include "orb/network/ownobject.h"

#include <omniORB4/IOP_S.h>
#include <omniORB4/callDescriptor.h>
#include <omniORB4/callHandle.h>

#include <cstring>
#include <exception>

#include "orb/network/arrivedarguments.h"
#include "orb/network/contexts.h"
#include "orb/network/failures.h"
#include "orb/network/values.h"

namespace orb {

namespace {

using running_call = std::shared_ptr<const incoming_call>;

// Keeps the call, since the ORB writes the exception after the end of the call's descriptor.
class thrown_exception final : public CORBA::UserException {
  public:
    thrown_exception(running_call call, std::string id, references& objects)
        : call_(std::move(call)), id_(std::move(id)), objects_(objects) {}

    void _raise() const override { throw thrown_exception(*this); }
    void _NP_marshal(cdrStream& message) const override {
        message_values to(message, objects_);
        call_->write_reply(to);
        to.finish_writing(true);
    }
    const char* _NP_repoId(int* size) const override {
        *size = static_cast<int>(id_.size() + 1);
        return id_.c_str();
    }

  private:
    CORBA::Exception* _NP_duplicate() const override { return new thrown_exception(*this); }
    const char* _NP_typeId() const override { return "Exception/UserException/thrown_exception"; }

    running_call call_;
    std::string id_;
    references& objects_;
};

// The exception of this thread's call. The ORB refuses exceptions that a call does not declare, and reads the
// list of the declared ones when the call's descriptor is gone.
struct declared_exception {
    std::string id;
    const char* list[1] = {""};
};
thread_local declared_exception declared;

class served_call final : public omniCallDescriptor {
  public:
    served_call(omniCallHandle& from, std::shared_ptr<incoming_call> call, bool is_awaited,
                references& objects, running_calls& calls)
        : omniCallDescriptor(run, from.operation_name(), std::strlen(from.operation_name()) + 1, false,
                             declared.list, 1, true),
          from_(from),
          call_(std::move(call)),
          is_awaited_(is_awaited),
          objects_(objects),
          entry_(calls) {}

    void unmarshalArguments(cdrStream& message) override {
        arrived_arguments arrived(message, call_->most_arguments());
        if (!entry_.begin()) raise(failure::transient, false);
        message_values from(arrived.message(), objects_);
        call_->read_arguments(from);
        if (from.leaves_rest()) arrived.skip_rest();
        from.finish_reading(false);
    }
    void marshalReturnedValues(cdrStream& message) override {
        message_values to(message, objects_);
        call_->write_reply(to);
        to.finish_writing(true);
    }

  private:
    static void run(omniCallDescriptor* descriptor, omniServant*) {
        static_cast<served_call*>(descriptor)->run();
    }
    void run() {
        // A caller that has hung up would never get the answer, and may have called another server since.
        if (is_awaited_ && has_hung_up(from_)) raise(failure::comm_failure, false);
        outcome result;
        try {
            result = call_->run();
        } catch (...) {
            result.status = failure::unknown;
        }
        std::exception_ptr unreadable;
        if (result.status <= failure::user_exception) {
            try {
                try_reply();
            } catch (...) {
                unreadable = std::current_exception();
            }
        }
        result = call_->settle(unreadable ? outcome{failure::data_conversion} : result);
        entry_.answers();
        if (unreadable) std::rethrow_exception(unreadable);
        if (result.status > failure::user_exception) raise(result.status, result.may_have_run);
        if (result.status == failure::none) return;
        declared.id = result.exception_id;
        declared.list[0] = declared.id.c_str();
        throw thrown_exception(call_, std::move(result.exception_id), objects_);
    }
    // Tries to write the reply: a letter that the client's code set lacks, or a failure of the servant, would
    // end the connection in the middle of it.
    void try_reply() {
        if (!from_.iop_s() || !is_awaited_) return;
        cdrStream& reply = from_.iop_s()->getStream();
        cdrCountingStream counted(reply.TCS_C(), reply.TCS_W());
        marshalReturnedValues(counted);
    }

    omniCallHandle& from_;
    const std::shared_ptr<incoming_call> call_;
    const bool is_awaited_;
    references& objects_;
    running_calls::entry entry_;
};

}  // namespace

CORBA::Boolean own_object::_dispatch(omniCallHandle& call) {
    // Operations that every object has, such as "_is_a".
    if (call.operation_name()[0] == '_' && omniServant::_dispatch(call)) return true;
    std::shared_ptr<incoming_call> begun;
    const caller from = caller_of(call);
    try {
        begun = made_->begin(call.operation_name(), from);
    } catch (...) {
        raise(failure::unknown, false);
    }
    if (!begun) return false;
    served_call served(call, std::move(begun), from.waits, objects_, calls_);
    call.upcall(this, served);
    return true;
}

void* own_object::_ptrToInterface(const char* repository_id) {
    const bool is_known =
        repository_id == repository_id_ || std::strcmp(repository_id, CORBA::Object::_PD_repoId) == 0;
    return is_known ? this : nullptr;
}

CORBA::Boolean own_object::_is_a(const char* repository_id) {
    return _ptrToInterface(repository_id) || made_->is_a(repository_id);
}

}  // namespace orb
