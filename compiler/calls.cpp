// Finds the routine that a call means, and writes the code that calls it.
//
// A name without an object is looked up in the script's own class, in the objects that contain its own, among
// the global functions, among the system functions, and last in the object that is the first argument.
#include "objmgr/calls.h"

#include <set>

#include "constants.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/variables.h"
#include "script.h"
#include "systemtypes/functions.h"
#include "systemtypes/ole.h"

namespace quillon {

namespace {

constexpr ob_class_id system_functions = system_type::systemfunctions::id;

bool is_of_system(const call_target& target) {
    return target.kind == call_target::of_class && target.class_id == system_functions;
}

bool is_lendable(std::uint16_t type) {
    return type == type_string || type == type_blob || type == type_date || type == type_time ||
           type == type_datetime;
}

}  // namespace

// Where a function returns the array, lets LowerBound and UpperBound call functions that return only the
// bounds.
void script_compiler::count_without_array(call_use& use) {
    const bool is_upper = use.word->text == u"upperbound";
    if (use.object || use.ancestor || use.is_event || use.is_posted || use.arguments.empty() ||
        !(is_upper || use.word->text == u"lowerbound"))
        return;
    if (!when<name_use>(use.arguments[0]) && !when<member_use>(use.arguments[0])) return;
    analyse(use.arguments[0]);
    const call_use* whole = reader_behind(use.arguments[0]);
    if (!whole || !whole->bounds[is_upper]) return;
    use.word = whole->bounds[is_upper];
    use.object = whole->object;
    use.arguments = use.arguments.subspan(1);
}

value_type script_compiler::analyse_call(call_use& use) {
    count_without_array(use);
    if (use.object && !analyse_callee(use)) return {};
    if (use.hands_on) hand_on_parameters(use);
    std::vector<ob_given_argument> arguments;
    bool is_whole = true;
    for (expression* each : use.arguments) {
        value_type type = analyse(each);
        bool is_null = each->kind == expression_kind::literal && as<literal>(*each).is_null;
        is_whole = is_whole && (type.code != type_void || is_null);
        if (type.code == type_void && !is_null) fail(each->line, message::no_value_here);
        auto flags = static_cast<std::uint16_t>(type.is_array | (is_variable(*each) ? 2 : 0));
        arguments.push_back({type.code, is_class_type(type.code) ? unit_.group->id : no_index, flags,
                             static_cast<std::uint32_t>(type.bounds.size()), type.bounds.data()});
    }
    use.target = is_whole ? find_target(use, arguments) : nullptr;
    if (!use.target) return {};
    check_arguments(use);
    if (is_of_system(*use.target) && !use.is_posted) {
        use.known = constant_of(scope_, use);
        if (!use.known) use.known = date_everywhere(scope_, use);
    }
    return use.is_posted ? value_type{} : use.target->result;
}

bool script_compiler::analyse_callee(call_use& use) {
    value_type object = analyse(use.object);
    if (object.is(type_any) && !use.is_posted && is_open(use.object)) {
        use.is_dynamic = true;
        if (!use.sought) use.sought = use.word;
    }
    if (object.is(type_any) ? use.is_dynamic : object.is_object() && !is_enumeration(unit_, object))
        return true;
    if (object.code == type_void)
        fail(use.line, message::no_value_here);
    else if (object.is(type_any))
        fail(use.line, message::class_not_known, {use.word->text});
    else
        refuse_member(use.line, object);
    return false;
}

// Passes on the parameters of the script, which are its first variables.
void script_compiler::hand_on_parameters(call_use& use) {
    if (!script_.source->is_event || script_.source->word != use.word) return;
    std::vector<expression*> own;
    for (std::size_t i = 0; i < std::min(script_.parameters.size(), locals_.size()); ++i)
        own.push_back(make_name(use.line, locals_[i].word));
    use.arguments = unit_.memory.keep(own);
}

const call_target* script_compiler::find_ancestor_target(const call_use& use,
                                                         std::span<const ob_given_argument> arguments) {
    const ob_class_id ancestor = ancestor_named(use);
    if (ancestor == no_class) return nullptr;
    std::uint32_t status = proto_found;
    call_target* target = search_class(use, unit_.group, ancestor, arguments, &status);
    if (target) {
        target->class_id = ancestor;
        if (use.is_event) target->kind = call_target::of_ancestor;
    } else if (status == proto_no_name) {
        fail(use.line, message::no_ancestor_script, {use.word->text});
    } else {
        tell_failure(use, status);
    }
    return target;
}

const call_target* script_compiler::find_target(call_use& use, std::span<const ob_given_argument> arguments) {
    bool is_own =
        !use.object || (when<object_use>(use.object) && as<object_use>(*use.object).word == word::this_);
    if (use.ancestor && (!is_own || use.is_dynamic || (use.is_posted && use.is_event))) {
        fail(use.line, message::ancestor_of_other);
        return nullptr;
    }
    if (use.is_dynamic) return dynamic_target(use);
    namesakes_.clear();
    if (use.ancestor) return find_ancestor_target(use, arguments);
    std::uint32_t status = proto_found, found = proto_found;
    if (use.object) {
        const call_target* target = search_class(use, unit_.group, use.object->type.code, arguments, &status);
        if (!target && status == proto_no_name && !use.is_event && !use.is_posted && is_open(use.object)) {
            use.is_dynamic = true;
            use.sought = use.word;
            return dynamic_target(use);
        }
        if (!target) tell_failure(use, status);
        return target;
    }
    bool has_object = owner_.system_class != system_type::function_object::id;
    if (has_object)
        if (const call_target* target = search_class(use, unit_.group, owner_.id, arguments, &status))
            return target;
    if (!use.is_event) {
        if (const call_target* target = search_around(use, arguments, &status)) return target;
        if (const call_target* target = search_function(use, arguments, &status)) return target;
    }
    if (!use.arguments.empty() && use.arguments[0]->type.is_object() &&
        !is_enumeration(unit_, use.arguments[0]->type)) {
        ob_class_id first = use.arguments[0]->type.code;
        if (const call_target* target = search_class(use, unit_.group, first, arguments.subspan(1), &found)) {
            use.object = use.arguments[0];
            use.arguments = use.arguments.subspan(1);
            return target;
        }
        status = ob_proto_error_upgrade(session_, status, found);
    }
    tell_failure(use, status);
    return nullptr;
}

// Searches the objects that contain the script's own one. Only functions written in Quillon count: one of the
// system is meant for the own object, or for an argument.
const call_target* script_compiler::search_around(call_use& use, std::span<const ob_given_argument> arguments,
                                                  std::uint32_t* status) {
    for (std::uint16_t levels = 1;; ++levels) {
        const ob_class_id outer = outer_class(levels);
        if (outer == no_class) return nullptr;
        const call_target* target = search_class(use, unit_.group, outer, arguments, status);
        if (!target || target->looks_at_types) continue;
        auto* object = make_expression<object_use>(unit_.memory, use.line);
        object->type = {outer};
        object->word = word::parent_;
        object->levels = levels;
        use.object = object;
        return target;
    }
}

// The routine is found when the program runs, so the arguments are passed as they are.
const call_target* script_compiler::dynamic_target(const call_use&) {
    auto* target = unit_.memory.make<call_target>();
    target->result = {type_any};
    return target;
}

ob_class_id script_compiler::ancestor_named(const call_use& use) {
    ob_class_id direct = owner_.record->ext->ancestor;
    if (use.ancestor->meaning == word::super_) return direct;
    ob_class_id named = find_type(unit_, {use.ancestor, nullptr, use.line, -1});
    if (named != no_class && named != owner_.id &&
        relation_of(unit_, owner_.id, named) == object_relation::fits)
        return named;
    fail(use.line, message::ancestor_unknown, {use.ancestor->text});
    return no_class;
}

// Finds the routine of a class that fits the call. Null when there is none; `status` then tells why.
call_target* script_compiler::search_class(const call_use& use, ob_group* group, ob_class_id class_id,
                                           std::span<const ob_given_argument> arguments,
                                           std::uint32_t* status) {
    if (ob_class_indirect(session_, &group, &class_id) != 1) return nullptr;
    const ob_class_hndl asked = class_handle(group->id, class_id);
    const std::uint32_t situation =
        ob_get_proto_access_type(session_, unit_.group, owner_.id, group, class_id);
    const ob_routine_search search{group,     class_id, use.word->c_str(), use.is_event, arguments,
                                   situation, true};
    ob_found_routine found;
    if (!ob_find_called_routine(session_, &search, &found)) {
        *status = ob_proto_error_upgrade(session_, *status, found.status);
        if (found.status != proto_no_name) namesakes_.push_back(asked);
        return nullptr;
    }
    const ob_prototype& chosen = *found.routine->prototype;
    auto* target = unit_.memory.make<call_target>();
    target->slot = found.slot;
    target->function = chosen.module_index;
    target->looks_at_types = found.group == session_->system_typedef_group && !use.is_event;
    target->only_computes = chosen.only_computes();
    target->result = result_of(unit_, found.group, chosen);
    target->parameters = unit_.memory.keep(parameters_of(unit_, found.group, chosen));
    return target;
}

// Caches what it finds, and that it finds nothing, since searching the libraries takes time.
const name_scope::global_function& script_compiler::find_global_function(const name* word) {
    auto [known, is_new] = scope_.functions.try_emplace(word);
    name_scope::global_function& found = known->second;
    if (!is_new) return found;
    std::u16string entry;
    for (std::size_t i = 0; found.module == no_index && i <= unit_.namespaces.size(); ++i) {
        entry = i ? std::u16string(unit_.namespaces[i - 1]->text) + u"::" + word->c_str() : word->c_str();
        found.module = ob_global_func_decl_search(session_, entry.c_str(), &found.group_id, &found.class_id);
    }
    if (found.module == no_index) return found;
    // The class needs a routine entry for each global function that its scripts call.
    ob_index symbol =
        ob_add_glbsym_func(session_, unit_.group, entry.c_str(), 0, found.class_id, found.module);
    std::uint32_t duplicate;
    found.reference = ob_rout_declare(session_, unit_.group, owner_.record, word->c_str(), nullptr, 0,
                                      routine_global_reference, no_index, symbol, nullptr,
                                      unit_.group->subpool, 0, &duplicate);
    return found;
}

// Searches the global function that is being compiled, then all others, then the system functions.
const call_target* script_compiler::search_function(call_use& use,
                                                    std::span<const ob_given_argument> arguments,
                                                    std::uint32_t* status) {
    auto search = [&](ob_group* group, ob_class_id class_id) {
        call_target* target = group ? search_class(use, group, class_id, arguments, status) : nullptr;
        if (!target) return target;
        target->kind = call_target::of_class;
        target->class_id = class_id;
        return target;
    };
    if (owner_.system_class == system_type::function_object::id && use.word == owner_.source->word) {
        if (const call_target* own = search(unit_.group, owner_.id)) return own;
    } else if (const auto& global = find_global_function(use.word); global.module != no_index) {
        if (call_target* target = search(find_group(session_, global.group_id), global.class_id)) {
            target->function = global.reference;
            return target;
        }
    }
    if (const call_target* inlined = find_inlined(use)) return inlined;
    call_target* target = search(unit_.group, system_functions);
    if (target) target->function = 0;
    return target;
}

void script_compiler::tell_signatures(const call_use& use) {
    std::u16string wanted;
    for (ob_class_hndl each : namesakes_) {
        for (auto [group, prototype] : routines_named(unit_, each, use.word, use.is_event)) {
            std::u16string signature = text_of(unit_, named_parameters(unit_, group, *prototype));
            if (wanted.find(signature) == wanted.npos) wanted += (wanted.empty() ? u"" : u" or ") + signature;
        }
    }
    std::vector<declared_parameter> given;
    for (const expression* each : use.arguments) given.push_back({nullptr, each->type, pass_value});
    fail(use.line, message::other_arguments, {use.word->text, wanted, text_of(unit_, given)});
}

// Returns the type that the first unsuitable `ref` argument should have; several types when routines of the
// same name differ.
std::u16string script_compiler::wanted_variable(const call_use& use) {
    const auto takes = [this](const declared_parameter& parameter, const value_type& given) {
        const value_type& type = parameter.type;
        if (parameter.mode != pass_reference) return true;
        if (type.is_array != given.is_array) return false;
        return type.code == given.code ||
               (!type.is_array && relation_of(unit_, given.code, type.code) == object_relation::fits);
    };
    std::set<std::u16string> wanted;
    for (ob_class_hndl each : namesakes_)
        for (auto [group, prototype] : routines_named(unit_, each, use.word, use.is_event)) {
            const std::vector<declared_parameter> parameters = named_parameters(unit_, group, *prototype);
            const std::size_t count = std::min(parameters.size(), use.arguments.size());
            std::size_t at = 0;
            while (at < count && takes(parameters[at], use.arguments[at]->type)) ++at;
            if (at < count) wanted.insert(text_of(unit_, parameters[at].type));
        }
    std::u16string all;
    for (const std::u16string& each : wanted) all += (all.empty() ? u"" : u" or ") + each;
    return all;
}

void script_compiler::tell_failure(const call_use& use, std::uint32_t status) {
    const std::u16string_view word = use.word->text;
    switch (status) {
        case proto_argument_count:
        case proto_argument_type: return tell_signatures(use);
        case proto_not_accessible: return fail(use.line, message::member_hidden, {word});
        case proto_not_by_reference: return fail(use.line, message::needs_variable, {word});
        case proto_reference_type:
        case proto_reference_ancestor:
            return fail(use.line, message::reference_type, {word, wanted_variable(use)});
        case proto_ambiguous: return fail(use.line, message::ambiguous_call, {word});
        case proto_conflict: return fail(use.line, message::ancestor_conflict, {word});
        default: break;
    }
    std::uint16_t slot;
    ob_class_hndl asked = class_handle(unit_.group->id, use.object ? use.object->type.code : owner_.id);
    ob_get_event_token_id(session_, asked, use.word->c_str(), &slot);
    if (!use.is_event && slot != no_index)
        fail(use.line, message::event_by_function, {word, word});
    else if (scope_.find_field(use.line, class_of(asked), use.word).is_known)
        fail(use.line, message::field_called, {word});
    else if (use.object)
        fail(use.line, message::unknown_member, {text_of(unit_, use.object->type), word});
    else
        fail(use.line, use.is_event ? message::unknown_event : message::unknown_function, {word});
}

// Reports missing parentheses if the unknown variable is a function.
void script_compiler::tell_missing_parentheses(std::uint32_t line, expression* object, const name* word) {
    call_use& call = *make_call(line, object, word->text);
    std::uint32_t status = proto_found;
    const ob_class_id asked = object ? object->type.code : owner_.id;
    bool is_routine = search_class(call, unit_.group, asked, {}, &status);
    is_routine = is_routine || (!object && search_function(call, {}, &status));
    if (is_routine || status == proto_argument_count)
        fail(line, message::written_otherwise, {word->text, std::u16string(word->text) + u"(...)"});
}

// Refuses arrays, objects and items of enumerations for functions such as String, which take any type but
// return an empty text or 0 for these. Only an OLE object has a text.
void script_compiler::check_simple_value(const call_use& use) {
    struct converter {
        std::u16string_view word;
        std::size_t argument = 0;
    };
    constexpr converter converters[] = {
        {u"string"}, {u"integer"}, {u"long"}, {u"longlong"}, {u"byte"},     {u"real"},         {u"double"},
        {u"dec"},    {u"char"},    {u"date"}, {u"time"},     {u"datetime"}, {u"messagebox", 1}};
    const converter* found = std::ranges::find(converters, use.word->text, &converter::word);
    if (found == std::end(converters) || found->argument >= use.arguments.size()) return;
    const value_type& type = use.arguments[found->argument]->type;
    if (!type.is_array && !is_class_type(type.code)) return;
    bool has_text = found == converters && !type.is_array &&
                    relation_of(unit_, type.code, system_type::oleobject::id) != object_relation::none;
    if (!has_text) fail(use.line, message::not_a_simple_value, {use.word->text, text_of(unit_, type)});
}

void script_compiler::check_arguments(call_use& use) {
    const call_target& target = *use.target;
    if (is_of_system(target)) check_simple_value(use);
    for (std::size_t i = 0; i < use.arguments.size(); ++i) {
        expression* argument = use.arguments[i];
        if (i >= target.parameters.size() || target.parameters[i].mode == pass_variable) continue;
        const declared_parameter& parameter = target.parameters[i];
        if (parameter.mode != pass_reference) {
            if (argument->kind == expression_kind::list) check_as(*argument, parameter.type);
            continue;
        }
        if (use.is_posted) fail(use.line, message::posted_reference);
        check_changeable(*argument);
        // An `any` fits each type in the search, but the routine would store its parameter's type in it.
        bool is_alike = (argument->type.code == type_any) == (parameter.type.code == type_any) &&
                        argument->type.is_array == parameter.type.is_array;
        bool takes_all =
            parameter.type.is(type_any) && (target.looks_at_types || target.kind == call_target::inlined);
        if (!is_alike && !takes_all)
            fail(use.line, message::reference_type, {use.word->text, text_of(unit_, parameter.type)});
    }
}

// An argument that is passed by value belongs to the routine that is called. One that is passed read-only may
// stay in a variable, as long as no other argument changes that before the call.
std::vector<script_compiler::release> script_compiler::emit_arguments(const call_use& use) {
    const call_target& target = *use.target;
    std::vector<release> releases;
    std::size_t count = use.arguments.size();
    for (std::size_t i = 0; i < count; ++i) {
        const expression& argument = *use.arguments[i];
        bool is_listed = i >= target.parameters.size() || target.parameters[i].mode == pass_variable;
        if (is_listed) {
            emit_owned(argument, argument.type.code == type_void ? value_type{type_any} : argument.type);
            continue;
        }
        const declared_parameter& parameter = target.parameters[i];
        auto depth = static_cast<std::uint16_t>(count - i);
        bool is_alone =
            std::none_of(use.arguments.begin() + static_cast<std::ptrdiff_t>(i) + 1, use.arguments.end(),
                         [&](const expression* each) { return may_be_changed_by(*each, argument); });
        // A system function changes no text, blob or date that it is given, so it needs no copy.
        const value_type& passed = parameter.type.is(type_any) ? argument.type : parameter.type;
        bool is_lent = is_alone && is_of_system(target) && !use.is_posted && !passed.is_array &&
                       is_lendable(passed.code);
        if (parameter.mode == pass_reference) {
            if (emit_reference(argument)) releases.push_back({op_free_ref_pak_n, depth});
        } else if (needs_class_check(argument.type, parameter.type)) {
            emit_checked(use.arguments[i], parameter.type);
        } else if (parameter.mode == pass_readonly && is_alone) {
            if (emit_as(argument, parameter.type) == holding::owned)
                releases.push_back({op_free_node_n, depth});
        } else if (parameter.mode != pass_readonly && is_lent) {
            emit_as(argument, parameter.type);
        } else {
            emit_owned(argument, parameter.type);
            if (parameter.mode == pass_readonly && held_in_variable(parameter.type) == holding::shared)
                releases.push_back({op_free_node_n, depth});
        }
    }
    return releases;
}

// Whether a call by name gets a reference to the argument, in case the parameter is a `ref`.
bool script_compiler::is_lent_by_name(const expression& argument) {
    if (!is_variable(argument) || (argument.kind == expression_kind::item && may_call(argument)))
        return false;
    const variable_place* place = place_in(argument).first;
    return place && !place->is_read_only;
}

// Passes references to variables. The engine reads their values where a parameter is no `ref`.
std::vector<script_compiler::release> script_compiler::emit_dynamic_arguments(const call_use& use) {
    std::vector<release> releases;
    auto depth = static_cast<std::uint16_t>(use.arguments.size());
    for (expression* argument : use.arguments) {
        const value_type& type = argument->type;
        if (!use.is_posted && is_lent_by_name(*argument)) {
            // An item is read first, which fails when it is not there: referring to it would make it.
            if (argument->kind == expression_kind::item) {
                emit(*argument);
                code_.emit(op_lvalue_expr);
            }
            if (emit_reference(*argument)) releases.push_back({op_free_ref_pak_n, depth});
        } else {
            bool goes_as_any = type.code == type_void || is_enumeration(unit_, type);
            emit_owned(*argument, goes_as_any ? value_type{type_any} : type);
        }
        --depth;
    }
    return releases;
}

// Some types of results have opcodes of their own.
opcode script_compiler::call_opcode(const call_target& target) const {
    bool of_class = target.kind == call_target::of_class;
    if (!target.result.is_array) {
        switch (target.result.code) {
            case type_double: return of_class ? op_class_call_double : op_dotfunccall_double;
            case type_longlong: return of_class ? op_class_call_longlong : op_dotfunccall_longlong;
            case type_decimal: return of_class ? op_class_call_dec : op_dotfunccall_dec;
            case type_any: return of_class ? op_class_call_any : op_dotfunccall_any;
            default: break;
        }
    }
    return of_class ? op_class_call : op_dotfunccall;
}

std::uint32_t script_compiler::describe_call(const call_target& target, const name* word) {
    struct {
        std::uint16_t slot, class_id;
        std::uint32_t name;
    } descriptor{target.slot, target.class_id, keep_text(word->text)};
    return keep_constant(&descriptor, sizeof descriptor);
}

holding script_compiler::emit_call(const call_use& use) {
    if (use.known) return emit_literal(*use.known, use.type);
    const call_target& target = *use.target;
    if (target.kind == call_target::inlined) return emit_inlined(use);
    auto count = static_cast<std::uint16_t>(use.arguments.size()), below = std::uint16_t{0};
    if (target.kind == call_target::of_object) {
        emit_object(use.object, 0);
        if (use.object && use.object->type.is(type_any)) convert_any({system_type::kernobject::id});
        below = 1;
    }
    std::vector<release> releases = use.is_dynamic ? emit_dynamic_arguments(use) : emit_arguments(use);
    if (target.kind == call_target::of_class) {
        code_.emit(op_push_func_class, {target.function, target.class_id});
        code_.emit(call_opcode(target), {target.slot, count, std::uint16_t{use.is_posted}});
    } else if (target.kind == call_target::of_ancestor) {
        code_.emit(op_eventcall, {target.slot, count, target.class_id, 0, 0});
    } else {
        auto flags =
            static_cast<std::uint16_t>((use.is_posted ? call_posted : 0) |
                                       (use.is_dynamic ? call_by_name : 0) | (use.is_event ? call_event : 0));
        code_.emit_wide(call_opcode(target), describe_call(target, use.word), {count, flags});
    }
    for (const release& each : releases) code_.emit(each.code, {each.depth});
    code_.emit(op_pop_n_times, {static_cast<std::uint16_t>(count + below)});
    return held_in_variable(target.result) == holding::plain ? holding::plain : holding::owned;
}

}  // namespace quillon
