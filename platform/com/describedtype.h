// Type information of a type in a library.
#pragma once

#include <cstdint>
#include <memory>

#include "com/description.h"

namespace com {

reference<ITypeInfo> type_info(std::shared_ptr<const type_description> type, reference<ITypeLib> library,
                               std::uint32_t index);

}  // namespace com
