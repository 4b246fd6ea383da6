// What a name means: a local variable; a shared or global one of the entry; a field of the object, or of the
// one around it; a global variable of another entry; an item of an enumeration. The first that is there
// counts.
#include "constants.h"
#include "fields.h"
#include "liblist.h"
#include "loader.h"
#include "script.h"
#include "variables.h"

namespace quillon {

namespace {

// Empty for a single value, and for an array whose entry has no definition in the table's pool.
std::span<const ob_array_bound> bounds_in(unit& unit, const ob_looksym& table, const ob_lookup_entry& entry) {
    if (!entry.value.is_array() || entry.data_offset == no_offset) return {};
    return keep_bounds(unit, *reinterpret_cast<const ob_arraydef*>(table.pool->item(entry.data_offset)));
}

// Shifts the number of decimal places by one, so that 0 can mean that none is fixed: 2 places give
// 3, no places at all give 1, and the mark 31 gives 0.
std::uint8_t detail_of(const value_record& value) {
    constexpr unsigned no_places = 31;
    if (value.type != type_decimal || value.detail() == no_places) return 0;
    return static_cast<std::uint8_t>(value.detail() + 1);
}

}  // namespace

void script_compiler::declare_parameters() {
    for (const declared_parameter& each : script_.parameters) {
        std::uint32_t line = script_.source->line;
        const name* word =
            each.word ? each.word : unit_.names.find(u"parameter" + digits(locals_.size() + 1));
        // A parameter without a name is called after its position among the locals, so the first
        // one becomes `parameter1`.
        local* made = declare_local(line, word, each.type);
        if (!made) continue;
        ob_lookup_entry* entry = routine_->locals.entry(made->place.index);
        // The reference is noted twice: in the place, for the code compiled now, and in the entry
        // of the routine's table.
        if (each.mode == pass_reference) {
            made->place.kind = variable_place::reference;
            entry->value.flags |= value_flag::reference_packet;
        }
        made->place.is_read_only = each.mode == pass_readonly;
    }
}

// Takes over the variables of an existing table instead of declaring them. The index goes on
// counting over undeclared entries, because it becomes the index of the place.
void script_compiler::know_locals(const ob_looksym& table) {
    for (std::uint16_t i = 0; const ob_lookup_entry* entry = table.entry(i); ++i) {
        if (!entry->is_declared()) continue;
        value_type type{entry->value.type, entry->value.is_array(), detail_of(entry->value),
                        bounds_in(unit_, table, *entry)};
        constexpr unsigned packet = 2;
        auto kind = entry->reference_kind() == packet ? variable_place::reference : variable_place::local;
        locals_.push_back({unit_.names.find(table.name(*entry)), type, {kind, false, i}});
    }
}

// Enters the variable both in the routine's table and in locals_. The result points into locals_,
// so use it before another local is added; it is null after a failure. A void type fails without a
// message here.
script_compiler::local* script_compiler::declare_local(std::uint32_t line, const name* word,
                                                       const value_type& type) {
    if (type.code == type_void) {
        has_failed_ = true;
        return nullptr;
    }
    if (find_local(word)) {
        fail(line, message::declared_twice, {word->text});
        return nullptr;
    }
    // While a program runs, its routines stay as they are.
    if (!routine_) {
        has_failed_ = true;
        return nullptr;
    }
    // A name may come again in another block, and then stands for another variable.
    std::u16string unique(word->text);
    while (ob_looksym_reference(session_, &routine_->locals, unique.c_str()) != no_index) unique += u'`';
    std::uint32_t error;
    ob_index index =
        type.is_array ? ob_array_declare(session_, &routine_->locals, unique.c_str(), flags_of(unit_, type),
                                         0, type.code, bounds_of(unit_, type), &error)
                      : ob_var_declare(session_, &routine_->locals, unique.c_str(), flags_of(unit_, type), 0,
                                       type.code, &error);
    if (index == no_index) {
        fail(line, message::script_too_long);
        return nullptr;
    }
    // locals_ keeps the plain word while the table has the unique name: a second `i` from another
    // block is "i`" there, but scripts still find it as `i`.
    locals_.push_back({word, type, {variable_place::local, false, index}});
    return &locals_.back();
}

// The name comes from the number of known locals, such as "`3" when there are three. That number
// can come again after a loop has shortened locals_; declare_local then makes the name in the
// table unique. After a failure the index is 0.
std::uint16_t script_compiler::hidden_local(const value_type& type) {
    const name* word = unit_.names.find(u"`" + digits(static_cast<std::int64_t>(locals_.size())));
    local* made = declare_local(script_.source->line, word, type);
    return made ? made->place.index : std::uint16_t{0};
}

// A constant gets no entry in the routine's table: its place has index 0 and carries the literal,
// already turned into the declared type. An initial value that can't be computed now, or can't be
// turned into that type, is reported as not constant.
void script_compiler::declare_constant(const variable& source, const value_type& type) {
    const literal* value = source.initial ? constant_of(unit_, *source.initial) : nullptr;
    if (!source.initial) return fail(source.line, message::constant_without_value, {source.word->text});
    if (value) value = turned_into(unit_, *value, type);
    if (!value) return fail(source.line, message::not_constant, {source.word->text});
    if (find_local(source.word)) return fail(source.line, message::declared_twice, {source.word->text});
    locals_.push_back({source.word, type, {variable_place::constant, true, 0, value}});
}

// Searches from the latest declaration back. Words are compared by address, so they must come from
// the unit's own names. The index is tested before it is lowered, which lets the loop end after
// item 0.
script_compiler::local* script_compiler::find_local(const name* word) {
    for (std::size_t i = locals_.size(); i--;)
        if (locals_[i].word == word) return &locals_[i];
    return nullptr;
}

class_scope::meaning script_compiler::find_name(std::uint32_t line, const name* word) {
    if (const local* found = find_local(word)) return {found->place, found->type, 0, true};
    // Locals are looked up anew each time, since they come and go with blocks; all other meanings
    // are kept in the scope. The name is entered before the search, and a name that is found
    // nowhere stays there as unknown, so it is not searched again.
    auto [known, is_new] = scope_.names.try_emplace(word);
    if (!is_new) return known->second;
    class_scope::meaning found = find_shared(word);
    // Passing false keeps this quiet about a member that is hidden, as the name may still mean
    // something further out.
    if (!found.is_known) found = find_field(line, owner_.id, word, false);
    if (!found.is_known) found = find_outer_field(line, word);
    if (!found.is_known) found = find_global(word);
    if (!found.is_known)
        if (const literal* item = find_item(unit_, line, word))
            found = {{variable_place::constant, true, 0, item}, item->type, 0, true};
    return known->second = found;
}

class_scope::meaning script_compiler::find_shared(const name* word) {
    ob_looksym& table = variables_of(session_, unit_.group);
    ob_index index = ob_looksym_reference(session_, &table, word->c_str());
    const ob_lookup_entry* entry = table.entry(index);
    if (!entry) return {};
    value_type type{entry->value.type, entry->value.is_array(), detail_of(entry->value),
                    bounds_in(unit_, table, *entry)};
    // A shared constant has an entry in the table too, which gives its type, but its uses get the
    // literal instead of a variable.
    auto constant = unit_.constants.find(word);
    if (constant != unit_.constants.end())
        return {{variable_place::constant, true, 0, constant->second}, type, 0, true};
    return {{variable_place::shared, false, index}, type, 0, true};
}

class_scope::meaning script_compiler::find_field(std::uint32_t line, ob_class_id class_id, const name* word,
                                                 bool tells) {
    ob_group *group = unit_.group, *start = group;
    ob_class_id declaring = class_id, start_id = class_id;
    // Follows the class to the group that `start` then names. The field's type is later read from
    // there, not from the group of the class that declares the field.
    ob_class_indirect(session_, &start, &start_id);
    ob_field_reference reference{};
    ob_index field =
        ob_type_field_ref(session_, &group, &declaring, word->c_str(), unit_.group, owner_.id, &reference);
    constexpr std::uint32_t is_hidden = 3;
    if (field == no_index) {
        if (reference.status == is_hidden && tells) fail(line, message::member_hidden, {word->text});
        return {};
    }
    // A copy, because the call takes the group by address and `group` is still needed for the
    // literal below.
    ob_group* holder = group;
    const ob_class_entry* record = ob_get_class_entry(session_, &holder, declaring);
    const ob_lookup_entry* entry = record ? record->fields.entry(reference.entry) : nullptr;
    if (!entry) return {};
    class_scope::meaning found;
    found.is_known = true;
    found.is_indirect = reference.attributes & field_attribute::indirect;
    found.type = {promote(unit_, start, reference.type), reference.is_array != 0, detail_of(entry->value),
                  bounds_in(unit_, record->fields, *entry)};
    found.place = {variable_place::field, false, field};
    if (reference.attributes & field_attribute::constant)
        found.place = {variable_place::constant, true, 0, literal_of(unit_, line, group, entry->value)};
    // Each access takes two bits of the attributes. With 0x90, reading has 0x90 >> 4 & 3 = 1 and
    // writing 0x90 >> 6 & 3 = 2.
    constexpr unsigned read_shift = 4, write_shift = 6;
    auto allows = [&](unsigned shift) {
        std::uint32_t access = reference.attributes >> shift & 3;
        return ob_is_class_member_accessable(session_, access, reference.situation, reference.levels, 0) != 0;
    };
    // The field is returned even if it may not be read. Lacking the right to write it gives no
    // message here, but makes the place read-only.
    if (!allows(read_shift) && tells) fail(line, message::member_hidden, {word->text});
    found.place.is_read_only = found.place.is_read_only || !allows(write_shift);
    return found;
}

// Goes outwards one class at a time until one has the field. `levels` tells how many steps that
// took, 1 for the class directly around this one, so that the code can reach the right object.
class_scope::meaning script_compiler::find_outer_field(std::uint32_t line, const name* word) {
    ob_class_id outer = owner_.record->ext->outer_class;
    for (std::uint16_t levels = 1; outer != no_class; ++levels) {
        class_scope::meaning found = find_field(line, outer, word, false);
        found.levels = levels;
        if (found.is_known) return found;
        outer = ob_get_nested_class(session_, unit_.group, outer);
    }
    return {};
}

class_scope::meaning script_compiler::find_global(const name* word) {
    std::uint16_t group_id;
    ob_index index = ob_global_decl_search(session_, word->c_str(), &group_id);
    ob_group* group = index == no_index ? nullptr : find_group(session_, group_id);
    const ob_lookup_entry* entry = group ? variables_of(session_, group).entry(index) : nullptr;
    if (!entry) return {};
    value_type type{promote(unit_, group, entry->value.type), entry->value.is_array(),
                    detail_of(entry->value), bounds_in(unit_, variables_of(session_, group), *entry)};
    // The index found belongs to the other entry's table. Code of this unit needs a reference in
    // its own group, and the place holds the index of that; without one the name counts as
    // unknown.
    ob_index reference = ob_add_glbsym_var(session_, unit_.group, word->c_str(), 0, type.code, index);
    if (reference == no_index) return {};
    return {{variable_place::global, false, reference}, type, 0, true};
}

}  // namespace quillon
