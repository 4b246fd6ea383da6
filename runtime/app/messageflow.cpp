// Script functions for idle time, yielding, messages, sleep and restart.
#include "app/app.h"
#include "app/records/events.h"
#include "engine/errornumbers.h"
#include "engine/runstate.h"
#include "engine/waitingscript.h"
#include "gridlets/gridlets.h"
#include "gui/addresses.h"
#include "objmgr/linker.h"
#include "objmgr/objects.h"
#include "objmgr/requestqueue.h"
#include "objmgr/waitingwork.h"
#include "shr/profile.h"
#include "sql/transactions.h"
#include "sysfunc/arguments.h"
#include "systemtypes/gridlet.h"
#include "win/guard.h"
#include "win/moment.h"
#include "win/window.h"
#include "windows/messageloop.h"

using namespace sysfunc;

namespace {

// Runs the requests and messages that wait now. Later ones are left for the next call, or a busy timer or a
// script that posts itself would never let it end. An error of an event that runs here goes to the script
// that has called Yield(); a halt ends that script.
bool run_waiting_work(COB_THIS* session) {
    static const bool single = shr_profile_get_int(u"ov", u"YieldSingle", 0) != 0;
    const win::moment called = win::now();
    bool worked = objmgr::run_waiting_requests(session, objmgr::whose_requests::all);
    while (!(worked && single) && !objmgr::is_interrupted(session)) {
        const std::size_t waiting = session->request_queue->waiting();
        const win::earlier_messages earlier(called);
        if (!objmgr::take_message(session)) break;
        worked = true;
        // What a key's script has posted runs before the next key.
        if (session->request_queue->waiting() > waiting)
            objmgr::run_waiting_requests(session, objmgr::whose_requests::own);
    }
    return worked;
}

// Outside of all message loops, as in the event "close", no handler takes the thread's messages yet.
bool run_with_handler(COB_THIS* session) {
    if (session->dispatch_handler) return run_waiting_work(session);
    RT_StandardDispatchHandler handler(false);
    ob_set_windows_dispatch_handler(session, &handler);
    bool worked = run_waiting_work(session);
    ob_set_windows_dispatch_handler(session, nullptr);
    return worked;
}

// A plug-in shares the thread with its host, whose loop must still see a quit message.
bool run_as_plug_in(COB_THIS* session) {
    bool worked = run_waiting_work(session);
    const win::moment called = win::now();
    const auto take = [called](MSG& message) {
        const win::earlier_messages earlier(called);
        return PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);
    };
    for (MSG message; !objmgr::is_interrupted(session) && take(message);) {
        worked = true;
        TranslateMessage(&message);
        DispatchMessageW(&message);
        if (message.message != WM_QUIT) continue;
        rt_error(session, error::closed_in_yield);
        PostThreadMessageW(GetCurrentThreadId(), WM_QUIT, 0, reinterpret_cast<LPARAM>(session));
        break;
    }
    return worked;
}

// Returns the second parameter of a message. A text is passed as the address of a copy, since the receiver
// may get it late and may write to it.
win::long_parameter long_parameter_of(COB_THIS* session, const value_record* value) {
    if (!value || value->is_null() || value->is_array()) return {};
    if (value->type != type_string) return {ot_get_longptr_value(session, value), nullptr};
    const auto* text = static_cast<const char16_t*>(ot_get_valptr(session, value));
    auto copy = std::make_shared<std::u16string>(text ? text : u"");
    return {reinterpret_cast<LPARAM>(copy->data()), copy};
}

bool is_memory(std::uintptr_t address) {
    return !win::guard([=] { (void)*reinterpret_cast<const volatile std::byte*>(address); });
}

struct script_message {
    script_message(COB_THIS* session, arguments& given)
        : window(reinterpret_cast<HWND>(given.longptr_number())),
          number(static_cast<std::uint16_t>(given.int_number())),
          wparam(static_cast<WPARAM>(given.longptr_number())),
          lparam(long_parameter_of(session, given.value())) {}

