// Pipelines copy rows from one database to another, which the engine does. For each pipeline this file keeps
// the Gridlet with the refused rows, and whether a script has cancelled the copying.
#include "app/records/events.h"
#include "engine/errornumbers.h"
#include "host.h"
#include "objmgr/backing.h"
#include "objmgr/callscopes.h"
#include "objmgr/linker.h"
#include "objmgr/sessionwindows.h"
#include "retrievalarguments.h"
#include "sysfunc/arguments.h"
#include "systemtypes/database.h"

namespace {

using pipeline_field = system_type::pipeline::field;

struct copying {
    gridlet::number refused = 0;
    bool is_cancelled = false;
};
struct pipes_of_session {
    std::unordered_map<const OB_OBJECT*, copying> all;
};

// Returns the state of a pipeline; null without an object or an application.
copying* pipe_of(COB_THIS* session, OB_OBJECT* object) {
    return object && windows_of(session) ? &windows_of(session)->attached.get<pipes_of_session>().all[object]
                                         : nullptr;
}

std::u16string text_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    const auto* text = static_cast<const char16_t*>(ob_get_ptr_field(session, object, field));
    return text ? text : u"";
}

// Loads the definition that the field "definitionname" names. It is empty when there is no such entry.
void load_definition(COB_THIS* session, OB_OBJECT* pipeline) {
    const std::u16string name = text_field(session, pipeline, pipeline_field::definitionname);
    if (name.empty()) return;
    std::u16string definition;
    value_record copy;
    gridlets::host_of(session)->read_definition(name + u".srp", definition);
    if (sql::from_database(session, {.text = definition}, type_string, copy))
        ob_set_field(session, pipeline, pipeline_field::definitiontext, &copy);
}

// Sets the counts and runs the script of `pipemeter`. False when the copying is to end.
bool tell(COB_THIS* session, const objmgr::object_in_use& pipeline, const gridlet::copy_counts& counts) {
    if (!pipeline.exists()) return false;
    ob_set_long_field(session, pipeline, pipeline_field::rowsread, counts.read);
    ob_set_long_field(session, pipeline, pipeline_field::rowswritten, counts.written);
    ob_set_long_field(session, pipeline, pipeline_field::rowsrefused, counts.refused);
    app::fire_with(session, pipeline, ovm_pipemeter, {});
    return pipeline.exists() && !pipe_of(session, pipeline)->is_cancelled && !session->pending_exception &&
           !session->stop_requested;
}

// Copies rows from one database to another. Without `from` it tries again to write the refused rows.
std::int32_t copy(COB_THIS* session, OB_OBJECT* from, OB_OBJECT* to,
                  std::span<const gridlet::argument_values> arguments) {
    const objmgr::object_in_use pipeline(session, session->current_object);
    copying* state = pipe_of(session, pipeline);
    gridlet::external_functions* engine = state ? gridlets::load_engine() : nullptr;
    const sql::transaction source = from ? sql::resolve(session, from) : nullptr,
                           target = sql::resolve(session, to);
    // The pipeline's class may have set the name without an assignment that loads the definition.
    if (text_field(session, pipeline, pipeline_field::definitiontext).empty())
        load_definition(session, pipeline);
    const std::u16string definition = text_field(session, pipeline, pipeline_field::definitiontext);
    if (!engine || !target || !target->connection || (from && (!source || !source->connection))) return -1;
    if (definition.empty()) return -1;
    const auto read_from = source ? source->connection : nullptr, write_to = target->connection;
    state->is_cancelled = false;
    app::fire_with(session, pipeline, ovm_pipestart, {});
    const auto is_connected = [&] {
        return target->connection == write_to && (!source || source->connection == read_from);
    };
    if (!pipeline.exists() || !is_connected()) return -1;
    gridlet::copy_mistake mistake;
    const std::int32_t result = engine->copy_rows(
        {definition, read_from.get(), write_to.get(), pipe_of(session, pipeline)->refused, arguments,
         [&](const gridlet::copy_counts& counts) {
             return tell(session, pipeline, counts) && is_connected();
         }},
        mistake);
    const sql::transaction& wrong = source && !mistake.is_of_target ? source : target;
    if (result == gridlet::answer::failed && wrong->object)
        rtdb_set_sqlca(session, wrong->object, -1, 0, 0, 0, mistake.text.c_str());
    for (const sql::transaction& each : {source, target})
        if (result == gridlet::answer::done && each && each->object)
            rtdb_set_sqlca(session, each->object, 0, 0, 0, 0, u"");
    if (pipeline.exists()) app::fire_with(session, pipeline, ovm_pipeend, {});
    return result;
}

}  // namespace

namespace backing {

const object_backing& pipelines() {
    static constexpr struct : object_backing {
        void assigned(COB_THIS* session, OB_OBJECT* pipeline, std::uint32_t field) const override {
            if (field == pipeline_field::definitionname) load_definition(session, pipeline);
        }
    } of_pipelines;
    return of_pipelines;
}

}  // namespace backing

OV_EXPORT std::uint32_t fnpipeCreate(COB_THIS* session, std::uint32_t) {
    return sysfunc::give_number<type_longptr>(session, pipe_of(session, session->current_object) != nullptr);
}

OV_EXPORT std::uint32_t fnpipeDestroy(COB_THIS* session, std::uint32_t) {
    const bool was_there =
        windows_of(session) &&
        windows_of(session)->attached.get<pipes_of_session>().all.erase(session->current_object);
    return sysfunc::give_success(session, was_there);
}

OV_EXPORT std::uint32_t fnStart(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    OB_OBJECT *from = given.object(), *to = given.object(), *refused = given.object();
    if (given.has_null() || !from || !to || !refused) return sysfunc::give_null(session, type_int);
    gridlets::retrieval_arguments arguments(session);
    bool are_values = true;
    while (given.has_more()) {
        const value_record* each = given.value();
        are_values &= each && arguments.add(*each);
    }
    constexpr std::int16_t bad_argument = -6;
    if (!are_values) return sysfunc::give_int(session, bad_argument);
    if (copying* state = pipe_of(session, session->current_object))
        state->refused = gridlets::find_number(session, refused);
    return sysfunc::give_int(session, static_cast<std::int16_t>(copy(session, from, to, arguments.all())));
}

OV_EXPORT std::uint32_t fnRepair(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    OB_OBJECT* to = given.object();
    if (!to) return sysfunc::give_null(session, type_int);
    return sysfunc::give_int(session, static_cast<std::int16_t>(copy(session, nullptr, to, {})));
}

// Cancels copying. Rows that were copied already stay.
OV_EXPORT std::uint32_t fnCancel(COB_THIS* session, std::uint32_t) {
    copying* state = pipe_of(session, session->current_object);
    if (state) state->is_cancelled = true;
    return sysfunc::give_success(session, state != nullptr);
}
