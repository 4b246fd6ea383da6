// Objects whose work a native extension does.
//
// The extension makes the proxy and gives it a marshaler, which gets all calls but those of routines that the
// class has from a system class. Calls by name are refused. A proxy has fields, but runs neither constructor
// nor destructor.
//
// Its `runtime_class` is null, so translated code leaves it to the opcode handlers, which call its
// operations.
#pragma once

#include <span>

#include "objmgr/calls.h"
#include "win/types.h"

class OB_OBJECT_PROXY;

struct ob_marshaled_call {
    OB_OBJECT_PROXY* proxy;
    ob_called_routine routine;
    const char16_t* name;                  // the routine's alias, if it has one
    std::span<expr_stack_slot> arguments;  // they stay the caller's
    bool is_posted;
};

// Handles the calls of a proxy. The extension interface implements it with the extension's own marshaler.
class ob_marshaler {
  public:
    // The proxy is the current object. A result is set as system functions set it. Returns false for a
    // failure.
    virtual bool invoke(COB_THIS* session, const ob_marshaled_call& call) = 0;
    virtual void destroy() = 0;

  protected:
    ~ob_marshaler() = default;
};

class OV_INTERFACE OB_OBJECT_PROXY final : public OB_OBJECT_SYSTEM {
  public:
    static ob_status create(COB_THIS* session, OB_RUNTIME_CLASS* its_class, OB_OBJECT** proxy);
    // The marshaler is destroyed with the proxy; one that it replaces is not.
    void setNativeObject(ob_marshaler* marshaler) { marshaler_ = marshaler; }
    ob_marshaler* getNativeObject() const { return marshaler_; }

    void deleteObject(std::uint32_t flags) override;
    ob_status destroy(std::uint32_t argument, std::uint32_t force) override;
    ob_minor_status getInstanceRecord(OB_RUNTIME_CLASS** record) override;
    ob_minor_status getClassName(const char16_t** name) override;
    ob_minor_status getParent(OB_OBJECT** parent) override;
    ob_minor_status getFieldCount(std::uint32_t* count) override;
    ob_minor_status getFirstUserField(std::uint32_t* field) override;
    ob_status getField(std::uint32_t field, value_record* value) override;
    ob_status getFieldZero(std::uint32_t, value_record*) override { return status::fail; }
    ob_minor_status getFieldAddress(std::uint32_t field, value_record** value) override;
    ob_status reserved13() override { return status::fail; }
    ob_status setField(std::uint32_t, value_record*) override { return status::fail; }
    ob_status reserved15() override { return status::fail; }
    ob_status invokeDynamic(OB_RUNTIME_CLASS*, std::uint32_t, const char16_t*, std::uint32_t, value_record*,
                            value_record*) override;
    ob_status invokeStatic(OB_RUNTIME_CLASS*, std::uint16_t routine_id, std::uint32_t count,
                           value_record* arguments, value_record* result) override;
    ob_status invokeDynamicAsync(OB_RUNTIME_CLASS*, std::uint32_t, const char16_t*, std::uint32_t,
                                 value_record*) override;
    ob_status invokeStaticAsync(OB_RUNTIME_CLASS*, std::uint16_t routine_id, std::uint32_t count,
                                value_record* arguments) override;
    std::uint32_t isRemote() override { return 1; }
    void markUsed() override;
    value_record* getFieldLvalue(std::uint32_t field) override;

  private:
    OB_OBJECT_PROXY(COB_THIS* owner, OB_RUNTIME_CLASS* its_class);
    ~OB_OBJECT_PROXY() = default;

    ob_status marshal(const ob_called_routine& routine, std::uint32_t count, value_record* arguments,
                      bool is_posted);
    void end_marshaler();

    OB_RUNTIME_CLASS* class_;
    std::uint32_t field_count_ = 0;
    std::uint32_t list_slot_ = 0xFFFFFFFF;
    ob_marshaler* marshaler_ = nullptr;
    std::uint32_t calls_ = 0;  // calls that the marshaler is working on
    bool has_ended_ = false;
};
