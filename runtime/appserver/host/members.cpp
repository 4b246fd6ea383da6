/*
 * Works out which classes of a session's libraries can be hosted, and which operations a client
 * can call on one of them. hosted_classes scans the libraries for the classes. For a single class,
 * component_members fills one map from operation names to routine slots and field numbers, using
 * public_routines and each_own_field, and find later answers from that map alone. The map keeps
 * the first entry for a name, so the order in which it is filled decides which member a name
 * means.
 */
#include "members.h"

#include <set>

#include "../binding/exceptions.h"
#include "../binding/operations.h"
#include "distrib/servedobjects.h"
#include "objmgr/classes.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/localsession.h"
#include "shr/textview.h"
#include "systemtypes/base.h"
#include "win/utf8.h"

namespace appserver {

component_members::component_members(COB_THIS* session, const OB_RUNTIME_CLASS& its_class) {
    // Routines go in before fields, so a routine whose operation name equals a field's `_get_` or
    // `_set_` name keeps it.
    add_routines(session, its_class);
    add_fields(session, its_class);
}

std::map<ob_class_hndl, std::u16string> hosted_classes(COB_THIS* session) {
    // Names are folded and lose what follows their last dot, so a class that is in several
    // libraries, or is spelled in different cases, is looked up once.
    std::set<std::u16string> names;
    std::uint32_t count = 0;
    const shr::heap_owner libraries(session->heap, ob_get_liblist(session, &count));
    for (std::uint32_t i = 0; i < count; ++i)
        for (const std::u16string& entry :
             libraries::entries_of(libraries::open(libraries.get()[i], SHR_LIB_READ).get(), nullptr))
            names.insert(shr::folded(entry.substr(0, entry.rfind(u'.'))));
    std::set<ob_class_hndl> thrown;
    std::map<ob_class_hndl, std::u16string> found;
    for (const std::u16string& name : names) {
        const OB_RUNTIME_CLASS* const its_class =
            ob_get_local_session(session)->getRuntimeClass(name.c_str());
        if (!distrib::may_travel(session, its_class) || is_system_class(its_class->class_id)) continue;
        found.emplace(class_handle(its_class->group->id, its_class->class_id), name);
        for (std::uint16_t slot = 0; slot < its_class->record->ext->vtable_count; ++slot) {
            const ob_called_routine routine = objmgr::find_routine(session, its_class, slot);
            for (const ob_class_hndl each : classes_thrown(session, routine)) thrown.insert(each);
        }
    }
    // Classes that are thrown are not hosted. They can go only now, because a class may come up in
    // the loop before the routine that throws it.
    for (const ob_class_hndl each : thrown) found.erase(each);
    return found;
}

// Leaves out events that the system fires, and those that create or destroy an object.
std::map<std::uint16_t, ob_called_routine> public_routines(COB_THIS* session,
                                                           const OB_RUNTIME_CLASS& its_class) {
    std::map<std::uint16_t, ob_called_routine> found;
    using slots = system_type::kernobject::slot;
    for (std::uint16_t slot = 0; slot < its_class.record->ext->vtable_count; ++slot) {
        if (slot == slots::create || slot == slots::destroy) continue;
        const ob_called_routine routine = objmgr::find_routine(session, &its_class, slot);
        if (!routine || is_system_class(class_of(routine.handle()))) continue;
        // An event with a token is one that the system fires; events without one stay, if they are
        // public.
        const ob_prototype& prototype = routine.prototype();
        if (prototype.access() == access_public && !(prototype.is_event() && prototype.token != no_index))
            found.emplace(slot, routine);
    }
    return found;
}

void component_members::add_routines(COB_THIS* session, const OB_RUNTIME_CLASS& its_class) {
    std::map<std::string, int> uses;
    std::map<std::string, member> plain;
    for (const auto& [slot, routine] : public_routines(session, its_class)) {
        const std::string name = plain_operation_name(routine);
        // The full name tells overloads apart. Two routines with the plain name `add` make its
        // count 2, so clients reach them by their full names only. Plain names are added after all
        // the full ones and so can't displace them.
        all_.emplace(operation_name(routine), member{member::routine, slot});
        plain.emplace(name, member{member::routine, slot});
        ++uses[name];
    }
    for (const auto& [name, found] : plain)
        if (uses[name] == 1 && name != ending_operation) all_.emplace(name, found);
}

void each_own_field(COB_THIS* session, const OB_RUNTIME_CLASS& its_class,
                    const std::function<void(std::uint16_t number, const ob_field_info& field)>& use) {
    const std::vector<ob_field_info> fields = objmgr::fields_of(session, its_class);
    // The number passed on is the index among all fields, not among the class's own: if
    // first_user_field is 5, the first call gets 5.
    for (std::uint32_t i = its_class.record->ext->first_user_field; i < fields.size(); ++i)
        use(static_cast<std::uint16_t>(i), fields[i]);
}

void component_members::add_fields(COB_THIS* session, const OB_RUNTIME_CLASS& its_class) {
    each_own_field(session, its_class, [this](std::uint16_t number, const ob_field_info& field) {
        if (!is_for_others(field)) return;
        const std::string name = win::to_utf8(field.name);
        // Reading and writing are judged apart, so a field `price` that is public only for reading
        // gets `_get_price` and no `_set_price`.
        if (field.read_access == access_public) all_.emplace("_get_" + name, member{member::read, number});
        if (field.write_access == access_public) all_.emplace("_set_" + name, member{member::write, number});
    });
}

// Tries the whole name first, since a signature may also end in "__N".
std::optional<member> component_members::find(std::string_view operation) const {
    if (const auto found = all_.find(operation); found != all_.end()) return found->second;
    if (!operation.ends_with(tells_nulls)) return {};
    // With the ending "__N", `add__N` finds the routine `add` and returns it with the flag set.
    // `_get_price__N` finds a field, which has no such form, and so gives nothing.
    const auto found = all_.find(operation.substr(0, operation.size() - tells_nulls.size()));
    if (found == all_.end() || found->second.kind != member::routine) return {};
    return member{member::routine, found->second.number, true};
}

}  // namespace appserver
