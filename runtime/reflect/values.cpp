// Values that components read and write, and the arguments that they make of them.
#include "interopblob.h"
#include "interopdates.h"
#include "interopdecimal.h"
#include "interopstring.h"
#include "interopvalues.h"
#include "recordcopy.h"
#include "shr/datetime.h"
#include "systemtypes/base.h"
#include "values/numbers.h"

using namespace interop;

namespace {

// The runtime's types, by the codes of interop types.
constexpr std::uint16_t types[] = {type_any,
                                   type_any,
                                   0,
                                   type_char,
                                   type_byte,
                                   type_int,
                                   type_uint,
                                   type_int,
                                   type_uint,
                                   type_long,
                                   type_ulong,
                                   type_longlong,
                                   type_decimal,
                                   type_real,
                                   type_double,
                                   type_boolean,
                                   type_date,
                                   type_time,
                                   type_datetime,
                                   type_string,
                                   type_blob,
                                   system_type::kernobject::id,
                                   type_any};

std::uint32_t code_of(const value_record& value) {
    if (value.is_array()) return OV_ARRAY;
    if (holds_object(value)) return OV_OBJECT;
    if (value.type == type_longptr) return OV_LONGPTR;
    for (std::uint32_t code = OV_ANY; code < OV_OBJECT; ++code)
        if (types[code] == value.type && value.type) return code;
    return OV_NO_TYPE;
}

// Copies a date or time. Returns null when there is no such moment. A datetime may be without a date.
template <int kind>
void* copy_moment(COB_THIS* runtime, const shr_datetime* cell) {
    const bool is_time_alone = kind == shr_kind_datetime && !cell->year && !cell->month && !cell->day;
    return shr_datetime_valid(cell, is_time_alone ? shr_kind_time : kind) ? ob_dup_time(runtime, cell)
                                                                          : nullptr;
}

class OVIValueImpl
    : public object<answers<OVIValue, OVIID_OVIValue>, answers<OVIValueRuntime, OVIID_OVIValueRuntime>> {
  public:
    OVIValueImpl(const session_link& link, const value_record& value) : value_(link, value) {}

    OVRESULT GetValueRecord(value_record** record) override { return value_.give(record); }
    OVRESULT IsNull(std::uint32_t* null) override { return give(null, std::uint32_t{value_->is_null()}); }
    OVRESULT GetType(std::uint32_t* type) override { return give(type, code_of(*value_)); }
    OVRESULT GetSession(OVISession** session) override { return value_.link().give(session); }
    OVRESULT Clone(OVIValue** copy) override {
        return value_.is_usable() ? create<OVIValueImpl>(copy, value_.link(), *value_) : OVRESULT_FAIL;
    }

    // A value that is no longer null becomes the initial value of its type.
    OVRESULT SetNull(bool null) override {
        if (!value_.is_usable() || (!null && value_->is_array())) return OVRESULT_FAIL;
        value_record fresh{0, static_cast<std::uint16_t>(value_->flags | value_flag::null), value_->type};
        if (!null && !is_class_type(fresh.type)) {
            if (fresh.type == type_any) return OVRESULT_FAIL;
            ot_init_value_of_type(value_.runtime(), &fresh, fresh.type);
            ot_init_value_storage(value_.runtime(), nullptr, &fresh);
            fresh.flags &= static_cast<std::uint16_t>(~value_flag::null);
        }
        value_.replace(fresh);
        return 0;
    }

    OVRESULT GetChar(std::uint16_t* value) override { return read<type_char>(value, 0x7F); }
    OVRESULT GetByte(std::uint8_t* value) override { return read<type_byte>(value, 0xFF); }
    OVRESULT GetInt(std::int32_t* value) override { return read<type_int>(value, INT32_MAX); }
    OVRESULT GetUint(std::uint32_t* value) override { return read<type_uint>(value, UINT32_MAX); }
    OVRESULT GetInt16(std::int16_t* value) override { return read<type_int>(value, INT16_MAX); }
    OVRESULT GetUint16(std::uint16_t* value) override { return read<type_uint>(value, UINT16_MAX); }
    OVRESULT GetLong(std::int32_t* value) override { return read<type_long>(value, INT32_MAX); }
    OVRESULT GetUlong(std::uint32_t* value) override { return read<type_ulong>(value, UINT32_MAX); }
    OVRESULT GetLongLong(std::int64_t* value) override { return read<type_longlong>(value, INT64_MAX); }
    OVRESULT GetReal(float* value) override { return read<type_real>(value, 1e37f); }
    OVRESULT GetDouble(double* value) override { return read<type_double>(value, 1e37); }
    OVRESULT GetBoolean(std::int32_t* value) override {
        if (!value || !value_.is_usable() || value_->is_array() || value_->is_null()) return OVRESULT_FAIL;
        if (value_->type != type_boolean && value_->type != type_int) return OVRESULT_FAIL;
        *value = value_->as_int() != 0;
        return 0;
    }

    OVRESULT SetChar(std::uint16_t value) override { return write(type_char, value_word::inline16, value); }
    OVRESULT SetByte(std::uint8_t value) override { return write(type_byte, value_word::inline16, value); }
    OVRESULT SetInt(std::int32_t value) override {
        return write(type_int, value_word::inline16, static_cast<std::uint16_t>(value));
    }
    OVRESULT SetUint(std::uint32_t value) override {
        return write(type_uint, value_word::inline16, static_cast<std::uint16_t>(value));
    }
    OVRESULT SetInt16(std::int16_t value) override { return SetInt(value); }
    OVRESULT SetUint16(std::uint16_t value) override { return SetUint(value); }
    OVRESULT SetLong(std::int32_t value) override {
        return write(type_long, value_word::inline32, static_cast<std::uint32_t>(value));
    }
    OVRESULT SetUlong(std::uint32_t value) override { return write(type_ulong, value_word::inline32, value); }
    OVRESULT SetReal(float value) override {
        return write(type_real, value_word::real, std::bit_cast<std::uint32_t>(value));
    }
    // These two return 1 for success.
    OVRESULT SetLongLong(std::int64_t value) override {
        OVRESULT stored = write_cell(type_longlong, &value, ob_dup_longlong);
        return stored ? stored : 1;
    }
    OVRESULT SetDouble(double value) override {
        OVRESULT stored = write_cell(type_double, &value, ob_dup_double);
        return stored ? stored : 1;
    }
    OVRESULT SetBoolean(std::int32_t value) override {
        return write(value_->type == type_int ? type_int : type_boolean, value_word::inline16, value != 0);
    }

    OVRESULT GetDecimal(OVIDecimal** value) override {
        return make(type_decimal, value, CreateOVIDecimalRuntime, OVIID_OVIDecimal);
    }
    OVRESULT GetDate(OVIDate** value) override {
        return make(type_date, value, CreateOVIDateRuntime, OVIID_OVIDate);
    }
    OVRESULT GetTime(OVITime** value) override {
        return make(type_time, value, CreateOVITimeRuntime, OVIID_OVITime);
    }
    OVRESULT GetDateTime(OVIDateTime** value) override {
        return make(type_datetime, value, CreateOVIDateTimeRuntime, OVIID_OVIDateTime);
    }
    OVRESULT GetBlob(OVIBlob** value) override {
        return make(type_blob, value, CreateOVIBlobRuntime, OVIID_OVIBlob);
    }
    OVRESULT GetString(OVIString** value) override {
        if (!value || !has(type_string)) return OVRESULT_FAIL;
        const bool is_empty = !value_->is_null() && !value_->bits;
        return CreateOVIString(is_empty ? u"" : value_->pointer<char16_t>(), value);
    }
    OVRESULT GetObject(OVIInstance** value) override {
        if (!value || !value_.is_usable() || code_of(*value_) != OV_OBJECT || !value_->bits)
            return OVRESULT_FAIL;
        return CreateOVIInstanceByID(value_->pointer<OB_OBJECT>(), value_.link().session(), value);
    }
    OVRESULT GetArray(OVIArray** value) override {
        OVIArrayRuntime* made = nullptr;
        if (!value || !value_.is_usable() || !value_->is_array()) return OVRESULT_FAIL;
        OVRESULT status = CreateOVIArrayRuntime(value_.record(), value_.link().session(), &made);
        return status ? status : hand_out(made, value, OVIID_OVIArray);
    }

    OVRESULT SetDecimal(OVIDecimal* value) override {
        return take<OVIDecimalRuntime>(type_decimal, value, OVIID_OVIDecimalRuntime,
                                       &OVIDecimalRuntime::GetCell, ob_dup_dec);
    }
    // Components may make dates that don't exist; scripts must not get them.
    OVRESULT SetDate(OVIDate* value) override {
        return take<OVIDateRuntime>(type_date, value, OVIID_OVIDateRuntime, &OVIDateRuntime::GetCell,
                                    copy_moment<shr_kind_date>);
    }
    OVRESULT SetTime(OVITime* value) override {
        return take<OVITimeRuntime>(type_time, value, OVIID_OVITimeRuntime, &OVITimeRuntime::GetCell,
                                    copy_moment<shr_kind_time>);
    }
    OVRESULT SetDateTime(OVIDateTime* value) override {
        return take<OVIDateTimeRuntime>(type_datetime, value, OVIID_OVIDateTimeRuntime,
                                        &OVIDateTimeRuntime::GetCell, copy_moment<shr_kind_datetime>);
    }
    OVRESULT SetBlob(OVIBlob* value) override {
        return take<OVIBlobRuntime>(type_blob, value, OVIID_OVIBlobRuntime, &OVIBlobRuntime::GetBuffer,
                                    [](COB_THIS* runtime, const void* buffer) {
                                        return ob_dup_blob(runtime, static_cast<const ob_blob*>(buffer));
                                    });
    }
    OVRESULT SetString(OVIString* value) override {
        const char16_t* text = nullptr;
        if (!value || value->GetString(&text) < 0) return OVRESULT_FAIL;
        return write_cell(type_string, text, ob_dup_string);
    }
    // Fails for an object of another session.
    OVRESULT SetObject(OVIInstance* value) override {
        OB_OBJECT* object = nullptr;
        auto inner = query<OVIInstanceRuntime>(value, OVIID_OVIInstanceRuntime);
        if (!inner || !value_.is_usable() || code_of(*value_) != OV_OBJECT ||
            inner->GetObjectInstance(&object))
            return OVRESULT_FAIL;
        if (object && object->session != value_.runtime()) return OVRESULT_FAIL;
        constexpr std::uint16_t any_object = system_type::kernobject::id;
        const value_record named{reinterpret_cast<std::uint64_t>(object), value_word::heap,
                                 object ? object->runtime_class->class_id : any_object};
        constexpr std::uint16_t null_object = value_word::heap | value_flag::null;
        object ? value_.copy(named) : value_.replace({0, null_object, any_object});
        return 0;
    }
    OVRESULT SetArray(OVIArray* value) override {
        const bool is_array = value_.is_usable() && value_->is_array();
        const value_record* theirs = is_array ? record_for(value_.runtime(), value) : nullptr;
        if (!theirs) return OVRESULT_FAIL;
        value_.copy(*theirs);
        return 0;
    }

    // A null makes this value null, too. An any takes values of all types.
    OVRESULT SetValue(OVIValue* other) override {
        const value_record* theirs = value_.is_usable() ? record_for(value_.runtime(), other) : nullptr;
        if (!theirs) return OVRESULT_FAIL;
        if (theirs->is_null() && !theirs->is_array() && !value_->is_array()) return SetNull(true);
        if (value_->type == type_boolean && theirs->type == type_int && !theirs->is_array())
            return SetBoolean(theirs->as_int());
        const bool is_any = value_->is_any();
        if (!is_any && code_of(*theirs) != code_of(*value_)) return OVRESULT_FAIL;
        value_.copy(*theirs);
        return 0;
    }

  private:
    bool has(std::uint16_t type) const {
        return value_.is_usable() && !value_->is_array() && value_->type == type;
    }
    // An any takes on the type of the first value.
    bool takes(std::uint16_t type) const { return has(type) || has(type_any); }

    template <std::uint16_t type, typename Result>
    OVRESULT read(Result* result, std::type_identity_t<Result> of_null) {
        if (!result || !value_.is_usable() || value_->is_array()) return OVRESULT_FAIL;
        if (!value_->is_null() && value_->type != type) return OVRESULT_FAIL;
        if (value_->is_null())
            *result = of_null;
        else if constexpr (type == type_char)
            *result = value_->as_uint();
        else
            *result = static_cast<Result>(numbers::get<type>(value_.runtime(), *value_));
        return 0;
    }

    OVRESULT write(std::uint16_t type, std::uint16_t word, std::uint64_t bits) {
        if (!takes(type)) return OVRESULT_FAIL;
        value_.replace({bits, word, type});
        return 0;
    }

    // Stores a copy of the cell, or a null.
    template <typename Cell, typename Copy>
    OVRESULT write_cell(std::uint16_t type, const Cell* cell, Copy copy) {
        if (!takes(type)) return OVRESULT_FAIL;
        void* own = cell ? copy(value_.runtime(), cell) : nullptr;
        if (cell && !own) return OVRESULT_FAIL;
        const unsigned detail = type == type_decimal ? value_flag::detail : 0;
        const unsigned word = value_word::heap | detail | (own ? 0 : value_flag::null);
        value_.replace({reinterpret_cast<std::uint64_t>(own), static_cast<std::uint16_t>(word), type});
        return 0;
    }

    template <typename Runtime, typename Public, typename Cell, typename Copy>
    OVRESULT take(std::uint16_t type, Public* value, const OVIID& id, OVRESULT (Runtime::*get_cell)(Cell**),
                  Copy copy) {
        Cell* cell = nullptr;
        auto inner = query<Runtime>(value, id);
        if (!inner || (inner.get()->*get_cell)(&cell) < 0) return OVRESULT_FAIL;
        return write_cell(type, cell, copy);
    }

    template <typename Runtime, typename Public>
    static OVRESULT hand_out(Runtime* made, Public** result, const OVIID& id) {
        auto owner = slots::counted<Runtime>::adopt(made);
        void* found = nullptr;
        OVRESULT status = made->QueryInterface(id, &found);
        *result = static_cast<Public*>(found);
        return status;
    }
    template <typename Public, typename Runtime, typename Cell>
    OVRESULT make(std::uint16_t type, Public** result, OVRESULT (*create)(const Cell*, Runtime**),
                  const OVIID& id) {
        Runtime* made = nullptr;
        if (!result || !has(type)) return OVRESULT_FAIL;
        OVRESULT status = create(value_->is_null() ? nullptr : value_->template pointer<Cell>(), &made);
        return status ? status : hand_out(made, result, id);
    }

    record_copy value_;
};

class OVIArgumentImpl : public object<answers<OVIArgument, OVIID_OVIArgument>> {
  public:
    OVIArgumentImpl(slots::counted<OVIValue> value, std::uint32_t mode)
        : value_(std::move(value)), mode_(mode) {}

