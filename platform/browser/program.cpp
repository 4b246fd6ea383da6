/*
 * Runs the engine and its invisible screen on one thread. Other threads queue calls and ring a
 * bell; each round of the loop takes news from the engine and the screen, runs queued calls and
 * due timers, then writes out the requests these have made. The first page opened starts the
 * engine, and later ones wait until a window is attached. A window is tied to its page twice: by
 * address for the engine's session, by title for the screen. Clicks are numbered, so that work
 * which must follow them can wait for the screen's report of the last number.
 */
#include "program.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <sstream>

#include "win/utf8.h"

namespace browser {

namespace {

constexpr int to_engine = 3, from_engine = 4;  // descriptors in the engine
constexpr std::chrono::seconds patience(60);   // until an engine without pages is stopped
constexpr char16_t no_start[] = u"The browser engine can't be started",
                   has_ended[] = u"The browser engine has ended",
                   not_for_root[] =
                       u"The browser engine does not run for root, since pages could harm the "
                       u"machine. Start this program as another user.";
// Chromium refuses to run as root without this word, so `start` looks for it first.
constexpr char without_sandbox[] = "--no-sandbox";

}  // namespace

// The thread is declared as the last member, so what `run` uses has been built when it begins. The
// bell doesn't block, since `wait` reads it also when something else has woken the loop.
program::program(engine_settings settings, draw::size screen, double scale)
    : settings_(std::move(settings)),
      screen_size_(screen),
      scale_(scale),
      bell_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)),
      thread_([this] { run(); }) {}

// `ends_` is set by a posted call, so it is touched on the engine's thread alone, and calls posted
// earlier still run. The bell must stay open until the thread has joined.
program::~program() {
    post([this] { ends_ = true; });
    thread_.join();
    ::close(bell_);
}

// A ring that comes after `wait` has read the bell stays in its counter, so the next poll returns
// at once and the call isn't forgotten.
void program::post(std::function<void()> call) {
    const std::scoped_lock guard(lock_);
    posted_.push_back(std::move(call));
    eventfd_write(bell_, 1);
}

// Takes no lock, hence the need to be on the engine's thread. Calls for the same time run in the
// order in which they were added.
void program::after(std::chrono::milliseconds time, std::function<void()> call) {
    timers_.emplace(clock::now() + time, std::move(call));
}

void program::run() {
    while (!ends_) {
        wait();
        // First, so that calls find what the user saw when they were made, such as a dialog.
        if (engine_ && !take_news()) fail(has_ended);
        // The calls are swapped out and run without the lock, because a call may post another one.
        // That one runs in the next round.
        std::vector<std::function<void()>> calls;
        {
            const std::scoped_lock guard(lock_);
            calls.swap(posted_);
        }
        for (const auto& each : calls) each();
        // A timer leaves the map before its call runs, so the call can add timers itself.
        while (!timers_.empty() && timers_.begin()->first <= clock::now())
            timers_.extract(timers_.begin()).mapped()();
        // Asks for the engine again, since a failure or a call of this round may have stopped it
        // and reset `wire_`.
        if (engine_ && !wire_->write()) fail(has_ended);
    }
    stop();
}

// The pipe is read before the screen's events are taken. If the pipe has ended, the screen isn't
// asked any more.
bool program::take_news() {
    return wire_->read([this](const std::string& session, const std::string& method, const json& what) {
        take(session, method, what);
    }) && screen_->take_events();
}

// Waits for calls, the engine, its screen or the next timer.
void program::wait() {
    // Poll ignores entries whose descriptor is -1, so without an engine just the bell and the
    // timers end the wait.
    pollfd waited[]{{bell_, POLLIN, 0}, {-1, POLLIN, 0}, {-1, POLLIN, 0}, {-1, POLLOUT, 0}};
    if (engine_) {
        waited[1].fd = engine_->pipe(from_engine);
        waited[2].fd = screen_->descriptor();
        // Watched only while text is left over: a pipe with room is ready at any time, and the
        // loop would spin.
        if (wire_->has_more_to_write()) waited[3].fd = engine_->pipe(to_engine);
    }
    int longest = -1;
    if (!timers_.empty()) {
        // Rounded up, or the loop would spin with a wait of 0 just before the timer is due: 0.4 ms
        // left gives 1. An overdue timer gives 0.
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(timers_.begin()->first - clock::now());
        longest = std::max(0, static_cast<int>(left.count()));
    }
    // Comes right before poll, so that requests made in this round are sent before the thread
    // sleeps.
    if (engine_ && screen_->send()) longest = 0;
    poll(waited, std::size(waited), longest);
    eventfd_t rung;
    // One read sets the counter back to zero, however many calls were posted.
    eventfd_read(bell_, &rung);
}

