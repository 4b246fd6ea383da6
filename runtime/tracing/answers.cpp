/*
 * Returns nodes to script, and builds or removes the native model of the current object.
 * build_model() needs a model that is already attached and not yet built. destroy_model() removes
 * it only once built, delete_model() in any state. After either, a new model must be attached
 * before the next build.
 */
#include "answers.h"

#include "objmgr/nocollection.h"
#include "progress.h"
#include "values/arrays.h"

namespace tracing {

std::uint32_t give_node(COB_THIS* session, std::uint16_t type, QuillonLevelObject* node) {
    OB_OBJECT* object = node ? node->getScriptObject(session) : nullptr;
    if (!object) return sysfunc::give(session, {0, value_word::heap | value_flag::null, type});
    // The class comes from the object itself, as it may be more specific than the type asked for.
    return sysfunc::give_object(session, object, ob_get_obinst_record(object)->class_id);
}

std::uint32_t give_nodes(COB_THIS* session, const sysfunc::variable& list, std::uint16_t type,
                         const std::vector<QuillonLevelObject*>& nodes) {
    // Until it is assigned to the caller's variable, the array is known only to this function, so
    // collection is held off meanwhile.
    objmgr::no_collection scope(session);
    const std::uint32_t handle = class_handle(session->system_typedef_group_id, type);
    ob_array* array = ot_array_create_unbounded(session, handle, value_word::heap);
    if (!array) return give_outcome(session, outcome::tracenotdone);
    for (std::uint32_t i = 0; i < nodes.size(); ++i) {
        value_record* place = array_item(array, i);
        if (!place) break;
        OB_OBJECT* object = nodes[i]->getScriptObject(session);
        // A node without an object still takes its place, as null, so positions match those in the
        // list.
        ot_assign_lvalue_obinst(session, place, object, !object);
    }
    ot_assign_ref_array(session, list.packet(), array, 0, type);
    return give_outcome(session, outcome::tracesuccess);
}

// With arguments, an object's routine is called to report progress, at intervals of so many percent.
std::uint32_t build_model(COB_THIS* session, std::uint32_t count) {
    if (refuses_tracing(session)) return give_outcome(session, outcome::tracerefused);
    sysfunc::arguments given(session, count);
    // The arguments are read in the order they were passed, and has_null() is asked after the
    // last.
    OB_OBJECT* object = count ? given.object() : nullptr;
    const std::u16string routine(count ? given.text() : u"");
    const std::int32_t percent = count ? given.long_number() : 0;
    if (count && (given.has_null() || !object)) return give_outcome(session, outcome::tracebadcallback);
    auto* model = called_on<trace_model>(session);
    if (!model) return give_outcome(session, outcome::tracenomodelobject);
    if (model->is_built()) return give_outcome(session, outcome::tracemodelexists);
    progress told(session);
    std::uint32_t prepared = outcome::tracesuccess;
    if (object) prepared = told.prepare(object, routine, percent);
    return give_outcome(session, prepared == outcome::tracesuccess ? model->build(session, told) : prepared);
}

static void delete_native(COB_THIS* session, QuillonLevelObject* native) {
    if (!native) return;
    // Detached first, so the script object doesn't refer to a native part that Release() may have
    // ended.
    QuillonLevelObject::bindInstance(session, session->current_object, nullptr);
    native->Release();
}

std::uint32_t destroy_model(COB_THIS* session) {
    auto* model = called_on<trace_model>(session);
    if (!model || !model->is_built()) return give_outcome(session, outcome::tracenomodel);
    delete_native(session, model);
    return give_outcome(session, outcome::tracesuccess);
}

std::uint32_t delete_model(COB_THIS* session) {
    delete_native(session, called_on<trace_model>(session));
    return give_outcome(session, outcome::tracesuccess);
}

}  // namespace tracing
