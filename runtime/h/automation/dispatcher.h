// Connects scripts to an object of another component: the native part of an `oleobject`, and the automation
// interface of a control.
//
// A dispatcher calls members by name. A call may run scripts, which connect the dispatcher to something else
// or end the object that it belongs to. So callers hold the dispatcher, and it holds what it calls.
#pragma once

#include <map>
#include <optional>
#include <span>

#include "automation/transactions.h"
#include "automation/values.h"
#include "com/com.h"
#include "objmgr/objects.h"
#include "oledispatchers.h"

namespace automation {

class dispatcher;

// A control whose automation interface is a dispatcher.
class dispatcher_owner {
  public:
    // Connects the dispatcher to the control's object, which has gone or was not there yet. False on failure.
    virtual bool connect_again(dispatcher& its) = 0;
    // The script's object whose events tell of failures.
    virtual OB_OBJECT* object() = 0;

  protected:
    ~dispatcher_owner() = default;
};

struct invocation;
struct member_use {
    COB_THIS* session;
    const char16_t* name;
    com::exception told = {};  // what the component tells of a failure
    // The object that has the member. A script may connect the dispatcher to another object meanwhile.
    com::reference<IDispatch> object = {};
    DISPID id = DISPID_UNKNOWN;
};

class dispatcher {
  public:
    // Both may be null.
    static com::reference<dispatcher> create(COB_THIS* session, OB_OBJECT* object);

    std::uint32_t AddRef() { return ++count_; }
    // Returns how many references are left. The last one ends the connection.
    std::uint32_t Release();

    // These end the present connection and make a new one. After a failure there is none, unless a missing or
    // unknown name was noticed first.
    outcome open_new(const char16_t* class_name);
    outcome open(const ole_connect_request& wanted);
    outcome open_new_remote(const ole_connect_request& wanted);
    outcome open_remote(const ole_connect_request& wanted);
    outcome assign(IDispatch* interface);
    void disconnect();

    // Whether there is a connection. A control's dispatcher first tries to connect again.
    bool reach() { return is_connected() || (owner && owner->connect_again(*this) && is_connected()); }
    bool is_connected() const { return interface_ && identity_; }
    IDispatch* interface() const { return interface_.get(); }
    IUnknown* identity() const { return identity_.get(); }
    // Whether the object still answers. Calls it.
    bool is_alive();
    // The script's object whose events tell of failures; null for none.
    OB_OBJECT* told_object() const {
        dispatcher_owner* const its = giver_ ? giver_->owner : owner;
        return its ? its->object() : object_;
    }
    // Notes that a member of the giver's object has returned this dispatcher's object. When the giver belongs
    // to a control, that control hears of failures here, in place of the script's object.
    void comes_from(dispatcher& giver) { giver_ = giver.owner ? com::reference(&giver) : giver.giver_; }
    // The object has ended; a call may still run.
    void forget_object() { object_ = nullptr; }

    // These use a member by its name. Its value becomes the result of the running system function.
    outcome call(member_use& member, std::span<const value_record* const> arguments);
    outcome read(member_use& member, std::span<const std::int32_t> subscripts);
    outcome write(member_use& member, std::span<const std::int32_t> subscripts, const value_record& value);

    dispatcher_owner* owner = nullptr;
    LCID locale = LOCALE_SYSTEM_DEFAULT;
    // The transaction of an oletxnobject; null until it has created something.
    com::reference<ITransactionContextEx> transaction;

  private:
    dispatcher(COB_THIS* session, OB_OBJECT* object) : session_(session), object_(object) {}
    ~dispatcher();

    void let_go(IUnknown* held);
    bool is_transactional() const;
    outcome create_in_transaction(const CLSID& id, com::reference<IUnknown>& made);
    template <typename Find>
    outcome connect(outcome when_crashed, outcome without_dispatch, Find find);

    HRESULT find(member_use& member);
    HRESULT ask_for_id(member_use& member);
    // The description of the object's members; null when there is none.
    std::shared_ptr<const com::type_description> type();
    HRESULT invoke(member_use& member, const invocation& wanted);
    HRESULT call_in_some_way(member_use& member, invocation wanted);
    struct settled {
        HRESULT result;
        bool has_substitute;  // the event has given a value, perhaps null
    };
    // Runs `call`, and again after each failure for which the object's event `externalexception` asks for it.
    template <typename Call>
    settled settle(member_use& member, own_value& substitute, Call call);

    std::uint32_t count_ = 1;
    COB_THIS* session_;
    OB_OBJECT* object_;
    com::reference<IUnknown> identity_;
    com::reference<IDispatch> interface_;
    com::reference<dispatcher> giver_;  // its owner hears of failures here
    // The numbers of the connected object's members. Another object may number them otherwise.
    std::map<std::u16string, DISPID, std::less<>> ids_;
    std::shared_ptr<const com::type_description> type_;
    bool is_described_ = false;
};

// The first items of an array, which may be null or have fewer.
std::vector<const value_record*> items_of(ob_array* array, std::size_t count);

// The dispatcher of an oleobject or oletxnobject; null when it has none, and for all other objects.
dispatcher* dispatcher_of(COB_THIS* session, OB_OBJECT* object);

}  // namespace automation
