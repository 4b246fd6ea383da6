// The requests of the REST client of scripts. Texts are JSON unless a header says otherwise.
#include "bodies.h"
#include "gridlets/gridletjson.h"
#include "jsonpackage.h"
#include "sysfunc/objectfields.h"
#include "systemtypes/services.h"
#include "tokens.h"
#include "webclient.h"
#include "win/utf8.h"

using namespace sysfunc;
using namespace services;

namespace {

constexpr std::int32_t first_error_status = 400;

constexpr std::u16string_view json_type = u"application/json";

// Returns nothing for an error status, whose page GetResponseBody gives, and for a body that is no text.
std::optional<std::string> good_body(web_client& own, bool is_answered) {
    const bool is_good =
        is_answered && own.http.response().status < first_error_status && own.http.has_text();
    return is_good ? own.body() : std::nullopt;
}

std::uint32_t give_answer(COB_THIS* session, web_client& own, const variable& answer, bool is_answered) {
    const std::optional<std::string> body = good_body(own, is_answered);
    answer.set_text(shr::http::body_text(body.value_or(""), {}, own.http.response().headers));
    return give_success(session, body.has_value());
}

std::uint32_t send_for_text(COB_THIS* session, std::uint32_t count, std::u16string_view method) {
    arguments given(session, count);
    const std::u16string_view url = given.text();
    std::string room;
    const std::optional<std::string_view> text = count == 3 ? read_body(given, room) : std::string_view();
    const variable answer = given.reference();
    web_client* const own = own_client(session);
    if (!own || given.has_null()) return give_null(session, type_int);
    const shr::http::content body(text.value_or(""));
    const bool is_answered =
        text && send(session, *own, {method, url, {}, count == 3 ? &body : nullptr}, json_type);
    return give_answer(session, *own, answer, is_answered);
}

bool is_token(std::u16string_view text) {
    constexpr std::u16string_view letters =
        u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~+/=";
    return text.find_first_not_of(letters) == text.npos;
}

// Returns the token in an answer: in JSON under one of its usual names, or alone.
std::u16string answered_token(const web_client& own) {
    const std::optional<std::string> body = own.body();
    if (!body || own.http.response().status >= first_error_status) return {};
    shr::json::document answer;
    if (!answer.read_bytes(*body).empty()) {
        std::u16string text = shr::http::body_text(*body);
        text.erase(text.find_last_not_of(u" \r\n") + 1);
        return is_token(text) ? text : u"";
    }
    for (const char16_t* name : {u"access_token", u"token"})
        if (std::u16string token = answered_text(answer, name); !token.empty()) return token;
    return answer.string(answer.root()).value_or(u"");
}

// Asks a server for the token that the next argument describes. Returns an empty one when it gives none, and
// nothing after a runtime error.
std::optional<std::u16string> token_asked_for(COB_THIS* session, web_client& own, arguments& given) {
    const token_outcome asked = ask_for_token(session, own.http, given.object());
    if (asked == token_outcome::raised) return {};
    return asked == token_outcome::answered ? answered_token(own) : u"";
}

std::uint32_t keep_token(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view token = given.text();
    web_client* const own = own_client(session);
    if (!own || given.has_null()) return give_null(session, type_int);
    std::u16string header;
    const bool can_be_sent = set_token(header, token);
    if (can_be_sent) own->token = token;
    return give_success(session, can_be_sent);
}

std::uint32_t post_json(COB_THIS* session, web_client& own, std::u16string_view url, const std::string& text,
                        const variable& answer) {
    const shr::http::content body(text);
    return give_answer(session, own, answer, send(session, own, {u"POST", url, {}, &body}, json_type));
}

// Posts rows of a Gridlet, without states unless the last flag is false: services expect plain rows.
std::uint32_t submit_rows(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view url = given.text();
    const variable answer = given.reference();
    const auto gridlet = gridlets::find_defined(session, given.object());
    const gridlet::json_choice which = gridlets::read_json_choice(session, given, false);
    web_client* const own = own_client(session);
    if (own && gridlet && !given.has_null())
        return post_json(session, *own, url, win::to_utf8(gridlet->export_json(which)), answer);
    answer.set_text(u"");
    return own && !given.has_null() ? give_int(session, -1) : give_null(session, type_int);
}

// Replaces all rows of the Gridlet. With `is_one`, the answer may be a row that is in no array.
std::uint32_t retrieve_rows(COB_THIS* session, std::uint32_t count, bool is_one) {
    arguments given(session, count);
    const auto gridlet = gridlets::find_defined(session, given.object());
    const std::u16string_view url = given.text();
    const std::uint16_t next = given.next_type();
    const bool has_body = next == type_string || next == type_blob;
    std::string room;
    const std::optional<std::string_view> bytes = has_body ? read_body(given, room) : std::string_view();
    web_client* const own = own_client(session);
    if (!own || given.has_null()) return give_null(session, type_long);
    if (!gridlet || !bytes) return give_long(session, -1);
    if (!has_selector(session)) return 0;
    std::optional<std::u16string> token = u"";
    if (given.has_more()) {
        token = token_asked_for(session, *own, given);
        if (!token) return 0;
        if (token->empty()) return give_long(session, -1);
    }
    const shr::http::content body(*bytes);
    const bool is_answered =
        send(session, *own, {has_body ? u"POST" : u"GET", url, {}, has_body ? &body : nullptr},
             next == type_blob ? u"" : json_type, *token);
    const std::optional<std::string> answer = good_body(*own, is_answered);
    std::u16string rows = shr::http::body_text(answer.value_or(""), {}, own->http.response().headers);
    if (is_one && rows.substr(0, rows.find_first_not_of(u" \t\r\n") + 1).ends_with(u'{'))
        rows = u"[" + rows + u"]";
    std::u16string mistake;
    const std::int32_t retrieved = answer ? gridlet->retrieve_json(rows, mistake) : -1;
    if (!mistake.empty()) own->http.refuse_response(mistake);
    return give_long(session, retrieved);
}

}  // namespace

