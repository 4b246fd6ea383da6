// Reads and writes the fields of an object by which scripts and services exchange values.
#pragma once

#include "objmgr/arrays.h"
#include "objmgr/objects.h"
#include "sysfunc/arguments.h"
#include "values/arrays.h"

namespace sysfunc {

class object_fields {
  public:
    object_fields(COB_THIS* session, OB_OBJECT* object) : session_(session), object_(object) {}

    // Null reads as empty.
    std::u16string_view text(std::uint32_t field) const {
        const auto* text = static_cast<const char16_t*>(ob_get_ptr_field(session_, object_, field));
        return text ? text : u"";
    }
    std::string_view blob(std::uint32_t field) const {
        const auto* blob = static_cast<const ob_blob*>(ob_get_ptr_field(session_, object_, field));
        return blob ? std::string_view(reinterpret_cast<const char*>(blob->data), blob->length)
                    : std::string_view();
    }
    std::int16_t int_number(std::uint32_t field) const { return ob_get_int_field(session_, object_, field); }
    std::int32_t long_number(std::uint32_t field) const {
        return ob_get_long_field(session_, object_, field);
    }

    void set_text(std::uint32_t field, std::u16string_view text) const {
        ob_set_ptr_field(session_, object_, field, copy_text(session_, text));
    }
    void set_blob(std::uint32_t field, std::string_view bytes) const {
        ob_set_ptr_field(session_, object_, field, copy_blob(session_, std::as_bytes(std::span(bytes))));
    }
    void set_long(std::uint32_t field, std::int32_t number) const {
        ob_set_long_field(session_, object_, field, number);
    }

  private:
    COB_THIS* session_;
    OB_OBJECT* object_;
};

// Replaces the unbounded array in a field by one with `count` new items. Null after an error.
inline ob_array* renew_items(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, std::uint32_t count) {
    std::uint32_t former_count = 0;
    ob_array* const former = ob_get_array_field(session, object, field, &former_count);
    if (!former) return nullptr;
    value_record fresh{reinterpret_cast<std::uint64_t>(former), value_word::array, former->item_type};
    ot_reset_array(session, &fresh, count);
    auto* const made = fresh.pointer<ob_array>();
    if (made == former) return nullptr;
    ob_set_field(session, object, field, &fresh);
    return made;
}

// Makes an unbounded array of strings. Null when there is no memory.
ob_array* array_of_texts(COB_THIS* session, std::span<const std::u16string> texts);

// The object that the variable holds; null for none.
inline OB_OBJECT* object_in(const variable& which) {
    const value_record held = which.look();
    return holds_object(held) && !held.is_null() ? held.pointer<OB_OBJECT>() : nullptr;
}

}  // namespace sysfunc
