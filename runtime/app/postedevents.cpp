// TriggerEvent, PostEvent and Timer: events that scripts fire themselves.
#include "app/app.h"
#include "app/hostviews.h"
#include "app/records/events.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/postedrequest.h"
#include "objmgr/prototypes.h"
#include "objmgr/sessionwindows.h"
#include "records/toldmessage.h"
#include "shr/text.h"
#include "sysfunc/arguments.h"
#include "win/message.h"
#include "windows/messageloop.h"

using namespace sysfunc;

namespace {

// A call of TriggerEvent or PostEvent. It keeps its object until the event has run.
class event_call {
  public:
    event_call(COB_THIS* session, OB_OBJECT* object) : session_(session), object_(session, object) {}

    // Returns false when the object's class has no such event.
    bool find(const value_record& event) {
        std::u16string name;
        if (event.type == type_string) {
            name = static_cast<const char16_t*>(ot_get_valptr(session_, &event));
        } else if (const char16_t* known = event_by_value(event.as_int())) {
            name = known;
        }
        return find(std::move(name));
    }
    bool find(std::u16string name) {
        const OB_RUNTIME_CLASS* its_class = object_ ? ob_get_obinst_record(object_) : nullptr;
        if (name.empty() || !its_class) return false;
        shr_text_lower(name.data());
        event_ = ob_get_event_token_id(session_, class_handle(its_class->group->id, its_class->class_id),
                                       name.c_str(), &slot_);
        return slot_ != no_index;
    }

    void give(WPARAM wparam, const value_record& lparam) {
        if (lparam.type == type_string)
            give(wparam, static_cast<const char16_t*>(ot_get_valptr(session_, &lparam)));
        else
            give(wparam, LPARAM{ot_get_longptr_value(session_, &lparam)});
    }
    void give(WPARAM wparam, const char16_t* text) {
        text_ = text ? text : u"";
        give(wparam, reinterpret_cast<LPARAM>(text_.data()));
    }
    void give(WPARAM wparam, LPARAM lparam) {
        has_parameters_ = true;
        wparam_ = wparam;
        lparam_ = lparam;
    }

    bool run() {
        if (!object_) return false;
        if (FN_RtSuspended(session_)) return true;
        if (has_parameters_ && event_ != no_event)
            return static_cast<bool>(app::fire(session_, object_, wparam_, lparam_, event_));
        std::optional<app::told_message> told;
        if (has_parameters_) told.emplace(session_, wparam_, lparam_);
        return run_with_initial_values();
    }

  private:
    // Runs an event that the program has declared itself: each argument gets the initial value of its type.
    bool run_with_initial_values() {
        const rt_call_target target{0, object_, target_object, 0};
        rt_routine_info info{};
        if (!rtRoutineInfo(session_, &target, slot_, &info)) return false;
        rtInitializeInfoForCall(session_, &info);
        const std::uint32_t result =
            rtRoutineExec(session_, &target, info.arguments, info.argument_count, slot_, 1, 0);
        rtReturnValFree(session_);
        rtCleanupInfoAfterCall(session_, &info);
        rtRoutineInfoFree(session_, &info);
        return result == routine_ran;
    }

    COB_THIS* session_;
    objmgr::object_in_use object_;
    std::uint16_t event_ = no_event, slot_ = no_index;
    bool has_parameters_ = false;
    WPARAM wparam_ = 0;
    LPARAM lparam_ = 0;
    std::u16string text_;
};

// Runs an event after all requests posted before: when no script runs any more, or within Yield().
class posted_event : public posted_request {
  public:
    explicit posted_event(std::unique_ptr<event_call> call) : call_(std::move(call)) {}

    ob_status run(COB_THIS* session) override {
        if (!session->run->is_given_up) call_->run();
        call_.reset();
        return status::ok;
    }
    void cancel(COB_THIS*) override { call_.reset(); }

  private:
    std::unique_ptr<event_call> call_;
};

class posted_message : public posted_request {
  public:
    posted_message(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam)
        : window_(window), message_(message), wparam_(wparam), lparam_(lparam) {}

    ob_status run(COB_THIS*) override {
        if (IsWindow(window_)) SendMessageW(window_, message_, wparam_, lparam_);
        return status::ok;
    }

  private:
    HWND window_;
    std::uint32_t message_;
    WPARAM wparam_;
    LPARAM lparam_;
};

bool post(COB_THIS* session, OB_REQUEST* request) {
    const slots::counted<OB_REQUEST> kept(request);
    return request && ob_add_request(session, request) >= 0;
}

// The arguments of TriggerEvent and PostEvent. The object is passed later, as there may be several.
class event_request {
  public:
    event_request(COB_THIS* session, std::uint32_t count) : session_(session) {
        arguments given(session, count);
        if (const value_record* event = given.value()) event_ = *event;
        if (given.has_more()) {
            has_parameters_ = true;
            wparam_ = static_cast<WPARAM>(given.longptr_number());
            if (const value_record* lparam = given.value()) lparam_ = *lparam;
        }
        is_null_ = given.has_null();
    }

