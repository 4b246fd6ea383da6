// Tabular results of Gridlets, and Gridlets made of results.
#include "gridlets/resultsets.h"

#include "host.h"
#include "interopdates.h"
#include "interopdecimal.h"
#include "reflect/interopobject.h"
#include "sql/transactions.h"
#include "sysfunc/arguments.h"

namespace {

using gridlet::value;

// A Gridlet of its own, with a copy of rows.
class gridlet_result final : public interop::object<interop::answers<IOV_ResultSet, OVIID_IOV_ResultSet>> {
  public:
    gridlet_result(gridlet::number number, std::shared_ptr<gridlet::semantic_functions> rows)
        : number_(number), rows_(std::move(rows)), columns_(rows_->columns()) {}
    ~gridlet_result() { FN_GTEngineLoad()->destroy(number_); }
    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }

    OVRESULT GetRowCount(std::uint32_t* count) override {
        return interop::give(count, static_cast<std::uint32_t>(rows_->row_count()));
    }
    OVRESULT GetColumnCount(std::uint32_t* count) override {
        return interop::give(count, static_cast<std::uint32_t>(columns_.size()));
    }
    OVRESULT GetColumnMetaData(std::uint32_t column, OVIString** name, OVIString** other, std::uint16_t* type,
                               std::uint32_t* width, std::uint32_t* more) override {
        const std::uint16_t found = type_of(column);
        if (!found) return OVRESULT_INVALID_ARGUMENT;
        if (other) *other = nullptr;
        if (type) *type = found;
        if (width) *width = 0;
        if (more) *more = 0;
        return name ? CreateOVIString(columns_[column - 1].name.c_str(), name) : 0;
    }

    OVRESULT GetString(std::uint32_t row, std::uint32_t column, OVIString** item) override {
        return read(row, column, type_string, item, [&](const value& found) {
            return CreateOVIString(std::u16string(found.text).c_str(), item);
        });
    }
    OVRESULT GetDateTime(std::uint32_t row, std::uint32_t column, OVIDateTime** item) override {
        return read(row, column, type_datetime, item, [&](const value& found) {
            return interop::hand_out(CreateOVIDateTimeRuntime, found.moment, OVIID_OVIDateTime, item);
        });
    }
    OVRESULT GetDate(std::uint32_t row, std::uint32_t column, OVIDate** item) override {
        return read(row, column, type_date, item, [&](const value& found) {
            return interop::hand_out(CreateOVIDateRuntime, found.moment, OVIID_OVIDate, item);
        });
    }
    OVRESULT GetTime(std::uint32_t row, std::uint32_t column, OVITime** item) override {
        return read(row, column, type_time, item, [&](const value& found) {
            return interop::hand_out(CreateOVITimeRuntime, found.moment, OVIID_OVITime, item);
        });
    }
    OVRESULT GetDecimal(std::uint32_t row, std::uint32_t column, OVIDecimal** item) override {
        return read(row, column, type_decimal, item, [&](value found) {
            if (found.type == gridlet::type::int64) shr_dec_from_longlong(&found.decimal, found.integer);
            return interop::hand_out(CreateOVIDecimalRuntime, found.decimal, OVIID_OVIDecimal, item);
        });
    }
    OVRESULT GetNumber(std::uint32_t row, std::uint32_t column, double* item,
                       std::uint32_t* is_null) override {
        const std::uint16_t type = type_of(column);
        value found;
        if (!item || !is_null || !type || type == type_string || type == type_decimal || type >= type_date ||
            !read(row, column, found))
            return OVRESULT_INVALID_ARGUMENT;
        const bool is_whole = found.type <= gridlet::type::int64;
        *item = found.is_null ? 0 : is_whole ? static_cast<double>(found.integer) : found.number;
        *is_null = found.is_null;
        return 0;
    }

    OVRESULT CopyFrom(IOV_ResultSet*) override { return 0; }
    OVRESULT GetKind(std::uint32_t* kind) override { return interop::give(kind, std::uint32_t{0}); }

  private:
    // 0 for a column that is not there. Results know no longlong.
    std::uint16_t type_of(std::uint32_t column) const {
        if (!column || column > columns_.size()) return 0;
        const gridlet::type found = columns_[column - 1].type;
        return found == gridlet::type::int64 ? +type_decimal : gridlets::script_type(found);
    }
    bool read(std::uint32_t row, std::uint32_t column, value& found) const {
        return rows_->get_item(static_cast<std::int32_t>(row), {static_cast<std::int32_t>(column)},
                               gridlet::buffer::main, false, found) != gridlet::answer::not_there;
    }
    template <typename Object, typename Make>
    OVRESULT read(std::uint32_t row, std::uint32_t column, std::uint16_t type, Object** item,
                  const Make& make) const {
        value found;
        if (!item || type_of(column) != type || !read(row, column, found)) return OVRESULT_INVALID_ARGUMENT;
        *item = nullptr;
        return found.is_null ? 0 : make(found);
    }

    const gridlet::number number_;
    const std::shared_ptr<gridlet::semantic_functions> rows_;
    const std::vector<shr::db::column> columns_;
};

