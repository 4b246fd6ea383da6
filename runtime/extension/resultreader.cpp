#include "extension/resultsets.h"
#include "interopdates.h"
#include "interopdecimal.h"
#include "objmgr/interopobject.h"
#include "sql/transactions.h"

using shr::db::value;

result_reader::result_reader(IOV_ResultSet& from) : from_(from) {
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

bool result_reader::next(std::span<value> items) {
    if (!is_sound_ || row_ == rows_) return false;
    ++row_;
    for (std::uint32_t i = 0; i < items.size(); ++i) {
        items[i] = {columns_[i].type};
        is_sound_ = is_sound_ && read(i, items[i]) >= 0;
    }
    return is_sound_;
}

template <typename Object, typename Take>
OVRESULT result_reader::take(OVRESULT (IOV_ResultSet::*read)(std::uint32_t, std::uint32_t, Object**),
                             std::uint32_t column, value& item, const Take& take) {
    Object* found = nullptr;
    const OVRESULT done = (from_.*read)(row_, column, &found);
    const auto owner = slots::counted<Object>::adopt(found);
    item.is_null = !found;
    if (found) take(found);
    return done;
}

template <typename Runtime, typename Object, typename Cell>
OVRESULT result_reader::take_cell(OVRESULT (IOV_ResultSet::*read)(std::uint32_t, std::uint32_t, Object**),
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

OVRESULT result_reader::read(std::uint32_t place, value& item) {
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
            return take_cell<OVIDecimalRuntime>(&IOV_ResultSet::GetDecimal, OVIID_OVIDecimalRuntime, column,
                                                item, item.decimal);
        case date:
            return take_cell<OVIDateRuntime>(&IOV_ResultSet::GetDate, OVIID_OVIDateRuntime, column, item,
                                             item.moment);
        case time:
            return take_cell<OVITimeRuntime>(&IOV_ResultSet::GetTime, OVIID_OVITimeRuntime, column, item,
                                             item.moment);
        case datetime:
            return take_cell<OVIDateTimeRuntime>(&IOV_ResultSet::GetDateTime, OVIID_OVIDateTimeRuntime,
                                                 column, item, item.moment);
        case int64:  // a double can't hold the largest
            if (take_cell<OVIDecimalRuntime>(&IOV_ResultSet::GetDecimal, OVIID_OVIDecimalRuntime, column,
                                             item, item.decimal) < 0 ||
                item.is_null)
                break;
            item.type = decimal;
            return 0;
        case blob: item.is_null = true; return 0;
        default: break;
    }
    std::uint32_t is_null = 0;
    double number = 0;
    const OVRESULT done = from_.GetNumber(row_, column, &number, &is_null);
    const bool is_truth = item.type == boolean;  // some results have -1 for true
    item = {double_, is_null != 0};
    item.number = is_truth ? number != 0 : number;
    return done;
}
