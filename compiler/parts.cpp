/*
 * Gives classes with parts a `create` script and translates some initial values of windows and
 * menus. script_for_parts decides whether a class gets a script; script_writer then composes it as
 * source text, which the parser turns into one chain of statements. Apart from that,
 * initial_of_system_field replaces constant texts for `menuname` and `shortcut`. Mistakes go to
 * the unit's errors under the line of the part or field.
 */
#include "parts.h"

#include "constants.h"
#include "menus/shortcuts.h"
#include "syntax/parser.h"
#include "systemtypes/windows.h"

namespace quillon {

namespace {

// Kinds of parts, and the array field of the system class that holds them.
struct part_kind {
    ob_class_id type;
    std::u16string_view list, called;
};
constexpr part_kind part_kinds[] = {
    {system_type::windowbase::id, u"control", u"controls"},
    {system_type::userobject::id, u"control", u"user objects"},
    {system_type::menu::id, u"item", u"menus"},
};

// Returns the kind of parts that objects of the class hold; null for none.
const part_kind* parts_of(unit& unit, ob_class_id system_class) {
    for (const part_kind& each : part_kinds) {
        const value_type type =
            name_scope(unit, system_class).find_field(0, system_class, unit.names.find(each.list)).type;
        // The field's name is not enough, since `control` is in the table twice: the type of the
        // array's items decides.
        if (type.is_array && type.code == each.type) return &each;
    }
    return nullptr;
}

// A class that only may fit, as object_relation::may_fit has it, does not count.
bool descends(unit& unit, ob_class_id made, ob_class_id from) {
    return relation_of(unit, made, from) == object_relation::fits;
}

// Good for one run, as the statements pile up in first_.
class script_writer {
  public:
    script_writer(unit& unit, const declared_class& made, const part_kind& its_kind)
        : unit_(unit), made_(made), kind_(its_kind) {}

    const routine* run(const source_entry& entry) {
        // The ancestor's script comes first, so its parts are in the list before those of this
        // class are added behind them.
        write(made_.source->line, u"call super::create");
        const statement* inherited = *end_;
        for (const type_declaration& each : entry.types)
            if (each.outer == made_.source->word) make_part(each);
        if (names_menu()) make_menu();
        // Nothing follows the call of the ancestor's script, so the class needs no script of its
        // own.
        if (!inherited->next) return nullptr;
        auto* script = unit_.memory.make<routine>();
        script->word = unit_.names.find(u"create");
        script->line = script->end_line = made_.source->line;
        script->is_event = script->has_body = script->makes_parts = true;
        script->body = first_;
        return script;
    }

  private:
    // One text can give several statements, so this first moves to the empty link at the end of
    // the chain. The text is kept in the unit's memory, as callers pass temporary strings.
    void write(std::uint32_t line, std::u16string_view text) {
        while (*end_) end_ = &(*end_)->next;
        *end_ = parser(unit_.memory.keep(text), line, unit_.names, unit_.memory, unit_.errors).parse_body();
    }

    void make_part(const type_declaration& part) {
        const ob_class_id type = find_type(unit_, {part.word, nullptr, part.line, -1});
        if (type == no_class || family_of(unit_, type) != type_family::object) return;
        const std::u16string word(part.word->text), list(kind_.list);
        // Starts at the ancestor, since a search from the class itself could find the part's own
        // field.
        const name_scope::meaning inherited =
            name_scope(unit_, made_.id).find_field(0, made_.record->ext->ancestor, part.word);
        if (inherited.is_known) {  // the ancestor creates the part
            if (inherited.type.is_array || family_of(unit_, inherited.type.code) != type_family::object)
                unit_.errors.add(part.line, message::part_hides_field, {word, made_.source->word->text});
            return;
        }
        // Only parts that descend from graphicobject enter the list; others are just created. One
        // that is seen must be of the kind the list holds, and a window is refused in any case.
        const bool is_seen = descends(unit_, type, system_type::graphicobject::id);
        if (is_seen && (!descends(unit_, type, kind_.type) || descends(unit_, type, system_type::window::id)))
            return unit_.errors.add(part.line, message::part_of_wrong_kind,
                                    {word, made_.source->word->text, kind_.called});
        // For a part `cb_ok` of a window this writes `this.cb_ok = create cb_ok` and then
        // `this.control[UpperBound(this.control) + 1] = this.cb_ok`. The part must exist before it
        // is entered.
        write(part.line, u"this." + word + u" = create " + word);
        if (is_seen)
            write(part.line, u"this." + list + u"[UpperBound(this." + list + u") + 1] = this." + word);
    }

