// Values that extensions take over from arguments, results, fields and items, and copies between values.
#include "located.h"

using namespace extension;

namespace {

// Returns a null value of the same type.
value_record emptied(const value_record& value) {
    constexpr std::uint16_t kept = value_flag::detail | value_flag::storage | value_flag::takes_any;
    if (value.is_array())
        return {0, value_word::inline32 | value_flag::null | value_flag::takes_any, type_any};
    return {0, static_cast<std::uint16_t>((value.flags & kept) | value_flag::null), value.type};
}

// Returns a new value that is a copy of the source, with its type.
owned_value& copy_of(COV_Session& session, const place& source) {
    owned_value& copy = session.keep(source.class_group());
    if (const value_record* value = source.target()) copy.record = emptied(*value);
    place(copy.shown.where()).set(source);
    return copy;
}

}  // namespace

// Moves a value out of its variable, which becomes null. Arrays and read-only values are copied.
IOV_Value* COV_Session::AcquireValue(IOV_Value* source) {
    if (!source) return nullptr;
    place from = static_cast<value*>(source)->where();
    owned_value& taken = copy_of(*this, from);
    if (!source->IsArray() && !taken.record.is_null()) from.set_null();
    return &taken.shown;
}

IOV_Value* COV_Session::AcquireArrayItemValue(OVArray array, const std::int32_t* indexes) {
    const located item = find_item(session, array, indexes);
    value shown(item.where(), texts_are_wide);
    return item ? AcquireValue(&shown) : nullptr;
}

// A value that the extension has acquired gets the source's type. Values of the program keep their type,
// which its compiled code trusts.
void COV_Session::SetValue(IOV_Value* target, IOV_Value* source) {
    if (!target || !source) return;
    place to = static_cast<value*>(target)->where();
    const place& from = static_cast<value*>(source)->where();
    const value_record* given = from.target();
    if (!given || given == to.target()) return;
    const auto acquired = std::find_if(kept_.begin(), kept_.end(),
                                       [target](const owned_value& each) { return &each.shown == target; });
    if (acquired == kept_.end()) return void(to.set(from));
    // Copied first, since the source may lie in what the target releases.
    const owned_value& copy = copy_of(*this, from);
    acquired->clear();
    acquired->record = emptied(copy.record);
    to.set(copy.shown.where());
    drop(&copy.shown);
}

void COV_Session::SetArrayItemValue(OVArray array, const std::int32_t* indexes, IOV_Value* source) {
    const located item = reach_item(session, array, indexes);
    value shown(item.where(), texts_are_wide);
    if (item) SetValue(&shown, source);
}

void COV_Session::ReleaseValue(IOV_Value* value) { drop(value); }
