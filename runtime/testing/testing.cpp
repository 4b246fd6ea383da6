// Each tested session has a hidden window that runs queries on the session's thread. The names on D-Bus
// belong to the whole program.
#include "testing/testing.h"

#include <unistd.h>

#include <algorithm>
#include <mutex>

#include "askedwindow.h"
#include "com/com.h"
#include "gui/accessible.h"
#include "shr/textview.h"
#include "tools.h"
#include "win/message.h"
#include "win/registry.h"
#include "win/sync.h"

namespace testing_tools {

namespace {

// The LPARAM of this message is the address of a `std::function`, so it may only come from `ask`.
constexpr std::uint32_t run_question = WM_APP;

struct receiver {
    HWND window;
    COB_THIS* session;
};
// `lock` guards both the list and `classes`. The weak pointer lets sessions share one set of
// offers without keeping it alive after the last of them ends.
struct known_receivers {
    std::mutex lock;
    std::vector<receiver> all;
    std::weak_ptr<void> classes;
};
// Never deleted, so that sessions ending during program exit still find the lock and the list.
known_receivers& known() {
    static auto* const receivers = new known_receivers;
    return *receivers;
}
// Returns a copy so that callers send their questions without the lock. A session's thread could
// otherwise wait for the lock while the sender waits for that thread.
std::vector<receiver> receivers() {
    const std::scoped_lock holding(known().lock);
    return known().all;
}

LRESULT receive(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    if (message != run_question) return DefWindowProcW(window, message, wparam, lparam);
    (*reinterpret_cast<const std::function<void()>*>(lparam))();
    return 1;
}

// The send returns after the window's thread has run `work`, so passing the address of the
// caller's function is enough. An answer other than 1 means that it wasn't run.
bool ask(const receiver& one, const std::function<void()>& work) {
    return SendMessageW(one.window, run_question, 0, reinterpret_cast<LPARAM>(&work)) == 1;
}

// A missing key, a missing value, a value without a number and 0 all mean no.
bool is_open_to_tests() {
    const auto key = RegOpenKeyExW(HKEY_CURRENT_USER, u"Software\\Dunmere\\Orvant\\19.0");
    const auto value = key ? RegQueryValueExW(*key, u"EnableTestAPI") : std::nullopt;
    return value && value->number().value_or(0) != 0;
}

template <class Tool>
class offered_tool : public com::offered_class {
  public:
    std::u16string interface(const std::u16string&) override { return Tool::name; }
    // Each request gets a new object, so clients don't share a chosen window.
    HRESULT create(com::reference<IDispatch>& made, com::exception&) override {
        made = com::make<tool_object<Tool>>();
        return S_OK;
    }
};

// Offers the classes for test tools. The first tested program gets the plain names; each program also has
// names with its process id.
class test_classes {
  public:
    test_classes() {
        offer<general_tool>();
        offer<gridlet_tool>();
        offer<text_tool>();
        gui::start_reader();
    }

  private:
    template <class Tool>
    void offer() {
        const std::u16string plain = Tool::name, first = general_tool::name;
        // For process 4711, `Orvant.Test.Gridlet` becomes `Orvant.Test.P4711.Gridlet`. The cut
        // needs tool names that start with the general tool's name.
        const std::u16string own = first + u".P" + shr::digits(getpid());
        com::transport* const bus = com::open_transport();
        for (const std::u16string& name : {plain, own + plain.substr(first.size())}) {
            std::unique_ptr<com::offer> made;
            // A name that can't be served is skipped, and the other one is still tried.
            if (bus && SUCCEEDED(bus->serve(name, std::make_shared<offered_tool<Tool>>(), made)))
                offers_.push_back(std::move(made));
        }
    }

    std::vector<std::unique_ptr<com::offer>> offers_;
};

}  // namespace

bool run_there(HWND window, const std::function<void()>& work) {
    const std::uint32_t thread = IsWindow(window) ? GetWindowThreadProcessId(window, nullptr) : 0;
    // Work for the caller's own thread needs no receiver, so it also runs in a session that isn't
    // tested.
    if (thread && thread == GetCurrentThreadId()) {
        work();
        return true;
    }
    const std::vector<receiver> all = receivers();
    const auto found = std::ranges::find_if(
        all, [&](const receiver& each) { return GetWindowThreadProcessId(each.window, nullptr) == thread; });
    // A window that is gone gives thread 0, which could match a receiver that is gone too, hence
    // the check of `thread`.
    return thread && found != all.end() && ask(*found, work);
}

void run_in_sessions(const std::function<void(COB_THIS*)>& work) {
    for (const receiver& each : receivers()) ask(each, [&] { work(each.session); });
}

std::unique_ptr<tested_session> tested_session::begin(COB_THIS* session) {
    return std::unique_ptr<tested_session>(is_open_to_tests() ? new tested_session(session) : nullptr);
}

// Must run on the session's thread: a window's messages are handled by the thread that created it.
tested_session::tested_session(COB_THIS* session) {
    static const ATOM kind = [] {
        WNDCLASSW made{};
        made.style = CS_GLOBALCLASS;
        made.lpfnWndProc = receive;
        made.lpszClassName = u"ov test questions";
        return RegisterClassW(&made);
    }();
    receiver_ = CreateWindowExW(0, reinterpret_cast<const char16_t*>(std::uintptr_t{kind}), u"", 0, 0, 0, 0,
                                0, HWND_MESSAGE, nullptr, nullptr, nullptr);
    {
        const std::scoped_lock holding(known().lock);
        known().all.push_back({receiver_, session});
        classes_ = known().classes.lock();
    }
    if (classes_) return;
    // Made without the lock: this waits for the bus, which may need answers from this thread.
    const auto made = std::make_shared<test_classes>();
    const std::scoped_lock holding(known().lock);
    known().classes = made;
    classes_ = made;
}

// The entry goes before the window, so that new questions don't find a destroyed receiver. This
// must run on the thread that made the window, as `DestroyWindow` requires.
tested_session::~tested_session() {
    // Released before taking the lock, as the last session ends the offers here.
    classes_.reset();
    {
        const std::scoped_lock holding(known().lock);
        std::erase_if(known().all, [this](const receiver& each) { return each.window == receiver_; });
    }
    DestroyWindow(receiver_);
}

}  // namespace testing_tools
