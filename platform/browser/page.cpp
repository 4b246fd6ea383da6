#include "page.h"

#include <algorithm>

#include "addresses.h"
#include "program.h"
#include "shr/base64.h"
#include "shr/fileaddress.h"
#include "win/utf8.h"

namespace browser {

namespace {

using win::from_utf8;
using win::to_utf8;

// Runs first in each frame, and tells whether the frame has used a key that may be for the window. In the top
// frame it also makes `orvant(name, text)` and `print()` call the program, and keeps pages from moving or
// resizing their window, which is the control. A form whose answer would open a window is answered in this
// one: that window is never opened, and the form's data would be lost.
constexpr char first_script[] = R"((() => {
    const tell = window.orvantCall;
    delete window.orvantCall;
    addEventListener('keydown', event => {
        if (!event.isTrusted || !(event.altKey || event.key === 'F10')) return;
        const leads = document.querySelector(`[accesskey=${JSON.stringify(event.key)} i]`) !== null;
        setTimeout(() => tell(JSON.stringify({key: event.code, used: leads || event.defaultPrevented})));
    }, true);
    if (window !== window.top) return;
    window.orvant = (name, text) => tell(JSON.stringify([String(name ?? ''), String(text ?? '')]));
    window.print = () => tell('[]');
    window.moveBy = window.moveTo = window.resizeBy = window.resizeTo = () => {};
    addEventListener('fullscreenchange', () => tell(document.fullscreenElement ? '[true]' : '[false]'), true);
    const stay = form => {
        const target = form?.target;
        if (target && !['_self', '_top', '_parent'].includes(target) && !window.frames[target]) form.target = '_self';
    };
    addEventListener('submit', event => stay(event.target), true);
    const submit = HTMLFormElement.prototype.submit;
    HTMLFormElement.prototype.submit = function () { stay(this); submit.call(this); };
})())";

// Reads name and text of the failure from the engine's own page for it.
constexpr char failure_told[] =
    "typeof loadTimeDataRaw === 'object' ? [loadTimeDataRaw.errorCode ?? '', "
    "document.querySelector('h1')?.innerText ?? ''] : []";

constexpr int failed = -2;  // the number of failures that have none of their own

std::string text_of(const json& of, const char* name) {
    const auto found = of.find(name);
    return found != of.end() && found->is_string() ? found->get<std::string>() : std::string();
}

}  // namespace

void remote_page::call(const char* method, const json& parameters, protocol::taker answered) {
    if (answered)  // keeps the page until the answer, though it may be closed before
        answered = [held = shared_from_this(), then = std::move(answered)](const json* result) {
            then(result);
        };
    program_.call(session_, method, parameters, std::move(answered));
}

void remote_page::when_open(std::function<void()> call) {
    if (state_ == state::open) return call();
    later_.push_back(std::move(call));
    if (std::exchange(state_, state::opening) == state::none) program_.open(shared_from_this());
}

void remote_page::attached(const std::string& session, const std::string& target) {
    session_ = session;
    target_ = frame_ = target;
    for (const char* domain : {"Page.enable", "Runtime.enable", "Inspector.enable", "Security.enable"})
        call(domain);
    call("Security.setOverrideCertificateErrors", {{"override", true}});
    call("Runtime.addBinding", {{"name", "orvantCall"}});
    // The script also runs in the document with which the first window begins, which may be loaded already.
    call("Page.addScriptToEvaluateOnNewDocument", {{"source", first_script}, {"runImmediately", true}});
    call("Page.setInterceptFileChooserDialog", {{"enabled", true}});
    call("Runtime.runIfWaitingForDebugger");
    if (window_) got_window(window_);
}

void remote_page::got_window(std::uint32_t window) {
    window_ = window;
    if (session_.empty()) return;
    // The first document must have been loaded, or its end would count as that of the next one.
    call("Runtime.evaluate",
         {{"expression",
           "new Promise(go => document.readyState === 'complete' ? go() : "
           "addEventListener('load', () => setTimeout(go)))"},
          {"awaitPromise", true}},
         [this](const json*) { begin(); });
}

void remote_page::begin() {
    if (!window_ || state_ == state::open) return;
    state_ = state::open;
    if (!place_.empty()) program_.screen()->place(window_, place_);
    for (const auto& each : std::exchange(later_, {})) each();
}

void remote_page::lost(const char16_t* reason) {
    session_.clear();
    window_ = 0;
    state_ = state::none;
    is_used_ = has_own_history_ = has_dialog_ = is_leaving_ = has_crashed_ = is_full_screen_ = may_ask_ =
        false;
    tell_history(false, false);
    wanted_.clear();
    told_address_.clear();
    later_.clear();
    forget_document(questions_);
    progress_ = 0;
    told_->forget(0);
    fail(reason);
}

