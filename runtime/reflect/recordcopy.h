// A value record that an interop object owns, with all its data. It changes only while no other thread uses
// the runtime: objects keep lists of their holders.
#pragma once

#include "engine/routineexec.h"
#include "interopvalues.h"
#include "objmgr/objects.h"
#include "sessionlink.h"
#include "values/convert.h"

class record_copy {
  public:
    record_copy(const session_link& link, const value_record& source) : link_(link) {
        const runtime_use use(link_);
        rtDataCopy(runtime(), &record_, &source, 1);
    }
    record_copy(const record_copy&) = delete;
    record_copy& operator=(const record_copy&) = delete;
    // When the run has ended, the data no longer exists.
    ~record_copy() {
        const runtime_use use(link_);
        if (is_usable()) rtDataFree(runtime(), &record_);
    }

    bool is_usable() const { return runtime() != nullptr; }
    COB_THIS* runtime() const { return link_.runtime(); }
    const session_link& link() const { return link_; }
    value_record* record() { return &record_; }
    OVRESULT give(value_record** result) {
        return is_usable() ? interop::give(result, &record_) : OVRESULT_FAIL;
    }
    const value_record& operator*() const { return record_; }
    const value_record* operator->() const { return &record_; }

    // Takes over what the new value owns.
    void replace(const value_record& value) {
        const runtime_use use(link_);
        value_record old = record_;
        if (holds_object(old) && old.bits) {
            ob_clear_instance_ref(runtime(), &record_);
            old.bits = 0;
        }
        record_ = value;
        rtDataFree(runtime(), &old);
    }
    void copy(const value_record& source) {
        if (&source == &record_) return;
        const runtime_use use(link_);
        replace({0, value_word::heap | value_flag::null, type_any});
        rtDataCopy(runtime(), &record_, &source, 1);
    }

  private:
    session_link link_;
    value_record record_{};
};

// Returns the variable, field or item behind a reference packet, or the record itself. Null when it is gone.
value_record* referred_record(COB_THIS* runtime, const value_record* record);

// Return the record of a component's value or array, for a runtime to copy. Null when its run has ended, or
// it holds objects of another runtime.
value_record* record_for(COB_THIS* runtime, OVIValue* value);
value_record* record_for(COB_THIS* runtime, OVIArray* array);

// Whether a component's value is a number that the type can hold, except for digits behind the point. True
// for types that are no numbers. Quillon itself would convert any value to a number.
bool fits_number(COB_THIS* runtime, std::uint16_t type, const value_record& value);

// The runtime's type for the code of an interop type.
std::uint16_t type_of_code(std::uint32_t code);

// Makes an object with a copy of the record.
OVRESULT make_value(const session_link& link, const value_record& record, OVIValue** value);
