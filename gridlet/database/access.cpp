#include "access.h"

namespace gridlet {

using shr::db::outcome;

value number_value(std::int64_t number) {
    value made{type::int32};
    made.integer = number;
    return made;
}
value text_value(std::u16string_view text) {
    value made{type::text};
    made.text = text;
    return made;
}

void database_access::use(current_connection given) {
    login_.reset();
    connection_ = std::move(given);
}

void database_access::use(shr::db::settings login) {
    connection_ = nullptr;
    login_ = std::move(login);
}

void database_access::use_that_of(const database_access& other) {
    connection_ = other.connection_;
    login_ = other.login_;
}

void database_access::use_nothing() {
    connection_ = nullptr;
    login_.reset();
}

void database_access::connection_ends(const shr::db::connection& ended) {
    if (in_use_ == &ended) in_use_ = nullptr;
}

std::int32_t database_access::notify(event happened, std::initializer_list<value> arguments) {
    if (has_ended_) return 0;
    if (written_) written_->let_others_run(true);
    const std::int32_t answer = notify_(happened, arguments);
    if (written_) written_->let_others_run(false);
    return answer;
}

std::int32_t database_access::fail(const outcome& why, std::u16string_view sql) {
    if (written_) (void)written_->take_back();  // if this fails, the server rolls back by itself
    if (written_rows_) written_rows_->give_up_update();
    error_code_ = why.dbms_code ? why.dbms_code : -1;
    error_message_ = why.message;
    const std::u16string statement(sql);
    notify(event::dberror, {number_value(error_code_), text_value(error_message_), text_value(statement),
                            number_value(static_cast<int>(status_.in)), number_value(status_.row)});
    return answer::failed;
}

database_access::preview_answer database_access::show(request what, statement_kind kind,
                                                      std::u16string& sql) {
    preview_ = sql;
    const std::int32_t answer = notify(
        event::sql, {number_value(static_cast<int>(what)), number_value(static_cast<int>(kind)),
                     text_value(sql), number_value(static_cast<int>(status_.in)), number_value(status_.row)});
    sql = std::exchange(preview_, {});
    if (!goes_on() || answer == 1) return preview_answer::stop;
    return answer == 2 ? preview_answer::leave_out : preview_answer::run;
}

}  // namespace gridlet
