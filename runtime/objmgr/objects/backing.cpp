#include "objmgr/backing.h"

#include "objmgr/callscopes.h"

namespace {

std::span<const backing_function> backings_behind(const OB_OBJECT* object) {
    return object->runtime_class ? object->runtime_class->backings : std::span<const backing_function>();
}

// Stops when the object is gone, since any backing may run scripts that destroy it.
template <typename Call>
void for_each_backing(COB_THIS* session, OB_OBJECT* object, Call call) {
    const auto all = backings_behind(object);
    if (all.empty()) return;
    const objmgr::object_in_use kept(session, object);
    for (const backing_function each : all)
        if (kept.exists()) call(each());
}

}  // namespace

std::uint32_t FN_FieldUpdate(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, std::uint32_t) {
    for_each_backing(session, object,
                     [&](const object_backing& each) { each.assigned(session, object, field); });
    return 1;
}

std::uint32_t FN_FieldItemUpdate(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, std::uint32_t) {
    for_each_backing(session, object,
                     [&](const object_backing& each) { each.item_assigned(session, object, field); });
    return 1;
}

bool objmgr::can_assign(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return std::ranges::all_of(backings_behind(object), [&](const backing_function each) {
        return each().can_assign(session, object, field);
    });
}

char16_t* objmgr::text_behind(COB_THIS* session, OB_OBJECT* object) {
    char16_t* text = nullptr;
    for_each_backing(session, object, [&](const object_backing& each) {
        if (!text) text = each.text(session, object);
    });
    return text;
}

void objmgr::tell_end(COB_THIS* session, OB_OBJECT* object) {
    for (const backing_function each : backings_behind(object)) each().ends(session, object);
}