    bool names_menu() const {
        return made_.system_class == system_type::window::id &&
               std::ranges::any_of(made_.source->fields,
                                   [](const variable& each) { return each.word->text == u"menuname"; });
    }
    // Creates the menu that the object's own `menuname` names. The scripts of its ancestors do the same, and
    // the first one that runs creates it.
    void make_menu() {
        write(made_.source->line,
              u"if this.menuname <> \"\" and not IsValid(this.menuobject) then "
              u"this.menuobject = create using this.menuname");
    }

    unit& unit_;
    const declared_class& made_;
    const part_kind& kind_;
    block first_ = nullptr;
    // Points into this object at first, so a script_writer must not be copied or moved.
    block* end_ = &first_;
};

// Null unless the initial value is a constant string that is not null; the field then keeps its
// initial value as written.
const literal* text_in(name_scope& scope, const variable& field) {
    const literal* value = field.initial ? constant_of(scope, *field.initial) : nullptr;
    return value && !value->is_null && value->type.is(type_string) ? value : nullptr;
}

expression* number_of_shortcut(unit& unit, const variable& field, const literal& text) {
    const std::uint32_t keys = FN_ShortcutFromText(std::u16string(text.text()).c_str());
    // 0 means that the text is no known shortcut. The literal is made all the same, so compiling
    // goes on after the message.
    if (!keys) unit.errors.add(field.line, message::unknown_shortcut, {text.text()});
    return make_literal(unit, field.line, {type_ulong}, keys);
}

// Returns the menu's name with its namespace, by which it is created.
expression* name_of_menu(unit& unit, const variable& field, const literal& text) {
    if (text.text().empty()) return field.initial;
    ob_class_id type = find_type(unit, {unit.names.find(text.text()), nullptr, field.line, -1});
    if (type == no_class || !is_class_type(type) || !descends(unit, type, system_type::menu::id)) {
        unit.errors.add(field.line, message::unknown_menu, {text.text()});
        return field.initial;
    }
    ob_group* group = unit.group;
    // Moves `group` to the one that holds the menu's class, whose entry gives the full name.
    ob_class_indirect(unit.session, &group, &type);
    return make_literal(unit, field.line, {type_string}, 0,
                        unit.memory.keep(std::u16string_view(entry_of(group))).data());
}

}  // namespace

const routine* script_for_parts(unit& unit, const source_entry& entry, const declared_class& made) {
    // Only an event counts: a function called `create` does not stop the class from getting a
    // script.
    const auto writes_own = [](const routine& each) { return each.is_event && each.word->text == u"create"; };
    if (!made.source->library.empty() || std::ranges::any_of(made.source->scripts, writes_own))
        return nullptr;
    const part_kind* const its_kind = parts_of(unit, made.system_class);
    return its_kind ? script_writer(unit, made, *its_kind).run(entry) : nullptr;
}

expression* initial_of_system_field(unit& unit, name_scope& scope, const declared_class& made,
                                    const variable& field) {
    const literal* text = text_in(scope, field);
    if (!text) return field.initial;
    if (made.system_class == system_type::window::id && field.word->text == u"menuname")
        return name_of_menu(unit, field, *text);
    const bool is_menu =
        made.system_class == system_type::menu::id || made.system_class == system_type::menucascade::id;
    return is_menu && field.word->text == u"shortcut" ? number_of_shortcut(unit, field, *text)
                                                      : field.initial;
}

}  // namespace quillon
