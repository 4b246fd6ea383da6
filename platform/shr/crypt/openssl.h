// The functions of libcrypto that this folder calls, by their names: openssl().EVP_PKEY_free(key).
#pragma once

#include <openssl/crypto.h>
#include <openssl/decoder.h>
#include <openssl/ec.h>
#include <openssl/encoder.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <memory>

#include "shr/crypt.h"

namespace shr::crypt {

// clang-format off
#define CRYPT_FUNCTIONS(f)                                                                                  \
    f(OPENSSL_init_crypto) f(CRYPTO_clear_free) f(ERR_set_mark) f(ERR_pop_to_mark) f(RAND_bytes)            \
    f(RAND_priv_bytes) f(EVP_Q_digest) f(EVP_Q_mac) f(EVP_CIPHER_fetch) f(EVP_CIPHER_free)                  \
    f(EVP_CIPHER_CTX_new) f(EVP_CIPHER_CTX_free) f(EVP_CIPHER_CTX_ctrl) f(EVP_CIPHER_CTX_set_padding)       \
    f(EVP_CipherInit_ex2) f(EVP_CipherUpdate) f(EVP_CipherFinal_ex) f(EVP_PKEY_Q_keygen) f(EVP_PKEY_free)   \
    f(EVP_PKEY_get_bits) f(EVP_PKEY_get_group_name) f(EVP_PKEY_CTX_new_from_pkey) f(EVP_PKEY_CTX_free)      \
    f(EVP_PKEY_CTX_ctrl_str) f(EVP_PKEY_encrypt_init) f(EVP_PKEY_encrypt) f(EVP_PKEY_decrypt_init)          \
    f(EVP_PKEY_decrypt) f(EVP_MD_CTX_new) f(EVP_MD_CTX_free) f(EVP_DigestSignInit_ex) f(EVP_DigestSign)     \
    f(EVP_DigestVerifyInit_ex) f(EVP_DigestVerify) f(OSSL_DECODER_CTX_new_for_pkey)                         \
    f(OSSL_DECODER_CTX_free) f(OSSL_DECODER_from_data) f(OSSL_ENCODER_CTX_new_for_pkey)                     \
    f(OSSL_ENCODER_CTX_free) f(OSSL_ENCODER_to_data) f(d2i_ECDSA_SIG) f(ECDSA_SIG_free) f(ECDSA_SIG_get0)   \
    f(BN_bn2binpad)
// clang-format on

struct openssl_functions {
#define CRYPT_MEMBER(name) decltype(&::name) name;
    CRYPT_FUNCTIONS(CRYPT_MEMBER)
#undef CRYPT_MEMBER
    bool is_whole;
};
const openssl_functions& openssl();

// Each function that needs OpenSSL makes one of these first, and checks it. The destructor removes the errors
// that OpenSSL has noted, so that other users of OpenSSL on this thread don't find them.
class openssl_use {
  public:
    openssl_use() {
        if (*this) openssl().ERR_set_mark();
    }
    ~openssl_use() {
        if (*this) openssl().ERR_pop_to_mark();
    }
    openssl_use(const openssl_use&) = delete;
    openssl_use& operator=(const openssl_use&) = delete;
    explicit operator bool() const { return openssl().is_whole; }
};

template <typename T>
using owner = std::unique_ptr<T, void (*)(T*)>;

// OpenSSL counts in int, and results are somewhat longer than their data.
constexpr std::size_t longest_data = INT32_MAX - 1024;

inline const unsigned char* chars(input data) { return reinterpret_cast<const unsigned char*>(data.data()); }
inline unsigned char* chars(bytes& data) { return reinterpret_cast<unsigned char*>(data.data()); }

// Returns null for an unknown hash.
const char* name_of(hash);

}  // namespace shr::crypt
