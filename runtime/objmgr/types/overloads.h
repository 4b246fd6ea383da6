// Choosing the routine that fits a call best, among those of one name.
//
// Every argument costs something: 0 where the types are equal, little for a conversion that widens, more for
// one that may fail. The first position at which two candidates differ decides between them. A list of any
// length costs more than any other parameter, and counts as one position behind the arguments, so that a
// routine without such a list goes first. Candidates that are equal everywhere make the call ambiguous.
//
//     ob_argmatch_call call(u"show", false, from_anywhere, 2);
//     if (ob_argmatch_arg_add(session, &call, given) == proto_found) ...
//     std::int32_t slot = ob_argmatch_best_prototype(session, &call, group, record, &status, 1);
//
// A call lives on the stack and allocates nothing for the usual number of arguments.
#pragma once

#include <memory>

#include "classplace.h"
#include "objmgr/prototypes.h"
#include "objmgr/shortarray.h"

namespace objmgr {

enum class argument_kind : std::uint8_t { number, text, any, object, other };

struct call_argument {
    argument_kind kind;
    bool is_array;
    bool by_reference;
    std::uint16_t type;
    class_place place;  // the resolved class, if the type is one
    std::uint32_t dimensions;
    const ob_array_bound* bounds;
};

}  // namespace objmgr

struct ob_argmatch_call {
    ob_argmatch_call(const char16_t* called, bool event, std::uint32_t from, std::uint32_t argument_count)
        : name(called), is_event(event), situation(from), arguments(argument_count) {}

    const char16_t* name;  // without qualifier, and without the mark of an event
    bool is_event;
    std::uint32_t situation;
    std::uint32_t count = 0;
    objmgr::short_array<objmgr::call_argument, objmgr::usual_arguments> arguments;
};

// Returns proto_found, or proto_argument_type when the class of the argument can't be found.
std::uint32_t ob_argmatch_arg_add(COB_THIS* session, ob_argmatch_call* call, const ob_given_argument& given);
// Returns the slot; -1 when no routine fits, -2 when the call is ambiguous. The status is 0 only with a slot.
std::int32_t ob_argmatch_best_prototype(COB_THIS* session, ob_argmatch_call* call, ob_group* group,
                                        ob_class_entry* record, std::uint32_t* status,
                                        std::uint32_t exact_bounds);
