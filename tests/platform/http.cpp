/*
 * Tests the headers, bodies and clients of HTTP against servers on this machine. After the tests
 * of plain functions, the HttpClients fixture runs a server whose answer() picks its reaction by
 * the path and otherwise returns the request as the body, so got() shows what the client really
 * sent. The tests steer it through the redirect target and the server's pause, and count attempts
 * in closed. The SecuredHttp fixture makes certificates with the openssl program and starts that
 * as the server for a single request. Both fixtures switch proxies off, since a proxy would come
 * between client and server.
 */
#include "shr/http.h"

#include <signal.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "shr/archive.h"
#include "shr/internet.h"
#include "webserver.h"
#include "win/utf8.h"

namespace {

namespace http = shr::http;
using namespace std::string_literals;
using namespace std::string_view_literals;

std::string bytes_of(const http::content& body) {
    std::string bytes(body.size(), '\0');
    EXPECT_EQ(body.read(0, bytes), bytes.size());
    return bytes;
}

TEST(HttpHeaders, AreFoundWhateverEndsALine) {
    // Mixes all three line ends and puts an empty line in the middle, which doesn't end the
    // search: Empty and Server are found behind it. Of X-A and x-a the first one counts.
    constexpr std::u16string_view text =
        u"HTTP/1.1 200 OK\r\nContent-Type:  text/plain \nX-A: 1\rx-a: 2\n\r\nEmpty:\nServer:x";
    // A header without a value gives an empty text, a missing one gives nothing. X must not match
    // X-A, so the whole name is compared.
    const std::pair<const char16_t*, std::optional<std::u16string>> cases[] = {
        {u"content-type", u"text/plain"},
        {u"X-a", u"1"},
        {u"empty", u""},
        {u"SERVER", u"x"},
        {u"X", {}},
        {u"", {}}};
    for (const auto& [name, value] : cases)
        EXPECT_EQ(http::find_header(text, name), value) << win::to_utf8(name);
}

TEST(HttpHeaders, AreSetBesideOrInPlaceOfOthersAndNeverBecomeTwo) {
    std::u16string headers;
    EXPECT_TRUE(http::set_header(headers, u"X-A", u"1", false) &&
                http::set_header(headers, u"B", u"ä", false) &&
                http::set_header(headers, u"x-a", u"2", false));
    EXPECT_EQ(headers, u"X-A: 1\r\nB: ä\r\nx-a: 2\r\n");
    // A line break in a name or value would smuggle in a second header, and an empty name or one
    // with a space is no name. A refusal must leave the headers as they were, which the comparison
    // after the next change shows.
    for (auto [name, value] :
         {std::pair{u"X", u"1\r\nY: 2"}, {u"X", u"1\n"}, {u"X: 1\r\nY", u"2"}, {u"", u"1"}, {u"a b", u"1"}})
        EXPECT_FALSE(http::set_header(headers, name, value, true)) << win::to_utf8(name);
    // With true the new header replaces all of that name, here both X-A and x-a, and goes to the
    // end.
    EXPECT_TRUE(http::set_header(headers, u"X-a", u"3", true));
    EXPECT_EQ(headers, u"B: ä\r\nX-a: 3\r\n");
    // One bad line, with a space before the colon or without a colon, spoils the whole text. Empty
    // lines are merely skipped, and good lines get the form "A: 1" with \r\n.
    EXPECT_EQ(http::read_headers(u"\nA:1\n\nB : 2"), std::nullopt);
    EXPECT_EQ(http::read_headers(u"A:1\nno header"), std::nullopt);
    EXPECT_EQ(http::read_headers(u"\nA:1\n\nB: 2"), u"A: 1\r\nB: 2\r\n");
}

TEST(HttpBodies, AreTextsInTheEncodingThatTheyBeginWith) {
    // Literals with zero bytes need the sv suffix, because a plain literal would end at the first
    // zero. Only the mark at the very beginning is dropped; a second one stays as U+FEFF. Without
    // a mark, the zeros around "<?" tell the two kinds of UTF-16 apart.
    const std::pair<std::string_view, const char16_t*> cases[] = {{"[]", u"[]"},
                                                                  {"\xC3\xA4", u"ä"},
                                                                  {"\xEF\xBB\xBF\xC3\xA4", u"ä"},
                                                                  {"\xFF\xFE\xE4\0"sv, u"ä"},
                                                                  {"\xFE\xFF\0\xE4\xFE\xFF"sv, u"ä\uFEFF"},
                                                                  {"<\0?\0\xE4\0"sv, u"<?ä"},
                                                                  {"\0<\0?\0\xE4"sv, u"<?ä"},
                                                                  {"", u""}};
    for (const auto& [bytes, text] : cases) EXPECT_EQ(http::body_text(bytes), text) << win::to_utf8(text);
    constexpr std::u16string_view type = u"Content-Type: text/plain; Charset=\"windows-1252\"; a=b\r\n";
    EXPECT_EQ(http::body_text("\xE4 \x80", {}, type), u"ä €");
    // Bytes that are valid UTF-8 are read as such even if the header names windows-1252; a lone E4
    // is not valid, so above the header decides. With an unknown charset such a byte becomes
    // U+FFFD.
    EXPECT_EQ(http::body_text("\xC3\xA4", {}, type), u"ä");
    EXPECT_EQ(http::body_text("\xE4", {}, u"Content-Type: text/plain; charset=nix\r\n"), u"\uFFFD");
    EXPECT_EQ(http::body_text("a\0\xE4\0"sv, {}, u"Content-Type: text/plain; charset=utf-16le\r\n"), u"aä");
    EXPECT_EQ(http::body_text("?a", shr::encoding::ansi), u"?a");
    EXPECT_EQ(http::body_text("\xFE\xFF\0a"sv, shr::encoding::utf16be), u"a");
}

TEST(HttpBodies, GrowBeyondMemory) {
    http::content body;
    std::string all;
    for (int i = 0; i < 300; ++i) {
        // 300 pieces of 10007 bytes make 3,002,100 in all. The odd length keeps pieces from ending
        // on round offsets, and the changing letter betrays a piece in the wrong place.
        const std::string piece(10007, static_cast<char>('a' + i % 26));
        ASSERT_TRUE(body.append(piece));
        all += piece;
    }
    const http::content moved = std::move(body);
    EXPECT_EQ(body.size(), 0U);
    // Compares inside EXPECT_TRUE so that a failure doesn't print megabytes of text.
    EXPECT_TRUE(bytes_of(moved) == all);
    char end[10];
    EXPECT_EQ(moved.read(all.size() - 3, end), 3U);
    EXPECT_EQ(moved.read(all.size(), end), 0U);
}

// The headers must each end with \r\n, since they are inserted as they are. Content-Length follows
// from the body, so even a body that was cut before looks complete to the connection.
std::string answer_with(const std::string& body, const std::string& headers = "") {
    return "HTTP/1.1 200 Fine so far\r\n" + headers + "Content-Length: " + std::to_string(body.size()) +
           "\r\n\r\n" + body;
}

// Has a server that returns the request itself, redirects from /STATUS to the target, or misbehaves.
class HttpClients : public testing::Test {
  protected:
    // Runs before the client sends anything. Without it a proxy set in the environment could
    // receive the requests for 127.0.0.1.
    HttpClients() { setenv("no_proxy", "*", 1); }

