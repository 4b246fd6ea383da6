/*
 * Finds the control family for a class id through a switch generated from a list, with a plain
 * fallback for other ids.
 */
#include "controls/controls.h"
#include "systemtypes.h"

const control_family& family_of(std::uint16_t class_id) {
    static constexpr struct : control_family {
    } without_own_steps;
    switch (class_id) {
#define OV_FAMILY(function, its_class) \
    case system_type::its_class::id:   \
        return function();
#include "controls/controlfamilies.def"
#undef OV_FAMILY
        default: return without_own_steps;
    }
}
