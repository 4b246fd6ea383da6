// Classes by name, as seen from a group, and one group's classes expressed in another.
//
// A group names every class with an id of its own. A class of another group gets one through a global symbol
// that names it; a class nested there gets one as an inherited type, whose name joins the outer class and the
// nested one with a grave accent. Both are made when a class is first looked up.
#include <string>

#include "classplace.h"
#include "objmgr/compilercontext.h"
#include "objmgr/elements.h"
#include "objmgr/librarylist.h"
#include "objmgr/tracecategories.h"

using namespace objmgr;

namespace {

constexpr std::uint16_t level_type = 2;
constexpr char16_t root_class[] = u"KERNOBJECT";

// Used both to look up such a name and to declare it, so the two must agree: "w_main" and "cb_ok"
// give "w_main`cb_ok".
std::u16string nested_name(const char16_t* outer, const char16_t* nested) {
    return std::u16string(outer) + u'`' + nested;
}

// Records the class as a global symbol, then declares a type that points to that symbol. The
// status is set ahead of each step that may fail, so an early return leaves the reason behind:
// class_without_group if the class's group cannot be found, class_not_recorded if the symbol or
// the type cannot be added.
ob_class_id add_external(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t level,
                         ob_class_hndl there, std::uint32_t* status) {
    session->last_status = 0;
    constexpr std::uint16_t reference = 0;
    *status = class_without_group;
    ob_group* holder = find_group(session, group_of(there));
    if (!holder) return no_class;
    // This may move holder on to another group, which is why the symbol below is built from the
    // handle and not from holder.
    ob_class_id system = ob_get_ancestor_system_class(session, &holder, class_of(there));
    *status = class_not_recorded;
    ob_index symbol =
        ob_add_glbsym_class(session, group, name, reference, level, group_of(there), class_of(there), system);
    if (symbol == no_index) return no_class;
    std::uint32_t error;
    ob_class_id class_id = ob_indirect_type_declare(session, group, name, symbol, &error);
    if (error == 0) *status = class_found;
    return class_id;
}

// Searches the libraries for a class, and gives it an id in the group.
bool find_external(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t level,
                   ob_class_id* class_id, std::uint32_t* status) {
    // True means that the libraries have the class, not that the group got an id for it. If adding
    // it failed, class_id is no_class, status tells why, and the caller searches no further.
    std::uint16_t class_group;
    ob_class_id there = ob_global_class_search(session, name, &class_group);
    if (there == no_class) return false;
    *class_id = add_external(session, group, name, level, class_handle(class_group, there), status);
    return true;
}

// Tries the name within the compiler's namespaces, the current one first and then the others in
// list order; the first hit ends the search. A name that is already qualified is not tried again,
// and without a compiler context there are no namespaces to try.
bool find_in_namespaces(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t level,
                        ob_class_id* class_id, std::uint32_t* status) {
    const compiler_context* context = session->compiler;
    if (!context || std::u16string_view(name).find(u"::") != std::u16string_view::npos) return false;
    auto found_in = [&](const char16_t* space) {
        std::u16string qualified = std::u16string(space) + u"::" + name;
        return find_external(session, group, qualified.c_str(), level, class_id, status);
    };
    if (context->current_namespace && found_in(context->current_namespace)) return true;
    for (const char16_t* space : elements<const char16_t>(context->namespaces))
        if (found_in(space)) return true;
    return false;
}

// Expresses a class of one group in another.
class class_promotion {
  public:
    class_promotion(COB_THIS* session, const class_place& source, ob_group* target, const shr_list* enclosing,
                    std::uint32_t* status)
        : session_(session),
          source_(source),
          target_(target),
          enclosing_(elements<const char16_t>(enclosing)),
          status_(status),
          name_(source.name()) {}

    // Looks for an id the target already has before making one. For "cb_ok" with the enclosing
    // class "w_main" it tries "cb_ok", then "w_main`cb_ok". A name that belongs to a different
    // class does not end the search but is remembered, since it limits how the class can be
    // declared.
    ob_class_id run() {
        *status_ = class_found;
        if (!name_) return fail();
        ob_class_id known = ob_type_reference(session_, target_, name_);
        answer same = compare(known);
        if (same == answer::yes || same == answer::unknown) return known;
        bool name_taken = same == answer::no, nested_taken = false;
        for (const char16_t* outer : enclosing_) {
            known = ob_type_reference(session_, target_, nested_name(outer, name_).c_str());
            same = compare(known);
            if (same == answer::yes || same == answer::unknown) return known;
            nested_taken = nested_taken || same == answer::no;
        }
        return declare(name_taken, nested_taken);
    }

  private:
    enum class answer { absent, no, yes, unknown };

    // Whether the wanted class is the one that is known, or an ancestor of it.
    answer compare(ob_class_id known) {
        // A free name must be told apart from one taken by another class: only a free plain name
        // allows an inherited declaration.
        if (known == no_class) return answer::absent;
        std::uint32_t status;
        bool same = ob_is_an_ancestor(session_, target_, known, source_.group, source_.id, &status);
        if (status == 1) return same ? answer::yes : answer::no;
        *status_ = class_not_found;
        // The comparison could not be decided. run then returns the known id, but with the status
        // class_not_found, so callers have to look at both.
        return answer::unknown;
    }

