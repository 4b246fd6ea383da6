#include "scope.h"

#include "constants.h"
#include "objmgr/fields.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/variables.h"

namespace quillon {

namespace {

// Returns the place of a variable or field, or the value of a constant that is declared like one.
name_scope::meaning meaning_of(unit& unit, std::uint32_t line, ob_group* group, const ob_lookup_entry& entry,
                               const value_type& type, const variable_place& place) {
    if (!(entry.attributes & field_attribute::constant)) return {place, type, 0, true};
    literal* value = literal_of(unit, line, group, entry.value);
    if (is_class_type(type.code)) value->type.code = type.code;
    return {{variable_place::constant, true, 0, value}, type, 0, true};
}

std::optional<std::int32_t> bound_of(name_scope& scope, const expression& written) {
    const literal* value = constant_of(scope, written);
    if (!value || value->is_null || !is_whole_number(value->type.code)) {
        scope.compiled.errors.add(written.line, message::bound_not_constant);
        return {};
    }
    value = turned_into(scope.compiled, *value, {type_long});
    return value ? std::optional(static_cast<std::int32_t>(value->bits)) : std::nullopt;
}

}  // namespace

name_scope::local* name_scope::find_local(const name* word) {
    for (std::size_t i = locals.size(); i--;)
        if (locals[i].word == word) return &locals[i];
    return nullptr;
}

// Whether the variable that holds the object of this class hides a field with the same name.
bool name_scope::hides_field(const meaning& variable, std::uint32_t line, const name* word) {
    return variable.is_known && owner_ != no_class && variable.type.code == owner_ &&
           find_type(compiled, {word, nullptr, line, -1}) == owner_ &&
           find_field(line, owner_, word).is_known;
}

name_scope::meaning name_scope::find(std::uint32_t line, const name* word) {
    if (const local* found = find_local(word)) return {found->place, found->type, 0, true};
    if (auto known = known_.find(word); known != known_.end()) return known->second;
    meaning found = find_shared(line, word);
    const bool is_before_field = hides_field(found, line, word);
    if (is_before_field)
        compiled.errors.explain(line, message::field_behind_variable, {word->text, word->text});
    bool is_hidden = false;
    if (!found.is_known && owner_ != no_class) {
        found = find_field(line, owner_, word);
        is_hidden = found.is_hidden;
        if (!found.is_known) found = find_outer_field(line, word);
    }
    if (!found.is_known) found = find_global(line, word);
    if (!found.is_known)
        if (const literal* item = find_item(compiled, line, word))
            found = {{variable_place::constant, true, 0, item}, item->type, 0, true};
    if (!found.is_known)
        found.is_hidden = is_hidden;
    else if (!is_before_field)
        known_[word] = found;
    return found;
}

ob_class_id name_scope::class_named(const expression& value) {
    if (value.kind != expression_kind::name) return no_class;
    const auto& use = as<name_use>(value);
    if (!use.word || (!use.outer && find(value.line, use.word).is_known)) return no_class;
    std::uint16_t type = find_type(compiled, {use.word, use.outer, value.line, -1});
    return type != no_class && is_class_type(type) ? type : no_class;
}

// Finds a shared variable of this entry. Those of other entries are out of reach.
name_scope::meaning name_scope::find_shared(std::uint32_t line, const name* word) {
    const ob_lookup_entry* owner = owner_ == no_class ? nullptr : compiled.group->type_entry(owner_);
    if (owner && owner->reference_kind()) return {};
    ob_looksym& table = variables_of(compiled.session, compiled.group);
    ob_index index = ob_looksym_reference(compiled.session, &table, word->c_str());
    const ob_lookup_entry* entry = table.entry(index);
    if (!entry) return {};
    return meaning_of(compiled, line, compiled.group, *entry, type_of(compiled, table, *entry),
                      {variable_place::shared, false, index});
}

namespace {

void find_bounds(name_scope::meaning& found, COB_THIS* session, ob_group* group, ob_class_id class_id,
                 const name* word) {
    constexpr std::size_t lower = 2, upper = 3, item = 4;
    std::uint32_t count, status;
    shr::heap_owner fields(session->heap,
                           ob_get_type_field_info(session, group, class_id, &count, &status, 0));
    for (const ob_field_info& each : std::span(fields.get(), fields ? count : 0)) {
        if (!shr_text_same_name(each.name, word->c_str()) || !each.functions[item]) continue;
        found.bounds[0] = each.functions[lower];
        found.bounds[1] = each.functions[upper];
    }
}

}  // namespace

name_scope::meaning name_scope::find_field(std::uint32_t line, ob_class_id class_id, const name* word) {
    COB_THIS* session = compiled.session;
    ob_group *group = compiled.group, *start = group;
    ob_class_id declaring = class_id, start_id = class_id;
    ob_class_indirect(session, &start, &start_id);
    if (is_enumeration(compiled, {class_id})) {
        std::int32_t value;
        std::uint16_t its_type, its_group;
        bool is_item = ob_enum_reference(session, start, word->c_str(), &value, &its_type, &its_group) &&
                       its_type == start_id;
        if (!is_item) return {};
        const literal* item = make_literal(compiled, line, {class_id}, static_cast<std::uint16_t>(value));
        return {{variable_place::constant, true, 0, item}, item->type, 0, true};
    }
    ob_field_reference reference{};
    ob_index field =
        ob_type_field_ref(session, &group, &declaring, word->c_str(), compiled.group, owner_, &reference);
    constexpr std::uint32_t not_accessible = 3;
    if (field == no_index) return {.is_hidden = reference.status == not_accessible};
    ob_group* holder = group;
    const ob_class_entry* record = ob_get_class_entry(session, &holder, declaring);
    const ob_lookup_entry* entry = record ? record->fields.entry(reference.entry) : nullptr;
    if (!entry) return {};
    value_type type = type_of(compiled, record->fields, *entry);
    // The class that was asked may have extended a part, so the part's type comes from there.
    type.code = is_group_class(type.code) ? promote(compiled, start, reference.type) : type.code;
    meaning found = meaning_of(compiled, line, group, *entry, type, {variable_place::field, false, field});
    found.is_indirect = reference.attributes & field_attribute::indirect;
    found.is_of_system = group == session->system_typedef_group;
    if (found.is_indirect && type.is_array) find_bounds(found, session, holder, declaring, word);
    constexpr unsigned read_shift = 4, write_shift = 6;
    auto allows = [&](unsigned shift) {
        std::uint32_t access = reference.attributes >> shift & 3;
        return ob_is_class_member_accessable(session, access, reference.situation, reference.levels, 0) != 0;
    };
    found.is_hidden = !allows(read_shift);
    found.place.is_read_only = found.place.is_read_only || !allows(write_shift);
    return found;
}

name_scope::meaning name_scope::find_outer_field(std::uint32_t line, const name* word) {
    ob_class_id outer = ob_get_nested_class(compiled.session, compiled.group, owner_);
    for (std::uint16_t levels = 1; outer != no_class; ++levels) {
        meaning found = find_field(line, outer, word);
        found.levels = levels;
        if (found.is_known) return found;
        outer = ob_get_nested_class(compiled.session, compiled.group, outer);
    }
    return {};
}

name_scope::meaning name_scope::find_global(std::uint32_t line, const name* word) {
    COB_THIS* session = compiled.session;
    std::uint16_t group_id;
    ob_index index = ob_global_decl_search(session, word->c_str(), &group_id);
    ob_group* group = index == no_index ? nullptr : find_group(session, group_id);
    const ob_lookup_entry* entry = group ? variables_of(session, group).entry(index) : nullptr;
    if (!entry) return {};
    value_type type = type_of(compiled, variables_of(session, group), *entry);
    type.code = promote(compiled, group, type.code);
    meaning found = meaning_of(compiled, line, group, *entry, type, {variable_place::global});
    if (found.place.kind == variable_place::constant) return found;
    found.place.index = ob_add_glbsym_var(session, compiled.group, word->c_str(), 0, type.code, index);
    return found.place.index == no_index ? meaning{} : found;
}

value_type type_of(unit& unit, const ob_looksym& table, const ob_lookup_entry& entry) {
    const value_record& value = entry.value;
    value_type type{value.type, value.is_array()};
    if (value.type == type_decimal && value.detail() != no_places)
        type.detail = static_cast<std::uint8_t>(value.detail() + 1);
    if (value.is_array() && entry.data_offset != no_offset)
        type.bounds =
            keep_bounds(unit, *reinterpret_cast<const ob_arraydef*>(table.pool->item(entry.data_offset)));
    return type;
}

value_type type_of(name_scope& scope, const type_name& named, bool is_array,
                   std::span<const written_bound> written) {
    std::vector<ob_array_bound> bounds;
    for (const written_bound& each : written) {
        std::optional<std::int32_t> lower = each.lower ? bound_of(scope, *each.lower) : 1,
                                    upper = bound_of(scope, *each.upper);
        if (!lower || !upper) return {};
        if (*upper < *lower) {
            scope.compiled.errors.add(each.upper->line, message::bounds_reversed);
            return {};
        }
        bounds.push_back({*lower, *upper});
    }
    return type_of(scope.compiled, named, is_array, scope.compiled.memory.keep(bounds));
}

value_type type_of(name_scope& scope, const variable& declared) {
    type_name named = declared.type;
    bool has_length = named.detail > 0 && !declared.is_array && find_type(scope.compiled, named) == type_blob;
    if (has_length) named.detail = -1;
    value_type type = type_of(scope, named, declared.is_array, declared.bounds);
    if (has_length) type.length = static_cast<std::uint32_t>(declared.type.detail);
    if (type.code == type_void) scope.compiled.untyped.insert(declared.word);
    return type;
}

}  // namespace quillon
