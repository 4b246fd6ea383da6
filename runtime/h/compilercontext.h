// What the compiler tells the object manager about the source that it is working on.
#pragma once

#include "group.h"

struct compiler_context {
    const char16_t* current_namespace;   // null for none
    shr_list* namespaces;                // names of those in use
    ob_group* event_types;               // whose type names are those of system events' arguments
    std::uint16_t external_event_class;  // 0 for none
    std::uint32_t routine_value;         // given to the routines declared for it
};

// Computes an expression as the running routine sees it. 1 when it could.
OV_EXPORT std::uint32_t ob_cm_evaluate_expression(COB_THIS* session, const char16_t* expression,
                                                  value_record* value);
