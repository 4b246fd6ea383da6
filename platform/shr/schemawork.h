// What libxml2 needs to validate with a schema: the cube of the parts that may be missing in a type, for its
// automaton, and the square of the keys that must differ from each other.
#pragma once

#include <cstdint>

struct _xmlNode;

namespace shr::xml {

// In units of win/allowance.h.
std::int64_t work_of_schema(const _xmlNode* schema);
// Of its keys in this document; when it is more than `most`, maybe not all. A validator that was given the
// schema compares only those to which elements around them refer.
std::int64_t work_of_keys(const _xmlNode* schema, const _xmlNode* root, std::int64_t most, bool compares_all);

}  // namespace shr::xml
