/*
 * Answers questions about one routine from its prototype, and from its script where the code or
 * local variables matter. Only the routine's numbers are kept, and find() looks up the records
 * anew for a question that needs them, so no pointer into loaded data outlives a call. Many
 * getters go through answer(), which handles a null result pointer and a routine that can't be
 * found. The definitions of the return type, arguments and local variables are made on first use
 * and then kept.
 */
#include "scriptdefs.h"

#include "memberlists.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/systemevents.h"
#include "types.h"

using interop::give;
using namespace reflection;

namespace {

// The pool may only be asked for offsets that exist; no_offset marks an absent text.
const char16_t* text_or_empty(const ob_conpool* pool, std::uint32_t offset) {
    return offset == no_offset ? u"" : pool->text(offset);
}

}  // namespace

// Empty as well when the runtime is gone, so callers need no separate test for that.
found_routine OVScriptDefLocal::find() const {
    return runtime() ? find_routine(runtime(), routine_) : found_routine();
}

// Runs the given function only on a routine that was found, and turns what it returns into the
// result: a text becomes a new string object, a bool or a count is cast to the result's type, so
// true becomes 1.
template <typename Result, typename Answer>
OVRESULT OVScriptDefLocal::answer(Result* result, Answer answer) const {
    if (!result) return OVRESULT_FAIL;
    found_routine found = find();
    if (!found) return not_found;
    if constexpr (std::is_same_v<Result, OVIString*>)
        return CreateOVIString(answer(found), result);
    else
        return give(result, static_cast<Result>(answer(found)));
}

OVRESULT OVScriptDefLocal::GetName(OVIString** name) {
    return answer(name, [](const found_routine& found) {
        return objmgr::without_mark(objmgr::name_of(found.owner.group, *found.prototype));
    });
}

OVRESULT OVScriptDefLocal::GetSignature(OVIString** signature) {
    return answer(signature, [](const found_routine& found) {
        return found.owner.group->types->prototype_pool->text(found.prototype->signature);
    });
}

OVRESULT OVScriptDefLocal::GetKind(std::uint32_t* kind) {
    // An event gives 0, any other routine 1.
    return answer(kind, [](const found_routine& found) { return !found.prototype->is_event(); });
}

OVRESULT OVScriptDefLocal::GetReturnType(OVITypeDef** type) {
    found_routine found = find();
    // Kept only once the routine was found, so a call that fails doesn't stop a later one from
    // succeeding.
    if (!return_type_ && found)
        return_type_ = define_type(session_.get(), {found.owner.group->id, found.prototype->return_type});
    return give_definition(type, return_type_.get());
}

bool OVScriptDefLocal::has_result() const {
    found_routine found = find();
    return found && found.prototype->return_type != type_void;
}

// A routine's result is told as a scalar without bounds, whatever the prototype says, so no lookup
// is made.
OVRESULT OVScriptDefLocal::GetReturnCardinality(OVIVariableCardinalityDef** cardinality) {
    return give_definition(cardinality,
                           slots::make<OVVariableCardinalityDefLocal>(session_.get(), owner_group_, OV_SCALAR,
                                                                      std::vector<ov_bounds>()));
}

// Comes from the stored number and needs no open session.
OVRESULT OVScriptDefLocal::GetRoutineID(std::uint16_t* id) { return give(id, routine_.slot); }

// The first line of the code decides between several scripts of the same name.
OVRESULT OVScriptDefLocal::GetSource(OVIString** source) {
    if (!source) return OVRESULT_FAIL;
    found_routine found = find();
    if (!found) return not_found;
    const ob_routine* script = found.script();
    const ob_pcode_blk* code = script ? script->pcode : nullptr;
    std::u16string text;
    // A routine without a script, or whose code has no line table, gives an empty text and not a
    // failure.
    if (code && code->table_count)
        text =
            session_->sources().text_of(runtime(), found.owner.group, *found.prototype, code->table[0].line);
    return CreateOVIString(text.c_str(), source);
}

bool OVScriptDefLocal::is_scripted_by(ob_class_hndl handle) const {
    return ob_does_event_script_exist(runtime(), handle, routine_.slot) != 0;
}

