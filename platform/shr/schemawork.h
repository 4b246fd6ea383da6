// Estimates the work of libxml2 for a schema. It grows with the cube of the optional parts of a type, for its
// automaton, and with the square of the keys that must differ from each other.
#pragma once

#include <cstdint>

struct _xmlNode;

namespace shr::xml {

// Returns the work for the schema itself, in units of win/allowance.h.
std::int64_t work_of_schema(const _xmlNode* schema);
// Returns the work for the keys in the document, or at least `most` when there is more. Without
// `compares_all` only the keys count to which elements further out refer.
std::int64_t work_of_keys(const _xmlNode* schema, const _xmlNode* root, std::int64_t most, bool compares_all);

}  // namespace shr::xml
