/*
 * Declares one function or event of a class: a prototype in the group and, where needed, a routine
 * linked to it. The parameters and the result come from a system event, from the event of an
 * ancestor or from the source itself. An event script may then rename the parameters and refine
 * the result, before everything is packed into a prototype declaration. Functions are compared
 * with inherited ones first, and a conflict ends the work before anything is added to the class.
 * Routines with a script are appended to the scripts of the class.
 */
#include "declareroutine.h"

#include "app/app.h"
#include "objmgr/objects.h"
#include "objmgr/prototypes.h"
#include "objmgr/systemevents.h"
#include "objmgr/variables.h"
#include "systemtypes/base.h"

namespace quillon {

namespace {

class routine_declaration {
  public:
    routine_declaration(unit& unit, name_scope& scope, declared_class& made)
        : unit_(unit), session_(unit.session), scope_(scope), made_(made) {}

    // script_source is null for a routine without a script here. It is the same object as source
    // when the script itself is the declaration, and another one when a separate prototype
    // declares the event.
    void run(const routine& source, const routine* script_source) {
        declared_script script{script_source ? script_source : &source, {}, {}};
        ob_prototype_declaration prototype{source.word->c_str(), source.is_event};
        // A system event named in the source goes before an inherited one. If it is unknown, that
        // is reported and the declaration goes on with the parameters that the source gives.
        bool is_told = source.system_event
                           ? take_system_event(source, script, prototype)
                           : source.is_event && take_inherited_event(source, script, prototype);
        // A script without parameters and result belongs to an event that is declared elsewhere.
        bool is_bare = script_source == &source && source.is_event && !source.has_parentheses &&
                       !source.result.word && !source.system_event;
        if (!is_told && is_bare)
            return fail(source.line, message::script_for_unknown_event,
                        {made_.source->word->text, source.word->text});
        if (!is_told) {
            script.parameters = parameters_of(source);
            if (source.result.word) script.result = type_of(unit_, source.result, source.returns_array);
        }
        // Functions skip this, since their names and result were read from the source itself.
        if (source.is_event) {
            take_names(*script.source, script);
            take_result(*script.source, script);
        }
        std::vector<ob_prototype_argument> arguments;
        for (const declared_parameter& each : script.parameters) arguments.push_back(argument_of(each));
        std::vector<std::uint16_t> throws = thrown_by(source);
        prototype.return_type = script.result.code;
        prototype.returns_array = script.result.is_array;
        // The prototype points into the local vectors arguments and throws, so both must stay
        // alive and unchanged until add() returns.
        prototype.arguments = arguments.data();
        prototype.argument_count = static_cast<std::uint32_t>(arguments.size());
        prototype.access = source.access;
        prototype.declared = true;
        prototype.throws = throws.data();
        prototype.throws_count = static_cast<std::uint32_t>(throws.size());
        // A routine with a script keeps the default kind, so external names and libraries count
        // only without one.
        if (!script_source) set_kind(source, prototype);
        // Events are not compared here, as those of an ancestor have already supplied their own
        // parameters.
        if (!source.is_event && has_conflict(script, prototype)) return;
        add(prototype, script, script_source != nullptr);
    }

  private:
    void fail(std::uint32_t line, message number, std::initializer_list<std::u16string_view> arguments = {}) {
        unit_.errors.add(line, number, arguments);
    }
    ob_class_id ancestor() const { return made_.record->ext->ancestor; }

    void add(const ob_prototype_declaration& prototype, declared_script& script, bool has_script) {
        std::uint32_t status, duplicate;
        // The prototype comes first, because the routine is declared with its index. The ids of
        // the routine are known only afterwards and are written back into the prototype below.
        ob_index index = ob_type_proto_decl(session_, unit_.group, made_.id, &prototype, &status);
        if (status != proto_declared)
            return fail(script.source->line,
                        status == proto_refused ? message::entry_too_large : message::function_twice,
                        {script.source->word->text});
        // An event without a script has no routine.
        if (!has_script && prototype.kind == routine_script) return;
        // External, remote and extension functions get here without a script, too. They get a
        // module and a routine id, but are not added to made_.scripts.
        script.module = ob_rout_declare(session_, unit_.group, made_.record, prototype.name, nullptr,
                                        prototype.is_event, prototype.kind, index, index, &script.routine_id,
                                        unit_.group->subpool, 1, &duplicate);
        ob_update_proto_mod_id(session_, index, script.module);
        ob_update_proto_rout_id(session_, index, script.routine_id);
        // Makes a global function callable by its name from elsewhere, through the module just
        // declared.
        if (made_.source->is_global && made_.system_class == system_type::function_object::id)
            ob_add_glbsym_func(session_, unit_.group, prototype.name, 1, made_.id, script.module);
        // Moved last, when module and routine_id are filled in; script must not be used after
        // this.
        if (has_script) made_.scripts.push_back(std::move(script));
    }

