// Questions to partners and the wait for their answers.
#include <algorithm>
#include <atomic>
#include <chrono>

#include "app/records/controldata.h"
#include "engine/waitingscript.h"
#include "gui/pointers.h"
#include "objmgr/linker.h"
#include "objmgr/objects.h"
#include "systemtypes/base.h"
#include "talk.h"
#include "win/sync.h"

namespace conversations {

namespace {

using clock = std::chrono::steady_clock;

// Added to the time limit, for an answer that was sent in time.
constexpr std::chrono::milliseconds time_on_the_way(100);

class question {
  public:
    question(COB_THIS* session, HWND asker, HWND partner, bool is_search)
        : session_(session), talk_(session_talk::of(session)), open_{next_number(), asker, partner,
                                                                     is_search,     {},    talk_.questions} {
        talk_.questions = &open_;
    }
    ~question() { talk_.questions = open_.around; }
    question(const question&) = delete;
    question& operator=(const question&) = delete;

    void put_into(saying& said) const {
        said.question = open_.number;
        said.until = std::chrono::duration_cast<std::chrono::milliseconds>(until_.time_since_epoch());
    }
    const answer& got() const { return open_.got; }

    answer wait() {
        const engine::waiting_script waits(session_);
        const auto deadline = until_ + time_on_the_way;
        bool shows = false;
        while (open_.got.kind == reply::none && !session_->stop_requested && IsWindow(open_.asker)) {
            if (const std::optional<bool> goes_on = handle_message()) {
                if (!*goes_on) break;
                continue;
            }
            if (!is_there(open_.partner)) break;
            const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - clock::now()).count();
            if (left <= 0) break;
            // The pointer changes only after 200 ms, since most answers come sooner.
            const auto slice = shows ? left : std::min<std::int64_t>(left, 200);
            if (MsgWaitForMultipleObjects(0, nullptr, false, static_cast<std::uint32_t>(slice),
                                          QS_ALLINPUT) == WAIT_TIMEOUT &&
                !std::exchange(shows, true))
                gui::show_pointer_now(IDC_WAIT);
        }
        if (shows) gui::show_pointer_now(IDC_ARROW);
        return std::move(open_.got);
    }

  private:
    static std::uint32_t next_number() {
        static std::atomic<std::uint32_t> last{0};
        for (;;)
            if (const std::uint32_t next = ++last) return next;
    }
    std::chrono::seconds time_limit() const {
        constexpr std::int32_t usual_seconds = 20;
        OB_OBJECT* const application = session_->appl_object;
        const std::int32_t seconds =
            application ? ob_get_int_field(session_, application, system_type::application::field::ddetimeout)
                        : 0;
        return std::chrono::seconds(seconds > 0 ? seconds : usual_seconds);
    }
    // Handles a message of a window or the user; calls that scripts have posted must wait. Returns nothing
    // when there is no message, false when the program is to end.
    static std::optional<bool> handle_message() {
        MSG message;
        if (!PeekMessageW(&message, nullptr, 0, WM_USER, PM_REMOVE)) return {};
        if (message.message == WM_QUIT) {
            PostQuitMessage(static_cast<int>(message.wParam));
            return false;
        }
        TranslateMessage(&message);
        DispatchMessageW(&message);
        return true;
    }

    COB_THIS* session_;
    session_talk& talk_;
    open_question open_;
    const clock::time_point until_ = clock::now() + time_limit();
};

}  // namespace

answer ask(COB_THIS* session, HWND asker, HWND partner, std::uint32_t message, saying said) {
    question asked(session, asker, partner, message == WM_DDE_INITIATE);
    asked.put_into(said);
    const kept_partner kept(partner);
    if (!post(partner, asker, message, std::move(said))) return {};
    return asked.wait();
}

answer seek(COB_THIS* session, HWND asker, const std::u16string& application, const std::u16string& topic) {
    saying wanted{application, topic};
    {
        question asked(session, asker, nullptr, true);
        asked.put_into(wanted);
        for (HWND each : app::list_windows(session))
            if (IsWindow(each) && !(GetWindowLongPtrW(each, GWL_STYLE) & WS_CHILD))
                SendMessageW(each, WM_DDE_INITIATE, reinterpret_cast<WPARAM>(asker),
                             reinterpret_cast<LPARAM>(&wanted));
        if (asked.got().is_agreed()) return asked.got();
    }
    if (const HWND other = find_offer(application, topic))
        if (answer found = ask(session, asker, other, WM_DDE_INITIATE, wanted); found.is_agreed())
            return found;
    for (HWND each : other_programs())
        if (answer found = ask(session, asker, each, WM_DDE_INITIATE, wanted); found.is_agreed())
            return found;
    return {};
}

}  // namespace conversations
