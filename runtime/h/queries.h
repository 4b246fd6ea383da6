// What debuggers, development tools and reflection ask about objects, arrays and enumerations. Results are
// blocks of the session's heap, which the caller frees.
#pragma once

#include "arrays.h"
#include "classes.h"
#include "debugger.h"

#pragma pack(push, 4)
struct OB_ARRAYINFO {
    struct dimension {
        std::int32_t upper;
        std::int32_t lower;
    };

    ob_array* array;
    std::uint32_t dimension_count;
    dimension dimensions[1];  // an unbounded array has one, from 1 to the number of its items
};
#pragma pack(pop)

// Null for what is no array.
OV_EXPORT OB_ARRAYINFO* ob_get_array_info(COB_THIS* session, const value_record* value);
// The items of an enumeration by name; null for other types.
OV_EXPORT ob_enum_item_info* ob_get_enum_info(COB_THIS* session, ob_class_hndl handle, std::uint32_t* count);
// Its class is no_class when the object has none.
OV_EXPORT ob_class_hndl ob_get_obinst_class_hndl(COB_THIS* session, OB_OBJECT* object);
// The fields of an object with their values, but those with internal names. Either only those that have a
// number, or all of the class: constants and indirect attributes then have the number 65535 and the value
// that they are declared with. Texts and cells belong to the object.
OV_EXPORT OB_VARINFO* ob_get_obinst_field_info(COB_THIS* session, OB_OBJECT* object, std::uint32_t* count,
                                               std::uint32_t only_numbered);
// A global class that one library declares, in an entry of its own; the system class tells of which kind.
OV_EXPORT ob_class_hndl ob_global_reference_in_lib(COB_THIS* session, const char16_t* name,
                                                   const char16_t* library, std::uint16_t* group_id,
                                                   ob_class_id system_class);
