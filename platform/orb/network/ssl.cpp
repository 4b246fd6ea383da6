#include "orb/network/ssl.h"

#include <omniORB4/CORBA.h>
#include <omniORB4/IOP_C.h>
#include <omniORB4/giopEndpoint.h>
#include <omniORB4/internal/giopStrand.h>
#include <omniORB4/internal/giopStream.h>
#include <omniORB4/omniInterceptors.h>
#include <omniORB4/sslContext.h>
#include <openssl/x509_vfy.h>
#include <openssl/x509v3.h>

#include <omniORB4/internal/GIOP_C.h>  // needs those before it

#include <mutex>

namespace orb {

namespace {

using trust_function = std::function<bool(const doubtful_certificate&)>;

std::mutex mutex;
std::shared_ptr<const trust_function> trust;

std::string text_of(X509_NAME* name) {
    char text[512];
    return X509_NAME_oneline(name, text, sizeof text) ? text : "";
}

bool is_trusted(X509* certificate, int reason) {
    std::shared_ptr<const trust_function> asked;
    {
        const std::scoped_lock lock(mutex);
        asked = trust;
    }
    return asked && certificate &&
           (*asked)({text_of(X509_get_subject_name(certificate)), text_of(X509_get_issuer_name(certificate)),
                     reason, X509_verify_cert_error_string(reason)});
}

// Called for each certificate of a chain.
int verify(int is_good, X509_STORE_CTX* context) {
    if (is_good) return 1;
    if (!is_trusted(X509_STORE_CTX_get_current_cert(context), X509_STORE_CTX_get_error(context))) return 0;
    X509_STORE_CTX_set_error(context, X509_V_OK);
    return 1;
}

// The ORB itself takes any good certificate, also that of another server.
CORBA::Boolean check_host(omni::omniInterceptors::clientOpenConnection_T::info_T& info) {
    const omni::giopAddress* const called = info.giop_c.calldescriptor()->currentAddress();
    const std::string_view address = called ? called->address() : info.peeraddress();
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

// Has no certificates when it is made: `apply_ssl` brings them.
class certificates final : public sslContext {
  public:
    certificates() : sslContext("", "", "") {}

  private:
    void set_CA() override {}
    void set_certificate() override {}
    void set_privatekey() override {}
};

int give_pin(char* buffer, int size, int, void* pin) {
    const auto& text = *static_cast<const std::string*>(pin);
    if (text.size() > static_cast<std::size_t>(size)) return -1;
    std::copy(text.begin(), text.end(), buffer);
    return static_cast<int>(text.size());
}

bool use_own(SSL_CTX* context, const ssl_settings& wanted) {
    std::string pin = wanted.pin;
    SSL_CTX_set_default_passwd_cb(context, give_pin);
    SSL_CTX_set_default_passwd_cb_userdata(context, &pin);
    const bool is_used =
        SSL_CTX_use_certificate_chain_file(context, wanted.own_file.c_str()) == 1 &&
        SSL_CTX_use_PrivateKey_file(context, wanted.own_file.c_str(), SSL_FILETYPE_PEM) == 1 &&
        SSL_CTX_check_private_key(context) == 1;
    SSL_CTX_set_default_passwd_cb_userdata(context, nullptr);
    SSL_CTX_set_default_passwd_cb(context, nullptr);
    return is_used;
}

}  // namespace

void prepare_ssl() {
    sslContext::verify_callback = verify;
    sslContext::singleton = new certificates;  // the ORB's from now on
}

void check_ssl_hosts() { omniORB::getInterceptors()->clientOpenConnection.add(check_host); }

outcome apply_ssl(const ssl_settings& wanted) {
    SSL_CTX* const context = sslContext::singleton ? sslContext::singleton->get_SSL_CTX() : nullptr;
    if (!context) return {failure::initialize, {}, false};
    if (wanted.trust) {
        const std::scoped_lock lock(mutex);
        trust = std::make_shared<const trust_function>(wanted.trust);
    }
    const bool is_read = wanted.trusted_file.empty() ||
                         SSL_CTX_load_verify_locations(context, wanted.trusted_file.c_str(), nullptr) == 1;
    if (!is_read || (!wanted.own_file.empty() && !use_own(context, wanted)))
        return {failure::bad_param, {}, false};
    return {};
}

}  // namespace orb
