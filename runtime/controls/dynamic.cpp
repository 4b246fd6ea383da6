// Controls that scripts add to an open window, user object or tab, and remove again.
#include "app/records/controldata.h"
#include "controls/pageholder.h"
#include "controls/taborder.h"
#include "objmgr/arrays.h"
#include "objmgr/callscopes.h"
#include "objmgr/linker.h"
#include "objmgr/objects.h"
#include "values/assign.h"

namespace {

// Numbers the controls that scripts add to a holder.
struct later_numbers {
    int next = 2000;
};

// An empty mark: its mere presence on a record says that detach has begun.
struct is_closing {};

}  // namespace

FN_CTLDATA* controls::attach(FN_CTLDATA& holder, OB_OBJECT* object) {
    // The events fired below run scripts that may close the control or its holder, so both are
    // held in a way that can be asked whether they still exist.
    const kept_control kept_holder(&holder);
    const kept_control control(controls::create(holder, object));
    if (!control || !kept_holder) return nullptr;
    control->made_by_script = true;
    if (const HWND window = control->window) {
        // A reference, so the holder remembers how far the search got. If 2000 and 2001 are taken,
        // the control gets 2002, and the next search starts there.
        int& number = holder.attached.get<later_numbers>().next;
        while (GetDlgItem(GetParent(window), number)) ++number;  // a frame's sheets have numbers, too
        SetWindowLongPtrW(window, GWLP_ID, number);
    }
    controls::rebuild_array(holder);
    controls::forget_tab_order(*control);
    controls::number_radio_buttons(holder);
    if (control->window && control->family.takes_event(*control, ovm_constructor))
        app::fire_in_all(control->window, ovm_constructor);
    if (control) pages::begin(*control);
    return control ? control.get() : nullptr;
}

bool controls::detach(FN_CTLDATA* record) {
    // A script in the destructor event may ask for the same removal again; that second call ends
    // here.
    if (record->attached.find<is_closing>()) return false;
    record->attached.get<is_closing>();
    COB_THIS* session = record->session;
    const kept_control control(record), holder(record->holder);
    const objmgr::object_in_use object(session, record->object);
    if (control->window && control->family.takes_event(*control, ovm_destructor))
        app::fire_in_all(control->window, ovm_destructor);
    // The control leaves the holder before the array is rebuilt, and the object is destroyed last,
    // when the array no longer needs to name it.
    if (control) controls::end_control(record);
    if (holder) controls::rebuild_array(*holder);
    if (object) ob_destroy_obinst(session, object);
    return true;
}

void controls::rebuild_array(FN_CTLDATA& holder) {
    if (!holder.object || !holder.its_class.has(attribute::control)) return;
    COB_THIS* session = holder.session;
    std::uint32_t count = 0;
    ob_array* list =
        ob_get_array_field(session, holder.object, holder.its_class.field_of(attribute::control), &count);
    if (!list) return;
    std::vector<OB_OBJECT*> objects;
    for (const FN_CTLDATA* part : holder.parts)
        if (part->object) objects.push_back(part->object);
    // A new control comes last, so the items before it stay as they are.
    std::uint32_t place = 0;
    // Counts the items that already match. With A, B in the list and A, B, C in the holder, place
    // stops at 2 and only C is added. If A was removed from A, B, C, place stays 0 and the whole
    // list is emptied and refilled.
    while (place < std::min<std::size_t>(count, objects.size()) &&
           array_item(list, place)->pointer<OB_OBJECT>() == objects[place])
        ++place;
    if (place < count) {
        ob_remove_array_data(session, list, 0);
        place = 0;
    }
    for (; place < objects.size(); ++place)
        if (value_record* item = array_item(list, place))
            ot_assign_lvalue_obinst(session, item, objects[place], 0);
}
