// What every kind of connection between sessions needs to hand values over and to wait for answers.
#pragma once

#include <span>
#include <unordered_set>

#include "objmgr/arrays.h"
#include "objmgr/localsession.h"
#include "objmgr/objects.h"
#include "objmgr/slots.h"
#include "values/any.h"

struct ob_prototype_argument;
struct ot_refpak;

namespace objmgr {

// No collection runs meanwhile: it would not find objects in arrays that only native code has.
class collection_pause {
  public:
    explicit collection_pause(COB_THIS* session) : session_(session), outer_(session->gc_running) {
        if (!outer_) session->gc_running = 1;
    }
    ~collection_pause() { session_->gc_running = outer_; }
    collection_pause(const collection_pause&) = delete;
    collection_pause& operator=(const collection_pause&) = delete;

  private:
    COB_THIS* session_;
    std::uint32_t outer_;
};

// Values may lie in each other to any depth, and a structure even in itself. Receivers go half as deep as
// senders, whose stack may be larger.
bool may_send_deeper();
bool may_receive_deeper();

// A variable that an argument by reference names. One of type any takes whatever comes.
inline bool is_object_variable(const value_record& variable) {
    return holds_object(variable) && !values::takes_any(variable);
}
// Gives the caller's variable its final value. The record keeps what is still to be released.
void write_back(COB_THIS* session, ot_refpak* packet, value_record& value);

// What a receiver makes. The place owns and holds it, also a part of it after a failure, and must not move.
// Null for a class that the session has not.
OB_RUNTIME_CLASS* runtime_class_of(COB_THIS* session, ob_class_hndl handle);
// Of a type that the group's declarations name.
ob_class_hndl declared_class(COB_THIS* session, std::uint16_t group_id, std::uint16_t type);
// The flags that scripts give a value of the type.
inline std::uint16_t flags_of_received(COB_THIS* session, ob_class_hndl type) {
    return ot_flags_for_type(session, type) | value_flag::declared;
}
void hold_received(value_record* place, OB_OBJECT* object, bool is_item);
// Without bounds an unbounded one. The items are empty, and to be filled in place.
ob_array* make_received_array(COB_THIS* session, value_record* place, ob_class_hndl item_class,
                              std::uint16_t item_flags, std::span<const ob_array_bound> bounds,
                              std::uint32_t count);
// An object whose fields are to be given by move_into_field; it must have so many.
OB_OBJECT* make_received_copy(COB_THIS* session, value_record* place, OB_RUNTIME_CLASS* its_class,
                              std::uint32_t field_count, bool is_item);
// Gives the field a value that a record owns. The record keeps what is still to be released.
ob_status move_into_field(OB_OBJECT* object, std::uint32_t field, value_record* value);

// What a variable, field, parameter or item is declared as.
struct declared_place {
    ob_group* group;
    std::uint16_t type;
    bool is_array = false;
    std::span<const ob_array_bound> bounds{};  // of an array that has some

    static declared_place of_parameter(ob_group* group, const ob_prototype_argument& parameter);
    static declared_place of_field(OB_OBJECT* object, std::uint32_t field);
};
// Whether a value from outside is what compiled code expects in the place.
bool fits_place(COB_THIS* session, const declared_place& place, const value_record& value);
// The same for a value that goes there: an item of an enumeration names its class as the place does then.
bool fit_into_place(COB_THIS* session, const declared_place& place, value_record& value);
// The places of a decimal, the bytes of a blob that always has so many.
inline constexpr std::size_t unlimited_room = static_cast<std::size_t>(-1);
std::size_t room_of(const value_record& place);
// What a variable that is declared as the parameter begins with, without its bounds.
value_record as_place(const ob_prototype_argument& parameter);
// Whether the value loses digits or bytes in the place, as it does when it is assigned.
bool is_cut(const value_record& place, const value_record& value);
bool is_cut_by_field(OB_OBJECT* object, std::uint32_t field, const value_record& value);
// move_into_field() for a value that has to fit.
bool take_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, value_record* value);

// The proxies that were made through a connection, for its session's thread.
class proxy_set {
  public:
    void add(OB_OBJECT* object) {
        if (object->isRemote()) proxies_.insert(object);
    }
    void remove(OB_OBJECT* object) { proxies_.erase(object); }
    // One proxy may take others with it, and the last one the connection: who calls this keeps that.
    void destroy_all() {
        while (!proxies_.empty()) proxies_.extract(proxies_.begin()).value()->end_unheld(1);
    }

  private:
    std::unordered_set<OB_OBJECT*> proxies_;
};

// Before others get to know a session: calls into one without a thread would run on their callers'.
void bind_to_this_thread(COB_THIS* session);
// Sends a request in the session's chain of calls and waits for the reply, whose count the caller gets.
// `was_sent` tells a failed wait from a refusal.
ob_status send_and_wait(COB_THIS* session, OB_ISESSION* target, OB_REQUEST* request,
                        slots::counted<OB_REQUEST>& reply, bool& was_sent);

}  // namespace objmgr
