// The variables and constants of a script.
#include "constants.h"
#include "engine/debugger.h"
#include "objmgr/variables.h"
#include "script.h"
#include "shr/textview.h"

namespace quillon {

void script_compiler::declare_parameters() {
    for (const declared_parameter& each : script_.parameters) {
        std::uint32_t line = script_.source->line;
        const name* word =
            each.word ? each.word : unit_.names.find(u"parameter" + shr::digits(locals_.size() + 1));
        local* made = declare_local(line, word, each.type);
        if (!made) continue;
        ob_lookup_entry* entry = routine_->locals.entry(made->place.index);
        if (each.mode == pass_reference) {
            made->place.kind = variable_place::reference;
            entry->value.flags |= value_flag::reference_packet;
        }
        made->place.is_read_only = each.mode == pass_readonly;
    }
}

// Adds the variables that are in scope at the running line.
void script_compiler::know_locals(const ob_looksym& table) {
    for (ob_index i = 0; const ob_lookup_entry* first = table.entry(i); ++i) {
        const std::u16string_view word = table.name(*first);
        if (!first->is_declared() || word.ends_with(u'`')) continue;
        const ob_index index = rt_variable_in_sight(session_, i);
        const ob_lookup_entry& entry = *table.entry(index);
        constexpr unsigned packet = 2;
        auto kind = entry.reference_kind() == packet ? variable_place::reference : variable_place::local;
        locals_.push_back({unit_.names.find(word), type_of(unit_, table, entry), {kind, false, index}});
    }
}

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
    // An expression that is evaluated in a running routine can't add variables to it.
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
    give_length(routine_->locals.entry(index)->value, type);
    locals_.push_back({word, type, {variable_place::local, false, index}});
    return &locals_.back();
}

std::uint16_t script_compiler::hidden_local(const value_type& type) {
    const name* word = unit_.names.find(u"\1" + shr::digits(locals_.size()));  // no script can write that
    local* made = declare_local(script_.source->line, word, type);
    return made ? made->place.index : std::uint16_t{0};
}

void script_compiler::declare_constant(const variable& source, const value_type& type) {
    const literal* value = value_of_constant(scope_, source, type);
    if (!value) {
        has_failed_ = true;
        return;
    }
    if (find_local(source.word)) return fail(source.line, message::declared_twice, {source.word->text});
    locals_.push_back({source.word, type, {variable_place::constant, true, 0, value}});
}

}  // namespace quillon
