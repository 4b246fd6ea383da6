#include "webclient.h"

#include "bodies.h"
#include "engine/errornumbers.h"
#include "objmgr/context.h"
#include "sysfunc/nativepart.h"
#include "systemtypes/services.h"

using namespace sysfunc;

namespace services {

namespace {

using http_field = system_type::httpclient::field;
using rest_field = system_type::restclient::field;

bool is_rest_client(const COB_THIS* session) {
    const OB_RUNTIME_CLASS* its_class = session->current_object->runtime_class;
    return its_class && its_class->descends_from(system_type::restclient::id);
}

// The numbers of fields that both classes have.
struct shared_fields {
    std::uint32_t interface, selector, timeout;
};
shared_fields fields_of(const COB_THIS* session) {
    if (is_rest_client(session)) return {rest_field::interface, rest_field::selector, rest_field::timeout};
    return {http_field::interface, http_field::selector, http_field::timeout};
}

}  // namespace

std::optional<std::string> body_of(const shr::http::response& answer) {
    if (!answer.status || answer.body.size() > INT32_MAX) return std::nullopt;
    std::string bytes(answer.body.size(), '\0');
    return answer.body.read(0, bytes) == bytes.size() ? std::optional(std::move(bytes)) : std::nullopt;
}

bool set_token(std::u16string& headers, std::u16string_view token) {
    return token.empty() ||
           shr::http::set_header(headers, u"Authorization", u"Bearer " + std::u16string(token), true);
}

web_client* own_client(COB_THIS* session) {
    OB_OBJECT* const object = session->current_object;
    return object ? part_of<web_client>(session, object, fields_of(session).interface) : nullptr;
}

bool send(COB_THIS* session, web_client& by, shr::http::request wanted, std::u16string_view type,
          std::u16string_view token) {
    std::u16string headers = by.headers;
    if (token.empty()) token = by.token;
    if (!set_token(headers, token)) return false;
    if (wanted.body && !type.empty() && !shr::http::find_header(headers, u"Content-Type"))
        (void)shr::http::set_header(headers, u"Content-Type", type, true);  // an invalid type is not sent
    wanted.headers = headers;
    // Scripts can read the answers to an HTTP client in pieces, so they may be larger than memory.
    if (!is_rest_client(session)) wanted.longest_body = UINT64_MAX;
    wanted.time_limit =
        time_limit(ob_get_int_field(session, session->current_object, fields_of(session).timeout));
    by.read = 0;
    return send(session, by.http, wanted);
}

bool send(COB_THIS* session, shr::http::client& by, const shr::http::request& wanted) {
    if (session->service_flags & service_withholds_internet) return false;
    return by.send(wanted) == shr::http::outcome::answered;
}

std::uint32_t time_limit(std::int16_t seconds) {
    return seconds > 0 ? static_cast<std::uint32_t>(seconds) : 0;
}

bool is_selector(COB_THIS* session, std::int16_t selector, std::int16_t last) {
    if (selector >= 0 && selector <= last) return true;
    rt_formatted_error(session, error::no_such_selector, std::int32_t{selector}, std::int32_t{last});
    return false;
}
bool has_selector(COB_THIS* session) {
    constexpr std::int16_t last = 5;
    return is_selector(session,
                       ob_get_int_field(session, session->current_object, fields_of(session).selector), last);
}

namespace {

std::uint32_t create(COB_THIS* session, std::uint32_t) {
    return give_new_part<web_client>(session, fields_of(session).interface);
}
std::uint32_t destroy(COB_THIS* session, std::uint32_t) {
    return end_part<web_client>(session, fields_of(session).interface);
}

std::uint32_t clear_headers(COB_THIS* session, std::uint32_t) {
    web_client* const own = own_client(session);
    if (own) own->headers.clear();
    return own ? give_int(session, 1) : give_null(session, type_int);
}
std::uint32_t set_header(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text(), value = given.text();
    const bool replaces = given.has_more() && given.enumerated();
    web_client* const own = own_client(session);
    if (!own || given.has_null()) return give_null(session, type_int);
    return give_success(session, shr::http::set_header(own->headers, name, value, replaces));
}
std::uint32_t set_headers(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view lines = given.text();
    web_client* const own = own_client(session);
    if (!own || given.has_null()) return give_null(session, type_int);
    std::optional<std::u16string> headers = shr::http::read_headers(lines);
    if (headers) own->headers = std::move(*headers);
    return give_success(session, headers.has_value());
}

std::uint32_t give_header(COB_THIS* session, std::uint32_t count, std::u16string_view headers) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    if (given.has_null()) return give_null(session, type_string);
    return give_text(session, shr::http::find_header(headers, name).value_or(u""));
}
std::uint32_t get_header(COB_THIS* session, std::uint32_t count) {
    const web_client* const own = own_client(session);
    return own ? give_header(session, count, own->headers) : give_null(session, type_string);
}
std::uint32_t get_headers(COB_THIS* session, std::uint32_t) {
    const web_client* const own = own_client(session);
    return give_text(session, own ? own->headers : u"");
}

std::uint32_t get_response_header(COB_THIS* session, std::uint32_t count) {
    const web_client* const own = own_client(session);
    return own ? give_header(session, count, own->http.response().headers) : give_null(session, type_string);
}
std::uint32_t get_response_headers(COB_THIS* session, std::uint32_t) {
    const web_client* const own = own_client(session);
    return give_text(session, own ? own->http.response().headers : u"");
}
std::uint32_t get_status_code(COB_THIS* session, std::uint32_t) {
    const web_client* const own = own_client(session);
    return own ? give_long(session, own->http.response().status) : give_null(session, type_long);
}
std::uint32_t get_status_text(COB_THIS* session, std::uint32_t) {
    const web_client* const own = own_client(session);
    return give_text(session, own ? own->http.response().status_text : u"");
}
std::uint32_t get_body(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    web_client* const own = own_client(session);
    if (!own) return give_body(session, given, std::nullopt);
    const std::optional<std::string> body = own->body();
    return give_body(session, given, body, &own->http);
}

}  // namespace

}  // namespace services

