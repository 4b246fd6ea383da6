#include "heldvalue.h"
#include "interopdecimal.h"
#include "interopstring.h"
#include "shr/decimalparts.h"

namespace {

using namespace interop;

class OVIDecimalImpl : public held_value<OVIDecimalImpl, shr_dec, answers<OVIDecimal, OVIID_OVIDecimal>,
                                         answers<OVIDecimalRuntime, OVIID_OVIDecimalRuntime>,
                                         answers<OVIDecimalToBlob, OVIID_OVIDecimalToBlob>,
                                         answers<OVIDecimalToString, OVIID_OVIDecimalToString>> {
  public:
    using held_value::held_value;
    static shr_dec stored(const shr_dec& value) { return value; }
    static std::optional<shr_dec> restored(const shr_dec& record) {
        return shr::is_decimal(record) ? std::optional(record) : std::nullopt;
    }

    OVRESULT Compare(OVIDecimal* other, std::int32_t* order) override {
        return give_of_both(other, order,
                            [](const shr_dec& a, const shr_dec& b) { return shr_dec_compare(&a, &b); });
    }
    OVRESULT ToDouble(double* value) override {
        return value_ ? give(value, shr_dec_to_double(&*value_)) : OVRESULT_FAIL;
    }
    OVRESULT FromDouble(double value) override {
        shr_dec read;
        return shr_dec_from_double(&read, value) ? keep(read) : OVRESULT_FAIL;
    }
    OVRESULT ToString(OVIString**) override { return OVRESULT_FAIL; }  // as callers expect
    OVRESULT FromString(OVIString* string) override {
        const char16_t* text = text_of(string);
        shr_dec read;
        return text && shr_dec_from_string(&read, text) ? keep(read) : OVRESULT_FAIL;
    }

  private:
    OVRESULT keep(const shr_dec& value) {
        value_ = value;
        return 0;
    }
};

}  // namespace

OVRESULT CreateOVIDecimal(OVIDecimal** decimal) { return create<OVIDecimalImpl>(decimal, nullptr); }
OVRESULT CreateOVIDecimalRuntime(const shr_dec* value, OVIDecimalRuntime** decimal) {
    return value && !shr::is_decimal(*value) ? OVRESULT_FAIL : create<OVIDecimalImpl>(decimal, value);
}
