// Encoding of bytes as text, digests, ciphers, keys and signatures. All but the encoding uses OpenSSL's
// libcrypto, which is loaded at first use.
//
// No function asks for a password on the terminal, and no failure reveals anything of keys or data. The
// formats are those of other programs; the comments name them.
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

// An allocator that clears memory before it frees it.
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
    not_encoded,      // the text is not in this coding
    unknown_choice,   // a number that names no algorithm, mode or padding
    wrong_mode,       // this cipher does not have the mode
    key_length,       // no key of this cipher has so many bytes
    vector_length,    // the initialisation vector is not as long as a block
    data_length,      // without padding, only whole blocks are encrypted
    too_long,         // more than the key, or OpenSSL, encrypts in one piece
    not_decrypted,    // wrong key, or altered data
    not_a_key,        // of another kind, without the private half that is needed, or locked by a password
    weak_key,         // an RSA key with less than 2,048 bits
    key_size,         // no key of this kind is made with so many bits
    cannot_encrypt,   // EC keys only sign
    wrong_signature,  // made with another key, or for other data
};

struct [[nodiscard]] result {
    failure failed = failure::none;
    bytes data = {};
};

// ---- coding

enum class coding : std::uint8_t {
    hex,         // "4A"; small letters are read, too
    base64,      // with padding, in one line
    base64_url,  // "-" and "_", without padding: fits URLs, file names and tokens
    base32,      // capitals, with padding; small letters are read, too
    url,         // "%C3%A4" for all but letters, digits and "-._~"
};

std::string encode(coding, input);
// Padding may be missing, and line ends and blanks are skipped, except in `url`, where "+" is a "+".
result decode(coding, std::string_view);

// ---- digests

enum class hash : std::int16_t { sha1, sha224, sha256, sha384, sha512, md5 };

result digest(hash, input data);
result hmac(hash, input data, input key);

// ---- ciphers: one key for both directions

enum class cipher : std::int16_t { aes, triple_des };
enum class cipher_mode : std::int16_t {
    // AES-GCM. The result is 12 random bytes, the encrypted data, and 16 bytes that reveal altered data.
    sealed,
    cbc,  // does not detect altered data: sign them, too
};
enum class cipher_padding : std::int16_t { none = 0, pkcs = 4 };

struct cipher_choice {
    cipher kind = cipher::aes;
    cipher_mode mode = cipher_mode::sealed;
    // Only for cbc. The initialisation vector is as long as a block: 16 bytes, 8 for triple DES.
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

// Encrypts at most 66 bytes less than the length of the key.
result encrypt(key_kind, input data, input public_key);
result decrypt(key_kind, input data, input private_key);

result sign(key_kind, input data, input private_key);
// Signs as web tokens need it (RS256, ES256): with an EC key two numbers of 32 bytes each instead of DER.
result sign_token(key_kind, input data, input private_key);
// Returns `none` when the signature was made for these data with the private key of this pair.
[[nodiscard]] failure verify(key_kind, input data, input public_key, input signature);

}  // namespace shr::crypt
