#include <algorithm>

#include "shr/crypt/openssl.h"

namespace shr::crypt {

namespace {

constexpr std::size_t nonce_size = 12, tag_size = 16;

struct cipher_row {
    cipher kind;
    cipher_mode mode;
    std::size_t key_size, block_size;
    const char* name;
};
constexpr cipher_row ciphers[] = {
    {cipher::aes, cipher_mode::sealed, 16, 16, "AES-128-GCM"},
    {cipher::aes, cipher_mode::sealed, 24, 16, "AES-192-GCM"},
    {cipher::aes, cipher_mode::sealed, 32, 16, "AES-256-GCM"},
    {cipher::aes, cipher_mode::cbc, 16, 16, "AES-128-CBC"},
    {cipher::aes, cipher_mode::cbc, 24, 16, "AES-192-CBC"},
    {cipher::aes, cipher_mode::cbc, 32, 16, "AES-256-CBC"},
    {cipher::triple_des, cipher_mode::cbc, 16, 8, "DES-EDE-CBC"},
    {cipher::triple_des, cipher_mode::cbc, 24, 8, "DES-EDE3-CBC"},
};

// Encrypts or decrypts one piece of data. Each step fails when the cipher could not be set up.
class passage {
  public:
    enum direction { decrypting, encrypting };

    passage(const cipher_row& row, direction way, input key, const unsigned char* vector)
        : cipher_(openssl().EVP_CIPHER_fetch(nullptr, row.name, nullptr), openssl().EVP_CIPHER_free),
          context_(openssl().EVP_CIPHER_CTX_new(), openssl().EVP_CIPHER_CTX_free) {
        is_ready_ =
            cipher_ && context_ &&
            openssl().EVP_CipherInit_ex2(context_.get(), cipher_.get(), chars(key), vector, way, nullptr) > 0;
    }

    explicit operator bool() const { return is_ready_; }
    void pad(bool is_padded) {
        if (is_ready_) openssl().EVP_CIPHER_CTX_set_padding(context_.get(), is_padded);
    }
    bool tag(int control, unsigned char* at) {
        return is_ready_ && openssl().EVP_CIPHER_CTX_ctrl(context_.get(), control, tag_size, at) > 0;
    }
    // Sets `written` to the size of the result. Returns false when the data can't be decrypted.
    bool run(input data, unsigned char* to, std::size_t& written) {
        int first = 0, last = 0;
        if (!is_ready_) return false;
        if (!data.empty() && openssl().EVP_CipherUpdate(context_.get(), to, &first, chars(data),
                                                        static_cast<int>(data.size())) <= 0)
            return false;
        if (openssl().EVP_CipherFinal_ex(context_.get(), to + first, &last) <= 0) return false;
        written = static_cast<std::size_t>(first) + static_cast<std::size_t>(last);
        return true;
    }

  private:
    owner<EVP_CIPHER> cipher_;
    owner<EVP_CIPHER_CTX> context_;
    bool is_ready_;
};

// Tells what is wrong with a choice that is not in the table.
failure reason(const cipher_choice& choice) {
    const auto known = [](auto member, auto value) {
        return std::ranges::any_of(ciphers, [&](const cipher_row& row) { return row.*member == value; });
    };
    if (!known(&cipher_row::kind, choice.kind) || !known(&cipher_row::mode, choice.mode))
        return failure::unknown_choice;
    const bool has_mode = std::ranges::any_of(
        ciphers, [&](const cipher_row& row) { return row.kind == choice.kind && row.mode == choice.mode; });
    return has_mode ? failure::key_length : failure::wrong_mode;
}

struct [[nodiscard]] found_cipher {
    failure failed;
    const cipher_row* row = nullptr;
};

found_cipher find(const cipher_choice& choice, input data, input key) {
    const auto* row = std::ranges::find_if(ciphers, [&](const cipher_row& each) {
        return each.kind == choice.kind && each.mode == choice.mode && each.key_size == key.size();
    });
    if (row == std::end(ciphers)) return {reason(choice)};
    if (data.size() > longest_data) return {failure::too_long};
    if (row->mode == cipher_mode::cbc) {
        if (choice.padding != cipher_padding::none && choice.padding != cipher_padding::pkcs)
            return {failure::unknown_choice};
        if (choice.vector.size() != row->block_size) return {failure::vector_length};
    }
    return {failure::none, row};
}

result seal(const cipher_row& row, input data, input key) {
    result made{failure::none, bytes(nonce_size + data.size() + tag_size)};
    unsigned char* const nonce = chars(made.data);
    unsigned char* const body = nonce + nonce_size;
    std::size_t written = 0;
    if (openssl().RAND_bytes(nonce, nonce_size) <= 0) return {failure::unavailable};
    passage way(row, passage::encrypting, key, nonce);
    if (!way.run(data, body, written) || !way.tag(EVP_CTRL_AEAD_GET_TAG, body + written))
        return {failure::unavailable};
    return made;
}

result open(const cipher_row& row, input data, input key) {
    if (data.size() < nonce_size + tag_size) return {failure::not_decrypted};
    const input body = data.subspan(nonce_size, data.size() - nonce_size - tag_size);
    // One byte more, since OpenSSL needs an address for empty data, too.
    result made{failure::none, bytes(body.size() + 1)};
    bytes tag(data.end() - tag_size, data.end());
    std::size_t written = 0;
    passage way(row, passage::decrypting, key, chars(data));
    if (!way) return {failure::unavailable};
    if (!way.tag(EVP_CTRL_AEAD_SET_TAG, chars(tag)) || !way.run(body, chars(made.data), written))
        return {failure::not_decrypted};
    made.data.resize(written);
    return made;
}

result pass_blocks(const cipher_row& row, passage::direction direction, const cipher_choice& choice,
                   input data, input key) {
    const bool is_padded = choice.padding == cipher_padding::pkcs;
    if (direction == passage::encrypting && !is_padded && data.size() % row.block_size != 0)
        return {failure::data_length};
    result made{failure::none, bytes(data.size() + row.block_size)};
    std::size_t written = 0;
    passage way(row, direction, key, chars(choice.vector));
    if (!way) return {failure::unavailable};
    way.pad(is_padded);
    if (!way.run(data, chars(made.data), written)) return {failure::not_decrypted};
    made.data.resize(written);
    return made;
}

result pass(passage::direction way, const cipher_choice& choice, input data, input key) {
    const openssl_use use;
    if (!use) return {failure::unavailable};
    const auto [failed, row] = find(choice, data, key);
    if (!row) return {failed};
    if (row->mode != cipher_mode::sealed) return pass_blocks(*row, way, choice, data, key);
    return way == passage::encrypting ? seal(*row, data, key) : open(*row, data, key);
}

}  // namespace

result encrypt(const cipher_choice& choice, input data, input key) {
    return pass(passage::encrypting, choice, data, key);
}
result decrypt(const cipher_choice& choice, input data, input key) {
    return pass(passage::decrypting, choice, data, key);
}

result new_key(cipher kind, std::size_t size) {
    const openssl_use use;
    if (!use) return {failure::unavailable};
    if (std::ranges::none_of(ciphers, [&](const cipher_row& row) { return row.kind == kind; }))
        return {failure::unknown_choice};
    if (std::ranges::none_of(ciphers,
                             [&](const cipher_row& row) { return row.kind == kind && row.key_size == size; }))
        return {failure::key_length};
    result made{failure::none, bytes(size)};
    if (openssl().RAND_priv_bytes(chars(made.data), static_cast<int>(size)) <= 0)
        return {failure::unavailable};
    return made;
}

}  // namespace shr::crypt
