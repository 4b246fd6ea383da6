// Opcodes that have a number, but never had a meaning: the family `none`.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "opcodes.h"

#define REFUSE(name)                                                                             \
    std::int32_t sm_##name(COB_THIS* session, const std::uint16_t*, COB_THIS*, expr_stack_slot*, \
                           std::int32_t) {                                                       \
        rt_error(session, error::damaged_code);                                                  \
        return 0;                                                                                \
    }
#define HANDLER_none(name) , REFUSE(name)
// HANDLER_none gives a comma and the function. For other families there is no comma, and so no function.
#define SECOND(first, ...) __VA_ARGS__
#define AFTER_COMMA(...) SECOND(__VA_ARGS__)
#define OPCODE(number, name, words, taken, effect, family) AFTER_COMMA(HANDLER_##family(name))
#include "opcodes.def"
#undef OPCODE
