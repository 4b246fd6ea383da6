// The p-code that a session has verified, and its translations. Code is verified before it first runs, and
// translated when it first runs without a debugger or trace.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <tuple>
#include <unordered_map>

#include "calls/calltargets.h"
#include "verify.h"

namespace engine {

// What calls lead to, by class, slot and number of arguments.
using call_targets =
    std::map<std::tuple<const OB_RUNTIME_CLASS*, std::uint16_t, std::uint32_t>, std::unique_ptr<call_target>>;

// Settings for tests and measurements: an opcode that always runs through its handler (-1: none), whether
// nothing is translated, and after how many rounds or calls code becomes machine code.
struct translation_options {
    static constexpr std::uint32_t never = 0xFFFFFFFF;

    std::int32_t by_handler = -1;
    bool only_exact = false;
    std::uint32_t rounds = 1000;
};
}  // namespace engine

// Caches the names of types and classes that scripts have asked for (name_type in anysteps.h).
struct known_names {
    struct entry {
        std::uint64_t type;
        const char16_t* name;  // a lasting text (lastingtexts.h)
    };
    std::array<entry, 64> entries;

    entry& at(std::uint64_t type) { return entries[(type ^ type >> 5) % entries.size()]; }
};

// All p-code that a session has verified. Translated code never moves: instructions point to each other.
struct rt_translations {
    known_names names{};
    engine::call_targets targets;
    called_classes destroy_events;
    // Caches, each entry for one call instruction.
    std::deque<called_classes> called;
    std::deque<std::vector<named_call>> named_calls;
    struct known_code {
        engine::code_shape shape;
        std::unique_ptr<rt_translation> translation;
        bool can_translate = true;
    };
    std::unordered_map<const ob_pcode_blk*, known_code> code;
    engine::translation_options options;
    // Errors that were raised, by message, group, class, routine and line. Their texts are lasting ones.
    std::map<std::array<std::uint32_t, 5>, rt_error_record> errors;
    // The activities that these translations report (activities.h), and translations for other activities.
    std::uint32_t told = 0;
    std::unique_ptr<rt_translations> others;
    // Translations that were discarded while routines ran in them, which leave them at the next chance.
    std::unique_ptr<rt_translations> outdated;
};

namespace engine {

struct prepared_code {
    bool is_sound;
    std::uint32_t deepest;  // most operands at once
    // null when the code can't be translated, or a debugger or trace follows it
    const rt_translation* translation;
};
// Verifies and translates the code of the routine that was opened last; an expression in it is only verified.
prepared_code prepare(COB_THIS* session, ob_pcode_blk* code);

// Verifies the running code anew, and returns its shape.
code_shape shape_of_running_code(COB_THIS* session);

// Returns the translation in which the innermost routine, whose frame is complete, can go on, or null.
const rt_translation* fitting_translation(COB_THIS* session);

call_targets& targets_of(COB_THIS* session);

// Returns the translation of a routine, or null when it must be called through the exact loop.
rt_translation* translation_for(COB_THIS* session, ob_routine* routine, ob_group* group,
                                std::uint16_t class_id, std::uint16_t routine_index,
                                std::uint32_t parameters);

translation_options& options_of(COB_THIS* session);

}  // namespace engine
