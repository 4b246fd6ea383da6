/*
 * Carries a call from a component to a script function and back, in the order take(), run(),
 * write_back(). take() makes a variable of the declared type for each parameter and fills it from
 * the caller's value, run() passes the variables to the object's class, and write_back() converts
 * those by reference back. The steps share arguments_, which is in declared order, while the
 * caller's array is reversed; hence the index cArgs - 1 - i. The destructor frees the variables
 * wherever the call has stopped.
 */
#include "functioncall.h"

#include "com/declaredtype.h"
#include "objecttype.h"
#include "objmgr/nativecalls.h"
#include "objmgr/prototypes.h"
#include "values/assign.h"

namespace comserver {

using automation::is_failure, automation::outcome;

outcome give(const automation::conversion& convert, const value_record& value, VARTYPE type,
             std::u16string_view declared, com::variant& result) {
    outcome done = outcome::ok;
    // Null skips the conversion unless an object is wanted, since a null object has to become an
    // empty reference and not a null value.
    if (!value.is_null() || type == VT_DISPATCH)
        done = convert.to_variant(value, type, automation::misfit::refused_but_null, result);
    else
        result = com::variant::null();
    com::tell_declared_type(result, declared);
    return done;
}

namespace {

// Returns 0 for an array without bounds.
std::uint64_t count_of_items(const objmgr::declared_place& place) {
    // Starts at 1 when there are bounds, else at 0. Bounds 1 to 3 and 0 to 4 give 1 * 3 * 5 = 15.
    // The subtraction is done in 64 bits, so that far bounds don't overflow.
    std::uint64_t count = !place.bounds.empty();
    for (const ob_array_bound& each : place.bounds)
        count *= static_cast<std::uint64_t>(std::int64_t{each.upper} - each.lower + 1);
    return count;
}

// Gives each item the first value of its type.
void begin_items(COB_THIS* session, ob_array& array) {
    for (std::uint32_t i = 0; i < array.size(); ++i)
        ob_array_item_init_callback(session, &array, array_item(&array, i));
}

}  // namespace

outcome take_value(const automation::conversion& convert, const VARIANT& given, ot_refpak* variable) {
    return convert.to_variable(given, variable, automation::surplus::refused, automation::losses::none);
}

function_call::~function_call() {
    for (argument& each : arguments_) {
        // The packet goes first, since it refers to the variable. An argument that make() left
        // half done is freed here too; its records start zeroed.
        rtReferenceArgFree(convert_.session(), &each.packet);
        ot_free_out_node(convert_.session(), &each.variable);
    }
}

// Makes the variable for an argument, with the first value of its type.
bool function_call::make(const ob_prototype_argument& declared, argument& made) const {
    COB_THIS* const session = convert_.session();
    ob_group* const group = called_.routine.group;
    const auto place = objmgr::declared_place::of_parameter(group, declared);
    made.type = type_of(session, place);
    made.by_reference = declared.mode() == pass_reference;
    // A type without an automation counterpart, or a parameter of mode pass_variable, can't be
    // served, so the whole call is refused.
    if (made.type == VT_EMPTY || declared.mode() == pass_variable) return false;
    made.variable = objmgr::null_of_type(session, group, place.type, place.is_array);
    if (place.is_array) {
        // An array counts as present even without items, so the null mark of the new variable is
        // taken away.
        made.variable.flags &= ~value_flag::null;
        // Classes of the system are looked up in the system's group, others in the group of the
        // function.
        const ob_class_hndl items = class_handle(
            is_system_class(place.type) ? session->system_typedef_group_id : group->id, place.type);
        if (!objmgr::make_received_array(session, &made.variable, items,
                                         objmgr::flags_of_received(session, items), place.bounds,
                                         static_cast<std::uint32_t>(count_of_items(place))))
            return false;
        if (!place.bounds.empty()) begin_items(session, *made.variable.pointer<ob_array>());
    }
    // The packet points at `made.variable`, so `made` must already be in its final place when this
    // runs.
    return objmgr::refer_to(session, &made.packet, &made.variable, group->id);
}

// Whether an array has as many items as the parameter's bounds demand.
bool function_call::has_all_items(const VARIANT& given, const ob_prototype_argument& declared) const {
    const auto place = objmgr::declared_place::of_parameter(called_.routine.group, declared);
    const VARIANT value = com::value_in(given);
    // Only the total is compared: for bounds 1 to 3 and 0 to 4 the caller's array needs 15 items.
    // Values that aren't arrays pass here and are left to take_value().
    return place.bounds.empty() || !(value.vt & VT_ARRAY) || !value.parray ||
           com::item_count(*value.parray) == count_of_items(place);
}

outcome function_call::take(const DISPPARAMS& given, std::uint32_t& wrong_argument) {
    const ob_prototype& prototype = called_.routine.prototype();
    const ob_prototype_argument* const declared = objmgr::arguments_of(called_.routine.group, prototype);
    if (given.cArgs != prototype.argument_count()) return outcome::wrong_argument_count;
    for (std::uint32_t i = 0; i < given.cArgs; ++i) {
        // Set before anything can fail, so that it names the culprit. With three arguments the
        // first one declared has place 2.
        wrong_argument = given.cArgs - 1 - i;
        // Added before it is made, so that the destructor also frees an argument that fails.
        argument& made = arguments_.emplace_back();
        if (!make(declared[i], made)) return outcome::argument_unfit;
        const VARIANT& value = given.rgvarg[wrong_argument];
        if (!has_all_items(value, declared[i])) return outcome::argument_unfit;
        // Stored through the packet, which leads to the argument's variable.
        const outcome done = take_value(convert_, value, made.packet.pointer<ot_refpak>());
        if (is_failure(done)) return done;
    }
    return outcome::ok;
}

ob_status function_call::run(OB_OBJECT* object, value_record& result) {
    std::vector<value_record> passed;
    for (argument& each : arguments_) {
        // The record is copied before its bits are cleared below. The routine thus gets the value,
        // and the destructor doesn't free it a second time.
        passed.push_back(each.by_reference ? each.packet : each.variable);
        // The routine frees values that it gets; objects are also held here.
        if (!each.by_reference && !holds_object(each.variable)) each.variable.bits = 0;
    }
    return object->runtime_class->invoke(convert_.session(), object,
                                         {called_.routine.prototype().slot, called_.name.c_str()},
                                         static_cast<std::uint32_t>(passed.size()), passed.data(), &result);
}

outcome function_call::write_back(const DISPPARAMS& given, const com::member& told) {
    outcome first = outcome::ok;
    for (std::uint32_t i = 0; i < given.cArgs; ++i) {
        const VARIANT& variable = given.rgvarg[given.cArgs - 1 - i];
        // Skips parameters by value, and those by reference for which the caller gave a mere value
        // and no variable.
        if (!arguments_[i].by_reference || !(variable.vt & VT_BYREF)) continue;
        com::variant changed;
        const outcome done =
            give(convert_, arguments_[i].variable, arguments_[i].type, told.parameters[i].declared, changed);
        // VT_BYREF | VT_I4 gives VT_I4, the type that the caller's variable can hold.
        const auto wanted = static_cast<VARTYPE>(variable.vt & ~VT_BYREF);
        // Only a variable of any type has room for null.
        const bool fits =
            wanted == VT_VARIANT || (changed.vt != VT_NULL && SUCCEEDED(changed.change_type(wanted)));
        // A value that can't be converted leaves the caller's variable as it was, and the loop
        // goes on with the other arguments.
        if (!is_failure(done) && fits) com::replace(variable, std::move(changed));
        // Keeps the first failure; later results don't replace it.
        if (!is_failure(first)) first = done;
    }
    return first;
}

}  // namespace comserver
