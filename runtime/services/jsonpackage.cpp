#include "jsonpackage.h"

#include "engine/errornumbers.h"
#include "gridlets/gridletjson.h"
#include "jsonvalues.h"
#include "sysfunc/nativepart.h"
#include "systemtypes/services.h"

using namespace sysfunc;
using namespace services;
using shr::json::document;
using shr::json::item;
using shr::json::no_item;

namespace {

using self = system_type::jsonpackage::field;

struct package_part {
    package_part() { document.begin(shr::json::empty_object()); }

    shr::json::document document;
};

document* own_document(COB_THIS* session) { return package_of(session, session->current_object); }

shr::json::matching own_matching(COB_THIS* session) {
    const bool ignores_case = ob_get_int_field(session, session->current_object, self::kept_ignorecase);
    return ignores_case ? shr::json::matching::ignore_case : shr::json::matching::exact;
}

std::uint32_t load(COB_THIS* session, std::uint32_t count,
                   std::u16string (document::*read)(std::u16string_view)) {
    arguments given(session, count);
    const std::u16string_view from = given.text();
    document* const package = own_document(session);
    if (!package || given.has_null()) return give_null(session, type_string);
    std::u16string mistake = (package->*read)(from);
    if (mistake.empty() && package->kind_of(package->root()) != shr::json::kind::object)
        mistake = u"a package begins with '{'";
    if (!mistake.empty()) package->begin(shr::json::empty_object());
    return give_text(session, mistake);
}

// A function that reads a value, with the words for its errors.
struct getter {
    const char16_t* name;
    const char16_t* expected;
    std::uint16_t type;
    std::uint32_t wrong_text = 0;  // the error for a text that is no date or time
};

template <typename... Words>
std::uint32_t fail(COB_THIS* session, std::uint16_t type, std::uint32_t message, Words... words) {
    const bool is_quiet = ob_get_int_field(session, session->current_object, self::errorsoff);
    const std::uint32_t goes_on = is_quiet ? 1 : rt_formatted_error(session, message, words...);
    give_null(session, type);
    return goes_on;
}

template <typename Give>
std::uint32_t give_value(COB_THIS* session, std::uint32_t count, const getter& which, Give give) {
    arguments given(session, count);
    const std::u16string_view key = given.text();
    const document* const package = own_document(session);
    if (!package || given.has_null()) return give_null(session, which.type);
    const item found = package->find(package->root(), key, own_matching(session));
    if (found == no_item) return fail(session, which.type, error::no_such_value, which.name);
    switch (give(*package, found)) {
        case reading::done: return 1;
        case reading::wrong_kind:
            return fail(session, which.type, error::wrong_value_type, which.name, which.expected);
        case reading::wrong_text: return fail(session, which.type, which.wrong_text, which.name);
    }
    return 1;
}
std::uint32_t give_value(COB_THIS* session, std::uint32_t count, const getter& which) {
    return give_value(session, count, which, [&](const document& package, item found) {
        return give_item(session, package, found, which.type);
    });
}

bool put_value(COB_THIS* session, document& package, std::u16string_view key, const shr::json::value& value) {
    const bool is_set = package.set(package.root(), key, value, own_matching(session)) != no_item;
    package.tidy();
    return is_set;
}

std::uint32_t set_value(COB_THIS* session, const arguments& given, std::u16string_view key,
                        const shr::json::value& value) {
    document* const package = own_document(session);
    if (!package || given.has_null()) return give_null(session, type_int);
    return give_success(session, put_value(session, *package, key, value));
}

template <typename Read>
std::uint32_t set_value(COB_THIS* session, std::uint32_t count, Read read) {
    arguments given(session, count);
    const std::u16string_view key = given.text();
    const auto value = read(given);
    return set_value(session, given, key, value);
}

bool put_rows(COB_THIS* session, std::u16string_view key, OB_OBJECT* of, const gridlet::json_choice& which) {
    document* const package = own_document(session);
    const auto gridlet = gridlets::find_defined(session, of);
    if (!package || !gridlet) return false;
    const std::u16string rows = gridlet->export_json(which);
    return put_value(session, *package, key, shr::json::json_text{rows});
}

}  // namespace

