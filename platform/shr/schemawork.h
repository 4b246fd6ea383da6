// What it takes to make automata of a schema's types: libxml2 needs the cube of the parts that may be
// missing.
#pragma once

#include <cstdint>
#include <string_view>

namespace shr::xml {

// In units of win/allowance.h. 0 for what is no schema.
std::int64_t work_of_schema(std::string_view bytes);

}  // namespace shr::xml
