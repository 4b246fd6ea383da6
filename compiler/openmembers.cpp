// Members of objects whose class looks them up when the program runs: `player.pause()`, `o.title = "New"`,
// `o.cells[2, 3]`. Reading and assigning them calls functions of the class; calls go by name
// (objmgr/openclasses.h).
//
// All results are of type any. If such a result is an object, its members can be used at once, as in
// `o.sheets.item(2).title`. Members of a variable of type any can't: nothing tells that its class is open.
#include "objmgr/openclasses.h"

#include "constants.h"
#include "script.h"

namespace quillon {

// Whether the object may have members that its class does not declare. It must be analysed before.
bool script_compiler::is_open(expression* object) {
    if (object->type.is(type_any)) {
        const auto* call = when<call_use>(object);
        if (!call) call = reader_behind(object);
        return call && call->sought;
    }
    return object->type.is_object() && !is_enumeration(unit_, object->type) &&
           find_open_class(session_, class_handle(unit_.group->id, object->type.code));
}

call_use* script_compiler::seek(std::uint32_t line, expression* object, const name* member) {
    call_use* call = make_call(line, object, u"getproperty");
    call->sought = member;
    call->arguments = unit_.memory.keep(
        std::vector<expression*>{make_literal(unit_, line, {type_string}, 0, member->c_str())});
    return call;
}

call_use* script_compiler::seek_item(const item_use& use, const call_use& whole) {
    call_use* call = seek(use.line, whole.object, whole.sought);
    call->word = unit_.names.find(u"getpropertyitem");
    std::vector<expression*> arguments = passed_subscripts(unit_, use);
    arguments.insert(arguments.begin(), call->arguments[0]);
    call->arguments = unit_.memory.keep(arguments);
    return call;
}

// Computes the object and the subscripts once, for a member that is read and then written.
void script_compiler::settle_parts(call_use& reader) {
    if (may_call(*reader.object)) reader.object = settle(reader.object, reader.object->type);
    if (reader.arguments.size() > 1)
        for (expression*& each : as<list_use>(*reader.arguments.back()).items)
            if (may_call(*each)) each = settle(each, {type_long});
}

// Tells the called function that its result is not used.
void script_compiler::call_as_statement(expression* value) {
    auto* call = when<call_use>(value);
    if (!call || !call->sought || has_failed_) return;
    std::vector<expression*> arguments(call->arguments.begin(), call->arguments.end());
    const literal* item = find_item(unit_, call->line, unit_.names.find(u"asstatement"));
    arguments.push_back(unit_.memory.make<literal>(*item));
    call->arguments = unit_.memory.keep(arguments);
}

}  // namespace quillon
