// Marshalers carry one call each to an object of another session, and its answer back.
//
// The caller describes the call and writes the request; the request (objectrequests.h) reads the call in the
// target session, performs it and writes one of reply, error and exception; the caller reads the reply and
// takes the result. The two sides never use a marshaler at the same time. Each kind of connection has its own
// marshalers, and answers a query for the factory that makes them.
#pragma once

#include "objmgr/localsession.h"
#include "values/value.h"

struct rt_error_record;

inline constexpr OVIID IID_OB_IMARSHALING_FACTORY{
    0x6F1C52A0, 0x93B4, 0x4E07, {0x8D, 0x21, 0x5A, 0xC3, 0x70, 0x1E, 0xB6, 0x02}};

enum ob_request_kind : std::uint32_t {
    request_invoke = 1,
    request_set_field = 2,
    request_get_field = 3,
    request_destroy = 4,
    request_release = 5
};

class OV_INTERFACE OB_IMARSHALING : public OVIUnknown {
  public:
    virtual void* destroy(std::uint32_t flags) = 0;
    // The number of the request, which the reply carries, too.
    virtual void setSequenceNo(std::uint32_t number) { sequence_ = number; }
    virtual std::uint32_t getSequenceNo() { return sequence_; }

    // The caller's side. The arguments stay the caller's; packets must last until the reply is read.
    virtual ob_status setRequestKind(std::uint32_t kind) = 0;
    virtual ob_status setTarget(OB_OBJECT* proxy) = 0;
    virtual ob_status setRoutineId(std::uint16_t routine_id, std::uint32_t wants_reply) = 0;
    // The name of an event begins with "+".
    virtual ob_status setRoutineName(const char16_t* name, std::uint32_t wants_reply) = 0;
    virtual ob_status setPropertyId(std::uint16_t field) = 0;
    virtual ob_status setArguments(std::uint16_t count, value_record* arguments) = 0;
    // Fails when the description does not fit the kind.
    virtual ob_status writeRequest() = 0;

    // The target's answers. When one of these fails, nothing has been sent.
    virtual ob_status writeReply(value_record* result, std::uint32_t free_result) = 0;
    // For null, the caller's side makes the message.
    virtual ob_status writeError(const rt_error_record* error) = 0;
    virtual ob_status writeException(OB_OBJECT* exception) = 0;

    // The caller's side: assigns the arguments that were passed by reference. An error or an exception is
    // raised in the caller's session instead, and is a failure; status::send_again asks for a second call.
    virtual ob_status readReply(ob_status wait_status, OB_REQUEST* reply) = 0;

    // The target's side.
    virtual ob_status releaseTarget() = 0;
    // The caller gets a reference of its own.
    virtual ob_status getTargetReference(OB_IREMOTE_REFERENCE** reference) = 0;
    // 65535 for a call by name.
    virtual ob_status getRoutineId(std::uint16_t* routine_id, std::uint32_t* wants_reply) = 0;
    virtual ob_status getRoutineName(const char16_t** name, std::uint32_t* wants_reply) = 0;
    virtual ob_status getPropertyId(std::uint16_t* field) = 0;
    // The name of the routine or field, for messages.
    virtual ob_status getMemberName(const char16_t** name) = 0;
    virtual ob_status getArgumentCount(std::uint16_t* count) = 0;
    // Also after a failure the receiver releases what the records own and hold, and frees the block with
    // shr_delete. Packets stay the marshaler's until it writes the answer.
    virtual ob_status getArguments(value_record** arguments) = 0;

    // The caller's side, right after readReply. The record owns its data; an object has no holder yet.
    virtual ob_status getResult(value_record* result) = 0;

  protected:
    ~OB_IMARSHALING() = default;

  private:
    std::uint32_t sequence_ = 0;
};

class OV_INTERFACE OB_IMARSHALING_FACTORY : public OVIUnknown {
  public:
    virtual void* destroy(std::uint32_t flags) = 0;
    // The caller gets the only reference to the marshaler.
    virtual ob_status createMarshaler(OB_ILOCAL_SESSION* caller, OB_IMARSHALING** marshaler) = 0;

  protected:
    ~OB_IMARSHALING_FACTORY() = default;
};
