#include "jsonvalues.h"

#include "bodies.h"
#include "shr/base64.h"
#include "shr/format.h"
#include "shr/localtime.h"
#include "systemtypes/enumerations.h"

using namespace sysfunc;
using shr::json::document;
using shr::json::item;

namespace services {

namespace {

// The script function Blob() has the same usual encoding.
constexpr shr::encoding usual_encoding = shr::encoding::utf16le;

constexpr int text_kind(std::uint16_t type) {
    return type == type_date ? shr_kind_date : type == type_time ? shr_kind_time : shr_kind_datetime;
}

reading read_moment(const document& from, item which, std::uint16_t type, shr_datetime& moment) {
    if (const std::optional<std::u16string> text = from.string(which)) {
        const bool is_read = type == type_datetime
                                 ? shr::parse_moment(moment, *text)
                                 : shr_datetime_parse(&moment, text->c_str(), text_kind(type)) == 0;
        return is_read ? reading::done : reading::wrong_text;
    }
    if (type != type_datetime) return reading::wrong_kind;
    const std::optional<std::int64_t> seconds = from.integer(which);
    if (!seconds) return reading::wrong_kind;
    return shr::local_time(moment, *seconds) ? reading::done : reading::wrong_text;
}

std::optional<std::string> read_blob(const document& from, item which) {
    const std::optional<std::u16string> text = from.string(which);
    if (!text) return std::nullopt;
    std::string letters;
    if (!shr::encode(shr::encoding::utf8, *text, letters)) return std::nullopt;
    return shr::from_base64(letters);
}

}  // namespace

reading give_item(COB_THIS* session, const document& from, item which, std::uint16_t type) {
    auto give_found = [](const auto& found, auto give) {
        if (found) give(*found);
        return found ? reading::done : reading::wrong_kind;
    };
    if (from.kind_of(which) == shr::json::kind::null) {
        give_null(session, type);
        return reading::done;
    }
    switch (type) {
        case type_string:
            return give_found(from.string(which), [&](auto& text) { give_text(session, text); });
        case type_double:
            return give_found(from.number(which), [&](double number) { give_double(session, number); });
        case type_boolean:
            return give_found(from.boolean(which), [&](bool is_true) { give_boolean(session, is_true); });
        case type_blob:
            return give_found(read_blob(from, which),
                              [&](auto& bytes) { give_blob(session, std::as_bytes(std::span(bytes))); });
        default: {
            shr_datetime moment{};
            const reading outcome = read_moment(from, which, type, moment);
            if (outcome == reading::done) give_datetime(session, type, moment);
            return outcome;
        }
    }
}

// Returns infinity for a value that is no number. JSON has none, so no item is made.
shr::json::value number_reader::operator()(arguments& given) {
    switch (given.next_type()) {
        case type_decimal: {
            const shr_dec number = given.decimal();
            char16_t text[shr_dec_text_size];
            digits_.assign(text, shr_dec_to_string(text, &number));
            if (digits_.find(u'.') != digits_.npos) digits_.erase(digits_.find_last_not_of(u'0') + 1);
            if (digits_.ends_with(u'.')) digits_.pop_back();
            return shr::json::json_text{digits_};
        }
        case type_real:
        case type_double: return given.double_number();
    }
    const value_record* const whole = given.value();
    if (!whole || whole->is_null()) return nullptr;
    return is_number(*whole) ? shr::json::value(ot_get_longlong_value(nullptr, whole))
                             : std::numeric_limits<double>::infinity();
}

std::uint32_t give_kind(COB_THIS* session, std::optional<shr::json::kind> kind) {
    if (!kind) return give_null(session, system_type::jsonitemtype::id);
    return give(session, {static_cast<std::uint16_t>(*kind), value_word::inline16 | value_flag::enumerated,
                          system_type::jsonitemtype::id});
}

std::u16string item_text(const shr_datetime& value, std::uint16_t type) {
    char16_t text[shr_datetime_text_size];
    std::u16string written(text, shr_datetime_format(text, &value, text_kind(type)));
    if (value.microsecond && type != type_date) written += shr::format(".%06d", value.microsecond);
    return written;
}

std::u16string item_text(std::span<const std::byte> blob) {
    const std::string letters = shr::to_base64({reinterpret_cast<const char*>(blob.data()), blob.size()});
    return {letters.begin(), letters.end()};
}

std::optional<std::int64_t> item_seconds(const shr_datetime& value) {
    if (!shr_datetime_valid(&value, shr_kind_datetime)) return std::nullopt;
    return shr::seconds_of_local(value);
}

std::uint32_t give_json_text(COB_THIS* session, const document* from) {
    return give_text(session, from ? from->text(from->root()) : std::u16string());
}

std::uint32_t give_json_blob(COB_THIS* session, std::uint32_t count, const document* from) {
    arguments given(session, count);
    const std::optional<shr::encoding> encoding = read_encoding(given, usual_encoding);
    if (given.has_null()) return give_null(session, type_blob);
    const std::string bytes = from && encoding ? from->bytes(from->root(), *encoding) : std::string();
    return give_blob(session, std::as_bytes(std::span(bytes)));
}

std::uint32_t save_json(COB_THIS* session, std::uint32_t count, const document* from) {
    if (is_refused(session, u"SaveToFile")) return 0;
    arguments given(session, count);
    const std::u16string_view path = given.text();
    const std::optional<shr::encoding> encoding = read_encoding(given, usual_encoding);
    if (given.has_null()) return give_null(session, type_int);
    return give_success(session, from && encoding && from->save(from->root(), path, *encoding));
}

}  // namespace services