document* services::package_of(COB_THIS* session, OB_OBJECT* object) {
    if (!object || !object->runtime_class ||
        !object->runtime_class->descends_from(system_type::jsonpackage::id))
        return nullptr;
    auto* part = part_of<package_part>(session, object, self::interface);
    return part ? &part->document : nullptr;
}

OV_EXPORT std::uint32_t fnJsonPackage_CreateObject(COB_THIS* session, std::uint32_t) {
    return give_new_part<package_part>(session, self::interface);
}
OV_EXPORT std::uint32_t fnJsonPackage_DestroyObject(COB_THIS* session, std::uint32_t) {
    return end_part<package_part>(session, self::interface);
}

OV_EXPORT std::uint32_t fnJPG_attrIgnoreCaseGet(COB_THIS* session, std::uint32_t) {
    return give_boolean(session, own_matching(session) == shr::json::matching::ignore_case);
}
OV_EXPORT std::uint32_t fnJPG_attrIgnoreCaseSet(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const bool ignores_case = given.enumerated();
    if (given.has_null()) return give_null(session, type_int);
    ob_set_int_field(session, session->current_object, self::kept_ignorecase, ignores_case);
    return give_int(session, 1);
}

OV_EXPORT std::uint32_t fnJPGLoadString(COB_THIS* session, std::uint32_t count) {
    return load(session, count, &document::read);
}
OV_EXPORT std::uint32_t fnJPGLoadFile(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"LoadFile")) return 0;
    return load(session, count, &document::read_file);
}

OV_EXPORT std::uint32_t fnJPGKeyCount(COB_THIS* session, std::uint32_t) {
    const document* const package = own_document(session);
    return give_long(session, package ? package->count(package->root()) : -1);
}
OV_EXPORT std::uint32_t fnJPGGetKey(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::int64_t position = given.long_number();
    if (given.has_null()) return give_null(session, type_string);
    const document* const package = own_document(session);
    return give_text(session, package ? package->key(package->child(package->root(), position - 1)) : u"");
}
OV_EXPORT std::uint32_t fnJPGContainsKey(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view key = given.text();
    if (given.has_null()) return give_null(session, type_boolean);
    const document* const package = own_document(session);
    return give_boolean(session,
                        package && package->find(package->root(), key, own_matching(session)) != no_item);
}
OV_EXPORT std::uint32_t fnJPGClear(COB_THIS* session, std::uint32_t) {
    document* const package = own_document(session);
    return give_success(session, package && package->begin(shr::json::empty_object()) != no_item);
}
OV_EXPORT std::uint32_t fnJPGRemove(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view key = given.text();
    if (given.has_null()) return give_null(session, type_int);
    document* const package = own_document(session);
    const bool is_removed = package && package->remove(package->root(), key, own_matching(session));
    if (is_removed) package->tidy();
    return give_success(session, is_removed);
}