    // Called by the server with the text of a request; what it returns goes back to the client. An
    // empty text means no answer at all.
    std::string answer(const std::string& request) {
        const std::string path = web_server::path(request);
        if (path == "/closed") ++closed;
        // The status comes from the path: /307 answers "307 Moved" and leads to the target, which
        // may be a path or a complete address.
        if (path.starts_with("/30"))
            return "HTTP/1.1 " + path.substr(1) + " Moved\r\nLocation: " + target +
                   "\r\nContent-Length: 4\r\n\r\ngone";
        if (path == "/packed")
            return answer_with(
                "\x1f\x8b\x08\0\0\0\0\0\x02\x03\x2b\x48\x4c\xce\x4e\x4d\x01\0\x10\xb4\xf6\x21\x06\0\0\0"s,
                "Content-Encoding: gzip\r\n");
        // Drops the last 8 bytes, where gzip keeps checksum and length. Content-Length fits the
        // shortened body, so only unpacking can notice the loss.
        if (path == "/cut") {
            std::string packed;
            EXPECT_EQ(shr::pack_bytes("packed", packed), shr::archive_failure::none);
            return answer_with(packed.substr(0, packed.size() - 8), "Content-Encoding: gzip\r\n");
        }
        // One repeated letter packs extremely well, so a small answer grows to 12 or 100 million
        // bytes. Any path that merely begins with /much gives the larger one.
        if (path.starts_with("/much")) {
            std::string packed, bytes(path == "/much" ? 12'000'000 : 100'000'000, 'x');
            EXPECT_EQ(shr::pack_bytes(bytes, packed), shr::archive_failure::none);
            return answer_with(packed, "Content-Encoding: gzip\r\n");
        }
        // An interim answer comes first, and neither its status nor its X-Early may reach the
        // caller. The chunks of 3 and 2 bytes join to "abcde".
        if (path == "/pieces")
            return "HTTP/1.1 100 Continue\r\nX-Early: 1\r\n\r\nHTTP/1.1 404 Not here\r\nTransfer-Encoding: "
                   "chunked\r\n\r\n3\r\nabc\r\n2\r\nde\r\n0\r\n\r\n";
        // Sends 3000 lines of 1005 bytes, about 3 MB, after the last chunk, where a client might
        // go on reading without a limit.
        if (path == "/trailers") {
            std::string endless = "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n0\r\n";
            for (int i = 0; i < 3000; ++i) endless += "X: " + std::string(1000, 'a') + "\r\n";
            return endless + "\r\n";
        }
        if (path == "/broken") return "HTTP/1.0 200 OK\r\nContent-Length: 100\r\n\r\nhalf";
        if (path == "/closed") return "";
        // Sleeps well past the limit of one second that send() sets for this path, then answers
        // normally, too late.
        if (path == "/silent") std::this_thread::sleep_for(std::chrono::milliseconds(2500));
        const std::string whole = answer_with(request);
        // An answer to HEAD keeps the Content-Length of the body that it leaves out. The 4 keeps
        // the empty line that ends the headers.
        return request.starts_with("HEAD") ? whole.substr(0, whole.find("\r\n\r\n") + 4) : whole;
    }
    // A path that begins with a slash goes to the fixture's server; everything else, even an empty
    // text, is taken as the whole address. A paused server also gets the short time limit, so that
    // tests of waiting stay brief.
    http::outcome send(std::u16string_view method, const std::string& path, std::u16string_view headers = {},
                       const http::content* body = nullptr) {
        http::request wanted;
        const std::u16string url = win::from_utf8(path.starts_with('/') ? address(server) + path : path);
        wanted.method = method;
        wanted.url = url;
        wanted.headers = headers;
        wanted.body = body;
        wanted.time_limit = path == "/silent" || server.pause ? 1 : 0;
        return client.send(wanted);
    }
    std::string got() const { return bytes_of(client.response().body); }
    static std::string address(const web_server& of) { return "http://127.0.0.1:" + std::to_string(of.port); }

