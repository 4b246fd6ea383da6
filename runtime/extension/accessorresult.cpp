// A result set over an extension's accessor. Each item is taken as bytes first; their length tells how a
// number is stored.
#include <cstring>

#include "accessors.h"
#include "interopdates.h"
#include "interopdecimal.h"
#include "objmgr/interopobject.h"
#include "shr/datetime.h"
#include "shr/decimal.h"
#include "win/guard.h"
#include "win/module.h"

namespace extension {

namespace {

constexpr std::size_t longest_name = 1024;  // with the null at the end

class item final : public IOV_RSItemData {
  public:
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
        T read{};
        std::memcpy(&read, bytes_.data(), std::min(sizeof read, bytes_.size()));
        return read;
    }
    std::u16string text() const {
        std::u16string all(bytes_.size() / sizeof(char16_t), u'\0');
        std::memcpy(all.data(), bytes_.data(), all.size() * sizeof(char16_t));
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
            return type == ov_longlong || type == ov_double;
        default: return false;
    }
}

bool is_number(OVType type) {
    constexpr OVType numbers[] = {ov_int,  ov_long,  ov_real, ov_double,  ov_boolean,
                                  ov_uint, ov_ulong, ov_byte, ov_longlong};
    return std::ranges::find(numbers, type) != std::end(numbers);
}

class accessor_result final : public IOV_ResultSet {
  public:
    // The library stays loaded as long as its accessor is used.
    explicit accessor_result(IOV_ResultSetAccessor* accessor)
        : accessor_(accessor),
          library_(win::hold_module(win::module_of(*reinterpret_cast<void**>(accessor)))) {}
    accessor_result(const accessor_result&) = delete;
    ~accessor_result() {
        if (is_held_) call([this] { accessor_->Release(); });
        if (library_) FreeLibrary(library_);
    }
    bool begin() {
        return call([this] {
            accessor_->AddRef();
            is_held_ = true;
            types_.resize(accessor_->GetColumnCount());
            for (std::uint32_t i = 0; i < types_.size(); ++i) {
                std::uint32_t type = 0;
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
        const std::uint32_t left = --count_;
        if (!left) slots::destroy(this, slots::free_memory);
        return left;
    }

    OVRESULT GetRowCount(std::uint32_t* count) override {
        *count = 0;
        return call([&] { *count = accessor_->GetRowCount(); }) ? 0 : OVRESULT_FAIL;
    }
    OVRESULT GetColumnCount(std::uint32_t* count) override {
        return interop::give(count, static_cast<std::uint32_t>(types_.size()));
    }
    OVRESULT GetColumnMetaData(std::uint32_t column, OVIString** name, OVIString** other, std::uint16_t* type,
                               std::uint32_t* width, std::uint32_t* more) override {
        if (!has(column)) return OVRESULT_INVALID_ARGUMENT;
        char16_t text[longest_name] = {};
        std::uint32_t ignored = 0;
        if (!call([&] { accessor_->GetColumnMetaData(column, text, &ignored, width); })) return OVRESULT_FAIL;
        text[longest_name - 1] = 0;
        if (other) *other = nullptr;
        if (type) *type = types_[column - 1];
        if (more) *more = 0;
        return name ? CreateOVIString(text, name) : 0;
    }

    OVRESULT GetString(std::uint32_t row, std::uint32_t column, OVIString** result) override {
        return read(row, column, ov_string, result,
                    [&](const item& given) { return CreateOVIString(given.text().c_str(), result); });
    }
    OVRESULT GetDateTime(std::uint32_t row, std::uint32_t column, OVIDateTime** result) override {
        return read(row, column, ov_datetime, result, [&](const item& given) {
            const auto [date, time] = given.as<OVDateTimeItem>();
            return moment(date, time, CreateOVIDateTimeRuntime, OVIID_OVIDateTime, result);
        });
    }
    OVRESULT GetDate(std::uint32_t row, std::uint32_t column, OVIDate** result) override {
        return read(row, column, ov_date, result, [&](const item& given) {
            return moment(given.as<OVDateItem>(), {}, CreateOVIDateRuntime, OVIID_OVIDate, result);
        });
    }
    OVRESULT GetTime(std::uint32_t row, std::uint32_t column, OVITime** result) override {
        return read(row, column, ov_time, result, [&](const item& given) {
            return moment({1900, 1, 0, 0}, given.as<OVTimeItem>(), CreateOVITimeRuntime, OVIID_OVITime,
                          result);
        });
    }
    OVRESULT GetDecimal(std::uint32_t row, std::uint32_t column, OVIDecimal** result) override {
        return read(row, column, ov_decimal, result, [&](const item& given) {
            shr_dec number;
            if (!shr_dec_from_string(&number, given.text().c_str())) return OVRESULT_FAIL;
            return interop::hand_out(CreateOVIDecimalRuntime, number, OVIID_OVIDecimal, result);
        });
    }
    OVRESULT GetNumber(std::uint32_t row, std::uint32_t column, double* result,
                       std::uint32_t* is_null) override {
        if (!has(column) || !is_number(types_[column - 1])) return OVRESULT_INVALID_ARGUMENT;
        const OVType type = types_[column - 1];
        item given(type);
        const OVRESULT done = take(row, column, given);
        *result = 0;
        *is_null = done >= 0 && given.is_null();
        return done < 0 || given.is_null() || read_number(given, type, *result) ? done : OVRESULT_FAIL;
    }

    OVRESULT CopyFrom(IOV_ResultSet*) override { return 0; }
    OVRESULT GetKind(std::uint32_t* kind) override { return interop::give(kind, std::uint32_t{0}); }

  private:
    template <typename Call>
    static bool call(Call foreign) {
        return !win::guard(foreign);
    }
    bool has(std::uint32_t column) const { return column && column <= types_.size(); }

    OVRESULT take(std::uint32_t row, std::uint32_t column, item& given) {
        OVBool is_there = 0;
        if (!call([&] { is_there = accessor_->GetItemData(row, column, &given); })) return OVRESULT_FAIL;
        return is_there ? 0 : OVRESULT_INVALID_ARGUMENT;
    }
    template <typename Object, typename Make>
    OVRESULT read(std::uint32_t row, std::uint32_t column, OVType type, Object** result, Make make) {
        if (!result || !has(column) || types_[column - 1] != type) return OVRESULT_INVALID_ARGUMENT;
        *result = nullptr;
        item given(type);
        const OVRESULT done = take(row, column, given);
        return done < 0 || given.is_null() ? done : make(given);
    }
    template <typename Runtime, typename Public>
    static OVRESULT moment(const OVDateItem& date, const OVTimeItem& time,
                           OVRESULT (*create)(const shr_datetime*, Runtime**), const OVIID& id,
                           Public** result) {
        shr_datetime made;
        return shr_datetime_set(&made, date.year, date.month, date.day, time.hour, time.minute, time.second,
                                time.microseconds)
                   ? interop::hand_out(create, made, id, result)
                   : OVRESULT_FAIL;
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
    slots::counted<IOV_ResultSet> owner(made);
    return made && made->begin() ? std::move(owner) : slots::counted<IOV_ResultSet>();
}

}  // namespace extension
