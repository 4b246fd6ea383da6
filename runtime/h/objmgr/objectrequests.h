// The requests that carry a call on an object of another session, around a marshaler of any kind.
//
// The caller sets up a request and sends it; the target's thread executes it. A caller that waits gets an
// answer, also when the request fails, crashes or is dropped. Errors in it are never the target's.
#pragma once

#include "engine/errornumbers.h"
#include "objmgr/marshaling.h"
#include "objmgr/request.h"

class OV_INTERFACE OB_OBJECT_REQUEST : public OB_REQUEST {
  public:
    OVRESULT QueryInterface(const OVIID& id, void** object) override {
        return marshaler_->QueryInterface(id, object);
    }
    OB_REQUEST* setSequenceNo(std::uint32_t number) override;
    ob_status abort(COB_THIS* session) override { return answer_error(session); }
    // A failure to answer is ignored: the caller has ended then.
    void cancel(COB_THIS* session) override { (void)answer_error(session); }
    // Answers with a runtime error whose text contains `name`. Does nothing unless `send` is set.
    virtual ob_status setError(COB_THIS* session, std::uint32_t message, const char16_t* name,
                               std::uint32_t send);
    virtual ob_status readReply(ob_status wait_status, OB_REQUEST* reply) {
        return marshaler_->readReply(wait_status, reply);
    }
    virtual std::uint32_t exceptionRaised() { return 0; }

  protected:
    OB_OBJECT_REQUEST(OB_IMARSHALING* marshaler, std::uint32_t failure_message);
    ~OB_OBJECT_REQUEST() = default;

    ob_status describe(ob_request_kind kind, OB_OBJECT* target);
    // Sends the reply to a call that succeeded, else the session's pending exception or an error.
    ob_status answer(COB_THIS* session, ob_status done, value_record* result);

    slots::counted<OB_IMARSHALING> marshaler_;

  private:
    ob_status answer_error(COB_THIS* session);
    ob_status answer_exception(COB_THIS* session);

    std::uint32_t failure_message_;  // for a failure that has no error of its own
};

class OV_INTERFACE OB_OREQ_INVOKE : public OB_OBJECT_REQUEST {
  public:
    // `ends_work`: a failed call's open transactions are rolled back here. An application server passes
    // false, since its host decides.
    OB_OREQ_INVOKE(OB_IMARSHALING* marshaler, std::uint32_t synchronous, bool ends_work = true)
        : OB_OBJECT_REQUEST(marshaler, error::object_call_failed),
          synchronous_(synchronous),
          ends_work_(ends_work) {}

    ob_status execute(COB_THIS* session) override;
    std::uint32_t isSynchronous() override { return synchronous_; }
    std::uint32_t exceptionRaised() override { return exception_raised_; }

    ob_status setupById(OB_OBJECT* target, std::uint16_t routine_id, std::uint16_t count,
                        value_record* arguments, std::uint32_t synchronous);
    ob_status setupByName(OB_OBJECT* target, const char16_t* name, std::uint16_t count,
                          value_record* arguments, std::uint32_t synchronous);
    ob_status getResult(value_record* result) {
        return synchronous_ ? marshaler_->getResult(result) : status::fail;
    }

  private:
    ob_status invoke(COB_THIS* session, OB_OBJECT* object, std::uint16_t count, value_record* arguments);

    std::uint32_t synchronous_;
    bool ends_work_;
    std::uint32_t exception_raised_ = 0;
};

class OV_INTERFACE OB_OREQ_SET_PROP : public OB_OBJECT_REQUEST {
  public:
    explicit OB_OREQ_SET_PROP(OB_IMARSHALING* marshaler)
        : OB_OBJECT_REQUEST(marshaler, error::property_access_failed) {}

    ob_status execute(COB_THIS* session) override;
    ob_status setup(OB_OBJECT* target, std::uint16_t field, value_record* value);
};

class OV_INTERFACE OB_OREQ_GET_PROP : public OB_OBJECT_REQUEST {
  public:
    explicit OB_OREQ_GET_PROP(OB_IMARSHALING* marshaler)
        : OB_OBJECT_REQUEST(marshaler, error::property_access_failed) {}

    ob_status execute(COB_THIS* session) override;
    ob_status setup(OB_OBJECT* target, std::uint16_t field);
    ob_status getResult(value_record* result) { return marshaler_->getResult(result); }
};

// Destroys the target. The caller's reference to its export ends with it, but stays after a failure.
class OV_INTERFACE OB_OREQ_DESTROY : public OB_OBJECT_REQUEST {
  public:
    explicit OB_OREQ_DESTROY(OB_IMARSHALING* marshaler)
        : OB_OBJECT_REQUEST(marshaler, error::object_call_failed) {}

    ob_status execute(COB_THIS* session) override;
    ob_status setup(OB_OBJECT* target);
};

class OV_INTERFACE OB_OREQ_RELEASE : public OB_OBJECT_REQUEST {
  public:
    explicit OB_OREQ_RELEASE(OB_IMARSHALING* marshaler)
        : OB_OBJECT_REQUEST(marshaler, error::object_call_failed) {}

    ob_status execute(COB_THIS*) override { return marshaler_->releaseTarget(); }
    std::uint32_t isSynchronous() override { return 0; }
    std::uint32_t keepsBooks() override { return 1; }
    ob_status setup(OB_OBJECT* target);
};
