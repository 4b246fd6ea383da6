// The functions of the classes oleobject and oletxnobject. Each object has a dispatcher as its native part.
//
// A script that a call runs may end the object; the dispatcher stays until the call is over.
#include "automation/dispatcher.h"
#include "automation/failures.h"
#include "automation/outsidecall.h"
#include "automation/threads.h"
#include "connectresult.h"
#include "engine/errornumbers.h"
#include "memberarguments.h"
#include "objmgr/linker.h"
#include "sysfunc/nativepart.h"
#include "systemtypes/ole.h"

using namespace automation;
using sysfunc::arguments, sysfunc::give_int, sysfunc::give_null;

namespace {

using system_type::oleobject, system_type::oletxnobject;
constexpr std::int16_t failed = -1;

// The part owns one reference; a call in progress holds another, so the dispatcher can outlive the
// part.
struct client_part {
    com::reference<dispatcher> own;
};
constexpr std::uint32_t client_field = oleobject::field::dispatcher;

std::uint32_t give_nothing(COB_THIS* session) {
    ot_no_return_val(session);
    return 1;
}

com::reference<dispatcher> own_dispatcher(COB_THIS* session) {
    return com::reference(dispatcher_of(session, session->current_object));
}

// `read` takes the arguments and returns the function to run with the dispatcher, which gives the result.
template <typename Read>
std::uint32_t with_dispatcher(COB_THIS* session, std::uint32_t count, Read read) {
    // `read` runs even if an argument is null, so it should do no more than take the arguments.
    // The work belongs in the function it returns, which is skipped for a null argument or a
    // missing dispatcher; the script then gets a null int. `given` stays until that function has
    // finished.
    arguments given(session, count);
    const auto step = read(given);
    const auto own = own_dispatcher(session);
    return given.has_null() || !own ? give_null(session, type_int) : give_int(session, step(*own));
}

// Reading and writing share their errors, except that a wrong type has an error of its own for
// written properties. Outcomes without a case get the caller's general error.
std::uint32_t message_for(outcome done, std::uint32_t otherwise) {
    switch (done) {
        case outcome::method_unknown: return error::unknown_object_function;
        case outcome::wrong_argument_type: return error::wrong_object_argument;
        case outcome::wrong_argument_count: return error::object_argument_count;
        case outcome::read_name_unknown:
        case outcome::written_name_unknown: return error::unknown_object_property;
        case outcome::wrong_written_type: return error::wrong_object_property_type;
        case outcome::wrong_read_subscripts:
        case outcome::wrong_written_subscripts: return error::object_property_subscripts;
        default: return otherwise;
    }
}

struct use_of_member {
    const char16_t* name;
    std::uint32_t failure;  // the runtime error for outcomes without one of their own
    bool wants_result;
};

// Uses the member until that succeeds, or the object's event `error` wants no more.
template <typename Use>
std::uint32_t use_member(COB_THIS* session, const use_of_member& wanted, Use use) {
    const auto own = own_dispatcher(session);
    if (!own) return give_null(session, type_any);
    for (;;) {
        // Made anew for each try, so that details told by a failed try don't get into the next
        // report.
        member_use member{session, wanted.name};
        const outcome done = use(*own, member);
        if (!is_failure(done)) return 1;
        // An exception that is already on its way goes to the script as it is, without a report of
        // the failed call.
        if (session->pending_exception) return 0;
        const failed_call told{message_for(done, wanted.failure), wanted.name, member.told,
                               wanted.wants_result};
        const answer next = report_failure(session, own->told_object(), told);
        // A retry starts the loop again with the same arguments. Otherwise the function ends with
        // 1 if the failure was handled and with 0 if not.
        if (next != answer::retry) return next == answer::handled;
    }
}

}  // namespace

// A copy of an object has a dispatcher of its own, which is not connected.
dispatcher* automation::dispatcher_of(COB_THIS* session, OB_OBJECT* object) {
    // Null and remote objects get no_class, which neither comparison below accepts, so the class
    // is asked of local objects alone.
    const ob_class_id id =
        object && !object->isRemote() ? ob_get_obinst_system_class(session, object) : no_class;
    if (id != oleobject::id && id != oletxnobject::id) return nullptr;
    auto* const part = sysfunc::part_of<client_part>(session, object, client_field);
    // The dispatcher is made at first use, as the object's creation makes an empty part. The
    // pointer returned is borrowed from the part: take a reference, as own_dispatcher does, before
    // running anything that may end the object.
    if (part && !part->own) part->own = dispatcher::create(session, object);
    return part ? part->own.get() : nullptr;
}

