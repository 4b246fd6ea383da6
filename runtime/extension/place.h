// The one way in which extensions read and write values, whatever holds them: an argument, a result, a field,
// a variable or an item.
//
// Nothing is converted. Reading as another type gives 0 or null, writing another type than the declared one
// is refused. A place of type any takes every type and tells the type of what it holds. What is refused
// changes nothing.
#pragma once

#include "objmgr/session.h"
#include "ovx.h"

namespace extension {

class place {
  public:
    // The group is the one that the record's class id and constants belong to. A guarded place refuses
    // changes.
    place(COB_THIS* session, value_record* record, std::uint16_t group_id, bool is_guarded = false)
        : session_(session), record_(record), group_id_(group_id), is_guarded_(is_guarded) {}

    // Returns the record with the value, which may be the target of a reference. Null when that is gone.
    value_record* target() const;
    // Returns the group that the value's class id belongs to.
    std::uint16_t class_group() const;
    value_record& record() const { return *record_; }
    COB_THIS* session() const { return session_; }
    bool is_null() const;
    bool is_read_only() const;

    // The bits of a value that lies in the record itself, else 0.
    std::uint64_t inline_bits() const;
    // Returns a value's data in the heap: a number, a text, an ob_blob, a date. The place owns it.
    void* cell(OVType type) const;
    OB_OBJECT* object() const;
    ob_array* array() const;

    OVStatus set_inline(OVType type, std::uint64_t bits);
    // These copy what they are given, but for objects that are no structures.
    OVStatus set_cell(OVType type, const void* data);
    OVStatus set_object(OB_OBJECT* object);
    OVStatus set_array(ob_array* array);
    OVStatus set_null();
    // Copies the value of the other place. An object that is no structure is not copied, but shared.
    OVStatus set(const place& source);

  private:
    OVStatus admit(OVType type, bool is_array) const;
    bool takes_class(const value_record& value, std::uint16_t its_group, OVType its_class) const;
    OVStatus store(value_record given);

    COB_THIS* session_;
    value_record* record_;
    std::uint16_t group_id_;
    bool is_guarded_;
};

}  // namespace extension
