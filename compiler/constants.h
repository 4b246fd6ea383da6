// Values that are known when a program is compiled.
#pragma once

#include "scope.h"

namespace quillon {

// Returns the value of an expression; null when it is not constant, or not known yet.
const literal* constant_of(name_scope& scope, const expression& value);
// Returns the value of a call such as Date("31/12/2026"), whose text some countries read otherwise, so that
// all computers get the same date. Null for all other calls.
const literal* date_everywhere(name_scope& scope, const call_use& call);
// Returns the value of a constant that is being declared. When it has none, reports that and returns null.
const literal* value_of_constant(name_scope& scope, const variable& declared, const value_type& type);
// Converts a literal to another type. When that is not possible, reports it and returns null.
const literal* turned_into(unit& unit, const literal& value, const value_type& type);
literal* make_literal(unit& unit, std::uint32_t line, const value_type& type, std::uint64_t bits,
                      const void* cell = nullptr);
// Returns the arguments for a function that reads one item of an array: the number of subscripts, and an
// array of them.
std::vector<expression*> passed_subscripts(unit& unit, const item_use& use);
// Returns the item of an enumeration that has this name; null when there is none.
const literal* find_item(unit& unit, std::uint32_t line, const name* word);

// The literal as the runtime keeps values. The record owns nothing.
value_record record_of(const literal& value);
// Makes a literal of a value, which lies in a pool of the group or in the heap.
literal* literal_of(unit& unit, std::uint32_t line, ob_group* group, const value_record& value);

// Whether the array has room for the items of the list. Reports it when there is none.
bool has_room(unit& unit, const value_type& array, const list_use& list);
// Makes the expression the initial value of a variable that is declared. Reports it when it can't be one.
void set_initial(name_scope& scope, value_record& variable, const value_type& type, const expression& value,
                 const name* word);

inline bool is_always_true(const expression& condition) {
    return condition.kind == expression_kind::literal && as<literal>(condition).bits == 1;
}

}  // namespace quillon
