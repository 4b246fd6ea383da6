/*
 * Converts script values to and from the form in which a call sends them. value_writer adds to a
 * recording and value_reader takes from a stream, and both walk the declared type in the same
 * order: arrays item by item, structures field by field, unions as a discriminator and the chosen
 * case, other objects as references or result sets. Types aren't sent, so both ends must know the
 * declaration. Nulls travel as ordinary values; the writer notes them in null_parts_, in the order
 * in which parts_of() lists a received value, and make_null() can then mark them there.
 */
#include "values.h"

#include <algorithm>
#include <iterator>

#include "../client/session.h"
#include "extension/resultsets.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/plainvalues.h"
#include "results.h"
#include "systemtypes/base.h"
#include "systemtypes/gridlet.h"
#include "systemtypes/remote.h"
#include "values/convert.h"
#include "values/moments.h"
#include "win/utf8.h"
#include "wireforms.h"

namespace appserver {

using namespace objmgr;

namespace {

constexpr char16_t byte_order_mark = 0xFEFF;

// Converts the position of a sent item to its index in memory, where the first subscript changes fastest.
std::uint32_t place_in(const ob_array& array, std::uint32_t position) {
    if (array.is_unbounded() || array.dimensions < 2) return position;
    // The last subscript runs fastest in the message. With extents 2 and 3 and subscripts from 1,
    // position 1 stands for item (1, 2): the extent 3 brings the stride from 6 to 2 and the index
    // to 1 * 2 = 2, and the first subscript adds 0. Position 3 stands for item (2, 1), at index 1.
    std::uint32_t index = 0, stride = array.count;
    for (std::uint32_t i = array.dimensions; i--;) {
        const auto extent = static_cast<std::uint32_t>(array.bounds()[i].upper - array.bounds()[i].lower + 1);
        stride /= extent;
        index += position % extent * stride;
        position /= extent;
    }
    return index;
}
value_record* item_at(ob_array& array, std::uint32_t position) {
    return array_item(&array, place_in(array, position));
}

declared_place items_of(COB_THIS* session, const ob_array& array) {
    return {find_group(session, array.item_group), array.item_type};
}

// Unions are autoinstantiated like structures, but their contents are reached through functions
// and not through fields, so they must not pass as structures.
bool is_structure(COB_THIS* session, ob_class_hndl handle) {
    return obIsClassAutoinstantiate(session, handle) &&
           ob_get_system_class(session, handle) != system_type::corbaunion::id;
}

class call_carrier final : public carrier {
  public:
    bool carries(std::uint16_t simple_type) const override {
        // Has one bit for each type without a form in a call. The range is tested before the
        // shift, which is undefined once a type number reaches the width of the mask.
        constexpr std::uint32_t without_form =
            1 << type_any | 1 << type_cursor | 1 << type_dbproc | 1 << type_basictype;
        return simple_type < simple_type_count && !(without_form >> simple_type & 1);
    }
    bool copies(COB_THIS* session, ob_class_hndl declared) const override {
        return is_structure(session, declared);
    }
    bool tells_types() const override { return false; }
    // Objects are sent as references. A variable of an ancestor's class may hold a proxy, too.
    bool carries_objects(COB_THIS* session, ob_class_hndl declared) const override {
        using namespace system_type;
        constexpr std::uint16_t classes[] = {nonvisualobject::id, corbaobject::id,  corbaunion::id,
                                             resultset::id,       adoresultset::id, resultsets::id};
        return std::ranges::find(classes, ob_get_system_class(session, declared)) != std::end(classes) ||
               ob_is_class_descendant(session, declared,
                                      class_handle(session->system_typedef_group_id, nonvisualobject::id));
    }
};

// ---- unions, whose functions are scripts

// Calls a function of a union, and releases the result in the end.
class union_answer {
  public:
    union_answer(COB_THIS* session, OB_OBJECT* asked, const char16_t* function,
                 value_record* argument = nullptr)
        : session_(session) {
        // A call may return normally and still leave an exception pending, so both are asked. The
        // destructor releases what the call stored in either case.
        did_run_ = asked->invokeDynamic(nullptr, 0, function, argument ? 1 : 0, argument, &value) >= 0 &&
                   !session->pending_exception;
    }
    ~union_answer() { ot_free_out_node(session_, &value); }
    union_answer(const union_answer&) = delete;
    union_answer& operator=(const union_answer&) = delete;
    explicit operator bool() const { return did_run_; }

