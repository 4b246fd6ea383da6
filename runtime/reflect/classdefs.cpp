/*
 * Answers questions about a class from its stored type, looking the class up when a question comes
 * and keeping no result in the definition. Variables, routines and nested classes go through
 * known(), which takes the list from the session's cache or has it collected first. Counts, single
 * items and whole lists are all served from that cached list. FindMatchingFunction first resolves
 * the call by name and argument types, then picks the definition of the result from the routine
 * list.
 */
#include "classdefs.h"

#include "argumenttypes.h"
#include "memberlists.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/prototypes.h"

using interop::give;
using namespace reflection;

// Gives an empty result without a runtime, so callers need to test only the class and not the
// runtime as well.
found_class OVClassDefLocal::find() const { return runtime() ? find_class(runtime(), type_) : found_class(); }

// Making a list may load groups, which drops the cached lists. So the place for it is looked up again.
template <typename List>
const List* OVClassDefLocal::known(std::optional<List> class_members::*part,
                                   std::optional<List> (*collect)(OVSession*, const found_class&)) const {
    found_class described = find();
    if (!described) return nullptr;
    ob_class_hndl handle = class_handle(described.place().group_id, described.place().type);
    // The key comes from the place where the class was found, so all definitions that lead to this
    // place share one entry.
    std::optional<List>* kept = &(session_->members_of(handle).*part);
    // An empty list counts as made. A failed collection leaves the entry unset, so the next call
    // tries again.
    if (!*kept) {
        std::optional<List> made = collect(session_.get(), described);
        kept = &(session_->members_of(handle).*part);
        *kept = std::move(made);
    }
    // The pointer leads into the session's cache. It must be used before anything that could load
    // a group, as that drops the list.
    return *kept ? &**kept : nullptr;
}

const variable_list* OVClassDefLocal::variables() const {
    return known(&class_members::variables, collect_variables);
}
const routine_list* OVClassDefLocal::routines() const {
    return known(&class_members::routines, collect_routines);
}
const class_list* OVClassDefLocal::nested_classes() const {
    return known(&class_members::nested_classes, collect_nested_classes);
}

OVRESULT OVClassDefLocal::GetAncestor(OVIClassDef** ancestor) {
    found_class described = find();
    // A class that can't be found and one without an ancestor both lead to a null definition.
    found_class found = described ? described.ancestor(runtime()) : found_class();
    return give_definition(ancestor,
                           found ? slots::make<OVClassDefLocal>(session_.get(), found.place()) : nullptr);
}
OVRESULT OVClassDefLocal::GetWithInClass(OVIClassDef** enclosing) {
    found_class described = find();
    found_class found = described ? described.enclosing(runtime()) : found_class();
    return give_definition(enclosing,
                           found ? slots::make<OVClassDefLocal>(session_.get(), found.place()) : nullptr);
}

OVRESULT OVClassDefLocal::GetIsAutoinstantiate(std::uint32_t* answer) {
    found_class described = find();
    return described ? give(answer, std::uint32_t{described.record->header->is_autoinstantiated()})
                     : not_found;
}

OVRESULT OVClassDefLocal::GetNestedClass(std::uint32_t index, OVIClassDef** nested) {
    return give_item(nested_classes(), index, nested);
}
OVRESULT OVClassDefLocal::GetNestedClassList(OVIClassDefList** nested) {
    return give_list(nested_classes(), CreateOVIClassDefList, nested);
}
OVRESULT OVClassDefLocal::GetNumNstClasses(std::uint32_t* count) {
    return give_count(nested_classes(), count);
}

OVRESULT OVClassDefLocal::GetVariable(std::uint32_t index, OVIVariableDef** variable) {
    return give_item(variables(), index, variable);
}
OVRESULT OVClassDefLocal::GetVariableList(OVIVariableDefList** list) {
    return give_list(variables(), CreateOVIVariableDefList, list);
}
OVRESULT OVClassDefLocal::GetNumVariables(std::uint32_t* count) { return give_count(variables(), count); }

OVRESULT OVClassDefLocal::GetRoutine(std::uint32_t index, OVIScriptDef** routine) {
    return give_item(routines(), index, routine);
}
OVRESULT OVClassDefLocal::GetRoutineList(OVIScriptDefList** list) {
    return give_list(routines(), CreateOVIScriptDefList, list);
}
OVRESULT OVClassDefLocal::GetNumScripts(std::uint32_t* count) { return give_count(routines(), count); }

// Succeeds with a null function when there is none.
OVRESULT OVClassDefLocal::FindMatchingFunction(OVIString* name, OVIString** argument_types,
                                               std::uint32_t count, OVIScriptDef** function) {
    const char16_t* wanted = interop::text_of(name);
    // The array of types may be null only when the count is 0.
    if (!function || !wanted || (count && !argument_types)) return OVRESULT_FAIL;
    *function = nullptr;
    found_class described = find();
    // From here on, a class that can't be found or a text that is no type counts as "no match" and
    // succeeds with null. Only a missing or unreadable argument string is a failure.
    if (!described) return 0;
    argument_types_given given(runtime(), described);
    for (std::uint32_t i = 0; i < count; ++i) {
        const char16_t* text = nullptr;
        if (!argument_types[i] || argument_types[i]->GetString(&text) < 0) return OVRESULT_FAIL;
        if (!text || !given.add(text)) return 0;
    }
    std::optional<described_routine> found = given.find(wanted);
    const routine_list* all = found ? routines() : nullptr;
    if (!all) return 0;
    // The comparison is by routine and not by name, since overloaded functions share a name. The
    // caller gets the same definition that the routine list holds.
    for (const auto& each : *all)
        if (each->routine() == *found) return give_definition(function, each.get());
    return 0;
}

// Gives the text of the library's entry <class>.bin; an empty text when there is none.
OVRESULT OVClassDefLocal::GetBinEntryText(OVIString** text) {
    if (!text) return OVRESULT_FAIL;
    if (!runtime()) return not_found;
    const type_questions questions(runtime(), type_);
    std::optional<std::u16string> library = questions.library(), name = questions.name();
    if (!library || !name) return not_found;
    // A class w_main is looked up as w_main.bin. The library stays open in `opened` until the text
    // has been read.
    const libraries::open_library opened = libraries::open(library->c_str(), SHR_LIB_READ);
    return CreateOVIString(libraries::text_of(opened.get(), (*name + u".bin").c_str()).c_str(), text);
}

// Returns null when the class can't be found, so callers must allow for that.
const OB_PROPERTY_LIST* OVClassDefLocal::properties() const {
    found_class described = find();
    return described
               ? list_of(ob_find_class_property_entry(runtime(), described.group, described.place().type, 0))
               : nullptr;
}

// The definition is made for the place where the class was found, not for the type passed in.
// Without a runtime or a matching class, a null definition is given.
OVRESULT reflection::define_class(OVSession* session, described_type type, OVIClassDef** definition) {
    found_class found = session->runtime() ? find_class(session->runtime(), type) : found_class();
    return give_definition(definition,
                           found ? slots::make<OVClassDefLocal>(session, found.place()) : nullptr);
}
