/*
 * Turns names into type numbers, and these into definitions for components. Types are looked for
 * among the simple types first, then among global classes, then among applications in the
 * libraries. The definition functions build on these searches and give null when the session has
 * no runtime or the name is unknown.
 */
#include "lookup.h"

#include <span>

#include "classdefs.h"
#include "devtools/queries.h"
#include "objmgr/classes.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "systemtypes/base.h"

namespace reflection {

namespace {

// An application is no global class: it is found as an entry of its library.
described_type find_application(COB_THIS* runtime, const char16_t* name) {
    for (const std::u16string& library : objmgr::libraries_of(runtime)) {
        // Made anew for each library, so a group id from a failed search doesn't carry over.
        described_type found;
        found.type = class_of(ob_global_reference_in_lib(runtime, name, library.c_str(), &found.group_id,
                                                         system_type::application::id));
        if (!found.is_none()) return found;
    }
    return {};
}

described_type find_global_class(COB_THIS* runtime, const char16_t* name) {
    described_type found;
    found.type = ob_global_class_search(runtime, name, &found.group_id);
    return found.is_none() ? find_application(runtime, name) : found;
}

}  // namespace

described_type find_class_type(COB_THIS* runtime, const char16_t* name) {
    std::u16string_view whole = name;
    std::size_t mark = whole.find(u'`');
    if (mark == whole.npos) return find_global_class(runtime, name);
    described_type outer = find_global_class(runtime, std::u16string(whole.substr(0, mark)).c_str());
    ob_group* group = outer.is_none() ? nullptr : find_group(runtime, outer.group_id);
    // For "w_main`tab_1" the mark is at 6: "w_main" is searched globally, and "tab_1", which
    // starts at 7, is looked up in the group of the outer class. A class in a missing group gives
    // none.
    return group ? described_type{outer.group_id, ob_type_reference(runtime, group, name + mark + 1)}
                 : described_type();
}

described_type find_type(COB_THIS* runtime, const char16_t* name) {
    std::uint16_t simple = ot_type_srch(name);
    return simple == no_index ? find_class_type(runtime, name)
                              : described_type{runtime->system_typedef_group_id, simple};
}

slots::counted<OVIClassDef> find_class_definition(OVSession* session, const char16_t* name) {
    OVIClassDef* found = nullptr;
    if (session->runtime()) define_class(session, find_class_type(session->runtime(), name), &found);
    // found is still null when nothing was defined, and the result is then null as well.
    return slots::counted<OVIClassDef>::adopt(found);
}

slots::counted<OVITypeDef> find_type_definition(OVSession* session, const char16_t* name) {
    described_type found = session->runtime() ? find_type(session->runtime(), name) : described_type();
    return found.is_none() ? slots::counted<OVITypeDef>() : define_type(session, found);
}

slots::counted<OVIScriptDef> find_script_definition(OVSession* session, const char16_t* name) {
    COB_THIS* runtime = session->runtime();
    described_type owner;
    if (!runtime) return {};
    const ob_index module = ob_global_func_decl_search(runtime, name, &owner.group_id, &owner.type);
    // Without a declaration found_class() is empty, so the loop below is skipped and null is
    // returned.
    found_class found = module == no_index ? found_class() : find_class(runtime, owner);
    for (std::uint16_t i = 0; found && i < found.record->ext->prototype_count; ++i) {
        const ob_prototype& prototype = found.record->prototypes[i];
        // The owner can have several prototypes; the right one is the function whose module is the
        // one that the search returned. Events are passed over even if the module number matches.
        if (prototype.is_event() || prototype.module_index != module) continue;
        return slots::counted<OVIScriptDef>(
            slots::make<OVScriptDefLocal>(session, described_type{found.group->id, no_index},
                                          described_routine{found.place(), i, prototype.slot}));
    }
    return {};
}

}  // namespace reflection
