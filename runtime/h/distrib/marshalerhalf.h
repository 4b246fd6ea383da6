// A call between programs has two marshalers: the caller's writes the request and reads the reply, the
// server's reads the request and writes the reply. Methods that only the other one needs fail.
#pragma once

#include <span>
#include <string>

#include "objmgr/crossing.h"
#include "objmgr/marshaling.h"
#include "objmgr/slots.h"

namespace distrib {

class OV_INTERFACE marshaler_half : public slots::self_counting<OB_IMARSHALING> {
  public:
    ob_status setRequestKind(std::uint32_t) override { return status::fail; }
    ob_status setTarget(OB_OBJECT*) override { return status::fail; }
    ob_status setRoutineId(std::uint16_t, std::uint32_t) override { return status::fail; }
    ob_status setRoutineName(const char16_t*, std::uint32_t) override { return status::fail; }
    ob_status setPropertyId(std::uint16_t) override { return status::fail; }
    ob_status setArguments(std::uint16_t, value_record*) override { return status::fail; }
    ob_status writeRequest() override { return status::fail; }
    ob_status writeReply(value_record*, std::uint32_t) override { return status::fail; }
    ob_status writeError(const rt_error_record*) override { return status::fail; }
    ob_status writeException(OB_OBJECT*) override { return status::not_supported; }
    ob_status readReply(ob_status, OB_REQUEST*) override { return status::fail; }
    ob_status releaseTarget() override { return status::fail; }
    ob_status getTargetReference(OB_IREMOTE_REFERENCE**) override { return status::fail; }
    ob_status getRoutineId(std::uint16_t*, std::uint32_t*) override { return status::fail; }
    ob_status getRoutineName(const char16_t**, std::uint32_t*) override { return status::fail; }
    ob_status getPropertyId(std::uint16_t*) override { return status::fail; }
    ob_status getMemberName(const char16_t**) override { return status::fail; }
    ob_status getArgumentCount(std::uint16_t*) override { return status::fail; }
    ob_status getArguments(value_record**) override { return status::fail; }
    ob_status getResult(value_record*) override { return status::fail; }

  protected:
    ~marshaler_half() = default;
};

// The caller's marshaler.
class OV_INTERFACE describing_half : public marshaler_half {
  public:
    ob_status setRequestKind(std::uint32_t kind) final {
        kind_ = kind;
        return status::ok;
    }
    ob_status setRoutineId(std::uint16_t routine_id, std::uint32_t wants_reply) final {
        slot_ = routine_id;
        is_posted_ = !wants_reply;
        return status::ok;
    }
    ob_status setPropertyId(std::uint16_t field) final {
        slot_ = field;
        return status::ok;
    }
    ob_status setArguments(std::uint16_t count, value_record* arguments) final {
        arguments_ = {arguments, count};
        return status::ok;
    }
    ob_status getResult(value_record* result) final;

  protected:
    explicit describing_half(COB_THIS* session) : session_(session) {}
    ~describing_half() { free_result(); }
    void free_result();
    // Converts a value that the event "error" has given in place of the result to the declared type, as
    // scripts convert an any. Raises a runtime error when that is impossible.
    [[nodiscard]] ob_status fit_substitute(const objmgr::declared_place& place);

    COB_THIS* const session_;
    std::uint32_t kind_ = 0;
    std::uint16_t slot_ = no_index;  // the routine's slot, or the number of the field
    bool is_posted_ = false;
    std::span<value_record> arguments_;
    value_record result_{};
};

// The server's marshaler. It holds no reference to the target.
class OV_INTERFACE answering_half : public marshaler_half {
  public:
    ob_status getTargetReference(OB_IREMOTE_REFERENCE** reference) final;
    ob_status getRoutineId(std::uint16_t* routine_id, std::uint32_t* wants_reply) final {
        *routine_id = slot_;
        *wants_reply = is_awaited_;
        return status::ok;
    }
    ob_status getRoutineName(const char16_t** name, std::uint32_t* wants_reply) final {
        *name = name_.c_str();
        *wants_reply = is_awaited_;
        return status::ok;
    }
    ob_status getPropertyId(std::uint16_t* field) final {
        *field = slot_;
        return status::ok;
    }
    ob_status getMemberName(const char16_t** name) final {
        *name = name_.c_str();
        return status::ok;
    }
    ob_status getArgumentCount(std::uint16_t* count) final {
        *count = count_;
        return status::ok;
    }
    ob_status getArguments(value_record** arguments) final {
        *arguments = std::exchange(arguments_, nullptr);
        return status::ok;
    }

  protected:
    answering_half(COB_THIS* session, OB_IREMOTE_REFERENCE* target, bool is_awaited)
        : session_(session), target_(target), is_awaited_(is_awaited) {}
    // Releases the arguments of a call that did not run.
    ~answering_half();
    // Allocates empty arguments; returns false when memory runs out.
    [[nodiscard]] bool make_arguments(std::size_t count);

    COB_THIS* const session_;
    OB_IREMOTE_REFERENCE* const target_;
    const bool is_awaited_;
    std::u16string name_;
    std::uint16_t slot_ = no_index;  // the routine's slot, or the number of the field
    std::uint16_t count_ = 0;
    value_record* arguments_ = nullptr;
};

}  // namespace distrib
