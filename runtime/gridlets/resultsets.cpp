// Makes result sets of Gridlets, and Gridlets of result sets.
#include "extension/resultsets.h"

#include "host.h"
#include "objmgr/interopobject.h"
#include "sql/transactions.h"
#include "sysfunc/arguments.h"

namespace {

using gridlet::value;

// A result set with a copy of rows, which it keeps in a Gridlet of its own.
class gridlet_result
    : public interop::object<interop::answers<extension::itemised_result, OVIID_IOV_ResultSet>> {
  public:
    gridlet_result(gridlet::number number, std::shared_ptr<gridlet::semantic_functions> rows)
        : number_(number), rows_(std::move(rows)), columns_(rows_->columns()) {}
    ~gridlet_result() { gridlets::load_engine()->destroy(number_); }

    OVRESULT GetRowCount(std::uint32_t* count) override {
        return interop::give(count, static_cast<std::uint32_t>(rows_->row_count()));
    }
    OVRESULT GetColumnCount(std::uint32_t* count) override {
        return interop::give(count, static_cast<std::uint32_t>(columns_.size()));
    }
    OVRESULT GetKind(std::uint32_t* kind) override { return interop::give(kind, std::uint32_t{0}); }

  private:
    // The type of a column; 0 when it does not exist. Result sets have no longlong, so decimal stands for it.
    std::uint16_t type_of(std::uint32_t column) const {
        if (!column || column > columns_.size()) return 0;
        const gridlet::type found = columns_[column - 1].type;
        return found == gridlet::type::int64 ? +type_decimal : gridlets::script_type(found);
    }
    OVRESULT describe(std::uint32_t column, extension::result_column& told) override {
        told.type = type_of(column);
        if (!told.type) return OVRESULT_INVALID_ARGUMENT;
        told.name = columns_[column - 1].name;
        return 0;
    }
    OVRESULT find(std::uint32_t row, std::uint32_t column, std::uint16_t type,
                  extension::result_item& item) override {
        value found;
        if (!extension::is_read_as(type, type_of(column)) ||
            rows_->get_item(static_cast<std::int32_t>(row), {static_cast<std::int32_t>(column)},
                            gridlet::buffer::main, false, found) == gridlet::answer::not_there)
            return OVRESULT_INVALID_ARGUMENT;
        item.is_null = found.is_null;
        if (found.is_null) return 0;
        const bool is_whole = found.type <= gridlet::type::int64;
        switch (type) {
            case type_string: item.text = found.text; break;
            case type_decimal:
                if (is_whole)
                    shr_dec_from_longlong(&item.decimal, found.integer);
                else
                    item.decimal = found.decimal;
                break;
            case type_double:
                item.number = is_whole ? static_cast<double>(found.integer) : found.number;
                break;
            default: item.moment = found.moment;
        }
        return 0;
    }

    const gridlet::number number_;
    const std::shared_ptr<gridlet::semantic_functions> rows_;
    const std::vector<shr::db::column> columns_;
};

}  // namespace

OV_EXPORT std::uint32_t fnGenerateResultSet_RS(COB_THIS* session, std::uint32_t count) {
    const auto from = gridlets::find(session, session->current_object);
    sysfunc::arguments given(session, count);
    const sysfunc::variable variable = given.reference();
    const std::int32_t in = given.has_more() ? given.long_number() : 0;
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    const bool can_copy = from && from->has_definition() && in >= 0 && in <= 2;
    const gridlet::number made = can_copy ? from->copy(static_cast<gridlet::buffer>(in)) : 0;
    if (!made) return sysfunc::give_int(session, -1);
    const slots::counted<IOV_ResultSet> result(
        slots::make<gridlet_result>(made, gridlets::load_engine()->find(made)));
    OB_OBJECT* const object = extension::make_result_set(session, result.get());
    if (object) variable.set_object(object);
    return sysfunc::give_success(session, object != nullptr);
}

OV_EXPORT std::uint32_t fnCreateGTFromRS(COB_THIS* session, std::uint32_t count) {
    const auto to = gridlets::find(session, session->current_object);
    sysfunc::arguments given(session, count);
    IOV_ResultSet* const result = extension::result_set_of(session, given.object());
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    if (!to || !result) return sysfunc::give_int(session, -1);
    result_reader reader(*result);
    const bool is_done = reader.is_sound() && to->take_result(reader.columns(), [&](std::span<value> items) {
        return reader.next(items);
    });
    return sysfunc::give_success(session, is_done && reader.is_sound());
}
