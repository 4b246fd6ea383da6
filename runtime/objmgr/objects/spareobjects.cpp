#include "spareobjects.h"

#include "objmgr/arrays.h"
#include "objmgr/plainvalues.h"

namespace {

// Whether an object with this field is worth keeping: long texts and arrays of several blocks would waste
// memory. Other arrays are emptied.
bool can_wait(const value_record& field) {
    constexpr std::size_t longest = 256;
    if (!field.bits) return true;
    if (!field.is_array())
        return field.type != type_string || shr_heap_measure(field.pointer<char16_t>()).size <= longest;
    auto* array = field.pointer<ob_array>();
    return array->is_unbounded() && array->elements()->room <= ob_dynarray::first_block &&
           values::resize_plainly(*array, 0);
}
bool can_wait(const OB_OBJECT_LOCAL* object) {
    return object->runtime_class->holds == OB_RUNTIME_CLASS::contents::numbers ||
           std::all_of(object->fields, object->fields + object->field_count,
                       [](const value_record& field) { return can_wait(field); });
}

}  // namespace

bool objmgr::keep_spare(OB_OBJECT_LOCAL* object) {
    constexpr std::uint32_t most = 2048;
    // The address sanitizer is to find code that uses an object after its end.
    if (OV_HEAP_CHECKED) return false;
    ob_spare_objects& spares = place_of_spares(object->session, object->runtime_class);
    if (spares.its_class != object->runtime_class || !spares.model || spares.count == most ||
        !can_wait(object))
        return false;
    object->holders.clear();
    object->phase = OB_OBJECT_LOCAL::life::ended;
    object->next_ending = spares.last;
    spares.last = object;
    ++spares.count;
    return true;
}

void objmgr::free_spares(COB_THIS* session) {
    for (ob_spare_objects& place : session->lifetimes->spares) {
        const ob_spare_objects spares = std::exchange(place, {});
        if (spares.model) spares.model->discard();
        for (OB_OBJECT_LOCAL* each = spares.last; each;) std::exchange(each, each->next_ending)->discard();
    }
}
