// An interop object that holds one value, or none. `Object` is the class itself; it converts between the
// value and the record of the same size that its blobs have:
//
//     static Record stored(const Value& value);
//     static std::optional<Value> restored(const Record& record);  // none for bytes that are no record
#pragma once

#include <cstring>
#include <optional>

#include "interopblob.h"
#include "objmgr/interopobject.h"

namespace interop {

template <typename Object, typename Value, typename Public, typename Runtime, typename... Others>
class held_value : public object<Public, Others..., Runtime> {
    using own_interface = typename Public::interface;

  public:
    explicit held_value(const Value* value) {
        if (value) value_ = *value;
    }

    OVRESULT GetCell(Value** cell) final { return give(cell, value_ ? &*value_ : nullptr); }
    OVRESULT IsNull(std::uint32_t* null) final { return give(null, std::uint32_t{!value_}); }
    OVRESULT Clone(own_interface** copy) final { return create<Object>(copy, value_ ? &*value_ : nullptr); }
    OVRESULT ToBlob(OVIBlob** blob) final {
        if (!value_) return CreateOVIBlob(0, nullptr, blob);
        auto record = Object::stored(*value_);
        return CreateOVIBlob(sizeof record, &record, blob);
    }
    // Of a longer blob only the first bytes are read.
    OVRESULT FromBlob(OVIBlob* blob) final {
        decltype(Object::stored(*value_)) record;
        std::uint32_t length;
        std::uint8_t* data;
        if (!blob || blob->GetLength(&length) || length < sizeof record || blob->GetData(&data))
            return OVRESULT_FAIL;
        std::memcpy(&record, data, sizeof record);
        const std::optional<Value> restored = Object::restored(record);
        if (restored) value_ = restored;
        return restored ? 0 : OVRESULT_FAIL;
    }

  protected:
    ~held_value() = default;

    // Returns the value of another object; null when that is null or of another kind.
    static const Value* value_of(own_interface* other) {
        Value* cell = nullptr;
        auto runtime = query<typename Runtime::interface>(other, Runtime::id);
        return runtime && runtime->GetCell(&cell) == 0 ? cell : nullptr;
    }
    // Gives the result of a function of this value and another one.
    template <typename Function>
    OVRESULT give_of_both(own_interface* other, std::int32_t* result, Function function) {
        const Value* theirs = value_of(other);
        return value_ && theirs ? give(result, std::int32_t{function(*value_, *theirs)}) : OVRESULT_FAIL;
    }

    std::optional<Value> value_;
};

}  // namespace interop
