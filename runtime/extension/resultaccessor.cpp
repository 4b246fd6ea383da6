// The accessor by which extensions read a result set.
#include <cmath>

#include "accessors.h"
#include "extension/resultsets.h"
#include "objmgr/interopobject.h"
#include "shr/datetime.h"
#include "shr/decimal.h"
#include "sql/transactions.h"

namespace extension {

namespace {

// A caller's name buffer must hold 1024 units, these and the closing zero.
constexpr std::size_t longest_name = 1023;

template <typename T>
void set(IOV_RSItemData& target, const T& data) {
    // The size counts bytes here, while set_text passes a count of units.
    target.SetData(sizeof data, &data);
}
// The count includes the closing zero, so "abc" passes 4. The view must therefore be followed by a
// zero in memory.
void set_text(IOV_RSItemData& target, std::u16string_view text) {
    target.SetData(static_cast<std::uint32_t>(text.size() + 1), text.data());
}

// The fraction is dropped. What does not fit becomes the smallest number.
template <typename Whole>
Whole whole(double number) {
    // The upper bound is a power of two, which a double holds exactly, and is itself excluded. For
    // 16 bits with a sign it is 32768: 32767.9 gives 32767, but 32768 gives -32768. Without a sign
    // the smallest number is 0, so -1 gives 0. A NaN fails both comparisons and gives the smallest
    // number too.
    const double cut = std::trunc(number);
    return cut >= std::numeric_limits<Whole>::min() &&
                   cut < std::ldexp(1.0, std::numeric_limits<Whole>::digits)
               ? static_cast<Whole>(cut)
               : std::numeric_limits<Whole>::min();
}

// The type decides how many bytes the target gets. Types without a case of their own are passed as
// 32 bits with a sign.
void set_number(IOV_RSItemData& target, OVType type, double number) {
    switch (type) {
        case ov_int: return set(target, whole<std::int16_t>(number));
        case ov_uint: return set(target, whole<std::uint16_t>(number));
        case ov_ulong: return set(target, whole<std::uint32_t>(number));
        case ov_real: return set(target, static_cast<float>(number));
        case ov_double: return set(target, number);
        case ov_byte: return set(target, whole<std::uint8_t>(number));
        case ov_longlong: return set(target, whole<std::int64_t>(number));
        default: return set(target, whole<std::int32_t>(number));
    }
}

// The cell counts years from 1900 and months from 0, so year 124 and month 0 become 2024 and 1.
// The day is taken as it is.
OVDateItem date_of(const shr_datetime& cell) {
    return {static_cast<std::uint16_t>(cell.year + 1900), static_cast<std::uint16_t>(cell.month + 1),
            cell.day, 0};
}
OVTimeItem time_of(const shr_datetime& cell) {
    return {cell.hour, cell.minute, cell.second, 0, cell.microsecond};
}

class result_accessor final : public IOV_ResultSetAccessor {
  public:
    // The types are read once and kept. Columns count from 1 in the result but from 0 in types_.
    // If the columns can't be counted, types_ stays empty and GetItemData refuses every column.
    explicit result_accessor(IOV_ResultSet* result) : result_(result) {
        std::uint32_t count = 0;
        if (result->GetColumnCount(&count) >= 0) types_.resize(count);
        for (std::uint32_t i = 0; i < count; ++i)
            result->GetColumnMetaData(i + 1, nullptr, nullptr, &types_[i], nullptr, nullptr);
    }
    result_accessor(const result_accessor&) = delete;
    ~result_accessor() = default;

    std::uint32_t AddRef() override { return ++count_; }
    std::uint32_t Release() override {
        const std::uint32_t left = --count_;
        // The memory comes from slots::make, so it has to go back through slots::destroy and not
        // through delete.
        if (!left) slots::destroy(this, slots::free_memory);
        return left;
    }
    std::uint32_t GetRowCount() override {
        std::uint32_t count = 0;
        return result_->GetRowCount(&count) < 0 ? 0 : count;
    }
    std::uint32_t GetColumnCount() override { return static_cast<std::uint32_t>(types_.size()); }

    void GetColumnMetaData(std::uint32_t column, char16_t* name, std::uint32_t* type,
                           std::uint32_t* width) override {
        OVIString *found = nullptr, *other = nullptr;
        std::uint16_t its_type = 0;
        std::uint32_t more;
        result_->GetColumnMetaData(column, name ? &found : nullptr, &other, &its_type, width, &more);
        // Both texts are adopted at once, so that they are released on each way out, also when the
        // caller wants no name.
        const auto owner = slots::counted<OVIString>::adopt(found),
                   other_owner = slots::counted<OVIString>::adopt(other);
        if (type) *type = its_type;
        if (!name) return;
        const char16_t* text = interop::text_of(found);
        // copy() returns the number of units copied, which is where the closing zero belongs: "ab"
        // puts it at index 2. A longer name is cut after 1023 units.
        name[std::u16string_view(text ? text : u"").copy(name, longest_name)] = 0;
    }

    OVBool GetItemData(std::uint32_t row, std::uint32_t column, IOV_RSItemData* target) override {
        // Columns count from 1, so 0 is refused before it is used to compute an index.
        if (!target || !column || column > types_.size()) return false;
        const OVType type = types_[column - 1];
        result_item item;
        if (type == ov_void || read_item(*result_.get(), row, column, sql::database_type(type), item) < 0)
            return false;
        if (type == ov_blob) return true;
        if (item.is_null) return target->SetNull(), true;
        switch (type) {
            case ov_string: set_text(*target, item.text); break;
            case ov_decimal: {
                char16_t text[shr_dec_text_size];
                // set_text passes one unit more than the length returned here, so the conversion
                // has to close the text with a zero.
                set_text(*target, {text, shr_dec_to_string(text, &item.decimal)});
                break;
            }
            case ov_date: set(*target, date_of(item.moment)); break;
            case ov_time: set(*target, time_of(item.moment)); break;
            case ov_datetime: set(*target, OVDateTimeItem{date_of(item.moment), time_of(item.moment)}); break;
            default: set_number(*target, type, item.number);
        }
        return true;
    }

  private:
    slots::counted<IOV_ResultSet> result_;
    std::vector<OVType> types_;
    std::atomic<std::uint32_t> count_{0};
};

}  // namespace

// The count starts at 0, so the reference added here is the first one. It belongs to the caller,
// whose Release ends the accessor if nobody else holds it. No result gives no accessor.
IOV_ResultSetAccessor* accessor_of(IOV_ResultSet* result) {
    auto* made = result ? slots::make<result_accessor>(result) : nullptr;
    if (made) made->AddRef();
    return made;
}

}  // namespace extension
