#include "shr/secrets.h"

#include <fcntl.h>
#include <unistd.h>

#include <filesystem>

#include "shr/crypt.h"
#include "win/path.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace shr::secrets {

namespace {

constexpr std::u16string_view mark = u"{secret}";
constexpr std::size_t key_size = 32;

using crypt::bytes;

// Returns an empty key when there is none.
bytes read_key(const std::string& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return {};
    bytes key(key_size);
    const ssize_t length = read(file, key.data(), key.size());
    close(file);
    return length == key_size ? key : bytes();
}

// Several programs may make a key at once: the first one counts, and none can read half a key.
bytes make_key(const std::string& path) {
    const crypt::result made = crypt::new_key(crypt::cipher::aes, key_size);
    std::error_code failed;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), failed);
    std::string own = path + ".XXXXXX";
    const int file = made.data.empty() ? -1 : mkostemp(own.data(), O_CLOEXEC);  // for the user alone
    if (file < 0) return {};
    const bool is_whole = write(file, made.data.data(), made.data.size()) == key_size && fsync(file) == 0;
    close(file);
    if (is_whole) std::filesystem::create_hard_link(own, path, failed);
    std::filesystem::remove(own, failed);
    return is_whole && win::settle_name(path) ? read_key(path) : bytes();
}

bytes key_of_user(bool may_make) {
    const std::string path = win::user_file("ORVANT_SECRET_KEY", "secret.key");
    if (path.empty()) return {};
    bytes key = read_key(path);
    return key.empty() && may_make ? make_key(path) : key;
}

}  // namespace

std::optional<std::u16string> hidden(std::u16string_view text) {
    if (text.starts_with(mark) && revealed(text)) return std::u16string(text);
    const bytes key = key_of_user(true);
    if (key.empty()) return {};
    std::string plain = win::to_utf8(text);
    const crypt::result made = crypt::encrypt(crypt::cipher_choice(), crypt::bytes_of(plain), key);
    explicit_bzero(plain.data(), plain.size());
    if (made.failed != crypt::failure::none) return {};
    return std::u16string(mark) + win::from_utf8(crypt::encode(crypt::coding::base64_url, made.data));
}

std::optional<std::u16string> revealed(std::u16string_view text) {
    if (!text.starts_with(mark)) return std::u16string(text);
    const crypt::result coded =
        crypt::decode(crypt::coding::base64_url, win::to_utf8(text.substr(mark.size())));
    const bytes key = key_of_user(false);
    if (coded.failed != crypt::failure::none || key.empty()) return {};
    const crypt::result found = crypt::decrypt(crypt::cipher_choice(), coded.data, key);
    if (found.failed != crypt::failure::none) return {};
    return win::from_utf8({reinterpret_cast<const char*>(found.data.data()), found.data.size()});
}

}  // namespace shr::secrets
