// Returns " 2/5" for routine 5 of type 2 when the engine would refuse its code. The compiler must never make
// such code.
#pragma once

#include <gtest/gtest.h>

#include "../../runtime/engine/translation/verify.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"

inline std::string unsound_routines(COB_THIS* session, ob_group* group) {
    std::string names;
    const ob_type_descript* types = group->types->descriptors;
    ob_looksym* shared = session->group_table[group->id].shared_variables;
    for (std::uint32_t i = 0; i < types->used; ++i) {
        const ob_routlist* list = types->records[i]->routines;
        for (std::uint32_t j = 0; list && j < list->count; ++j) {
            const ob_routine& routine = list->routines[j];
            if (!routine.pcode || !routine.pcode->code_bytes) continue;
            engine::code_scope scope{group, routine.pool,
                                     routine.locals.names ? routine.locals.names->count : 0,
                                     shared && shared->names ? shared->names->count : 0};
            engine::code_shape shape = engine::inspect(*routine.pcode, scope);
            bool fits = shape.deepest <= routine.pcode->stack_depth;
            if (!shape.is_sound || !fits)
                names += " " + std::to_string(i) + "/" + std::to_string(j) + (fits ? "" : " depth");
        }
    }
    return names;
}
