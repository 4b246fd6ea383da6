#include "tokens.h"

#include "shr/base64.h"
#include "shr/crypt.h"
#include "sysfunc/objectfields.h"
#include "systemtypes/services.h"
#include "webclient.h"
#include "win/utf8.h"

namespace services {

namespace {

using field = system_type::tokenrequest::field;

constexpr std::int16_t last_selector = 3;

std::string escaped(std::u16string_view text) {
    return shr::crypt::encode(shr::crypt::coding::url, shr::crypt::bytes_of(win::to_utf8(text)));
}

class form {
  public:
    void add(const std::string& field) {
        if (!text_.empty() && !field.empty()) text_ += '&';
        text_ += field;
    }
    void add(const char* name, std::u16string_view value) {
        if (!value.empty()) add(std::string(name) + '=' + escaped(value));
    }
    const std::string& text() const { return text_; }

  private:
    std::string text_;
};

bool has_parameter(const std::string& parameters, const std::string& name) {
    return ('&' + parameters).find('&' + name + '=') != std::string::npos;
}

std::u16string basic_authentication(std::u16string_view client, std::u16string_view secret) {
    return u"Basic " + win::from_utf8(shr::to_base64(escaped(client) + ':' + escaped(secret)));
}

}  // namespace

token_outcome ask_for_token(COB_THIS* session, shr::http::client& by, OB_OBJECT* request) {
    if (!request) return token_outcome::not_asked;
    const sysfunc::object_fields given(session, request);
    const std::u16string_view client = given.text(field::clientid), secret = given.text(field::clientsecret);
    if (given.text(field::url).empty() || client.empty() || given.text(field::granttype).empty())
        return token_outcome::not_asked;
    if (!is_selector(session, given.int_number(field::selector), last_selector)) return token_outcome::raised;

    const std::string parameters = win::to_utf8(given.text(field::parameters));
    const bool is_in_body = secret.empty() || has_parameter(parameters, "client_secret");
    form fields;
    fields.add("grant_type", given.text(field::granttype));
    fields.add("scope", given.text(field::scope));
    fields.add("username", given.text(field::username));
    fields.add("password", given.text(field::password));
    fields.add("refresh_token", given.text(field::refreshtoken));
    if (is_in_body && !has_parameter(parameters, "client_id")) fields.add("client_id", client);
    fields.add(parameters);

    std::u16string headers(given.text(field::headers));
    auto set = [&](std::u16string_view name, std::u16string_view value) {
        return shr::http::set_header(headers, name, value, true);
    };
    const bool is_ready = set(u"Content-Type", u"application/x-www-form-urlencoded") &&
                          set(u"Accept", u"application/json") &&
                          (is_in_body || set(u"Authorization", basic_authentication(client, secret)));
    const shr::http::content body(fields.text());
    const shr::http::request wanted{.method = u"POST",
                                    .url = given.text(field::url),
                                    .headers = headers,
                                    .body = &body,
                                    .time_limit = time_limit(given.int_number(field::timeout)),
                                    .is_for_one_server = true};
    return is_ready && send(session, by, wanted) ? token_outcome::answered : token_outcome::unanswered;
}

std::u16string answered_text(const shr::json::document& answer, std::u16string_view name) {
    return answer.string(answer.find(answer.root(), name)).value_or(u"");
}

}  // namespace services
