// The status fields and the events of transaction objects.
#include "sqlstatus.h"

#include <optional>

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/attachments.h"
#include "objmgr/callscopes.h"
#include "objmgr/prototypes.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "systemtypes/database.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/events.h"

using field = system_type::transaction::field;
using shr::db::outcome;

namespace {

constexpr std::int32_t stopped_code = -2;

// Returns the slot of the object's script for the event; 65535 when it has none.
std::uint16_t script_for(OB_OBJECT* object, std::uint16_t token) {
    COB_THIS* session = object->session;
    const OB_RUNTIME_CLASS* its_class = object->runtime_class;
    if (!its_class || its_class->class_id == system_type::transaction::id) return no_index;
    ob_index slot =
        ob_get_event_id_from_token(session, class_handle(its_class->group->id, its_class->class_id), token);
    if (slot == no_index || session->native_code_app) return slot;
    ob_called_routine routine = objmgr::find_routine(session, its_class, slot);
    return routine && routine.prototype().routine_id != no_index ? slot : no_index;
}

value_record enumerated(std::uint16_t type, std::uint16_t item) {
    return {item, value_word::inline16 | value_flag::enumerated, type};
}

// Runs an event's script, and returns its result: 0 without a script, nothing after a failure. The object may
// be gone afterwards.
std::optional<std::int32_t> rtdb_fire_transaction_event(OB_OBJECT* object, std::uint16_t token,
                                                        value_record first,
                                                        std::initializer_list<std::u16string_view> texts) {
    COB_THIS* session = object->session;
    const std::uint16_t slot = script_for(object, token);
    if (slot == no_index || session->pending_exception || session->stop_requested) return 0;
    value_record arguments[3] = {first}, result{};
    std::uint32_t count = 1;
    bool has_all = true;
    for (std::u16string_view text : texts)
        has_all &= sql::from_database(session, {.text = text}, type_string, arguments[count++]);
    const bool ran = has_all && object->invokeStatic(nullptr, slot, count, arguments, &result) >= 0;
    for (value_record& left : std::span(arguments, count).subspan(1)) ot_free_val_ptr(session, &left);
    if (!ran || session->pending_exception || session->stop_requested) return std::nullopt;
    return result.is_null() ? 0 : result.as_long();
}

void set_long_field(OB_OBJECT* object, std::uint32_t number, std::int32_t value) {
    object->fields[number].bits = static_cast<std::uint32_t>(value);
    object->fields[number].flags &= ~value_flag::null;
}

struct told_status {
    static constexpr std::array fields{field::sqlstatus, field::dbmscode, field::rowcount};

    explicit told_status(OB_OBJECT* object) : text(sql::text_field(object, field::messagetext)) {
        std::ranges::transform(fields, numbers.begin(),
                               [object](std::uint32_t each) { return object->fields[each].as_long(); });
    }

    std::array<std::int32_t, fields.size()> numbers;
    std::u16string text;
};

// The event dberror. Statements in its script write to the same status fields. Afterwards the fields have the
// original failure again, except for values that the script itself has assigned. Failures in it start no new
// event.
class error_event {
  public:
    explicit error_event(OB_OBJECT* object)
        : innermost_(object->session->attached->get<running>().innermost),
          around_(std::exchange(innermost_, this)),
          object_(object->session, object),
          failure_(object),
          last_(failure_) {}
    ~error_event() {
        innermost_ = around_;
        if (!object_.exists()) return;
        OB_OBJECT* const object = object_;
        const told_status now(object);
        for (std::size_t i = 0; i < told_status::fields.size(); ++i)
            if (now.numbers[i] == last_.numbers[i] && !object->fields[told_status::fields[i]].is_null())
                set_long_field(object, told_status::fields[i], failure_.numbers[i]);
        if (now.text == last_.text) sql::set_text_field(object, field::messagetext, failure_.text);
    }
    error_event(const error_event&) = delete;
    error_event& operator=(const error_event&) = delete;

    static bool runs_for(const OB_OBJECT* object) { return find(object); }
    // Keeps the value that a script has assigned to a field.
    static void keep(OB_OBJECT* object, std::uint32_t field) {
        error_event* const running = find(object);
        if (!running) return;
        const told_status now(object);
        if (field == system_type::transaction::field::messagetext) running->failure_.text = now.text;
        for (std::size_t i = 0; i < told_status::fields.size(); ++i)
            if (told_status::fields[i] == field) running->failure_.numbers[i] = now.numbers[i];
    }
    // Notes the status that a statement has written.
    static void note(OB_OBJECT* object) {
        if (error_event* const running = find(object)) running->last_ = told_status(object);
    }

  private:
    static error_event* find(const OB_OBJECT* object) {
        const running* const events = object->session->attached->find<running>();
        error_event* each = events ? events->innermost : nullptr;
        while (each && each->object_ != object) each = each->around_;
        return each;
    }

    struct running {
        error_event* innermost = nullptr;
    };

    error_event*& innermost_;
    error_event* const around_;
    const objmgr::object_in_use object_;
    told_status failure_;
    told_status last_;
};

void fire_error(OB_OBJECT* object, std::int32_t code, std::u16string_view text, std::u16string_view sql) {
    if (error_event::runs_for(object)) return;
    const error_event event(object);
    rtdb_fire_transaction_event(object, ovm_dberror,
                                {static_cast<std::uint32_t>(code), value_word::inline32, type_long},
                                {text, sql});
}

// Returns the code that dberror gets for a failure without a code of the database.
std::int32_t code_of(std::uint32_t message) {
    if (message == error::not_connected || message == error::pool_exhausted) return -1;
    return message == error::no_blob || message == error::null_blob ? -2 : -4;
}

}  // namespace