    std::string target = "/here";
    std::atomic<int> closed = 0;
    // Declared after target and closed, which answer() uses, and before the client. Members are
    // destroyed in reverse, so the client goes first and the server ends while the two are still
    // alive.
    web_server server{[this](const std::string& request) { return answer(request); }};
    http::client client;
};

TEST_F(HttpClients, SendOverOneConnection) {
    std::string large(3'000'000, 'x');
    const http::content lent("a=1"), much(large);
    // The method is sent in capitals, the space becomes %20, and the Content-Length of 70 gives
    // way to the true 3.
    ASSERT_EQ(send(u"patch", "/a b", u"X-One: 1\nEmpty:\nContent-Length: 70", &lent),
              http::outcome::answered);
    EXPECT_TRUE(got().starts_with("PATCH /a%20b HTTP/1.1\r\n")) << got();
    // The leading \r\n makes sure that a match starts a line and isn't the tail of another header.
    for (const char* part :
         {"\r\nX-One: 1\r\n", "\r\nEmpty:\r\n", "\r\nContent-Length: 3\r\n", "\r\nUser-Agent: Orvant\r\n"})
        EXPECT_NE(got().find(part), std::string::npos) << part;
    EXPECT_TRUE(got().ends_with("\r\n\r\na=1"));
    EXPECT_EQ(got().find("Content-Type"), std::string::npos);
    EXPECT_EQ(client.response().status, 200);
    EXPECT_EQ(client.response().status_text, u"Fine so far");
    // Without a method a request with a body becomes a POST.
    ASSERT_EQ(send(u"", "/", {}, &much), http::outcome::answered);
    EXPECT_TRUE(got().starts_with("POST / ") && got().ends_with("\r\n\r\n" + large));
    ASSERT_EQ(send(u"HEAD", "/"), http::outcome::answered);
    EXPECT_EQ(got(), "");
    // Follows a HEAD on the same connection. If the client had waited for the announced body of
    // that answer, this request would get stuck or need a second connection.
    ASSERT_EQ(send(u"PUT", "/"), http::outcome::answered);
    EXPECT_NE(got().find("Content-Length: 0\r\n"), std::string::npos);
    EXPECT_EQ(server.connections, 1);
}

// A server that closes the connection may have carried out the request, so only harmless ones are repeated.
TEST_F(HttpClients, SendAgainOnlyWhatDoesNoHarm) {
    const http::content order("a=1"), none("");
    const struct {
        const char16_t* method;
        const http::content* body;
        // How often the server must see the request. An unknown method such as "book" counts as
        // harmful, and so does a POST with an empty body.
        int times;
    } cases[] = {{u"POST", &order, 1}, {u"POST", &none, 1}, {u"PATCH", &order, 1}, {u"LOCK", nullptr, 1},
                 {u"book", &order, 1}, {u"PUT", &order, 2}, {u"GET", nullptr, 2}};
    for (const auto& each : cases) {
        SCOPED_TRACE(win::to_utf8(each.method));
        closed = 0;
        // Opens a connection that the next request can reuse, so the server closes one that has
        // already worked.
        ASSERT_EQ(send(u"GET", "/"), http::outcome::answered);
        EXPECT_EQ(send(each.method, "/closed", {}, each.body), http::outcome::unanswered);
        // The message mentions a request without an answer just when it wasn't repeated, since the
        // server may then have carried it out.
        EXPECT_EQ(client.response().status_text.find(u"without an answer") != std::u16string::npos,
                  each.times == 1);
        EXPECT_EQ(closed, each.times);
    }
}

TEST_F(HttpClients, ReadPackedBodiesAndPieces) {
    ASSERT_EQ(send(u"GET", "/packed"), http::outcome::answered);
    EXPECT_EQ(got(), "packed");
    ASSERT_EQ(send(u"GET", "/pieces"), http::outcome::answered);
    EXPECT_EQ(got(), "abcde");
    EXPECT_EQ(client.response().status, 404);
    EXPECT_EQ(client.response().status_text, u"Not here");
    EXPECT_EQ(client.response().headers, u"Transfer-Encoding: chunked\r\n");
}

TEST_F(HttpClients, KeepMethodAndBodyWhenRedirected) {
    const http::content body("data");
    struct {
        const char16_t* method;
        const char* status;
        const char* then;
    } cases[] = {{u"POST", "301", "GET"},  {u"POST", "302", "GET"},     {u"POST", "303", "GET"},
                 {u"POST", "307", "POST"}, {u"POST", "308", "POST"},    {u"PUT", "302", "PUT"},
                 {u"PUT", "303", "GET"},   {u"DELETE", "301", "DELETE"}};
    // A POST becomes a GET after 301 and 302, but PUT and DELETE keep their method; 303 makes a
    // GET of both POST and PUT, and 307 and 308 change nothing. A GET loses the body and its
    // Content-Type, while X-Key stays. The s suffix compares texts; without it two pointers would
    // be compared.
    for (const auto& [method, status, then] : cases) {
        ASSERT_EQ(send(method, "/"s + status, u"Content-Type: a/b\nX-Key: k", &body),
                  http::outcome::answered);
        EXPECT_TRUE(got().starts_with(then + " /here "s)) << status << got();
        EXPECT_EQ(got().ends_with("data"), then != "GET"s) << status << got();
        EXPECT_EQ(got().find("Content-Type: a/b") != std::string::npos, then != "GET"s) << status << got();
        EXPECT_NE(got().find("X-Key: k"), std::string::npos);
    }
}

TEST_F(HttpClients, TellNoSecretsToOtherServers) {
    web_server other([](const std::string& request) { return answer_with(request); });
    // Another port on the same address already counts as another server.
    target = address(other) + "/there";
    EXPECT_EQ(send(u"GET", "/307", u"Authorization: Bearer t\nX-Api-Key: k\nCookie: c\nAccept: a/b"),
              http::outcome::answered);
    EXPECT_TRUE(got().starts_with("GET /there "));
    EXPECT_NE(got().find("Accept: a/b\r\n"), std::string::npos);
    for (const char* secret : {"Authorization", "X-Api-Key", "Cookie"})
        EXPECT_EQ(got().find(secret), std::string::npos) << secret;
    // The other server ends with this test body, before the fixture's client. Resetting the client
    // first closes the connection that it may have kept.
    client = {};
}

TEST_F(HttpClients, SendWhatIsForOneServerToNoOther) {
    web_server other([](const std::string& request) { return answer_with(request); });
    const http::content body("password=geheim");
    const auto ask = [&](const std::string& path) {
        const std::u16string url = win::from_utf8(address(server) + path);
        return client.send({.method = u"POST", .url = url, .body = &body, .is_for_one_server = true});
    };
    // The target is still /here on the same server, so the redirect is followed and the body sent
    // again.
    EXPECT_EQ(ask("/307"), http::outcome::answered);
    EXPECT_TRUE(got().ends_with("password=geheim"));
    target = address(other) + "/there";
    // Even 303, which would drop the body, isn't followed. The count of connections below shows
    // that the other server wasn't even contacted.
    for (const char* const path : {"/303", "/307", "/308"}) {
        EXPECT_EQ(ask(path), http::outcome::broken) << path;
        EXPECT_NE(client.response().status_text.find(u"another one"), std::u16string::npos) << path;
    }
    EXPECT_EQ(other.connections, 0);
}

TEST_F(HttpClients, TakeNoAnswerThatUnpacksToHundredsOfTimesItsSize) {
    EXPECT_EQ(send(u"GET", "/much"), http::outcome::answered);
    EXPECT_EQ(client.response().body.size(), 12'000'000u);
    // The ratio is about that of the accepted answer, so it is the unpacked size that makes the
    // difference here.
    EXPECT_EQ(send(u"GET", "/much more"), http::outcome::broken);
    EXPECT_NE(client.response().status_text.find(u"unpacks"), std::u16string::npos);
}

TEST_F(HttpClients, TellWhyThereIsNoAnswer) {
    const struct {
        const char16_t* method;
        const char* path;
        const char16_t* headers;
        http::outcome outcome;
    } cases[] = {{u"GET", "/broken", u"", http::outcome::broken},
                 {u"GET", "/cut", u"", http::outcome::broken},
                 {u"GET", "/trailers", u"", http::outcome::broken},
                 {u"GET", "/closed", u"", http::outcome::unanswered},
                 {u"GET", "/302", u"", http::outcome::broken},
                 {u"GET / HTTP/1.1\r\nX:", "/", u"", http::outcome::refused},
                 {u"GET", "/", u"no header", http::outcome::refused},
                 {u"GET", "", u"", http::outcome::bad_url},
                 {u"GET", "file:///etc/passwd", u"", http::outcome::wrong_protocol},
                 {u"GET", "ftp://127.0.0.1/", u"", http::outcome::wrong_protocol}};
    // Runs the cases with both targets, though only /302 depends on them: first it leads to itself
    // without end, then to a local file. Both must be broken.
    for (std::string to : {"/302", "file:///etc/passwd"}) {
        target = to;
        for (const auto& [method, path, headers, outcome] : cases) {
            EXPECT_EQ(send(method, path, headers), outcome) << path;
            EXPECT_NE(client.response().status_text, u"") << path;
            // Even where the server had sent 200 before the answer broke off, no status is left
            // that a caller could mistake for success.
            EXPECT_EQ(client.response().status, 0) << path;
        }
    }
}

TEST_F(HttpClients, WaitNoLongerThanTheirLimit) {
    const auto start = std::chrono::steady_clock::now();
    // The server would answer after 2.5 seconds, so "unanswered" also proves that the client gave
    // up earlier.
    EXPECT_EQ(send(u"GET", "/silent"), http::outcome::unanswered);
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
}

TEST_F(HttpClients, TakeSingleBytesOfHeadersForSilence) {
    // The pause makes send() set the limit of one second. Header bytes that trickle in don't
    // extend it, and as the headers never become complete, the outcome is "unanswered" and not
    // "broken".
    server.pause = 100;
    EXPECT_EQ(send(u"GET", "/"), http::outcome::unanswered);
    EXPECT_EQ(client.response().status_text, u"The server has been silent for too long");
}

// Each byte counts as a sign of life, but not for ever.
TEST_F(HttpClients, GiveUpAnAnswerThatOnlyTrickles) {
    server.pause = 100;
    server.is_body_slow = true;
    const auto start = std::chrono::steady_clock::now();
    // The server returns the request, so the long path makes a body of over 400 bytes that takes
    // long to trickle in.
    EXPECT_EQ(send(u"GET", "/" + std::string(400, 'a')), http::outcome::broken);
    EXPECT_EQ(client.response().status_text, u"The server has been silent for too long");
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::seconds(3)) << "the limit is one";
}

