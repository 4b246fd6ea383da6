// The sort order that the object of a list view or tree view asks for.
#pragma once

#include "controls/controls.h"

namespace ctlmethods {

enum class sort_type : std::int16_t { unsorted, up, down, by_event };

inline sort_type sort_type_of(const FN_CTLDATA& view) {
    return static_cast<sort_type>(visible_fields(view).number(attribute::sorttype));
}

}  // namespace ctlmethods