void rtdb_set_sqlca_quiet(OB_OBJECT* transaction, std::int32_t code, std::int32_t dbms_code,
                          std::int64_t rows, std::u16string_view text) {
    if (!sql::is_transaction(transaction)) return;
    set_long_field(transaction, field::sqlstatus, code);
    set_long_field(transaction, field::dbmscode, dbms_code);
    set_long_field(transaction, field::rowcount,
                   static_cast<std::int32_t>(std::min<std::int64_t>(rows, INT32_MAX)));
    sql::set_text_field(transaction, field::messagetext, text);
    error_event::note(transaction);
}

void rtdb_set_sqlca(COB_THIS* session, OB_OBJECT* transaction, std::int32_t code, std::int32_t dbms_code,
                    std::int32_t rows, std::uint32_t message, const char16_t* text) {
    if (!sql::is_transaction(transaction)) return;
    const std::u16string given = text ? text : u"",
                         told = message ? sql::message_text(session, message) : given;
    rtdb_set_sqlca_quiet(transaction, code, dbms_code, rows, told);
    if (code != 0 && dbms_code == 0) fire_error(transaction, code_of(message), told, given);
}

namespace sql {

bool is_transaction(const OB_OBJECT* object) {
    return object && object->fields && object->runtime_class &&
           object->runtime_class->descends_from(system_type::transaction::id);
}

std::u16string message_text(COB_THIS* session, std::uint32_t number) {
    const shr::heap_owner<char16_t> text{session->heap, rt_load_message_text(session, number, 0)};
    return text.get() ? text.get() : u"";
}

std::u16string_view text_field(OB_OBJECT* object, std::uint32_t number) {
    const value_record& held = object->fields[number];
    return held.is_null() || !held.bits ? u"" : held.pointer<char16_t>();
}

void set_text_field(OB_OBJECT* object, std::uint32_t number, std::u16string_view text) {
    if (text.empty() && !object->fields[number].is_null() && text_field(object, number).empty()) return;
    value_record copy;
    if (from_database(object->session, {.text = text}, type_string, copy))
        ob_set_field(object->session, object, number, &copy);
}

statement_kind kind_of(std::u16string_view sql) {
    using enum statement_kind;
    constexpr std::pair<std::u16string_view, statement_kind> beginnings[] = {{u"select", select},
                                                                             {u"insert", insert},
                                                                             {u"delete", delete_},
                                                                             {u"update", update},
                                                                             {u"exec", execute}};
    sql = shr::trim_left(sql, true);
    for (auto [word, kind] : beginnings)
        if (std::ranges::equal(sql.substr(0, word.size()), word, {}, shr_fold_case)) return kind;
    return other;
}

bool preview(rtdb_transaction& record, statement_kind kind, std::u16string_view sql) {
    const value_record its_kind = enumerated(system_type::sqlfunction::id, static_cast<std::uint16_t>(kind));
    const std::u16string_view shown = shr::trim_left(sql, true);
    // A preview event that fails stops the statement, too.
    std::optional<std::int32_t> answer = 0;
    if (record.object && !std::exchange(record.is_previewed, true)) {
        answer = rtdb_fire_transaction_event(record.object, ovm_sqlpreview, its_kind, {shown});
        record.is_previewed = false;
    }
    if (answer != 0) {
        rtdb_set_sqlca(record.session, record.object, outcome::failure, stopped_code, 0,
                       error::stopped_by_preview, nullptr);
        return false;
    }
    if (!record.connection) refuse(record, error::not_connected);
    return record.connection != nullptr;
}

void keep_assigned(OB_OBJECT* object, std::uint32_t field) { error_event::keep(object, field); }

void report_to(OB_OBJECT* object, const outcome& outcome, std::u16string_view sql) {
    rtdb_set_sqlca_quiet(object, outcome.code, outcome.dbms_code, outcome.rows, outcome.message);
    if (outcome.code == outcome::failure) fire_error(object, outcome.dbms_code, outcome.message, sql);
}

bool report(rtdb_transaction& record, const outcome& outcome, std::u16string_view sql) {
    if (outcome.code == outcome::failure) give_up_common_transaction(record.session);
    // Notices come first: their scripts may run statements, and the status is to be that of this one.
    if (record.connection && record.connection->has_notices())
        for (const std::u16string& notice : record.connection->take_notices())
            if (record.object)
                rtdb_fire_transaction_event(record.object, ovm_dbnotification,
                                            enumerated(system_type::dbnotification::id, 0), {sql, notice});
    if (record.object) {
        set_text_field(record.object, field::returndata, {});
        report_to(record.object, outcome, sql);
    }
    return bool(outcome);
}

void refuse(rtdb_transaction& record, std::uint32_t message, std::u16string_view sql) {
    give_up_common_transaction(record.session);
    rtdb_set_sqlca(record.session, record.object, outcome::failure, 0, 0, message,
                   std::u16string(sql).c_str());
}

void report_no_result(rtdb_transaction& record) {
    rtdb_set_sqlca(record.session, record.object, outcome::not_found, 0, 0, 0, nullptr);
}

}  // namespace sql
