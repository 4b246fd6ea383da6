// What a component does for the session that has made it. Attached to the component's own.
#pragma once

#include <optional>

#include "sql/outsidework.h"

namespace comserver {

struct caller_work {
    std::optional<sql::outside_work> its;  // nothing when no script has made it
};

}  // namespace comserver
