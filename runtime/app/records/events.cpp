// Fires events, and finds the scripts of an object's class.
#include "app/records/events.h"

#include <unordered_map>

#include "app/records/families.h"
#include "engine/routineexec.h"
#include "eventarguments.h"
#include "menus/menus.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/objects.h"
#include "objmgr/rtdata.h"
#include "objmgr/sessionwindows.h"
#include "toldmessage.h"

namespace {

// Sets the session's current window while a script runs. Afterwards replaces it if it has been closed.
class window_of_event {
  public:
    window_of_event(COB_THIS* session, OB_OBJECT* object) : windows_(windows_of(session)) {
        FN_CTLDATA* record = windows_ ? app::record_of(session, object) : nullptr;
        FN_CTLDATA* around = record ? record->window_around() : nullptr;
        const rtmen* item = windows_ && !record ? menus::record_of(session, object) : nullptr;
        if (item) around = item->window;
        if (!around) return;
        is_set_ = true;
        before_ = std::exchange(windows_->current, around->window);
    }
    ~window_of_event() {
        if (!windows_) return;
        if (is_set_ && IsWindow(before_))
            windows_->current = before_;
        else if (!IsWindow(windows_->current))
            windows_->current = IsWindow(windows_->active) ? windows_->active : nullptr;
        if (!windows_->active || IsWindow(windows_->active)) return;
        HWND active = windows_->current;
        while (active && GetWindowLongPtrW(active, GWL_STYLE) & WS_CHILD) active = GetParent(active);
        windows_->active = active;
    }
    window_of_event(const window_of_event&) = delete;
    window_of_event& operator=(const window_of_event&) = delete;

  private:
    session_windows* windows_;
    HWND before_ = nullptr;
    bool is_set_ = false;
};

bool can_fire(COB_THIS* session, OB_OBJECT* object) {
    return object && session->run_mode != mode_design && !FN_RtSuspended(session);
}

event_result run(COB_THIS* session, OB_OBJECT* object, std::uint16_t slot,
                 std::span<value_record> arguments) {
    const window_of_event its_window(session, object);
    const rt_call_target target{0, object, target_object, 0};
    event_result result;
    result.status = static_cast<event_status>(rtRoutineExec(
        session, &target, arguments.data(), static_cast<std::uint32_t>(arguments.size()), slot, 1, 1));
    if (const expr_stack_slot* returned = result ? rtReturnValGet(session) : nullptr)
        if (!returned->value.is_null()) result.answer = returned->value.as_long();
    rtReturnValFree(session);
    return result;
}

event_result run_with_parameters(COB_THIS* session, OB_OBJECT* object, std::uint16_t event,
                                 std::uint16_t slot, WPARAM wparam, LPARAM lparam) {
    const objmgr::object_in_use used(session, object);
    app::event_arguments arguments(session, object, event, wparam, lparam);
    if (!used.exists() || arguments.has_lost_control()) return {};
    const event_result result = run(session, object, slot, arguments.values());
    if (result) arguments.write_back();
    return result;
}

struct events_of_classes {
    std::unordered_map<const OB_RUNTIME_CLASS*, std::weak_ptr<const scripted_events>> all;
};

bool has_script(COB_THIS* session, OB_RUNTIME_CLASS* its_class, std::uint16_t slot) {
    const ob_called_routine routine = objmgr::find_routine(session, its_class, slot);
    return routine && routine.prototype().routine_id != no_index;
}

scripted_events find_scripts(COB_THIS* session, OB_RUNTIME_CLASS* its_class) {
    scripted_events found;
    const ob_class_entry* record = its_class->record;
    for (const ob_event_item& each : std::span(record->event_table, record->ext->event_table_count))
        if (has_script(session, its_class, each.slot)) found.rows.push_back({each.token, each.slot});
    found.other = found.slot_of(ovm_other);
    return found;
}

std::uint16_t script_for(COB_THIS* session, OB_OBJECT* object, std::uint16_t event) {
    if (const FN_CTLDATA* record = app::record_of(session, object)) return record->events->slot_of(event);
    return app::scripts_of(session, object)->slot_of(event);
}

}  // namespace

