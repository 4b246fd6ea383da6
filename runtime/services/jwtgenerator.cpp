// The generator of web tokens. Its claims are the text of a JSON object in a field, so a copy of the object
// has its own.
#include <functional>

#include "engine/errornumbers.h"
#include "givenbytes.h"
#include "shr/json.h"
#include "sysfunc/objectfields.h"
#include "systemtypes/services.h"
#include "win/utf8.h"

using namespace services;
using sysfunc::arguments;
using sysfunc::object_fields;
namespace json = shr::json;

namespace {

using field = system_type::jwtgenerator::field;

class token_claims {
  public:
    explicit token_claims(COB_THIS* session) : fields_(session, session->current_object) {
        const std::u16string_view text = fields_.text(field::claims);
        if (text.empty() || !all.read(text).empty()) all.begin(json::empty_object{});
    }

    json::item find(std::u16string_view name) const { return all.find(all.root(), name); }
    bool set(std::u16string_view name, const json::value& value) {
        return all.set(all.root(), name, value) != json::no_item;
    }
    void keep() const { fields_.set_text(field::claims, all.text(all.root())); }

    json::document all;

  private:
    object_fields fields_;
};

std::uint32_t set_claim(COB_THIS* session, std::u16string_view name, const json::value& value) {
    token_claims claims(session);
    const bool is_set = claims.set(name, value);
    if (is_set) claims.keep();
    return sysfunc::give_success(session, is_set);
}

std::uint32_t set_text(COB_THIS* session, std::uint32_t count, std::u16string_view name) {
    arguments given(session, count);
    const std::u16string_view text = given.text();
    return given.has_null() ? sysfunc::give_null(session, type_int) : set_claim(session, name, text);
}

std::uint32_t set_time(COB_THIS* session, std::uint32_t count, std::u16string_view name) {
    arguments given(session, count);
    const std::int64_t seconds = given.longlong_number();
    return given.has_null() ? sysfunc::give_null(session, type_int) : set_claim(session, name, seconds);
}

// Adds each member of a JSON object as a claim.
bool add_members(COB_THIS* session, std::u16string_view text) {
    json::document added;
    if (!added.read(text).empty() || added.kind_of(added.root()) != json::kind::object) return false;
    token_claims claims(session);
    for (std::int32_t i = 0; i < added.count(added.root()); ++i) {
        const json::item each = added.child(added.root(), i);
        const std::u16string value = added.text(each);
        if (!claims.set(added.key(each), json::json_text{value})) return false;
    }
    claims.keep();
    return true;
}

// Whether a claim that is missing is an error, or has an empty value.
enum class missing : std::uint8_t { is_error, is_empty };

// Gives a claim. `read` returns nothing for one of another type, which is an error.
template <typename Read, typename Give>
std::uint32_t give_claim(COB_THIS* session, std::u16string_view name, missing without, Read read, Give give) {
    const token_claims claims(session);
    const json::item found = claims.find(name);
    const auto value = std::invoke(read, claims.all, found);
    std::uint32_t goes_on = 1;
    if (found != json::no_item && !value)
        goes_on = rt_error(session, error::wrong_claim_type);
    else if (!value && without == missing::is_error)
        goes_on = rt_error(session, error::no_such_claim);
    give(session, value.value_or(typename decltype(value)::value_type{}));
    return goes_on;
}

template <typename Read, typename Give>
std::uint32_t give_named_claim(COB_THIS* session, std::uint32_t count, Read read, Give give) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    return give_claim(session, name, given.has_null() ? missing::is_empty : missing::is_error, read, give);
}

std::optional<std::int32_t> read_long(const json::document& from, json::item which) {
    const std::optional<std::int64_t> number = from.integer(which);
    if (!number || *number != static_cast<std::int32_t>(*number)) return std::nullopt;
    return static_cast<std::int32_t>(*number);
}

struct signature_kind {
    std::string_view name;
    shr::crypt::hash hash;
    std::optional<shr::crypt::key_kind> keys = {};  // none when both sides share a secret
};
// In the order of the enumeration `tokenalgorithm`.
constexpr signature_kind signature_kinds[] = {{"HS256", shr::crypt::hash::sha256},
                                              {"HS384", shr::crypt::hash::sha384},
                                              {"HS512", shr::crypt::hash::sha512},
                                              {"RS256", shr::crypt::hash::sha256, shr::crypt::key_kind::rsa},
                                              {"ES256", shr::crypt::hash::sha256, shr::crypt::key_kind::ec}};

std::string part_of_token(shr::crypt::input bytes) {
    return shr::crypt::encode(shr::crypt::coding::base64_url, bytes);
}

