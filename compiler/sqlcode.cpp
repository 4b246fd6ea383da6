// Embedded SQL. A statement has a record in the group's pool, which tells the runtime its text and where the
// input values stand in it. Operands are pushed so that the runtime finds them in its order from the top.
#include "script.h"
#include "systemtypes.h"

namespace quillon {

namespace {

// As the runtime reads it; the rest is written there.
struct sql_record {
    std::uint32_t spare0 = 0;
    std::uint32_t into_flags = 0;
    std::uint32_t statement = 0;  // the record with the text, for those that have one more
    std::uint32_t name = 0;
    std::uint32_t markers = 0;
    std::uint32_t spare1 = 0;
    std::uint32_t text = 0;
    std::uint32_t dynamic = 0;  // 0xFFFF: the text comes from a staging area
    std::uint32_t spare2 = 0;
    std::uint16_t direction = 0, spare3 = 0;
    std::uint16_t inputs = 0, spare4 = 0;
    std::uint16_t columns = 0, spare5 = 0;
    std::uint32_t id = 0;
    std::uint32_t spare6 = 0;
    std::uint32_t group[2] = {};
};
static_assert(sizeof(sql_record) == 64 && offsetof(sql_record, text) == 24 && offsetof(sql_record, id) == 48);

}  // namespace

// The objects that SQL works with, and the global variables that usually hold them.
struct sql_object {
    std::u16string_view word;
    ob_class_id class_id;
    std::u16string_view what;
};
static constexpr sql_object transaction{u"sqlca", system_type::transaction::id, u"transaction"},
    staging_area{u"sqlsa", system_type::dynamicstagingarea::id, u"dynamicstagingarea"},
    description_area{u"sqlda", system_type::dynamicdescriptionarea::id, u"dynamicdescriptionarea"};

std::uint32_t script_compiler::keep_record(const sql_statement& each, bool with_text) {
    sql_record record;
    if (with_text) {
        record.text = keep_text(each.text);
        record.markers =
            keep_constant(each.markers.data(), static_cast<std::uint32_t>(each.markers.size_bytes()));
    }
    record.inputs = static_cast<std::uint16_t>(each.inputs.size());
    if (!each.into.empty()) {
        constexpr std::uint16_t has_indicator = 1;
        auto indicators = std::count_if(each.into_flags.begin(), each.into_flags.end(),
                                        [](std::uint16_t flags) { return flags & has_indicator; });
        record.columns = static_cast<std::uint16_t>(each.into.size() - static_cast<std::size_t>(indicators));
        record.into_flags =
            keep_constant(each.into_flags.data(), static_cast<std::uint32_t>(each.into_flags.size_bytes()));
    }
    bool selects = each.verb == sql_verb::select || each.verb == sql_verb::select_blob;
    if (selects && with_text) {
        sql_record inner = record;
        inner.columns = 0;
        record.statement = keep_constant(&inner, sizeof inner);
    }
    record.direction = each.direction;
    if (each.verb == sql_verb::declare_cursor || each.verb == sql_verb::declare_procedure) {
        record.name = keep_text(each.declared->text);
        record.dynamic = each.is_dynamic ? 0xFFFF : 0;
        record.id = unit_.group->name()[0] * 0x10000u + ++unit_.declared_cursors;
    }
    return keep_constant(&record, sizeof record);
}

// The declaration becomes the initial value of a variable.
void script_compiler::compile_declared(sql_statement& each) {
    bool is_cursor = each.verb == sql_verb::declare_cursor;
    for (expression* input : each.inputs) analyse(input);
    local* made = declare_local(each.line, each.declared,
                                {static_cast<std::uint16_t>(is_cursor ? type_cursor : type_dbproc)});
    if (!made) return;
    made->declared = &each;
    value_record& value = routine_->locals.entry(made->place.index)->value;
    value.bits = keep_record(each, !each.is_dynamic);
    value.set_kind(storage_kind::constant);
    value.flags &= ~value_flag::null;
}

void script_compiler::emit_sql_object(expression* object, const sql_object& usual, std::uint32_t line) {
    if (!object) {
        auto* named = unit_.memory.make<name_use>();
        named->kind = name_use::own_kind;
        named->line = line;
        named->word = unit_.names.find(usual.word);
        if (!scope_.find(line, named->word).is_known)
            return fail(line, message::no_transaction, {usual.word});
        object = named;
    }
    value_type type = analyse(object);
    if (type.code == type_void) return fail(line, message::no_value_here);
    if (!type.is_object() || relation_of(unit_, type.code, usual.class_id) != object_relation::fits)
        fail(line, message::not_a_transaction, {usual.what, text_of(unit_, type)});
    emit(*object);
}

void script_compiler::emit_inputs(std::span<expression*> inputs) {
    for (expression* each : inputs) {
        analyse(each);
        emit_owned(*each, each->type);
    }
}

void script_compiler::emit_into(std::span<expression*> variables) {
    for (expression* each : variables) {
        analyse(each);
        if (check_changeable(*each)) emit_reference(*each);
    }
}

const sql_statement* script_compiler::emit_declared(const sql_statement& each) {
    const local* found = find_local(each.declared);
    if (!found || !found->declared) {
        fail(each.line, message::not_a_cursor, {each.declared->text});
        return nullptr;
    }
    code_.emit(op_push_local_var, {found->place.index});
    return found->declared;
}

void script_compiler::compile_sql(sql_statement& each) {
    auto inputs = static_cast<std::uint16_t>(each.inputs.size()),
         into = static_cast<std::uint16_t>(each.into.size());
    auto emit_transaction = [&] { emit_sql_object(each.transaction, transaction, each.line); };
    switch (each.verb) {
        case sql_verb::connect: return emit_transaction(), code_.emit(op_dbstart);
        case sql_verb::disconnect: return emit_transaction(), code_.emit(op_dbstop);
        case sql_verb::commit: return emit_transaction(), code_.emit(op_dbcommit);
        case sql_verb::rollback: return emit_transaction(), code_.emit(op_dbrollback);
        case sql_verb::insert:
        case sql_verb::update:
        case sql_verb::erase: {
            emit_inputs(each.inputs);
            if (each.declared) emit_declared(each);
            emit_transaction();
            bool erases = each.verb == sql_verb::erase;
            opcode code = each.declared ? (erases ? op_dbdeletewithcurs : op_dbupdatewithcurs)
                          : each.verb == sql_verb::insert ? op_dbinsert
                          : erases                        ? op_dbdelete
                                                          : op_dbupdate;
            return code_.emit_wide(code, keep_record(each, true), {inputs});
        }
        case sql_verb::select:
        case sql_verb::select_blob:
            emit_into(each.into);
            emit_inputs(each.inputs);
            emit_transaction();
            return code_.emit_wide(each.verb == sql_verb::select ? op_dbselect : op_dbselectblob,
                                   keep_record(each, true), {inputs, into});
        case sql_verb::update_blob:
            if (!each.source) return;
            analyse_as(each.source, {type_blob});
            emit_as(*each.source, {type_blob});
            emit_inputs(each.inputs);
            emit_transaction();
            return code_.emit_wide(op_dbupdateblob, keep_record(each, true), {inputs});
        case sql_verb::declare_cursor:
        case sql_verb::declare_procedure: return compile_declared(each);
        case sql_verb::open:
        case sql_verb::execute: return compile_open(each);
        case sql_verb::fetch: return compile_fetch(each);
        case sql_verb::close: {
            const sql_statement* declared = emit_declared(each);
            if (!declared) return;
            emit_sql_object(declared->transaction, declared->is_dynamic ? staging_area : transaction,
                            each.line);
            return code_.emit(op_dbclose);
        }
        case sql_verb::execute_immediate:
            analyse_as(each.source, {type_string});
            emit_as(*each.source, {type_string});
            emit_transaction();
            return code_.emit(op_dbexecuteimmed);
        case sql_verb::prepare:
            emit_sql_object(each.descriptor, staging_area, each.line);
            analyse_as(each.source, {type_string});
            emit_as(*each.source, {type_string});
            emit_transaction();
            return code_.emit(op_dbprepare);
        case sql_verb::describe:
            emit_sql_object(each.transaction, staging_area, each.line);
            emit_sql_object(each.descriptor, description_area, each.line);
            return code_.emit(op_dbdescribe);
    }
}

// open CURSOR, execute PROCEDURE, execute STAGING-AREA
void script_compiler::compile_open(sql_statement& each) {
    auto inputs = static_cast<std::uint16_t>(each.inputs.size());
    const local* found = find_local(each.declared);
    bool opens = each.verb == sql_verb::open;
    if (!opens && (!found || !found->declared)) {
        auto* area = unit_.memory.make<name_use>();
        area->kind = name_use::own_kind;
        area->line = each.line;
        area->word = each.declared;
        emit_sql_object(area, staging_area, each.line);
        emit_inputs(each.inputs);
        return code_.emit_wide(op_dbexecutedyn, keep_record(each, false), {inputs});
    }
    if (each.descriptor) emit_sql_object(each.descriptor, description_area, each.line);
    bool is_dynamic = found && found->declared && found->declared->is_dynamic;
    if (is_dynamic && !each.descriptor) emit_inputs(each.inputs);
    const sql_statement* declared = emit_declared(each);
    if (!declared) return;
    if (is_dynamic) {
        emit_sql_object(declared->transaction, staging_area, each.line);
        std::uint32_t record = keep_record(each, false);
        if (each.descriptor)
            return code_.emit_wide(opens ? op_dbopendynwithdesc : op_dbexecdynwithdesc, record);
        return code_.emit_wide(opens ? op_dbopendyn : op_dbexecdynproc, record, {inputs});
    }
    emit_sql_object(declared->transaction, transaction, each.line);
    emit_inputs(declared->inputs);
    code_.emit(opens ? op_dbopen : op_dbexecute, {static_cast<std::uint16_t>(declared->inputs.size())});
}

void script_compiler::compile_fetch(sql_statement& each) {
    if (each.descriptor) emit_sql_object(each.descriptor, description_area, each.line);
    emit_into(each.into);
    const sql_statement* declared = emit_declared(each);
    if (!declared) return;
    emit_sql_object(declared->transaction, declared->is_dynamic ? staging_area : transaction, each.line);
    std::uint32_t record = keep_record(each, false);
    if (each.descriptor) return code_.emit_wide(op_dbfetchwithdesc, record);
    code_.emit_wide(op_dbfetch, record, {static_cast<std::uint16_t>(each.into.size())});
}

}  // namespace quillon
