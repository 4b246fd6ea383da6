// Values of scripts in messages.
//
// Each begins with a byte for its form. Its bit 7 says that the value is null, and then nothing follows.
//
//     0 to 19  a simple value of that type: the number, text, blob, date or decimal
//     0x79     array: type of the items (with bit 7 when it has bounds), their class and the class it is
//              declared with, their flags, bounds, count, items
//     0x7A     item of an enumeration: name of the enumeration, number of the item
//     0x7C     structure: class, count, fields. As items these have neither form nor class.
//     0x7D     object variable without an object
//     0x7E     object of the sender: 0, session, its number there, class, declared class
//
// The reader trusts nothing: types come from the message, and each value is checked against the place that it
// is for. What has no form (cursors, longlongs and bytes) is refused.
#pragma once

#include "connectiontrace.h"
#include "distrib/failures.h"
#include "message.h"
#include "objmgr/declaredshapes.h"
#include "objmgr/objects.h"

namespace distrib {

// Tells which types messages can carry.
const objmgr::carrier& by_message();

// How objects are sent and received.
class object_exchange {
  public:
    virtual ~object_exchange() = default;
    virtual COB_THIS* session() = 0;
    virtual connection_trace& trace() = 0;
    // Returns the number by which the other end can call the object from now on; 0 when it can't be sent.
    virtual std::uint32_t hand_out(OB_OBJECT* object) = 0;
    // Returns a proxy that no variable holds yet; null after a failure. Its class is the first of the two
    // names that the session knows.
    virtual OB_OBJECT* take_in(std::uint32_t number, const std::u16string& class_name,
                               const std::u16string& declared_class) = 0;
    // A class may have one name here and another one at the other end.
    virtual std::u16string name_there(std::u16string name) const { return name; }
    virtual std::u16string name_here(std::u16string name) const { return name; }
};

class value_writer {
  public:
    value_writer(message& to, object_exchange& objects)
        : to_(to), objects_(objects), session_(objects.session()) {}
    // `declared_class` is that of the variable which gets the value. After a failure the message is useless.
    [[nodiscard]] failure write(const value_record& value, const char16_t* declared_class = nullptr);
    const objmgr::carried_items& items() const { return items_; }
    // The classes of all structures and enumerations written so far, each once.
    std::span<const ob_class_hndl> classes() const { return classes_; }

  private:
    void note(ob_class_hndl its_class);
    [[nodiscard]] failure write_simple(const value_record& value);
    [[nodiscard]] failure write_enumerated(const value_record& value, const char16_t* declared_class);
    [[nodiscard]] failure write_array(const value_record& value, const char16_t* declared_class);
    [[nodiscard]] failure write_object(const value_record& value, const char16_t* declared_class);
    [[nodiscard]] failure write_fields(OB_OBJECT* object);

    message& to_;
    object_exchange& objects_;
    COB_THIS* session_;
    objmgr::carried_items items_;
    std::vector<ob_class_hndl> classes_;
};

class value_reader {
  public:
    value_reader(message_reader& from, object_exchange& objects)
        : from_(from), objects_(objects), session_(objects.session()) {}
    // Afterwards `place` owns the value, or after a failure the part that was read. It must not move, since
    // an object knows the places that hold it.
    [[nodiscard]] failure read(value_record* place, bool is_item = false);
    // Whether any value was too long for the field that it was stored into.
    bool has_cut() const { return has_cut_; }
    const objmgr::carried_items& items() const { return items_; }

  private:
    [[nodiscard]] failure read_form(value_record* place, bool is_item);
    [[nodiscard]] failure read_simple(std::uint8_t type, bool is_null, value_record* place);
    [[nodiscard]] failure read_enumerated(bool is_null, value_record* place);
    [[nodiscard]] failure read_array(value_record* place);
    [[nodiscard]] failure read_structure(ob_class_hndl its_class, value_record* place, bool is_item);
    [[nodiscard]] failure read_object(value_record* place, bool is_item);
    void* read_cell(std::uint8_t type);
    [[nodiscard]] failure read_items(ob_array* array, ob_class_hndl structures);
    // Returns no_class_handle when the session has no class of that name.
    ob_class_hndl read_class(std::u16string& name);

    message_reader& from_;
    object_exchange& objects_;
    COB_THIS* session_;
    bool has_cut_ = false;
    objmgr::carried_items items_;
    std::size_t awaited_ = 0;  // the items of open arrays that are still to come
};

// The sender's declarations of the classes that its values use (objmgr/declaredshapes.h). They stand behind
// the values, where older versions don't read them.
void write_shapes(message& to, const objmgr::declared_shapes& shapes);
std::string_view read_shapes(message_reader& from);
// Fail when a class or an item of an enumeration is declared otherwise here.
[[nodiscard]] failure compare_shapes(COB_THIS* session, std::string_view told,
                                     const objmgr::carried_items& items);
[[nodiscard]] failure compare_items(COB_THIS* session, std::string_view told,
                                    const objmgr::carried_items& items);

// Returns those of a variable's flags that belong to its declaration. Others must not come from outside.
std::uint16_t declaration_of(const value_record& value, std::uint16_t flags);

}  // namespace distrib
