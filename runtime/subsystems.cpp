// Finds the functions that the lines `backing` and `family` name in the texts of the system classes
// (runtime/classes/*.txt).
#include "controls/controls.h"
#include "objmgr/backing.h"
#include "systemtypes.h"

namespace {

constexpr std::size_t most_backings = 4;

struct family_row {
    std::uint16_t class_id;
    const control_family& (*family)();
};
struct backing_row {
    std::uint16_t class_id;
    backing_function all[most_backings];
};

}  // namespace

#include "subsystems.inc"

const control_family& family_of(std::uint16_t class_id) {
    static constexpr struct : control_family {
    } without_own_steps;
    const auto found = std::ranges::find(families, class_id, &family_row::class_id);
    return found != std::end(families) ? found->family() : without_own_steps;
}

std::span<const backing_function> backings_of(std::uint16_t class_id) {
    const auto found = std::ranges::find(backings, class_id, &backing_row::class_id);
    if (found == std::end(backings)) return {};
    return {found->all, std::ranges::find(found->all, nullptr)};
}
