// The JSON parser of scripts. It hands out items by number; the document refuses those of an earlier text.
#include "engine/errornumbers.h"
#include "jsonvalues.h"
#include "sysfunc/nativepart.h"
#include "systemtypes/services.h"

using namespace sysfunc;
using namespace services;
using shr::json::document;
using shr::json::item;
using shr::json::no_item;

namespace {

using self = system_type::jsonparser::field;

document* document_of(COB_THIS* session) {
    return part_of<document>(session, session->current_object, self::interface);
}

std::uint32_t load(COB_THIS* session, std::uint32_t count,
                   std::u16string (document::*read)(std::u16string_view)) {
    arguments given(session, count);
    const std::u16string_view from = given.text();
    document* const document = document_of(session);
    if (!document || given.has_null()) return give_null(session, type_string);
    return give_text(session, (document->*read)(from));
}

std::uint32_t fail(COB_THIS* session, std::uint32_t message, std::uint16_t type) {
    const bool is_quiet = ob_get_int_field(session, session->current_object, self::errorsoff);
    const std::uint32_t goes_on = is_quiet ? 1 : rt_error(session, message);
    give_null(session, type);
    return goes_on;
}

// Gives the value of an item or, with a key, of its member.
std::uint32_t give_value(COB_THIS* session, std::uint32_t count, std::uint16_t type) {
    arguments given(session, count);
    item which = given.long_number();
    const bool is_keyed = given.has_more();
    const std::u16string_view key = is_keyed ? given.text() : u"";
    const document* const document = document_of(session);
    if (!document || given.has_null()) return give_null(session, type);
    if (!document->kind_of(which)) return fail(session, error::no_such_item, type);
    if (is_keyed) which = document->find(which, key);
    if (which == no_item) return fail(session, error::no_such_member, type);
    const bool is_given = give_item(session, *document, which, type) == reading::done;
    return is_given ? 1 : fail(session, error::wrong_item_type, type);
}

std::uint32_t give_member(COB_THIS* session, std::uint32_t count, shr::json::kind kind) {
    arguments given(session, count);
    const item parent = given.long_number();
    const std::u16string_view key = given.text();
    if (given.has_null()) return give_null(session, type_long);
    const document* const document = document_of(session);
    const item found = document ? document->find(parent, key) : no_item;
    return give_long(session, document && document->kind_of(found) == kind ? found : no_item);
}

}  // namespace

OV_EXPORT std::uint32_t fnJsonParser_CreateObject(COB_THIS* session, std::uint32_t) {
    return give_new_part<document>(session, self::interface);
}
OV_EXPORT std::uint32_t fnJsonParser_DestroyObject(COB_THIS* session, std::uint32_t) {
    return end_part<document>(session, self::interface);
}

OV_EXPORT std::uint32_t fnJPLoadString(COB_THIS* session, std::uint32_t count) {
    return load(session, count, &document::read);
}
OV_EXPORT std::uint32_t fnJPLoadFile(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"LoadFile")) return 0;
    return load(session, count, &document::read_file);
}

OV_EXPORT std::uint32_t fnJPGetRootItem(COB_THIS* session, std::uint32_t) {
    const document* const document = document_of(session);
    return give_long(session, document ? document->root() : no_item);
}
OV_EXPORT std::uint32_t fnJPGetChildItem(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const item parent = given.long_number();
    const std::int64_t position = given.ulong_number();
    if (given.has_null()) return give_null(session, type_long);
    const document* const document = document_of(session);
    return give_long(session, document ? document->child(parent, position - 1) : no_item);
}
OV_EXPORT std::uint32_t fnJPGetChildKey(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const item parent = given.long_number();
    const std::int64_t position = given.ulong_number();
    if (given.has_null()) return give_null(session, type_string);
    const document* const document = document_of(session);
    return give_text(session, document ? document->key(document->child(parent, position - 1)) : u"");
}
OV_EXPORT std::uint32_t fnJPGetChildCount(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const item which = given.long_number();
    if (given.has_null()) return give_null(session, type_long);
    const document* const document = document_of(session);
    return give_long(session, document ? document->count(which) : -1);
}

OV_EXPORT std::uint32_t fnJPGetItemType(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const item which = given.long_number();
    const document* const document = document_of(session);
    return give_kind(session, document && !given.has_null() ? document->kind_of(which) : std::nullopt);
}
OV_EXPORT std::uint32_t fnJPGetSubItemType(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const item parent = given.long_number();
    const std::u16string_view key = given.text();
    const document* const document = document_of(session);
    return give_kind(session, document && !given.has_null() ? document->kind_of(document->find(parent, key))
                                                            : std::nullopt);
}

OV_SYSTEM_FUNCTION(fnJPGetItemString, give_value, type_string)
OV_SYSTEM_FUNCTION(fnJPGetItemNumber, give_value, type_double)
OV_SYSTEM_FUNCTION(fnJPGetItemBoolean, give_value, type_boolean)
OV_SYSTEM_FUNCTION(fnJPGetItemDate, give_value, type_date)
OV_SYSTEM_FUNCTION(fnJPGetItemTime, give_value, type_time)
OV_SYSTEM_FUNCTION(fnJPGetItemDateTime, give_value, type_datetime)
OV_SYSTEM_FUNCTION(fnJPGetItemBlob, give_value, type_blob)

OV_EXPORT std::uint32_t fnJPGetItemObject(COB_THIS* session, std::uint32_t count) {
    return give_member(session, count, shr::json::kind::object);
}
OV_EXPORT std::uint32_t fnJPGetItemArray(COB_THIS* session, std::uint32_t count) {
    return give_member(session, count, shr::json::kind::array);
}

OV_EXPORT std::uint32_t fnJPContainsKey(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const item parent = given.long_number();
    const std::u16string_view key = given.text();
    if (given.has_null()) return give_null(session, type_boolean);
    const document* const document = document_of(session);
    return give_boolean(session, document && document->find(parent, key) != no_item);
}
