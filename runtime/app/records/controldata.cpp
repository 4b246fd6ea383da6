#include "app/records/controldata.h"

#include "app/records/families.h"
#include "objmgr/calls.h"
#include "objmgr/callscopes.h"
#include "objmgr/linker.h"
#include "objmgr/sessionwindows.h"
#include "systemtypes/gridlet.h"
#include "systemtypes/windows.h"

namespace {

// Finds the record of a window. Each thread has its own windows, so the map needs no lock.
thread_local std::unordered_map<HWND, FN_CTLDATA*> records_of_thread;

bool is_seen(const FN_CTLDATA& record) { return record.class_id() != system_type::datastore::id; }

}  // namespace

FN_CTLDATA::FN_CTLDATA(COB_THIS* its_session, OB_OBJECT* its_object, const visible_class& shown_class)
    : session(its_session),
      its_class(shown_class),
      family(family_of(shown_class.id)),
      object(its_object),
      events(app::scripts_of(its_session, its_object)) {
    ob_insert_inst_ref_dbg(session, object, &object, "fnctldat", __LINE__);
    if (class_id() == system_type::window::id) as_window = std::make_unique<window_state>();
}

FN_CTLDATA::~FN_CTLDATA() = default;

void control_list::add(FN_CTLDATA* record) {
    record->previous_ = last_;
    (last_ ? last_->next_ : first_) = record;
    last_ = record;
    ++size_;
    seen_ += is_seen(*record);
}

void control_list::end(FN_CTLDATA* record) {
    if (std::exchange(record->has_ended_, true)) return;
    if (record->previous_ || record->next_ || first_ == record) {
        (record->previous_ ? record->previous_->next_ : first_) = record->next_;
        (record->next_ ? record->next_->previous_ : last_) = record->previous_;
        --size_;
        seen_ -= is_seen(*record);
    }
    if (FN_CTLDATA* holder = std::exchange(record->holder, nullptr)) std::erase(holder->parts, record);
    for (FN_CTLDATA* part : std::exchange(record->parts, {})) part->holder = nullptr;
    if (HWND window = std::exchange(record->window, nullptr)) records_of_thread.erase(window);
    const kept_control kept(record);
    // Releasing the object may destroy it, which runs scripts.
    if (record->object) ob_clear_instance_ref(record->session, &record->object);
}

std::vector<kept_control> control_list::all() const {
    std::vector<kept_control> found;
    found.reserve(size_);
    for (FN_CTLDATA* each = first_; each; each = each->next_) found.emplace_back(each);
    return found;
}

FN_CTLDATA* app::make_record(COB_THIS* session, OB_OBJECT* object) {
    const visible_class* its_class =
        object ? find_visible_class(ob_get_obinst_system_class(session, object)) : nullptr;
    return its_class && windows_of(session) ? new FN_CTLDATA(session, object, *its_class) : nullptr;
}

void app::list_record(FN_CTLDATA* record) {
    COB_THIS* session = record->session;
    windows_of(session)->controls.add(record);
    if (!record->window) return;
    records_of_thread[record->window] = record;
    if (record->object)
        visible_fields(*record).set(
            attribute::handle, static_cast<std::int32_t>(reinterpret_cast<std::intptr_t>(record->window)));
}

bool app::end_record(FN_CTLDATA* record) {
    COB_THIS* session = record->session;
    control_list& all = windows_of(session)->controls;
    const kept_control kept(record);
    while (!record->parts.empty()) app::end_record(record->parts.back());
    const objmgr::object_in_use object(session, record->made_by_script ? record->object : nullptr);
    if (kept) {
        if (record->object) visible_fields(*record).set(attribute::handle, 0);
        all.end(record);
    }
    if (object) ob_destroy_obinst(session, object);
    return all.seen() == 0;
}

FN_CTLDATA* app::record_of(HWND window) {
    const auto found = records_of_thread.find(window);
    return found == records_of_thread.end() ? nullptr : found->second;
}

FN_CTLDATA* app::record_of(COB_THIS* session, OB_OBJECT* object) {
    if (!object || !windows_of(session) || (object->runtime_class && object->runtime_class->is_menu))
        return nullptr;
    const visible_class* its_class = find_visible_class(ob_get_obinst_system_class(session, object));
    if (!its_class) return nullptr;
    const std::int32_t handle = visible_fields(session, object, *its_class).number(attribute::handle);
    FN_CTLDATA* record = app::record_of(reinterpret_cast<HWND>(std::intptr_t{handle}));
    if (record && record->object == object) return record;
    // Only drawing objects and data stores have no window.
    if (its_class->control && its_class->id != system_type::datastore::id) return nullptr;
    return windows_of(session)->controls.find(
        [object](const FN_CTLDATA& each) { return each.object == object; });
}

COB_THIS* FN_SessionFromHwnd(HWND window) {
    const FN_CTLDATA* record = app::record_of(window);
    return record ? record->session : nullptr;
}

std::vector<HWND> app::list_windows(COB_THIS* session, HWND opener) {
    std::vector<HWND> found;
    if (windows_of(session))
        windows_of(session)->controls.for_each([&](const FN_CTLDATA& each) {
            if (each.as_window && each.window && (!opener || each.opener == opener))
                found.push_back(each.window);
        });
    return found;
}