// Serves the first start and the launchers alike. Both must name the same data folder, since that
// is how a second command finds the running engine. The address after `--app=` is the one by which
// `take_target` recognizes the page.
std::vector<std::string> program::command(const remote_page& page) const {
    std::vector<std::string> words{"chromium",
                                   "--user-data-dir=" + folder_->path(),
                                   "--app=" + page.first_address(),
                                   "--no-first-run",
                                   "--no-default-browser-check",
                                   "--disable-backgrounding-occluded-windows",
                                   "--disable-breakpad",
                                   "--allow-pre-commit-input",  // or early clicks are dropped
                                   "--disable-auto-reload",     // after a failure
                                   "--password-store=basic",
                                   "--keep-alive-for-test"};  // or the engine ends with its last window
    // Without these the engine asks servers of its maker for the time, updates, accounts and models.
    words.insert(
        words.end(),
        {"--disable-background-networking",
         "--disable-features=NetworkTimeServiceQuerying,OptimizationHints,OptimizationGuideModelDownloading",
         "--component-updater=url-source=http://127.0.0.1:9/",
         R"(--gaia-config-contents={"urls":{"gaia_url":{"url":"http://127.0.0.1:9"}}})"});
    // An empty setting adds no word, which leaves the choice to the engine.
    const auto add = [&](const char* word, std::u16string_view name) {
        if (const std::string value = text_of(settings_, name); !value.empty()) words.push_back(word + value);
    };
    add("--user-agent=", u"useragent");
    add("--lang=", u"language");
    add("--proxy-server=", u"proxy");
    if (const draw::rectangle& place = page.where(); !place.empty()) {
        const auto both = [](int a, int b) { return std::to_string(a) + "," + std::to_string(b); };
        words.push_back("--window-position=" + both(place.left, place.top));
        words.push_back("--window-size=" + both(place.width(), place.height()));
    }
    if (scale_ != 1) words.push_back("--force-device-scale-factor=" + std::to_string(scale_));
    // For tests, which run as root, where the engine's sandbox does not work.
    if (const char* const more = std::getenv("ORVANT_BROWSER_ARGUMENTS")) {
        // Splits at white space alone; quotes don't hold an argument together.
        std::istringstream given(more);
        words.insert(words.end(), std::istream_iterator<std::string>(given), {});
    }
    return words;
}

std::vector<std::string> program::its_environment() const {
    std::vector<std::string> all = screen_->environment();
    const char* const path = std::getenv("PATH");
    all.push_back("TMPDIR=" + folder_->temporary());
    // The folder's own programs come first, so they win over installed ones of the same name.
    all.push_back("PATH=" + folder_->programs() + ":" + (path ? path : "/usr/bin:/bin"));
    return all;
}

// The order matters: the screen needs the folder for its key file, and the command and environment
// need both. After a failure the parts made so far remain, and `open` passes the reason to `fail`,
// which clears them away.
const char16_t* program::start(const remote_page& first) {
    folder_ = data_folder::make(settings_);
    if (!folder_) return no_start;
    screen_ = private_screen::start(folder_->temporary(), screen_size_, *this);
    if (!screen_) return no_start;
    shr::program_request request;
    request.words = command(first);
    // Looks at the finished words, so the argument may also come from the environment variable
    // read in `command`.
    if (geteuid() == 0 && std::ranges::count(request.words, without_sandbox) == 0) return not_for_root;
    request.words.insert(request.words.end(),
                         {"--remote-debugging-pipe", "--enable-unsafe-extension-debugging"});
    request.environment = its_environment();
    // With `--remote-debugging-pipe` Chromium reads commands from descriptor 3 and writes to 4, so
    // these numbers can't be chosen freely.
    request.pipes = {to_engine, from_engine};
    engine_ = shr::watched_program::start(request);
    if (!engine_) return no_start;
    wire_ = std::make_unique<protocol>(engine_->pipe(to_engine), engine_->pipe(from_engine));
    // Attaches only to pages: workers would be held, too, and their pages would wait for ever.
    call({}, "Target.setAutoAttach",
         {{"autoAttach", true},
          {"waitForDebuggerOnStart", true},
          {"flatten", true},
          {"filter", json::array({{{"type", "page"}}})}},
         {});
    choose_downloads();
    return nullptr;
}

// This setting holds for all pages, so one page that refuses files keeps all others from downloads.
void program::choose_downloads() {
    // Worked out anew from the open pages, so downloads are allowed again once the last page that
    // refuses them is closed. The events are what `take` hands to `downloads_`.
    const bool refuses = std::ranges::any_of(pages_, &remote_page::refuses_files);
    call({}, "Browser.setDownloadBehavior",
         {{"behavior", refuses ? "deny" : "default"}, {"eventsEnabled", true}}, {});
}

// Works in any state, also after a start that failed halfway. Ends with the members as they were
// before the first start where the next one depends on it.
void program::stop() {
    downloads_.end();
    // An engine that keeps its data gets some time to write them.
    if (engine_ && folder_->stays()) {
        constexpr std::uint32_t longest = 3000;
        call({}, "Browser.close", json::object(), {});
        // The loop doesn't write during a stop, so the request to close is written here. The wait
        // ends after 3 seconds at the latest.
        if (wire_->write()) engine_->wait(longest);
    }
    // The engine has to be gone before its pipes, its screen and its folder are taken away below.
    if (engine_) engine_->stop(), engine_->wait();
    launchers_.clear();
    wire_.reset();
    engine_.reset();
    screen_.reset();
    folder_.reset();
    is_ready_ = false;
    extension_session_.clear();
    // Must be empty, because `call_extension` loads the extension just when its call is the first
    // in this list.
    for_extension_.clear();
    popups_.clear();
    after_clicks_.clear();
    // Clicks still open will get no report now. With `clicks_` at 7 and `taken_clicks_` at 5,
    // later calls would be held back; the numbers run on, so an old timer of `type` finds its
    // number taken.
    taken_clicks_ = clicks_;
    in_use_ = nullptr;
}

void program::fail(const char16_t* reason) {
    stop();
    waiting_.clear();
    // Waiting pages are in `pages_` too, so they are told as well. The copy keeps the loop valid
    // if `lost` changes the list.
    for (const auto& each : std::vector(pages_)) each->lost(reason);
}

// The page that starts the engine travels in the start command and never enters `waiting_`. Pages
// that come while the engine starts are launched by `take_target` when the first window is
// attached.
void program::open(const std::shared_ptr<remote_page>& page) {
    if (std::ranges::count(pages_, page) == 0) pages_.push_back(page);
    if (!engine_) {
        if (const char16_t* const failure = start(*page)) fail(failure);
        return;
    }
    choose_downloads();
    waiting_.push_back(page);
    launch_next();
}

// Opens windows for waiting pages. Without a pipe the engine's command passes them on to the running engine.
void program::launch_next() {
    if (!is_ready_) return;
    // Launchers that have ended are dropped here, when the next page is launched, without waiting
    // for the others.
    std::erase_if(launchers_, [](const auto& each) { return each->wait(0).has_value(); });
    for (const auto& each : std::exchange(waiting_, {})) {
        shr::program_request request;
        request.words = command(*each);
        request.environment = its_environment();
        auto launcher = shr::watched_program::start(request);
        if (launcher)
            launchers_.push_back(std::move(launcher));
        else
            each->lost(no_start);
    }
}

// `in_use_` and `popups_` hold plain pointers, so they are cleared before `pages_` gives up its
// share of the page.
void program::close(const std::shared_ptr<remote_page>& page) {
    page->close();
    if (in_use_ == page.get()) in_use_ = nullptr;
    std::erase_if(popups_, [&](const auto& each) { return each.second == page.get(); });
    std::erase(pages_, page);
    std::erase(waiting_, page);
    if (engine_) choose_downloads();
    if (!engine_ || !pages_.empty()) return;
    idle_since_ = clock::now();
    stop_when_idle();
}

// Keeps the engine for a while after the last page: the next one opens faster, and downloads go on.
void program::stop_when_idle() {
    // An old timer must not cut a newer idle time short. If the last page closes at 0 s, and
    // another opens at 20 s and closes at 50 s, the timer at 60 s sees 10 s of idling and does
    // nothing; the one at 110 s stops the engine. A running download brings another look a minute
    // later.
    after(patience, [this] {
        if (!pages_.empty() || clock::now() - idle_since_ < patience) return;
        downloads_.any_runs() ? stop_when_idle() : stop();
    });
}

// Without an engine the call is dropped, and `answered` doesn't run.
void program::call(const std::string& session, const char* method, const json& parameters,
                   protocol::taker answered) {
    if (wire_) wire_->call(session, method, parameters, std::move(answered));
}

// Returns a shared pointer, so the page outlives its handling even if it leaves `pages_`
// meanwhile.
std::shared_ptr<remote_page> program::page_where(const std::function<bool(const remote_page&)>& fits) const {
    const auto found = std::ranges::find_if(pages_, [&](const auto& each) { return fits(*each); });
    return found == pages_.end() ? nullptr : *found;
}

void program::take(const std::string& session, const std::string& method, const json& what) {
    if (method == "Target.attachedToTarget") return take_target(what);
    if (method == "Target.targetCreated") return take_worker(what.at("targetInfo"));
    if (method == "Target.detachedFromTarget") {
        const std::string closed = what.at("sessionId").get<std::string>();
        if (const auto page = page_where([&](const remote_page& each) { return each.session() == closed; }))
            page->lost(u"The page has closed itself");
        return;
    }
    if (method == "Browser.downloadWillBegin") {
        // A frame that no page knows gets one download, which goes to the page in use. The flag is
        // false the first time and true from then on, so further ones are refused until
        // `let_frames_download` resets it.
        auto page = page_where(
            [&](const remote_page& each) { return each.has_frame(what.at("frameId").get<std::string>()); });
        if (!page) {
            if (std::exchange(frame_has_downloaded_, true)) return downloads_.refuse(what);
            page = page_where([&](const remote_page& each) { return &each == in_use_; });
        }
        if (page) downloads_.begun(page, what);
        return;
    }
    if (method == "Browser.downloadProgress") return downloads_.went_on(what);
    if (session.empty()) return;
    if (const auto page = page_where([&](const remote_page& each) { return each.session() == session; }))
        page->take(method, what);
}

// Takes a new window of the engine. One of ours begins with its page's own address; any other was opened by a
// page, which then goes to that address itself.
void program::take_target(const json& what) {
    const json& target = what.at("targetInfo");
    if (target.at("type") != "page") return;
    const std::string session = what.at("sessionId").get<std::string>(),
                      id = target.at("targetId").get<std::string>(),
                      address = target.at("url").get<std::string>();
    // Pages that have a session are passed over, so two pages with the same address get a window
    // each, in the order of `pages_`.
    const auto page = page_where(
        [&](const remote_page& each) { return each.session().empty() && each.first_address() == address; });
    if (page) {
        page->attached(session, id);
        is_ready_ = true;
        return launch_next();
    }
    // The other window must load nothing. A page that can reach it is blocked until the window runs: it runs
    // with all requests held, and is closed then. Windows that no page can reach are closed at once.
    const auto end = [this, id](const json*) { call({}, "Target.closeTarget", {{"targetId", id}}, {}); };
    // A target that doesn't say whether it can reach its opener is treated as if it could.
    if (!target.value("canAccessOpener", true)) return end(nullptr);
    // Must be sent before the window runs, or its first request could go out. The requests held
    // get no answer here, and the answer to the second call closes the window.
    call(session, "Fetch.enable", json::object(), {});
    call(session, "Runtime.runIfWaitingForDebugger", json::object(), end);
}

// Begins a chain: the loaded extension gives the address, discovery reports its worker to
// `take_worker`, and `wait_for_functions` then runs the calls that wait.
void program::load_extension() {
    call({}, "Extensions.loadUnpacked", {{"path", folder_->programs()}}, [this](const json* loaded) {
        if (!loaded) return;
        // Has to be known before discovery is turned on, since `take_worker` compares the reported
        // workers with it.
        extension_address_ = "chrome-extension://" + loaded->at("id").get<std::string>();
        call({}, "Target.setDiscoverTargets",
             {{"discover", true}, {"filter", json::array({{{"type", "service_worker"}}})}}, {});
    });
}

// Attaches to the worker of the extension, which starts by itself.
void program::take_worker(const json& target) {
    if (!target.at("url").get<std::string>().starts_with(extension_address_)) return;
    call({}, "Target.attachToTarget", {{"targetId", target.at("targetId")}, {"flatten", true}},
         [this](const json* attached) {
             if (attached) wait_for_functions(attached->at("sessionId").get<std::string>());
         });
}

// Waits until the worker's script has run, since the worker is reported before that.
void program::wait_for_functions(const std::string& session) {
    // `typeof` gives "undefined" for an unknown name instead of throwing. A failed evaluation
    // arrives as null, and both count as not ready.
    call(session, "Runtime.evaluate", {{"expression", "typeof change"}, {"returnByValue", true}},
         for_value([this, session](const json& type) {
             constexpr std::chrono::milliseconds next_look(20);
             if (type != "function") {
                 // `stop` empties this list, which also ends the repeated looks.
                 if (!for_extension_.empty())
                     after(next_look, [this, session] { wait_for_functions(session); });
                 return;
             }
             // Set before the waiting calls run, because they go through `call_extension` again
             // and would otherwise be queued once more.
             extension_session_ = session;
             for (const auto& waiting : std::exchange(for_extension_, {})) waiting();
         }));
}

// Calls made before the worker is ready are kept, and the first of them loads the extension. With
// `awaitPromise` a function that returns a promise is answered when the promise has settled.
void program::call_extension(const std::string& expression, std::function<void(const json&)> answered) {
    if (extension_session_.empty()) {
        for_extension_.push_back([this, expression, answered] { call_extension(expression, answered); });
        if (for_extension_.size() == 1) load_extension();
        return;
    }
    call(extension_session_, "Runtime.evaluate",
         {{"expression", expression}, {"awaitPromise", true}, {"returnByValue", true}},
         for_value(std::move(answered)));
}

// The page is noted in any case, but not raised while a popup is open, since its window would then
// cover the popup.
void program::use(remote_page& page) {
    if (std::exchange(in_use_, &page) != &page && screen_ && popups_.empty()) screen_->raise(page.window());
}

// Without a screen the number doesn't rise, as no report would ever come for it.
void program::clicked(remote_page& page) {
    if (screen_) screen_->ask(page.window(), ++clicks_);
}

// Text for a dialog counts as a click with the next number, so that `after_clicks` holds later
// keys back. The number is used up only if the screen will report it. Needs a screen.
void program::type(const std::u16string& text) {
    constexpr std::chrono::milliseconds patience(500);  // the time for a dialog that takes no text
    if (screen_->type(text, clicks_ + 1)) return;
    ++clicks_;
    // Settles no more than its own number: clicks made in the meantime still wait for their
    // reports.
    after(patience, [this, number = clicks_] {
        if (taken_clicks_ < number) caught_up(number);
    });
}

void program::after_clicks(std::function<void()> call) {
    if (clicks_ == taken_clicks_) return call();
    after_clicks_.push_back(std::move(call));
}

// Events of the private screen.

void program::caught_up(std::uint32_t number) {
    // A report can come after the timer of `type` has settled its number, and must not set the
    // count back.
    taken_clicks_ = std::max(taken_clicks_, number);
    // Each call goes through `after_clicks` again, because one of them may click. The calls behind
    // it then return to the list in their order and wait for the new number.
    if (clicks_ == taken_clicks_)
        for (auto& each : std::exchange(after_clicks_, {})) after_clicks(std::move(each));
}

// A page without a window yet is found by its first title, which ties the screen's window to it.
// Later titles reach the page by the window's number.
void program::titled(std::uint32_t window, const std::string& title) {
    for (const auto& each : pages_)
        if (each->window() == window)
            return each->take_title(title);
        else if (!each->window() && each->first_title() == title)
            return each->got_window(window);
    // The engine's menu can open a window for developers. It would be invisible, and take the clicks.
    if (title.starts_with("DevTools")) screen_->end(window);
}

// A page's own window is painted under the number 0, a popup under its window's number.
void program::painted(std::uint32_t window, const private_window& its, const draw::rectangle& part,
                      std::span<const std::uint32_t> pixels) {
    if (const auto page = page_where([&](const remote_page& each) { return each.window() == window; }))
        return page->told().paint(0, its.place.area(), part, pixels);
    if (!its.is_popup || !in_use_) return;
    // The first painting fixes the owner. Later ones keep to it, even when another page has come
    // into use.
    remote_page& owner = *popups_.try_emplace(window, in_use_).first->second;
    owner.told().paint(window, its.place.area(), part, pixels);
    // The picture stays in pixels, but the place is told in units of the page: with a scale of 2,
    // 301 pixels become 150, the fraction being cut off.
    const auto units = [this](int length) { return static_cast<int>(length / scale_); };
    owner.told().tell(
        popup_painted{window, draw::rectangle::at({units(its.place.left), units(its.place.top)},
                                                  {units(its.place.width()), units(its.place.height())})});
}

// Windows that aren't in `popups_`, such as those of pages, need nothing here. The entry is
// removed before the owner hears of it, so `has_popup` no longer counts this one.
void program::closed(std::uint32_t window) {
    const auto popup = popups_.extract(window);
    if (!popup) return;
    popup.mapped()->told().forget(window);
    popup.mapped()->told().tell(popup_closed{window});
}

// The screen names no window with a pointer shape, so it goes to the page in use, or nowhere.
void program::pointer(std::shared_ptr<const draw::picture> shape, draw::point hot_spot) {
    if (in_use_) in_use_->told().tell(pointer_changed{std::move(shape), hot_spot});
}

void program::copied(const std::string& text) {
    // The type needs its namespace here, since the method of the same name hides it.
    if (in_use_) in_use_->told().tell(browser::copied{win::from_utf8(text)});
}

}  // namespace browser
