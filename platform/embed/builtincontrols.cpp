/*
 * Finds a control class by its class id or its program id; both searches run over the same two
 * controls.
 */
#include "embed/builtincontrols.h"

#include <algorithm>

#include "com/ids.h"
#include "shr/textview.h"

namespace embed {

namespace {

template <class Matches>
const control_class* find(Matches matches) {
    // Each lambda makes its own instance of this function and table, so the two searches return
    // different pointers for one control.
    static const control_class all[] = {xps_document_control(), ink_picture_control()};
    const auto* const found = std::ranges::find_if(all, matches);
    return found == std::end(all) ? nullptr : found;
}

}  // namespace

const control_class* built_in_control(const CLSID& id) {
    return find([&](const control_class& each) { return com::id_of(each.class_id) == id; });
}

const control_class* built_in_control(std::u16string_view prog_id) {
    return find([&](const control_class& each) { return shr::same_name(each.prog_id, prog_id); });
}

}  // namespace embed
