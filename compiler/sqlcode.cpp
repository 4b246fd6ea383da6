// Embedded SQL. A statement has a record in the group's pool, which tells the runtime its text and where the
// input values stand in it. The operand that the runtime takes first is pushed last.
//
// A cursor or procedure is a variable that holds its declaration. Names in a declaration are looked up where
// it stands; each statement that uses the cursor reads their values.
#include "inheritedcursors.h"
#include "script.h"
#include "systemtypes/database.h"

namespace quillon {

// The objects that SQL works with, and the global variables that usually hold them.
struct sql_object {
    std::u16string_view word;
    ob_class_id class_id;
    std::u16string_view what;
};

namespace {

constexpr sql_object transaction{u"sqlca", system_type::transaction::id, u"transaction"},
    staging_area{u"sqlsa", system_type::dynamicstagingarea::id, u"dynamicstagingarea"},
    description_area{u"sqlda", system_type::dynamicdescriptionarea::id, u"dynamicdescriptionarea"};

std::uint16_t count_of(std::span<expression*> values) { return static_cast<std::uint16_t>(values.size()); }

}  // namespace

sql::record script_compiler::record_with_text(const sql_statement& each) {
    sql::record record;
    record.text = keep_text(each.text);
    record.inputs = count_of(each.inputs);
    if (!each.markers.empty())
        record.markers =
            keep_constant(each.markers.data(), static_cast<std::uint32_t>(each.markers.size_bytes()));
    return record;
}

expression* script_compiler::analyse_sql_object(expression* object, const sql_object& usual,
                                                std::uint32_t line) {
    if (!object) {
        name_use* named = make_name(line, unit_.names.find(usual.word));
        object = named;
        if (!scope_.find(line, named->word).is_known)
            return fail(line, message::no_transaction, {usual.word}), object;
    }
    value_type type = analyse(object);
    if (type.code == type_void)
        fail(line, message::no_value_here);
    else if (!type.is_object() || relation_of(unit_, type.code, usual.class_id) != object_relation::fits)
        fail(line, message::not_a_transaction, {usual.what, text_of(unit_, type)});
    return object;
}

void script_compiler::emit_sql_object(expression* object, const sql_object& usual, std::uint32_t line) {
    emit(*analyse_sql_object(object, usual, line));
}

// An array of characters counts as a text.
void script_compiler::analyse_sql_value(expression* value) {
    value_type type = analyse(value);
    if (type.code == type_void) return fail(value->line, message::no_value_here);
    if (is_class_type(type.code) || (type.is_array && type.code != type_char))
        fail(value->line, message::not_for_database, {text_of(unit_, type)});
}

// Pushes copies, as events of the transaction may change the variables while the statement runs.
void script_compiler::emit_inputs(std::span<expression*> inputs) {
    for (expression* each : inputs) {
        analyse_sql_value(each);
        emit_owned(*each, each->type);
    }
}

void script_compiler::emit_source(expression* value, std::uint16_t type) {
    analyse_as(value, {type});
    emit_owned(*value, {type});
}

std::uint16_t script_compiler::emit_into(std::span<const sql_target> targets, sql::record& record) {
    std::vector<std::uint16_t> flags;
    auto add = [&](expression* variable, std::uint16_t more) {
        analyse_sql_value(variable);
        if (!check_changeable(*variable)) return;
        if (!is_variable(*variable)) return fail(variable->line, message::not_a_variable);
        flags.push_back(emit_reference(*variable) ? more | sql::into_flag::own_packet : more);
    };
    for (const sql_target& each : targets) {
        add(each.variable, each.indicator ? sql::into_flag::has_indicator : 0);
        if (!each.indicator) continue;
        add(each.indicator, 0);
        const value_type& type = each.indicator->type;
        if (!type.is(type_int) && !type.is(type_long) && !type.is(type_longlong))
            fail(each.indicator->line, message::whole_number_needed, {text_of(unit_, type)});
    }
    if (has_failed_) return 0;
    record.columns = static_cast<std::uint16_t>(targets.size());
    record.into_flags =
        keep_constant(flags.data(), static_cast<std::uint32_t>(flags.size() * sizeof flags[0]));
    return static_cast<std::uint16_t>(flags.size());
}

// Finds the variable of a cursor. Each script that uses a cursor of the class or an ancestor gets a variable
// for it; to the runtime they are all the same cursor.
const script_compiler::local* script_compiler::find_cursor(const sql_statement& used) {
    if (const local* found = find_local(used.declared)) return found->declared ? found : nullptr;
    for (sql_statement* each : owner_.source->cursors)
        if (each->declared == used.declared) return declare_cursor(*each);
    const sql_statement* inherited = find_inherited(used);
    return inherited ? declare_cursor(*inherited) : nullptr;
}

const sql_statement* script_compiler::find_inherited(const sql_statement& used) {
    auto known = std::ranges::find(owner_.inherited_cursors, used.declared, &sql_statement::declared);
    if (known != owner_.inherited_cursors.end()) return *known;
    const auto [declared, class_id] = find_inherited_cursor(unit_, owner_, used.declared);
    if (!declared) return nullptr;
    name_scope theirs(unit_, class_id);
    const routine head{};
    declared_script none{&head, {}, {}};
    // The cursor's declaration may name what only its own entry sees, such as shared variables. Messages
    // about it would tell lines of that entry, so a single one at the statement that uses the cursor replaces
    // them.
    report told = std::exchange(unit_.errors, {});
    script_compiler(unit_, owner_, none, theirs).compile_declared(*declared);
    std::swap(told, unit_.errors);
    if (!told.is_empty())
        fail(used.line, message::member_hidden,
             {text_of(unit_, {class_id}) + u'.' + std::u16string(used.declared->text)});
    return owner_.inherited_cursors.emplace_back(declared);
}

const script_compiler::local* script_compiler::find_declared(const sql_statement& each) {
    const local* found = find_cursor(each);
    if (!found) return fail(each.line, message::not_a_cursor, {each.declared->text}), nullptr;
    bool has_values = each.descriptor || (!each.inputs.empty() && each.text.empty());
    if (has_values && !found->declared->staging_area)
        fail(each.line, message::not_dynamic, {each.declared->text});
    return found;
}

// Pushes the cursor or procedure, then its staging area or transaction.
void script_compiler::emit_declared(const local& variable) {
    code_.emit(op_push_local_var, {variable.place.index});
    const sql_statement& declared = *variable.declared;
    emit(declared.staging_area ? *declared.staging_area : *declared.transaction);
}

void script_compiler::compile_sql(sql_statement& each) {
    auto finish = [&](opcode code) {
        emit_sql_object(each.transaction, transaction, each.line);
        code_.emit(code);
    };
    switch (each.verb) {
        case sql_verb::connect: return finish(op_dbstart);
        case sql_verb::disconnect: return finish(op_dbstop);
        case sql_verb::commit: return finish(op_dbcommit);
        case sql_verb::rollback: return finish(op_dbrollback);
        case sql_verb::insert:
        case sql_verb::update:
        case sql_verb::erase:
        case sql_verb::update_blob: return compile_change(each);
        case sql_verb::select:
        case sql_verb::select_blob: return compile_select(each);
        case sql_verb::declare_cursor:
        case sql_verb::declare_procedure: compile_declared(each); return void(declare_cursor(each));
        case sql_verb::open: return compile_open(each);
        case sql_verb::execute:
            return each.declared && find_cursor(each) ? compile_open(each) : compile_prepared(each);
        case sql_verb::fetch: return compile_fetch(each);
        case sql_verb::close:
            if (const local* found = find_declared(each)) emit_declared(*found);
            return code_.emit(op_dbclose);
        case sql_verb::execute_immediate:
            emit_source(each.source, type_string);
            return finish(op_dbexecuteimmed);
        case sql_verb::prepare:
            emit_sql_object(each.staging_area, staging_area, each.line);
            emit_source(each.source, type_string);
            return finish(op_dbprepare);
        case sql_verb::describe:
            emit_sql_object(each.staging_area, staging_area, each.line);
            emit_sql_object(each.descriptor, description_area, each.line);
            return code_.emit(op_dbdescribe);
    }
}

void script_compiler::compile_change(sql_statement& each) {
    bool erases = each.verb == sql_verb::erase;
    opcode code = each.verb == sql_verb::insert        ? op_dbinsert
                  : each.verb == sql_verb::update_blob ? op_dbupdateblob
                  : each.declared                      ? (erases ? op_dbdeletewithcurs : op_dbupdatewithcurs)
                  : erases                             ? op_dbdelete
                                                       : op_dbupdate;
    if (each.source) emit_inputs({&each.source, 1});
    emit_inputs(each.inputs);
    if (!each.declared)
        emit_sql_object(each.transaction, transaction, each.line);
    else if (each.transaction)
        fail(each.line, message::other_transaction, {each.declared->text});
    else if (const local* found = find_declared(each))
        emit_declared(*found);
    code_.emit_wide(code, keep_record(record_with_text(each)), {count_of(each.inputs)});
}

void script_compiler::compile_select(sql_statement& each) {
    bool is_blob = each.verb == sql_verb::select_blob;
    if (is_blob && each.into.size() > 1) fail(each.line, message::one_blob);
    sql::record record;
    record.statement = keep_record(record_with_text(each));
    std::uint16_t into = emit_into(each.into, record);
    emit_inputs(each.inputs);
    emit_sql_object(each.transaction, transaction, each.line);
    code_.emit_wide(is_blob ? op_dbselectblob : op_dbselect, keep_record(record),
                    {count_of(each.inputs), into});
}

bool script_compiler::declare_cursors() {
    const std::vector<sql_statement*>& all = owner_.source->cursors;
    for (sql_statement* each : all) {
        if (*std::ranges::find(all, each->declared, &sql_statement::declared) != each)
            fail(each->line, message::declared_twice, {each->declared->text});
        compile_declared(*each);
    }
    return !has_failed_;
}

void script_compiler::compile_declared(sql_statement& each) {
    for (expression* input : each.inputs) analyse_sql_value(input);
    expression* object = each.staging_area ? analyse_sql_object(each.staging_area, staging_area, each.line)
                                           : each.transaction =
                                                 analyse_sql_object(each.transaction, transaction, each.line);
    if (may_call(*object) ||
        std::ranges::any_of(each.inputs, [this](auto* input) { return may_call(*input); }))
        fail(each.line, message::call_in_declaration);

    sql::record record = record_with_text(each);
    record.name = keep_text(each.declared->text);
    record.source = each.staging_area ? sql::record::from_staging_area : 0;
    record.id = each.id ? each.id : ++unit_.declared_cursors;
    each.record = keep_record(record);
}

// Declares a variable whose initial value is the declaration of the cursor or procedure.
const script_compiler::local* script_compiler::declare_cursor(const sql_statement& each) {
    std::uint16_t type = each.verb == sql_verb::declare_cursor ? type_cursor : type_dbproc;
    local* made = declare_local(each.line, each.declared, {type});
    if (!made) return nullptr;
    made->declared = &each;
    value_record& value = routine_->locals.entry(made->place.index)->value;
    value.bits = each.record;
    value.set_kind(storage_kind::constant);
    value.flags &= ~value_flag::null;
    return made;
}

// open CURSOR, execute PROCEDURE
void script_compiler::compile_open(sql_statement& each) {
    const local* found = find_declared(each);
    if (!found) return;
    // Copied, since new hidden variables may move the others from here on.
    const local variable = *found;
    const sql_statement& declared = *variable.declared;
    bool opens = declared.verb == sql_verb::declare_cursor;
    if (opens != (each.verb == sql_verb::open))
        return fail(each.line, message::wrong_start, {each.declared->text, opens ? u"open" : u"execute"});
    if (!declared.staging_area) {
        emit_declared(variable);
        for (expression* input : declared.inputs) emit_owned(*input, input->type);
        return code_.emit(opens ? op_dbopen : op_dbexecute, {count_of(declared.inputs)});
    }
    if (each.descriptor) emit_sql_object(each.descriptor, description_area, each.line);
    emit_inputs(each.inputs);
    emit_declared(variable);
    if (each.descriptor)
        return code_.emit_wide(opens ? op_dbopendynwithdesc : op_dbexecdynwithdesc, keep_record({}));
    code_.emit_wide(opens ? op_dbopendyn : op_dbexecdynproc, keep_record({}), {count_of(each.inputs)});
}

// execute STAGING-AREA
void script_compiler::compile_prepared(sql_statement& each) {
    if (each.descriptor) return fail(each.line, message::descriptor_without_declaration);
    emit_sql_object(each.staging_area, staging_area, each.line);
    emit_inputs(each.inputs);
    code_.emit_wide(op_dbexecutedyn, keep_record({}), {count_of(each.inputs)});
}

void script_compiler::compile_fetch(sql_statement& each) {
    sql::record record;
    record.direction = each.direction;
    std::uint16_t into = 0;
    if (each.descriptor)
        emit_sql_object(each.descriptor, description_area, each.line);
    else
        into = emit_into(each.into, record);
    if (const local* found = find_declared(each)) emit_declared(*found);
    if (each.descriptor) return code_.emit_wide(op_dbfetchwithdesc, keep_record(record));
    code_.emit_wide(op_dbfetch, keep_record(record), {into});
}

}  // namespace quillon
