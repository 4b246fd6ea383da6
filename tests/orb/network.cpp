// Calls between the network's adapter and programs without our runtime, on this machine alone.
#include <gtest/gtest.h>
#include <unistd.h>

#include <thread>

#include "folders.h"
#include "freeport.h"
#include "orb/card.h"
#include "shr/watchedprogram.h"

namespace {

using program = std::unique_ptr<shr::watched_program>;
using namespace std::chrono_literals;

// Takes single bytes, so that nothing after the line is lost from the pipe for read_rest(). Ends
// at the newline, which it leaves out, or when the output ends or can't be read, with what has
// come so far.
std::string read_line(const shr::watched_program& from) {
    std::string line;
    for (char next; read(from.pipe(STDOUT_FILENO), &next, 1) == 1 && next != '\n';) line += next;
    return line;
}

// The finished command is the path of orbpeer, which lies beside the test program, then the words,
// then the options: orbpeer call ADDRESS -ORBnativeCharCodeSet UTF-8 and so on.
program start_peer(std::vector<std::string> words, const std::vector<std::string>& options) {
    words.insert(words.end(), options.begin(), options.end());
    words.insert(words.begin(), std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orbpeer");
    return shr::watched_program::start({words, {}, "", {STDIN_FILENO, STDOUT_FILENO}, 300'000});
}

const std::vector<std::string> utf8 = {"-ORBnativeCharCodeSet", "UTF-8", "-ORBdefaultCharCodeSet", "UTF-8"};

orb::writer text(std::string value) {
    return [value](orb::stream& to) { to.write_string(value); };
}

class OrbNetwork : public testing::Test {
  protected:
    // Starts a program without our runtime as a server, and returns its object.
    orb::handle served() {
        // No port is given, so the peer picks one; its first line of output is the address that
        // find() needs.
        peer_ = start_peer({"serve", "-ORBendPoint", "giop:tcp:127.0.0.1:"}, utf8);
        orb::handle card = 0;
        EXPECT_TRUE(peer_ && adapter_.find(read_line(*peer_), card));
        return card;
    }

    orb::adapter& adapter_ = test_network();
    program peer_;
};

TEST_F(OrbNetwork, OthersCallOwnObjects) {
    const auto made = std::make_shared<test_card>(adapter_);
    const orb::handle card = adapter_.add(made, "cards/first");
    // The name given to add() serves as the object's key here, so an address can be put together
    // from host, port and name alone.
    const std::string by_name = "corbaloc::1.2@" + adapter_.listens_at() + "/cards/first";
    for (const std::string& address : {adapter_.address_of(card), by_name}) {
        const program peer = start_peer({"call", address}, utf8);
        ASSERT_TRUE(peer);
        EXPECT_EQ("done\n", peer->read_rest(STDOUT_FILENO));
        EXPECT_TRUE(made->last_caller().address.starts_with("giop:tcp:127.0.0.1:"));
    }
    // A client whose character set lacks a letter of the reply gets an error, and can go on calling.
    EXPECT_TRUE(adapter_.invoke(card, {"note", text("5 €")}));
    const program narrow = start_peer({"note", by_name}, {"-ORBnativeCharCodeSet", "ISO-8859-1"});
    EXPECT_EQ("DATA_CONVERSION\nplain\n", narrow->read_rest(STDOUT_FILENO));
    adapter_.remove(card);
    adapter_.release(card);
}

TEST_F(OrbNetwork, OwnCallsReachOthers) {
    const orb::handle card = served();
    const auto write = [](orb::stream& to) {
        // A sequence is its count followed by its items, here each as name, whole number and
        // fraction.
        to.write_count(2);
        for (const char* const name : {"Käse", "Brot €"})
            to.write_string(name), to.write_longlong(-1), to.write_double(0.5);
    };
    const auto read = [](const orb::outcome&, orb::stream& from) {
        EXPECT_EQ(2u, from.read_count(24));
        for (const char* const name : {"Brot €", "Käse"}) {
            EXPECT_EQ(name, from.read_string());
            EXPECT_EQ(-1, from.read_longlong());
            EXPECT_EQ(0.5, from.read_double());
        }
        EXPECT_EQ(2, from.read_long());
    };
    EXPECT_TRUE(adapter_.invoke(card, {"reversed", write, read}));
    // The reader takes the count and leaves both items, so the reply isn't used up, and the call
    // fails although the peer has answered.
    EXPECT_EQ(orb::failure::marshal, adapter_
                                         .invoke(card, {"reversed", write,
                                                        [](auto&, orb::stream& from) {
                                                            from.read_count(1);  // reads no items
                                                        }})
                                         .status);
    // The reader also gets the reply of a call that failed with a user exception: its id is in the
    // outcome, its members are in the stream.
    const auto refused = [](const orb::outcome& result, orb::stream& from) {
        EXPECT_EQ("IDL:shop/refused:1.0", result.exception_id);
        EXPECT_EQ("nein", from.read_string());
        EXPECT_EQ(17, from.read_long());
    };
    EXPECT_EQ(orb::failure::user_exception, adapter_.invoke(card, {"refuse", text("nein"), refused}).status);
    EXPECT_EQ(orb::failure::no_permission, adapter_.invoke(card, {"fail"}).status);
    EXPECT_EQ(orb::failure::bad_operation, adapter_.invoke(card, {"missing"}).status);
    // A call whose arguments can't be written isn't sent, and the next call works.
    EXPECT_EQ(orb::failure::bad_param, adapter_.invoke(card, {"note", text(std::string("a\0b", 3))}).status);
    // No reply comes to a one-way call, so success doesn't tell that the peer has run it; hence
    // the loop below.
    EXPECT_TRUE(adapter_.invoke(card, {.operation = "note", .arguments = text("one way"), .one_way = true}));
    std::string noted;
    // Asks up to 6,000 times with pauses of 10 ms, so for at least a minute, because the note may
    // be set later than the first question is answered.
    for (int i = 0; i < 6000 && noted != "one way"; ++i, usleep(10'000)) {
        const auto read_note = [&](auto&, orb::stream& from) { noted = from.read_string(); };
        ASSERT_TRUE(adapter_.invoke(card, {"noted", {}, read_note}));
    }
    EXPECT_EQ("one way", noted);
    adapter_.release(card);
}

TEST_F(OrbNetwork, CallsEndInTime) {
    const orb::handle card = served();
    const auto wait = [](int milliseconds) { return [=](orb::stream& to) { to.write_long(milliseconds); }; };
    const auto begin = std::chrono::steady_clock::now();
    const orb::outcome late =
        adapter_.invoke(card, {.operation = "wait", .arguments = wait(60'000), .time_limit = 100ms});
    // The peer was asked to wait 60 s and the limit is 0.1 s. The request had been sent, so it may
    // still be carried out: a caller who repeats it risks a second run.
    EXPECT_EQ(orb::failure::no_response, late.status);
    EXPECT_TRUE(late.may_have_run);
    EXPECT_TRUE(adapter_.invoke(card, {"wait", wait(200)}));  // the time limit was for the last call alone
    // Many calls wait at once.
    std::vector<std::thread> threads;
    std::atomic<int> done = 0;
    for (int i = 0; i < 20; ++i)
        threads.emplace_back([&] { done += adapter_.invoke(card, {"wait", wait(200)}) ? 1 : 0; });
    for (std::thread& each : threads) each.join();
    EXPECT_EQ(20, done);
    // The peer dies in the middle of a call.
    std::thread killer([&] {
        // The pause gives the call below time to reach the peer, so that it breaks off while
        // waiting for its reply.
        std::this_thread::sleep_for(200ms);
        peer_->stop();
    });
    EXPECT_EQ(orb::failure::comm_failure, adapter_.invoke(card, {"wait", wait(60'000)}).status);
    killer.join();
    // After this the peer is gone for certain, and the next call can't reach it any more.
    peer_->wait();
    EXPECT_FALSE(adapter_.invoke(card, {"wait", wait(0)}));
    orb::handle nobody = 0;
    // find() accepts an address at which nobody listens; the failure shows at the first call, and
    // as nothing was sent, may_have_run is false and the call can be repeated.
    ASSERT_TRUE(adapter_.find("iiop://127.0.0.1:1", nobody));
    const orb::outcome unheard = adapter_.invoke(nobody, {"wait", wait(0)});
    EXPECT_EQ(orb::failure::transient, unheard.status);
    EXPECT_FALSE(unheard.may_have_run);
    adapter_.release(nobody);
    // Two calls asked for waits of 60 s, so a total below 50 s proves that neither was waited out.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 50s);
    adapter_.release(card);
}

TEST_F(OrbNetwork, NameServicesTellObjects) {
    const temporary_folder folder;
    const std::string port = std::to_string(free_port());
    const program names =
        shr::watched_program::start({{"omniNames", "-start", "-ignoreport", "-ORBendPoint",
                                      "giop:tcp:127.0.0.1:" + port, "-logdir", folder.path()}});
    const orb::initial_references references = {
        {"NameService", "corbaloc::1.2@127.0.0.1:" + port + "/NameService"}};
    orb::handle service = 0;
    ASSERT_TRUE(names && adapter_.find("NameService", service, references));
    bool is_context = false;
    // The service may not listen yet. Failed calls leave is_context false and are tried again, up
    // to 1,200 times with pauses of 50 ms, a minute.
    for (int i = 0; i < 1200 && !is_context; ++i, usleep(50'000))
        adapter_.is_a(service, "IDL:omg.org/CosNaming/NamingContext:1.0", is_context);
    ASSERT_TRUE(is_context);
    const orb::handle card = adapter_.add(std::make_shared<test_card>(adapter_));
    const auto bind = [&](orb::stream& to) {
        // A name is a sequence of parts, each with an id and a kind; this one has a single part,
        // and the object follows it.
        to.write_count(1), to.write_string("menu_card"), to.write_string(""), to.write_object(card);
    };
    EXPECT_TRUE(adapter_.invoke(service, {"bind", bind}));
    EXPECT_EQ("IDL:omg.org/CosNaming/NamingContext/AlreadyBound:1.0",
              adapter_.invoke(service, {"bind", bind}).exception_id);
    orb::handle found = 0, missing = 0;
    // The part rir: stands for the initial references, so the service is looked up in references,
    // and what follows # is the name to resolve there.
    EXPECT_TRUE(adapter_.find("corbaname:rir:#menu_card", found, references));
    EXPECT_TRUE(adapter_.invoke(found, {"note", text("x")}));
    EXPECT_FALSE(adapter_.find("corbaname:rir:#other", missing, references));
    EXPECT_EQ(orb::failure::bad_param, adapter_.find("corbaloc:nonsense", missing).status);
    adapter_.remove(card);
    for (const orb::handle each : {service, card, found}) adapter_.release(each);
}

// Makes a self-signed certificate and its key. Returns the file of the certificate; FILE.own has both.
std::string make_certificate(const temporary_folder& folder, const std::string& name,
                             const std::string& host) {
    const std::string file = folder.path() / (name + ".pem"), key = folder.path() / (name + ".key");
    const program made = shr::watched_program::start(
        {{"openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-passout",
          "pass:secret", "-keyout", key, "-out", file, "-subj", "/CN=" + name, "-addext",
          "subjectAltName=" + host}});
    EXPECT_TRUE(made && made->wait()->code == 0);
    // The peer's key file and own_file both expect the certificate and its key in one file.
    write_file(file + ".own", read_file(file) + read_file(key));
    return file;
}

// Gives the answers that a test has set, and records the questions.
struct told_answers final : orb::ssl_questions {
    bool trusts(const orb::peer_certificate& peer) override {
        asked.push_back(peer.subject + " " + std::to_string(peer.reason));
        return trusts_all;
    }
    answer own_file(const orb::peer_certificate& peer, const std::vector<std::string>& signers) override {
        asked.push_back("file for " + peer.subject + " by " + (signers.empty() ? "anybody" : signers[0]));
        return file;
    }
    answer own_name(const orb::peer_certificate&, const std::vector<std::string>& names) override {
        // Takes two names for granted, so the folder that a test sets must hold two certificates.
        asked.push_back("one of " + names[0] + " and " + names[1]);
        return name;
    }
    answer pin(const orb::peer_certificate&, bool again) override {
        asked.push_back(again ? "pin again" : "pin");
        // The first answer is wrong, which makes the question come again; secret is the password
        // that make_certificate() sets.
        return again ? "secret" : "wrong";
    }

    std::vector<std::string> asked;
    bool trusts_all = false;
    answer file = "", name = "";
};

TEST_F(OrbNetwork, CertificatesAreChecked) {
    const temporary_folder folder;
    const std::string own = make_certificate(folder, "own", "IP:127.0.0.1");
    const std::string other = make_certificate(folder, "other", "IP:127.0.0.1");
    const std::string elsewhere = make_certificate(folder, "elsewhere", "IP:127.0.0.9");
    const std::string named = make_certificate(folder, "named", "DNS:localhost");
    // Has the peer trust only the certificate own, and use the given one as its own.
    const auto options = [&](const std::string& certificate) {
        std::vector<std::string> result = utf8;
        for (const std::string& each :
             {std::string("-ORBsslCAFile"), own, std::string("-ORBsslKeyFile"), certificate + ".own",
              std::string("-ORBsslKeyPassword"), std::string("secret")})
            result.push_back(each);
        return result;
    };
    // Starts a server with the certificate and tells whether a note reached it. Each use has a new
    // server, so the certificates are checked anew.
    const auto call = [&](const std::string& certificate, const std::string& host = "127.0.0.1") {
        const program peer =
            start_peer({"serve", "-ORBendPoint", "giop:ssl:" + host + ":"}, options(certificate));
        orb::handle card = 0;
        EXPECT_TRUE(peer && adapter_.find(read_line(*peer), card));
        const bool is_done = bool(adapter_.invoke(card, {"note", text("x")}));
        adapter_.release(card);
        return is_done;
    };
    EXPECT_FALSE(call(other));

    // The server asks for a certificate of its client.
    const std::filesystem::path mine = folder.path() / "mine";
    std::filesystem::create_directory(mine);
    std::filesystem::copy(other + ".own", mine / "home.pem");
    std::filesystem::copy(own + ".own", mine / "work.pem");
    const auto answers = std::make_shared<told_answers>();
    std::vector<std::string>& asked = answers->asked;
    ASSERT_TRUE(adapter_.set_ssl({.questions = answers}));
    answers->trusts_all = true;
    EXPECT_FALSE(call(other));
    answers->file = mine;
    EXPECT_FALSE(call(other));  // with the first certificate, home.pem, which the server does not trust
    // Settings that are left out stay as they were: the answers given above are still asked.
    ASSERT_TRUE(adapter_.set_ssl({.own_file = mine}));
    answers->name = "work";
    asked.clear();
    EXPECT_TRUE(call(other));
    EXPECT_TRUE(call(other));
    // The first call asks whether to trust the server, then for the certificate and twice for the
    // pin. The second asks only about trust, so the choice and the pin are remembered.
    EXPECT_EQ((std::vector<std::string>{"/CN=other 18", "one of home and work", "pin", "pin again",
                                        "/CN=other 18"}),
              asked);
    answers->name = std::nullopt;
    EXPECT_FALSE(call(elsewhere));

    // The pin is tried at once, so a wrong one fails here and not at a later call.
    EXPECT_FALSE(adapter_.set_ssl({.own_file = own + ".own", .pin = "wrong"}));
    ASSERT_TRUE(adapter_.set_ssl({.own_file = own + ".own", .pin = "secret"}));
    answers->trusts_all = false;
    asked.clear();
    EXPECT_FALSE(call(other));
    EXPECT_EQ(std::vector<std::string>{"/CN=other 18"}, asked);
    answers->trusts_all = true;
    EXPECT_TRUE(call(other));
    answers->trusts_all = false;
    // Each call adds a file to the trusted ones, as the checks below need more than the last of
    // them.
    for (const std::string& each : {other, elsewhere, named})
        ASSERT_TRUE(adapter_.set_ssl({.trusted_file = each}));
    asked.clear();
    EXPECT_TRUE(call(other));
    EXPECT_TRUE(call(named, "localhost"));
    EXPECT_TRUE(asked.empty());
    EXPECT_FALSE(call(elsewhere));
    EXPECT_EQ(std::vector<std::string>{"/CN=elsewhere 62"}, asked);

    // A program without our runtime calls over SSL.
    const auto made = std::make_shared<test_card>(adapter_);
    const orb::handle card = adapter_.add(made, "cards/secret");
    // The client shows other, which the adapter trusts since the loop above, and trusts own, which
    // the adapter shows. The identity is the name after CN= in the client's certificate.
    const program peer = start_peer(
        {"call", "corbaloc:ssliop:1.2@" + adapter_.listens_at(true) + "/cards/secret"}, options(other));
    EXPECT_EQ("done\n", peer->read_rest(STDOUT_FILENO));
    EXPECT_TRUE(made->last_caller().address.starts_with("giop:ssl:"));
    EXPECT_EQ("other", made->last_caller().identity);
    adapter_.remove(card);
    adapter_.release(card);
}

}  // namespace
