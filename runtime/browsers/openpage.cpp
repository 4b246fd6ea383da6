/*
 * Connects a web page in the browser engine with the script object that shows it. The engine's
 * callback merely posts a message to a hidden window; on the thread of that window the queued
 * events are then fetched, given to the view and fired as scripts of the object. Requests such as
 * making a PDF are answered by an event too, so the code runs a nested message loop until the
 * answer is there. Scripts and nested loops can end the page, hence the repeated checks for an end
 * and the shared pointers held meanwhile.
 */
#include "openpage.h"

#include "desktop/printers.h"
#include "draw/printjob.h"
#include "engine/routineexec.h"
#include "objmgr/callscopes.h"
#include "sysfunc/arguments.h"
#include "systemtypes/controls.h"
#include "win/message.h"
#include "win/replacement.h"
#include "win/sync.h"

namespace browsers {

namespace {

using field = system_type::webbrowser::field;
using slot = system_type::webbrowser::slot;

constexpr std::uint32_t something_told = WM_APP;
constexpr int hundredths = 2540;  // hundredths of a millimetre in an inch
// Both are in milliseconds: a question is given up after 30 seconds, and a timer prompts a look at
// the state twice a second.
constexpr std::uint32_t longest_wait = 30000, next_look = 500;

// Joins several lambdas into one object with an overloaded call operator, so that std::visit picks
// the lambda by the type of the event.
template <class... Types>
struct cases : Types... {
    using Types::operator()...;
};
template <class... Types>
cases(Types...) -> cases<Types...>;

}  // namespace

value_record open_page::argument(bool is_true) const { return {is_true, value_word::inline16, type_boolean}; }
// Just the low 16 bits are kept, so -1 travels as 65535 in a type_int.
value_record open_page::argument(int number) const {
    return {static_cast<std::uint16_t>(number), value_word::inline16, type_int};
}
value_record open_page::argument(std::int64_t number) const {
    std::int64_t* const cell = ob_alloc_longlong(session_);
    // Without a cell the value carries a null address, and nothing is written.
    if (cell) *cell = number;
    return {reinterpret_cast<std::uint64_t>(cell), value_word::heap, type_longlong};
}
value_record open_page::argument(const std::u16string& text) const {
    return {reinterpret_cast<std::uint64_t>(sysfunc::copy_text(session_, text)), value_word::heap,
            type_string};
}

// Gives null when the engine, the window or the page can't be had. A window already made is then
// destroyed by the destructor of the half-made object.
std::shared_ptr<open_page> open_page::open(COB_THIS* session, OB_OBJECT* object) {
    browser::engine* const with = engine();
    if (!with) return nullptr;
    // A window class can be registered under one name just once in a module, so the result of the
    // first attempt is kept for later pages.
    static const bool known = [] {
        WNDCLASSW described{};
        described.lpfnWndProc = take_message;
        described.lpszClassName = u"messages of a web page";
        return RegisterClassW(&described) != 0;
    }();
    std::shared_ptr<open_page> made(new open_page(session, object));
    if (known)
        made->messages_ = CreateWindowExW(0, u"messages of a web page", u"", 0, 0, 0, 0, 0, HWND_MESSAGE,
                                          nullptr, nullptr, nullptr);
    if (!made->messages_) return nullptr;
    // The pointer must be in place before the engine opens the page, since take_message leaves the
    // message to the default procedure while it finds none.
    SetWindowLongPtrW(made->messages_, GWLP_USERDATA, reinterpret_cast<std::intptr_t>(made.get()));
    // The callback captures the window and not the page, so a late call after the end of the page
    // touches no freed object; the post then simply fails.
    made->page_ = with->open([window = made->messages_] { PostMessageW(window, something_told, 0, 0); });
    if (!made->page_) return nullptr;
    made->take_settings();
    return made;
}

open_page::~open_page() { end(); }

// May run more than once: the handle is cleared before the window is destroyed. Windows lets only
// the thread that made a window destroy it, so this must run on that thread.
void open_page::end() {
    object_ = nullptr;
    view_ = nullptr;
    if (messages_) DestroyWindow(std::exchange(messages_, nullptr));
}

LRESULT open_page::take_message(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    auto* const found = reinterpret_cast<open_page*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    if (message != something_told || !found) return DefWindowProcW(window, message, wparam, lparam);
    // A script may drop the last other reference to the page, so one is held until its events are
    // done. Once destruction has begun, lock() gives null and the message is ignored.
    const std::shared_ptr<open_page> held = found->weak_from_this().lock();
    if (held) held->take_events();
    return 0;
}

// While the script of one event waits, the posted message delivers the next events, in their order.
void open_page::take_events() {
    // Cleared first, so that a nested loop started by a script below can get a message of its own.
    has_message_ = false;
    std::ranges::move(page_->take_events(), std::back_inserter(events_));
    while (!events_.empty() && !has_ended()) {
        // The event leaves the queue before its script runs, because that script can bring about
        // another call of this method. With A, B and C queued, A is taken and a message posted; if
        // A's script waits, that message delivers B and C, and the outer loop then finds the queue
        // empty.
        const browser::event next = std::move(events_.front());
        events_.pop_front();
        if (!events_.empty() && !std::exchange(has_message_, true))
            PostMessageW(messages_, something_told, 0, 0);
        tell(next);
    }
}

void open_page::take(const gui::input& what) {
    if (what.kind == gui::input_kind::button_down || what.kind == gui::input_kind::key_down)
        refuses_to_print_ = false;
    page_->take(what);
}

void open_page::take_settings() {
    // Both fields forbid something when they are not 0, so fields of 0 allow new windows and the
    // menu.
    page_->set({.refuses_windows = ob_get_int_field(session_, object_, field::newwindows) != 0,
                .has_menu = ob_get_int_field(session_, object_, field::contextmenu) == 0,
                .refuses_files = session_->service_flags != 0});
}

void open_page::load_first() {
    const auto* const address =
        static_cast<const char16_t*>(ob_get_ptr_field(session_, object_, field::firstaddress));
    // The exchange comes first in the condition, so even an empty address uses up the one attempt.
    if (std::exchange(has_loaded_first_, true) || !address || !*address) return;
    // A failure fires the event "loadfailed".
    (void)page_->navigate(address);
}

// True just when the script ran and returned a value, neither void nor null, whose low 16 bits are
// 0. A script that did not run therefore counts as false.
bool open_page::run_script(std::uint16_t which, std::span<value_record> arguments) {
    const objmgr::object_in_use object(session_, object_);
    const rt_call_target target{0, object_, target_object, 0};
    const auto count = static_cast<std::uint32_t>(arguments.size());
    const bool has_run =
        rtRoutineExec(session_, &target, arguments.data(), count, which, 1, 0) == routine_ran;
    const expr_stack_slot* const result = has_run ? rtReturnValGet(session_) : nullptr;
    // The result must be judged before rtReturnValFree gives it up.
    const bool is_zero = result && result->value.type != type_void && !result->value.is_null() &&
                         static_cast<std::uint16_t>(result->value.bits) == 0;
    rtReturnValFree(session_);
    return is_zero;
}

void open_page::tell(const browser::event& event) {
    // An event that needs a text does not fire when the text is empty.
    const cases told{
        [this](const browser::address_changed& each) {
            if (!each.address.empty()) fire(slot::addresschanged, each.address);
        },
        [this](const browser::load_started&) { fire(slot::loadstarted); },
        [this](const browser::history_changed& each) {
            fire(slot::historychanged, each.can_go_back, each.can_go_forward);
        },
        [this](const browser::load_progress& each) { fire(slot::loadprogress, each.percent); },
        [this](const browser::load_failed& each) {
            if (!each.reason.empty() && !each.address.empty())
                fire(slot::loadfailed, each.code, each.reason, each.address);
        },
        [this](const browser::title_changed& each) {
            // The title is kept even when empty, as it later names the print jobs.
            title_ = each.title;
            if (!each.title.empty()) fire(slot::titlechanged, each.title);
        },
        [this](const browser::page_call& each) { fire(slot::pagecalls, each.name, each.text); },
        [this](const browser::window_wanted& each) {
            if (!each.address.empty()) fire(slot::newwindow, each.address, each.by_user);
        },
        [this](const browser::download_started& each) { fire(slot::downloadstarted, each.id, each.file); },
        [this](const browser::download_progress& each) {
            fire(slot::downloadprogress, each.id, each.received, each.total, each.bytes_per_second,
                 static_cast<int>(each.state));
        },
        // A wrong certificate is accepted only when the script of the event says so.
        [this](const browser::certificate_fault& each) {
            const bool is_whole = !each.address.empty() && !each.error.empty() && !each.explanation.empty();
            const bool goes_on =
                is_whole && fire(slot::certificateerror, each.address, each.error, each.explanation);
            // The engine gets an answer in each case, also when a text is missing and no script
            // was asked. The page is still there if the script ended this object, because end()
            // leaves page_ alone.
            page_->accept_certificate(each.number, goes_on);
        },
        [this](const browser::answer& each) { answers_.push_back(each); },
        [this](const browser::print_wanted&) { print_for_page(); },
        [](const auto&) {},  // the other events are for the page_view alone
    };
    // The view sees the event before the scripts do. It may end the page, so the check comes after
    // it.
    if (view_) view_->take(event);
    if (!has_ended()) std::visit(told, event);
}

// Runs messages until the answer to this question arrives, the page ends or the time is up. Other
// events, and their scripts, go on meanwhile. Without an answer the result is timed_out, also when
// the page has ended.
browser::answer open_page::wait_for(int question) {
    const std::shared_ptr<open_page> held = shared_from_this();
    struct waiting {
        open_page& page;
        int question;
        std::uint32_t begun = GetTickCount();
        auto found() const { return std::ranges::find(page.answers_, question, &browser::answer::question); }
        bool is_over() const {
            // The unsigned difference stays right when the tick count wraps: begun at 4294967000
            // and now at 704 gives 1000 ms.
            return page.has_ended() || found() != page.answers_.end() ||
                   GetTickCount() - begun > longest_wait;
        }
    } wait{*this, question};
    // The timer's messages wake the loop, so that the time limit is noticed even when nothing else
    // arrives.
    const std::uintptr_t timer = SetTimer(nullptr, 0, next_look, nullptr);
    // The outer message loop handles a quit.
    (void)gui::run_messages_until([](void* it) { return static_cast<const waiting*>(it)->is_over(); }, &wait);
    KillTimer(nullptr, timer);
    const auto found = wait.found();
    if (found == answers_.end()) return {question, browser::outcome::timed_out, {}, {}};
    browser::answer result = std::move(*found);
    answers_.erase(found);
    return result;
}

browser::answer open_page::make_pdf(const gui::printer_choice& choice, const draw::print_job& job) {
    return wait_for(page_->ask_pdf({job.page_size(), choice.first_page, choice.last_page}));
}

// The choice is taken by value because it is changed here, while the path may point into the
// caller's own settings; clearing the file name there would destroy the path.
browser::outcome open_page::save_pdf(std::u16string_view path, gui::printer_choice choice) {
    choice.settings.units = hundredths;
    choice.settings.file.clear();
    // Takes whatever the job writes, since the job is opened just for its page size. It is
    // declared before the job and so outlives it.
    std::string nothing;
    choice.settings.bytes = &nothing;
    const auto job = draw::print_job::open(title_, choice.settings);  // tells the size of the paper
    if (!job) return browser::outcome::failed;
    const browser::answer made = make_pdf(choice, *job);
    if (made.result != browser::outcome::done) return made.result;
    return win::save_file(path, made.bytes) ? browser::outcome::done : browser::outcome::failed;
}

// A page may ask for printing again and again. After a refusal, the user is asked only when the page has been
// used since.
void open_page::print_for_page() {
    // While a print is under way, its nested message loops can deliver further requests, and
    // prints_ turns these away. Any outcome but done counts as a refusal, a failed job included.
    if (!prints_ && !refuses_to_print_) refuses_to_print_ = print() != browser::outcome::done;
}

browser::outcome open_page::print() {
    // Keeps the page alive through the dialog and the waiting, so that prints_ can still be reset
    // afterwards.
    const std::shared_ptr<open_page> held = shared_from_this();
    prints_ = true;
    const browser::outcome result = choose_and_print();
    prints_ = false;
    return result;
}

browser::outcome open_page::choose_and_print() {
    gui::printer_choice choice;
    // The page can end while the dialog is open, so this is checked before its settings are used.
    if (!desktop::choose_printer(session_, true, choice) || has_ended()) return browser::outcome::failed;
    if (!choice.settings.file.empty()) return save_pdf(choice.settings.file, choice);
    // With 2540 units to the inch, sizes are in hundredths of a millimetre: an A4 page is 21000 by
    // 29700.
    choice.settings.units = hundredths;
    const auto job = draw::print_job::open(title_, choice.settings);
    if (!job) return browser::outcome::failed;
    const browser::answer made = make_pdf(choice, *job);
    if (made.result != browser::outcome::done) return made.result;
    // The job is closed only after the bytes were sent, and printing counts as done only when both
    // succeed.
    const bool is_printed = job->send(std::as_bytes(std::span(made.bytes)), true) && job->close();
    return is_printed ? browser::outcome::done : browser::outcome::failed;
}

}  // namespace browsers