    // Whether the parameters that must be addresses are valid ones. The window would crash on others.
    bool leads_to_memory() const {
        const auto second = static_cast<std::uintptr_t>(lparam.value);
        switch (gui::parameters_of(window, number)) {
            case gui::leads_to::nothing: return true;
            case gui::leads_to::own: return false;
            case gui::leads_to::both:
                if (wparam && !is_memory(wparam)) return false;
                break;
            case gui::leads_to::memory: break;
        }
        return !second || lparam.data || is_memory(second);
    }

    bool post() const {
        return leads_to_memory() && (window == HWND_BROADCAST || IsWindow(window)) &&
               win::post_message(window, number, wparam, lparam);
    }
    LRESULT send() const {
        constexpr std::uint32_t broadcast_milliseconds = 10'000;
        if (!leads_to_memory()) return 0;
        if (window == HWND_BROADCAST)
            return win::send_broadcast(number, wparam, lparam, broadcast_milliseconds);
        return IsWindow(window) ? SendMessageW(window, number, wparam, lparam.value) : -1;
    }

    HWND window;
    std::uint32_t number;
    WPARAM wparam;
    win::long_parameter lparam;
};

bool set_action_code(COB_THIS* session, OB_OBJECT* object, std::int32_t code) {
    using namespace system_type;
    ob_class_id kind = ob_get_obinst_system_class(session, object);
    if (kind == system_type::gridlet::id || kind == datastore::id || kind == gridletchild::id)
        return gridlets::set_action_code(session, object, code);
    OB_OBJECT* current = session->appl_object ? app::message_object(session) : nullptr;
    return current && ob_set_int_field(session, current, message::field::processed, 1) >= 0 &&
           ob_set_long_field(session, current, message::field::returnvalue, code) >= 0;
}

}  // namespace

OV_EXPORT std::uint32_t fnIdle(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::int16_t seconds = given.int_number();
    if (given.has_null()) return give_null(session, type_int);
    return give_success(
        session, seconds > 0 ? app::arm_idle_timer(session, seconds) : app::disarm_idle_timer(session));
}

OV_EXPORT std::uint32_t fnYield(COB_THIS* session, std::uint32_t) {
    if (engine::is_in_formula(session, u"Yield")) return 0;
    const sql::waiting_work own_work(session);
    bool is_plug_in = session->rtdata && session->rtdata->plug_in;
    return give_boolean(session, is_plug_in ? run_as_plug_in(session) : run_with_handler(session));
}

OV_EXPORT std::uint32_t fnPost(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"Post")) return 0;
    arguments given(session, count);
    script_message message(session, given);
    if (given.has_null()) return give_null(session, type_boolean);
    return give_boolean(session, message.post());
}

OV_EXPORT std::uint32_t fnSend(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"Send")) return 0;
    arguments given(session, count);
    script_message message(session, given);
    if (given.has_null()) return give_null(session, type_long);
    return give_long(session, static_cast<std::int32_t>(message.send()));
}

OV_EXPORT std::uint32_t fnSleep(COB_THIS* session, std::uint32_t count) {
    constexpr double longest_sleep = INT32_MAX;
    arguments given(session, count);
    double left = given.double_number() * 1000;
    if (given.has_null()) return give_null(session, type_int);
    for (; left > 0; left -= longest_sleep) Sleep(static_cast<std::uint32_t>(std::min(left, longest_sleep)));
    return give_int(session, 1);
}

OV_EXPORT std::uint32_t fnRestart(COB_THIS* session, std::uint32_t) {
    sql::halt(session);
    session->stop_requested = 1;
    if (session->rtdata) session->rtdata->restart = 1;
    FN_RtTerminate(session, 1);
    return give_int(session, 1);
}

OV_EXPORT std::uint32_t fnSetActionCode(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::int32_t code = given.long_number();
    if (given.has_null() || !session->current_object) return give_null(session, type_int);
    return give_success(session, set_action_code(session, session->current_object, code));
}
