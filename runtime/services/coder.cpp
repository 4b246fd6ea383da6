// The coder object of scripts, which has no state.
#include "givenbytes.h"

using namespace services;
using shr::crypt::coding;

namespace {

// The data may be a blob or a text, which `given_bytes` converts to the ANSI code page first.
std::uint32_t encode(COB_THIS* session, std::uint32_t count, coding which) {
    sysfunc::arguments given(session, count);
    const given_bytes data(session, given);
    if (given.has_null()) return sysfunc::give_null(session, type_string);
    // A text with characters outside the code page raises an error instead of encoding altered
    // bytes.
    if (!data.is_whole()) return fail_for_text(session, type_string);
    const std::string text = shr::crypt::encode(which, data);
    // Widening character by character is enough, as hex, Base64, Base32 and URL encoding yield
    // only ASCII.
    return sysfunc::give_text(session, std::u16string(text.begin(), text.end()));
}

std::uint32_t decode(COB_THIS* session, std::uint32_t count, coding which) {
    sysfunc::arguments given(session, count);
    const given_bytes data(session, given);
    if (given.has_null()) return sysfunc::give_null(session, type_blob);
    if (!data.is_whole()) return fail_for_text(session);
    // `bytes` refers to what `data` holds, so `data` has to live until the decoding is over. The
    // cast below only views these bytes as characters.
    const shr::crypt::input bytes = data;
    return give(session,
                shr::crypt::decode(which, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}));
}

}  // namespace

// Each use defines two exported functions. The third parameter is the bare name of a `coding`
// value, so a new coding needs just one more line below.
#define CODER_METHODS(encoder, decoder, which)                                \
    OV_EXPORT std::uint32_t encoder(COB_THIS* session, std::uint32_t count) { \
        return encode(session, count, coding::which);                         \
    }                                                                         \
    OV_EXPORT std::uint32_t decoder(COB_THIS* session, std::uint32_t count) { \
        return decode(session, count, coding::which);                         \
    }
CODER_METHODS(fnCoderObjectHexEncode, fnCoderObjectHexDecode, hex)
CODER_METHODS(fnCoderObjectBase64Encode, fnCoderObjectBase64Decode, base64)
CODER_METHODS(fnCoderObjectBase64UrlEncode, fnCoderObjectBase64UrlDecode, base64_url)
CODER_METHODS(fnCoderObjectUrlEncode, fnCoderObjectUrlDecode, url)
CODER_METHODS(fnCoderObjectBase32Encode, fnCoderObjectBase32Decode, base32)
