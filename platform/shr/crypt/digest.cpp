#include "shr/crypt/openssl.h"

namespace shr::crypt {

const char* name_of(hash which) {
    static constexpr const char* names[] = {"SHA1", "SHA224", "SHA256", "SHA384", "SHA512", "MD5"};
    const auto at = static_cast<std::uint16_t>(which);
    return at < std::size(names) ? names[at] : nullptr;
}

// `write` gets the algorithm, the buffer for the digest and the size to set. It returns false on failure.
template <typename Write>
static result made_by(hash which, Write write) {
    const openssl_use use;
    if (!use) return {failure::unavailable};
    const char* name = name_of(which);
    if (!name) return {failure::unknown_choice};
    result made{failure::none, bytes(EVP_MAX_MD_SIZE)};
    std::size_t size = 0;
    if (!write(name, chars(made.data), &size)) return {failure::unavailable};
    made.data.resize(size);
    return made;
}

result digest(hash which, input data) {
    return made_by(which, [&](const char* name, unsigned char* to, std::size_t* size) {
        return openssl().EVP_Q_digest(nullptr, name, nullptr, data.data(), data.size(), to, size) != 0;
    });
}

result hmac(hash which, input data, input key) {
    // With a null address OpenSSL would expect the key later.
    const unsigned char* secret = key.empty() ? reinterpret_cast<const unsigned char*>("") : chars(key);
    return made_by(which, [&](const char* name, unsigned char* to, std::size_t* size) {
        return openssl().EVP_Q_mac(nullptr, "HMAC", nullptr, name, nullptr, secret, key.size(), chars(data),
                                   data.size(), to, EVP_MAX_MD_SIZE, size) != nullptr;
    });
}

}  // namespace shr::crypt