void remote_page::close() {
    if (!target_.empty() && state_ == state::open)
        program_.call({}, "Target.closeTarget", {{"targetId", target_}}, {});
}

void remote_page::evaluate(const std::string& expression, std::function<void(const json&)> answered) {
    call("Runtime.evaluate", {{"expression", expression}, {"returnByValue", true}},
         for_value(std::move(answered)));
}

void remote_page::navigate(const std::string& address) {
    constexpr std::string_view script = "javascript:";
    if (address.starts_with(script))
        return when_read([this, code = shr::without_escapes(
                                    std::string_view(address).substr(script.size()))] { run_script(code); });
    address_ = address;
    when_open([this, address, asked = questions_] {
        is_used_ = is_leaving_ = true;
        forget_document(asked);
        leave([this, address] {
            call("Page.navigate", {{"url", address}}, [this, address](const json* result) {
                is_leaving_ = false;
                if (!is_loading()) tell_read();
                // For all other failures the engine shows a page, which tells more.
                if (!result)
                    told_->tell(load_failed{number_of_failure("ERR_INVALID_URL"), u"The address is not valid",
                                            from_utf8(address)});
            });
        });
    });
}

// Leaves the page between two scripts: the engine crashes when a page goes while its script opens a window. A
// script that takes too long is ended, and a page that has crashed does not answer.
void remote_page::leave(std::function<void()> then) {
    constexpr std::chrono::milliseconds moment(300), longest(1000);
    wanted_.clear();
    const auto waits = std::make_shared<bool>(true);
    const auto go = [this, waits, then = std::move(then), stops = stops_] {
        if (std::exchange(*waits, false) && stops == stops_) then();
    };
    if (has_crashed_) return go();
    if (has_dialog_) call("Page.handleJavaScriptDialog", {{"accept", false}});
    call("Page.getLayoutMetrics", json::object(), [go](const json*) { go(); });
    program_.after(moment, [held = shared_from_this(), waits] {
        if (*waits) held->call("Runtime.terminateExecution");
    });
    program_.after(longest, [held = shared_from_this(), go] { go(); });
}

// Runs a call when the document has been read.
void remote_page::when_read(std::function<void()> call) {
    when_open([this, call = std::move(call)] {
        if (!is_leaving_ && !is_loading()) return call();
        when_read_.push_back(call);
    });
}

void remote_page::tell_read() {
    for (const auto& each : std::exchange(when_read_, {})) each();
}

void remote_page::run_script(const std::string& code) {
    is_used_ = true;
    note_work();
    call("Runtime.evaluate", {{"expression", code}, {"userGesture", true}}, [this](const json* result) {
        const auto fault = result ? result->find("exceptionDetails") : json::const_iterator();
        if (!result || fault == result->end()) return;
        const auto thrown = fault->find("exception");
        std::string text = thrown == fault->end() ? std::string() : text_of(*thrown, "description");
        if (text.empty()) text = text_of(*fault, "text");
        fail(from_utf8(text));
    });
}

void remote_page::go(int steps) {
    if (state_ == state::none) return;
    when_open([this, steps] {
        if (!has_own_history_) return;
        call("Page.getNavigationHistory", json::object(), [this, steps](const json* result) {
            const int place = result ? result->at("currentIndex").get<int>() + steps : -1;
            if (place < 0 || place >= static_cast<int>(result->at("entries").size())) return;
            leave([this, entry = result->at("entries").at(static_cast<std::size_t>(place)).at("id")] {
                call("Page.navigateToHistoryEntry", {{"entryId", entry}});
            });
        });
    });
}

void remote_page::reload() {
    if (state_ == state::none && !address_.empty()) return navigate(address_);
    when_open([this] { leave([this] { call("Page.reload"); }); });
}

void remote_page::stop() {
    when_open([this] {
        ++stops_;
        wanted_.clear();
        call("Page.stopLoading");
        if (std::exchange(is_leaving_, false) && !is_loading()) tell_read();
    });
}

void remote_page::accept_certificate(std::int64_t number, bool accept) {
    call("Security.handleCertificateError",
         {{"eventId", number}, {"action", accept ? "continue" : "cancel"}});
    if (!accept && fault_.number == number)
        told_->tell(
            load_failed{number_of_failure(to_utf8(fault_.error)), fault_.explanation, fault_.address});
}