// Gives an object, array or string as JSON text.
OV_EXPORT std::uint32_t fnJPGGetValue(COB_THIS* session, std::uint32_t count) {
    const getter which{u"GetValue", u"object, array or string", type_string};
    return give_value(session, count, which, [session](const document& package, item found) {
        using enum shr::json::kind;
        switch (*package.kind_of(found)) {
            case object:
            case array:
            case string: give_text(session, package.text(found)); return reading::done;
            case null: give_null(session, type_string); return reading::done;
            default: return reading::wrong_kind;
        }
    });
}
// Takes JSON text, or a Gridlet's rows: the changed ones with their states or, if the flag is false, all.
OV_EXPORT std::uint32_t fnJPGSetValue(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view key = given.text();
    if (given.next_type() == type_string) {
        const std::u16string_view text = given.text();
        return set_value(session, given, key, shr::json::json_text{text});
    }
    OB_OBJECT* const of = given.object();
    const bool only_changed = !given.has_more() || given.enumerated();
    if (given.has_null()) return give_null(session, type_int);
    return give_success(
        session, put_rows(session, key, of, {.only_changed = only_changed, .has_states = only_changed}));
}
OV_EXPORT std::uint32_t fnJPGSetValueByGridlet(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view key = given.text();
    OB_OBJECT* const of = given.object();
    const gridlet::json_choice which = gridlets::read_json_choice(session, given);
    if (given.has_null()) return give_null(session, type_long);
    return give_long(session, put_rows(session, key, of, which) ? 1 : -1);
}
// Appends the rows to those of the Gridlet. They count as retrieved unless the flag is false.
OV_EXPORT std::uint32_t fnJPGGetValueToGridlet(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view key = given.text();
    OB_OBJECT* const to = given.object();
    const bool has_null = given.has_null();
    gridlets::json_import how(session, given);
    if (has_null || how.has_null) return give_null(session, type_long);
    const document* const package = own_document(session);
    const auto gridlet = gridlets::find_defined(session, to);
    const item found = package ? package->find(package->root(), key, own_matching(session)) : no_item;
    std::u16string mistake;
    if (!gridlet || found == no_item)
        return how.give(session, -1, found == no_item ? u"There is no such key" : u"");
    how.range.are_retrieved = how.flag;
    const std::int32_t rows = gridlet->import_json(package->text(found), how.range, true, mistake);
    return how.give(session, rows, mistake);
}

#define GETTER(name, ...)                                                  \
    OV_EXPORT std::uint32_t name(COB_THIS* session, std::uint32_t count) { \
        return give_value(session, count, getter{__VA_ARGS__});            \
    }
GETTER(fnJPGGetValueString, u"GetValueString", u"string", type_string)
GETTER(fnJPGGetValueNumber, u"GetValueNumber", u"number", type_double)
GETTER(fnJPGGetValueBoolean, u"GetValueBoolean", u"boolean", type_boolean)
GETTER(fnJPGGetValueDate, u"GetValueDate", u"string", type_date, error::no_date_value)
GETTER(fnJPGGetValueTime, u"GetValueTime", u"string", type_time, error::no_time_value)
GETTER(fnJPGGetValueDateTime, u"GetValueDateTime", u"string or longlong", type_datetime,
       error::no_datetime_value)
GETTER(fnJPGGetValueBlob, u"GetValueBlob", u"string", type_blob)

OV_SYSTEM_FUNCTION(fnJPGSetValueString, set_value, read_text)
OV_SYSTEM_FUNCTION(fnJPGSetValueNumber, set_value, number_reader())
OV_SYSTEM_FUNCTION(fnJPGSetValueBoolean, set_value, read_boolean)
OV_SYSTEM_FUNCTION(fnJPGSetValueDate, set_value, read_date)
OV_SYSTEM_FUNCTION(fnJPGSetValueTime, set_value, read_time)
OV_SYSTEM_FUNCTION(fnJPGSetValueBlob, set_value, read_blob)
OV_EXPORT std::uint32_t fnJPGSetValueDateTime(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view key = given.text();
    const shr_datetime moment = given.datetime();
    const bool is_number = given.has_more() && given.enumerated();
    if (!is_number) return set_value(session, given, key, item_text(moment, type_datetime));
    const std::optional<std::int64_t> seconds = item_seconds(moment);
    return seconds || given.has_null() ? set_value(session, given, key, seconds.value_or(0))
                                       : give_int(session, -1);
}

OV_EXPORT std::uint32_t fnJPGGetItemType(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view key = given.text();
    const document* const package = own_document(session);
    if (!package || given.has_null()) return give_kind(session, std::nullopt);
    return give_kind(session, package->kind_of(package->find(package->root(), key, own_matching(session))));
}

OV_EXPORT std::uint32_t fnJPGGetJsonString(COB_THIS* session, std::uint32_t) {
    return give_json_text(session, own_document(session));
}
OV_EXPORT std::uint32_t fnJPGGetJsonBlob(COB_THIS* session, std::uint32_t count) {
    return give_json_blob(session, count, own_document(session));
}
OV_EXPORT std::uint32_t fnJPGSaveToFile(COB_THIS* session, std::uint32_t count) {
    return save_json(session, count, own_document(session));
}