OV_SYSTEM_FUNCTION(fnClearRequestHeaders, services::clear_headers)
OV_SYSTEM_FUNCTION(fnRCClearRequestHeaders, services::clear_headers)
OV_SYSTEM_FUNCTION(fnSetRequestHeader, services::set_header)
OV_SYSTEM_FUNCTION(fnRCSetRequestHeader, services::set_header)
OV_SYSTEM_FUNCTION(fnGetRequestHeader, services::get_header)
OV_SYSTEM_FUNCTION(fnRCGetRequestHeader, services::get_header)
OV_SYSTEM_FUNCTION(fnSetRequestHeaders, services::set_headers)
OV_SYSTEM_FUNCTION(fnRCSetRequestHeaders, services::set_headers)
OV_SYSTEM_FUNCTION(fnGetRequestHeaders, services::get_headers)
OV_SYSTEM_FUNCTION(fnRCGetRequestHeaders, services::get_headers)
OV_SYSTEM_FUNCTION(fnGetResponseHeader, services::get_response_header)
OV_SYSTEM_FUNCTION(fnRCGetResponseHeader, services::get_response_header)
OV_SYSTEM_FUNCTION(fnGetResponseHeaders, services::get_response_headers)
OV_SYSTEM_FUNCTION(fnRCGetResponseHeaders, services::get_response_headers)
OV_SYSTEM_FUNCTION(fnGetResponseStatusCode, services::get_status_code)
OV_SYSTEM_FUNCTION(fnRCGetResponseStatusCode, services::get_status_code)
OV_SYSTEM_FUNCTION(fnGetResponseStatusText, services::get_status_text)
OV_SYSTEM_FUNCTION(fnRCGetResponseStatusText, services::get_status_text)
OV_SYSTEM_FUNCTION(fnGetResponseBody, services::get_body)
OV_SYSTEM_FUNCTION(fnRCGetResponseBody, services::get_body)
OV_SYSTEM_FUNCTION(fnHttpClient_CreateObject, services::create)
OV_SYSTEM_FUNCTION(fnHttpClient_DestroyObject, services::destroy)
OV_SYSTEM_FUNCTION(fnRestClient_CreateObject, services::create)
OV_SYSTEM_FUNCTION(fnRestClient_DestroyObject, services::destroy)