void remote_page::tell_answer(answer found) {
    if (questions_.erase(found.question)) told_->tell(std::move(found));
}

// Called when the document goes: its questions fail, since no answer can come any more.
void remote_page::forget_document(std::set<int> questions) {
    when_read_.clear();
    for (const int each : questions) tell_answer({each, outcome::failed, {}, {}});
}

// Asks the document when it has been read. The empty one with which a window begins is not asked.
void remote_page::ask_document(int question, std::function<void()> ask) {
    questions_.insert(question);
    const auto fail = [this, question] { tell_answer({question, outcome::failed, {}, {}}); };
    if (state_ == state::none) return fail();
    when_read([this, fail, ask = std::move(ask)] { told_address_.empty() ? fail() : ask(); });
}

void remote_page::answer_source(int question) {
    ask_document(question, [this, question] {
        constexpr char whole[] =
            "(document.doctype ? new XMLSerializer().serializeToString(document.doctype) + '\\n' : '') + "
            "document.documentElement.outerHTML";
        evaluate(whole, [this, question](const json& value) {
            const bool is_there = value.is_string();
            tell_answer({question,
                         is_there ? outcome::done : outcome::failed,
                         is_there ? from_utf8(value.get<std::string>()) : std::u16string(),
                         {}});
        });
    });
}

void remote_page::answer_pdf(int question, const paper& sheet) {
    ask_document(question, [this, question, sheet] {
        const auto tell = [this, question](const json* data) {
            const auto bytes =
                data && data->is_string() ? shr::from_base64(data->get<std::string>()) : std::nullopt;
            tell_answer(
                {question, bytes ? outcome::done : outcome::failed, {}, bytes.value_or(std::string())});
        };
        evaluate("document.contentType", [this, sheet, tell](const json& type) {
            // Printing would include the engine's controls around the document, so its file is taken.
            if (type == "application/pdf")
                return call("Page.getResourceContent", {{"frameId", frame_}, {"url", address_}},
                            [tell](const json* result) { tell(result ? &result->at("content") : nullptr); });
            constexpr double inch = 2540;
            json wanted{{"printBackground", true},
                        {"paperWidth", sheet.area.width / inch},
                        {"paperHeight", sheet.area.height / inch}};
            if (sheet.first_page > 1 || sheet.last_page)
                wanted["pageRanges"] = std::to_string(sheet.first_page) + "-" +
                                       (sheet.last_page ? std::to_string(sheet.last_page) : std::string());
            call("Page.printToPDF", wanted,
                 [tell](const json* result) { tell(result ? &result->at("data") : nullptr); });
        });
    });
}

void remote_page::call_extension(const char* function, const std::string& more,
                                 std::function<void(const json&)> answered) {
    program_.call({}, "Browser.getWindowForTarget", {{"targetId", target_}},
                  [held = shared_from_this(), function, more, answered](const json* result) {
                      if (!result) return;
                      const std::string window = std::to_string(result->at("windowId").get<std::int64_t>());
                      held->program_.call_extension(function + ("(" + window) + more + ")", answered);
                  });
}

void remote_page::zoom() {
    constexpr double usual = 100;
    when_open(
        [this] { call_extension("zoom", "," + std::to_string(told_->zoomed / usual), [](const json&) {}); });
}

// The engine's events about this page.

void remote_page::take(const std::string& method, const json& what) {
    struct row {
        std::string_view method;
        void (remote_page::*taker)(const json&);
    };
    constexpr row rows[]{{"Page.frameStartedLoading", &remote_page::started},
                         {"Page.frameStoppedLoading", &remote_page::stopped},
                         {"Page.frameAttached", &remote_page::frame_comes},
                         {"Page.frameDetached", &remote_page::frame_goes},
                         {"Page.frameNavigated", &remote_page::navigated},
                         {"Page.navigatedWithinDocument", &remote_page::moved_within},
                         {"Page.domContentEventFired", &remote_page::read},
                         {"Page.windowOpen", &remote_page::opens_window},
                         {"Page.frameRequestedNavigation", &remote_page::asks_for_navigation},
                         {"Page.fileChooserOpened", &remote_page::wants_files},
                         {"Page.javascriptDialogOpening", &remote_page::dialog_opens},
                         {"Page.javascriptDialogClosed", &remote_page::dialog_closes},
                         {"Runtime.executionContextCreated", &remote_page::can_run_scripts},
                         {"Runtime.bindingCalled", &remote_page::take_call},
                         {"Security.certificateError", &remote_page::certificate_is_wrong},
                         {"Inspector.targetCrashed", &remote_page::crashed}};
    const auto found = std::ranges::find(rows, method, &row::method);
    if (found == std::end(rows)) return;
    // Ignores events of the first, empty document, but notes its context: scripts may run there.
    if (is_used_ || found->taker == &remote_page::can_run_scripts) (this->*found->taker)(what);
}

