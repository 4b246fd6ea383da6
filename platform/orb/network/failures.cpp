/*
 * Translates between the ORB's system exceptions and the numbers of `failure`, in both directions
 * with one table. `outcome_of` finds the place of an exception by its name and adds the first
 * number; `raise` subtracts it and calls the function at that place, which throws. So the table
 * must keep the order of the enumeration. What the table lacks becomes `unknown`, except for a
 * timeout.
 */
#include "orb/network/failures.h"

namespace orb {

namespace {

struct system_exception {
    const char* name;
    void (*raise)(CORBA::CompletionStatus completed);
};

// A table can't hold types, but it can hold pointers to the instances of this function, which all
// have the same signature.
template <typename Exception>
void raise_one(CORBA::CompletionStatus completed) {
    throw Exception(0, completed);
}

// In the order of their numbers, which begin with 2.
constexpr system_exception exceptions[] = {
    {"BAD_CONTEXT", raise_one<CORBA::BAD_CONTEXT>},
    {"BAD_INV_ORDER", raise_one<CORBA::BAD_INV_ORDER>},
    {"BAD_PARAM", raise_one<CORBA::BAD_PARAM>},
    {"BAD_OPERATION", raise_one<CORBA::BAD_OPERATION>},
    {"BAD_TYPECODE", raise_one<CORBA::BAD_TYPECODE>},
    {"COMM_FAILURE", raise_one<CORBA::COMM_FAILURE>},
    {"DATA_CONVERSION", raise_one<CORBA::DATA_CONVERSION>},
    {"FREE_MEM", raise_one<CORBA::FREE_MEM>},
    {"IMP_LIMIT", raise_one<CORBA::IMP_LIMIT>},
    {"INTERNAL", raise_one<CORBA::INTERNAL>},
    {"INTF_REPOS", raise_one<CORBA::INTF_REPOS>},
    {"INV_FLAG", raise_one<CORBA::INV_FLAG>},
    {"INV_IDENT", raise_one<CORBA::INV_IDENT>},
    {"INV_OBJREF", raise_one<CORBA::INV_OBJREF>},
    {"INVALID_TRANSACTION", raise_one<CORBA::INVALID_TRANSACTION>},
    {"INITIALIZE", raise_one<CORBA::INITIALIZE>},
    {"MARSHAL", raise_one<CORBA::MARSHAL>},
    {"NO_IMPLEMENT", raise_one<CORBA::NO_IMPLEMENT>},
    {"NO_MEMORY", raise_one<CORBA::NO_MEMORY>},
    {"NO_RESOURCES", raise_one<CORBA::NO_RESOURCES>},
    {"NO_RESPONSE", raise_one<CORBA::NO_RESPONSE>},
    {"NO_PERMISSION", raise_one<CORBA::NO_PERMISSION>},
    {"OBJ_ADAPTER", raise_one<CORBA::OBJ_ADAPTER>},
    {"OBJECT_NOT_EXIST", raise_one<CORBA::OBJECT_NOT_EXIST>},
    {"PERSIST_STORE", raise_one<CORBA::PERSIST_STORE>},
    {"TRANSACTION_REQUIRED", raise_one<CORBA::TRANSACTION_REQUIRED>},
    {"TRANSACTION_ROLLEDBACK", raise_one<CORBA::TRANSACTION_ROLLEDBACK>},
    {"TRANSIENT", raise_one<CORBA::TRANSIENT>},
    {"UNKNOWN", raise_one<CORBA::UNKNOWN>},
};

constexpr std::uint32_t first_number = static_cast<std::uint32_t>(failure::bad_context);
// With 29 entries and 2 as the first number, the last must be 29 + 2 - 1 = 30. This notices a
// missing or an extra entry, but not two that have changed places.
static_assert(std::size(exceptions) + first_number - 1 == static_cast<std::uint32_t>(failure::unknown));

}  // namespace

outcome outcome_of(const CORBA::SystemException& error) {
    const std::string_view name = error._name();
    // COMPLETED_MAYBE counts like COMPLETED_YES: only a sure no rules out that the operation has
    // run.
    const bool may_have_run = error.completed() != CORBA::COMPLETED_NO;
    // Not in the table, so it would otherwise end as `unknown`.
    if (name == "TIMEOUT") return {failure::no_response, {}, may_have_run};
    for (std::uint32_t i = 0; i < std::size(exceptions); ++i)
        if (name == exceptions[i].name) return {static_cast<failure>(first_number + i), {}, may_have_run};
    return {failure::unknown, {}, may_have_run};
}

void raise(failure reason, bool may_have_run) {
    const auto number = static_cast<std::uint32_t>(reason);
    // A number below the first wraps around, as 1 - 2 gives 4294967295, so one comparison covers
    // both ends of the table. Outside of it the last entry, UNKNOWN, is thrown.
    const std::uint32_t place = number - first_number;
    exceptions[place < std::size(exceptions) ? place : std::size(exceptions) - 1].raise(
        may_have_run ? CORBA::COMPLETED_MAYBE : CORBA::COMPLETED_NO);
    std::abort();  // not reached: each of them throws
}

}  // namespace orb