// Returns an empty text when the key can't be used, since there are no tokens without a signature.
std::string make_token(COB_THIS* session) {
    const object_fields fields(session, session->current_object);
    const auto which = static_cast<std::uint16_t>(fields.int_number(field::algorithm));
    const secret_text key{win::to_utf8(fields.text(field::key))};
    if (which >= std::size(signature_kinds) || key.text.empty()) return {};
    const signature_kind& kind = signature_kinds[which];

    const token_claims claims(session);
    const std::string head = R"({"alg":")" + std::string(kind.name) + R"(","typ":"JWT"})";
    const std::string body = claims.all.bytes(claims.all.root());
    const std::string text =
        part_of_token(shr::crypt::bytes_of(head)) + "." + part_of_token(shr::crypt::bytes_of(body));
    const shr::crypt::input data = shr::crypt::bytes_of(text), secret = shr::crypt::bytes_of(key.text);
    const shr::crypt::result made = kind.keys ? shr::crypt::sign_token(*kind.keys, data, secret)
                                              : shr::crypt::hmac(kind.hash, data, secret);
    return made.failed == shr::crypt::failure::none ? text + "." + part_of_token(made.data) : "";
}

}  // namespace

#define TEXT_CLAIM(setter, getter, name)                                                                  \
    OV_EXPORT std::uint32_t setter(COB_THIS* session, std::uint32_t count) {                              \
        return set_text(session, count, name);                                                            \
    }                                                                                                     \
    OV_EXPORT std::uint32_t getter(COB_THIS* session, std::uint32_t) {                                    \
        return give_claim(session, name, missing::is_empty, &json::document::string, sysfunc::give_text); \
    }
TEXT_CLAIM(fnJWTSetSubject, fnJWTGetSubject, u"sub")
TEXT_CLAIM(fnJWTSetIssuer, fnJWTGetIssuer, u"iss")
TEXT_CLAIM(fnJWTSetAudience, fnJWTGetAudience, u"aud")
TEXT_CLAIM(fnJWTSetJWTId, fnJWTGetJWTId, u"jti")

#define TIME_CLAIM(setter, getter, name)                                              \
    OV_EXPORT std::uint32_t setter(COB_THIS* session, std::uint32_t count) {          \
        return set_time(session, count, name);                                        \
    }                                                                                 \
    OV_EXPORT std::uint32_t getter(COB_THIS* session, std::uint32_t) {                \
        return give_claim(session, name, missing::is_empty, &json::document::integer, \
                          sysfunc::give_longlong);                                    \
    }
TIME_CLAIM(fnJWTSetExpiresAt, fnJWTGetExpiresAt, u"exp")
TIME_CLAIM(fnJWTSetNotBefore, fnJWTGetNotBefore, u"nbf")
TIME_CLAIM(fnJWTSetIssueAt, fnJWTGetIssueAt, u"iat")

// Takes a name with a value, or a whole JSON object.
OV_EXPORT std::uint32_t fnJWTAddClaim(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    json::value value;
    switch (given.next_type()) {
        case type_void:
            return given.has_null() ? sysfunc::give_null(session, type_int)
                                    : sysfunc::give_success(session, add_members(session, name));
        case type_long:
        case type_ulong:
        case type_longlong: value = given.longlong_number(); break;
        case type_boolean: value = given.enumerated() > 0; break;
        case type_string: value = given.text(); break;
        default: return sysfunc::give_int(session, -1);
    }
    return given.has_null() ? sysfunc::give_null(session, type_int) : set_claim(session, name, value);
}

OV_EXPORT std::uint32_t fnJWTGetClaimString(COB_THIS* session, std::uint32_t count) {
    return give_named_claim(session, count, &json::document::string, sysfunc::give_text);
}
OV_EXPORT std::uint32_t fnJWTGetClaimBoolean(COB_THIS* session, std::uint32_t count) {
    return give_named_claim(session, count, &json::document::boolean, sysfunc::give_boolean);
}
OV_EXPORT std::uint32_t fnJWTGetClaimLong(COB_THIS* session, std::uint32_t count) {
    return give_named_claim(session, count, read_long, sysfunc::give_long);
}

// Gives -4 when there is no such claim.
OV_EXPORT std::uint32_t fnJWTRemoveClaim(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    token_claims claims(session);
    if (!claims.all.remove(claims.all.root(), name)) return sysfunc::give_int(session, -4);
    claims.keep();
    return sysfunc::give_int(session, 1);
}

OV_EXPORT std::uint32_t fnJWTGetToken(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    if (given.has_more()) given.int_number();
    const std::string token = given.has_null() ? "" : make_token(session);
    return sysfunc::give_text(session, std::u16string(token.begin(), token.end()));
}