void remote_page::progress(int percent) {
    if (percent != begun && percent <= progress_) return;
    progress_ = percent;
    told_->tell(load_progress{percent});
}

void remote_page::started(const json& what) {
    if (text_of(what, "frameId") != frame_) return;
    ++loads_;
    told_->tell(load_started{});
    progress(begun);
}

void remote_page::stopped(const json& what) {
    if (text_of(what, "frameId") != frame_ || !progress_) return;
    ask_history();  // earlier, the engine may still give the place of the page that was left
    if (has_failed_) return end_loading();
    // Programs read the title when the page is complete, and the window often still has the previous one.
    evaluate("document.title", [this, load = loads_](const json& own) {
        if (load != loads_) return;
        if (own.is_string() && own != "" && !is_address(own)) take_title(own);
        end_loading();
    });
}

void remote_page::end_loading() {
    progress(done);
    if (told_->zoomed != 100) zoom();  // the call in `navigated` may have come too early
    take_title(next_title_);
    tell_read();
}

// Frames of another server mostly have their own process, whose frames are not told here.
void remote_page::frame_comes(const json& what) {
    if (has_frame(text_of(what, "parentFrameId"))) own_frames_.insert(text_of(what, "frameId"));
}

void remote_page::frame_navigated(const json& frame) {
    const std::string address = text_of(frame, "url");
    const bool is_own = has_frame(text_of(frame, "parentId")) &&
                        (address.starts_with("about:") || is_same_server(address_, address));
    if (is_own)
        own_frames_.insert(text_of(frame, "id"));
    else
        own_frames_.erase(text_of(frame, "id"));
}

void remote_page::navigated(const json& what) {
    const json& frame = what.at("frame");
    if (frame.contains("parentId")) return frame_navigated(frame);
    frame_ = text_of(frame, "id");
    own_frames_.clear();
    has_crashed_ = has_dialog_ = is_full_screen_ = may_ask_ = false;
    wanted_.clear();
    const std::string failed = text_of(frame, "unreachableUrl");
    has_failed_ = !failed.empty();
    const std::string address =
        failed.empty() ? text_of(frame, "url") + text_of(frame, "urlFragment") : failed;
    if (address == first_address()) return;
    progress(answered);
    if (std::exchange(address_, address) != address || told_address_ != address)
        told_->tell(address_changed{from_utf8(told_address_ = address)});
    if (has_failed_) tell_failure(failed);
    if (told_->zoomed != 100) zoom();
}

void remote_page::moved_within(const json& what) {
    if (text_of(what, "frameId") != frame_) return;
    told_address_ = address_ = text_of(what, "url");
    told_->tell(address_changed{from_utf8(address_)});
    ask_history();
}

void remote_page::fail(const std::u16string& reason) {
    told_->tell(load_failed{failed, reason, from_utf8(address_.empty() ? "about:blank" : address_)});
}

void remote_page::tell_failure(const std::string& address) {
    when_read([this, address] {
        evaluate(failure_told, [this, address](const json& told) {
            // Behind the question for a password the engine shows a page without any text.
            if (told.is_array() && told.empty()) return (void)(has_dialog_ = true);
            std::string name, reason;
            if (told.is_array() && told.size() == 2)
                name = told[0].get<std::string>(), reason = told[1].get<std::string>();
            // The engine replaces this name when it has found the cause.
            if (name.starts_with("DNS_PROBE_")) name = "ERR_NAME_NOT_RESOLVED";
            reason += (reason.empty() || name.empty() ? "" : ": ") + name;
            told_->tell(load_failed{number_of_failure(name),
                                    reason.empty() ? u"The page can't be loaded" : from_utf8(reason),
                                    from_utf8(address)});
        });
    });
}

// Reads the history, without the empty document with which the window began.
void remote_page::ask_history() {
    if (!std::exchange(has_own_history_, true)) call("Page.resetNavigationHistory");
    call("Page.getNavigationHistory", json::object(), [this](const json* result) {
        if (!result) return;
        const int place = result->at("currentIndex").get<int>();
        tell_history(place > 0, place + 1 < static_cast<int>(result->at("entries").size()));
    });
}