std::uint16_t scripted_events::slot_of(std::uint16_t event) const {
    const auto found = std::ranges::lower_bound(rows, event, {}, &row::event);
    return found != rows.end() && found->event == event ? found->slot : no_event;
}

std::shared_ptr<const scripted_events> app::scripts_of(COB_THIS* session, OB_OBJECT* object) {
    OB_RUNTIME_CLASS* its_class = ob_get_obinst_record(object);
    if (!its_class || !its_class->record || !its_class->record->ext)
        return std::make_shared<scripted_events>();
    if (!windows_of(session)) return std::make_shared<scripted_events>(find_scripts(session, its_class));
    auto& known = windows_of(session)->attached.get<events_of_classes>().all[its_class];
    if (auto found = known.lock()) return found;
    auto made = std::make_shared<const scripted_events>(find_scripts(session, its_class));
    known = made;
    return made;
}

event_result app::fire(COB_THIS* session, OB_OBJECT* object, WPARAM wparam, LPARAM lparam,
                       std::uint16_t event) {
    if (!can_fire(session, object)) return {};
    const std::uint16_t slot = script_for(session, object, event);
    if (slot == no_event) return {event_absent};
    const app::told_message message(session, wparam, lparam);
    return run_with_parameters(session, object, event, slot, wparam, lparam);
}

event_result app::fire(HWND window, WPARAM wparam, LPARAM lparam, std::uint16_t event) {
    const FN_CTLDATA* record = app::record_of(window);
    return record ? app::fire(record->session, record->object, wparam, lparam, event) : event_result{};
}

event_result app::fire_with(COB_THIS* session, OB_OBJECT* object, std::uint16_t event,
                            std::span<value_record> arguments) {
    const std::uint16_t slot = can_fire(session, object) ? script_for(session, object, event) : no_event;
    if (slot != no_event) return run(session, object, slot, arguments);
    for (value_record& each : arguments) ot_free_val_ptr(session, &each);
    return {can_fire(session, object) ? event_absent : event_not_run};
}

std::uint32_t app::fire_by_slot(COB_THIS* session, OB_OBJECT* object, std::uint16_t slot) {
    if (!object || FN_RtSuspended(session)) return routine_failed;
    return run(session, object, slot, {}).status;
}

namespace {

void fire_tree(const kept_control& record, std::uint16_t event) {
    app::fire(record->session, record->object, 0, 0, event);
    if (!record) return;
    const std::vector<kept_control> parts(record->parts.begin(), record->parts.end());
    for (const kept_control& part : parts)
        if (part && part->family.takes_event(*part, event)) fire_tree(part, event);
}

}  // namespace

void app::fire_in_all(HWND window, std::uint16_t event) {
    if (const kept_control record(app::record_of(window)); record) fire_tree(record, event);
}

LRESULT app::run_event_of_message(FN_CTLDATA* record, std::uint32_t message, WPARAM wparam, LPARAM lparam,
                                  std::uint16_t event, bool* handled) {
    *handled = false;
    COB_THIS* session = record->session;
    if (!can_fire(session, record->object)) return 0;
    std::uint16_t slot = event == no_event ? no_event : record->events->slot_of(event);
    if (slot == no_event) {
        event = ovm_other;
        slot = record->events->other;
        if (slot == no_event) return 0;
    }
    app::told_message told(session, wparam, lparam);
    if (!told) return 0;
    told.set_sender(record->window, message);
    const app::message_answer answer(told);
    const event_result result = run_with_parameters(session, record->object, event, slot, wparam, lparam);
    *handled = result && (result.answer || answer.is_processed());
    return result.answer;
}

LRESULT app::notify_parent(HWND control, std::int32_t code) {
    const auto first = static_cast<WPARAM>(GetDlgCtrlID(control) & 0xFFFF) |
                       static_cast<WPARAM>(static_cast<std::uint16_t>(code)) << 16;
    return SendMessageW(GetParent(control), WM_COMMAND, first, reinterpret_cast<LPARAM>(control));
}
