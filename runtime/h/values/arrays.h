// Arrays for system functions, extensions and hosts: their properties, items, copies, and conversions.
#pragma once

#include "objmgr/arrays.h"

// Item numbers count from 0.
OV_EXPORT value_record* ot_array_index(COB_THIS* session, ob_array* array, std::uint32_t item);
OV_EXPORT ob_class_hndl ot_array_class_hndl(COB_THIS* session, const ob_array* array);
OV_EXPORT std::uint16_t ot_array_class_id(COB_THIS* session, const ob_array* array);
OV_EXPORT std::uint16_t ot_array_num_dimensions(COB_THIS* session, const ob_array* array);
OV_EXPORT std::uint32_t ot_array_num_items(COB_THIS* session, const ob_array* array);
OV_EXPORT ob_flag ot_is_array_unbounded(COB_THIS* session, const ob_array* array);
OV_EXPORT std::int16_t ot_array_free_data(COB_THIS* session, const ob_array* array);
OV_EXPORT void ot_array_set_free_data(COB_THIS* session, ob_array* array, std::uint16_t flag);
OV_EXPORT std::uint32_t ot_get_arraydef_no_dims(COB_THIS* session, const ob_arraydef* definition);
OV_EXPORT std::uint32_t ot_get_arraydef_style(COB_THIS* session, const ob_arraydef* definition);
OV_EXPORT std::uint16_t ot_get_arraydef_varinfo(COB_THIS* session, const ob_arraydef* definition);
OV_EXPORT ob_array_bound* ot_get_arraydef_bounds(COB_THIS* session, ob_arraydef* definition);
OV_EXPORT std::int32_t ot_get_arraydef_lower_bound(COB_THIS* session, const ob_arraydef* definition,
                                                   std::uint32_t dimension);
OV_EXPORT std::int32_t ot_get_arraydef_upper_bound(COB_THIS* session, const ob_arraydef* definition,
                                                   std::uint32_t dimension);
OV_EXPORT ob_array* ot_array_create_bounded(COB_THIS* session, std::uint32_t count, std::uint32_t type_handle,
                                            std::uint16_t item_flags, std::uint16_t dimensions,
                                            const ob_array_bound* bounds);
OV_EXPORT ob_array* ot_array_create_unbounded(COB_THIS* session, std::uint32_t type_handle,
                                              std::uint16_t item_flags);

OV_EXPORT ob_array* ot_copy_array(COB_THIS* session, ob_array* array);
OV_EXPORT void ot_free_array(COB_THIS* session, value_record* record);
OV_EXPORT ob_array* ot_get_array_values(COB_THIS* session, ob_array** array, std::uint32_t* count);
OV_EXPORT std::uint32_t ot_reset_array(COB_THIS* session, value_record* record, std::uint32_t count);

// Convert an array to another item type or other bounds. They return null after an error.
namespace values {
ob_array* to_bounded(COB_THIS* session, ob_array* source, std::uint16_t item_type, std::uint32_t count,
                     std::uint32_t dimensions, const ob_array_bound* bounds);
ob_array* to_unbounded(COB_THIS* session, ob_array* source, std::uint16_t item_type);
}  // namespace values
ob_array* ot_convert_any_to_bounded(COB_THIS* session, value_record* record, std::uint16_t item_type,
                                    std::uint32_t count, std::uint32_t dimensions,
                                    const ob_array_bound* bounds);
ob_array* ot_convert_any_to_unbounded(COB_THIS* session, value_record* record, std::uint16_t item_type);
OB_OBJECT* ot_convert_array_to_object(COB_THIS* session, ob_array* array, std::uint16_t class_id);