void remote_page::tell_history(bool back, bool forward) {
    const bool had_back = told_->can_go_back.exchange(back),
               had_forward = told_->can_go_forward.exchange(forward);
    if (had_back != back || had_forward != forward) told_->tell(history_changed{back, forward});
}

void remote_page::read(const json&) {
    progress(read_whole);
    tell_read();
}

// Whether the title is a part of the address, which the engine shows until the page has a title.
bool remote_page::is_address(const std::string& title) const {
    return address_.find("://" + title) != address_.npos || address_ == title;
}

void remote_page::take_title(const std::string& title) {
    next_title_ = title;
    if (!is_address(title)) return tell_title();
    if (progress_ == done)
        evaluate("document.title", [this](const json& own) {
            if (own == "") tell_title();
        });
}

void remote_page::tell_title() {
    if (is_used_ && next_title_ != first_title() && std::exchange(title_, next_title_) != next_title_)
        told_->tell(title_changed{from_utf8(title_)});
}

void remote_page::want_window(const std::string& wanted, bool by_user) {
    const std::string address = wanted.empty() ? "about:blank" : wanted;
    const bool is_empty = address.starts_with("about:blank"),
               is_letter = by_user && address.starts_with("mailto:");
    if (!is_empty && !is_letter && !may_open(address_, address)) return;
    told_->tell(window_wanted{from_utf8(address), by_user});
    if (settings_.refuses_windows || is_leaving_ || is_empty) return;
    // A frame of another server must not replace the page on which the user is working.
    if (!by_user && !is_same_server(address_, address)) return;
    // Goes there when the script that opens the window has ended.
    wanted_ = address;
    call("Page.getLayoutMetrics", json::object(), [this](const json*) {
        if (!wanted_.empty()) call("Page.navigate", {{"url", std::exchange(wanted_, {})}});
    });
}

void remote_page::note_work() {
    worked_on_ = std::chrono::steady_clock::now();
    program_.let_frames_download();
}

void remote_page::opens_window(const json& what) {
    want_window(text_of(what, "url"), what.value("userGesture", false));
}

void remote_page::asks_for_navigation(const json& what) {
    const std::string place = text_of(what, "disposition");
    constexpr std::chrono::seconds longest(5);
    if (is_for_others(text_of(what, "url"))) expect_question(std::chrono::steady_clock::now() + longest);
    // A click on a link with a key held, or with the middle button.
    if (place == "newTab" || place == "newWindow") want_window(text_of(what, "url"), is_worked_on());
}

// Told before the first script of each document.
void remote_page::can_run_scripts(const json& what) {
    const json& context = what.at("context");
    const json& more = context.at("auxData");
    if (more.value("isDefault", false) && text_of(more, "frameId") == frame_)
        context_ = context.at("id").get<std::int64_t>();
}

void remote_page::take_call(const json& what) {
    if (text_of(what, "name") != "orvantCall") return;
    const json told = json::parse(text_of(what, "payload"), nullptr, false);
    if (told.is_object()) return answer_key(text_of(told, "key"), told.value("used", false));
    if (what.at("executionContextId") != context_) return;
    if (told.is_array() && told.empty()) return told_->tell(print_wanted{});
    if (told.is_array() && told.size() == 1) return (void)(is_full_screen_ = told[0] == true);
    if (told.is_array() && told.size() == 2)
        told_->tell(page_call{from_utf8(told[0].get<std::string>()), from_utf8(told[1].get<std::string>())});
}

void remote_page::certificate_is_wrong(const json& what) {
    struct row {
        std::string_view name;
        const char16_t* text;
    };
    constexpr row rows[]{
        {"ERR_CERT_AUTHORITY_INVALID", u"Nobody whom this machine trusts has signed the certificate"},
        {"ERR_CERT_COMMON_NAME_INVALID", u"The certificate is for another server"},
        {"ERR_CERT_DATE_INVALID", u"The certificate is not valid now"}};
    const std::string name = text_of(what, "errorType");
    const auto found = std::ranges::find(rows, name, &row::name);
    fault_ = {what.at("eventId").get<std::int64_t>(), from_utf8(text_of(what, "requestURL")), from_utf8(name),
              found == std::end(rows) ? u"The certificate can't be trusted" : found->text};
    told_->tell(fault_);
}

void remote_page::wants_files(const json& what) {
    file_field_ = what.value("backendNodeId", std::int64_t{0});
    told_->tell(files_wanted{text_of(what, "mode") == "selectMultiple"});
}

void remote_page::crashed(const json&) {
    has_crashed_ = true;
    progress_ = 0;
    forget_document(questions_);
    fail(u"The page has crashed");
}

}  // namespace browser
