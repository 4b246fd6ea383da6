#include "orb/network/ssl.h"

#include <omniORB4/CORBA.h>
#include <omniORB4/sslContext.h>
#include <openssl/x509.h>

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

// Called for each certificate of a chain.
int verify(int is_good, X509_STORE_CTX* context) {
    if (is_good) return 1;
    std::shared_ptr<const trust_function> asked;
    {
        const std::scoped_lock lock(mutex);
        asked = trust;
    }
    X509* const certificate = X509_STORE_CTX_get_current_cert(context);
    if (!asked || !certificate) return 0;
    const int reason = X509_STORE_CTX_get_error(context);
    if (!(*asked)({text_of(X509_get_subject_name(certificate)), text_of(X509_get_issuer_name(certificate)),
                   reason, X509_verify_cert_error_string(reason)}))
        return 0;
    X509_STORE_CTX_set_error(context, X509_V_OK);
    return 1;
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

outcome apply_ssl(const ssl_settings& wanted) {
    SSL_CTX* const context = sslContext::singleton ? sslContext::singleton->get_SSL_CTX() : nullptr;
    if (!context) return {failure::initialize, {}, false};
    if (wanted.trust) {
        const std::scoped_lock lock(mutex);
        trust = std::make_shared<const trust_function>(wanted.trust);
    }
    const bool is_trusted = wanted.trusted_file.empty() ||
                            SSL_CTX_load_verify_locations(context, wanted.trusted_file.c_str(), nullptr) == 1;
    if (!is_trusted || (!wanted.own_file.empty() && !use_own(context, wanted)))
        return {failure::bad_param, {}, false};
    return {};
}

}  // namespace orb
