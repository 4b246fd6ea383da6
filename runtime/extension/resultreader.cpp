/*
 * Copies cells of an extension's result set into plain items, and walks over such a result row by
 * row. read_item fetches a single cell by its database type and serves both the accessor and
 * result_reader. A result_reader takes the columns when it is made, and each next() then moves one
 * row on and fills the caller's items through read(). The first failure, in the columns or in a
 * cell, is remembered in is_sound_ and ends the reading for good.
 */
#include "extension/resultsets.h"
#include "interopdates.h"
#include "interopdecimal.h"
#include "objmgr/interopobject.h"
#include "sql/transactions.h"

using shr::db::value;

// Reads a cell that comes as an object: asks the object for the interface named by the id, and
// copies the data that GetCell points to. The copy is made while the references are still held.
template <typename Runtime, typename Object, typename Cell>
static OVRESULT read_cell(IOV_ResultSet& from,
                          OVRESULT (IOV_ResultSet::*read)(std::uint32_t, std::uint32_t, Object**),
                          const OVIID& id, std::uint32_t row, std::uint32_t column, bool& is_null,
                          Cell& taken) {
    Object* found = nullptr;
    const OVRESULT done = (from.*read)(row, column, &found);
    const auto owner = slots::counted<Object>::adopt(found);
    const slots::counted<Runtime> known = interop::query<Runtime>(found, id);
    Cell* cell = nullptr;  // stays null for an object without a value
    // A missing interface, a failing GetCell and an object without a value all count as null. The
    // returned status is that of the read alone.
    is_null = !known || known->GetCell(&cell) < 0 || !cell;
    if (!is_null) taken = *cell;
    return done;
}

OVRESULT extension::read_item(IOV_ResultSet& from, std::uint32_t row, std::uint32_t column,
                              shr::db::type type, result_item& item) {
    using enum shr::db::type;
    // Clears what an earlier read left, since result_reader::read may use the same item twice.
    item = {};
    switch (type) {
        case text: {
            OVIString* found = nullptr;
            const OVRESULT done = from.GetString(row, column, &found);
            const auto owner = slots::counted<OVIString>::adopt(found);
            const char16_t* const units = interop::text_of(found);
            // A missing text is null but still leaves an empty string in the item, while an empty
            // text that exists is not null.
            item.is_null = !units;
            item.text = units ? units : u"";
            return done;
        }
        case decimal:
            return read_cell<OVIDecimalRuntime>(from, &IOV_ResultSet::GetDecimal, OVIID_OVIDecimalRuntime,
                                                row, column, item.is_null, item.decimal);
        case date:
            return read_cell<OVIDateRuntime>(from, &IOV_ResultSet::GetDate, OVIID_OVIDateRuntime, row, column,
                                             item.is_null, item.moment);
        case time:
            return read_cell<OVITimeRuntime>(from, &IOV_ResultSet::GetTime, OVIID_OVITimeRuntime, row, column,
                                             item.is_null, item.moment);
        case datetime:
            return read_cell<OVIDateTimeRuntime>(from, &IOV_ResultSet::GetDateTime, OVIID_OVIDateTimeRuntime,
                                                 row, column, item.is_null, item.moment);
        case blob: return 0;
        default: {
            std::uint32_t is_null = 0;
            const OVRESULT done = from.GetNumber(row, column, &item.number, &is_null);
            item.is_null = is_null != 0;
            return done;
        }
    }
}

result_reader::result_reader(IOV_ResultSet& from) : from_(from) {
    std::uint32_t count = 0;
    // If the rows or columns can't be counted, the loop does not run and next() gives false at
    // once.
    is_sound_ = from.GetRowCount(&rows_) >= 0 && from.GetColumnCount(&count) >= 0;
    for (std::uint32_t i = 1; is_sound_ && i <= count; ++i) {
        OVIString* name = nullptr;
        std::uint16_t type = 0;
        is_sound_ = from.GetColumnMetaData(i, &name, nullptr, &type, nullptr, nullptr) >= 0;
        const auto owner = slots::counted<OVIString>::adopt(name);
        const char16_t* text = interop::text_of(name);
        columns_.push_back({text ? text : u"", sql::database_type(type)});
    }
    // There is one slot for each column, so the texts of a row stay side by side until the next
    // row is read.
    texts_.resize(columns_.size());
}

// The caller may pass fewer items than there are columns, but not more, since each item takes its
// type from columns_.
bool result_reader::next(std::span<value> items) {
    if (!is_sound_ || row_ == rows_) return false;
    ++row_;
    for (std::uint32_t i = 0; i < items.size(); ++i) {
        items[i] = {columns_[i].type};
        // After a failing cell the remaining items of the row get their type but are not read.
        is_sound_ = is_sound_ && read(i, items[i]) >= 0;
    }
    return is_sound_;
}

OVRESULT result_reader::read(std::uint32_t place, value& item) {
    using enum shr::db::type;
    extension::result_item found;
    const auto take = [&](shr::db::type type) {
        return extension::read_item(from_, row_, place + 1, type, found);
    };
    // A double can't hold the largest whole numbers.
    const bool is_exact = item.type == int64 && take(decimal) >= 0 && !found.is_null;
    // A whole number of 64 bits is tried as a decimal first: 9007199254740993 would become
    // 9007199254740992 as a double. If that fails or gives null, the cell is read again under its
    // own type, and this second read decides the status and whether it is null.
    const OVRESULT done = is_exact ? 0 : take(item.type);
    // Makes the switch below take the decimal and tells the caller what the item now holds.
    if (is_exact) item.type = decimal;
    item.is_null = found.is_null;
    switch (item.type) {
        case text:
            // The slot keeps the text after `found` is gone. The same column of the next row
            // overwrites it.
            texts_[place] = std::move(found.text);
            item.text = texts_[place];
            break;
        case decimal: item.decimal = found.decimal; break;
        case date:
        case time:
        case datetime: item.moment = found.moment; break;
        case blob: break;
        default:  // some results have -1 for true
            // A boolean of -1 becomes 1. Whatever the column's type, a number leaves here as a
            // double, so the item's type is changed to match.
            item.number = item.type == boolean ? found.number != 0 : found.number;
            item.type = double_;
    }
    return done;
}
