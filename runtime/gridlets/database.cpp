// Functions of Gridlets that need a transaction object, such as Retrieve().
#include "systemtypes/database.h"
#include "automation/recordsets.h"
#include "engine/errornumbers.h"
#include "extension/resultsets.h"
#include "gridlets/gridlets.h"
#include "objmgr/linker.h"
#include "retrievalarguments.h"
#include "sql/transactions.h"
#include "sysfunc/arguments.h"
#include "systemtypes/ole.h"

namespace {

using transaction_field = system_type::transaction::field;

constexpr std::uint32_t refuses_databases = 0x04;

bool is_object(const value_record& value) {
    return is_class_type(value.type) && holds_object(value) && value.bits;
}

using bind = bool(COB_THIS* session, gridlet::semantic_functions& gridlet, OB_OBJECT* transaction);

std::uint32_t bind_transaction(COB_THIS* session, std::uint32_t count, const char16_t* function,
                               bind* bound) {
    if (function && sysfunc::is_refused(session, function, refuses_databases)) return 0;
    sysfunc::arguments given(session, count);
    OB_OBJECT* transaction = given.object();
    if (!transaction) {
        rt_error(session, error::null_object);
        return 0;
    }
    const auto gridlet = gridlets::find(session, session->current_object);
    return sysfunc::give_success(session, gridlet && bound(session, *gridlet, transaction));
}

bool use_connection(COB_THIS* session, gridlet::semantic_functions& gridlet, OB_OBJECT* transaction) {
    const sql::transaction record = sql::resolve(session, transaction);
    if (!record || !record->connection) return false;
    gridlet.use_connection([record] { return record->connection; });
    return true;
}

bool use_login(COB_THIS*, gridlet::semantic_functions& gridlet, OB_OBJECT* transaction) {
    gridlet.use_login(sql::settings_of(transaction));
    return true;
}

// Fields of the transaction object for which the login has no text keep their values.
bool copy_login(COB_THIS* session, gridlet::semantic_functions& gridlet, OB_OBJECT* transaction) {
    const shr::db::settings* login = gridlet.login();
    if (!login) return true;
    const std::pair<std::uint32_t, const std::u16string&> texts[] = {
        {transaction_field::connecttext, login->source},
        {transaction_field::connecttext1, login->database},
        {transaction_field::connecttext2, login->server},
        {transaction_field::connecttext3, login->port},
        {transaction_field::logintext1, login->user},
        {transaction_field::logintext2, login->password},
        {transaction_field::databaseparameters, login->parameters}};
    for (const auto& [field, text] : texts) {
        value_record copy;
        if (!text.empty() && sql::from_database(session, {.text = text}, type_string, copy))
            ob_set_field(session, transaction, field, &copy);
    }
    return true;
}

bool is_automation_object(COB_THIS* session, const value_record& value) {
    return is_object(value) &&
           ob_get_obinst_system_class(session, value.pointer<OB_OBJECT>()) == system_type::oleobject::id;
}

// Takes the rows of an automation object that is a set of records. Returns -1 when it is none, or when its
// fields don't fit the columns.
std::int32_t retrieve_records(COB_THIS* session, gridlet::semantic_functions& into, OB_OBJECT* object) {
    const auto result = automation::result_in(session, object);
    if (!result) return gridlet::answer::failed;
    result_reader reader(*result.get());
    if (!reader.is_sound()) return gridlet::answer::failed;
    return into.retrieve_result(reader.columns().size(), [&](std::span<gridlet::value> items) {
        return reader.next(items) ? 1 : reader.is_sound() ? 0 : -1;
    });
}

}  // namespace

// The first argument may be another Gridlet, which then gets the rows. The last argument may be an automation
// object with the rows, in place of arguments for a select.
OV_EXPORT std::uint32_t fnRetrieve(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"Retrieve", refuses_databases)) return 0;
    auto gridlet = gridlets::find(session, session->current_object);
    sysfunc::arguments given(session, count);
    gridlets::retrieval_arguments arguments(session);
    bool are_values = true;
    for (bool is_first = true; given.has_more(); is_first = false) {
        const value_record* each = given.value();
        if (gridlet && each && !given.has_more() && is_automation_object(session, *each)) {
            const std::int32_t rows = retrieve_records(session, *gridlet, each->pointer<OB_OBJECT>());
            return sysfunc::give_long(session, std::max(rows, -1));
        }
        const bool names_gridlet = is_first && each && is_object(*each);
        if (names_gridlet && (gridlet = gridlets::find(session, each->pointer<OB_OBJECT>()))) continue;
        are_values &= each && arguments.add(*each);
    }
    const std::int32_t rows = gridlet && are_values ? gridlet->retrieve(arguments.all()) : -1;
    return sysfunc::give_long(session, std::max(rows, -1));
}

OV_EXPORT std::uint32_t fnBindAdoDataTable(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"Retrieve", refuses_databases)) return 0;
    const auto gridlet = gridlets::find(session, session->current_object);
    OB_OBJECT* const from = sysfunc::arguments(session, count).object();
    return sysfunc::give_long(
        session, gridlet && from ? retrieve_records(session, *gridlet, from) : gridlet::answer::failed);
}

OV_SYSTEM_FUNCTION(fnSetTransObject, bind_transaction, u"SetTransObject", use_connection)
OV_SYSTEM_FUNCTION(fnSetTrans, bind_transaction, u"SetTrans", use_login)
OV_SYSTEM_FUNCTION(fnGetTrans, bind_transaction, nullptr, copy_login)

OV_EXPORT std::uint32_t fngtSyntaxFromSQL(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const std::u16string_view select = given.text(), style = given.text();
    const sysfunc::variable told = given.reference();
    OB_OBJECT* object = session->current_object;
    if (!object || given.has_null()) return sysfunc::give_null(session, type_string);
    std::u16string definition, mistake = u"Transaction not connected";
    const sql::transaction record = sql::resolve(session, object);
    gridlet::external_functions* engine = record && record->connection ? gridlets::load_engine() : nullptr;
    if (engine) {
        mistake.clear();
        definition = engine->definition_from_select(*record->connection, select, style, mistake);
    }
    told.set_text(mistake);
    return sysfunc::give_text(session, definition);
}
