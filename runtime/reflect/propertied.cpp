/*
 * Finds a property by a linear scan in which a null list counts as empty; the index is written
 * only after the pointers and the name's text have passed the check.
 */
#include "propertied.h"

OVRESULT reflection::find_property(const OB_PROPERTY_LIST* list, std::uint32_t* index, OVIString* name,
                                   OVIString** value) {
    const char16_t* wanted = interop::text_of(name);
    if (!index || !wanted || !value) return OVRESULT_FAIL;
    *index = 0;
    for (std::uint32_t i = 0; list && i < list->items.size(); ++i) {
        if (std::u16string_view(list->pool->text(list->items[i].name)) != wanted) continue;
        *index = i;
        return give_text(list, i, &OB_PROPERTY_LIST::item::value, value);
    }
    return CreateOVIString(u"", value);
}
