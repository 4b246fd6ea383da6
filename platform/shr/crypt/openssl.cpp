#include "shr/crypt/openssl.h"

#include "win/latelibrary.h"

namespace shr::crypt {

namespace {

openssl_functions load() {
    const win::late_library library("libcrypto.so.3");
#define CRYPT_FIND(name) reinterpret_cast<decltype(&::name)>(library.find(#name)),
    openssl_functions found{CRYPT_FUNCTIONS(CRYPT_FIND) false};
#undef CRYPT_FIND
#define CRYPT_AND(name) found.name&&
    found.is_whole = CRYPT_FUNCTIONS(CRYPT_AND) true;
#undef CRYPT_AND
    // No cleanup at exit: other threads may still use OpenSSL while the process ends.
    if (found.is_whole) found.OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);
    return found;
}

}  // namespace

const openssl_functions& openssl() {
    static const openssl_functions functions = load();
    return functions;
}

}  // namespace shr::crypt