    // The script may repeat the parameters of its event, under other names.
    void take_names(const routine& source, declared_script& script) {
        std::vector<declared_parameter> given = parameters_of(source);
        if (given.empty()) return;
        // Types, arrays and modes must match in order, and so must the number of parameters, since
        // std::equal compares both lengths. If they don't, the names of the event stay.
        bool fits = std::equal(given.begin(), given.end(), script.parameters.begin(), script.parameters.end(),
                               [](const declared_parameter& a, const declared_parameter& b) {
                                   return a.type.code == b.type.code && a.type.is_array == b.type.is_array &&
                                          a.mode == b.mode;
                               });
        if (!fits)
            return fail(source.line, message::event_differs,
                        {source.word->text, text_of(unit_, script.parameters)});
        // A parameter that the script leaves unnamed keeps its name from the event.
        for (std::size_t i = 0; i < given.size(); ++i)
            if (given[i].word) script.parameters[i].word = given[i].word;
    }

    // The script may repeat the result of its event, too, and tell how many decimal places it has.
    void take_result(const routine& source, declared_script& script) {
        if (!source.result.word) return;
        const value_type given = type_of(unit_, source.result, source.returns_array);
        // A different result is reported, but the type of the event stays in force.
        if (given.code != script.result.code || given.is_array != script.result.is_array)
            fail(source.line, message::event_result_differs,
                 {source.word->text, text_of(unit_, script.result)});
        // Zero means that the script gives no detail, and then the one from the event is kept.
        if (given.detail) script.result.detail = given.detail;
    }

    bool take_inherited_event(const routine& source, declared_script& script,
                              ob_prototype_declaration& prototype) {
        const ob_class_hndl its_ancestor = class_handle(unit_.group->id, ancestor());
        std::uint16_t slot = no_index;
        prototype.token = ob_get_event_token_id(session_, its_ancestor, source.word->c_str(), &slot);
        // The slot stays no_index if no ancestor has the event. run() then takes the parameters
        // from the source or reports a bare script.
        if (slot == no_index) return false;
        ob_group* group = unit_.group;
        ob_class_id class_id = ancestor();
        // The call may move group and class_id to where the prototype is held. The types of the
        // event count in that group, so group and not unit_.group is passed on below.
        const ob_prototype_slot* inherited = ob_get_prototype(session_, &group, &class_id, slot);
        if (!inherited) return false;
        const ob_prototype& event = *inherited->prototype;
        script.result = result_of(unit_, group, event);
        script.parameters = named_parameters(unit_, group, event);
        return true;
    }

    bool take_system_event(const routine& source, declared_script& script,
                           ob_prototype_declaration& prototype) {
        std::uint32_t token = FN_SysEvtSrch(source.system_event->c_str()), count, flags;
        if (token == no_system_event) {
            fail(source.line, message::event_unknown, {source.system_event->text});
            return false;
        }
        prototype.token = static_cast<std::uint16_t>(token);
        const char16_t* word;
        // Index -1 asks for the result and the number of parameters; the loop then asks for
        // parameters 0 to count - 1.
        FN_LookupEventDecl(token, &count, &script.result.code, &flags, &word, -1);
        for (std::uint32_t i = 0; i < count; ++i) {
            std::uint16_t type;
            FN_LookupEventDecl(token, &count, &type, &flags, &word, static_cast<std::int32_t>(i));
            // Any flag other than zero means that the parameter is passed by reference.
            script.parameters.push_back(
                {unit_.names.find(word), {type}, flags ? pass_reference : pass_value});
        }
        return true;
    }