TEST_F(HttpClients, ServeGetUrlAndPostUrl) {
    client = {};
    const std::u16string site = win::from_utf8(address(server));
    EXPECT_EQ(shr::get_url(site + u"/302").body.substr(0, 10), "GET /here ");
    const std::pair<std::u16string, int> gets[] = {
        {u"no url", -2}, {u"file:///etc/passwd", -1}, {site + u"/broken", -1}, {site + u"/closed", -1}};
    for (const auto& [url, failure] : gets)
        EXPECT_EQ(shr::get_url(url).failure, failure) << win::to_utf8(url);
    // The codes differ from those of get_url(): a closed connection gives -6 here and -1 there.
    // Port 0 keeps the port of the address.
    const std::tuple<std::u16string, int, int> posts[] = {{u"", 0, -2},
                                                          {u"https://127.0.0.1/", 0, -5},
                                                          {site, 70000, -6},
                                                          {site + u"/broken", 0, -1},
                                                          {site + u"/closed", 0, -6}};
    for (const auto& [url, port, failure] : posts)
        EXPECT_EQ(shr::post_url(url, port, u"", {}).failure, failure) << win::to_utf8(url);
    // The port given beside the address wins over its port 1. The line without a colon is dropped,
    // where http::client would refuse the whole request.
    const std::string posted =
        shr::post_url(u"http://127.0.0.1:1/", server.port, u"X: 1\r\nnonsense\r\n\r\n", {}).body;
    EXPECT_TRUE(posted.starts_with("POST / HTTP/1.0\r\n") && posted.find("\r\nX: 1\r\n") != posted.npos)
        << posted;
}

