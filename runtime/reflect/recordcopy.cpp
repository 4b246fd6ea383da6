#include "recordcopy.h"

#include "assign.h"
#include "objects.h"

value_record* referred_record(COB_THIS* runtime, const value_record* record) {
    if (record->reference_mode() != value_flag::reference_packet) return const_cast<value_record*>(record);
    const auto* packet = record->pointer<ot_refpak>();
    if (!packet || packet->kind == refpak_variable)
        return packet ? static_cast<value_record*>(packet->target) : nullptr;
    auto* object = static_cast<OB_OBJECT*>(packet->target);
    if (!object) return nullptr;
    return packet->kind == refpak_field
               ? ot_get_field_lv(runtime, object, packet->field_index)
               : ot_get_field_item_lv(runtime, object, packet->field_index, packet->item_index);
}