    bool is_null() const { return is_null_; }
    // Returns null when the object's class has no such event.
    std::unique_ptr<event_call> call_of(OB_OBJECT* object) const {
        auto call = std::make_unique<event_call>(session_, object);
        if (!call->find(event_)) return nullptr;
        if (has_parameters_) call->give(wparam_, lparam_);
        return call;
    }
    bool trigger(OB_OBJECT* object) const {
        const auto call = call_of(object);
        return call && call->run();
    }
    bool post_to(OB_OBJECT* object) const {
        auto call = call_of(object);
        return call && post(session_, slots::make<posted_event>(std::move(call)));
    }

  private:
    COB_THIS* session_;
    value_record event_{}, lparam_{};
    WPARAM wparam_ = 0;
    bool has_parameters_ = false, is_null_ = false;
};

// Calls a function for each page of the current tab. Returns true when it succeeds for at least one.
template <typename Call>
bool for_any_page(COB_THIS* session, const Call& call) {
    const FN_CTLDATA* tab = app::record_of(session, session->current_object);
    if (!tab) return false;
    const std::vector<kept_control> pages(tab->parts.begin(), tab->parts.end());
    bool succeeds = false;
    for (const kept_control& each : pages)
        if (each && call(each->object)) succeeds = true;
    return succeeds;
}

}  // namespace

OV_EXPORT std::uint32_t fnTriggerEvent(COB_THIS* session, std::uint32_t count) {
    const event_request request(session, count);
    if (request.is_null()) return give_null(session, type_int);
    return give_success(session, request.trigger(session->current_object));
}

OV_EXPORT std::uint32_t fnPostEvent(COB_THIS* session, std::uint32_t count) {
    const event_request request(session, count);
    if (request.is_null()) return give_null(session, type_boolean);
    return give_boolean(session, request.post_to(session->current_object));
}

OV_EXPORT std::uint32_t fnTCTabTriggerEvent(COB_THIS* session, std::uint32_t count) {
    const event_request request(session, count);
    if (request.is_null()) return give_null(session, type_int);
    return give_success(session,
                        for_any_page(session, [&](OB_OBJECT* page) { return request.trigger(page); }));
}

OV_EXPORT std::uint32_t fnTCTabPostEvent(COB_THIS* session, std::uint32_t count) {
    const event_request request(session, count);
    if (request.is_null()) return give_null(session, type_boolean);
    return give_boolean(session,
                        for_any_page(session, [&](OB_OBJECT* page) { return request.post_to(page); }));
}

std::uint32_t fnHandleTriggerEventMsg(FN_EVENT_CALL* call) {
    if (!call) return event_not_run;
    COB_THIS* const session = call->session;
    const shr::heap_owner record(session->heap, call);
    const shr::heap_owner name(session->heap, call->name);
    const bool has_text = call->flags & event_has_text;
    const shr::heap_owner text(session->heap, has_text ? reinterpret_cast<char16_t*>(call->lparam) : nullptr);
    const char16_t* const wanted = name ? name.get() : event_by_value(static_cast<std::int16_t>(call->value));
    event_call event(session, call->object);
    if (!event.find(std::u16string(wanted ? wanted : u""))) return event_absent;
    if (has_text)
        event.give(call->wparam, text.get());
    else if (call->flags & event_has_parameters)
        event.give(call->wparam, LPARAM{call->lparam});
    return event.run() ? event_ran : event_absent;
}

std::uint32_t FN_PostedRoutine(COB_THIS* session, OB_OBJECT* object, std::intptr_t value) {
    if (!session || !windows_of(session)) return 0;
    FN_CTLDATA* const record = app::record_of(session, object);
    const FN_CTLDATA* const window = record ? record->window_around() : nullptr;
    // Without a window the message goes to the thread.
    PostMessageW(window ? window->window : FN_RtActiveWnd(session), posted_call_message, 0, value);
    return 1;
}

bool app::post_message(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    COB_THIS* session = FN_SessionFromHwnd(window);
    if (!session) return PostMessageW(window, message, wparam, lparam);
    return post(session, slots::make<posted_message>(window, message, wparam, lparam));
}

// A window has one timer; 0 seconds stop it.
OV_EXPORT std::uint32_t fnTimer(COB_THIS* session, std::uint32_t count) {
    constexpr std::uintptr_t its_timer = 241;
    constexpr double milliseconds = 1000, longest = 0xFFFFFFFFu;
    arguments given(session, count);
    const double seconds = given.double_number();
    const bool names_window = given.has_more();
    const FN_CTLDATA* window = names_window ? app::record_of(session, given.object()) : nullptr;
    if (given.has_null()) return give_null(session, type_int);
    if (!names_window && windows_of(session)) window = app::record_of(windows_of(session)->current);
    if (!window || !window->window) return give_success(session, false);
    if (seconds <= 0) return give_success(session, KillTimer(window->window, its_timer));
    const double interval = std::clamp(seconds * milliseconds, 1.0, longest);
    return give_success(
        session, SetTimer(window->window, its_timer, static_cast<std::uint32_t>(interval), nullptr) != 0);
}
