// Estimates the work of libxml2 for a schema. It grows with the cube of the optional parts of a type, for its
// automaton, and with the square of the keys that must differ from each other.
#pragma once

#include <cstdint>

struct _xmlNode;

namespace shr::xml {

// Returns the work for the schema itself, in units of win/allowance.h.
std::int64_t work_of_schema(const _xmlNode* schema);
// Returns the work for the keys in the document; counting ends when it is above `most`. Without
// `compares_all`, only keys to which an element further out refers are compared with each other.
std::int64_t work_of_keys(const _xmlNode* schema, const _xmlNode* root, std::int64_t most, bool compares_all);

}  // namespace shr::xml
