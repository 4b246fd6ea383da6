#include "spareobjects.h"

namespace {

// A long text is freed: it would hold its memory for nothing.
bool has_long_text(const OB_OBJECT_LOCAL* object) {
    constexpr std::size_t longest = 256;
    if (object->runtime_class->holds == OB_RUNTIME_CLASS::contents::numbers) return false;
    return std::any_of(object->fields, object->fields + object->field_count, [](const value_record& field) {
        return field.type == type_string && field.bits &&
               shr_heap_measure(field.pointer<char16_t>()).size > longest;
    });
}

}  // namespace

bool objmgr::keep_spare(OB_OBJECT_LOCAL* object) {
    constexpr std::uint32_t most = 256;
    // The address sanitizer is to find whoever uses an object after its end.
    if (OV_HEAP_CHECKED) return false;
    ob_spare_objects& spares = place_of_spares(object->session, object->runtime_class);
    if (spares.its_class != object->runtime_class || !spares.model || spares.count == most ||
        has_long_text(object))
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
