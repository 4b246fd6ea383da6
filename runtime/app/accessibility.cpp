// Tells screen readers the accessible names and roles that objects have. The window layer adds the rest.
#include "controls/controls.h"
#include "gui/accessible.h"
#include "procedures.h"

void app::describe(const FN_CTLDATA& record, WPARAM wparam, LPARAM part) {
    gui::accessible* const what = part == OBJID_CLIENT ? gui::asked_by(wparam) : nullptr;
    if (!what || !record.object) return;
    const visible_fields fields(record);
    const std::u16string name = fields.text(attribute::accessiblename),
                         description = fields.text(attribute::accessibledescription);
    if (!name.empty()) what->name = name;
    if (!description.empty()) what->description = description;
    if (const std::int32_t role = fields.number(attribute::accessiblerole); role > 0)
        what->role = static_cast<gui::accessible_role>(role);
}