    OVRESULT GetValue(OVIValue** value) override {
        if (!value) return OVRESULT_FAIL;
        *value = value_.get();
        value_->AddRef();
        return 0;
    }
    OVRESULT SetValue(OVIValue* value) override {
        if (!value || mode_ == OV_READ_ONLY) return OVRESULT_FAIL;
        if (mode_ == OV_BY_VALUE) return value_->SetValue(value);
        value_ = slots::counted(value);
        return 0;
    }
    OVRESULT GetMode(std::uint32_t* mode) override { return give(mode, mode_); }
    OVRESULT GetSession(OVISession** session) override { return value_->GetSession(session); }
    OVRESULT Clone(OVIArgument** copy) override {
        OVIValue* value = nullptr;
        if (!copy || value_->Clone(&value)) return OVRESULT_FAIL;
        return create<OVIArgumentImpl>(copy, slots::counted<OVIValue>::adopt(value), mode_);
    }

  private:
    slots::counted<OVIValue> value_;
    std::uint32_t mode_;
};

}  // namespace

std::uint16_t type_of_code(std::uint32_t code) { return types[code]; }

OVRESULT make_value(const session_link& link, const value_record& record, OVIValue** value) {
    return create<OVIValueImpl>(value, link, record);
}

OVRESULT CreateOVIValue(std::uint32_t type, OVISession* session, OVIValue** value) {
    if (type == OV_LONGPTR || type >= std::size(types) || !session || !value) return OVRESULT_FAIL;
    session_link link(session);
    if (!link) return OVRESULT_FAIL;
    const std::uint16_t code = types[type];
    std::uint16_t word = value_word::heap;
    if (type == OV_ARRAY) word = value_word::array;
    if (!is_class_type(code) && code != type_any)
        word = ot_flags_for_type(link.runtime(), class_handle(no_index, code));
    if (type != OV_BOOLEAN) word |= value_flag::null;
    return create<OVIValueImpl>(value, link, value_record{0, word, code});
}

OVRESULT CreateOVIValueRuntime(const value_record* record, OVISession* session, OVIValueRuntime** value) {
    if (!record || !session || !value) return OVRESULT_FAIL;
    session_link link(session);
    value_record* found = link ? referred_record(link.runtime(), record) : nullptr;
    return found ? create<OVIValueImpl>(value, link, *found) : OVRESULT_FAIL;
}

OVRESULT CreateOVIArgument(OVIValue* value, std::uint32_t mode, OVIArgument** argument) {
    OVIValue* held = value;
    if (!value || !argument || mode > OV_READ_ONLY) return OVRESULT_FAIL;
    if (mode == OV_BY_VALUE && value->Clone(&held)) return OVRESULT_FAIL;
    return create<OVIArgumentImpl>(
        argument, mode == OV_BY_VALUE ? slots::counted<OVIValue>::adopt(held) : slots::counted(held), mode);
}
