/*
 * Turns a trace file into a finished model and converts its ticks to seconds. A trace is either
 * opened together with its names for reading, or set_file() stores its path and build() later
 * reads it from start to end, passing each activity to take() and then calling finish(). The state
 * goes from empty to growing to built, and set_file() and build() only work while it is empty.
 */
#include "models.h"

#include "progress.h"

namespace tracing {

// The product needs 128 bits, and a result beyond 64 bits is capped. With 3 ticks per second, 5
// ticks give 5,000,000 / 3 = 1,666,666 microseconds, so 1.666666. A frequency of zero gives zero
// instead of a division by it.
shr_dec trace_object::seconds(std::uint64_t ticks) const {
    constexpr std::int64_t million = 1'000'000;
    const std::uint64_t frequency = trace.header().ticks_per_second;
    if (!frequency) return shr_dec_zero;
    const auto microseconds = static_cast<unsigned __int128>(ticks) * million / frequency;
    shr_dec result, divisor;
    shr_dec_from_longlong(&result,
                          static_cast<std::int64_t>(std::min<unsigned __int128>(microseconds, INT64_MAX)));
    shr_dec_from_longlong(&divisor, million);
    shr_dec_div(&result, &result, &divisor);
    return result;
}

std::uint32_t trace_object::open(std::u16string_view path) {
    const std::uint32_t opened = trace.open(path);
    if (opened == outcome::tracesuccess) path_ = path;
    return opened;
}

std::uint32_t trace_object::load_names(COB_THIS* session) {
    names_ = activity_names::of_trace(session, trace, path_);
    trace.rewind();
    return names_ ? outcome::tracesuccess : outcome::tracegroupsmissing;
}

std::uint32_t opened_trace::open_all(COB_THIS* session, std::u16string_view path) {
    const std::uint32_t opened = open(path);
    return opened == outcome::tracesuccess ? load_names(session) : opened;
}

std::uint32_t trace_model::set_file(std::u16string_view path) {
    if (state_ != state::empty) return outcome::tracemodelexists;
    const std::uint32_t opened = open(path);
    trace.close();
    return opened;
}

std::uint32_t trace_model::build(COB_THIS* session, progress& told) {
    if (state_ != state::empty) return outcome::tracemodelexists;
    // Holds a reference until the return, as a script called by `told` may release the model
    // during the loop.
    const slots::counted<trace_model> kept(this);
    // open() assigns its argument to path_, so it gets a copy and not a view of path_ itself.
    std::uint32_t opened = open(std::u16string(path()));
    if (opened == outcome::tracesuccess) opened = load_names(session);
    if (opened != outcome::tracesuccess) {
        trace.close();
        return opened;
    }
    // Set before the first progress call, so that a script that calls build() or set_file() from
    // there gets tracemodelexists. After a failure above, the state is still empty and build() can
    // be tried again.
    state_ = state::growing;
    told.begin(trace.header().activity_count);
    for (const told_activity* each = trace.next(); each; each = trace.next()) {
        take(*each);
        told.step();
    }
    trace.close();
    finish();
    state_ = state::built;
    return outcome::tracesuccess;
}

}  // namespace tracing
