// Makes, finds and ends the Gridlet of an object, which keeps its number in the engine.
#include "gridlets/gridlets.h"

#include <atomic>
#include <mutex>

#include "app/records/controldata.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "host.h"
#include "objmgr/backing.h"
#include "objmgr/linker.h"
#include "shr/dynlib.h"
#include "shr/text.h"
#include "sysfunc/arguments.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/gridlet.h"
#include "win/module.h"

namespace {

constexpr char16_t engine_name[] = u"ovgte190.dll";

using gridlets::field_of_name;
using gridlets::session_host;

gridlet::number number_of(const OB_OBJECT* object) {
    return static_cast<gridlet::number>(reinterpret_cast<std::uintptr_t>(object->underlying));
}

bool is_gridlet(COB_THIS* session, OB_OBJECT* object) {
    return field_of_name(session, object) ||
           (object && ob_get_obinst_system_class(session, object) == system_type::gridletchild::id);
}

// Makes an object for a Gridlet and puts it into a variable. False when it can't be made.
bool give_to(COB_THIS* session, const sysfunc::variable& variable, std::uint16_t kind,
             gridlet::number number) {
    OB_OBJECT* object = nullptr;
    if (!number || !ob_instantiate_system_object(session, kind, &object)) return false;
    object->underlying = reinterpret_cast<void*>(std::uintptr_t{number});
    variable.set({reinterpret_cast<std::uint64_t>(object), value_word::heap, kind});
    return true;
}

// Gives the Gridlet the definition that the field "gridletname" names: a library entry or a stored report.
// Does nothing when the field is empty.
void define(COB_THIS* session, OB_OBJECT* object, gridlet::semantic_functions& gridlet) {
    const std::u16string name = gridlets::definition_name(session, object);
    if (name.empty()) return;
    std::u16string definition, mistakes;
    const bool is_report = name.size() > 4 && shr_text_same_name(name.c_str() + name.size() - 4, u".hvr");
    const bool is_made = is_report
                             ? gridlet.import_file(name, system_type::savetype::item::savereport, {}) >= 0
                             : gridlets::host_of(session)->read_entry(name, definition) &&
                                   gridlet.define(definition, mistakes, name);
    if (is_made) return;
    const std::u16string told = mistakes.empty() ? name : name + u", " + mistakes;
    rt_formatted_error(session, error::no_gridlet, told.c_str());
}

// Destroys the Gridlet of an object. A child only loses its object, since it belongs to its parent.
void end_gridlet(COB_THIS* session, OB_OBJECT* object) {
    session_host* host = object->underlying ? gridlets::host_if_any(session) : nullptr;
    if (!host || !is_gridlet(session, object)) return;
    const gridlet::number number = number_of(object);
    object->underlying = nullptr;
    if (!field_of_name(session, object)) return;
    host->remove(number);
    gridlets::load_engine()->destroy(number);
}

}  // namespace

// After a failure the next call tries again, since only memory or a file descriptor may have been missing.
gridlet::external_functions* gridlets::load_engine() {
    static std::atomic<gridlet::external_functions*> loaded{nullptr};
    if (gridlet::external_functions* it = loaded) return it;
    static std::mutex loading;
    const std::lock_guard lock(loading);
    const HMODULE module = loaded ? nullptr : shr_load_library(engine_name);
    if (!module) return loaded;
    auto* get = reinterpret_cast<gridlet::engine_function*>(shr_get_proc_address(module, "gridlet_engine"));
    if (get) loaded = get();
    return loaded;
}

std::shared_ptr<gridlet::semantic_functions> gridlets::find(COB_THIS* session, OB_OBJECT* object) {
    if (!is_gridlet(session, object)) return nullptr;
    session_host* host = gridlets::host_of(session);
    gridlet::external_functions* engine = host ? gridlets::load_engine() : nullptr;
    if (host && !engine)
        rt_formatted_error(session, error::no_gridlet_engine, win::load_failure(engine_name).c_str());
    if (!engine) return nullptr;
    const bool is_new = !object->underlying && field_of_name(session, object);
    if (is_new) {
        const gridlet::number number = engine->create(*host);
        object->underlying = reinterpret_cast<void*>(std::uintptr_t{number});
        host->add(number, object);
    }
    std::shared_ptr<gridlet::semantic_functions> found = engine->find(number_of(object));
    if (is_new && found) define(session, object, *found);
    return found;
}

gridlet::number gridlets::find_number(COB_THIS* session, OB_OBJECT* object) {
    return gridlets::find(session, object) ? number_of(object) : 0;
}

HWND FN_GTGetHandle(COB_THIS* session, OB_OBJECT* object) {
    const FN_CTLDATA* record = is_gridlet(session, object) ? app::record_of(session, object) : nullptr;
    return record ? record->window : nullptr;
}

bool gridlets::set_action_code(COB_THIS* session, OB_OBJECT* object, std::int32_t code) {
    session_host* host = gridlets::host_if_any(session);
    return host && host->set_action_code(object, code);
}

void gridlets::connection_ends(COB_THIS* session, const shr::db::connection& ended) {
    session_host* host = gridlets::host_if_any(session);
    // When the library could not be loaded, there are no Gridlets.
    gridlet::external_functions* engine = host ? gridlets::load_engine() : nullptr;
    if (engine) engine->connection_ends(*host, ended);
}

namespace backing {

const object_backing& gridlets() {
    static constexpr struct : object_backing {
        void assigned(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) const override {
            if (!field || field != field_of_name(session, object)) return;
            const bool is_known = object->underlying;
            const auto found = gridlets::find(session, object);
            if (is_known && found) define(session, object, *found);
        }
        void ends(COB_THIS* session, OB_OBJECT* object) const override { end_gridlet(session, object); }
    } of_gridlets;
    return of_gridlets;
}

}  // namespace backing

OV_EXPORT std::uint32_t fngtGetChild(COB_THIS* session, std::uint32_t count) {
    const auto parent = gridlets::find(session, session->current_object);
    sysfunc::arguments given(session, count);
    const std::u16string_view column = given.text();
    const sysfunc::variable variable = given.reference();
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type_int);
    const gridlet::number child = parent ? parent->child_of(column) : 0;
    return sysfunc::give_success(session, give_to(session, variable, system_type::gridletchild::id, child));
}

// A data store gets its Gridlet when it is first needed. `create` makes it now, so that scripts learn of a
// wrong name.
OV_EXPORT std::uint32_t fnDataStoreCreate(COB_THIS* session, std::uint32_t) {
    return sysfunc::give_success(session, gridlets::find(session, session->current_object) != nullptr);
}

OV_EXPORT std::uint32_t fnDataStoreDestroy(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* object = session->current_object;
    const bool had_gridlet = object && object->underlying;
    if (had_gridlet) end_gridlet(session, object);
    return sysfunc::give_success(session, had_gridlet);
}
