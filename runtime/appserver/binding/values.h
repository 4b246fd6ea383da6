// Values of scripts in calls to components. Only declarations tell their types: the data has none.
//
//     int, uint, long, ulong, longptr    short, unsigned short, long, unsigned long, unsigned long
//     longlong, real, double             long long, float, double
//     boolean, byte, char, string        boolean, octet, char, string
//     date, time, datetime               double, double, both (wireforms.h)
//     decimal, blob                      sequence<octet>
//     enumeration                        long
//     array, one with bounds             sequence, array; the last subscript is the fastest
//     structure                          its fields
//     object                             a reference, which only proxies have
//     resultset, resultsets              see results.h; a sequence of them
//     descendant of corbaunion           discriminator and value, as its functions tell
//
// A null value is sent as a neutral one of its type. If both sides support it, flags behind the values tell
// which of them are null (nullflags.h).
#pragma once

#include "objmgr/crossing.h"
#include "objmgr/declaredshapes.h"
#include "objmgr/fields.h"
#include "recording.h"

namespace appserver {

class component_session;

using objmgr::class_declared;
using objmgr::place_of_field;

// Tells which types calls to components can carry.
const objmgr::carrier& by_call();

class value_writer {
  public:
    // For half of a surrogate pair, as Left() may leave one: refuses the call, or sends U+FFFD if it has run.
    enum class halves { replaced, refused };
    value_writer(COB_THIS* session, recording& to, halves of_letters = halves::replaced)
        : session_(session), to_(to), halves_(of_letters) {}
    // Returns false when the value can't be sent; the recording is of no use then.
    [[nodiscard]] bool write(const value_record& value, const objmgr::declared_place& place);
    [[nodiscard]] bool write_fields(OB_OBJECT* object, std::uint32_t first);
    // Which parts of the values were null, in the order of parts_of.
    const std::vector<bool>& null_parts() const { return null_parts_; }
    const objmgr::carried_items& items() const { return items_; }
    // The class of the object that could not be sent; empty when something else was the reason.
    const std::u16string& refused_class() const { return refused_class_; }

  private:
    [[nodiscard]] bool write_part(const value_record& value, const objmgr::declared_place& place);
    [[nodiscard]] bool write_simple(const value_record& value);
    [[nodiscard]] bool write_array(const value_record& value, const objmgr::declared_place& place);
    [[nodiscard]] bool write_object(const value_record& value, ob_class_hndl declared);
    [[nodiscard]] bool write_structure(OB_OBJECT* object, ob_class_hndl declared);
    [[nodiscard]] bool write_union(OB_OBJECT* object);

    COB_THIS* session_;
    recording& to_;
    const halves halves_;
    std::vector<bool> null_parts_;
    objmgr::carried_items items_;
    std::u16string refused_class_;
};

class value_reader {
  public:
    value_reader(component_session& objects, orb::stream& from);
    // Returns false after a failure, which the stream's status tells. `value` owns what has been read, after
    // a failure a part of it. It must not move.
    [[nodiscard]] bool read(value_record* value, const objmgr::declared_place& place, bool is_item = false);
    [[nodiscard]] bool read_fields(OB_OBJECT* object, std::uint32_t first);
    // Whether any value was too long for the field that it was stored into.
    bool has_cut() const { return has_cut_; }
    const objmgr::carried_items& items() const { return items_; }

  private:
    bool refuse() {
        from_.fail(orb::failure::marshal);
        return false;
    }
    [[nodiscard]] bool read_simple(value_record* value, std::uint16_t type);
    void* read_cell(std::uint16_t type);
    [[nodiscard]] bool read_array(value_record* value, const objmgr::declared_place& place);
    [[nodiscard]] bool read_object(value_record* value, ob_class_hndl declared, bool is_item);
    [[nodiscard]] bool read_reference(value_record* value, OB_RUNTIME_CLASS* its_class, bool is_item);
    [[nodiscard]] bool read_result_object(value_record* value, std::uint16_t system_class, bool is_item);
    [[nodiscard]] bool read_union(OB_OBJECT* object);

    component_session& objects_;
    COB_THIS* session_;
    orb::stream& from_;
    bool has_cut_ = false;
    objmgr::carried_items items_;
};

// Returns all fields and items within a value, in the order in which they are sent.
std::vector<value_record*> parts_of(COB_THIS* session, value_record& value);
void make_null(COB_THIS* session, value_record& value);

// Makes the first value of a variable declared so; returns false for the type any, and without memory.
[[nodiscard]] bool make_first_value(COB_THIS* session, value_record* value,
                                    const objmgr::declared_place& place);

// Returns the first field that is sent: those from system classes are not.
std::uint32_t first_member(OB_OBJECT* object);

}  // namespace appserver
