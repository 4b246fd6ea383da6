/*
 * Checks values that pass between components and a runtime: whether a record may enter this
 * runtime, whether a number survives conversion to a type, and which record a reference packet
 * leads to.
 */
#include "recordcopy.h"

#include <cmath>

#include "objmgr/objects.h"
#include "values/assign.h"

namespace {

// Objects and arrays that could hold them may enter only the session they belong to. An array is
// judged by its item type alone, without a look at the items.
bool may_enter(const COB_THIS* runtime, const value_record& value) {
    if (!value.bits) return true;
    if (!value.is_array()) return !holds_object(value) || value.pointer<OB_OBJECT>()->session == runtime;
    const auto* array = value.pointer<ob_array>();
    return array->session == runtime || !(is_class_type(array->item_type) || array->item_type == type_any);
}

template <typename Runtime>
value_record* record_behind(const COB_THIS* runtime, OVIUnknown* shown, const OVIID& id) {
    value_record* record = nullptr;
    auto inner = interop::query<Runtime>(shown, id);
    const bool is_there = inner && inner->GetValueRecord(&record) >= 0 && record;
    return is_there && may_enter(runtime, *record) ? record : nullptr;
}

// Whether a number keeps its value in the type, but for digits behind the point.
bool is_kept(COB_THIS* runtime, const value_record& number, std::uint16_t type) {
    if (number.type == type) return true;
    const double before = ot_get_double_value(runtime, &number);
    const double after = numbers::visit(type, [&](auto target) {
        using kept = numbers::number<target>;
        return numbers::convert<double>(numbers::read<kept>(runtime, number));
    });
    // The number goes to the type and back, and may change by less than 1 or a millionth of
    // itself, whichever is more. So 3.7 may lose its fraction, but 70000 fails for a 16-bit
    // integer: the nearest value, 65535, is 4465 away.
    return std::abs(before - after) < std::max(1.0, std::abs(before) * 1e-6);
}

}  // namespace

bool fits_number(COB_THIS* runtime, std::uint16_t type, const value_record& value) {
    if (ot_type_attr(type) != 1 || value.is_null()) return true;
    return !value.is_array() && ot_type_attr(value.type) == 1 && is_kept(runtime, value, type);
}

value_record* record_for(COB_THIS* runtime, OVIValue* value) {
    return record_behind<OVIValueRuntime>(runtime, value, OVIID_OVIValueRuntime);
}
value_record* record_for(COB_THIS* runtime, OVIArray* array) {
    return record_behind<OVIArrayRuntime>(runtime, array, OVIID_OVIArrayRuntime);
}

// For a variable the packet's target is the record itself; for a field or an item it is the
// object, from which the record is fetched by index.
value_record* referred_record(COB_THIS* runtime, const value_record* record) {
    if (!record->is_packet()) return const_cast<value_record*>(record);
    const auto* packet = record->pointer<ot_refpak>();
    if (!packet || packet->kind == refpak_variable)
        return packet ? static_cast<value_record*>(packet->target) : nullptr;
    auto* object = static_cast<OB_OBJECT*>(packet->target);
    if (!object) return nullptr;
    return packet->kind == refpak_field
               ? ot_get_field_lv(runtime, object, packet->field_index)
               : ot_get_field_item_lv(runtime, object, packet->field_index, packet->item_index);
}
