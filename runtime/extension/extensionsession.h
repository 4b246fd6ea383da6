// What extensions see of a session: the operations of ovxslots.def, and what the session keeps for them.
//
// Each group of operations has a source file of its own. Libraries with 8-bit texts have another session
// (narrowsession.cpp), which converts the texts and calls the same operations.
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
// Returns the text in the user's code page; empty when it has other characters.
std::string narrow_text(const char16_t* text);
// Returns the name in lower case, as names are stored.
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

    // Returns the session for libraries with 8-bit texts, which this one owns.
    IOV_SessionA* narrow();

    // Returns the innermost call of a native method. The outermost call exists even when none runs.
    extension::native_call& call() { return *innermost_; }
    // Begins a call inside the innermost one. end_calls() with the returned number ends it and all calls
    // inside.
    std::size_t begin_call();
    void end_calls(std::size_t kept);
    // Returns the outermost running call of an extension object; null when there is none.
    extension::native_call* call_on(const void* extension);

    // Gives a value, object or place to the innermost frame. Without a frame it ends, and the result is null.
    value_record* own(value_record value);
    OB_OBJECT* own(OB_OBJECT* object);
    IOV_Value* show(const extension::place& place);
    // Makes a null value that stays until drop(). The group is the one that its type id belongs to.
    extension::owned_value& keep(std::uint16_t group_id = no_index);
    // Returns false when the value is not a kept one.
    bool drop(const IOV_Value* value);

    // Keeps a group loaded until the session ends, since the library that gets it, or one of its classes, may
    // use it until then.
    OVGroup give(OVGroup group);
    OVClass give(OVClass its_class);

    // Call it before the library makes an object for the session. Returns false, with a runtime error raised,
    // when the library fails to accept the session.
    bool join(const std::shared_ptr<extension::library>& joined);
    // Tells the libraries that the session ends, and releases everything.
    void end();
    void mark();

    COB_THIS* const session;
    // Whether the library that is being called uses UTF-16 texts.
    bool texts_are_wide = true;

  private:
    bool tell(const extension::library& told, OVNotification event);
    // Finds a call that InitCallInfo or an added argument has prepared. Returns the end of the list for other
    // calls, such as those that scripts make.
    std::list<extension::prepared_call>::iterator find_prepared(const OVCallInfo* call);
    template <typename Set>
    OVStatus add_argument(OVCallInfo* call, OVType type, OVBool is_null, Set set);
    // Returns the group that declares a global variable, and the variable's number there.
    std::pair<OVGroup, OVId> find_global(OVId variable);

    // Calls behind the innermost one are empty, and are used again.
    std::list<extension::native_call> calls_;
    std::list<extension::native_call>::iterator innermost_;
    std::size_t depth_ = 1;
    extension::references global_;
    std::list<extension::owned_value> kept_;
    std::list<extension::prepared_call> prepared_;
    std::vector<std::shared_ptr<extension::library>> joined_;
    std::vector<bool> given_groups_;  // by group id
    std::map<std::u16string, void*, std::less<>> properties_;
    std::vector<std::pair<std::uint16_t, OVId>> globals_of_entries_;  // group id and number there
    std::shared_ptr<IOV_SessionA> narrow_;
};

// Returns the session that extensions see; the first call makes it.
OV_EXPORT COV_Session* ob_get_extension_session(COB_THIS* session);