OVRESULT OVScriptDefLocal::GetIsScripted(std::uint32_t* result) {
    return answer(result, [this](const found_routine& found) {
        // Only events can lack a script by this answer; other routines count as scripted without a
        // look at their code.
        if (!found.prototype->is_event()) return true;
        found_class each = find_class(runtime(), owner_);
        // Climbs from owner_, not from the class in routine_.owner, and stops at the first class
        // with a script for the slot. The limit on levels ends the loop even if the ancestors
        // formed a circle.
        for (std::uint32_t level = 0; each && level < deepest_ancestry; ++level) {
            if (is_scripted_by(class_handle(each.place().group_id, each.place().type))) return true;
            each = each.ancestor(runtime());
        }
        return false;
    });
}

OVRESULT OVScriptDefLocal::GetIsLocallyDefined(std::uint32_t* result) {
    return answer(result, [this](const found_routine& found) {
        return !found.prototype->is_event() || is_declared_here();
    });
}

// An event must be both declared here and have a script in its declaring class; for other routines
// the declaration is enough.
OVRESULT OVScriptDefLocal::GetIsLocallyScripted(std::uint32_t* result) {
    return answer(result, [this](const found_routine& found) {
        return is_declared_here() &&
               (!found.prototype->is_event() ||
                is_scripted_by(class_handle(routine_.owner.group_id, routine_.owner.type)));
    });
}

// External and system functions share the field external_name, so the kind decides whose name it
// is. Asked about the wrong kind, this succeeds with an empty text: a system function has no
// external user function.
OVRESULT OVScriptDefLocal::give_external_name(OVIString** name, routine_kind kind) const {
    return answer(name, [kind](const found_routine& found) {
        const ob_prototype& prototype = *found.prototype;
        return prototype.kind() == kind
                   ? text_or_empty(found.owner.group->types->name_pool, prototype.external_name)
                   : u"";
    });
}
OVRESULT OVScriptDefLocal::GetExternalUserFunction(OVIString** name) {
    return give_external_name(name, routine_external);
}
OVRESULT OVScriptDefLocal::GetSystemFunction(OVIString** name) {
    return give_external_name(name, routine_system);
}

OVRESULT OVScriptDefLocal::GetAliasName(OVIString** name) {
    return answer(name, [](const found_routine& found) {
        return text_or_empty(found.owner.group->types->name_pool, found.prototype->alias);
    });
}

OVRESULT OVScriptDefLocal::GetEventIdName(OVIString** name) {
    return answer(name, [](const found_routine& found) {
        const char16_t* event = FN_SysEvtName(found.prototype->token);
        return event ? event : u"";
    });
}

OVRESULT OVScriptDefLocal::GetEventId(std::int32_t* id) {
    return answer(id, [](const found_routine& found) {
        // The number no_index stands for an event without a token and becomes -1; other tokens, 0
        // included, are given unchanged.
        return found.prototype->token == no_index ? -1 : std::int32_t{found.prototype->token};
    });
}

OVRESULT OVScriptDefLocal::GetIsRPCFunction(std::uint32_t* result) {
    return answer(result, [](const found_routine& found) { return found.prototype->kind() == routine_rpc; });
}

OVRESULT OVScriptDefLocal::GetIsExternalEvent(std::uint32_t* result) {
    return answer(result, [](const found_routine& found) {
        return (found.prototype->flags & ob_prototype::external_event) != 0;
    });
}

// Doesn't use answer(), because a routine that can't be found is told as public instead of
// failing. The table translates the access: 0 is told as 1, and 1 as 0.
OVRESULT OVScriptDefLocal::GetAccess(std::uint32_t* access) {
    if (!access) return OVRESULT_FAIL;
    found_routine found = find();
    *access = found ? told_access[found.prototype->access()] : told_access[access_public];
    return access_told;
}