// Has servers with self-signed certificates for 127.0.0.1.
class SecuredHttp : public testing::Test {
  protected:
    SecuredHttp() {
        setenv("no_proxy", "*", 1);
        std::filesystem::create_directories(folder);
        const std::string make =
            "cd " + folder.string() +
            " && openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout key -out good"
            " -subj /CN=test -addext subjectAltName=IP:127.0.0.1 2>/dev/null"
            // Older versions of openssl don't know these options, newer ones refuse negative days.
            " && openssl x509 -in good -signkey key -out expired -not_before 20200101000000Z -not_after "
            "20210101000000Z 2>/dev/null || openssl x509 -in good -signkey key -days -1 -out expired "
            "2>/dev/null";
        EXPECT_EQ(std::system(make.c_str()), 0);
        // With -HTTP, openssl sends a file as the complete answer, so the files contain their own
        // status line and headers.
        std::ofstream(folder / "page") << "HTTP/1.0 200 OK\r\n\r\npage";
        std::ofstream(folder / "away") << "HTTP/1.0 302 Found\r\nLocation: http://127.0.0.1/page\r\n\r\n";
    }
    ~SecuredHttp() {
        // The environment belongs to the whole process, so later tests would otherwise trust a
        // file that is gone.
        unsetenv("SSL_CERT_FILE");
        std::filesystem::remove_all(folder);
    }

