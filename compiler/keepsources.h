#pragma once

#include "declare.h"

namespace quillon {

void keep_sources(unit& unit, const source_entry& entry, std::vector<declared_class>& classes);

}  // namespace quillon
