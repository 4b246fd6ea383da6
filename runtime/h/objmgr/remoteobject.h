// Proxies: objects that stand for an object of another session.
//
// A proxy has the class of its object and lives in its group's instance list like any other, but sends each
// call and each access to a field through its connection. While it waits, the session serves the calls that
// come back. It holds a reference to the exported object until it ends. Failures raise a runtime error.
//
// It has neither `runtime_class` nor `fields`, so translated code leaves it to the opcode handlers.
#pragma once

#include <map>
#include <string>

#include "objmgr/localsession.h"
#include "objmgr/objects.h"
#include "objmgr/slots.h"

struct ob_called_routine;

// A query for this id gives the proxy itself.
inline constexpr OVIID IID_OB_OBJECT_REMOTE{
    0x6F1C52A0, 0x93B4, 0x4E07, {0x8D, 0x21, 0x5A, 0xC3, 0x70, 0x1E, 0xB6, 0x03}};

class OV_INTERFACE OB_OBJECT_REMOTE final : public OB_OBJECT_SYSTEM {
  public:
    // Looks for the object's class by the first name, then by the second, which may be null. After success
    // the names are freed in the process allocator.
    static ob_status create(OB_ILOCAL_SESSION* local, OB_IREMOTE_SESSION* connection, std::uint32_t id,
                            char16_t* class_name, char16_t* as_class_name, std::uint32_t creation_flag,
                            OB_OBJECT** object);
    // For a class that is found already; the names are copied. Null when memory runs out.
    static OB_OBJECT_REMOTE* create(OB_ILOCAL_SESSION* local, OB_IREMOTE_SESSION* connection,
                                    std::uint32_t id, OB_RUNTIME_CLASS* its_class, const char16_t* class_name,
                                    const char16_t* as_class_name);

    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    void deleteObject(std::uint32_t flags) override;
    // `release_only` gives up the reference without waiting. Otherwise the object itself is destroyed.
    ob_status destroy(std::uint32_t release_only, std::uint32_t force) override;
    ob_minor_status getInstanceRecord(OB_RUNTIME_CLASS** record) override;
    ob_minor_status getClassName(const char16_t** name) override;
    ob_minor_status getParent(OB_OBJECT** parent) override;
    ob_minor_status getFieldCount(std::uint32_t* count) override;
    ob_minor_status getFirstUserField(std::uint32_t* field) override;
    // The data is the proxy's, until the field is read again.
    ob_status getField(std::uint32_t field, value_record* value) override;
    ob_status getFieldZero(std::uint32_t, value_record*) override { return status::fail; }
    ob_minor_status getFieldAddress(std::uint32_t, value_record**) override { return status::fail; }
    ob_status reserved13() override { return status::fail; }
    // Takes over the data of `value` after success, except for decimals and objects, as a local object does.
    ob_status setField(std::uint32_t field, value_record* value) override;
    ob_status reserved15() override { return status::fail; }
    ob_status invokeDynamic(OB_RUNTIME_CLASS* asked, std::uint32_t mode, const char16_t* name,
                            std::uint32_t count, value_record* arguments, value_record* result) override;
    ob_status invokeStatic(OB_RUNTIME_CLASS* asked, std::uint16_t routine_id, std::uint32_t count,
                           value_record* arguments, value_record* result) override;
    ob_status invokeDynamicAsync(OB_RUNTIME_CLASS* asked, std::uint32_t mode, const char16_t* name,
                                 std::uint32_t count, value_record* arguments) override;
    ob_status invokeStaticAsync(OB_RUNTIME_CLASS* asked, std::uint16_t routine_id, std::uint32_t count,
                                value_record* arguments) override;
    std::uint32_t isRemote() override { return 1; }
    void markUsed() override;
    // Another proxy of the same object.
    ob_status clone(OB_OBJECT** copy) override;
    value_record* getFieldLvalue(std::uint32_t field) override;

    virtual OB_IREMOTE_SESSION* getRemoteSession() { return connection_.get(); }
    virtual std::uint32_t getRemoteObjectId() { return id_; }
    virtual std::uint32_t getTargetId() { return id_; }
    virtual std::uint32_t getCreationFlag() { return creation_flag_; }
    virtual ob_status setActualClass(const char16_t* class_name);
    virtual ob_minor_status getAsClassName(const char16_t** name);

    // The session of this process that has the object; none behind other kinds of connection.
    slots::counted<OB_ILOCAL_SESSION> home();
    // Whether its class is the very class of the object, so that slots and names mean the same on both sides.
    bool has_real_class() const { return has_real_class_; }
    // A field as it was read last, which takes no call; null when it never was.
    const value_record* last_read(std::uint32_t field) const {
        const auto found = read_fields_.find(field);
        return found == read_fields_.end() ? nullptr : &found->second;
    }
    // Writes back the copy of a field that was read last and has been changed since.
    ob_status send_field(std::uint32_t field);

  private:
    template <typename Request>
    class exchange;

    OB_OBJECT_REMOTE(OB_ILOCAL_SESSION* local, OB_IREMOTE_SESSION* connection, std::uint32_t id,
                     OB_RUNTIME_CLASS* its_class);
    ~OB_OBJECT_REMOTE() = default;

    ob_status call(ob_call_name called, bool waits, std::uint32_t count, value_record* arguments,
                   value_record* result);
    ob_status resolve(ob_call_name& called, std::uint32_t count, ob_called_routine& routine);
    ob_status send_call(const ob_call_name& called, bool waits, std::uint16_t count,
                        const ob_called_routine& routine);
    void remember(std::uint32_t field, const value_record& value);
    ob_status write_field(std::uint32_t field, value_record value);
    value_record null_for(std::uint32_t field) const;
    ob_status send_end(bool release_only, bool is_silent);
    void end();

    OB_ILOCAL_SESSION* local_;  // not counted: a session's own objects don't keep it running
    slots::counted<OB_IREMOTE_SESSION> connection_;
    std::uint32_t id_;
    std::u16string class_name_, as_class_name_;
    std::uint32_t creation_flag_ = 1;
    OB_RUNTIME_CLASS* class_;
    std::uint32_t list_slot_ = 0xFFFFFFFF;
    bool has_real_class_ = false, is_ending_ = false;
    std::map<std::uint32_t, value_record> read_fields_;
};

// Null for any other object, also for the proxies of extension classes, which call themselves remote too.
inline OB_OBJECT_REMOTE* as_proxy(OB_OBJECT* object) {
    void* proxy = nullptr;
    object->QueryInterface(IID_OB_OBJECT_REMOTE, &proxy);
    return static_cast<OB_OBJECT_REMOTE*>(proxy);
}

namespace objmgr {
// The update callback of packets that refer to an item of a proxy's field, which lies in a copy of the array.
std::uint32_t send_remote_array(COB_THIS* session, OB_OBJECT* proxy, std::uint32_t field, std::uint32_t item);
}  // namespace objmgr
