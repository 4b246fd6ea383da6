/*
 * Turns the progress of packing or unpacking into events of a script's object, and keeps the state
 * of the call in a private field of that object. The constructor saves the field's old value and
 * marks the object as at work. The callbacks fire events and tell the worker whether to go on,
 * `end` fires the closing events, and the destructor puts the old value back. `cancel` writes to
 * the same field, which is how a script stops the run from inside one of its events.
 */
#include "archiverun.h"

#include "engine/errornumbers.h"
#include "engine/routineexec.h"
#include "objmgr/objects.h"
#include "systemtypes/services.h"
#include "win/module.h"

namespace services {

namespace {

// The values of the object's private field.
enum state : std::int64_t { idle, at_work, cancelled };
constexpr std::uint16_t state_field = system_type::compressor::field::interface;
// One `archive_run` serves both classes and knows a single field number, so the two must agree.
static_assert(state_field == system_type::extractor::field::interface);

constexpr auto time_between_events = std::chrono::milliseconds(100);

}  // namespace

archive_run::archive_run(COB_THIS* session, std::uint16_t total)
    : session_(session),
      object_(session, session->current_object),
      earlier_exception_(session->pending_exception),
      first_event_(total) {
    // A call begun inside another call's event finds `at_work` or `cancelled` here. Putting that
    // back later means that cancelling the inner call doesn't stop the outer one.
    outer_state_ = ob_get_longptr_field(session, object_, state_field);
    ob_set_longptr_field(session, object_, state_field, at_work);
}

archive_run::~archive_run() {
    // An event may have destroyed the object, so the field is written only while it exists.
    if (object_.exists()) ob_set_longptr_field(session_, object_, state_field, outer_state_);
}

std::uint32_t archive_run::cancel(COB_THIS* session) {
    OB_OBJECT* const object = session->current_object;
    const bool is_at_work = ob_get_longptr_field(session, object, state_field) != idle;
    // An idle object stays unmarked: the next run would save the mark as its outer state and
    // restore it at its end. A second cancel in the same run still gives 1, as `cancelled` isn't
    // `idle` either.
    if (is_at_work) ob_set_longptr_field(session, object, state_field, cancelled);
    return sysfunc::give_ulong(session, is_at_work);
}

// An exception that was already pending when the run began doesn't stop it. Only a different one
// does, compared by pointer.
bool archive_run::goes_on() const {
    const OB_OBJECT* const exception = session_->pending_exception;
    return object_ && !session_->stop_requested && (!exception || exception == earlier_exception_);
}

template <std::size_t count>
bool archive_run::tell(event which, std::array<value_record, count> arguments) {
    const rt_call_target target{0, object_, target_object, 0};
    // The slot is the first event's plus the place in the enumeration: with a first slot of 10,
    // `event_begun` fires slot 12.
    rtRoutineExec(session_, &target, arguments.data(), count,
                  static_cast<std::uint16_t>(first_event_ + which), 1, 1);
    rtReturnValFree(session_);
    // `goes_on` must come first, because the event may have ended the object whose field is read
    // next.
    return goes_on() && ob_get_longptr_field(session_, object_, state_field) != cancelled;
}

bool archive_run::tell(event which, std::int64_t number) {
    std::int64_t* const cell = ob_alloc_longlong(session_);
    // Without memory for the number the event is skipped, and the work goes on.
    if (!cell) return true;
    *cell = number;
    return tell(which, std::array{value_record{reinterpret_cast<std::uint64_t>(cell), value_word::heap,
                                               type_longlong}});
}

value_record archive_run::text_argument(std::u16string_view text) const {
    return {reinterpret_cast<std::uint64_t>(sysfunc::copy_text(session_, text)), value_word::heap,
            type_string};
}

bool archive_run::total(std::int64_t bytes) { return tell(event_total, bytes); }

bool archive_run::done(std::int64_t bytes) {
    done_ = bytes;
    const clock::time_point now = clock::now();
    // A report 40 ms after the last event fires nothing, but `done_` already holds its amount for
    // `end`. The clock starts with the run, so the first 100 ms are silent too.
    if (now - last_told_ < time_between_events) return true;
    last_told_ = now;
    return tell(event_done, told_ = bytes);
}

bool archive_run::begun(std::u16string_view name) {
    return tell(event_begun, std::array{text_argument(name)});
}

std::uint32_t archive_run::end(shr::archive_failure failure) {
    using enum shr::archive_failure;
    const bool is_whole = failure == none;
    const auto status = static_cast<std::uint16_t>(failure);
    // Tells the final amount if the time limit held it back: with 5000 done and 4096 told, one
    // more event brings 5000. `goes_on` is asked again before each event, since the one before may
    // have ended the object or raised an error.
    if (goes_on() && is_whole && done_ != told_) tell(event_done, done_);
    // A cancelled run fires no failure event, only the last one with false.
    if (goes_on() && !is_whole && failure != shr::archive_failure::cancelled)
        tell(event_failed, std::array{value_record{status, value_word::inline16, type_int},
                                      text_argument(win::find_string(error::archive_message + status))});
    if (goes_on()) tell(event_ended, std::array{value_record{is_whole, value_word::inline16, type_boolean}});
    return sysfunc::give_long(session_, is_whole ? 1 : -1);
}

}  // namespace services
