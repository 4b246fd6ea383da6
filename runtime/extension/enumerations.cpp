// Items of enumerations, by name and by value.
#include "extensionsession.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "shr/text.h"

namespace {

// Returns the group that declares the type, or null.
ob_group* find_type(COB_THIS* session, const char16_t* name, ob_class_id* type) {
    std::uint16_t group_id = no_index;
    const ob_class_hndl handle = ob_global_reference(session, extension::lower(name).c_str(), &group_id);
    *type = class_of(handle);
    // Type and group come from one lookup, and callers may use the type only if the group is not
    // null.
    return *type == no_class ? nullptr : find_group(session, group_id);
}

}  // namespace

std::int32_t COV_Session::GetEnumItemValue(text type, text item) {
    std::int32_t value;
    ob_class_id wanted;
    std::uint16_t class_id, group_id;
    ob_group* group = type && item ? find_type(session, type, &wanted) : nullptr;
    // The name is searched in lower case within the group that declares the type. The result is -1
    // if the type or the item is missing or unknown.
    return group && ob_enum_reference(session, group, extension::lower(item).c_str(), &value, &class_id,
                                      &group_id)
               ? value
               : -1;
}

COV_Session::text COV_Session::GetEnumItemName(text type, std::int32_t value) {
    ob_class_id wanted;
    ob_group* group = type ? find_type(session, type, &wanted) : nullptr;
    // The group is tested first, since `wanted` is not set without a type name. The comparison
    // refuses values that do not fit in 16 bits: 65537 would be cut to 1 and get the name of
    // another item.
    const bool is_item = group && ob_is_class_enum(session, class_handle(group->id, wanted)) &&
                         value == static_cast<std::int16_t>(value);
    return is_item ? ob_get_enum_item_name(session, group, wanted, static_cast<std::int16_t>(value))
                   : nullptr;
}
