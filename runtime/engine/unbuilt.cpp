// Opcodes that can't be executed: some never could, others have no handler yet. A handler defined elsewhere
// takes the place of the one here.
#include "engine.h"
#include "exceptions.h"
#include "loop.h"
#include "opcodes.h"

namespace {

constexpr std::uint32_t internal_failure = 25010;

std::int32_t refuse(COB_THIS* session) {
    rt_error(session, internal_failure);
    return 0;
}

}  // namespace

#define OPCODE(number, name, words, taken, effect, family)                                   \
    [[gnu::weak]] std::int32_t sm_##name(COB_THIS* session, const std::uint16_t*, COB_THIS*, \
                                         expr_stack_slot*, std::int32_t) {                   \
        return refuse(session);                                                              \
    }
#include "opcodes.def"
#undef OPCODE
