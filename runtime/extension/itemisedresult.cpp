#include <algorithm>

#include "extension/resultsets.h"
#include "interopdates.h"
#include "interopdecimal.h"
#include "objmgr/interopobject.h"

namespace extension {

bool is_read_as(std::uint16_t type, std::uint16_t of_column) {
    constexpr std::uint16_t numbers[] = {type_int,  type_long,  type_real, type_double,  type_boolean,
                                         type_uint, type_ulong, type_byte, type_longlong};
    return type == type_double ? std::ranges::count(numbers, of_column) != 0 : type == of_column;
}

OVRESULT itemised_result::GetColumnMetaData(std::uint32_t column, OVIString** name, OVIString** other,
                                            std::uint16_t* type, std::uint32_t* width, std::uint32_t* more) {
    result_column told;
    if (const OVRESULT failure = describe(column, told); failure < 0) return failure;
    if (other) *other = nullptr;
    if (type) *type = told.type;
    if (width) *width = told.width;
    if (more) *more = 0;
    const OVRESULT done = name ? CreateOVIString(told.name.c_str(), name) : 0;
    return other && told.label && done >= 0 ? CreateOVIString(told.label->c_str(), other) : done;
}

template <typename Object, typename Make>
OVRESULT itemised_result::give(std::uint32_t row, std::uint32_t column, std::uint16_t type, Object** item,
                               Make make) {
    if (!item) return OVRESULT_INVALID_ARGUMENT;
    *item = nullptr;
    result_item found{.is_null = false};
    const OVRESULT done = find(row, column, type, found);
    return done < 0 || found.is_null ? done : make(found);
}

OVRESULT itemised_result::GetString(std::uint32_t row, std::uint32_t column, OVIString** item) {
    return give(row, column, type_string, item,
                [&](const result_item& found) { return CreateOVIString(found.text.c_str(), item); });
}
OVRESULT itemised_result::GetDateTime(std::uint32_t row, std::uint32_t column, OVIDateTime** item) {
    return give(row, column, type_datetime, item, [&](const result_item& found) {
        return interop::hand_out(CreateOVIDateTimeRuntime, found.moment, OVIID_OVIDateTime, item);
    });
}
OVRESULT itemised_result::GetDate(std::uint32_t row, std::uint32_t column, OVIDate** item) {
    return give(row, column, type_date, item, [&](const result_item& found) {
        return interop::hand_out(CreateOVIDateRuntime, found.moment, OVIID_OVIDate, item);
    });
}
OVRESULT itemised_result::GetTime(std::uint32_t row, std::uint32_t column, OVITime** item) {
    return give(row, column, type_time, item, [&](const result_item& found) {
        return interop::hand_out(CreateOVITimeRuntime, found.moment, OVIID_OVITime, item);
    });
}
OVRESULT itemised_result::GetDecimal(std::uint32_t row, std::uint32_t column, OVIDecimal** item) {
    return give(row, column, type_decimal, item, [&](const result_item& found) {
        return interop::hand_out(CreateOVIDecimalRuntime, found.decimal, OVIID_OVIDecimal, item);
    });
}

OVRESULT itemised_result::GetNumber(std::uint32_t row, std::uint32_t column, double* item,
                                    std::uint32_t* is_null) {
    if (!item || !is_null) return OVRESULT_INVALID_ARGUMENT;
    result_item found{.is_null = false};
    const OVRESULT done = find(row, column, type_double, found);
    *item = found.number;
    *is_null = found.is_null;
    return done;
}

}  // namespace extension