    // The order of the cases matters. System classes and references to further groups are referred
    // to by name, whatever names are taken. Otherwise a free plain name is declared as inherited,
    // and a taken one leads to the joined name or, as the last resort, to the root class.
    ob_class_id declare(bool name_taken, bool nested_taken) {
        if (is_system_class(source_.id) || ob_is_class_indirect(session_, source_.group, source_.id)) {
            trace("In ob_promote_class, creating global indirect class\n");
            return refer_to(name_);
        }
        if (!name_taken) {
            trace("In ob_promote_class, creating full indirect sec class\n");
            return declare_inherited();
        }
        // With both "cb_ok" and "w_main`cb_ok" taken by other classes, no name is left for a
        // nested class, and it is represented by the root class.
        if (nested_taken && ob_get_nested_class(session_, source_.group, source_.id) != no_class) {
            trace("In ob_promote_class, creating global indirect class\n");
            return refer_to(root_class);
        }
        trace("In ob_promote_class, creating partial indirect sec class\n");
        // The joined name needs an outer class; the first of the enclosing ones is used.
        if (enclosing_.empty()) return fail();
        return or_fail(ob_decl_indirect_sec_class(session_, target_, enclosing_.front(), name_, status_));
    }

    ob_class_id refer_to(const char16_t* name) {
        std::uint32_t status;
        // The status of the lookup is dropped: or_fail judges by the id alone.
        return or_fail(ob_get_local_class(session_, target_, name, level_type, &status));
    }

    ob_class_id declare_inherited() {
        if (enclosing_.empty()) return fail();
        // The new class lies within a class of the target: the one that descends from the source's outer
        // class.
        class_place outer{source_.group, ob_get_nested_class(session_, source_.group, source_.id)};
        // A source that is not nested has no outer class to look up. In that case, or if the
        // target knows the outer class only as a reference to another group, the new class is
        // placed in the class that bears the target group's name.
        ob_class_id within = outer ? ob_type_reference(session_, target_, outer.name()) : no_class;
        if (within == no_class || ob_is_class_indirect(session_, target_, within))
            within = ob_type_reference(session_, target_, target_->name());
        return or_fail(
            ob_declare_actual_inherited_class(session_, target_, enclosing_.front(), name_, within, status_));
    }

    ob_class_id or_fail(ob_class_id made) { return made == no_class ? fail() : made; }
    ob_class_id fail() {
        *status_ = class_not_found;
        return no_class;
    }
    void trace(const char* line) { trace_line(session_, trace::search, line); }

    COB_THIS* session_;
    class_place source_;
    ob_group* target_;
    std::vector<const char16_t*> enclosing_;
    std::uint32_t* status_;
    // Null if the source has no name, in which case run fails at once.
    const char16_t* name_;
};

}  // namespace

// Searches from near to far: the group's own type names, the libraries with the name as given,
// then the namespaces. The first two steps are cheap to repeat, because a class found outside gets
// an id that the next lookup finds in the group.
ob_class_id ob_get_local_class(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t level,
                               std::uint32_t* status) {
    session->last_status = 0;
    *status = class_found;
    ob_class_id class_id = ob_type_reference(session, group, name);
    if (class_id != no_class || find_external(session, group, name, level, &class_id, status) ||
        find_in_namespaces(session, group, name, level, &class_id, status))
        return class_id;
    *status = class_not_found;
    return no_class;
}

ob_class_hndl ob_get_class_from_name(COB_THIS* session, const char16_t* name, std::uint32_t* enumeration) {
    *enumeration = 0;
    // Simple type names come first, so a class of the same name cannot hide them. They belong to
    // the system group and are never reported as enumerations.
    std::uint16_t simple = ot_type_srch(name);
    if (simple != no_index) return class_handle(session->system_typedef_group_id, simple);
    std::uint16_t group_id;
    ob_class_id class_id = ob_global_class_search(session, name, &group_id);
    if (!is_system_class(class_id) && !is_group_class(class_id)) return no_handle;
    *enumeration = ob_is_type_enum(session, find_group(session, group_id), class_id);
    return class_handle(group_id, class_id);
}

ob_class_id ob_find_type_by_name(COB_THIS* session, ob_group* group, const char16_t* name) {
    // Simple types win over the group's own types, and the libraries are asked only when both know
    // nothing.
    std::uint16_t type = ot_type_srch(name);
    if (type == no_index) type = ob_type_reference(session, group, name);
    std::uint16_t group_id = group ? group->id : no_index;
    return type == no_class ? ob_global_class_search(session, name, &group_id) : type;
}

// Success is told by the returned id: no_class means that nothing was declared.
ob_class_id ob_decl_indirect_sec_class(COB_THIS* session, ob_group* group, const char16_t* outer,
                                       const char16_t* nested, std::uint32_t* status) {
    *status = class_found;
    std::uint32_t lookup;
    ob_class_id outer_id = ob_get_local_class(session, group, outer, level_type, &lookup);
    if (outer_id == no_class) {
        // The outer class was found but could not be recorded in this group; callers get this as
        // class_without_group.
        if (lookup == class_not_recorded) *status = class_without_group;
        return no_class;
    }
    class_place place{group, outer_id};
    if (resolve(session, place) != 1) return no_class;
    // resolve has moved place to the outer class's own group, and the nested class is looked up
    // there. The declaration below therefore takes two kinds of id: there counts in that group,
    // outer_id in this one.
    ob_class_id there = ob_type_reference(session, place.group, nested);
    if (there == no_class) return no_class;
    std::u16string name = nested_name(outer, nested);
    trace_line(session, trace::search, "Declare indirect inherited class \"%s\" in group %s\n", name.c_str(),
               group->name());
    constexpr std::uint16_t kind_bits = 2;
    return ob_inherited_type_declare(session, group, name.c_str(), kind_bits, there, outer_id, status);
}

ob_class_id ob_promote_class(COB_THIS* session, ob_group* source, ob_class_id class_there, ob_group* target,
                             shr_list* enclosing, std::uint32_t* status) {
    // A system class is named by the system group, so the source given by the caller is replaced
    // before the name is read.
    if (is_system_class(class_there)) source = session->system_typedef_group;
    return class_promotion(session, {source, class_there}, target, enclosing, status).run();
}
