// Access tokens from an OAuth 2 server.
#pragma once

#include "objmgr/objects.h"
#include "shr/http.h"
#include "shr/json.h"

namespace services {

enum class token_outcome : std::uint8_t {
    answered,    // with a token or an error
    unanswered,  // the client's response tells why
    not_asked,   // there is no request, or no URL, client or kind of grant in it
    raised       // a runtime error
};
// Sends the request that an object of the class tokenrequest describes. Name and secret of the client go as
// Basic authentication, but in the body when the script has put the secret there or has none.
token_outcome ask_for_token(COB_THIS* session, shr::http::client& by, OB_OBJECT* request);

// Returns a text of the answer, such as "access_token"; empty when it is not there.
std::u16string answered_text(const shr::json::document& answer, std::u16string_view name);

}  // namespace services
