// The crypter object of scripts. It has no state; scripts keep the keys.
#include "givenbytes.h"
#include "shr/secrets.h"

using namespace services;
using shr::crypt::failure;

namespace {

using cipher_step = shr::crypt::result(const shr::crypt::cipher_choice&, shr::crypt::input,
                                       shr::crypt::input);
using key_step = shr::crypt::result(shr::crypt::key_kind, shr::crypt::input, shr::crypt::input);

// Takes cipher, data and key, then optionally mode, vector and padding. These are told apart by
// position alone, so a script that gives a padding must also give a mode and a vector. What is
// left out keeps the default of `cipher_choice`.
std::uint32_t run(COB_THIS* session, std::uint32_t count, cipher_step* step) {
    sysfunc::arguments given(session, count);
    shr::crypt::cipher_choice choice{static_cast<shr::crypt::cipher>(given.enumerated())};
    // Variables in one declaration are initialized from left to right, so the data is read before
    // the key. Swapping the names would swap the script's arguments.
    const given_bytes data(session, given), key(session, given);
    if (given.has_more()) choice.mode = static_cast<shr::crypt::cipher_mode>(given.enumerated());
    // A missing vector becomes empty bytes, which count as whole in the test below.
    const given_bytes vector = given.has_more() ? given_bytes(session, given) : given_bytes();
    if (given.has_more()) choice.padding = static_cast<shr::crypt::cipher_padding>(given.enumerated());
    // Asked after the last argument is read, so that a null in an optional one counts too.
    if (given.has_null()) return sysfunc::give_null(session, type_blob);
    if (!data.is_whole() || !key.is_whole() || !vector.is_whole()) return fail_for_text(session);
    // `vector` stays alive until the step has returned, as the choice may refer to its bytes.
    choice.vector = vector;
    return give(session, step(choice, data, key));
}

// Runs a step that takes a kind, data and a key, such as a signature or a digest with a key.
template <typename Kind>
std::uint32_t run(COB_THIS* session, std::uint32_t count,
                  shr::crypt::result (*step)(Kind, shr::crypt::input, shr::crypt::input)) {
    // The kind comes first, then data and key. `Kind` is deduced from the step, so the same code
    // serves key kinds and hashes without a cast at the caller.
    sysfunc::arguments given(session, count);
    const auto kind = static_cast<Kind>(given.enumerated());
    const given_bytes data(session, given), key(session, given);
    if (given.has_null()) return sysfunc::give_null(session, type_blob);
    if (!data.is_whole() || !key.is_whole()) return fail_for_text(session);
    return give(session, step(kind, data, key));
}

// Expects the data to be the next argument. Callers that take a hash number must read it before
// they call this.
std::uint32_t give_digest(COB_THIS* session, sysfunc::arguments& given, shr::crypt::hash which) {
    const given_bytes data(session, given);
    if (given.has_null()) return sysfunc::give_null(session, type_blob);
    return data.is_whole() ? give(session, shr::crypt::digest(which, data)) : fail_for_text(session);
}

}  // namespace

OV_EXPORT std::uint32_t fnCrypterObjectSymmetricEncrypt(COB_THIS* session, std::uint32_t count) {
    // `encrypt` exists both for ciphers and for key pairs. The cast picks the one with a
    // `cipher_choice`, and its type in turn picks the `run` that reads mode, vector and padding.
    return run(session, count, static_cast<cipher_step*>(shr::crypt::encrypt));
}
OV_EXPORT std::uint32_t fnCrypterObjectSymmetricDecrypt(COB_THIS* session, std::uint32_t count) {
    return run(session, count, static_cast<cipher_step*>(shr::crypt::decrypt));
}
OV_EXPORT std::uint32_t fnCrypterObjectSymmetricGenerateKey(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const auto kind = static_cast<shr::crypt::cipher>(given.enumerated());
    const std::int16_t size = given.int_number();
    const sysfunc::variable key = given.reference();
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    // The key is made only after all arguments are read and none is null.
    const shr::crypt::result made = shr::crypt::new_key(kind, static_cast<std::size_t>(size));
    // After a failure the script's variable keeps its old value.
    if (made.failed != failure::none) return fail(session, made.failed, type_int);
    key.set_blob(made.data);
    return sysfunc::give_int(session, 1);
}