OV_SYSTEM_FUNCTION(fnRCSendGetRequest, send_for_text, u"GET")
OV_SYSTEM_FUNCTION(fnRCSendPostRequest, send_for_text, u"POST")
OV_SYSTEM_FUNCTION(fnRCSendPutRequest, send_for_text, u"PUT")
OV_SYSTEM_FUNCTION(fnRCSendPatchRequest, send_for_text, u"PATCH")
OV_SYSTEM_FUNCTION(fnRCSendDeleteRequest, send_for_text, u"DELETE")

// Gives 1 for every complete answer, -2 for a null URL, -5 when the token that it asks for first is refused,
// and -1 for other failures.
OV_EXPORT std::uint32_t fnRCSendRequest(COB_THIS* session, std::uint32_t count) {
    constexpr std::int16_t no_url = -2, no_token = -5;
    web_client* const own = own_client(session);
    if (!own) return give_int(session, -1);
    arguments given(session, count);
    const std::u16string_view method = given.text();
    if (given.has_null()) return give_int(session, -1);
    const std::u16string_view url = given.text();
    if (given.has_null()) return give_int(session, no_url);
    const std::uint16_t next = given.next_type();
    const bool has_body = next == type_string || next == type_blob;
    std::string room;
    const std::optional<std::string_view> bytes = has_body ? read_body(given, room) : std::string_view();
    if (given.has_null() || !bytes) return give_int(session, -1);

    std::u16string token;
    if (given.has_more()) {
        const std::optional<std::u16string> asked = token_asked_for(session, *own, given);
        if (!asked) return 0;
        if (asked->empty()) return give_int(session, no_token);
        token = *asked;
    }
    const shr::http::content body(*bytes);
    const std::u16string_view type = next == type_string ? json_type : u"";
    return give_success(session,
                        send(session, *own, {method, url, {}, has_body ? &body : nullptr}, type, token));
}

OV_EXPORT std::uint32_t fnRCSubmit5(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view url = given.text();
    const variable answer = given.reference();
    const shr::json::document* const package = package_of(session, object_in(given.reference()));
    web_client* const own = own_client(session);
    if (!own || !package || given.has_null()) return give_null(session, type_int);
    return post_json(session, *own, url, package->bytes(package->root()), answer);
}
OV_SYSTEM_FUNCTION(fnRCSubmit1, submit_rows)
OV_SYSTEM_FUNCTION(fnRCSubmit2, submit_rows)
OV_SYSTEM_FUNCTION(fnRCSubmit3, submit_rows)
OV_SYSTEM_FUNCTION(fnRCSubmit4, submit_rows)

OV_EXPORT std::uint32_t fnRCRetrieve(COB_THIS* session, std::uint32_t count) {
    return retrieve_rows(session, count, false);
}
OV_EXPORT std::uint32_t fnRCRetrieveOne(COB_THIS* session, std::uint32_t count) {
    return retrieve_rows(session, count, true);
}

OV_EXPORT std::uint32_t fnRCSetJWTToken(COB_THIS* session, std::uint32_t count) {
    return keep_token(session, count);
}
OV_EXPORT std::uint32_t fnRCSetOAuthToken(COB_THIS* session, std::uint32_t count) {
    return keep_token(session, count);
}

OV_EXPORT std::uint32_t fnRCGetJWTToken(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view url = given.text();
    std::string room;
    const std::optional<std::string_view> text = read_body(given, room);
    const variable token = given.reference();
    web_client* const own = own_client(session);
    if (!own || given.has_null()) return give_null(session, type_int);
    const shr::http::content body(text.value_or(""));
    const bool is_answered =
        text && send(session, *own, {.method = u"POST", .url = url, .body = &body, .is_for_one_server = true},
                     json_type);
    const std::u16string found = is_answered ? answered_token(*own) : u"";
    token.set_text(found);
    return give_success(session, !found.empty());
}
// Gives 0 when the request is incomplete.
OV_EXPORT std::uint32_t fnRCGetOAuthToken(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    OB_OBJECT* const request = object_in(given.reference());
    const variable token = given.reference();
    web_client* const own = own_client(session);
    if (!own) return give_null(session, type_int);
    const token_outcome asked = ask_for_token(session, own->http, request);
    if (asked == token_outcome::raised) return 0;
    if (asked == token_outcome::not_asked) return give_int(session, 0);
    const std::u16string found = asked == token_outcome::answered ? answered_token(*own) : u"";
    token.set_text(found);
    return give_int(session, found.empty() ? -1 : 1);
}
