/*
 * Keeps a session's translations and decides which one a routine runs in. prepare() and
 * translation_for() look code up by its address, inspect it once and translate it on demand;
 * fitting_translation() moves a running routine to a renewed translation or to the one that allows
 * nulls. Frames hold bare addresses of translations and of instructions in them, so a set that is
 * replaced while routines run is marked outdated and kept under the new set. It is freed once the
 * call stack no longer points into it.
 */
#include "translations.h"

#include <algorithm>
#include <functional>

#include "../loop.h"
#include "calls/variablesteps.h"
#include "engine/errornumbers.h"
#include "engine/forgottencode.h"
#include "objmgr/activities.h"
#include "objmgr/classes.h"
#include "objmgr/group.h"
#include "objmgr/libraryfault.h"
#include "objmgr/prototypes.h"
#include "patterns/lending.h"
#include "translator/translator.h"
#include "verify.h"

namespace engine {

namespace {

// The activities that steps of translated code report. All others are reported where they happen.
constexpr std::uint32_t told_by_steps =
    activity_bit(activity::routine) | activity_bit(activity::line) | activity_bit(activity::object_create);

rt_translations& translations_of(COB_THIS* session) {
    // Made at first use. The session holds a bare pointer, which forget_code() and
    // choose_activities() take into a unique_ptr when they replace the set.
    if (!session->translations) {
        session->translations = new rt_translations;
        session->translations->told = session->told_activities & told_by_steps;
    }
    return *session->translations;
}

template <typename Change>
void change_all(rt_translations& all, Change change) {
    for (auto& [code, known] : all.code)
        for (rt_translation* each = known.translation.get(); each; each = each->with_nulls.get())
            change(*each);
}

code_scope scope_of(COB_THIS* session, const ob_group* group, const ob_routine* routine) {
    const ob_looksym* shared = group ? session->group_table[group->id].shared_variables : nullptr;
    return {group, routine ? routine->pool : nullptr,
            routine && routine->locals.names ? routine->locals.names->count : 0,
            shared && shared->names ? shared->names->count : 0};
}

rt_translations::known_code& look_at(COB_THIS* session, const ob_pcode_blk* code, const ob_group* group,
                                     const ob_routine* routine) {
    auto& all = translations_of(session).code;
    // Code is inspected only the first time. A later call gets the stored shape, whatever group
    // and routine it passes.
    if (const auto found = all.find(code); found != all.end()) return found->second;
    code_shape shape = inspect(*code, scope_of(session, group, routine));
    return all.emplace(code, rt_translations::known_code{std::move(shape), nullptr}).first->second;
}

rt_translation describe(COB_THIS* session, ob_routine* routine, ob_group* group, std::uint16_t class_id,
                        std::uint16_t routine_index, std::uint32_t parameters) {
    rt_translation described{};
    described.routine = routine;
    described.group = group;
    described.class_id = class_id;
    described.routine_index = routine_index;
    described.variable_count = routine->locals.names ? routine->locals.names->count : 0;
    // Parameters are the first variables, so there can't be more of them than variables: 5
    // arguments for a routine with 3 variables count as 3.
    described.parameters = std::min(parameters, described.variable_count);
    describe_variables(session, described);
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

// Returns null when the routine has too much code.
std::unique_ptr<rt_translation> translate(COB_THIS* session, const code_shape& shape,
                                          const routine_place& place, bool expects_values) {
    auto made = std::make_unique<rt_translation>(
        describe(session, place.routine, place.group, place.class_id, place.routine_index, place.parameters));
    made->code = place.routine->pcode;
    made->deepest = shape.deepest;
    made->expects_values = expects_values;
    made->may_be_renewed = true;
    if (!translator(session, *made, shape).run()) return nullptr;
    // Only the translation that callers start with gets this; the variant for nulls is entered by
    // a routine that already runs.
    if (expects_values) made->lends = lendable_parameters(session, *made, shape);
    return made;
}

rt_translation* translate(COB_THIS* session, rt_translations::known_code& known, const routine_place& place) {
    // A failure is remembered in can_translate, so code that is unsound or too long is not tried
    // again at every call.
    if (known.translation || !known.can_translate) return known.translation.get();
    // Returns before can_translate is touched, so the same code can still be translated once the
    // option is off.
    if (translations_of(session).options.only_exact) return nullptr;
    if (known.shape.is_sound) known.translation = translate(session, known.shape, place, true);
    known.can_translate = known.translation != nullptr;
    return known.translation.get();
}

// Native code may give fewer arguments than are declared.
std::uint32_t declared_parameters(COB_THIS* session, const ob_routine_instance& at) {
    ob_group* group = session->current_group;
    // The lookup gets the address of the local `group`, so session->current_group stays as it is.
    const ob_class_entry* record = ob_get_class_entry(session, &group, at.class_id);
    std::uint16_t prototype = at.locals->header->key;
    bool is_known = record && record->prototypes && prototype < record->ext->prototype_count;
    // Without a known prototype the number of arguments really given has to do.
    return is_known ? record->prototypes[prototype].argument_count() : at.argument_count;
}

bool has_null(COB_THIS* session, frame* at, const rt_translation& code) {
    auto is_null = [](const expr_stack_slot& value) { return value.value.is_null(); };
    // Looks at the operands now on the stack and at the variables in code.values, the ones that
    // this translation takes as never null. A null in another variable does not count.
    return std::any_of(at->operands(), session->expr_stack_top, is_null) ||
           std::ranges::any_of(code.values, [&](std::int32_t place) { return is_null(slot(at, place)); });
}

}  // namespace

code_shape shape_of_running_code(COB_THIS* session) {
    const ob_routine_instance* shown = session->current_routine_instance;
    return inspect(*session->current_routine,
                   scope_of(session, session->current_group, shown ? shown->locals : nullptr));
}

prepared_code prepare(COB_THIS* session, ob_pcode_blk* code) try {
    const ob_routine_instance* at = session->call_stack_list;
    // With a single routine on the stack no caller can return into outdated code, so the old sets
    // are freed before this run gets its translation.
    if (at && !at->below && session->translations) session->translations->outdated.reset();
    const ob_routine_instance* shown = session->current_routine_instance;
    ob_routine* routine = shown ? shown->locals : nullptr;
    // Code that is not the body of the topmost routine is inspected at each call and not stored;
    // it runs without a translation.
    if (shown != at || !routine || routine->pcode != code) {
        code_shape shape = inspect(*code, scope_of(session, session->current_group, routine));
        return {shape.is_sound, shape.deepest, nullptr};
    }
    const auto found = translations_of(session).code.find(code);
    const bool is_new = found == translations_of(session).code.end();
    // New code has its classes compared first. That may load groups, so look_at() searches the map
    // afresh afterwards instead of using the iterator from before.
    if (is_new && !objmgr::compare_classes(session, session->current_group)) return {};
    rt_translations::known_code& known =
        is_new ? look_at(session, code, session->current_group, routine) : found->second;
    if (!known.shape.is_sound) return {false, 0, nullptr};
    // After a stop request only one instruction is run, which needs no translation.
    bool watched = session->stop_requested || is_watched(session) || session->run_mode == mode_debug ||
                   session->run_mode == mode_minimal;
    const rt_translation* translation = nullptr;
    // When watched, the code still counts as sound and gets its stack depth, but no translation,
    // so the exact loop runs it.
    if (!watched)
        translation = translate(session, known,
                                {routine, session->current_group, at->class_id, at->routine_index,
                                 declared_parameters(session, *at)});
    return {true, known.shape.deepest, translation};
} catch (const std::bad_alloc&) {
    // Running out of memory is reported here as a runtime error. translation_for() and
    // fitting_translation() only return null, which leaves the routine to the exact loop.
    rt_error(session, error::out_of_memory);
    return {};
}

rt_translation* translation_for(COB_THIS* session, ob_routine* routine, ob_group* group,
                                std::uint16_t class_id, std::uint16_t routine_index,
                                std::uint32_t parameters) try {
    if (!routine->pcode || !routine->pcode->code_bytes) return nullptr;
    // Comparing classes may load groups, which only prepare() does.
    if (!translations_of(session).code.contains(routine->pcode) &&
        objmgr::has_uncompared_classes(session, group))
        return nullptr;
    rt_translations::known_code& known = look_at(session, routine->pcode, group, routine);
    return translate(session, known, {routine, group, class_id, routine_index, parameters});
} catch (const std::bad_alloc&) {
    return nullptr;
}

const rt_translation* fitting_translation(COB_THIS* session) try {
    frame* at = session->call_stack_list;
    // Expects a frame that already has a translation. Renewal comes first, then the check for
    // nulls, so that the check uses the variables of the translation that will really run.
    if (at->translated->is_outdated) {
        const rt_translation& old = *at->translated;
        // Here the routine itself may be gone, so its pointers in the old translation must not be
        // followed.
        if (!old.may_be_renewed) return nullptr;
        rt_translation* renewed =
            translation_for(session, old.routine, old.group, old.class_id, old.routine_index, old.parameters);
        if (!renewed) return nullptr;
        renewed->slot = old.slot;
        at->translated = renewed;
    }
    const rt_translation& code = *at->translated;
    if (!code.expects_values || !has_null(session, at, code)) return &code;
    // Made at most once for each translation and owned by it. The stored shape is used again, so
    // the p-code needs no second inspection.
    if (!code.with_nulls)
        code.with_nulls =
            translate(session, translations_of(session).code.at(code.code).shape,
                      {code.routine, code.group, code.class_id, code.routine_index, code.parameters}, false);
    if (!code.with_nulls) return nullptr;
    code.with_nulls->slot = code.slot;
    code.with_nulls->call_kind = code.call_kind;
    // From now on the frame belongs to the variant, which expects no values; the next call here
    // therefore returns it without looking for nulls.
    return at->translated = code.with_nulls.get();
} catch (const std::bad_alloc&) {
    return nullptr;
}

call_targets& targets_of(COB_THIS* session) { return translations_of(session).targets; }
translation_options& options_of(COB_THIS* session) { return translations_of(session).options; }

}  // namespace engine

namespace {

// What the routines on the stack point to: the translations that they run in, and the calls that they return
// to.
class running_code {
  public:
    explicit running_code(const COB_THIS* session) {
        // For each frame two addresses matter: the translation itself, and the instruction in its
        // caller's code to return to. They are sorted once so that has() can use a binary search.
        for (const ob_routine_instance* each = session->call_stack_list; each; each = each->below)
            places_.insert(places_.end(), {each->translated, each->caller_call});
        std::ranges::sort(places_, std::less());
        places_.erase(std::unique(places_.begin(), places_.end()), places_.end());
    }
    bool needs(const rt_translation* code) const {
        // The whole chain is searched, because a translation owns its with_nulls: if a routine
        // runs only in the variant, the outer one must stay too.
        for (; code; code = code->with_nulls.get())
            if (has(code, code + 1) ||
                has(code->instructions.data(), code->instructions.data() + code->instructions.size()))
                return true;
        return false;
    }

