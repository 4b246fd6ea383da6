/*
 * Runs the program and turns the lines of its output into events of a script's object. A detached
 * thread reads both pipes into a locked queue and wakes the session's thread, which takes the
 * lines one at a time and calls the event for each known message. While it waits, the session's
 * thread handles window messages, so scripts may cancel the run, destroy the object or start a
 * nested run; after each wait the run therefore checks whether it may go on. The two threads share
 * only the messages structure, which each holds by a shared pointer, so the reader may outlive the
 * run.
 */
#include "syncrun.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "engine/routineexec.h"
#include "gui/window.h"
#include "objmgr/attachments.h"
#include "shr/watchedprogram.h"
#include "sysfunc/arguments.h"
#include "win/moment.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace services {

namespace {

// The limit of a line counts bytes, those of texts count UTF-16 units. The limit of lines bounds
// the queue between the threads.
constexpr std::size_t longest_line = 16 * 1024, longest_text = 4096, most_lines = 4096;
constexpr std::size_t longest_texts_of_two[]{127, 255};
// Milliseconds. A program has the first to end by itself after it was told to or has announced its
// end; the destructor grants only the second.
constexpr std::uint32_t time_to_end = 10'000, time_to_tidy = 1000;

// What a message brings, in the order in which it stands in the line.
enum class content { nothing, text, two_texts, number, two_numbers, error, end };
struct row {
    int code;
    std::uint16_t slot;  // of the event
    content brings;
};
// Maps a message's code to the object's event and the arguments it needs: code 101 calls event 24
// with two texts. Code 0 also serves lines without a code, so it must stay. Codes without a row
// are ignored.
constexpr row rows[]{
    {0, 28, content::text},          {1, 33, content::text},      {2, 38, content::text},
    {3, 34, content::two_numbers},   {4, 32, content::error},     {101, 24, content::two_texts},
    {102, 46, content::number},      {103, 47, content::nothing}, {104, 26, content::nothing},
    {105, 27, content::nothing},     {106, 25, content::nothing}, {107, 31, content::nothing},
    {108, 37, content::nothing},     {109, 36, content::number},  {110, 23, content::nothing},
    {111, 29, content::two_numbers}, {112, 30, content::end},
};

std::vector<std::string> split(const std::string& line) {
    std::vector<std::string> parts;
    // Empty parts are kept, so places stay fixed: a, tab, tab, b gives "a", "" and "b". The <=
    // yields an empty last part after a closing tab, and one empty part for an empty line.
    for (std::size_t begin = 0, end; begin <= line.size(); begin = end + 1) {
        end = std::min(line.find('\t', begin), line.size());
        parts.push_back(line.substr(begin, end - begin));
    }
    return parts;
}

// The whole text must be a decimal number within 32 bits; "12x", an empty text and 3000000000 give
// nothing.
std::optional<std::int32_t> number_in(const std::string& text) {
    std::int32_t number = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    return read.ec == std::errc() && read.ptr == text.data() + text.size() ? std::optional(number)
                                                                           : std::nullopt;
}

value_record long_value(std::int32_t number) {
    return {static_cast<std::uint32_t>(number), value_word::inline32, type_long};
}
value_record text_value(COB_THIS* session, const std::string& text, std::size_t longest) {
    // Cut after the conversion, so the limit counts UTF-16 units and not the bytes of UTF-8.
    const std::u16string units = win::from_utf8(text).substr(0, longest);
    return {reinterpret_cast<std::uint64_t>(sysfunc::copy_text(session, units)), value_word::heap,
            type_string};
}

// The runs of a session, the innermost last.
struct open_runs {
    std::vector<sync_run*> all;
};

}  // namespace

// The lines that a thread has read and the session has not taken yet. The thread ends with the program, even
// when other processes still hold the pipes. A program that writes faster than the events run has to wait.
struct sync_run::messages {
    // Must be constructed on the session's thread, since the reader posts its wake-up messages to
    // the thread recorded here.
    const std::uint32_t taker = GetCurrentThreadId();
    std::unique_ptr<shr::watched_program> program;
    // Guards lines, is_left, last_error and has_ended. The program is set before the reader starts
    // and is not changed after that, so it needs no lock.
    std::mutex lock;
    std::condition_variable has_room;
    std::deque<std::string> lines;
    bool is_left = false;  // the session takes no more lines
    std::string last_error;
    bool has_ended = false;  // the program has ended, and all its output has been read

