// Arguments that may come back changed, in both directions.
#include "sysfunc/arguments.h"
#include "automation/values.h"
#include "engine/routineexec.h"
#include "objmgr/objects.h"

namespace automation {

namespace {

bool comes_back(const com::parameter& declared) { return declared.flags & PARAMFLAG_FOUT; }

// A variable of the type that holds nothing yet.
com::variant empty_variable(VARTYPE type) {
    VARIANT made{};
    made.vt = type;
    return com::variant::taken(made);
}

}  // namespace

// ---- to a component

outcome sent_argument::take(const conversion& convert, const value_record& given,
                            const com::parameter* declared, misfit otherwise) {
    // Remembers the script's variable when the argument came by reference; for a plain value it is
    // null, and write_back() has nothing to do.
    variable_ = given.is_packet() ? given.pointer<ot_refpak>() : nullptr;
    way_ = way::value;
    if (!declared) {
        const outcome done = convert.to_variant(given, value_);
        if (variable_) {
            // Without a declaration the variable itself decides. One with a fixed type goes as a
            // reference to that type, while one that takes any type, or holds null, goes as a
            // reference to a whole VARIANT.
            const bool takes_any = variable_->type == type_any || variable_->flags & value_flag::takes_any;
            way_ = takes_any || value_.vt == VT_NULL ? way::any_reference : way::reference;
        }
        return done;
    }
    const outcome done = convert.to_variant(given, declared->type, otherwise, value_);
    if (!comes_back(*declared)) return done;
    // The component ignores the present value of an argument that only comes out.
    const bool is_result = !(declared->flags & PARAMFLAG_FIN);
    // If a script passes unsuitable text for a number that only comes out, the failed conversion
    // does not matter: an empty value of the declared type takes its place and the outcome is ok.
    if (is_result && (is_failure(done) || value_.vt != declared->type) && declared->type != VT_VARIANT)
        value_ = empty_variable(declared->type);
    way_ = value_.vt == declared->type ? way::reference : way::any_reference;
    return is_result ? outcome::ok : done;
}

VARIANT sent_argument::passed() {
    switch (way_) {
        case way::reference:
            // The result points into `value_`, so this object must stay in place until the call is
            // over. A DECIMAL fills nearly the whole VARIANT instead of lying in the union with
            // the other values, and so needs its own address.
            return com::variant_to(
                value_.vt, value_.vt == VT_DECIMAL ? static_cast<void*>(&value_.decVal) : &value_.byref);
        case way::any_reference: return com::variant_to(VT_VARIANT, static_cast<VARIANT*>(&value_));
        default: return value_;
    }
}

outcome sent_argument::write_back(const conversion& convert) {
    return variable_ && way_ != way::value ? convert.to_variable(value_, variable_) : outcome::ok;
}

// ---- from a component

received_argument::~received_argument() {
    if (packet_.bits) rtReferenceArgFree(session_, &packet_);
}

outcome received_argument::take(const conversion& convert, const VARIANT& given, rows with) {
    given_ = given;
    const outcome done = convert.to_value(given, value_, with);
    if (is_failure(done) || !(given.vt & VT_BYREF)) return done;
    if (given.vt == (VT_BYREF | VT_VARIANT)) value_.record().flags |= value_flag::takes_any;
    // The packet refers to the record inside `value_`, so a script's assignment lands where
    // write_back() reads it.
    const rt_reference reference{refpak_variable, &value_.record()};
    return rtReferenceArgCreate(session_, &packet_, &reference) ? outcome::ok : outcome::no_memory;
}

value_record received_argument::pass() {
    if (packet_.bits) return packet_;
    const value_record passed = value_.record();
    // The receiver takes over a plain value, so this side forgets it; an object stays held here.
    if (!holds_object(passed)) value_.forget();
    return passed;
}

outcome received_argument::write_back(const conversion& convert) {
    // Removing the flag leaves the type of the caller's variable: VT_BYREF | VT_I4, 0x4003,
    // becomes 3.
    const auto declared = static_cast<VARTYPE>(given_.vt & ~VT_BYREF);
    // Only a variable of any type has room for null.
    if (!packet_.bits || (value_.record().is_null() && declared != VT_VARIANT)) return outcome::ok;
    com::variant changed;
    const outcome done = convert.to_variant(value_.record(), declared, misfit::refused, changed);
    // After a failed conversion the caller's variable keeps its old value.
    if (!is_failure(done)) com::replace(given_, std::move(changed));
    return done;
}

}  // namespace automation
