#include "translations.h"

#include "../loop.h"
#include "classes.h"
#include "group.h"
#include "prototypes.h"
#include "translator.h"
#include "variablesteps.h"
#include "verify.h"

namespace engine {

namespace {

rt_translations& translations_of(COB_THIS* session) {
    if (!session->translations) session->translations = new rt_translations;
    return *session->translations;
}

code_scope scope_of(COB_THIS* session, const ob_group* group, const ob_routine* routine) {
    const ob_looksym* shared = group ? session->group_table[group->id].shared_variables : nullptr;
    return {group, routine ? routine->pool : nullptr,
            routine && routine->locals.names ? routine->locals.names->count : 0,
            shared && shared->names ? shared->names->count : 0};
}

rt_translations::known_code& look_at(COB_THIS* session, const ob_pcode_blk* code, const ob_group* group,
                                     const ob_routine* routine) {
    auto [found, is_new] = translations_of(session).code.try_emplace(code);
    if (is_new) found->second.shape = inspect(*code, scope_of(session, group, routine));
    return found->second;
}

rt_translation describe(ob_routine* routine, ob_group* group, std::uint16_t class_id,
                        std::uint16_t routine_index, std::uint32_t parameters) {
    rt_translation described{};
    described.routine = routine;
    described.group = group;
    described.class_id = class_id;
    described.routine_index = routine_index;
    described.variable_count = routine->locals.names ? routine->locals.names->count : 0;
    described.parameters = std::min(parameters, described.variable_count);
    describe_variables(described);
    return described;
}

// What translating needs to know of a routine.
struct routine_place {
    ob_routine* routine;
    ob_group* group;
    std::uint16_t class_id;
    std::uint16_t routine_index;
    std::uint32_t parameters;
};

// Null when it has too much code.
std::unique_ptr<rt_translation> translate(COB_THIS* session, const code_shape& shape,
                                          const routine_place& place, bool expects_values) {
    auto made = std::make_unique<rt_translation>(
        describe(place.routine, place.group, place.class_id, place.routine_index, place.parameters));
    made->code = place.routine->pcode;
    made->deepest = shape.deepest;
    made->expects_values = expects_values;
    if (!translator(session, *made, shape).run()) made.reset();
    return made;
}

rt_translation* translate(COB_THIS* session, rt_translations::known_code& known, const routine_place& place) {
    if (known.translation || !known.can_translate) return known.translation.get();
    if (translations_of(session).options.only_exact) return nullptr;
    if (known.shape.is_sound) known.translation = translate(session, known.shape, place, true);
    known.can_translate = known.translation != nullptr;
    return known.translation.get();
}

// Native code may give fewer arguments than are declared.
std::uint32_t declared_parameters(COB_THIS* session, const ob_routine_instance& at) {
    ob_group* group = session->current_group;
    const ob_class_entry* record = ob_get_class_entry(session, &group, at.class_id);
    std::uint16_t prototype = at.locals->header->key;
    bool is_known = record && record->prototypes && prototype < record->ext->prototype_count;
    return is_known ? record->prototypes[prototype].argument_count() : at.argument_count;
}

bool has_null(COB_THIS* session, frame* at, const rt_translation& code) {
    auto is_null = [](const expr_stack_slot& value) { return value.value.is_null(); };
    return std::any_of(at->operands(), session->expr_stack_top, is_null) ||
           std::ranges::any_of(code.values, [&](std::int32_t place) { return is_null(slot(at, place)); });
}

}  // namespace

prepared_code prepare(COB_THIS* session, ob_pcode_blk* code) {
    const ob_routine_instance* at = session->call_stack_list;
    if (at && !at->below && session->translations) session->translations->outdated.reset();
    const ob_routine_instance* shown = session->current_routine_instance;
    ob_routine* routine = shown ? shown->locals : nullptr;
    if (shown != at || !routine || routine->pcode != code) {
        code_shape shape = inspect(*code, scope_of(session, session->current_group, routine));
        return {shape.is_sound, shape.deepest, nullptr};
    }
    rt_translations::known_code& known = look_at(session, code, session->current_group, routine);
    if (!known.shape.is_sound) return {false, 0, nullptr};
    // With a stop request there is one instruction to run.
    bool watched = session->stop_requested || is_watched(session) || session->run_mode == mode_debug ||
                   session->run_mode == mode_minimal;
    const rt_translation* translation = nullptr;
    if (!watched)
        translation = translate(session, known,
                                {routine, session->current_group, at->class_id, at->routine_index,
                                 declared_parameters(session, *at)});
    return {true, known.shape.deepest, translation};
}

rt_translation* translation_for(COB_THIS* session, ob_routine* routine, ob_group* group,
                                std::uint16_t class_id, std::uint16_t routine_index,
                                std::uint32_t parameters) {
    if (!routine->pcode || !routine->pcode->code_bytes) return nullptr;
    rt_translations::known_code& known = look_at(session, routine->pcode, group, routine);
    return translate(session, known, {routine, group, class_id, routine_index, parameters});
}

const rt_translation* fitting_translation(COB_THIS* session) {
    frame* at = session->call_stack_list;
    const rt_translation& code = *at->translated;
    if (code.is_outdated) return nullptr;
    if (!code.expects_values || !has_null(session, at, code)) return &code;
    if (!code.with_nulls)
        code.with_nulls =
            translate(session, translations_of(session).code.at(code.code).shape,
                      {code.routine, code.group, code.class_id, code.routine_index, code.parameters}, false);
    if (code.with_nulls) at->translated = code.with_nulls.get();
    return code.with_nulls.get();
}

call_targets& targets_of(COB_THIS* session) { return translations_of(session).targets; }
translation_options& options_of(COB_THIS* session) { return translations_of(session).options; }

}  // namespace engine

void rt_forget_code(COB_THIS* session) {
    std::unique_ptr<rt_translations> forgotten(std::exchange(session->translations, nullptr));
    if (!forgotten || !session->call_stack_list) return;
    for (auto& [code, known] : forgotten->code)
        for (rt_translation* each = known.translation.get(); each; each = each->with_nulls.get())
            each->is_outdated = true;
    session->translations = new rt_translations;
    session->translations->options = forgotten->options;
    session->translations->outdated = std::move(forgotten);
}