OV_EXPORT std::uint32_t OVROI_Create_Object(COB_THIS* session, std::uint32_t) {
    // Without a current object there is nothing to hold the part, and 0 is returned before
    // anything is set up.
    if (!session->current_object) return 0;
    use_components(session);
    sysfunc::parts_of<client_part>(session).make(session, session->current_object, client_field);
    return give_nothing(session);
}

// The component is released while the object still has its part, since that may run scripts.
OV_EXPORT std::uint32_t OVROI_Destroy_Object(COB_THIS* session, std::uint32_t) {
    // This reference keeps the dispatcher through end_part, which drops the one in the part.
    const auto own = own_dispatcher(session);
    if (own) own->forget_object();
    return sysfunc::end_part<client_part>(session, client_field);
}

OV_EXPORT std::uint32_t OVROI_New_Object(COB_THIS* session, std::uint32_t count) {
    return with_dispatcher(session, count, [](arguments& given) {
        // The name points into the arguments, which with_dispatcher keeps until the function has
        // run.
        return [name = given.text()](dispatcher& own) { return connect_result(own.open_new(name.data())); };
    });
}

OV_EXPORT std::uint32_t OVROI_Open_Object(COB_THIS* session, std::uint32_t count) {
    return with_dispatcher(session, count, [](arguments& given) {
        ole_connect_request wanted{};
        wanted.file = given.text().data();
        // Without the second argument the class name stays null from the empty request, which is
        // how `open` learns that none was given.
        if (given.has_more()) wanted.class_name = given.text().data();
        return [wanted](dispatcher& own) { return connect_result(own.open(wanted)); };
    });
}

OV_EXPORT std::uint32_t OVROI_New_RemoteObject(COB_THIS* session, std::uint32_t count) {
    return with_dispatcher(session, count, [](arguments& given) {
        ole_connect_request wanted{};
        // Each call of `text` takes the next argument, so these lines fix the script's order:
        // server, then class. OVROI_Open_RemoteObject has the file in between.
        wanted.server = given.text().data();
        wanted.class_name = given.text().data();
        return [wanted](dispatcher& own) { return connect_result(own.open_new_remote(wanted)); };
    });
}

OV_EXPORT std::uint32_t OVROI_Open_RemoteObject(COB_THIS* session, std::uint32_t count) {
    return with_dispatcher(session, count, [](arguments& given) {
        ole_connect_request wanted{};
        wanted.server = given.text().data();
        wanted.file = given.text().data();
        if (given.has_more()) wanted.class_name = given.text().data();
        return [wanted](dispatcher& own) { return connect_result(own.open_remote(wanted)); };
    });
}

OV_EXPORT std::uint32_t OVROI_Clear_Object(COB_THIS* session, std::uint32_t count) {
    return with_dispatcher(session, count, [](arguments&) {
        return [](dispatcher& own) {
            // A dispatcher with an owner is left connected, and the script gets -1.
            if (own.owner) return failed;
            own.disconnect();
            return std::int16_t{0};
        };
    });
}

// Connects to what another object is connected to.
OV_EXPORT std::uint32_t OVROI_DispatchersysSetAutomationPointer(COB_THIS* session, std::uint32_t count) {
    return with_dispatcher(session, count, [session](arguments& given) {
        // The function returned holds its own reference to the other dispatcher, so that one stays
        // while `assign` runs. It is null for an object of another class, which gives -1 like an
        // unconnected one.
        const com::reference other(dispatcher_of(session, given.object()));
        return [other](dispatcher& own) {
            const bool is_done =
                other && other->is_connected() && !is_failure(own.assign(other->interface()));
            return is_done ? std::int16_t{0} : failed;
        };
    });
}

// Sets the time-out of all calls of the thread.
OV_EXPORT std::uint32_t OVROI_DispatchersysSetAutomationTimeOut(COB_THIS* session, std::uint32_t count) {
    return with_dispatcher(session, count, [](arguments& given) {
        return [milliseconds = given.long_number()](dispatcher&) {
            // The object's own dispatcher plays no part in this. A thread without a thread_use
            // keeps its settings, and the result is still 0.
            if (com::thread_use* const use = com::thread_use::current()) use->set_time_out(milliseconds);
            return std::int16_t{0};
        };
    });
}

