// Requests and responses of the OAuth client: objects that keep all data in their fields.
#include "bodies.h"
#include "shr/http.h"
#include "sysfunc/objectfields.h"
#include "systemtypes/services.h"

using namespace sysfunc;
using namespace services;

namespace {

object_fields own_fields(COB_THIS* session) { return {session, session->current_object}; }

std::uint32_t set_header(COB_THIS* session, std::uint32_t count, std::uint32_t field) {
    arguments given(session, count);
    const std::u16string_view name = given.text(), value = given.text();
    if (given.has_null()) return give_null(session, type_int);
    std::u16string headers(own_fields(session).text(field));
    const bool is_set = shr::http::set_header(headers, name, value, true);
    if (is_set) own_fields(session).set_text(field, headers);
    return give_success(session, is_set);
}

std::uint32_t set_headers(COB_THIS* session, std::uint32_t count, std::uint32_t field) {
    arguments given(session, count);
    const std::u16string_view lines = given.text();
    if (given.has_null()) return give_null(session, type_int);
    const std::optional<std::u16string> headers = shr::http::read_headers(lines);
    if (headers) own_fields(session).set_text(field, *headers);
    return give_success(session, headers.has_value());
}

std::uint32_t get_header(COB_THIS* session, std::uint32_t count, std::uint32_t field) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    if (given.has_null()) return give_null(session, type_string);
    return give_text(session, shr::http::find_header(own_fields(session).text(field), name).value_or(u""));
}

std::uint32_t clear_text(COB_THIS* session, std::uint32_t, std::uint32_t field) {
    own_fields(session).set_text(field, u"");
    return give_int(session, 1);
}
std::uint32_t get_text(COB_THIS* session, std::uint32_t, std::uint32_t field) {
    return give_text(session, own_fields(session).text(field));
}
std::uint32_t get_long(COB_THIS* session, std::uint32_t, std::uint32_t field) {
    return give_long(session, own_fields(session).long_number(field));
}

}  // namespace

#define METHOD(name, body, type, name_of_field)                               \
    OV_EXPORT std::uint32_t name(COB_THIS* session, std::uint32_t count) {    \
        return body(session, count, system_type::type::field::name_of_field); \
    }

METHOD(fnOAuthRequestClearHeaders, clear_text, oauthrequest, headers)
METHOD(fnOAuthRequestSetHeader, set_header, oauthrequest, headers)
METHOD(fnOAuthRequestGetHeader, get_header, oauthrequest, headers)
METHOD(fnOAuthRequestSetHeaders, set_headers, oauthrequest, headers)
METHOD(fnOAuthRequestGetHeaders, get_text, oauthrequest, headers)

METHOD(fnTokenRequestClearHeaders, clear_text, tokenrequest, headers)
METHOD(fnTokenRequestSetHeader, set_header, tokenrequest, headers)
METHOD(fnTokenRequestGetHeader, get_header, tokenrequest, headers)
METHOD(fnTokenRequestSetHeaders, set_headers, tokenrequest, headers)
METHOD(fnTokenRequestGetHeaders, get_text, tokenrequest, headers)

METHOD(fnResourceResponseGetHeader, get_header, resourceresponse, headers)
METHOD(fnResourceResponseGetHeaders, get_text, resourceresponse, headers)
METHOD(fnResourceResponseGetStatusCode, get_long, resourceresponse, statuscode)
METHOD(fnResourceResponseGetStatusText, get_text, resourceresponse, statustext)

METHOD(fnTokenResponseGetHeader, get_header, tokenresponse, headers)
METHOD(fnTokenResponseGetHeaders, get_text, tokenresponse, headers)
METHOD(fnTokenResponseGetStatusCode, get_long, tokenresponse, statuscode)
METHOD(fnTokenResponseGetStatusText, get_text, tokenresponse, statustext)

METHOD(fnTokenRequestClearParams, clear_text, tokenrequest, parameters)
METHOD(fnTokenResponseGetAccessToken, get_text, tokenresponse, accesstoken)
METHOD(fnTokenResponseGetTokenType, get_text, tokenresponse, tokentype)
METHOD(fnTokenResponseGetRefreshToken, get_text, tokenresponse, refreshtoken)
METHOD(fnTokenResponseGetExpiresIn, get_long, tokenresponse, expiresin)

// Name and value are sent as they are: the script must escape them.
OV_EXPORT std::uint32_t fnTokenRequestAppendParam(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text(), value = given.text();
    if (given.has_null()) return give_null(session, type_int);
    if (name.empty() || value.empty()) return give_int(session, -1);
    constexpr std::uint32_t field = system_type::tokenrequest::field::parameters;
    std::u16string all(own_fields(session).text(field));
    if (!all.empty()) all += u'&';
    own_fields(session).set_text(field, all.append(name).append(u"=").append(value));
    return give_int(session, 1);
}

OV_EXPORT std::uint32_t fnTokenResponseGetBody(COB_THIS* session, std::uint32_t count) {
    const variable target = arguments(session, count).reference();
    const std::u16string_view body = own_fields(session).text(system_type::tokenresponse::field::body);
    target.set_text(body);
    return give_success(session, !body.empty());
}

OV_EXPORT std::uint32_t fnTokenResponseGetTokenError(COB_THIS* session, std::uint32_t count) {
    using field = system_type::tokenresponse::field;
    arguments given(session, count);
    for (const std::uint32_t each :
         {field::errorcode, field::errordescription, field::erroruri, field::state})
        given.reference().set_text(own_fields(session).text(each));
    return give_int(session, 1);
}

OV_EXPORT std::uint32_t fnOAuthRequestSetAccessToken(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view token = given.text();
    if (given.has_null()) return give_null(session, type_int);
    own_fields(session).set_text(system_type::oauthrequest::field::accesstoken, token);
    return give_int(session, 1);
}

// A text that the encoding can't hold leaves no body.
OV_EXPORT std::uint32_t fnOAuthRequestSetBody(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::string room;
    const std::optional<std::string_view> bytes = read_body(given, room);
    if (given.has_null()) return give_null(session, type_int);
    own_fields(session).set_blob(system_type::oauthrequest::field::body, bytes.value_or(""));
    return give_success(session, bytes.has_value());
}
OV_EXPORT std::uint32_t fnOAuthRequestGetBody(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    return give_body(session, given, own_fields(session).blob(system_type::oauthrequest::field::body));
}
OV_EXPORT std::uint32_t fnResourceResponseGetBody(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::string_view body = own_fields(session).blob(system_type::resourceresponse::field::body);
    return give_body(session, given, body.empty() ? std::nullopt : std::optional(body));
}
