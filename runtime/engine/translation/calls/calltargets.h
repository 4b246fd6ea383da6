// What calls from translated code lead to.
//
// A call finds its routine when it first runs, and remembers it: an instruction belongs to one session. Calls
// of objects remember it for one class; where a second class comes along, they look it up by class.
#pragma once

#include "frames.h"
#include "objmgr/backing.h"

struct call_target {
    ob_called_routine routine;
    ob_routine* body;            // of a script, else null
    const rt_translation* code;  // null: the routine goes through the exact loop
    // The code is there and takes over its arguments itself: a call writes three words of the frame.
    bool is_light;
    bool is_empty;  // an event without a script
    // From the first argument to the frame.
    std::int32_t frame_distance;
    const rt_instruction* start;  // of a light one
};

namespace engine {
enum class passing;
}

// What a call by name leads to, for objects of the class and arguments of these types.
struct named_call {
    struct parameter {
        const value_record* declared;
        engine::passing passed;
        const OB_RUNTIME_CLASS* taken;  // that of the object that it got last
    };
    static constexpr std::size_t most_arguments = 8;

    const OB_RUNTIME_CLASS* runtime_class;
    std::array<ob_class_hndl, most_arguments> types;
    const call_target* target;
    std::array<parameter, most_arguments> parameters;
    // A member that the class does not declare, whatever the arguments are: then there is no target.
    object_backing::member_call* open = nullptr;
    const char16_t* name = nullptr;
};

// What a call leads to, by the classes of the objects that it has met. The factor is such that none of these
// takes another's place.
struct called_classes {
    static constexpr std::uint32_t bits = 6;
    struct entry {
        const OB_RUNTIME_CLASS* runtime_class;
        const call_target* target;
    };

    std::uint32_t factor = 0x9E3779B1;
    std::array<entry, 1 << bits> entries{};

    entry& at(const OB_RUNTIME_CLASS* runtime_class) {
        const auto address = static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(runtime_class));
        return entries[address * factor >> (32 - bits)];
    }
    void add(const entry& added);

  private:
    // False when one has taken another's place.
    bool place(std::span<const entry> all);
};

// The event that a text names, for objects of the class (triggersteps.cpp). Without a target it has no
// script.
struct triggered_event {
    const OB_RUNTIME_CLASS* runtime_class;
    const char16_t* name;  // lasts
    const call_target* target;
};

namespace engine {

// The routine behind a slot of the class. Null when the class has none.
const call_target* find_target(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot,
                               std::uint32_t arguments);
// The destroy event of the class. Null when it can't be called as light routines are.
const call_target* find_destroy_event(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class);
// The same for a class that the caller's group names.
const call_target* find_in_class(COB_THIS* session, const rt_translation& caller, std::uint16_t class_id,
                                 std::uint16_t slot, std::int32_t arguments);
// The function that PUSH_FUNC_CLASS and the call behind it mean.
const call_target* find_named_function(COB_THIS* session, const rt_translation& caller,
                                       const rt_instruction* call);
const call_target* find_system_function(COB_THIS* session, std::uint16_t slot, std::uint32_t arguments);
// Whether the topmost operands can be the parameters without being converted or copied.
bool fit(COB_THIS* session, const call_target& target);

}  // namespace engine
