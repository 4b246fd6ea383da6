#include "orb/network/ssl.h"

#include <omniORB4/CORBA.h>
#include <omniORB4/IOP_C.h>
#include <omniORB4/giopEndpoint.h>
#include <omniORB4/internal/giopStrand.h>
#include <omniORB4/internal/giopStream.h>
#include <omniORB4/omniInterceptors.h>
#include <omniORB4/sslContext.h>
#include <openssl/err.h>
#include <openssl/x509_vfy.h>
#include <openssl/x509v3.h>

#include <omniORB4/internal/GIOP_C.h>  // needs the headers above

#include <algorithm>
#include <filesystem>
#include <map>
#include <mutex>

namespace orb {

namespace {

using namespace omni;  // omniORB 4.3 has sslContext there

using identity = std::shared_ptr<SSL_CTX>;  // a certificate with its key and its signers

struct {
    std::mutex mutex;  // for what follows
    std::shared_ptr<ssl_questions> questions;
    std::string own_file, pin;
    identity own;                           // null while the file or the PIN is missing
    std::map<std::string, identity> shown;  // for servers that have asked, by the server's subject
} known;

std::string text_of(const X509_NAME* name) {
    char text[512];
    return X509_NAME_oneline(name, text, sizeof text) ? text : "";
}

peer_certificate described(X509* certificate, int reason) {
    return {text_of(X509_get_subject_name(certificate)), text_of(X509_get_issuer_name(certificate)), reason,
            reason == X509_V_OK ? "" : X509_verify_cert_error_string(reason)};
}

std::shared_ptr<ssl_questions> questions() {
    const std::scoped_lock lock(known.mutex);
    return known.questions;
}

bool is_trusted(X509* certificate, int reason) {
    const auto asked = questions();
    return asked && certificate && asked->trusts(described(certificate, reason));
}

// Called for each certificate of a chain.
int verify(int is_good, X509_STORE_CTX* context) {
    if (is_good) return 1;
    if (!is_trusted(X509_STORE_CTX_get_current_cert(context), X509_STORE_CTX_get_error(context))) return 0;
    X509_STORE_CTX_set_error(context, X509_V_OK);
    return 1;
}

// Refuses a certificate of another host: the ORB itself takes any good one.
CORBA::Boolean check_host(omni::omniInterceptors::clientOpenConnection_T::info_T& info) {
    const std::string_view address = info.giop_c.strand().address->address();  // with the name of the host
    constexpr std::string_view kind = "giop:ssl:";
    if (!address.starts_with(kind)) return true;
    std::string host(address.substr(kind.size(), address.rfind(':') - kind.size()));
    if (host.starts_with('[')) host = host.substr(1, host.size() - 2);
    auto* const certificate = static_cast<X509*>(info.peerdetails());
    if (certificate && (X509_check_ip_asc(certificate, host.c_str(), 0) == 1 ||
                        X509_check_host(certificate, host.data(), host.size(), 0, nullptr) == 1))
        return true;
    if (is_trusted(certificate, X509_V_ERR_HOSTNAME_MISMATCH)) return true;
    info.reject = true;
    info.why = "the certificate is not that of the server";
    return false;
}

// ---- our own certificate

struct pin_use {
    const std::string& text;
    bool is_wanted = false;
};

int give_pin(char* buffer, int size, int, void* given) {
    auto& pin = *static_cast<pin_use*>(given);
    pin.is_wanted = true;
    if (pin.text.size() > static_cast<std::size_t>(size)) return -1;
    std::ranges::copy(pin.text, buffer);
    return static_cast<int>(pin.text.size());
}

// Null when the file has no certificate with its key, or the key another PIN.
identity read_identity(const std::string& file, const std::string& pin, bool& needs_pin) {
    const identity made(SSL_CTX_new(TLS_method()), SSL_CTX_free);
    pin_use used{pin};
    SSL_CTX_set_default_passwd_cb(made.get(), give_pin);
    SSL_CTX_set_default_passwd_cb_userdata(made.get(), &used);
    ERR_set_mark();  // a connection that is being opened would take these failures for its own
    const bool is_read = SSL_CTX_use_certificate_chain_file(made.get(), file.c_str()) == 1 &&
                         SSL_CTX_use_PrivateKey_file(made.get(), file.c_str(), SSL_FILETYPE_PEM) == 1 &&
                         SSL_CTX_check_private_key(made.get()) == 1;
    ERR_pop_to_mark();
    SSL_CTX_set_default_passwd_cb_userdata(made.get(), nullptr);
    needs_pin = used.is_wanted;
    return is_read ? made : nullptr;
}

bool show(SSL* connection, const identity& own) {
    STACK_OF(X509)* signers = nullptr;
    SSL_CTX_get0_chain_certs(own.get(), &signers);
    return SSL_use_cert_and_key(connection, SSL_CTX_get0_certificate(own.get()),
                                SSL_CTX_get0_privatekey(own.get()), signers, 1) == 1;
}

std::vector<std::string> names_in(const std::string& folder) {
    std::vector<std::string> names;
    std::error_code error;
    for (const auto& each : std::filesystem::directory_iterator(folder, error))
        if (each.path().extension() == ".pem") names.push_back(each.path().stem());
    std::ranges::sort(names);
    return names;
}

std::vector<std::string> signers_for(SSL* connection) {
    std::vector<std::string> signers;
    const STACK_OF(X509_NAME)* const names = SSL_get0_peer_CA_list(connection);
    for (int i = 0; i < sk_X509_NAME_num(names); ++i)
        signers.push_back(text_of(sk_X509_NAME_value(names, i)));
    return signers;
}

// Chooses the file to show to the server; empty for none, and nothing when the connection is given up.
ssl_questions::answer chosen_file(SSL* connection, const peer_certificate& server, std::string place,
                                  ssl_questions& asked) {
    if (place.empty()) {
        const ssl_questions::answer told = asked.own_file(server, signers_for(connection));
        if (!told || told->empty()) return told;
        place = *told;
    }
    const std::vector<std::string> names = names_in(place);
    if (names.empty()) return place;
    const ssl_questions::answer name = asked.own_name(server, names);
    if (!name) return {};
    const auto found = name->empty() ? names.begin() : std::ranges::find(names, *name);
    if (found == names.end()) return {};
    return place + "/" + *found + ".pem";
}

// Asks for the certificate to show to the server. False gives the connection up.
bool ask_for_identity(SSL* connection, const peer_certificate& server, ssl_questions& asked, identity& own) {
    std::string place, pin;
    {
        const std::scoped_lock lock(known.mutex);
        place = known.own_file;
        pin = known.pin;
    }
    const ssl_questions::answer file = chosen_file(connection, server, place, asked);
    if (!file || file->empty()) return file.has_value();
    bool needs_pin;
    for (bool again = false; !(own = read_identity(*file, pin, needs_pin)); again = true) {
        const ssl_questions::answer told = needs_pin ? asked.pin(server, again) : std::nullopt;
        if (!told || (again && *told == pin)) return false;
        pin = *told;
    }
    return true;
}

// Shows our certificate: as a server always, as a client when the server asks for one.
int show_own(SSL* connection, void*) {
    identity own;
    X509* const server = SSL_is_server(connection) ? nullptr : SSL_get0_peer_certificate(connection);
    const peer_certificate told = server ? described(server, X509_V_OK) : peer_certificate();
    std::shared_ptr<ssl_questions> asked;
    {
        const std::scoped_lock lock(known.mutex);
        asked = known.questions;
        own = known.own;
        if (const auto found = known.shown.find(told.subject); found != known.shown.end())
            own = found->second;
    }
    if (!own && server && asked) {
        if (!ask_for_identity(connection, told, *asked, own)) return 0;
        const std::scoped_lock lock(known.mutex);
        if (own) known.shown[told.subject] = own;
    }
    return !own || show(connection, own);
}

// Clients with several certificates choose one by these names.
void name_trusted_issuers(SSL_CTX* context, const std::string& file) {
    const STACK_OF(X509_NAME)* const told = SSL_CTX_get_client_CA_list(context);
    STACK_OF(X509_NAME)* const names = told ? SSL_dup_CA_list(told) : sk_X509_NAME_new_null();
    SSL_add_file_cert_subjects_to_stack(names, file.c_str());
    SSL_CTX_set_client_CA_list(context, names);
}

// Has no certificates when it is made: `apply_ssl` brings them.
class certificates final : public sslContext {
  public:
    certificates() : sslContext("", "", "") {}
    using sslContext::get_SSL_CTX;  // protected since omniORB 4.3

