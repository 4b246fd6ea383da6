// What extensions see of a session: the operations of ovxslots.def, and what the session keeps for them.
//
// Each group of operations has a source file of its own. Those whose texts differ in width are also called by
// the 8-bit session, which turns its texts into UTF-16 and back.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "frames.h"
#include "ovx.h"

namespace extension {
class library;
class prepared_call;
// In the user's code page; empty when it has other characters.
std::string narrow_text(const char16_t* text);
// As names are stored.
std::u16string lower(const char16_t* name);
}  // namespace extension

class OV_INTERFACE COV_Session final : public IOV_Session {
  public:
    explicit COV_Session(COB_THIS* session);
    COV_Session(const COV_Session&) = delete;
    ~COV_Session();

#define OV_SLOT(number, result, name, parameters, arguments) result name parameters override;
#include "ovxslots.def"
#undef OV_SLOT

    // The same for libraries with 8-bit texts; it belongs to this one.
    IOV_SessionA* narrow();

    // The innermost call of a native method. The outermost one is there without any.
    extension::native_call& call() { return *innermost_; }
    // Answers how many there were, which is what ends a call with those above it.
    std::size_t begin_call();
    void end_calls(std::size_t kept);
    // The outermost call that what stands behind an object is answering; null for none.
    extension::native_call* call_on(const void* extension);

    // These belong to the innermost frame from then on. Without one they end at once, and null comes back.
    value_record* own(value_record value);
    OB_OBJECT* own(OB_OBJECT* object);
    IOV_Value* show(const extension::place& place);
    // A null value that stays until it is dropped. Its type is read in the terms of the group.
    extension::owned_value& keep(std::uint16_t group_id = no_index);
    // False for a value that is not kept.
    bool drop(const IOV_Value* value);

    // A library may use a group or class that it was given until the session ends, also when no script needs
    // it any more.
    OVGroup give(OVGroup group);
    OVClass give(OVClass its_class);

    // Before the library makes an object for the session. False when it fails to take that in; the error is
    // raised then.
    bool join(const std::shared_ptr<extension::library>& joined);
    // Tells the libraries that the session ends, and lets go of everything.
    void end();
    void mark();

    COB_THIS* const session;
    // What the library that is called takes.
    bool texts_are_wide = true;

  private:
    bool tell(const extension::library& told, OVNotification event);
    // The end of the list for the call of a script.
    std::list<extension::prepared_call>::iterator find_prepared(const OVCallInfo* call);
    template <typename Set>
    OVStatus add_argument(OVCallInfo* call, OVType type, OVBool is_null, Set set);
    // Where a global variable is shared.
    std::pair<OVGroup, OVId> find_global(OVId variable);

    // Behind the innermost one lie empty ones that are used again.
    std::list<extension::native_call> calls_;
    std::list<extension::native_call>::iterator innermost_;
    std::size_t depth_ = 1;
    extension::references global_;
    std::list<extension::owned_value> kept_;
    std::list<extension::prepared_call> prepared_;
    std::vector<std::shared_ptr<extension::library>> joined_;
    std::vector<bool> given_groups_;  // by their number
    std::map<std::u16string, void*, std::less<>> properties_;
    std::vector<std::pair<std::uint16_t, OVId>> globals_of_entries_;  // by group
    std::shared_ptr<IOV_SessionA> narrow_;
};

// Made when somebody first asks for it.
OV_EXPORT COV_Session* ob_get_extension_session(COB_THIS* session);
