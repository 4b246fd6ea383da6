#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "engine/engine.h"
#include "gui/dialogs.h"
#include "gui/typing.h"
#include "gui/window.h"
#include "objmgr/sessionwindows.h"
#include "win/utf8.h"

namespace {

bool belongs_to_terminal() {
    const int terminal = open("/dev/tty", O_RDWR | O_NOCTTY | O_CLOEXEC);
    return terminal >= 0 && close(terminal) == 0;
}

// Whether the user reads standard error. A program started from a desktop writes to /dev/null, or to a log
// that its user never sees. A job may also write to a file, but has the terminal that it was started from.
bool terminal_is_read() {
    struct stat file {
    }, nowhere{};
    if (fstat(STDERR_FILENO, &file)) return false;
    if (S_ISSOCK(file.st_mode)) return false;
    if (S_ISREG(file.st_mode)) return belongs_to_terminal();
    return !S_ISCHR(file.st_mode) || stat("/dev/null", &nowhere) || file.st_rdev != nowhere.st_rdev;
}

// Whether the session, or one that has started it as a thread, has shown a window.
bool was_seen(const COB_THIS* session) {
    for (; session; session = session->parent)
        if (windows_of(session) && windows_of(session)->was_seen) return true;
    return false;
}

// Returns the window below the response windows, as the owner of a question. A response window may close
// while the question stands, and would take it along. The user comes back to it all the same, since the
// windows below can't be used.
HWND below_response(HWND window) {
    const HWND owner = GetWindow(window, GW_OWNER);
    return owner && IsWindowVisible(owner) && !IsWindowEnabled(owner) ? below_response(owner) : window;
}

// Returns the window in which the user works, whichever one asks: the user goes on there after the answer.
// Null when there is none, and while the windows are closing, since the question would close with them.
HWND owner_of_question(const COB_THIS* session) {
    const session_windows* windows = windows_of(session);
    if (!windows || !windows->application_is_active || windows->all_close) return nullptr;
    for (HWND each : {GetActiveWindow(), windows->active})
        if (IsWindow(each) && IsWindowVisible(each) && !IsIconic(each)) return below_response(each);
    return nullptr;
}

// Keeps a waiting WM_QUIT out of the queue while the question is open, which it would end.
class kept_quit {
  public:
    kept_quit() : is_there_(PeekMessageW(&message_, nullptr, WM_QUIT, WM_QUIT, PM_REMOVE)) {}
    ~kept_quit() {
        if (is_there_) PostQuitMessage(static_cast<int>(message_.wParam));
    }
    kept_quit(const kept_quit&) = delete;
    kept_quit& operator=(const kept_quit&) = delete;

  private:
    MSG message_{};
    bool is_there_;
};

}  // namespace

std::optional<int> engine::ask_user(COB_THIS* session, std::u16string_view text, std::u16string_view title,
                                    std::uint32_t style) {
    if (!was_seen(session) && terminal_is_read()) return {};
    if (!gui::has_user()) return {};
    const kept_quit quit;
    const int answer = gui::ask(owner_of_question(session), text, title, style);
    return answer ? std::optional(answer) : std::nullopt;
}
