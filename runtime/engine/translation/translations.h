// The code that a session runs: looked at before it runs first, and translated when it first runs unwatched.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <tuple>
#include <unordered_map>

#include "calls/calltargets.h"
#include "verify.h"

namespace engine {

// By class, slot and number of arguments.
using call_targets =
    std::map<std::tuple<const OB_RUNTIME_CLASS*, std::uint16_t, std::uint32_t>, std::unique_ptr<call_target>>;

// For tests and measurements: an opcode that is left to its handler, whether anything is translated, and when
// a loop becomes machine code.
struct translation_options {
    static constexpr std::uint32_t never = 0xFFFFFFFF;

    std::int32_t by_handler = -1;
    bool only_exact = false;
    std::uint32_t rounds = 1000;
};
}  // namespace engine

// The names of types and classes that scripts have asked for last (anysteps.h).
struct known_names {
    struct entry {
        std::uint64_t type;
        const char16_t* name;  // lasts
    };
    std::array<entry, 64> entries;

    entry& at(std::uint64_t type) { return entries[(type ^ type >> 5) % entries.size()]; }
};

// All that a session has looked at. Translated code stays where it is, since instructions lead to each other.
struct rt_translations {
    known_names names{};
    engine::call_targets targets;
    called_classes destroy_events;
    // Of one call each.
    std::deque<called_classes> called;
    std::deque<std::vector<named_call>> named_calls;
    std::deque<triggered_event> triggered;
    struct known_code {
        engine::code_shape shape;
        std::unique_ptr<rt_translation> translation;
        bool can_translate = true;
    };
    std::unordered_map<const ob_pcode_blk*, known_code> code;
    engine::translation_options options;
    // By message, group, class, routine and line. Their texts last.
    std::map<std::array<std::uint32_t, 5>, rt_error_record> errors;
    // What the steps tell (activities.h), and the translations that tell something else.
    std::uint32_t told = 0;
    std::unique_ptr<rt_translations> others;
    // Forgotten while routines ran on it. Their translated code is left at the next chance.
    std::unique_ptr<rt_translations> outdated;
};

namespace engine {

struct prepared_code {
    bool is_sound;
    std::uint32_t deepest;              // operands
    const rt_translation* translation;  // null when the code can't be translated, or is watched
};
// The code of the routine that was opened last, or an expression that is evaluated in it.
prepared_code prepare(COB_THIS* session, ob_pcode_blk* code);

// That of the code that is running, looked at anew.
code_shape shape_of_running_code(COB_THIS* session);

// The translation in which the innermost routine, whose frame and operands are complete, can go on. Null:
// none.
const rt_translation* fitting_translation(COB_THIS* session);

call_targets& targets_of(COB_THIS* session);

// That of a routine that translated code calls. Null when it must be called through the exact loop.
rt_translation* translation_for(COB_THIS* session, ob_routine* routine, ob_group* group,
                                std::uint16_t class_id, std::uint16_t routine_index,
                                std::uint32_t parameters);

translation_options& options_of(COB_THIS* session);

}  // namespace engine
