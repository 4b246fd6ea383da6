/*
 * Keeps object references under numbers, with a count for each. `add` begins with a count of one,
 * `duplicate` raises it, and the `release` that brings it to 0 drops the entry.
 */
#include "orb/network/references.h"

namespace orb {

handle references::add(CORBA::Object_ptr object) {
    CORBA::Object_var taken = object;
    if (CORBA::is_nil(taken)) return 0;
    const std::scoped_lock lock(mutex_);
    // After 4294967295 the number wraps to 0, which means nil, so 0 is passed over, as are numbers
    // still in use.
    do ++last_;
    while (last_ == 0 || all_.contains(last_));
    all_[last_].object = taken._retn();
    return last_;
}

CORBA::Object_ptr references::get(handle object) const {
    const std::scoped_lock lock(mutex_);
    const auto found = all_.find(object);
    return found == all_.end() ? CORBA::Object::_nil() : CORBA::Object::_duplicate(found->second.object);
}

handle references::duplicate(handle object) {
    const std::scoped_lock lock(mutex_);
    const auto found = all_.find(object);
    if (found == all_.end()) return 0;
    ++found->second.count;
    return object;
}

void references::release(handle object) {
    CORBA::Object_var last;  // is released without the lock
    const std::scoped_lock lock(mutex_);
    const auto found = all_.find(object);
    if (found == all_.end() || --found->second.count != 0) return;
    last = found->second.object._retn();
    all_.erase(found);
}

}  // namespace orb