// Reads any result. A failing operation ends it.
class result_reader {
  public:
    explicit result_reader(IOV_ResultSet& from) : from_(from) {
        std::uint32_t count = 0;
        is_sound_ = from.GetRowCount(&rows_) >= 0 && from.GetColumnCount(&count) >= 0;
        for (std::uint32_t i = 1; is_sound_ && i <= count; ++i) {
            OVIString* name = nullptr;
            std::uint16_t type = 0;
            is_sound_ = from.GetColumnMetaData(i, &name, nullptr, &type, nullptr, nullptr) >= 0;
            const auto owner = slots::counted<OVIString>::adopt(name);
            const char16_t* text = interop::text_of(name);
            columns_.push_back({text ? text : u"", sql::database_type(type)});
        }
        texts_.resize(columns_.size());
    }

    bool is_sound() const { return is_sound_; }
    std::span<const shr::db::column> columns() const { return columns_; }
    bool next(std::span<value> items) {
        if (!is_sound_ || row_ == rows_) return false;
        ++row_;
        for (std::uint32_t i = 0; i < items.size(); ++i) {
            items[i] = {columns_[i].type};
            is_sound_ = is_sound_ && read(i, items[i]) >= 0;
        }
        return is_sound_;
    }

  private:
    OVRESULT read(std::uint32_t place, value& item) {
        using enum shr::db::type;
        const std::uint32_t column = place + 1;
        switch (item.type) {
            case text:
                return take(&IOV_ResultSet::GetString, column, item, [&](OVIString* found) {
                    const char16_t* units = interop::text_of(found);
                    item.is_null = !units;
                    texts_[place] = units ? units : u"";
                    item.text = texts_[place];
                });
            case decimal:
                return take_cell<OVIDecimalRuntime>(&IOV_ResultSet::GetDecimal, OVIID_OVIDecimalRuntime,
                                                    column, item, item.decimal);
            case date:
                return take_cell<OVIDateRuntime>(&IOV_ResultSet::GetDate, OVIID_OVIDateRuntime, column, item,
                                                 item.moment);
            case time:
                return take_cell<OVITimeRuntime>(&IOV_ResultSet::GetTime, OVIID_OVITimeRuntime, column, item,
                                                 item.moment);
            case datetime:
                return take_cell<OVIDateTimeRuntime>(&IOV_ResultSet::GetDateTime, OVIID_OVIDateTimeRuntime,
                                                     column, item, item.moment);
            case blob: return OVRESULT_FAIL;
            default: break;
        }
        std::uint32_t is_null = 0;
        double number = 0;
        const OVRESULT done = from_.GetNumber(row_, column, &number, &is_null);
        item = {double_, is_null != 0};
        item.number = number;
        return done;
    }
    template <typename Object, typename Take>
    OVRESULT take(OVRESULT (IOV_ResultSet::*read)(std::uint32_t, std::uint32_t, Object**),
                  std::uint32_t column, value& item, const Take& take) {
        Object* found = nullptr;
        const OVRESULT done = (from_.*read)(row_, column, &found);
        const auto owner = slots::counted<Object>::adopt(found);
        item.is_null = !found;
        if (found) take(found);
        return done;
    }
    template <typename Runtime, typename Object, typename Cell>
    OVRESULT take_cell(OVRESULT (IOV_ResultSet::*read)(std::uint32_t, std::uint32_t, Object**),
                       const OVIID& id, std::uint32_t column, value& item, Cell& taken) {
        return take(read, column, item, [&](Object* found) {
            const slots::counted<Runtime> known = interop::query<Runtime>(found, id);
            Cell* cell = nullptr;
            std::uint32_t is_null = 0;
            found->IsNull(&is_null);
            item.is_null = is_null || !known || known->GetCell(&cell) < 0 || !cell;
            if (!item.is_null) taken = *cell;
        });
    }

    IOV_ResultSet& from_;
    bool is_sound_;
    std::uint32_t rows_ = 0, row_ = 0;
    std::vector<shr::db::column> columns_;
    std::vector<std::u16string> texts_;
};

}  // namespace

OV_EXPORT std::uint32_t fnGenerateResultSet_RS(COB_THIS* session, std::uint32_t count) {
    const auto from = FN_GTFind(session, session->current_object);
    sysfunc::arguments given(session, count);
    const sysfunc::variable variable = given.reference();
    const std::int32_t in = given.has_more() ? given.long_number() : 0;
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    const bool can_copy = from && from->has_definition() && in >= 0 && in <= 2;
    const gridlet::number made = can_copy ? from->copy(static_cast<gridlet::buffer>(in)) : 0;
    if (!made) return sysfunc::give_int(session, -1);
    const slots::counted<IOV_ResultSet> result(
        slots::make<gridlet_result>(made, FN_GTEngineLoad()->find(made)));
    OB_OBJECT* const object = ob_make_result_set(session, result.get());
    if (object) variable.set_object(object);
    return sysfunc::give_success(session, object != nullptr);
}

OV_EXPORT std::uint32_t fnCreateGTFromRS(COB_THIS* session, std::uint32_t count) {
    const auto to = FN_GTFind(session, session->current_object);
    sysfunc::arguments given(session, count);
    IOV_ResultSet* const result = ob_result_set_of(session, given.object());
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    if (!to || !result) return sysfunc::give_int(session, -1);
    result_reader reader(*result);
    const bool is_done = reader.is_sound() && to->take_result(reader.columns(), [&](std::span<value> items) {
        return reader.next(items);
    });
    return sysfunc::give_success(session, is_done && reader.is_sound());
}