    void read() {
        struct part {
            int pipe;
            std::string line;
        } parts[]{{program->pipe(STDOUT_FILENO), {}}, {program->pipe(STDERR_FILENO), {}}};
        int end = program->end_descriptor();
        while (parts[0].pipe >= 0 || parts[1].pipe >= 0) {
            // A finished pipe is -1, and poll skips negative descriptors.
            pollfd waited[]{{parts[0].pipe, POLLIN, 0}, {parts[1].pipe, POLLIN, 0}, {end, POLLIN, 0}};
            if (poll(waited, std::size(waited), -1) < 0 && errno != EINTR) break;
            // Other processes may hold the writing ends open, so the end of the output might never
            // come by itself; shutdown brings it about. Setting end to -1 keeps poll from
            // returning at once for it in each further pass.
            if (waited[2].revents) {
                // Data that has arrived can still be read.
                for (const part& each : parts) shutdown(each.pipe, SHUT_RD);
                end = -1;
            }
            for (std::size_t i = 0; i < std::size(parts); ++i) {
                char bytes[4096];
                const ssize_t length = waited[i].revents ? ::read(parts[i].pipe, bytes, sizeof bytes) : 0;
                if (waited[i].revents && length <= 0) parts[i].pipe = -1;
                for (ssize_t at = 0; at < length; ++at) add(parts[i].line, bytes[at], i == 0);
            }
        }
        // Completes a last line that the program did not end with a line break. If there is none,
        // add() ignores the empty line.
        add(parts[0].line, '\n', true);
        add(parts[1].line, '\n', false);
        (void)program->wait();  // it may go on without output; run() asks for its status
        {
            // Set last, after the final lines are queued and the program has ended, so whoever
            // sees it can rely on both. The message posted afterwards wakes the session to look.
            const std::scoped_lock guard(lock);
            has_ended = true;
        }
        PostThreadMessageW(taker, WM_NULL, 0, 0);
    }

    // A carriage return ends a line, too: programs write their progress so.
    void add(std::string& line, char byte, bool is_message) {
        if (byte != '\n' && byte != '\r') {
            // The rest of an overlong line is dropped up to its end: of 20000 bytes, the first
            // 16384 remain.
            if (line.size() < longest_line) line += byte;
            return;
        }
        // Drops blank lines, and also the second half of a CR LF pair, whose line has already been
        // delivered.
        if (line.empty()) return;
        std::unique_lock guard(lock);
        if (is_message) {
            // When the queue is full, the reader stops here, the pipe fills up and the program's
            // next write blocks. leave() must set is_left to release the reader.
            has_room.wait(guard, [this] { return is_left || lines.size() < most_lines; });
            if (!is_left) lines.push_back(std::move(line));
            // Only the first line in an empty queue needs a wake-up, because run() tests has_news
            // again before it sleeps.
            if (lines.size() == 1) PostThreadMessageW(taker, WM_NULL, 0, 0);
        } else {
            last_error = std::move(line);
        }
        // Needed in every case: the line has been moved from, or is still full because the session
        // has left.
        line.clear();
    }

    std::optional<std::string> take() {
        const std::scoped_lock guard(lock);
        if (lines.empty()) return std::nullopt;
        std::string line = std::move(lines.front());
        lines.pop_front();
        has_room.notify_one();
        return line;
    }
    // The reader still empties the pipes after this but discards the messages, so a program that
    // is ending does not hang on a full pipe.
    void leave() {
        const std::scoped_lock guard(lock);
        is_left = true;
        lines.clear();
        has_room.notify_one();
    }
};

sync_run::sync_run(COB_THIS* session, OB_OBJECT* object)
    : session_(session), object_(session, object), earlier_exception_(session->pending_exception) {
    // The list holds the address of this object, which is why it cannot be copied. Runs must be
    // destroyed in the reverse order of their creation, as the destructor removes the last entry.
    session->attached->get<open_runs>().all.push_back(this);
}

