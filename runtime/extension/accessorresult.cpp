// A result set over an extension's accessor. Each item is taken as bytes first; their length tells how a
// number is stored.
#include <cstring>

#include "accessors.h"
#include "extension/resultsets.h"
#include "objmgr/interopobject.h"
#include "shr/datetime.h"
#include "shr/decimal.h"
#include "win/guard.h"
#include "win/module.h"

namespace extension {

namespace {

constexpr std::size_t longest_name = 1024;  // with the null at the end

// Receives one item: the accessor calls SetNull or SetData on it while GetItemData runs. Having no
// bytes is what marks an item as null.
class item final : public IOV_RSItemData {
  public:
    // Strings and decimals give their length in characters, other types in bytes. A length of 5
    // thus copies 10 bytes for ov_string and 5 for ov_date.
    explicit item(OVType type) : unit_(type == ov_string || type == ov_decimal ? sizeof(char16_t) : 1) {}

    void SetNull() override { bytes_.clear(); }
    void SetData(std::uint32_t length, const void* data) override {
        const auto* first = static_cast<const std::byte*>(data);
        if (data) bytes_.assign(first, first + std::size_t{length} * unit_);
    }

    bool is_null() const { return bytes_.empty(); }
    std::size_t size() const { return bytes_.size(); }
    template <typename T>
    T as() const {
        // Starts from zeros and copies no more than both sides hold, so short data leaves the rest
        // of the value zero. Copying also avoids any demand on the alignment of the bytes.
        T read{};
        std::memcpy(&read, bytes_.data(), std::min(sizeof read, bytes_.size()));
        return read;
    }
    std::u16string text() const {
        std::u16string all(bytes_.size() / sizeof(char16_t), u'\0');
        std::memcpy(all.data(), bytes_.data(), all.size() * sizeof(char16_t));
        // Building the result from a C string cuts it at the first null, so a terminator that the
        // extension counted doesn't become part of the text: four characters "abc" and null give a
        // text of three.
        return all.c_str();
    }

  private:
    std::size_t unit_;
    std::vector<std::byte> bytes_;
};

// Reads the bytes as a number of the type. Returns false when their length doesn't fit.
bool read_number(const item& given, OVType type, double& number) {
    switch (given.size()) {
        case 1: number = given.as<std::uint8_t>(); return true;
        // Two bytes are signed unless the type is ov_uint: 0xFFFF is 65535 for that type and -1
        // for the others.
        case 2: number = type == ov_uint ? given.as<std::uint16_t>() : given.as<std::int16_t>(); return true;
        case 4:
            if (type == ov_real)
                number = given.as<float>();
            else if (type == ov_uint || type == ov_ulong)
                number = given.as<std::uint32_t>();
            else
                number = given.as<std::int32_t>();
            return true;
        case 8:
            number = type == ov_longlong ? static_cast<double>(given.as<std::int64_t>()) : given.as<double>();
            // Eight bytes fit these two types only; for others the number just stored is not to be
            // used.
            return type == ov_longlong || type == ov_double;
        default: return false;
    }
}

bool read_moment(const OVDateItem& date, const OVTimeItem& time, shr_datetime& moment) {
    return shr_datetime_set(&moment, date.year, date.month, date.day, time.hour, time.minute, time.second,
                            time.microseconds);
}

// Returns false when the bytes have no such value.
bool read(const item& given, OVType type, result_item& found) {
    switch (type) {
        case ov_string: found.text = given.text(); return true;
        case ov_decimal: return shr_dec_from_string(&found.decimal, given.text().c_str());
        // The empty time is all zeros, which makes the moment midnight.
        case ov_date: return read_moment(given.as<OVDateItem>(), {}, found.moment);
        case ov_time: return read_moment({1900, 1, 0, 0}, given.as<OVTimeItem>(), found.moment);
        case ov_datetime: {
            const auto [date, time] = given.as<OVDateTimeItem>();
            return read_moment(date, time, found.moment);
        }
        default: return read_number(given, type, found.number);
    }
}

// Holds one reference to the accessor, from begin() to the destructor. The column types are read
// once in begin(), so describe() and find() can check a column without asking the extension. Calls
// of the accessor go through call(). The constructor finds the library by the accessor's method
// table, whose address is the first word of the object.
class accessor_result final : public itemised_result {
  public:
    // The library stays loaded as long as its accessor is used.
    explicit accessor_result(IOV_ResultSetAccessor* accessor)
        : accessor_(accessor),
          library_(win::hold_module(win::module_of(*reinterpret_cast<void**>(accessor)))) {}
    accessor_result(const accessor_result&) = delete;
    ~accessor_result() {
        // Comes before the library is let go, since the code of Release lies in it. If AddRef
        // failed in begin(), there is no reference to return.
        if (is_held_) call([this] { accessor_->Release(); });
        if (library_) FreeLibrary(library_);
    }
    bool begin() {
        return call([this] {
            accessor_->AddRef();
            // Set at once, so that the destructor returns the reference even if a later step of
            // begin() fails.
            is_held_ = true;
            types_.resize(accessor_->GetColumnCount());
            for (std::uint32_t i = 0; i < types_.size(); ++i) {
                std::uint32_t type = 0;
                // The accessor counts columns from 1, so the type of column 1 goes to types_[0].
                accessor_->GetColumnMetaData(i + 1, nullptr, &type, nullptr);
                types_[i] = static_cast<OVType>(type);
            }
        });
    }

