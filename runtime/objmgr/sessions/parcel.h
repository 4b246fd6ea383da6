// Values on their way from one session to another.
//
// The sender packs them on its thread, and the receiver unpacks them on its own, in the same order. A parcel
// lies in neither session's heap, so either may end meanwhile and any thread may drop it. Simple values,
// arrays and autoinstantiated objects are copied. Other objects are exported and arrive as proxies, or as
// themselves in the session that they live in.
//
// The bytes of a value are its form, its record, and by form:
//     cell     size, bytes
//     array    item type and flags, bounds, count, values
//     copy     class, count, the values of the fields
//     export   class, its names; the exports are listed beside the bytes, in the same order
#pragma once

#include <cstring>
#include <string>
#include <vector>

#include "objmgr/crossing.h"
#include "objmgr/localsession.h"
#include "objmgr/slots.h"

namespace objmgr {

// One reference count of an object that a session of this process has exported.
struct exported_object {
    slots::counted<OB_ILOCAL_SESSION> owner;
    slots::counted<OB_IREMOTE_REFERENCE> reference;  // released before its owner

    // Returns the object itself in its own session, else a new proxy, which takes the count over and has
    // these class names. The result has no holder yet. Null after a failure.
    OB_OBJECT* arrive(COB_THIS* session, OB_RUNTIME_CLASS* its_class, const char16_t* class_name,
                      const char16_t* as_class_name);
};

class parcel {
  public:
    // Returns false when the value can't be sent; the parcel is unusable then.
    [[nodiscard]] bool pack(COB_THIS* session, const value_record& value);
    // Packs the object's fields, whatever its class is.
    [[nodiscard]] bool pack_copy(COB_THIS* session, OB_OBJECT* object);
    [[nodiscard]] bool pack_class(COB_THIS* session, ob_class_hndl handle);

    // The record owns the value, or part of it after a failure. As a holder of its object it must not move.
    [[nodiscard]] bool unpack(COB_THIS* session, value_record* place) {
        return unpack(session, place, false);
    }
    // Returns no_class_handle when the session has no such class.
    ob_class_hndl unpack_class(COB_THIS* session);

    template <typename Plain>
    void put(const Plain& value) {
        put_bytes(&value, sizeof value);
    }
    template <typename Plain>
    Plain take() {
        Plain value;
        std::memcpy(&value, take_bytes(sizeof value), sizeof value);
        return value;
    }
    void put_text(const char16_t* text);
    std::u16string take_text();

  private:
    enum class form : std::uint8_t { plain, cell, array, copy, exported };

    void put_bytes(const void* bytes, std::size_t size) {
        bytes_.append(static_cast<const char*>(bytes), size);
    }
    const char* take_bytes(std::size_t size) { return bytes_.data() + std::exchange(read_, read_ + size); }
    void put_head(form kind, value_record record);

    void pack_simple(COB_THIS* session, const value_record& value);
    bool pack_array(COB_THIS* session, const value_record& value);
    bool pack_object(COB_THIS* session, const value_record& value);
    bool pack_fields(COB_THIS* session, OB_OBJECT* object);
    bool pack_export(COB_THIS* session, OB_OBJECT* object);

    bool unpack(COB_THIS* session, value_record* place, bool is_item);
    bool unpack_cell(COB_THIS* session, value_record* place);
    bool unpack_array(COB_THIS* session, value_record* place);
    bool unpack_copy(COB_THIS* session, value_record* place, bool is_item);
    bool unpack_export(COB_THIS* session, value_record* place, bool is_item);

    std::string bytes_;
    std::size_t read_ = 0;
    std::vector<exported_object> exports_;
    std::size_t next_export_ = 0;
    const void* loader_ = nullptr;  // the sender's loader; only compared
};

}  // namespace objmgr