// Makes the definitions of the arguments when they are first needed.
const OVScriptDefLocal::variable_list& OVScriptDefLocal::arguments() {
    // Once the list is known the lookup is skipped and the kept list returned. The flag is set
    // only after a successful lookup, so a failure gives an empty list now and another try later.
    found_routine found = knows_arguments_ ? found_routine() : find();
    if (!found) return arguments_;
    knows_arguments_ = true;
    for (std::uint16_t i = 0; i < found.prototype->argument_count(); ++i)
        arguments_.emplace_back(slots::make<OVVariableDefLocal>(
            session_.get(), owner_, described_variable{OV_ARGUMENT, routine_, i}));
    return arguments_;
}

// The first variables of a script are its arguments, so they are left out.
const OVScriptDefLocal::variable_list& OVScriptDefLocal::locals() {
    found_routine found = knows_locals_ ? found_routine() : find();
    if (!found) return locals_;
    knows_locals_ = true;
    const ob_routine* script = found.script();
    // With two arguments the walk starts at entry 2 and ends at the first index without an entry.
    // For a routine without a script the loop doesn't run, and the empty list is kept.
    for (std::uint32_t i = found.prototype->argument_count(); script; ++i) {
        const ob_lookup_entry* entry = script->locals.entry(i);
        if (!entry) break;
        if (!entry->is_declared() || entry->reference_kind() == 1 || is_internal(script->locals.name(*entry)))
            continue;
        // The index stored is the one in the script's table, not the position in this list. If
        // entry 3 is skipped, entries 2 and 4 become the first two items, and find_variable still
        // finds them by 2 and 4.
        locals_.emplace_back(slots::make<OVVariableDefLocal>(
            session_.get(), owner_,
            described_variable{OV_LOCAL_VARIABLE, routine_, static_cast<std::uint16_t>(i)}));
    }
    return locals_;
}

OVRESULT OVScriptDefLocal::ArgsUpperBound(std::int32_t* count) {
    // Gives the count itself: 2 for two arguments and 0 for none.
    return answer(count, [](const found_routine& found) { return found.prototype->argument_count(); });
}
OVRESULT OVScriptDefLocal::GetArgument(std::int32_t index, OVIVariableDef** argument) {
    return give_item(&arguments(), index, argument);
}
OVRESULT OVScriptDefLocal::GetArgumentList(OVIVariableDefList** list) {
    return give_list(&arguments(), CreateOVIVariableDefList, list);
}
OVRESULT OVScriptDefLocal::LocsUpperBound(std::int32_t* count) {
    // The first call builds the whole list just to count it, since skipped entries can't be told
    // from the table's size.
    return answer(count, [this](const found_routine&) { return locals().size(); });
}
OVRESULT OVScriptDefLocal::GetLocalVariable(std::int32_t index, OVIVariableDef** variable) {
    return give_item(&locals(), index, variable);
}
OVRESULT OVScriptDefLocal::GetLocalVariableList(OVIVariableDefList** list) {
    return give_list(&locals(), CreateOVIVariableDefList, list);
}

OVRESULT OVScriptDefLocal::GetThrownExceptionCount(std::int32_t* count) {
    return answer(count, [](const found_routine& found) { return found.prototype->throws_count(); });
}

OVRESULT OVScriptDefLocal::GetThrownException(std::int32_t index, OVIClassDef** exception) {
    if (!exception) return OVRESULT_FAIL;
    *exception = nullptr;
    found_routine found = find();
    // The cast lets one comparison catch negative indexes too: -1 becomes 4294967295, which is
    // beyond any count. The list of classes may be read only after this test.
    if (!found || static_cast<std::uint32_t>(index) >= found.prototype->throws_count()) return not_found;
    const ob_group* group = found.owner.group;
    auto* classes =
        reinterpret_cast<const std::uint16_t*>(group->types->name_pool->item(found.prototype->throws));
    return define_class(session_.get(), {group->id, classes[index]}, exception);
}

// The properties are searched by the declaring class and the slot, not by the prototype's index.
// Null covers both a missing routine and one without a property set.
const OB_PROPERTY_LIST* OVScriptDefLocal::properties() const {
    found_routine found = find();
    return found ? list_of(ob_find_routine_property_set(runtime(), found.owner.group,
                                                        found.owner.place().type, routine_.slot, 0))
                 : nullptr;
}