    OVRESULT QueryInterface(const OVIID& id, void** object) override {
        const bool is_known = id == OVIID_OVIUnknown || id == OVIID_IOV_ResultSet;
        if (!object) return status::no_interface;
        *object = is_known ? this : nullptr;
        if (is_known) AddRef();
        return is_known ? 0 : OVRESULT{status::no_interface};
    }
    std::uint32_t AddRef() override { return ++count_; }
    std::uint32_t Release() override {
        // The decision rests on this local count, as the object can't be read once it is
        // destroyed.
        const std::uint32_t left = --count_;
        if (!left) slots::destroy(this, slots::free_memory);
        return left;
    }

    OVRESULT GetRowCount(std::uint32_t* count) override {
        *count = 0;
        // The count was set to 0 beforehand, so the caller finds no rows when the accessor fails.
        return call([&] { *count = accessor_->GetRowCount(); }) ? 0 : OVRESULT_FAIL;
    }
    OVRESULT GetColumnCount(std::uint32_t* count) override {
        return interop::give(count, static_cast<std::uint32_t>(types_.size()));
    }
    OVRESULT GetKind(std::uint32_t* kind) override { return interop::give(kind, std::uint32_t{0}); }

  private:
    template <typename Call>
    static bool call(Call foreign) {
        // The guard's answer is turned round: true means that the foreign code ran to its end.
        return !win::guard(foreign);
    }
    // Must hold before types_[column - 1] is read, since column 0 would wrap round to a huge
    // index.
    bool has(std::uint32_t column) const { return column && column <= types_.size(); }

    OVRESULT describe(std::uint32_t column, result_column& told) override {
        if (!has(column)) return OVRESULT_INVALID_ARGUMENT;
        char16_t text[longest_name] = {};
        std::uint32_t ignored = 0;
        if (!call([&] { accessor_->GetColumnMetaData(column, text, &ignored, &told.width); }))
            return OVRESULT_FAIL;
        // Ends the name even if the accessor has filled the whole buffer.
        text[longest_name - 1] = 0;
        told.name = text;
        told.type = types_[column - 1];
        return 0;
    }

    // The row isn't checked here; the accessor refuses one it doesn't have by returning false,
    // which counts as a wrong argument and not as a failure.
    OVRESULT find(std::uint32_t row, std::uint32_t column, std::uint16_t type, result_item& found) override {
        if (!has(column) || !is_read_as(type, types_[column - 1])) return OVRESULT_INVALID_ARGUMENT;
        item given(types_[column - 1]);
        OVBool is_there = 0;
        if (!call([&] { is_there = accessor_->GetItemData(row, column, &given); })) return OVRESULT_FAIL;
        if (!is_there) return OVRESULT_INVALID_ARGUMENT;
        found.is_null = given.is_null();
        // A null item succeeds without its value being read. Otherwise bytes that don't suit the
        // type make the call fail.
        return found.is_null || read(given, types_[column - 1], found) ? 0 : OVRESULT_FAIL;
    }

    IOV_ResultSetAccessor* accessor_;
    HMODULE library_;
    bool is_held_ = false;
    std::vector<OVType> types_;
    std::atomic<std::uint32_t> count_{0};
};

}  // namespace

slots::counted<IOV_ResultSet> result_of(IOV_ResultSetAccessor* accessor) {
    auto* made = accessor ? slots::make<accessor_result>(accessor) : nullptr;
    // Takes charge of the object before begin() runs, so that it is also deleted when begin()
    // fails.
    slots::counted<IOV_ResultSet> owner(made);
    return made && made->begin() ? std::move(owner) : slots::counted<IOV_ResultSet>();
}

}  // namespace extension