sync_run::~sync_run() {
    session_->attached->get<open_runs>().all.pop_back();
    if (has_started_) {
        // A program that still runs is not needed any more, but may have to tidy up.
        messages_->leave();
        messages_->program->ask_to_end();
        (void)messages_->program->wait(time_to_tidy);
        messages_->program->stop();
    }
}

sync_run* sync_run::of(COB_THIS* session, const OB_OBJECT* object) {
    const std::vector<sync_run*>& all = session->attached->get<open_runs>().all;
    // Searched from the back, since events can nest runs. A run that has not started is skipped,
    // because cancel() needs its program.
    const auto found = std::find_if(all.rbegin(), all.rend(), [&](const sync_run* each) {
        return each->object_ == object && each->has_started_;
    });
    return found == all.rend() ? nullptr : *found;
}

bool sync_run::goes_on() const {
    const OB_OBJECT* const exception = session_->pending_exception;
    // An exception that was already pending when the run was made does not end it; only a
    // different one does.
    return object_ && !has_quit_ && !session_->stop_requested &&
           (!exception || exception == earlier_exception_);
}

void sync_run::cancel() {
    is_cancelled_ = true;
    messages_->program->ask_to_end();
    // The limit of 0 ends the wait for further lines at once. run() then sets a new limit for the
    // program to end.
    end_soon(0);
}

void sync_run::end_soon(std::uint32_t milliseconds) {
    // Here has_ended_ means that a time limit is running, not that the program has ended. The
    // first limit stays: a later call cannot move it unless has_ended_ was reset before.
    if (!std::exchange(has_ended_, true)) ends_at_ = GetTickCount() + milliseconds;
}

// The unsigned difference survives the wrap of the tick count: for a limit of 5, a count of
// 4294967290 gives 4294967285, so it is not over, while 7 gives 2, so it is.
bool sync_run::is_time_over() const { return has_ended_ && GetTickCount() - ends_at_ < UINT32_MAX / 2; }
bool sync_run::has_news() const {
    const std::scoped_lock guard(messages_->lock);
    // The end counts as news, too; run() then finds no line and leaves its loop.
    return !messages_->lines.empty() || messages_->has_ended;
}
bool sync_run::has_program_ended() const {
    const std::scoped_lock guard(messages_->lock);
    return messages_->has_ended;
}

// Waiting messages are handled first, or many lines would delay the user's clicks.
void sync_run::wait_until(bool (sync_run::*is_over)() const) {
    struct waiting {
        const sync_run* run;
        bool (sync_run::*is_over)() const;
        win::moment begun = win::now();
    } wait{this, is_over};
    // The timer has the time limit checked, since a program that was told to end may not do it.
    const std::uintptr_t timer = SetTimer(nullptr, 0, 500, nullptr);
    has_quit_ = !gui::run_messages_until(
        [](void* argument) {
            const auto& it = *static_cast<waiting*>(argument);
            // Tested before the message queue, so a run that must end does not wait until the
            // queue is empty.
            if (!it.run->goes_on()) return true;
            const win::earlier_messages earlier(it.begun);
            MSG next;
            return !PeekMessageW(&next, nullptr, 0, 0, PM_NOREMOVE) &&
                   ((it.run->*it.is_over)() || it.run->is_time_over());
        },
        &wait);
    KillTimer(nullptr, timer);
}

bool sync_run::runs_again(std::uint32_t pause) {
    if (wants_another_ && !is_cancelled_ && goes_on() && pause) {
        // Reset first, since end_soon would otherwise keep the limit of the finished run.
        has_ended_ = false;
        end_soon(pause);
        wait_until(&sync_run::is_time_over);
    }
    // Tested again, because scripts that ran during the pause may have cancelled the run or
    // destroyed the object.
    return wants_another_ && !is_cancelled_ && goes_on();
}