    bool convert_to(std::uint16_t type) {
        if (value.type == type) return true;
        const ot_conversion convert = values::find_conversion(value.type, type);
        // The conversion writes its result over the record, so this copy keeps hold of the old
        // memory. It is released only after a success; after a failure the value is left to the
        // destructor.
        value_record former = value;
        if (!convert || !convert(session_, &value)) return false;
        ot_free_out_node(session_, &former);
        return true;
    }

    value_record value{};

  private:
    COB_THIS* session_;
    bool did_run_;
};

constexpr std::uint32_t discriminators = 1 << type_int | 1 << type_long | 1 << type_real | 1 << type_double |
                                         1 << type_string | 1 << type_boolean | 1 << type_uint |
                                         1 << type_ulong | 1 << type_char | 1 << type_longlong |
                                         1 << type_byte;
constexpr std::uint32_t cases =
    discriminators | 1 << type_blob | 1 << type_date | 1 << type_time | 1 << type_datetime;

bool is_among(std::uint16_t type, std::uint32_t types) {
    return type < simple_type_count && types >> type & 1;
}

// Returns type_void when the union names a type that discriminators can't have.
std::uint16_t discriminator_type(COB_THIS* session, OB_OBJECT* of) {
    const union_answer told(session, of, u"getdiscriminatortype");
    const std::uint16_t type = told ? ot_get_uint_value(session, &told.value) : std::uint16_t{type_void};
    return is_among(type, discriminators) ? type : std::uint16_t{type_void};
}

// Sets `type` to the type of the case that the discriminator chooses, or to type_void if that has no value.
// Returns false when there is no such case.
bool case_type(COB_THIS* session, OB_OBJECT* of, std::uint16_t& type) {
    // The union answers `_v` with null for a case without a value, which is a success with
    // type_void, or with a string of one character whose code is the number of the type. An empty
    // or longer string leaves type_void, which isn't in the mask, and so fails.
    const union_answer told(session, of, u"_v");
    type = type_void;
    if (!told || told.value.is_null()) return static_cast<bool>(told);
    const auto* const code = told.value.type == type_string
                                 ? static_cast<const char16_t*>(ot_get_valptr(session, &told.value))
                                 : nullptr;
    if (code && *code && !code[1]) type = *code;
    return is_among(type, cases);
}

}  // namespace

const carrier& by_call() {
    static const call_carrier carrier;
    return carrier;
}

// Skips the fields that a user's class inherits from its system class, so that only its own are
// sent and listed. A system class starts at field 0.
std::uint32_t first_member(OB_OBJECT* object) {
    std::uint32_t first = 0;
    if (!is_system_class(ob_get_obinst_record(object)->class_id)) object->getFirstUserField(&first);
    return first;
}

// The class or simple type of a place.
static ob_class_hndl type_of(COB_THIS* session, const declared_place& place) {
    return is_class_type(place.type) ? class_declared(session, place.group, place.type)
                                     : class_handle(no_index, place.type);
}

bool make_first_value(COB_THIS* session, value_record* value, const declared_place& place) {
    const ob_class_hndl type = type_of(session, place);
    if (place.type == type_any || type == no_class_handle) return false;
    const std::uint16_t flags = flags_of_received(session, type);
    if (place.is_array) {
        const auto dimensions = static_cast<std::uint32_t>(place.bounds.size());
        value->flags = value_word::array | (flags & value_flag::detail);
        ob_array* const array =
            make_received_array(session, value, type, flags, place.bounds,
                                dimensions ? ob_count_array_items(dimensions, place.bounds.data()) : 0);
        for (std::uint32_t i = 0; array && i < array->size(); ++i)
            ob_array_item_init_callback(session, array, array_item(array, i));
        return array;
    }
    *value = {0, flags, place.type};
    if (flags & value_flag::autoinstantiated) {
        OB_RUNTIME_CLASS* const its_class = runtime_class_of(session, type);
        return its_class && make_received_copy(session, value, its_class, its_class->field_count, false);
    }
    // Zero bits already are the first value of a type that isn't stored on the heap, and a class
    // that isn't autoinstantiated starts without an object. The types left need memory of their
    // own, so zero bits at the end mean that the allocation failed.
    if (is_class_type(place.type) || value->kind() != storage_kind::heap) return true;
    value->set_pointer(place.type == type_blob ? ob_alloc_blob(session, 0)
                                               : values::first_cell(session, *value, session->value_subpool));
    return value->bits;
}

// ---- nulls

static void list_parts(COB_THIS* session, value_record& value, std::vector<value_record*>& parts) {
    // A part is listed after its own parts, just as write_part() notes nulls. A structure with a
    // long and an array of two gives the long, item 1, item 2 and then the array; the structure at
    // the top isn't listed. Whoever goes through the list in this order with make_null() doesn't
    // meet a record whose container is already released.
    const auto add = [&](value_record* part) {
        list_parts(session, *part, parts);
        parts.push_back(part);
    };
    if (value.is_array()) {
        auto* const array = value.pointer<ob_array>();
        // Items come in the order of the message, not that of memory, to stay in step with
        // write_array().
        for (std::uint32_t i = 0; array && i < array->size(); ++i) add(item_at(*array, i));
    } else if (holds_structure(value) && value.bits) {
        auto* const object = value.pointer<OB_OBJECT>();
        // write_union() notes no nulls for what it sends, so the contents of a union must not add
        // entries here.
        if (ob_get_obinst_system_class(session, object) == system_type::corbaunion::id) return;
        for (std::uint32_t i = first_member(object); i < ob_get_no_fields(session, object); ++i)
            if (value_record * field; object->getFieldAddress(i, &field) >= 0) add(field);
    }
}

std::vector<value_record*> parts_of(COB_THIS* session, value_record& value) {
    std::vector<value_record*> parts;
    list_parts(session, value, parts);
    return parts;
}

void make_null(COB_THIS* session, value_record& value) {
    if (value.is_array()) {
        if (value.bits) ob_remove_array_data(session, value.pointer<ob_array>(), 1);
    } else if (holds_object(value)) {
        ot_free_out_node(session, &value);  // what is null is not released later
        value.bits = 0;
    } else {
        ot_free_val_ptr(session, &value);
    }
    value.flags |= value_flag::null;
}

// ---- writing

bool value_writer::write(const value_record& value, const declared_place& place) {
    // The declared place decides the form, and the value has to fit it: nothing is converted here,
    // so an int given for a long fails.
    if (place.type == type_any || value.is_array() != place.is_array) return false;
    if (place.is_array) return write_array(value, place);
    if (!is_class_type(place.type)) return value.type == place.type && write_simple(value);
    const ob_class_hndl declared = class_declared(session_, place.group, place.type);
    if (declared == no_class_handle) return false;
    if (!ob_is_class_enum(session_, declared)) return write_object(value, declared);
    // The message holds only the number, so items_ keeps it together with the name of the class. A
    // null sends 0 and leaves no entry, as it names no item.
    if (!value.is_null()) items_.add(ob_class_name(session_, declared), value.as_uint());
    to_.add<&orb::stream::write_long>(value.is_null() ? 0 : std::int32_t{value.as_int()});
    return true;
}

bool value_writer::write_simple(const value_record& value) {
    using orb::stream;
    static constexpr shr_datetime no_date = moments::first_day;
    // What a null sends depends on its type: zero for numbers, the first day for dates, one space
    // for a char or string, no bytes for a blob and the text "0" for a decimal.
    const bool is_null = value.is_null();
    const void* const data = is_null ? nullptr : ot_get_valptr(session_, &value);
    const auto number = [&]<typename T>(T) { return data ? *static_cast<const T*>(data) : T{}; };
    const value_record given = is_null ? value_record{} : value;
    const auto& date = data ? *static_cast<const shr_datetime*>(data) : no_date;
    switch (value.type) {
        case type_void: return true;
        case type_int: return to_.add<&stream::write_short>(given.as_int()), true;
        case type_uint: return to_.add<&stream::write_ushort>(given.as_uint()), true;
        case type_long: return to_.add<&stream::write_long>(given.as_long()), true;
        case type_longptr:
            // The form has 32 bits, so a larger value, such as 0x100000000, is refused rather than
            // cut.
            if (given.bits > 0xFFFFFFFF) return false;
            [[fallthrough]];
        case type_ulong: return to_.add<&stream::write_ulong>(given.as_ulong()), true;
        case type_longlong: return to_.add<&stream::write_longlong>(number(std::int64_t{})), true;
        case type_real: return to_.add<&stream::write_float>(given.as_real()), true;
        case type_double: return to_.add<&stream::write_double>(number(double{})), true;
        case type_boolean: return to_.add<&stream::write_boolean>(given.as_int() != 0), true;
        case type_byte: return to_.add<&stream::write_octet>(given.as_byte()), true;
        case type_char: {
            const char16_t unit = is_null ? u' ' : given.as_uint();
            // 0x80 stands for characters that take more than one byte; the stream refuses it.
            to_.add<&stream::write_char>(static_cast<char>(unit < 0x80 ? unit : 0x80));
            return true;
        }
        case type_string: {
            const char16_t* text = data ? static_cast<const char16_t*>(data) : is_null ? u" " : u"";
            if (*text == byte_order_mark) ++text;
            const std::string bytes = win::to_utf8(text);
            // Half of a surrogate pair has no form in UTF-8 and turns into U+FFFD. The text may
            // also hold a real U+FFFD, so finding one only leads to the conversion back, where a
            // difference shows that something was lost.
            const bool may_differ = halves_ == halves::refused && bytes.find("\uFFFD") != bytes.npos;
            if (may_differ && win::from_utf8(bytes) != text) return false;
            return to_.add_bytes<&stream::write_string>(bytes), true;
        }
        case type_blob: {
            const auto* const blob = static_cast<const ob_blob*>(data);
            const std::string_view bytes =
                blob ? std::string_view(reinterpret_cast<const char*>(blob->data), blob->length)
                     : std::string_view();
            return to_.add_bytes<&stream::write_octets>(bytes), true;
        }
        case type_decimal:
            return to_.add_bytes<&stream::write_octets>(data ? text_of(*static_cast<const shr_dec*>(data))
                                                             : "0"),
                   true;
        case type_date: return to_.add<&stream::write_double>(day_of(date)), true;
        case type_time: return to_.add<&stream::write_double>(part_of_day(date)), true;
        case type_datetime:
            to_.add<&stream::write_double>(day_of(date));
            return to_.add<&stream::write_double>(part_of_day(date)), true;
        default: return false;
    }
}

bool value_writer::write_array(const value_record& value, const declared_place& place) {
    auto* const array = value.pointer<ob_array>();
    if (value.kind() == storage_kind::constant || !may_send_deeper()) return false;
    // Bounds belong to the declaration, so only an array without them sends a count. A missing
    // array can then go as 0 items, but with bounds it fails, because the receiver expects a fixed
    // number.
    if (place.bounds.empty()) to_.add_count(array ? array->size() : 0);
    if (!array) return place.bounds.empty();
    const declared_place items = items_of(session_, *array);
    for (std::uint32_t i = 0; i < array->size(); ++i)
        if (!write_part(*item_at(*array, i), items)) return false;
    return true;
}

bool value_writer::write_object(const value_record& value, ob_class_hndl declared) {
    using namespace system_type;
    auto* const object = value.pointer<OB_OBJECT>();
    // Comes before the test for null, as a null structure still has to send all its fields.
    if (is_structure(session_, declared)) return write_structure(object, declared);
    OB_OBJECT* const given = value.is_null() ? nullptr : object;
    switch (ob_get_system_class(session_, declared)) {
        case resultset::id:
        case adoresultset::id: return write_result(to_, extension::result_set_of(session_, given));
        // A union has no form for null, so a null one fails.
        case corbaunion::id: return given && write_union(given);
        case resultsets::id: {
            // A missing object is sent like one with an empty array of items, which is what
            // read_result_object() expects.
            if (!given) return to_.add_count(0), true;
            value_record items;
            // A writer of its own keeps these items out of null_parts_. They would shift the
            // entries that follow, as list_parts() enters only arrays and structures.
            return given->getField(resultsets::field::items, &items) >= 0 &&
                   value_writer(session_, to_)
                       .write(items, declared_place::of_field(given, resultsets::field::items));
        }
    }
    // A missing object goes as a nil reference. One that exists but has no reference can't be
    // sent, and refused_class_ keeps its class name.
    const ::orb::handle reference = component_session::reference_of(given);
    if (given && !reference) {
        refused_class_ = ob_get_obinst_record(given)->class_name;
        return false;
    }
    to_.add_object(reference);
    return true;
}

bool value_writer::write_part(const value_record& value, const declared_place& place) {
    const bool is_written = write(value, place);
    // Noted after the nested parts have noted theirs, in step with list_parts(). write() itself
    // adds no entry for the value it is given, so a null at the top has to be told in another way.
    null_parts_.push_back(value.is_null());
    return is_written;
}

// A null structure has no fields, so those of a new one are sent.
bool value_writer::write_structure(OB_OBJECT* object, ob_class_hndl declared) {
    if (object) return write_fields(object, first_member(object));
    OB_RUNTIME_CLASS* const its_class = runtime_class_of(session_, declared);
    // The fields of the new structure enter null_parts_ like those of an existing one, so the
    // number of entries matches what the receiver lists.
    value_record made{0, flags_of_received(session_, declared), class_of(declared)};
    const bool is_written = its_class &&
                            make_received_copy(session_, &made, its_class, its_class->field_count, false) &&
                            write_fields(made.pointer<OB_OBJECT>(), first_member(made.pointer<OB_OBJECT>()));
    ot_free_out_node(session_, &made);
    return is_written;
}

bool value_writer::write_fields(OB_OBJECT* object, std::uint32_t first) {
    if (!may_send_deeper()) return false;
    for (std::uint32_t i = first; i < ob_get_no_fields(session_, object); ++i) {
        value_record field;
        if (object->getField(i, &field) < 0 || !write_part(field, declared_place::of_field(object, i)))
            return false;
    }
    return true;
}

bool value_writer::write_union(OB_OBJECT* object) {
    // The discriminator goes first, then the value of the chosen case, if it has one. The scripts
    // may answer with other types, so both are converted to those that the union names.
    const std::uint16_t type = discriminator_type(session_, object);
    union_answer discriminator(session_, object, u"_d");
    std::uint16_t chosen;
    if (!type || !discriminator || !discriminator.convert_to(type) || !write_simple(discriminator.value) ||
        !case_type(session_, object, chosen))
        return false;
    if (!chosen) return true;
    union_answer value(session_, object, u"getvalue");
    return value && value.convert_to(chosen) && write_simple(value.value);
}

// ---- reading

value_reader::value_reader(component_session& objects, orb::stream& from)
    : objects_(objects), session_(objects.session()), from_(from) {}

bool value_reader::read(value_record* value, const declared_place& place, bool is_item) {
    *value = {};
    if (place.type == type_any) return refuse();
    if (place.is_array) return may_receive_deeper() ? read_array(value, place) : refuse();
    if (!is_class_type(place.type)) return read_simple(value, place.type);
    const ob_class_hndl declared = class_declared(session_, place.group, place.type);
    if (declared == no_class_handle) return refuse();
    if (!ob_is_class_enum(session_, declared)) return read_object(value, declared, is_item);
    const std::int32_t number = from_.read_long();
    // An item has 16 bits in memory but 32 in the message. 40000 would become -25536 and is
    // refused; -1 passes and is kept as 65535.
    if (from_.status() != orb::failure::none || number != static_cast<std::int16_t>(number)) return refuse();
    items_.add(ob_class_name(session_, declared), static_cast<std::uint16_t>(number));
    *value = {static_cast<std::uint16_t>(number), value_word::inline16 | value_flag::enumerated, place.type};
    return true;
}

// Reads a value that needs its own memory; returns null when that runs out or the data is malformed.
void* value_reader::read_cell(std::uint16_t type) {
    switch (type) {
        case type_longlong: {
            const std::int64_t number = from_.read_longlong();
            return ob_dup_longlong(session_, &number);
        }
        case type_double: {
            const double number = from_.read_double();
            return ob_dup_double(session_, &number);
        }
        case type_decimal: {
            shr_dec number;
            return take_decimal(from_.read_octets(), number) ? ob_dup_dec(session_, &number) : nullptr;
        }
        case type_string: {
            const std::string bytes = from_.read_string();
            // The first pass only counts the UTF-16 units, and the second fills the memory. The
            // count doesn't include the terminator, which is why one more unit is allocated and
            // set by hand.
            const std::size_t length = win::from_utf8(bytes, nullptr, 0);
            char16_t* const text = ob_alloc_string(session_, static_cast<std::uint32_t>(length) + 1);
            if (!text) return nullptr;
            win::from_utf8(bytes, text, length);
            text[length] = 0;
            return text;
        }
        case type_blob: {
            const std::string bytes = from_.read_octets();
            ob_blob* const blob = ob_alloc_blob(session_, static_cast<std::uint32_t>(bytes.size()));
            if (blob) std::ranges::copy(std::as_bytes(std::span(bytes)), blob->data);
            return blob;
        }
        case type_date:
        case type_time:
        case type_datetime: {
            shr_datetime moment{};
            // A date reads only the day, a time only the part of the day, and a datetime both, in
            // the order in which write_simple() sends them. A number that either function rejects
            // gives null.
            const bool exists = (type == type_time || take_day(from_.read_double(), moment)) &&
                                (type == type_date || take_part_of_day(from_.read_double(), moment));
            return exists ? ob_dup_time(session_, &moment) : nullptr;
        }
        default: return nullptr;
    }
}

bool value_reader::read_simple(value_record* value, std::uint16_t type) {
    value_record read{0, flags_of_received(session_, class_handle(no_index, type)), type};
    switch (type) {
        case type_void: break;
        // The unsigned step keeps a negative number from filling the bits above its own: -1 is
        // stored as 0xFFFF.
        case type_int: read.bits = static_cast<std::uint16_t>(from_.read_short()); break;
        case type_uint: read.bits = from_.read_ushort(); break;
        case type_long: read.bits = static_cast<std::uint32_t>(from_.read_long()); break;
        case type_ulong:
        case type_longptr: read.bits = from_.read_ulong(); break;
        case type_real: read.set_real(from_.read_float()); break;
        case type_boolean: read.bits = from_.read_boolean(); break;
        case type_byte: read.bits = from_.read_octet(); break;
        case type_char: read.bits = static_cast<unsigned char>(from_.read_char()); break;
        default:
            read.set_pointer(read_cell(type));
            if (!read.bits) return refuse();
    }
    *value = read;
    // The record is handed over before the status is asked. After a broken message it may own
    // memory, which read_fields() and read_union() release whether or not the reading succeeded.
    return from_.status() == orb::failure::none;
}

// The items of an array without bounds are allocated as they arrive: the message may hold fewer than it says.
bool value_reader::read_array(value_record* value, const declared_place& place) {
    constexpr std::uint32_t items_at_once = 64;
    const ob_class_hndl item_class = type_of(session_, place);
    if (item_class == no_class_handle) return refuse();
    const bool has_bounds = !place.bounds.empty();
    const std::uint32_t count =
        has_bounds
            ? ob_count_array_items(static_cast<std::uint32_t>(place.bounds.size()), place.bounds.data())
            : from_.read_count(1);
    const std::uint16_t item_flags = flags_of_received(session_, item_class);
    value->flags = value_word::array | (item_flags & value_flag::detail);
    ob_array* const array =
        make_received_array(session_, value, item_class, item_flags, place.bounds, has_bounds ? count : 0);
    if (!array) return refuse();
    const declared_place items = items_of(session_, *array);
    for (std::uint32_t i = 0; i < count; ++i) {
        // True only for arrays without bounds, once the items so far are used up. A count of 1000
        // asks for sizes of 64, 192, 448, 960 and at last 1000, where the minimum keeps the array
        // from outgrowing its count.
        if (i == array->size() &&
            !ob_dynarray_grow(session_, array->elements(), std::min(count, 2 * i + items_at_once), 0))
            return refuse();
        value_record* const item = item_at(*array, i);
        if (!read(item, items, true)) return false;
        // Reading an object sets the record's type to that of the class, so the type declared for
        // the items is put back.
        if (is_class_type(array->item_type)) item->type = array->item_type;
    }
    return from_.status() == orb::failure::none;
}

bool value_reader::read_object(value_record* value, ob_class_hndl declared, bool is_item) {
    const std::uint16_t system_class = ob_get_system_class(session_, declared);
    switch (system_class) {
        case system_type::resultset::id:
        case system_type::adoresultset::id:
        case system_type::resultsets::id: return read_result_object(value, system_class, is_item);
    }
    OB_RUNTIME_CLASS* const its_class = runtime_class_of(session_, declared);
    if (!its_class || !may_receive_deeper()) return refuse();
    if (!obIsClassAutoinstantiate(session_, declared)) return read_reference(value, its_class, is_item);
    value->flags = value_word::heap | value_flag::autoinstantiated;
    OB_OBJECT* const made = make_received_copy(session_, value, its_class, its_class->field_count, is_item);
    if (!made) return refuse();
    return is_structure(session_, declared) ? read_fields(made, first_member(made)) : read_union(made);
}

bool value_reader::read_reference(value_record* value, OB_RUNTIME_CLASS* its_class, bool is_item) {
    held_reference found(from_.read_object());
    if (from_.status() != orb::failure::none) return false;
    *value = {0, value_word::heap, its_class->class_id};
    // A nil reference is a valid value, a variable that holds no object. It isn't marked as null
    // here.
    if (!found) return true;
    OB_OBJECT* const proxy = objects_.make_proxy(std::move(found), its_class);
    if (!proxy) return refuse();
    hold_received(value, proxy, is_item);
    return true;
}

bool value_reader::read_result_object(value_record* value, std::uint16_t system_class, bool is_item) {
    OB_OBJECT* made = nullptr;
    if (system_class == system_type::resultset::id) {
        const slots::counted<IOV_ResultSet> result = read_result(from_);
        made = extension::make_result_set(session_, result.get());
    } else if (!ob_instantiate_system_object(session_, system_class, &made)) {
        return refuse();
    }
    if (!made) return refuse();
    *value = {0, value_word::heap, system_class};
    // The record takes the object before the rest of its contents is read, so that a failure below
    // leaves it with an owner.
    hold_received(value, made, is_item);
    // read_fields() goes on to the last field, while write_object() sends only the items, so no
    // field may follow them.
    if (system_class == system_type::resultsets::id)
        return read_fields(made, system_type::resultsets::field::items);
    if (system_class == system_type::adoresultset::id) {
        slots::counted<IOV_ResultSet> result = read_result(from_);
        // A missing result was sent as one without columns, so null can only mean that the reading
        // failed.
        if (!result) return refuse();
        extension::hold_result(session_, made, std::move(result));
    }
    return true;
}

bool value_reader::read_fields(OB_OBJECT* object, std::uint32_t first) {
    for (std::uint32_t i = first; i < ob_get_no_fields(session_, object); ++i) {
        value_record field;
        bool is_set = read(&field, declared_place::of_field(object, i));
        // Asked before the move, which may take the contents of the record. A cut value doesn't
        // fail the reading; has_cut_ just remembers it.
        has_cut_ = has_cut_ || (is_set && is_cut_by_field(object, i, field));
        is_set = is_set && move_into_field(object, i, &field) >= 0;
        ot_free_out_node(session_, &field);
        if (!is_set) return refuse();
    }
    return true;
}

bool value_reader::read_union(OB_OBJECT* object) {
    const std::uint16_t type = discriminator_type(session_, object);
    const auto take = [&](std::uint16_t its_type, const char16_t* function) {
        value_record read;
        const bool is_taken = read_simple(&read, its_type) && union_answer(session_, object, function, &read);
        ot_free_out_node(session_, &read);
        return is_taken;
    };
    std::uint16_t chosen;
    // The discriminator must be set before the case is asked for, since it decides what the union
    // answers to `_v`.
    if (!type || !take(type, u"_d") || !case_type(session_, object, chosen)) return refuse();
    if (chosen) return take(chosen, u"setvalue") || refuse();
    // A case without a value has no data in the message, but setvalue is still called, with a long
    // 0.
    value_record nothing{0, value_word::inline32, type_long};
    return static_cast<bool>(union_answer(session_, object, u"setvalue", &nothing)) || refuse();
}

}  // namespace appserver
