// The OAuth client of scripts. Its requests and the servers' responses are objects of their own
// (oauthobjects.cpp).
#include <cstdlib>

#include "shr/http.h"
#include "sysfunc/nativepart.h"
#include "sysfunc/objectfields.h"
#include "systemtypes/services.h"
#include "tokens.h"
#include "webclient.h"
#include "win/utf8.h"

using namespace sysfunc;
using namespace services;

namespace {

using self = system_type::oauthclient::field;
using token_field = system_type::tokenresponse::field;
using resource_field = system_type::resourceresponse::field;
using request_field = system_type::oauthrequest::field;

constexpr std::int16_t last_selector = 3;

// Returns an empty response when there was no answer.
const shr::http::response& answer_of(const shr::http::client& client, bool is_answered) {
    static const shr::http::response nothing;
    return is_answered ? client.response() : nothing;
}

// Without an answer, only the status text is set, which tells the reason.
void put_token(COB_THIS* session, OB_OBJECT* into, const shr::http::response& answer) {
    const std::string body = body_of(answer).value_or("");
    shr::json::document document;
    (void)document.read_bytes(body);
    const object_fields fields(session, into);
    fields.set_text(token_field::headers, answer.headers);
    fields.set_text(token_field::body, shr::http::body_text(body));
    fields.set_long(token_field::statuscode, answer.status);
    fields.set_text(token_field::statustext, answer.status_text);
    constexpr std::pair<std::uint32_t, const char16_t*> texts[] = {
        {token_field::accesstoken, u"access_token"},
        {token_field::tokentype, u"token_type"},
        {token_field::refreshtoken, u"refresh_token"},
        {token_field::errorcode, u"error"},
        {token_field::errordescription, u"error_description"},
        {token_field::erroruri, u"error_uri"},
        {token_field::state, u"state"}};
    for (const auto& [field, name] : texts) fields.set_text(field, answered_text(document, name));
    // Some servers send a text in place of the number.
    const shr::json::item lasting = document.find(document.root(), u"expires_in");
    const std::int64_t seconds = document.integer(lasting).value_or(
        std::strtoll(win::to_utf8(document.string(lasting).value_or(u"")).c_str(), nullptr, 10));
    fields.set_long(token_field::expiresin,
                    static_cast<std::int32_t>(std::clamp<std::int64_t>(seconds, 0, INT32_MAX)));
}

void put_resource(COB_THIS* session, OB_OBJECT* into, const shr::http::response& answer) {
    const object_fields fields(session, into);
    fields.set_text(resource_field::headers, answer.headers);
    fields.set_blob(resource_field::body, body_of(answer).value_or(""));
    fields.set_long(resource_field::statuscode, answer.status);
    fields.set_text(resource_field::statustext, answer.status_text);
}

bool ask_for_resource(COB_THIS* session, shr::http::client& by, const object_fields& given) {
    std::u16string headers(given.text(request_field::headers));
    if (!set_token(headers, given.text(request_field::accesstoken))) return false;
    const std::string_view bytes = given.blob(request_field::body);
    const shr::http::content body(bytes);
    return send(session, by,
                {.method = given.text(request_field::method),
                 .url = given.text(request_field::url),
                 .headers = headers,
                 .body = bytes.empty() ? nullptr : &body,
                 .time_limit = time_limit(given.int_number(request_field::timeout))});
}

}  // namespace

OV_EXPORT std::uint32_t fnOAuthClientCreateObject(COB_THIS* session, std::uint32_t) {
    return give_new_part<shr::http::client>(session, self::interface);
}
OV_EXPORT std::uint32_t fnOAuthClientDestroyObject(COB_THIS* session, std::uint32_t) {
    return end_part<shr::http::client>(session, self::interface);
}

// Gives 1 for every complete answer, also for one that refuses the token.
OV_EXPORT std::uint32_t fnAccessToken(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    OB_OBJECT* const request = given.object();
    OB_OBJECT* const response = object_in(given.reference());
    auto* const own = part_of<shr::http::client>(session, session->current_object, self::interface);
    if (!own || given.has_null()) return give_null(session, type_long);
    const token_outcome asked = response ? ask_for_token(session, *own, request) : token_outcome::not_asked;
    if (asked == token_outcome::raised) return 0;
    const bool is_answered = asked == token_outcome::answered;
    const bool is_told = is_answered || !own->response().status;
    if (asked != token_outcome::not_asked) put_token(session, response, answer_of(*own, is_told));
    return give_long(session, is_answered ? 1 : -1);
}

OV_EXPORT std::uint32_t fnResource(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    OB_OBJECT* const request = given.object();
    OB_OBJECT* const response = object_in(given.reference());
    auto* const own = part_of<shr::http::client>(session, session->current_object, self::interface);
    if (!own || given.has_null()) return give_null(session, type_long);
    if (!request || !response) return give_long(session, -1);
    const object_fields fields(session, request);
    if (!is_selector(session, fields.int_number(request_field::selector), last_selector)) return 0;
    const bool is_answered = ask_for_resource(session, *own, fields);
    put_resource(session, response, answer_of(*own, is_answered));
    return give_long(session, is_answered ? 1 : -1);
}