    std::vector<declared_parameter> parameters_of(const routine& source) {
        std::vector<declared_parameter> parameters;
        for (const parameter& each : source.parameters) {
            // A parameter that stands for a variable list gets type_any, whatever type is written,
            // and is no array.
            bool is_list = each.mode == pass_variable;
            value_type type =
                is_list ? value_type{type_any} : type_of(scope_, each.type, each.is_array, each.bounds);
            parameters.push_back({each.word, type, each.mode});
        }
        return parameters;
    }
    ob_prototype_argument argument_of(const declared_parameter& parameter) {
        std::uint32_t name = parameter.word
                                 ? keep_text(unit_, unit_.group->types->name_pool, parameter.word->text)
                                 : no_offset,
                      bounds = 0;
        // Only an array with stated bounds gets a record; otherwise the offset stays 0. The size
        // is that of the part before the bounds plus the bounds in use, not that of the whole
        // struct.
        if (parameter.type.is_array && !parameter.type.bounds.empty())
            bounds = ob_add_const_data(session_, unit_.group->types->name_pool,
                                       bounds_of(unit_, parameter.type), conpool_array_bounds, 1,
                                       static_cast<std::uint32_t>(offsetof(ob_arraydef, bounds) +
                                                                  parameter.type.bounds.size_bytes()));
        // The detail of a decimal is its number of places plus one, so that 0 can mean none given.
        // A detail of 3 gives 2 places, and 1 gives 0 places.
        const unsigned places = parameter.type.code != type_decimal ? 0
                                : parameter.type.detail             ? parameter.type.detail - 1u
                                                                    : no_places;
        // Bit 0 marks an array, the mode starts at bit 1 and the places at bit 3, so the mode must
        // stay below 4. A decimal array with mode 1 and 2 places gives 1 + 2 + 16 = 19.
        auto flags = static_cast<std::uint16_t>(parameter.type.is_array | parameter.mode << 1 | places << 3);
        return {name, bounds, parameter.type.code, flags};
    }

    std::vector<std::uint16_t> thrown_by(const routine& source) {
        std::vector<std::uint16_t> thrown;
        for (const type_name& each : source.throws) {
            value_type type = type_of(unit_, each);
            // A type that came out as type_void is left out, so the list may be shorter than the
            // one in the source.
            if (type.code == type_void) continue;
            if (family_of(unit_, type.code) != type_family::object)
                fail(source.line, message::not_thrown, {each.word->text});
            else
                thrown.push_back(type.code);
        }
        return thrown;
    }

    // The first case that applies wins: a library of the function itself, then a remote function,
    // then the library of its class. The prototype gets pointers into these texts, not copies.
    void set_kind(const routine& source, ob_prototype_declaration& prototype) {
        if (!source.external_name.empty()) prototype.alias = source.external_name.data();
        if (!source.library.empty()) {
            prototype.kind = routine_external;
            prototype.external_name = source.library.data();
            prototype.extra = source.packing;
        } else if (source.is_remote) {
            prototype.kind = routine_rpc;
        } else if (!made_.source->library.empty()) {
            prototype.kind = routine_extension;
            prototype.external_name = made_.source->library.data();
        }
    }

    bool has_conflict(const declared_script& script, const ob_prototype_declaration& prototype) {
        // The shapes are compared only if the search accepts the types, as it isn't given the
        // decision about differing bounds.
        bool differs = ob_proto_overload_search(session_, unit_.group, made_.id, prototype.name,
                                                proto_functions, prototype.return_type, prototype.arguments,
                                                prototype.argument_count) != proto_found ||
                       has_other_shapes(script);
        if (differs) fail(script.source->line, message::ancestor_conflict, {script.source->word->text});
        return differs;
    }

    // Whether an inherited function with these parameter types has other array bounds, or only one of both
    // returns an array.
    bool has_other_shapes(const declared_script& script) {
        auto same_types = [](const declared_parameter& a, const declared_parameter& b) {
            return a.type.code == b.type.code && a.type.is_array == b.type.is_array;
        };
        auto same_bounds = [this](const declared_parameter& a, const declared_parameter& b) {
            return !a.type.is_array || is_same_array(unit_, a.type, b.type);
        };
        for (auto [group, replaced] :
             routines_named(unit_, class_handle(unit_.group->id, ancestor()), script.source->word, false)) {
            const std::vector<declared_parameter> theirs = quillon::parameters_of(unit_, group, *replaced);
            // The first inherited function with equal types decides. If it takes an array of 3 and
            // this one an array of 5, they conflict. A function with other types is a new
            // overload, and false is returned when none matches.
            if (std::ranges::equal(theirs, script.parameters, same_types))
                return result_of(unit_, group, *replaced).is_array != script.result.is_array ||
                       !std::ranges::equal(theirs, script.parameters, same_bounds);
        }
        return false;
    }

    unit& unit_;
    COB_THIS* session_;
    name_scope& scope_;
    declared_class& made_;
};

}  // namespace

// Each call uses a new object, so nothing carries over between routines except what is stored in
// the group, the unit and made.
void declare_routine(unit& unit, name_scope& scope, declared_class& made, const routine& source,
                     const routine* script) {
    routine_declaration(unit, scope, made).run(source, script);
}

}  // namespace quillon
