// The result codes that scripts get for work on a control's object: 0 when it is done, the codes below, and
// -9 for all other outcomes. Native code also gets the outcome, in the upper half of the number.
#pragma once

#include <algorithm>
#include <span>

#include "automation/outcomes.h"

namespace ole {

struct coded_outcome {
    automation::outcome what;
    std::int16_t code;
};
using outcome_codes = std::span<const coded_outcome>;

inline constexpr std::int16_t no_code = -9;
constexpr std::uint32_t told(automation::outcome what, outcome_codes codes) {
    const auto found = std::ranges::find(codes, what, &coded_outcome::what);
    return automation::packed(what, found == codes.end() ? no_code : found->code);
}

namespace codes {

inline constexpr outcome_codes none;

using enum automation::outcome;

inline constexpr coded_outcome activating[] = {
    {no_object, -1}, {no_part, -2}, {no_place_for_verb, -3}, {no_verbs, -4}, {verb_not_run, -5}};
inline constexpr coded_outcome copying[] = {{no_object, -1}, {clipboard_not_set, -2}, {not_saved, -2}};
inline constexpr coded_outcome dragging[] = {{no_object, -1}, {drag_cancelled, 1}, {dragged_out, 2}};
inline constexpr coded_outcome pasting[] = {{nothing_to_embed, -1}, {cancelled, 1}};
inline constexpr coded_outcome inserting[] = {{no_such_file, -1}, {no_link_source, -2}, {cancelled, 1}};
inline constexpr coded_outcome inserting_class[] = {{unknown_class, -1}};
inline constexpr coded_outcome opening[] = {
    {file_not_read, -1}, {no_compound_file, -1}, {storage_closed, -2}};
inline constexpr coded_outcome using_object[] = {{no_object, -1}};
inline constexpr coded_outcome saving[] = {{no_object, -1}, {no_control, -1}};
inline constexpr coded_outcome saving_elsewhere[] = {
    {no_object, -1}, {storage_not_open, -2}, {bad_member_name, -3}, {other_storage_closed, -4}};

}  // namespace codes

}  // namespace ole
