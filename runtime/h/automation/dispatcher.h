// The client of an object that another component has: what stands behind `oleobject`, and behind the
// automation interface of a control.
//
// It connects the object and calls its members by name. Whatever it calls may run scripts, which connect it
// to something else or end the object that it belongs to. So its callers hold it, and it holds what it calls
// itself.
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

// A control whose automation interface a dispatcher is.
class dispatcher_owner {
  public:
    // The control's object is not there any more, or not yet: connects the dispatcher to it. False when it
    // can't.
    virtual bool connect_again(dispatcher& its) = 0;
    // Whose events tell of failures.
    virtual OB_OBJECT* object() = 0;

  protected:
    ~dispatcher_owner() = default;
};

struct invocation;
struct member_use {
    COB_THIS* session;
    const char16_t* name;
    com::exception told = {};  // by the component, of a failure
    // Where it was found. A script may connect the dispatcher to another object meanwhile.
    com::reference<IDispatch> object = {};
    DISPID id = DISPID_UNKNOWN;
};

class dispatcher {
  public:
    // Both may be null.
    static com::reference<dispatcher> create(COB_THIS* session, OB_OBJECT* object);

    std::uint32_t AddRef() { return ++count_; }
    // The last one ends the connection. Answers how many are left.
    std::uint32_t Release();

    // These replace the present connection once the names are known. When they fail there is none.
    outcome open_new(const char16_t* class_name);
    outcome open(const ole_connect_request& wanted);
    outcome open_new_remote(const ole_connect_request& wanted);
    outcome open_remote(const ole_connect_request& wanted);
    outcome assign(IDispatch* interface);
    void disconnect();

    // A control's dispatcher gets connected if need be.
    bool reach() { return is_connected() || (owner && owner->connect_again(*this) && is_connected()); }
    bool is_connected() const { return interface_ && identity_; }
    IDispatch* interface() const { return interface_.get(); }
    IUnknown* identity() const { return identity_.get(); }
    // Whether something answers there. Calls it.
    bool is_alive();
    // Whose events tell of failures; null for none.
    OB_OBJECT* told_object() const {
        dispatcher_owner* const its = giver_ ? giver_->owner : owner;
        return its ? its->object() : object_;
    }
    // A member of that one's object has given this object. So a control hears of their failures, too.
    void comes_from(dispatcher& giver) { giver_ = giver.owner ? com::reference(&giver) : giver.giver_; }
    // The object has ended; a call may still run.
    void forget_object() { object_ = nullptr; }

    // Members, found by name. A value that they give is the result of the running system function.
    outcome call(member_use& member, std::span<const value_record* const> arguments);
    outcome read(member_use& member, std::span<const std::int32_t> subscripts);
    outcome write(member_use& member, std::span<const std::int32_t> subscripts, const value_record& value);

    dispatcher_owner* owner = nullptr;
    LCID locale = LOCALE_SYSTEM_DEFAULT;
    // Of an oletxnobject, since it has created something.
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
    // What the object tells of its members; null for nothing.
    std::shared_ptr<const com::type_description> type();
    HRESULT invoke(member_use& member, const invocation& wanted);
    HRESULT call_in_some_way(member_use& member, invocation wanted);
    // Calls until there is an answer, or the object's event `externalexception` makes one.
    struct settled {
        HRESULT result;
        bool has_substitute;  // of the event, perhaps null
    };
    template <typename Call>
    settled settle(member_use& member, own_value& substitute, Call call);

    std::uint32_t count_ = 1;
    COB_THIS* session_;
    OB_OBJECT* object_;
    com::reference<IUnknown> identity_;
    com::reference<IDispatch> interface_;
    com::reference<dispatcher> giver_;  // whose owner is its owner
    // Of the connected object. Another one may number its members otherwise.
    std::map<std::u16string, DISPID, std::less<>> ids_;
    std::shared_ptr<const com::type_description> type_;
    bool is_described_ = false;
};

// The first items of an array, which may be null or have fewer.
std::vector<const value_record*> items_of(ob_array* array, std::size_t count);

// Of an oleobject or oletxnobject; null when it has none, and for all other objects.
dispatcher* dispatcher_of(COB_THIS* session, OB_OBJECT* object);

}  // namespace automation
