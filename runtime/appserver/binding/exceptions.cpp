/*
 * Translates script errors and exceptions into what an ORB reply can carry, and back. On the way
 * out, write_exception either sets the status of a system exception or names the class in an id
 * and records its fields, while text_of_error packs a runtime error into one string. On the way
 * in, failure_of_call and error_in_text give script errors, and read_exception makes an object of
 * the class that the id names, once may_arrive has agreed. Writer and reader both ask
 * first_exception_member where to start, so fields match only if both ends declare the class
 * alike.
 */
#include "exceptions.h"

#include <algorithm>
#include <charconv>
#include <iterator>

#include "../client/session.h"
#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/linker.h"
#include "shr/textview.h"
#include "systemtypes/remote.h"
#include "values.h"
#include "win/utf8.h"

namespace appserver {

using distrib::failure;
namespace failures = distrib::failures;

namespace {

// The ORB's own exceptions, in the order of orb::failure from bad_context on.
struct system_exception {
    // `name` goes into the text of the error that scripts get, `class_name` is compared with the
    // classes of thrown objects.
    const char16_t *name, *class_name;
};
// Position is the only link to orb::failure: entry 0 is bad_context, entry 2 is the value two
// above it. An entry added or moved here needs the same change there.
constexpr system_exception system_exceptions[] = {
    {u"CORBA_BAD_CONTEXT", u"corbabadcontext"},
    {u"CORBA_BAD_INV_ORDER", u"corbabadinvorder"},
    {u"CORBA_BAD_PARAM", u"corbabadparam"},
    {u"CORBA_BAD_OPERATION", u"corbabadoperation"},
    {u"CORBA_BAD_TYPECODE", u"corbabadtypecode"},
    {u"CORBA_COMM_FAILURE", u"corbacommfailure"},
    {u"CORBA_DATA_CONVERSION", u"corbadataconversion"},
    {u"CORBA_FREE_MEM", u"corbafreemem"},
    {u"CORBA_IMP_LIMIT", u"corbaimplimit"},
    {u"CORBA_INTERNAL", u"corbainternal"},
    {u"CORBA_INTF_REPOS", u"corbaintfrepos"},
    {u"CORBA_INV_FLAG", u"corbainvflag"},
    {u"CORBA_INV_IDENT", u"corbainvident"},
    {u"CORBA_INV_OBJREF", u"corbainvobjref"},
    {u"CORBA_INVALID_TRANSACTION", u"corbainvalidtransaction"},
    {u"CORBA_INITIALIZE", u"corbainitialize"},
    {u"CORBA_MARSHAL", u"corbamarshal"},
    {u"CORBA_NO_IMPLEMENT", u"corbanoimplement"},
    {u"CORBA_NO_MEMORY", u"corbanomemory"},
    {u"CORBA_NO_RESOURCES", u"corbanoresources"},
    {u"CORBA_NO_RESPONSE", u"corbanoresponse"},
    {u"CORBA_NO_PERMISSION", u"corbanopermission"},
    {u"CORBA_OBJ_ADAPTER", u"corbaobjadapter"},
    {u"CORBA_OBJECT_NOT_EXIST", u"corbaobjectnotexist"},
    {u"CORBA_PERSIST_STORE", u"corbapersiststore"},
    {u"CORBA_TRANSACTION_REQUIRED", u"corbatransactionrequired"},
    {u"CORBA_TRANSACTION_ROLLEDBACK", u"corbatransactionrolledback"},
    {u"CORBA_TRANSIENT", u"corbatransient"},
    {u"CORBA_UNKNOWN", u"corbaunknown"},
};
constexpr auto first_system_exception = static_cast<std::size_t>(orb::failure::bad_context);
// This checks only that the last entry falls on `unknown`. Two entries that have changed places
// would still pass.
static_assert(std::size(system_exceptions) + first_system_exception - 1 ==
              static_cast<std::size_t>(orb::failure::unknown));

// Returns the failure for a class or its nearest ancestor that has one.
orb::failure failure_of_class(const OB_RUNTIME_CLASS* its_class) {
    // The outer loop climbs the ancestors, so the nearest match wins: a script's class that
    // inherits from corbamarshal is sent as that failure.
    for (; its_class; its_class = its_class->ancestor)
        for (std::size_t i = 0; i < std::size(system_exceptions); ++i)
            if (shr::same_name(its_class->class_name, system_exceptions[i].class_name))
                return static_cast<orb::failure>(i + first_system_exception);
    // Reached, for example, by a class that descends from corbasystemexception directly.
    return orb::failure::unknown;
}

// A field counts as found if the lookup gives an index or fills in a type. In the second case
// `*number` is no_index, so a result of true alone doesn't make the number usable.
bool has_field(COB_THIS* session, const OB_RUNTIME_CLASS* its_class, const char16_t* name,
               std::uint16_t* number = nullptr) {
    ob_group* group = its_class->group;
    ob_class_id class_id = its_class->class_id;
    ob_field_reference found;
    const ob_index index = ob_type_field_ref(session, &group, &class_id, name, group, class_id, &found);
    if (number) *number = index;
    return index != no_index || found.type;
}

// The other end chooses the class by its id, so this decides which objects it can have made here.
// Descendants of corbauserexception pass even without a routine. Others must be nonvisualobjects
// that the routine declares, or that are related by descent to a class it declares.
bool may_arrive(COB_THIS* session, const ob_called_routine& routine, ob_class_hndl thrown) {
    const std::uint16_t system_class = ob_get_system_class(session, thrown);
    if (system_class == system_type::corbauserexception::id) return true;
    if (!routine || system_class != system_type::nonvisualobject::id) return false;
    return std::ranges::any_of(classes_thrown(session, routine), [&](ob_class_hndl each) {
        return each == thrown || ob_is_class_descendant(session, each, thrown);
    });
}

// "IDL:shop/empty:1.0" may be the class shop_empty, or else empty.
ob_class_hndl class_of_id(COB_THIS* session, std::string_view id) {
    // For "IDL:shop/empty:1.0" begin is 4 and the part up to the next colon is "shop/empty".
    // Without a colon, npos + 1 wraps to 0 and the id is taken whole.
    const std::size_t begin = id.find(':') + 1;
    std::string scoped(id.substr(begin, id.find(':', begin) - begin));
    // Must be cut before the slashes are replaced below. Without a slash it equals the whole name.
    const std::string last = scoped.substr(scoped.rfind('/') + 1);
    std::ranges::replace(scoped, '/', '_');
    // The joined name is tried first, so shop_empty wins when both classes exist.
    for (const std::string& each : {scoped, last}) {
        std::uint16_t group_id;
        const ob_class_hndl found =
            each.empty() ? no_class_handle
                         : ob_global_reference(session, shr::folded(win::from_utf8(each)).c_str(), &group_id);
        if (class_of(found) != no_class) return found;
    }
    return no_class_handle;
}

// Cuts off the part behind the last ";" and returns it.
std::string_view take_last(std::string_view& text) {
    // Without a ";" the part is empty and the text stays as it is, so a plain message survives
    // error_in_text whole.
    const std::size_t end = text.rfind(';');
    const std::string_view part = end == text.npos ? std::string_view() : text.substr(end + 1);
    text = text.substr(0, end == text.npos ? text.size() : end);
    return part;
}

}  // namespace

// A class of scripts starts at its first user field, a system class at 0. One more is skipped if
// "text" lies exactly there and the class has no "has_text_field": with a first field of 5, the
// result is 6.
std::uint32_t first_exception_member(COB_THIS* session, const OB_RUNTIME_CLASS* its_class) {
    const std::uint32_t first =
        is_system_class(its_class->class_id) ? 0 : its_class->record->ext->first_user_field;
    std::uint16_t text;
    const bool keeps_text = its_class->descends_from(system_type::corbauserexception::id) &&
                            has_field(session, its_class, u"text", &text) && text == first &&
                            !has_field(session, its_class, u"has_text_field");
    return first + keeps_text;
}

std::vector<ob_class_hndl> classes_thrown(COB_THIS* session, const ob_called_routine& routine) {
    if (!routine || !routine.prototype().throws_count()) return {};
    const ob_prototype& prototype = routine.prototype();
    // The name pool also holds the list of thrown types: 16-bit type numbers, throws_count() of
    // them, which have a meaning only within the routine's own group.
    const auto* const types =
        reinterpret_cast<const std::uint16_t*>(routine.group->types->name_pool->item(prototype.throws));
    std::vector<ob_class_hndl> classes;
    for (unsigned i = 0; i < prototype.throws_count(); ++i)
        classes.push_back(class_declared(session, routine.group, types[i]));
    return classes;
}

std::string text_of_error(const failure& error) {
    std::string text = win::to_utf8(error.text);
    const auto add = [&](std::u16string_view part) {
        text += ';';
        text += part.empty() ? " " : win::to_utf8(part);
    };
    text += ";" + std::to_string(error.number) + ";" + std::to_string(error.line);
    add(error.group_name);
    add(error.class_name);
    add(error.routine_name);
    return text + ";";
}

// Takes the parts from the back, in the reverse order of text_of_error, because the message itself
// may contain ";": "a;b;2;7;g;c;r;" gives the text "a;b".
failure error_in_text(std::string_view text) {
    failure told{status::fail};
    take_last(text);  // the empty part behind the last ";"
    const auto name = [&] {
        const std::u16string found = win::from_utf8(take_last(text));
        return found == u" " ? std::u16string() : found;
    };
    const auto number = [&] {
        const std::string_view digits = take_last(text);
        // Stays 0 when the part doesn't start with a digit or exceeds 65535.
        std::uint16_t found = 0;
        std::from_chars(digits.data(), digits.data() + digits.size(), found);
        return found;
    };
    told.routine_name = name();
    told.class_name = name();
    told.group_name = name();
    told.line = number();
    told.number = number();
    told.text = win::from_utf8(text);
    return told;
}

failure failure_of_call(const orb::outcome& outcome) {
    if (outcome.status == orb::failure::user_exception)
        return distrib::fail(failures::user_exception, {win::from_utf8(outcome.exception_id)});
    // A status below bad_context wraps to a huge number here, and the std::min below then turns it
    // into the last entry, CORBA_UNKNOWN.
    const std::size_t place = static_cast<std::size_t>(outcome.status) - first_system_exception;
    const system_exception& known =
        system_exceptions[std::min<std::size_t>(place, std::size(system_exceptions) - 1)];
    failure told = distrib::fail(failures::system_exception, {known.name});
    told.exception_class = known.class_name;
    return told;
}

// A system exception is sent by its status alone, without id or members. In the other case
// `outcome` is set only after all fields have been written, so it is unchanged when this returns
// false.
bool write_exception(COB_THIS* session, OB_OBJECT* exception, const std::string& module,
                     orb::outcome& outcome, recording& members) {
    const OB_RUNTIME_CLASS* const its_class = ob_get_obinst_record(exception);
    if (its_class->descends_from(system_type::corbasystemexception::id)) {
        outcome.status = failure_of_class(its_class);
        return true;
    }
    if (exception->isRemote() || its_class->descends_from(system_type::runtimeerror::id) ||
        !value_writer(session, members).write_fields(exception, first_exception_member(session, its_class)))
        return false;
    // Module shop and class empty give "IDL:shop/empty:1.0", the form that class_of_id takes
    // apart.
    outcome = {orb::failure::user_exception,
               "IDL:" + module + "/" + win::to_utf8(its_class->class_name) + ":1.0"};
    return true;
}

bool read_exception(component_session& objects, const ob_called_routine& routine, std::string_view id,
                    orb::stream& from, value_record* place) {
    COB_THIS* const session = objects.session();
    const ob_class_hndl found = class_of_id(session, id);
    // Comes before anything is read or made: a refused exception leaves both `from` and `place`
    // untouched.
    if (class_of(found) == no_class || !may_arrive(session, routine, found)) return false;
    OB_RUNTIME_CLASS* const its_class = objmgr::runtime_class_of(session, found);
    place->flags = value_word::heap;
    OB_OBJECT* const made =
        its_class ? objmgr::make_received_copy(session, place, its_class, its_class->field_count, false)
                  : nullptr;
    // If a field can't be read, the object exists already and isn't released here, so the owner of
    // `place` has to clean up after false, too.
    return made && value_reader(objects, from).read_fields(made, first_exception_member(session, its_class));
}

}  // namespace appserver
