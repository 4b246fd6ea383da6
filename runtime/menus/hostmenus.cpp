// Reads a menu item for a host that shows the menu itself.
#include "menus/menurecord.h"

#include "objmgr/objects.h"
#include "shownmenu.h"
#include "systemtypes/windows.h"
#include "values/convert.h"

std::uint32_t FN_FieldGetMN(COB_THIS* session, OB_OBJECT* item, FN_MENU_RECORD* record, std::uint32_t) {
    using field = system_type::menu::field;
    if (!item || !record || !menus::is_menu(item)) return 0;
    const visible_fields fields = menus::fields_of(session, item);
    const std::vector<OB_OBJECT*> parts = menus::parts_of(session, item);
    const auto list =
        static_cast<OB_OBJECT**>(shr_heap_alloc(session->heap, (parts.size() + 1) * sizeof(OB_OBJECT*), 0));
    if (!list) return 0;
    *std::ranges::copy(parts, list).out = nullptr;

    record->text = static_cast<const char16_t*>(ob_get_ptr_field(session, item, field::text));
    record->visible = fields.is_true(attribute::visible);
    record->enabled = fields.is_true(attribute::enabled);
    record->flags = static_cast<std::uint16_t>(
        (record->enabled ? 0 : MF_GRAYED) | (fields.is_true(attribute::checked) ? MF_CHECKED : 0) |
        (fields.is_true(attribute::default_) ? MF_DEFAULT : 0) | (parts.empty() ? 0 : MF_POPUP));
    record->shortcut = static_cast<std::uint32_t>(fields.number(attribute::shortcut));
    value_record user_data{};
    ob_get_field(session, item, field::userdata, &user_data);
    record->user_data = ot_get_longptr_value(session, &user_data);
    record->parts = list;
    return 1;
}
