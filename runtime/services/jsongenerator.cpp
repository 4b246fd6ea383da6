// The JSON generator of scripts: items are added to an object by key, to an array without one.
#include "jsonvalues.h"
#include "sysfunc/nativepart.h"
#include "systemtypes/services.h"

using namespace sysfunc;
using namespace services;
using shr::json::document;
using shr::json::item;
using shr::json::no_item;

namespace {

using self = system_type::jsongenerator::field;

document* document_of(COB_THIS* session) {
    return part_of<document>(session, session->current_object, self::interface);
}

std::uint32_t begin(COB_THIS* session, const shr::json::value& root) {
    document* const document = document_of(session);
    return give_long(session, document ? document->begin(root) : no_item);
}

// Where an item is to be added. The key, if there is one, is the next argument.
class new_place {
  public:
    new_place(COB_THIS* session, arguments& given, item parent, bool is_keyed)
        : session_(session), given_(given), parent_(parent), is_keyed_(is_keyed) {
        if (is_keyed) key_ = given.text();
    }

    std::uint32_t add(const shr::json::value& value) const {
        if (given_.has_null()) return give_null(session_, type_long);
        document* const into = document_of(session_);
        if (!into) return give_long(session_, no_item);
        return give_long(session_, is_keyed_ ? into->set(parent_, key_, value) : into->add(parent_, value));
    }

  private:
    COB_THIS* session_;
    const arguments& given_;
    item parent_;
    bool is_keyed_;
    std::u16string_view key_;
};

template <typename Read>
std::uint32_t add_value(COB_THIS* session, std::uint32_t count, Read read) {
    arguments given(session, count);
    const item parent = given.long_number();
    const new_place place(session, given, parent, count == 3);
    return place.add(read(given));
}
std::uint32_t add_container(COB_THIS* session, std::uint32_t count, const shr::json::value& empty) {
    arguments given(session, count);
    const item parent = given.long_number();
    return new_place(session, given, parent, count == 2).add(empty);
}

}  // namespace

OV_EXPORT std::uint32_t fnJsonGenerator_CreateObject(COB_THIS* session, std::uint32_t) {
    return give_new_part<document>(session, self::interface);
}
OV_EXPORT std::uint32_t fnJsonGenerator_DestroyObject(COB_THIS* session, std::uint32_t) {
    return end_part<document>(session, self::interface);
}

OV_EXPORT std::uint32_t fnJGCreateJsonObject(COB_THIS* session, std::uint32_t) {
    return begin(session, shr::json::empty_object());
}
OV_EXPORT std::uint32_t fnJGCreateJsonArray(COB_THIS* session, std::uint32_t) {
    return begin(session, shr::json::empty_array());
}

OV_SYSTEM_FUNCTION(fnJGAddItemString, add_value, read_text)
OV_SYSTEM_FUNCTION(fnJGAddItemNumber, add_value, number_reader())
OV_SYSTEM_FUNCTION(fnJGAddItemBoolean, add_value, read_boolean)
OV_SYSTEM_FUNCTION(fnJGAddItemDate, add_value, read_date)
OV_SYSTEM_FUNCTION(fnJGAddItemTime, add_value, read_time)
OV_SYSTEM_FUNCTION(fnJGAddItemBlob, add_value, read_blob)
// Adds the moment as seconds when the last argument wants it.
OV_EXPORT std::uint32_t fnJGAddItemDateTime(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const item parent = given.long_number();
    const new_place place(session, given, parent, given.next_type() == type_string);
    const shr_datetime moment = given.datetime();
    const bool is_number = given.has_more() && given.enumerated();
    if (!is_number) return place.add(item_text(moment, type_datetime));
    const std::optional<std::int64_t> seconds = item_seconds(moment);
    return seconds || given.has_null() ? place.add(seconds.value_or(0)) : give_long(session, no_item);
}

OV_EXPORT std::uint32_t fnJGAddItemNull(COB_THIS* session, std::uint32_t count) {
    return add_container(session, count, nullptr);
}
OV_EXPORT std::uint32_t fnJGAddItemObject(COB_THIS* session, std::uint32_t count) {
    return add_container(session, count, shr::json::empty_object());
}
OV_EXPORT std::uint32_t fnJGAddItemArray(COB_THIS* session, std::uint32_t count) {
    return add_container(session, count, shr::json::empty_array());
}

OV_EXPORT std::uint32_t fnJGGetJsonString(COB_THIS* session, std::uint32_t) {
    return give_json_text(session, document_of(session));
}
OV_EXPORT std::uint32_t fnJGGetJsonBlob(COB_THIS* session, std::uint32_t count) {
    return give_json_blob(session, count, document_of(session));
}
OV_EXPORT std::uint32_t fnJGSaveToFile(COB_THIS* session, std::uint32_t count) {
    return save_json(session, count, document_of(session));
}
