// What every kind of connection between sessions needs to pass values and to wait for answers.
#pragma once

#include <span>
#include <unordered_set>

#include "objmgr/arrays.h"
#include "objmgr/localsession.h"
#include "objmgr/nocollection.h"
#include "objmgr/objects.h"
#include "objmgr/slots.h"
#include "values/any.h"

struct ob_prototype;
struct ob_prototype_argument;
struct ot_refpak;

namespace objmgr {

// Whether the stack has room for another level of nested values. Values can be nested to any depth, and a
// structure may even contain itself. Receivers may use more of their stack, since the sender's may be larger.
bool may_send_deeper();
bool may_receive_deeper();

// Whether the variable of an argument by reference takes only objects. One of type any takes all values.
inline bool is_object_variable(const value_record& variable) {
    return holds_object(variable) && !values::takes_any(variable);
}
// Gives the caller's variable its final value. What is left in `value` has still to be released.
void write_back(COB_THIS* session, ot_refpak* packet, value_record& value);

// The functions below make values that were received. `place` owns them, even when they are incomplete after
// a failure, and must not move. runtime_class_of returns null for a class that the session does not have.
OB_RUNTIME_CLASS* runtime_class_of(COB_THIS* session, ob_class_hndl handle);
// Returns the handle of a type that a declaration of the group names.
ob_class_hndl declared_class(COB_THIS* session, std::uint16_t group_id, std::uint16_t type);
// The flags that scripts give a value of the type.
inline std::uint16_t flags_of_received(COB_THIS* session, ob_class_hndl type) {
    return ot_flags_for_type(session, type) | value_flag::declared;
}
void hold_received(value_record* place, OB_OBJECT* object, bool is_item);
// Makes an array, unbounded without `bounds`. The caller fills in the empty items in place.
ob_array* make_received_array(COB_THIS* session, value_record* place, ob_class_hndl item_class,
                              std::uint16_t item_flags, std::span<const ob_array_bound> bounds,
                              std::uint32_t count);
// Makes an object whose fields the caller sets with move_into_field. Returns null when their number differs.
OB_OBJECT* make_received_copy(COB_THIS* session, value_record* place, OB_RUNTIME_CLASS* its_class,
                              std::uint32_t field_count, bool is_item);
// Moves a value into a field. What is left in `value` has still to be released.
ob_status move_into_field(OB_OBJECT* object, std::uint32_t field, value_record* value);

// What a variable, field, parameter or item is declared as.
struct declared_place {
    ob_group* group;
    std::uint16_t type;
    bool is_array = false;
    std::span<const ob_array_bound> bounds{};  // of a bounded array

    static declared_place of_parameter(ob_group* group, const ob_prototype_argument& parameter);
    static declared_place of_result(ob_group* group, const ob_prototype& prototype);
    static declared_place of_field(OB_OBJECT* object, std::uint32_t field);
    // Takes over the bounds of an array for which the declaration has none.
    void take_bounds(const value_record& value);
};
// Whether a value from outside is what compiled code expects in the place.
bool fits_place(COB_THIS* session, const declared_place& place, const value_record& value);
// Tests with fits_place, and gives an enumeration item the class number that the place uses.
bool fit_into_place(COB_THIS* session, const declared_place& place, value_record& value);
// room_of returns the decimal places of a decimal, or the bytes of a fixed-length blob; others are unlimited.
inline constexpr std::size_t unlimited_room = static_cast<std::size_t>(-1);
std::size_t room_of(const value_record& place);
// Returns an empty value declared as the parameter is, for room_of and is_cut.
value_record as_place(const ob_prototype_argument& parameter);
// Whether the value would lose digits or bytes if it were assigned to the place.
bool is_cut(const value_record& place, const value_record& value);
bool is_cut_by_field(OB_OBJECT* object, std::uint32_t field, const value_record& value);
// Calls move_into_field() if the value fits the field. Returns false after a failure.
bool take_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, value_record* value);

// The proxies that were made through a connection. Only the session's thread uses the set.
class proxy_set {
  public:
    void add(OB_OBJECT* object) {
        if (object->isRemote()) proxies_.insert(object);
    }
    void remove(OB_OBJECT* object) { proxies_.erase(object); }
    // Destroying a proxy may end others, and the last one the connection, which the caller has to hold.
    void destroy_all() {
        while (!proxies_.empty()) proxies_.extract(proxies_.begin()).value()->end_unheld(1);
    }

  private:
    std::unordered_set<OB_OBJECT*> proxies_;
};

// Makes this thread the session's, if it has none. To be called before other sessions know the session: they
// would run their calls into a session without a thread on their own threads.
void bind_to_this_thread(COB_THIS* session);
// Sends a request in the session's chain of calls and waits for the reply. After a failure, `was_sent` says
// whether the target took the request.
ob_status send_and_wait(COB_THIS* session, OB_ISESSION* target, OB_REQUEST* request,
                        slots::counted<OB_REQUEST>& reply, bool& was_sent);

}  // namespace objmgr