  private:
    void set_CA() override {}
    void set_certificate() override {}
    void set_privatekey() override {}
};

// Since omniORB 4.3, a context that is made with its files has uninitialised callbacks until this call.
template <typename Context>
void take_callbacks(Context& made) {
    if constexpr (requires { made.copy_globals(false); }) made.copy_globals(false);
}

// Reads our certificate. False when that fails, unless what is missing can be asked for later.
bool use_own(const ssl_settings& wanted) {
    const std::scoped_lock lock(known.mutex);
    const std::string& file = wanted.own_file.empty() ? known.own_file : wanted.own_file;
    const std::string& pin = wanted.pin.empty() ? known.pin : wanted.pin;
    bool needs_pin = false;
    const identity own = file.empty() ? nullptr : read_identity(file, pin, needs_pin);
    const bool can_wait = known.questions && (needs_pin ? pin.empty() : !names_in(file).empty());
    if (!own && !can_wait && !file.empty()) return false;
    known.own = own;
    known.own_file = file;
    known.pin = pin;
    known.shown.clear();
    return true;
}

}  // namespace

void prepare_ssl() {
    sslContext::verify_callback = verify;
    sslContext::full_peerdetails =
        false;  // `check_host` gets the certificate, whatever the version's default is
    auto* const ours = new certificates;
    take_callbacks(*ours);
    sslContext::singleton = ours;  // which the ORB owns from now on
}

void check_ssl_hosts() { omniORB::getInterceptors()->clientOpenConnection.add(check_host); }

outcome apply_ssl(const ssl_settings& wanted) {
    const auto* const ours = static_cast<certificates*>(sslContext::singleton);
    SSL_CTX* const context = ours ? ours->get_SSL_CTX() : nullptr;
    if (!context) return refused(failure::initialize);
    SSL_CTX_set_cert_cb(context, show_own, nullptr);
    if (wanted.questions) {
        const std::scoped_lock lock(known.mutex);
        known.questions = wanted.questions;
    }
    const bool is_read = wanted.trusted_file.empty() ||
                         SSL_CTX_load_verify_locations(context, wanted.trusted_file.c_str(), nullptr) == 1;
    if (is_read && !wanted.trusted_file.empty()) name_trusted_issuers(context, wanted.trusted_file);
    const bool has_own = !wanted.own_file.empty() || !wanted.pin.empty();
    if (!is_read || (has_own && !use_own(wanted))) return refused(failure::bad_param);
    return {};
}

}  // namespace orb
