// Coding, digests, ciphers, keys and signatures. Coding is our own; all else is OpenSSL's libcrypto, which is
// loaded at first use.
//
// Nothing here ever asks anybody for a password, and no failure tells anything of keys or data. What is made
// here is read by other programs and the other way round; the comments name the forms.
//
// Any thread may call; large inputs take their time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace shr::crypt {

using input = std::span<const std::byte>;

// Memory that is cleared before it is given back.
template <typename T>
struct wiping : std::allocator<T> {
    template <typename U>
    struct rebind {
        using other = wiping<U>;
    };
    wiping() = default;
    template <typename U>
    explicit wiping(const wiping<U>&) {}
    void deallocate(T* at, std::size_t count) {
        explicit_bzero(at, count * sizeof(T));
        std::allocator<T>::deallocate(at, count);
    }
};

// For keys, passwords and what was decrypted: no copy stays in memory.
using bytes = std::vector<std::byte, wiping<std::byte>>;

inline input bytes_of(std::string_view text) { return std::as_bytes(std::span(text)); }

enum class failure : std::uint8_t {
    none,
    unavailable,      // OpenSSL is missing, or its settings forbid what is asked
    not_encoded,      // the text is none of this coding
    unknown_choice,   // a number that names no algorithm, mode or padding
    wrong_mode,       // this cipher does not have the mode
    key_length,       // no key of this cipher has so many bytes
    vector_length,    // the initialisation vector is not as long as a block
    data_length,      // without padding, only whole blocks are encrypted
    too_long,         // more than the key, or anybody, encrypts in one piece
    not_decrypted,    // another key, or altered data
    not_a_key,        // no key of this kind, only the public half where the private one is needed, or locked
    weak_key,         // an RSA key with less than 2,048 bits
    key_size,         // no key of this kind is made with so many bits
    cannot_encrypt,   // EC keys only sign
    wrong_signature,  // of another key, or of other data
};

struct [[nodiscard]] result {
    failure failed = failure::none;
    bytes data = {};
};

// ---- coding

enum class coding : std::uint8_t {
    hex,         // "4A": capitals; both are read
    base64,      // with padding, in one line
    base64_url,  // "-" and "_", without padding: fits URLs, file names and tokens
    base32,      // capitals, with padding; both are read
    url,         // "%C3%A4" for all but letters, digits and "-._~"
};

std::string encode(coding, input);
// Padding may be missing, and line ends and blanks are passed over, but in URLs. There "+" is a "+".
result decode(coding, std::string_view);

// ---- digests

enum class hash : std::int16_t { sha1, sha224, sha256, sha384, sha512, md5 };

result digest(hash, input data);
result hmac(hash, input data, input key);

// ---- ciphers: one key for both directions

enum class cipher : std::int16_t { aes, triple_des };
enum class cipher_mode : std::int16_t {
    // AES-GCM: 12 bytes that are new each time, the encrypted data, 16 bytes that prove it. So equal data
    // look different, and altered data are refused.
    sealed,
    cbc,  // altered data may become other data: sign them, too
};
enum class cipher_padding : std::int16_t { none = 0, pkcs = 4 };

struct cipher_choice {
    cipher kind = cipher::aes;
    cipher_mode mode = cipher_mode::sealed;
    // For cbc alone. The vector has the length of a block: 16 bytes, with triple DES 8.
    cipher_padding padding = cipher_padding::pkcs;
    input vector = {};
};

// AES has keys of 16, 24 and 32 bytes, triple DES of 16 and 24.
result encrypt(const cipher_choice&, input data, input key);
result decrypt(const cipher_choice&, input data, input key);
result new_key(cipher, std::size_t size);

// ---- pairs of keys: PEM or DER, PKCS #8 or the older forms; a private key serves as a public one, too

enum class key_kind : std::int16_t {
    rsa,  // encrypts with OAEP and SHA-256, signs with PKCS #1 and SHA-256
    ec,   // of the curve P-256; signs with ECDSA and SHA-256
};

struct [[nodiscard]] key_pair {
    failure failed = failure::none;
    bytes private_key = {}, public_key = {};  // PEM
};

// EC keys have 256 bits. RSA keys of 4,096 bits take about a second.
key_pair new_pair(key_kind, int bits);

// At most 66 bytes less than the key has.
result encrypt(key_kind, input data, input public_key);
result decrypt(key_kind, input data, input private_key);

result sign(key_kind, input data, input private_key);
// As web tokens have it (RS256, ES256): for EC keys two numbers of 32 bytes each, instead of DER.
result sign_token(key_kind, input data, input private_key);
// `none` when the signature is that of the key's owner.
[[nodiscard]] failure verify(key_kind, input data, input public_key, input signature);

}  // namespace shr::crypt