OV_EXPORT std::uint32_t fnCrypterObjectAsymmetricEncrypt(COB_THIS* session, std::uint32_t count) {
    // Here the cast picks the `encrypt` that takes a `key_kind`, which leads to the template `run`
    // with its three arguments.
    return run(session, count, static_cast<key_step*>(shr::crypt::encrypt));
}
OV_EXPORT std::uint32_t fnCrypterObjectAsymmetricDecrypt(COB_THIS* session, std::uint32_t count) {
    return run(session, count, static_cast<key_step*>(shr::crypt::decrypt));
}
OV_EXPORT std::uint32_t fnCrypterObjectAsymmetricSign(COB_THIS* session, std::uint32_t count) {
    // Passed without a cast, as the template deduces `Kind` from the function itself.
    return run(session, count, shr::crypt::sign);
}
// Takes data, key and signature. Gives 1 when the key's owner has signed the data, 0 when the signature is
// wrong.
OV_EXPORT std::uint32_t fnCrypterObjectAsymmetricVerifySign(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const auto kind = static_cast<shr::crypt::key_kind>(given.enumerated());
    // The order of the names is the order of the script's arguments: data, key, signature.
    const given_bytes data(session, given), key(session, given), signature(session, given);
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    if (!data.is_whole() || !key.is_whole() || !signature.is_whole()) return fail_for_text(session, type_int);
    const failure failed = shr::crypt::verify(kind, data, key, signature);
    // A wrong signature is an answer and not an error, so it gives 0 without a message. Other
    // failures go on to `fail`, which raises an error and gives null.
    if (failed == failure::none || failed == failure::wrong_signature)
        return sysfunc::give_int(session, failed == failure::none);
    return fail(session, failed, type_int);
}
OV_EXPORT std::uint32_t fnCrypterObjectAsymmetricGenerateKey(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const auto kind = static_cast<shr::crypt::key_kind>(given.enumerated());
    const std::int16_t bits = given.int_number();
    // The variable for the private key comes before the one for the public key.
    const sysfunc::variable private_key = given.reference(), public_key = given.reference();
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    const shr::crypt::key_pair made = shr::crypt::new_pair(kind, bits);
    // Both variables are set only when the whole pair was made, so a script never holds a new key
    // beside an old one.
    if (made.failed != failure::none) return fail(session, made.failed, type_int);
    private_key.set_blob(made.private_key);
    public_key.set_blob(made.public_key);
    return sysfunc::give_int(session, 1);
}

OV_EXPORT std::uint32_t fnCrypterObjectMD5(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    // The hash is fixed, so the data is the first argument here, while `fnCrypterObjectSHA` takes
    // it second.
    return give_digest(session, given, shr::crypt::hash::md5);
}
OV_EXPORT std::uint32_t fnCrypterObjectSHA(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    // Must be read before `give_digest`, which takes the next argument as the data.
    const auto which = static_cast<shr::crypt::hash>(given.enumerated());
    return give_digest(session, given, which);
}
OV_EXPORT std::uint32_t fnCrypterObjectHMAC(COB_THIS* session, std::uint32_t count) {
    // Uses the template `run`, so the script gives the hash, then the data, then the key.
    return run(session, count, shr::crypt::hmac);
}

// Encrypts a database password for settings. Connecting accepts it in this form.
OV_EXPORT std::uint32_t fnDbPassEncrypt(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::u16string_view password = given.text();
    if (given.has_null()) return sysfunc::give_null(session, type_string);
    const std::optional<std::u16string> hidden = shr::secrets::hidden(password);
    // Null stands for a null password and also for one that could not be hidden; neither raises an
    // error here.
    return hidden ? sysfunc::give_text(session, *hidden) : sysfunc::give_null(session, type_string);
}