  private:
    // Tells whether a noted address lies from `first` up to, but not including, `end`. With places
    // 100 and 500, the range 400 to 600 finds 500; the range 200 to 400 also stops at 500, which
    // is past its end, and fails.
    bool has(const void* first, const void* end) const {
        const auto found = std::ranges::lower_bound(places_, first, std::less());
        return found != places_.end() && std::less()(*found, end);
    }

    std::vector<const void*> places_;
};

// Drops translations that no routine runs in any more.
std::unique_ptr<rt_translations> still_needed(std::unique_ptr<rt_translations> all,
                                              const running_code& running) {
    if (!all) return nullptr;
    // The sets below are thinned out first, since the last line depends on what is left of them.
    all->others = still_needed(std::move(all->others), running);
    all->outdated = still_needed(std::move(all->outdated), running);
    std::erase_if(all->code, [&](const auto& each) { return !running.needs(each.second.translation.get()); });
    // An empty set without others is replaced by its own outdated one, so the chain gets shorter;
    // if that is null too, nothing remains.
    return all->code.empty() && !all->others ? std::move(all->outdated) : std::move(all);
}

}  // namespace

static void forget_all(rt_translations* forgotten) {
    if (!forgotten) return;
    engine::change_all(*forgotten, [](rt_translation& each) {
        // Outdated makes running routines leave at the next chance; without renewal they stay in
        // the exact loop, as fitting_translation() then returns null.
        each.is_outdated = true;
        each.may_be_renewed = false;
    });
    forget_all(forgotten->others.get());
    forget_all(forgotten->outdated.get());
}

void engine::forget_code(COB_THIS* session) {
    // The session's pointer is cleared first, so that translations_of() below makes a fresh set.
    // If no routine runs, nothing points into the old one and it is freed on return.
    std::unique_ptr<rt_translations> forgotten(std::exchange(session->translations, nullptr));
    if (!forgotten || !session->call_stack_list) return;
    forget_all(forgotten.get());
    rt_translations& renewed = engine::translations_of(session);
    // The options must be copied before the old set is moved away. Frames still point into that
    // set, so it lives on under the new one.
    renewed.options = forgotten->options;
    renewed.outdated = std::move(forgotten);
}

void engine::drop_forgotten_code(COB_THIS* session) {
    if (!session->translations || !session->translations->outdated) return;
    // The call stack is read anew for each cleaning. Only the outdated sets are thinned; the
    // current set and its others stay whole.
    session->translations->outdated =
        still_needed(std::move(session->translations->outdated), running_code(session));
}

// A routine that runs goes on in its other translation when it is back in the exact loop. All frames are
// complete, since the change comes from outside of translated code.
void engine::choose_activities(COB_THIS* session, std::uint32_t kinds) {
    session->told_activities = kinds;
    std::unique_ptr<rt_translations> left(session->translations);
    const std::uint32_t told = kinds & engine::told_by_steps;
    // Only the activities reported by steps matter. If `kinds` gains just another one, told is
    // unchanged and the set goes back to the session. Without a set there is nothing to do:
    // translations_of() takes told from the session later.
    if (!left || left->told == told) return static_cast<void>(left.release());
    std::unique_ptr<rt_translations> next = std::move(left->others), retired = std::move(left->outdated);
    // One other set is kept, so switching between two choices of activities reuses both. With A
    // current and B in others, a request for B swaps them; a request for C retires B, with the
    // older outdated sets hung under it.
    if (next && next->told != told) {
        next->outdated = std::move(retired);
        retired = std::move(next);
    }
    if (!next) next = std::make_unique<rt_translations>();
    // may_be_renewed is left true here, unlike in forget_all(): the routines still exist, and
    // fitting_translation() finds or makes their translations in the new set.
    engine::change_all(*left, [](rt_translation& each) { each.is_outdated = true; });
    // A set taken back from others was marked outdated when it was put aside. The mark must go, or
    // its translations would be left again at once.
    engine::change_all(*next, [](rt_translation& each) { each.is_outdated = false; });
    next->told = told;
    next->options = left->options;
    next->outdated = std::move(retired);
    // The set put aside has given up both its others and its outdated by now, so the sets don't
    // nest deeper with every switch.
    next->others = std::move(left);
    session->translations = next.release();
}
