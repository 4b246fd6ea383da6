// OpenSSL's decoders read keys in all usual forms, and never ask for a password on the terminal.
#include <algorithm>

#include "shr/crypt/openssl.h"

namespace shr::crypt {

namespace {

constexpr int weakest_rsa = 2048, longest_rsa = 16384, ec_bits = 256;
constexpr std::size_t longest_key = 1 << 20;  // as text; more is a mistake
constexpr char curve[] = "prime256v1";

// Returns null for an unknown kind.
const char* name_of(key_kind kind) {
    return kind == key_kind::rsa ? "RSA" : kind == key_kind::ec ? "EC" : nullptr;
}

owner<EVP_PKEY> key_owner(EVP_PKEY* key) { return {key, openssl().EVP_PKEY_free}; }

struct [[nodiscard]] found_key {
    failure failed;
    owner<EVP_PKEY> key = key_owner(nullptr);
};

// With `selection` 0 the text may be a private or a public key.
found_key read(key_kind kind, input text, int selection) {
    const char* name = name_of(kind);
    if (!name) return {failure::unknown_choice};
    if (text.empty() || text.size() > longest_key) return {failure::not_a_key};
    EVP_PKEY* found = nullptr;
    const owner<OSSL_DECODER_CTX> decoder(
        openssl().OSSL_DECODER_CTX_new_for_pkey(&found, nullptr, nullptr, name, selection, nullptr, nullptr),
        openssl().OSSL_DECODER_CTX_free);
    const unsigned char* at = chars(text);
    std::size_t left = text.size();
    const bool is_read = decoder && openssl().OSSL_DECODER_from_data(decoder.get(), &at, &left) > 0;
    owner<EVP_PKEY> key = key_owner(found);
    if (!is_read || !key) return {failure::not_a_key};
    if (kind == key_kind::rsa && openssl().EVP_PKEY_get_bits(key.get()) < weakest_rsa)
        return {failure::weak_key};
    if (kind == key_kind::ec) {
        char group[sizeof curve + 1];
        std::size_t length = 0;
        if (openssl().EVP_PKEY_get_group_name(key.get(), group, sizeof group, &length) <= 0 ||
            std::string_view(group, length) != curve)
            return {failure::not_a_key};
    }
    return {failure::none, std::move(key)};
}

// Returns nothing when the key can't be written.
bytes to_pem(EVP_PKEY* key, int selection, const char* structure) {
    const owner<OSSL_ENCODER_CTX> encoder(
        openssl().OSSL_ENCODER_CTX_new_for_pkey(key, selection, "PEM", structure, nullptr),
        openssl().OSSL_ENCODER_CTX_free);
    unsigned char* text = nullptr;
    std::size_t size = 0;
    if (!encoder || openssl().OSSL_ENCODER_to_data(encoder.get(), &text, &size) <= 0) return {};
    const auto* first = reinterpret_cast<const std::byte*>(text);
    bytes copy(first, first + size);
    openssl().CRYPTO_clear_free(text, size, "", 0);
    return copy;
}

// The functions that prepare and run an operation. Without an output buffer `run` only sets the size.
struct rsa_operation {
    int (*begin)(EVP_PKEY_CTX*);
    int (*run)(EVP_PKEY_CTX*, unsigned char*, std::size_t*, const unsigned char*, std::size_t);
    failure refused;
};

result run_rsa(const rsa_operation& operation, EVP_PKEY* key, input data) {
    // OpenSSL would cut a larger size to an int.
    if (data.size() > longest_data) return {operation.refused};
    const owner<EVP_PKEY_CTX> context(openssl().EVP_PKEY_CTX_new_from_pkey(nullptr, key, nullptr),
                                      openssl().EVP_PKEY_CTX_free);
    const auto set = [&](const char* name, const char* value) {
        return openssl().EVP_PKEY_CTX_ctrl_str(context.get(), name, value) > 0;
    };
    std::size_t size = 0;
    if (!context || operation.begin(context.get()) <= 0 || !set("rsa_padding_mode", "oaep") ||
        !set("rsa_oaep_md", "sha256") ||
        operation.run(context.get(), nullptr, &size, chars(data), data.size()) <= 0)
        return {failure::unavailable};
    result made{failure::none, bytes(size)};
    if (operation.run(context.get(), chars(made.data), &size, chars(data), data.size()) <= 0)
        return {operation.refused};
    made.data.resize(size);
    return made;
}

// Converts an EC signature from DER to its two numbers, each with its leading zeros.
result plain_signature(input der) {
    constexpr int number_size = ec_bits / 8;
    const unsigned char* at = chars(der);
    const owner<ECDSA_SIG> signature(openssl().d2i_ECDSA_SIG(nullptr, &at, static_cast<long>(der.size())),
                                     openssl().ECDSA_SIG_free);
    if (!signature) return {failure::unavailable};
    const BIGNUM *first = nullptr, *second = nullptr;
    openssl().ECDSA_SIG_get0(signature.get(), &first, &second);
    result made{failure::none, bytes(2 * number_size)};
    if (openssl().BN_bn2binpad(first, chars(made.data), number_size) < 0 ||
        openssl().BN_bn2binpad(second, chars(made.data) + number_size, number_size) < 0)
        return {failure::unavailable};
    return made;
}

}  // namespace

key_pair new_pair(key_kind kind, int bits) {
    const openssl_use use;
    if (!use) return {failure::unavailable};
    const char* name = name_of(kind);
    if (!name) return {failure::unknown_choice};
    const bool is_rsa = kind == key_kind::rsa;
    if (is_rsa ? bits < weakest_rsa || bits > longest_rsa : bits != ec_bits) return {failure::key_size};
    const owner<EVP_PKEY> key =
        key_owner(is_rsa ? openssl().EVP_PKEY_Q_keygen(nullptr, nullptr, name, static_cast<std::size_t>(bits))
                         : openssl().EVP_PKEY_Q_keygen(nullptr, nullptr, name, curve));
    if (!key) return {failure::unavailable};
    key_pair made{failure::none, to_pem(key.get(), EVP_PKEY_KEYPAIR, "PrivateKeyInfo"),
                  to_pem(key.get(), EVP_PKEY_PUBLIC_KEY, "SubjectPublicKeyInfo")};
    if (made.private_key.empty() || made.public_key.empty()) return {failure::unavailable};
    return made;
}

result encrypt(key_kind kind, input data, input public_key) {
    const openssl_use use;
    if (!use) return {failure::unavailable};
    const found_key found = read(kind, public_key, 0);
    if (!found.key) return {found.failed};
    if (kind != key_kind::rsa) return {failure::cannot_encrypt};
    return run_rsa({openssl().EVP_PKEY_encrypt_init, openssl().EVP_PKEY_encrypt, failure::too_long},
                   found.key.get(), data);
}

result decrypt(key_kind kind, input data, input private_key) {
    const openssl_use use;
    if (!use) return {failure::unavailable};
    const found_key found = read(kind, private_key, EVP_PKEY_KEYPAIR);
    if (!found.key) return {found.failed};
    if (kind != key_kind::rsa) return {failure::cannot_encrypt};
    return run_rsa({openssl().EVP_PKEY_decrypt_init, openssl().EVP_PKEY_decrypt, failure::not_decrypted},
                   found.key.get(), data);
}

result sign(key_kind kind, input data, input private_key) {
    const openssl_use use;
    if (!use) return {failure::unavailable};
    const found_key found = read(kind, private_key, EVP_PKEY_KEYPAIR);
    if (!found.key) return {found.failed};
    const owner<EVP_MD_CTX> context(openssl().EVP_MD_CTX_new(), openssl().EVP_MD_CTX_free);
    std::size_t size = 0;
    if (!context ||
        openssl().EVP_DigestSignInit_ex(context.get(), nullptr, name_of(hash::sha256), nullptr, nullptr,
                                        found.key.get(), nullptr) <= 0 ||
        openssl().EVP_DigestSign(context.get(), nullptr, &size, chars(data), data.size()) <= 0)
        return {failure::unavailable};
    result made{failure::none, bytes(size)};
    if (openssl().EVP_DigestSign(context.get(), chars(made.data), &size, chars(data), data.size()) <= 0)
        return {failure::unavailable};
    made.data.resize(size);
    return made;
}

result sign_token(key_kind kind, input data, input private_key) {
    result signature = sign(kind, data, private_key);
    if (signature.failed != failure::none || kind != key_kind::ec) return signature;
    const openssl_use use;
    return plain_signature(signature.data);
}

failure verify(key_kind kind, input data, input public_key, input signature) {
    const openssl_use use;
    if (!use) return failure::unavailable;
    const found_key found = read(kind, public_key, 0);
    if (!found.key) return found.failed;
    const owner<EVP_MD_CTX> context(openssl().EVP_MD_CTX_new(), openssl().EVP_MD_CTX_free);
    if (!context || openssl().EVP_DigestVerifyInit_ex(context.get(), nullptr, name_of(hash::sha256), nullptr,
                                                      nullptr, found.key.get(), nullptr) <= 0)
        return failure::unavailable;
    const int answer = openssl().EVP_DigestVerify(context.get(), chars(signature), signature.size(),
                                                  chars(data), data.size());
    return answer == 1 ? failure::none : failure::wrong_signature;
}

}  // namespace shr::crypt
