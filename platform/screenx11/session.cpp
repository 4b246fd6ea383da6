#include "screenx11/session.h"

#include <X11/ICE/ICElib.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "win/latelibrary.h"
#include "win/signals.h"

namespace x11 {

namespace {

const win::late_library& library() {
    static const win::late_library found("libSM.so.6");
    return found;
}

#define SESSION(name) LATE_CALL(library(), name)

// Tells the session manager which program this is, and not to start it again by itself.
void introduce(SmcConn manager) {
    char never = SmRestartNever;
    const char* const program = program_invocation_short_name;
    const std::string user = std::to_string(getuid());
    SmPropValue hint{1, &never}, command{static_cast<int>(std::strlen(program)), const_cast<char*>(program)},
        owner{static_cast<int>(user.size()), const_cast<char*>(user.data())};
    SmProp properties[]{
        {const_cast<char*>(SmRestartStyleHint), const_cast<char*>(SmCARD8), 1, &hint},
        {const_cast<char*>(SmProgram), const_cast<char*>(SmARRAY8), 1, &command},
        {const_cast<char*>(SmUserID), const_cast<char*>(SmARRAY8), 1, &owner},
        {const_cast<char*>(SmRestartCommand), const_cast<char*>(SmLISTofARRAY8), 1, &command},
        {const_cast<char*>(SmCloneCommand), const_cast<char*>(SmLISTofARRAY8), 1, &command},
    };
    SmProp* list[std::size(properties)];
    for (std::size_t i = 0; i < std::size(properties); ++i) list[i] = &properties[i];
    SESSION(SmcSetProperties)(manager, std::size(list), list);
}

}  // namespace

session::session(gui::input_sink& sink, loop& jobs, std::function<void(const std::string&)> joined)
    : sink_(sink) {
    const char* const address = std::getenv("SESSION_MANAGER");
    if (!address || !*address || !library()) return;
    opening_ = std::thread([this, &jobs, joined = std::move(joined)] {
        win::keep_signals_away();
        SmcConn manager = nullptr;
        const std::string id = open(manager);
        if (!manager) return;
        jobs.post([=, this] {
            manager_ = manager;
            joined(id);
        });
    });
}

SmcCallbacks session::answers() {
    SmcCallbacks calls{};
    calls.save_yourself.client_data = calls.die.client_data = calls.save_complete.client_data =
        calls.shutdown_cancelled.client_data = this;
    calls.save_yourself.callback = [](SmcConn from, SmPointer self, int, Bool ends, int interaction,
                                      Bool fast) {
        const bool can_ask = ends && !fast && interaction == SmInteractStyleAny;
        if (!can_ask ||
            !SESSION(SmcInteractRequest)(
                from, SmDialogNormal, [](SmcConn, SmPointer me) { static_cast<session*>(me)->ask(); }, self))
            SESSION(SmcSaveYourselfDone)(from, True);
    };
    calls.die.callback = [](SmcConn, SmPointer self) {
        static_cast<session*>(self)->close();
        static_cast<session*>(self)->tell(gui::input_kind::session_over);
    };
    calls.save_complete.callback = [](SmcConn, SmPointer) {};
    calls.shutdown_cancelled.callback = [](SmcConn from, SmPointer self) {
        if (std::exchange(static_cast<session*>(self)->asking_, false))
            SESSION(SmcSaveYourselfDone)(from, True);
        static_cast<session*>(self)->tell(gui::input_kind::session_goes_on);
    };
    return calls;
}

std::string session::open(SmcConn& manager) {
    // Without handlers of our own the library ends the program when the session manager goes away.
    SESSION(IceSetIOErrorHandler)([](IceConn) {});
    SESSION(IceSetErrorHandler)([](IceConn, Bool, int, unsigned long, int, int, IcePointer) {});
    SESSION(SmcSetErrorHandler)([](SmcConn, Bool, int, unsigned long, int, int, SmPointer) {});

    SmcCallbacks calls = answers();
    char* id = nullptr;
    char error[256];
    manager = SESSION(SmcOpenConnection)(
        nullptr, nullptr, SmProtoMajor, SmProtoMinor,
        SmcSaveYourselfProcMask | SmcDieProcMask | SmcSaveCompleteProcMask | SmcShutdownCancelledProcMask,
        &calls, nullptr, &id, sizeof error, error);
    if (!manager) return {};
    const std::string name = id;
    std::free(id);
    introduce(manager);
    return name;
}

session::~session() {
    if (opening_.joinable()) opening_.join();
    close();
}

void session::close() {
    if (manager_) SESSION(SmcCloseConnection)(std::exchange(manager_, nullptr), 0, nullptr);
}

int session::descriptor() const {
    return manager_ ? SESSION(IceConnectionNumber)(SESSION(SmcGetIceConnection)(manager_)) : -1;
}

void session::handle() {
    if (!manager_) return;
    if (SESSION(IceProcessMessages)(SESSION(SmcGetIceConnection)(manager_), nullptr, nullptr) ==
        IceProcessMessagesIOError)
        close();
}

void session::ask() {
    asking_ = true;
    tell(gui::input_kind::session_end);
}

void session::answer(bool may_end) {
    if (!manager_ || !std::exchange(asking_, false)) return;
    SESSION(SmcInteractDone)(manager_, may_end ? False : True);
    SESSION(SmcSaveYourselfDone)(manager_, True);
}

void session::tell(gui::input_kind kind) { sink_.take({kind}); }

}  // namespace x11
