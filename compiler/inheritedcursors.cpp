#include "inheritedcursors.h"

#include "constants.h"
#include "objmgr/fields.h"
#include "objmgr/loader.h"
#include "syntax/parser.h"

namespace quillon {

namespace {

// Names the hidden field of a cursor. The blank keeps it apart from declared fields.
const name* field_of(unit& unit, const name* cursor) {
    return unit.names.find(u"declare " + std::u16string(cursor->text));
}

std::uint32_t number_of(unit& unit, ob_group* group, ob_class_id class_id) {
    const char16_t* word = ob_class_name(unit.session, class_handle(group->id, class_id));
    const std::u16string whole = std::u16string(entry_of(group)) + u'`' + (word ? word : u"");
    return sql::record::of_class | static_cast<std::uint32_t>(objmgr::name_hash()(whole));
}

}  // namespace

bool keep_cursor(unit& unit, const declared_class& made, sql_statement& declared) {
    declared.id = number_of(unit, unit.group, made.id);
    const name* field = field_of(unit, declared.declared);
    if (ob_looksym_reference(unit.session, &made.record->fields, field->c_str()) != no_index) return true;
    std::uint32_t error;
    const value_type text{type_string};
    const ob_index index =
        ob_var_declare(unit.session, &made.record->fields, field->c_str(), flags_of(unit, text),
                       field_attribute::constant | field_attribute::hidden, type_string, &error);
    ob_lookup_entry* entry = made.record->fields.entry(index);
    if (!entry) return false;
    entry->value.set_pointer(ob_dup_string(unit.session, std::u16string(declared.written).c_str()));
    entry->value.flags &= ~value_flag::null;
    return true;
}

inherited_cursor find_inherited_cursor(unit& unit, const declared_class& heir, const name* word) {
    const name* field = field_of(unit, word);
    ob_group* group = unit.group;
    ob_class_id ancestor = heir.record->ext->ancestor;
    while (is_group_class(ancestor)) {
        const ob_class_id known = promote(unit, group, ancestor);
        ob_class_entry* record = ob_get_class_entry(unit.session, &group, ancestor);
        if (!record || !record->ext) break;
        const ob_index index = ob_looksym_reference(unit.session, &record->fields, field->c_str());
        const ob_lookup_entry* entry = record->fields.entry(index);
        if (entry && entry->value.type == type_string && !entry->value.is_null()) {
            const std::uint32_t line = heir.source->line;
            const std::u16string_view written = literal_of(unit, line, group, entry->value)->text();
            sql_statement* declared =
                parser(written, line, unit.names, unit.memory, unit.errors).parse_declaration();
            if (!declared || declared->declared != word) return {};  // a damaged entry
            declared->id = number_of(unit, group, record->header->class_id);
            return {declared, known};
        }
        ancestor = record->ext->ancestor;
    }
    return {};
}

}  // namespace quillon
