// Converts items of JSON to values of scripts, and back. Dates and times are texts, or seconds since 1970 for
// a datetime; blobs are Base64.
#pragma once

#include <optional>
#include <string>

#include "shr/json.h"
#include "sysfunc/arguments.h"

namespace services {

enum class reading : std::uint8_t {
    done,
    wrong_kind,  // the item is of another kind
    wrong_text   // the text is no date, time or datetime
};
// Gives the item as the function's result, null for JSON's null. After a failure there is no result yet.
[[nodiscard]] reading give_item(COB_THIS* session, const shr::json::document& from, shr::json::item which,
                                std::uint16_t type);
// Gives null when there is no kind.
std::uint32_t give_kind(COB_THIS* session, std::optional<shr::json::kind> kind);

// Includes the fraction of a second, if there is one. `type` is type_date, type_time or type_datetime.
std::u16string item_text(const shr_datetime& value, std::uint16_t type);
std::u16string item_text(std::span<const std::byte> blob);
// Returns nothing for a datetime that does not exist.
std::optional<std::int64_t> item_seconds(const shr_datetime& value);

// These read the next argument as an item, for functions that are named after the item's type.
inline std::u16string_view read_text(sysfunc::arguments& given) { return given.text(); }
inline bool read_boolean(sysfunc::arguments& given) { return given.enumerated() != 0; }
inline std::u16string read_date(sysfunc::arguments& given) { return item_text(given.datetime(), type_date); }
inline std::u16string read_time(sysfunc::arguments& given) { return item_text(given.datetime(), type_time); }
inline std::u16string read_blob(sysfunc::arguments& given) { return item_text(given.blob()); }

// Reads a number of any type, with all its digits. Other values make no item.
class number_reader {
  public:
    shr::json::value operator()(sysfunc::arguments& given);

  private:
    std::u16string digits_;  // the returned value refers to them
};

// Shared by the generator and the package. `from` is null for an object without a document.
std::uint32_t give_json_text(COB_THIS* session, const shr::json::document* from);
std::uint32_t give_json_blob(COB_THIS* session, std::uint32_t count, const shr::json::document* from);
std::uint32_t save_json(COB_THIS* session, std::uint32_t count, const shr::json::document* from);

}  // namespace services
