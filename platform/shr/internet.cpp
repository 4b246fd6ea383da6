#include "shr/internet.h"

#include "shr/http.h"

namespace shr {

namespace {

internet_response fetch(const http::request& wanted, internet_failure wrong_protocol,
                        internet_failure unanswered) {
    http::client client;
    switch (client.send(wanted)) {
        case http::outcome::answered: break;
        case http::outcome::unavailable: return {internet_no_session};
        case http::outcome::bad_url: return {internet_bad_url};
        case http::outcome::wrong_protocol: return {wrong_protocol};
        case http::outcome::refused:
        case http::outcome::unanswered: return {unanswered};
        case http::outcome::broken: return {internet_failed};
    }
    const http::content& body = client.response().body;
    internet_response response;
    response.body.resize(body.size());
    if (body.read(0, response.body) != body.size()) return {internet_failed};
    return response;
}

}  // namespace

internet_response get_url(std::u16string_view url) {
    http::request get;
    get.url = url;
    get.protocol = http::protocol::http_or_ftp;
    return fetch(get, internet_failed, internet_failed);
}

internet_response post_url(std::u16string_view url, std::int32_t port, std::u16string_view headers,
                           std::span<const std::byte> data) {
    const http::content body({reinterpret_cast<const char*>(data.data()), data.size()});
    std::u16string lines(headers);
    if (!http::find_header(headers, u"Accept"))
        lines += u"\r\nAccept: image/gif, image/x-xbitmap, image/jpeg, image/pjpeg, */*";
    http::request post;
    post.url = url;
    post.port = port;
    post.headers = lines;
    post.body = &body;
    post.protocol = http::protocol::unsecured_http_1_0;
    return fetch(post, internet_not_http, internet_not_posted);
}

}  // namespace shr
