// The routines that calls from translated code lead to.
//
// A call finds its routine when it first runs, and remembers it in its instruction, which belongs to one
// session. The call of a method remembers it for the object's class. Once an object of a second class has
// come, it looks the routine up by class.
#pragma once

#include "frames.h"
#include "objmgr/backing.h"

struct call_target {
    ob_called_routine routine;
    ob_routine* body;            // of a script, else null
    const rt_translation* code;  // null: the routine goes through the exact loop
    // Called lightly: the code takes over the arguments, and the call writes only three words of the frame
    // (frames.h).
    bool is_light;
    bool is_empty;  // an event without a script
    // Distance of the frame from the first argument.
    std::int32_t frame_distance;
    const rt_instruction* start;  // where `code` starts
};

namespace engine {
enum class passing;
}

// What a call by name leads to, for objects of the class and arguments of these types.
struct named_call {
    struct parameter {
        const value_record* declared;
        engine::passing passed;
        const OB_RUNTIME_CLASS* taken;  // class of the object that was passed last
    };
    static constexpr std::size_t most_arguments = 8;

    const OB_RUNTIME_CLASS* runtime_class;
    std::array<ob_class_hndl, most_arguments> types;
    const call_target* target;
    std::array<parameter, most_arguments> parameters;
    // Set for a member that the class does not declare (openclasses.h). Then there is no target.
    object_backing::member_call* open = nullptr;
    const char16_t* name = nullptr;
};

// A hash table of what a call leads to, by the object's class. The factor keeps the classes apart.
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
    // Fills the table. False when two classes collide.
    bool place(std::span<const entry> all);
};

namespace engine {

// Returns the routine behind a slot of the class. Null when the class has none.
const call_target* find_target(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot,
                               std::uint32_t arguments);
// Returns the destroy event of the class. Null when it can't be called lightly.
const call_target* find_destroy_event(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class);
// Returns the routine behind a slot of a class that the caller's group names.
const call_target* find_in_class(COB_THIS* session, const rt_translation& caller, std::uint16_t class_id,
                                 std::uint16_t slot, std::int32_t arguments);
// Returns the function that PUSH_FUNC_CLASS and the opcode behind it call.
const call_target* find_named_function(COB_THIS* session, const rt_translation& caller,
                                       const rt_instruction* call);
const call_target* find_system_function(COB_THIS* session, std::uint16_t slot, std::uint32_t arguments);
// Whether the topmost operands can be the parameters without being converted or copied.
bool fit(COB_THIS* session, const call_target& target);

}  // namespace engine