int sync_run::run(const request& wanted) {
    messages_ = std::make_shared<messages>();
    shr::program_request program;
    program.words = wanted.words;
    program.environment = wanted.environment;
    program.pipes = {STDOUT_FILENO, STDERR_FILENO};
    messages_->program = shr::watched_program::start(program);
    has_started_ = messages_->program != nullptr;
    if (!has_started_) return -1;
    // The thread holds its own share of the messages, so they live until it is done, even if this
    // run is destroyed earlier.
    std::thread([held = messages_] { held->read(); }).detach();

    for (;;) {
        wait_until(&sync_run::has_news);
        if (!goes_on() || is_time_over()) break;
        const std::optional<std::string> line = messages_->take();
        // News without a line means that the program has ended and the queue is empty.
        if (!line) break;
        take(*line);
    }
    // Must come before the wait below: a reader blocked on a full queue would never report the
    // program's end.
    messages_->leave();
    if (has_ended_ && !is_cancelled_) messages_->program->ask_to_end();
    // Replaces the limit that ended the loop, so the program gets its full ten seconds from now,
    // also after a cancellation.
    has_ended_ = false;
    end_soon(time_to_end);
    if (goes_on()) wait_until(&sync_run::has_program_ended);
    if (!goes_on()) return -1;
    // Stopped by force when the time is up, so that the wait on the next line can return.
    if (is_time_over()) messages_->program->stop();
    const std::optional<shr::program_end> end = messages_->program->wait();
    // A program that did not exit by itself has no code of its own. What its message 112 told
    // counts instead, or -1 without one.
    const int status = end->how == shr::program_end::reason::exited ? end->code : told_status_;
    // The last line of the error output is only a substitute, for a failure that no message 4 has
    // explained.
    if (status && error_.empty()) {
        const std::scoped_lock guard(messages_->lock);
        error_ = win::from_utf8(messages_->last_error);
    }
    return status;
}

void sync_run::take(const std::string& line) {
    // Treats the line as a plain text first. "@101", tab, "customers", tab, "reading" becomes 101
    // and two texts, whereas "@home" has no number after the sign and stays a text of message 0.
    std::vector<std::string> parts{"0", line};
    if (line.starts_with('@') && number_in(split(line)[0].substr(1))) {
        parts = split(line);
        parts[0].erase(0, 1);
    }
    const auto found = std::ranges::find(rows, number_in(parts[0]).value_or(-1), &row::code);
    if (found == std::end(rows)) return;
    std::vector<value_record> arguments;
    const auto add_text = [&](std::size_t place, std::size_t longest) {
        if (place < parts.size()) arguments.push_back(text_value(session_, parts[place], longest));
    };
    const auto add_number = [&](std::size_t place) {
        if (const auto number = place < parts.size() ? number_in(parts[place]) : std::nullopt)
            arguments.push_back(long_value(*number));
    };
    // The number of arguments that the event needs, set together with the last one added. Surplus
    // parts of the line are ignored.
    std::size_t wanted = 0;
    switch (found->brings) {
        case content::nothing: break;
        case content::error:
            error_ = win::from_utf8(parts.size() > 1 ? parts[1] : std::string());
            [[fallthrough]];
        case content::text: add_text(wanted = 1, longest_text); break;
        case content::two_texts:
            add_text(1, longest_texts_of_two[0]);
            add_text(wanted = 2, longest_texts_of_two[1]);
            break;
        case content::end:
        case content::number: add_number(wanted = 1); break;
        case content::two_numbers: add_number(1), add_number(wanted = 2); break;
    }
    // A message with too few parts is ignored.
    if (arguments.size() != wanted) {
        // These values never reach an event, so their texts have to be released here.
        for (value_record& each : arguments) rtDataFree(session_, &each);
        return;
    }
    // The event of message 112 gets a reference to this number as its second argument; a script
    // sets it to other than 0 to ask for another run. If no reference can be made, it stays 0.
    value_record again = long_value(0), reference{};
    const bool is_end = found->brings == content::end;
    if (is_end) {
        told_status_ = static_cast<std::int32_t>(arguments[0].bits);
        const rt_reference to{0, &again};
        if (rtReferenceArgCreate(session_, &reference, &to)) arguments.push_back(reference);
    }
    const rt_call_target target{0, object_, target_object, 0};
    rtRoutineExec(session_, &target, arguments.data(), static_cast<std::uint16_t>(arguments.size()),
                  found->slot, 1, 1);
    rtReturnValFree(session_);
    if (!is_end) return;
    wants_another_ = static_cast<std::int32_t>(again.bits) != 0;
    // The program has said that it is finishing. Its further lines are still taken, but only until
    // this limit is over.
    end_soon(time_to_end);
}

}  // namespace services
