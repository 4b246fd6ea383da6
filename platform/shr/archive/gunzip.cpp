/*
 * Unpacks gzip data block by block with zlib, which is loaded at run time. The stream state lasts
 * across give() and next(), so a block may end anywhere, even within a header.
 */
#include "shr/archive/gunzip.h"

#include "win/latelibrary.h"

namespace shr {

namespace {

// Adding 16 to the window bits makes zlib expect a gzip header and trailer.
constexpr int with_header = 16 + MAX_WBITS;
constexpr Bytef first_byte = 0x1F;

const win::late_library& zlib() {
    static const win::late_library it("libz.so.1");
    return it;
}

}  // namespace

gunzip::gunzip() : room_(256 * 1024, '\0') {
    // Without zlib the object starts out as damaged, and next() returns nothing.
    is_damaged_ = !zlib() || LATE_FUNCTION(zlib(), inflateInit2_)(&state_, with_header, ZLIB_VERSION,
                                                                  sizeof state_) != Z_OK;
}

gunzip::~gunzip() {
    if (state_.state) LATE_FUNCTION(zlib(), inflateEnd)(&state_);
}

void gunzip::give(std::string_view packed) {
    state_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));  // zlib only reads it
    state_.avail_in = static_cast<uInt>(packed.size());
}

// Several gzip streams in a row make one file. Any other bytes behind them are ignored.
std::string_view gunzip::next() {
    static const auto unpack = LATE_FUNCTION(zlib(), inflate);
    state_.next_out = reinterpret_cast<Bytef*>(room_.data());
    state_.avail_out = static_cast<uInt>(room_.size());
    while (state_.avail_in && state_.avail_out && !is_damaged_ && !is_behind_) {
        is_behind_ = is_between_ && *state_.next_in != first_byte;
        if (is_behind_) break;
        // The reset waits for the next stream's first byte. Until then is_between_ stays true, so
        // that a file ending here counts as whole.
        if (is_between_) LATE_FUNCTION(zlib(), inflateReset)(&state_);
        const int status = unpack(&state_, Z_NO_FLUSH);
        is_between_ = status == Z_STREAM_END;
        is_damaged_ = status != Z_OK && status != Z_STREAM_END;
    }
    return {room_.data(), room_.size() - state_.avail_out};
}

}  // namespace shr