// Gives the component's address with a reference, which the caller has to release.
OV_EXPORT std::uint32_t OVROI_DispatchersysGetNativePointer(COB_THIS* session, std::uint32_t count) {
    return with_dispatcher(session, count, [](arguments& given) {
        return [pointer = given.reference()](dispatcher& own) {
            if (!own.identity()) return failed;
            // The reference is added before the script can see the address. Without an identity
            // the result is -1 and the variable keeps its value.
            own.identity()->AddRef();
            pointer.set(
                {reinterpret_cast<std::uint64_t>(own.identity()), value_word::inline64, type_longptr});
            return std::int16_t{0};
        };
    });
}

OV_EXPORT std::uint32_t OVROI_DispatchersysReleaseNativePointer(COB_THIS* session, std::uint32_t count) {
    return with_dispatcher(session, count, [session](arguments& given) {
        return [session, pointer = given.reference()](dispatcher&) {
            // The address is kept here because the variable is emptied before the release. A
            // second call then finds 0 and succeeds without releasing again. Release goes through
            // call_outside as it runs the component's code, and its failure gives -1.
            const value_record held = pointer.look();
            auto* const object = held.is_null() ? nullptr : held.pointer<IUnknown>();
            if (!object) return std::int16_t{0};
            pointer.set({0, value_word::inline64, type_longptr});
            return call_outside(session, [&] { object->Release(); }) ? std::int16_t{0} : failed;
        };
    });
}

OV_EXPORT std::uint32_t OVROI_DispatchersysSetLocale(COB_THIS* session, std::uint32_t count) {
    return with_dispatcher(session, count, [](arguments& given) {
        const auto language = static_cast<std::uint16_t>(given.long_number());
        const auto sort = static_cast<std::uint16_t>(given.has_more() ? given.long_number() : 0);
        return [=](dispatcher& own) {
            // The sort order fills the upper 16 bits and the language the lower 16: language 1031
            // with sort 1 gives 65,536 + 1031 = 66,567. LCID{sort} widens the number first, so
            // that the shift has room.
            own.locale = LCID{sort} << 16 | language;
            return std::int16_t{0};
        };
    });
}

OV_EXPORT std::uint32_t OVROI_IsAlive(COB_THIS* session, std::uint32_t) {
    const auto own = own_dispatcher(session);
    // An object without a dispatcher gives false, not null as the other functions do.
    return sysfunc::give_boolean(session, own && own->is_alive());
}

OV_EXPORT std::uint32_t OVROI_Invoke_Method(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const char16_t* const name = given.text().data();
    const std::uint16_t wanted = given.uint_number();
    // The list points to values and doesn't own them. It is made once, outside the loop in
    // use_member, so a retry passes the same items.
    const std::vector<const value_record*> items = items_of(array_in(given.value()), wanted);
    return use_member(session, {name, error::object_call_failed, true},
                      [&](dispatcher& own, member_use& member) { return own.call(member, items); });
}

OV_EXPORT std::uint32_t OVROI_Get_Property(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const char16_t* const name = given.text().data();
    // No subscripts are passed; otherwise this is the same read as for a property with an index.
    return use_member(session, {name, error::property_access_failed, true},
                      [&](dispatcher& own, member_use& member) { return own.read(member, {}); });
}

OV_EXPORT std::uint32_t OVROI_Get_Property_Item(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const char16_t* const name = given.text().data();
    // Read before the loop in use_member, since arguments can be taken just once and a retry needs
    // them again.
    const std::vector<std::int32_t> subscripts = read_subscripts(given);
    return use_member(session, {name, error::property_access_failed, true},
                      [&](dispatcher& own, member_use& member) { return own.read(member, subscripts); });
}

OV_EXPORT std::uint32_t OVROI_Set_Property(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const char16_t* const name = given.text().data();
    // Goes past `given` but on from the same place in the list, so the name must have been taken
    // before. The reference stays good for retries.
    const value_record& value = *values::next_argument(session);  // a char stays a char
    return use_member(session, {name, error::property_access_failed, false},
                      [&](dispatcher& own, member_use& member) { return own.write(member, {}, value); });
}

OV_EXPORT std::uint32_t OVROI_Set_Property_Item(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const char16_t* const name = given.text().data();
    const std::vector<std::int32_t> subscripts = read_subscripts(given);
    // The value stands last, behind the subscripts, so it can't be taken before they are read. It
    // is fetched from the session as in OVROI_Set_Property.
    const value_record& value = *values::next_argument(session);
    return use_member(session, {name, error::property_access_failed, false},
                      [&](auto& own, auto& member) { return own.write(member, subscripts, value); });
}