    // Returns the body, or the reason why there is no answer.
    std::string get(const std::string& certificate, const std::string& host, const std::string& path,
                    const std::string& options = "") {
        // The shell prints its process number and then becomes openssl through exec, so that
        // number is the server's. Port 0 lets the system choose a free port, which the server
        // reports in its ACCEPT line.
        const std::string start = "cd " + folder.string() +
                                  " && echo $$ && exec openssl s_server -accept 127.0.0.1:0 -key key -cert " +
                                  certificate + " -HTTP " + options + " 2>/dev/null";
        std::unique_ptr<FILE, int (*)(FILE*)> output(popen(start.c_str(), "r"), pclose);
        int server = 0, port = 0;
        EXPECT_EQ(std::fscanf(output.get(), "%d", &server), 1);
        for (char line[200]; !port && std::fgets(line, sizeof line, output.get());)
            std::sscanf(line, "ACCEPT 127.0.0.1:%d", &port);
        const std::u16string url = win::from_utf8("https://" + host + ":" + std::to_string(port) + path);
        http::request wanted;
        wanted.url = url;
        http::client client;
        const bool is_answered = client.send(wanted) == http::outcome::answered;
        // Must happen before the return, because pclose() then waits for the process to end. If no
        // number was read, kill(0) would hit the whole process group of the test.
        if (server) kill(server, SIGTERM);
        return is_answered ? bytes_of(client.response().body) : win::to_utf8(client.response().status_text);
    }

    std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("secured_http_" + std::to_string(getpid()));
};

TEST_F(SecuredHttp, ChecksCertificatesHostNamesAndWhereItIsLed) {
    const struct {
        const char *authority, *certificate, *host, *path, *options, *told;
    } cases[] = {{"", "good", "127.0.0.1", "/page", "", "self-signed certificate"},
                 {"good", "good", "127.0.0.1", "/page", "", "page"},
                 {"good", "good", "localhost", "/page", "", "localhost"},
                 {"good", "good", "127.0.0.1", "/away", "", "redirects"},
                 {"good", "good", "127.0.0.1", "/page", "-tls1_1 -cipher ALL:@SECLEVEL=0", "protocol"},
                 {"expired", "expired", "127.0.0.1", "/page", "", "expired"}};
    for (const auto& [authority, certificate, host, path, options, told] : cases) {
        // Nothing unsets the variable between cases, so the case without an authority has to come
        // first.
        if (*authority) setenv("SSL_CERT_FILE", (folder / authority).c_str(), 1);
        const std::string answer = get(certificate, host, path, options);
        EXPECT_NE(answer.find(told), answer.npos) << told << ": " << answer;
    }
}

}  // namespace
