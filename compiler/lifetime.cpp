#include "lifetime.h"

#include <set>

#include "scope.h"
#include "systemtypes/base.h"

namespace quillon {

namespace {

// The event `fired` comes from the script `by`, which has this slot, before or after that of the ancestor.
struct firing {
    std::u16string_view fired, by;
    std::uint16_t slot;
    bool ancestor_first;
};
constexpr firing firings[] = {{u"constructor", u"create", system_type::kernobject::slot::create, true},
                              {u"destructor", u"destroy", system_type::kernobject::slot::destroy, false}};

const routine* script_for(const type_declaration& type, std::u16string_view event) {
    for (const routine& each : type.scripts)
        if (each.is_event && each.word->text == event) return &each;
    return nullptr;
}

bool inherits_script(unit& unit, const declared_class& made, std::uint16_t slot) {
    ob_group* group = unit.group;
    ob_class_id class_id = made.record->ext->ancestor;
    return ob_get_prototype(unit.session, &group, &class_id, slot) &&
           group != unit.session->system_typedef_group;
}

bool is_native(const type_declaration& type) { return !type.library.empty(); }

// Whether the script only calls the ancestor's script and `TriggerEvent(this, ...)`.
bool only_fires_events(const routine& script) {
    for (const statement* each = script.body; each; each = each->next) {
        if (each->kind != statement_kind::evaluation) return false;
        const expression& value = *static_cast<const evaluation_statement*>(each)->value;
        if (value.kind != expression_kind::call) return false;
        const auto& call = as<call_use>(value);
        if (!call.ancestor && call.word->text != u"triggerevent") return false;
    }
    return true;
}

statement* event_call(unit& unit, std::uint32_t line, const name* ancestor, std::u16string_view event) {
    auto* call = make_expression<call_use>(unit.memory, line);
    call->word = unit.names.find(event);
    call->is_event = true;
    call->ancestor = ancestor;
    return unit.memory.make<evaluation_statement>(
        evaluation_statement{{statement_kind::evaluation, line}, call});
}

const routine* script_of(unit& unit, const firing& wanted, const routine& fired) {
    statement *first = event_call(unit, fired.line, unit.names.find(u"super"), wanted.by),
              *second = event_call(unit, fired.line, nullptr, wanted.fired);
    if (!wanted.ancestor_first) std::swap(first, second);
    first->next = second;
    auto* made = unit.memory.make<routine>();
    made->word = unit.names.find(wanted.by);
    made->line = made->end_line = fired.line;
    made->is_event = true;
    made->has_body = fired.has_body;
    made->body = first;
    return made;
}

// Searches the fields of a structure, and those of the structures in them, for a class.
class contents {
  public:
    contents(unit& unit, ob_class_id wanted) : unit_(unit), wanted_(wanted) {}

    bool has_it(const value_type& type) {
        if (!is_structure(unit_, type.item()) || (type.is_array && type.bounds.empty())) return false;
        for (ob_class_id each = type.code; is_group_class(each) && seen_.insert(each).second;) {
            if (each == wanted_) return true;
            ob_group* group = unit_.group;
            const ob_class_entry* record = ob_get_class_entry(unit_.session, &group, each);
            if (!record || !record->ext) break;
            for (std::uint32_t i = 0; const ob_lookup_entry* entry = record->fields.entry(i); ++i)
                if (entry->is_declared() && is_group_class(entry->value.type) &&
                    has_it(group, *record, *entry))
                    return true;
            each = promote(unit_, group, record->ext->ancestor);
        }
        return false;
    }
    bool has_it(ob_group* group, const ob_class_entry& record, const ob_lookup_entry& field) {
        value_type type = type_of(unit_, record.fields, field);
        type.code = promote(unit_, group, type.code);
        return has_it(type);
    }

  private:
    unit& unit_;
    ob_class_id wanted_;
    std::set<ob_class_id> seen_;
};

}  // namespace

std::vector<const routine*> implied_scripts(unit& unit, const declared_class& made) {
    std::vector<const routine*> scripts;
    for (const firing& each : firings) {
        for (const routine& script : made.source->scripts)
            if (!script.is_event && script.word->text == each.fired)
                unit.errors.add(script.line, message::function_for_event, {each.fired, each.fired});
        const routine* fired = script_for(*made.source, each.fired);
        if (fired && !is_native(*made.source) && !script_for(*made.source, each.by) &&
            !inherits_script(unit, made, each.slot) &&
            relation_of(unit, made.id, system_type::nonvisualobject::id) == object_relation::fits)
            scripts.push_back(script_of(unit, each, *fired));
    }
    return scripts;
}

std::vector<const routine*> routines_of_library(unit& unit, const declared_class& made) {
    std::vector<const routine*> routines;
    if (!is_native(*made.source) || made.system_class == system_type::function_object::id) return routines;
    for (const firing& each : firings) {
        const routine* script = script_for(*made.source, each.by);
        if (script && !only_fires_events(*script))
            unit.errors.add(script->line, message::script_of_library, {each.by, made.source->word->text});
        const auto is_this = [&](const routine& own) { return own.is_event && own.word->text == each.by; };
        if (std::ranges::any_of(made.source->prototypes, is_this)) continue;
        auto* declared = unit.memory.make<routine>();
        declared->word = unit.names.find(each.by);
        declared->line = declared->end_line = made.source->line;
        declared->is_event = true;
        routines.push_back(declared);
    }
    return routines;
}

bool is_of_library(const type_declaration& type, const routine& script) {
    return is_native(type) && script.is_event &&
           std::ranges::find(firings, script.word->text, &firing::by) != std::end(firings);
}

void check_contents(unit& unit, const declared_class& made) {
    if (family_of(unit, made.id) != type_family::structure) return;
    for (const variable& each : made.source->fields) {
        const ob_lookup_entry* field = made.record->fields.entry(
            ob_looksym_reference(unit.session, &made.record->fields, each.word->c_str()));
        if (field && contents(unit, made.id).has_it(unit.group, *made.record, *field))
            unit.errors.add(each.line, message::contains_itself, {each.word->text, made.source->word->text});
    }
}

}  // namespace quillon
