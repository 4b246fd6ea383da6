/*
 * Checks how values get into variables, object fields, array items and reference packets, and who
 * owns a value afterwards. Most tests build a source from a short text such as "long 5", assign
 * it, and compare the target's text with the expected one. A successful ot_set_lvalue takes over
 * what the source holds, while a refused one leaves it with the caller, so the tests free the
 * source themselves in that case. Many tests end by checking that no heap blocks or objects are
 * left, so a missing or doubled release shows up there.
 */
#include "objmgr/classes.h"
#include "testobjects.h"
#include "values/arrays.h"

namespace {

// Has a class with a field and an array field for each type.
class assignment_session : public object_session {
  public:
    // Field i has type i, and field count + i is the array of that same type. Tests compute field
    // numbers from this, so the two halves must keep the same order.
    static constexpr std::uint32_t count = std::size(value_of_every_type);

    assignment_session() {
        std::vector<value_record> fields;
        for (const char* text : value_of_every_type) fields.push_back(declared(text));
        for (const char* text : value_of_every_type) {
            value_record array = declared(text);
            // The array field is the plain field's record with one more flag; its type stays that
            // of the items.
            array.flags |= value_word::array;
            fields.push_back(array);
        }
        wide = declare(group, u"wide");
        set_image(group, wide, fields.data(), static_cast<std::uint32_t>(fields.size()));
    }

    // Looks up the part before the first space, so "long 5" is searched as "long". Without a
    // space, find gives npos and the whole text is searched.
    std::uint16_t type_of(std::string_view text) {
        return ot_type_srch(test_values::wide(text.substr(0, text.find(' '))).c_str());
    }
    // Gives an empty record of the type that the text begins with. The value in the text is
    // ignored; the flags come from the type alone.
    value_record declared(std::string_view text) {
        std::uint16_t type = type_of(text);
        return {0, ot_flags_for_type(session, class_handle(no_index, type)), type};
    }
    std::string text(const value_record& value) { return session.text(value); }

    // Assigns as native code does: the variable takes over texts, blobs and dates, and copies numbers.
    void assign_through(ot_refpak* packet, const std::string& text) {
        value_record value = session.make(text);
        // The null flag travels beside the value, because each assign function takes it as a
        // separate argument.
        std::uint32_t null = value.is_null();
        switch (value.type) {
            // The cases that return skip the release at the end. Numbers here lie in the record
            // itself, and texts, blobs and dates now belong to the variable, so freeing them would
            // release them twice.
            case type_int: return ot_assign_ref_int(session, packet, value.as_int(), null);
            case type_uint: return ot_assign_ref_uint(session, packet, value.as_uint(), null);
            case type_byte: return ot_assign_ref_byte(session, packet, value.as_byte(), null);
            case type_long: return ot_assign_ref_long(session, packet, value.as_long(), null);
            case type_ulong: return ot_assign_ref_ulong(session, packet, value.as_ulong(), null);
            case type_longptr: return ot_assign_ref_longptr(session, packet, value.as_longptr(), null);
            case type_real: return ot_assign_ref_float(session, packet, value.as_real(), null);
            case type_boolean: return ot_assign_ref_bool(session, packet, value.as_int(), null);
            case type_char: return ot_assign_ref_char(session, packet, value.as_uint(), null);
            case type_string: return ot_assign_ref_string(session, packet, value.pointer<char16_t>(), null);
            case type_blob: return ot_assign_ref_blob(session, packet, value.pointer<ob_blob>(), null);
            case type_date: return ot_assign_ref_date(session, packet, value.pointer<shr_datetime>(), null);
            case type_time: return ot_assign_ref_time(session, packet, value.pointer<shr_datetime>(), null);
            case type_datetime:
                return ot_assign_ref_datetime(session, packet, value.pointer<shr_datetime>(), null);
            case type_longlong:
                // A null value is not dereferenced; 0 is passed in its place along with the null
                // flag. The function gets the number by value, so this case breaks out to have the
                // source's own storage freed.
                ot_assign_ref_longlong(session, packet, null ? 0 : *value.pointer<std::int64_t>(), null);
                break;
            case type_double:
                ot_assign_ref_double(session, packet, null ? 0 : *value.pointer<double>(), null);
                break;
            case type_decimal: ot_assign_ref_dec(session, packet, value.pointer<shr_dec>(), null); break;
            default: FAIL() << text;
        }
        // Reached by longlong, double and decimal, whose storage stays with this function after
        // the assignment.
        ot_free_out_node(session, &value);
    }

    ob_class_id wide;
};

TEST(Assignment, ReachesEveryPlaceWithEveryType) {
    assignment_session session;
    session.warm_up();
    {
        object_variable object(session, session.make(session.wide));
        for (std::uint32_t i = 0; i < session.count; ++i) {
            std::string value = value_of_every_type[i], null = "null " + type_in(value);
            value_record variable = session.declared(value);
            ob_array* items =
                ot_array_create_unbounded(session, class_handle(no_index, variable.type), variable.flags);
            // The test goes on using items after this, and also reaches the array through the
            // field. Both must therefore lead to the same array, not to a copy.
            ot_assign_lvalue_array(session, &object->fields[session.count + i], items, 0);
            // Four places for one type, each with the record to read back and a packet that leads
            // to it. The last packet names the object, the field and index 9, while its record is
            // found through items, so the two routes must meet at the same item.
            struct {
                const char* name;
                value_record* record;
                ot_refpak* packet;
            } const places[] = {
                {"variable", &variable, ot_build_simple_refpak(session, &variable, session.group->id)},
                {"field", &object->fields[i],
                 ot_build_field_refpak(session, session.group->id, object.get(), i, 0, 1)},
                {"item", array_item(items, 1),
                 ot_build_simple_refpak(session, array_item(items, 1), no_index)},
                {"item of a field", array_item(items, 9),
                 ot_build_obinst_field_refpak(session, 0, no_index, object.get(), session.count + i, 9)}};
            for (const auto& place : places) {
                SCOPED_TRACE(value + " in a " + place.name);
                ASSERT_TRUE(place.packet);
                std::uint16_t type = place.record->type;
                // Each text is assigned twice, by ot_set_lvalue and then through the packet. The
                // order thus covers a value over a value, null over a value, null over null and a
                // value over null.
                for (const std::string& each : {value, null, value, value, null, value}) {
                    value_record source = session.session.make(each);
                    // The text is taken before the assignment, since the source may no longer be
                    // read once the target has taken it over.
                    std::string shown = session.text(source);
                    EXPECT_EQ(ot_set_lvalue(session, no_index, place.record, &source, 1), 1u);
                    EXPECT_EQ(session.text(*place.record), shown);
                    session.assign_through(place.packet, each);
                    EXPECT_EQ(session.text(*place.record), shown);
                }
                // Assigning null or a value must not change the type that the place was declared
                // with.
                EXPECT_EQ(place.record->type, type);
                // rtReferenceArgFree expects the packet inside a value record, so its address is
                // wrapped in one.
                value_record packet{reinterpret_cast<std::uint64_t>(place.packet), 0x0D80, type};
                rtReferenceArgFree(session, &packet);
            }
            // Just the variable is freed here. The array belongs to the object's field and goes
            // away with the object.
            ot_free_out_node(session, &variable);
        }
        // Packets that lead to the object's fields must have given up their hold on it, which
        // leaves the one of the test's own variable.
        EXPECT_EQ(object->holder_count(), 1u);
    }
    // Checked after the inner block, so that the object and its fields are already released.
    EXPECT_EQ(session.left_over(), 0u);
}

// The result is "" where the target refuses the value and keeps its own.
TEST(Assignment, ConvertsToTheTargetsType) {
    // Conversions cut rather than round whole numbers: 7.9 becomes 7 and -3.7 becomes -3. Values
    // too large for the target keep their low bits: 65541 is 65536 + 5, so an int gets 5, and -1
    // becomes 255 in a byte.
    struct {
        const char *target, *source, *result;
        // The number of decimal places of a decimal target; 0 leaves the target's flags as they
        // were made. With 2 places 2.125 is stored as 2.13, with 31 it stays 2.125.
        unsigned detail = 0;
    } const cases[] = {
        {"int 1", "double 7.9", "integer 7"},
        {"int 1", "long 65541", "integer 5"},
        {"byte 1", "int -1", "byte 255"},
        {"longlong 1", "decimal -3.7", "longlong -3"},
        {"double 1", "long 3", "double 3"},
        {"decimal 1.00", "decimal 2.125", "decimal 2.13", 2},
        {"decimal 1.00", "double 2.125", "decimal 2.125", 31},
        {"string a", "char x", "string x"},
        {"char a", "string xyz", "character x"},
        {"blob abcde", "blob xyz", "blob xyz"},
        {"string a", "long 5", ""},
        {"string a", "blob xyz", ""},
        {"blob a", "string xyz", ""},
        {"date 2026-12-26", "string xyz", ""},
        {"boolean false", "boolean true", "boolean true"},
        {"boolean true", "string true", ""},
    };
    test_values session;
    for (const auto& each : cases) {
        value_record target = session.make(each.target), source = session.make(each.source);
        // The number of places sits above the lowest flag bit, so 2 is stored as 4. The flags are
        // replaced as a whole, which drops whatever detail the text gave them.
        if (each.detail) target.flags = static_cast<std::uint16_t>(value_word::heap | each.detail << 1);
        bool stored = ot_set_lvalue(session, no_index, &target, &source, 1);
        // An empty result starts with the terminating zero, so this compares "was stored" with "a
        // result is expected".
        EXPECT_EQ(stored, *each.result != 0) << each.target << " = " << each.source;
        std::string result = stored ? each.result : each.target;
        EXPECT_EQ(session.text(target), result) << each.source;
        // After a refusal the source still belongs to the test. After a success it was taken over,
        // and freeing it here would release it twice.
        if (!stored) ot_free_out_node(session, &source);
        ot_free_out_node(session, &target);
    }
    EXPECT_EQ(session.live(), 0u);
}

TEST(Assignment, KeepsTheLengthOfFixedBlobs) {
    test_values session;
    value_record target = session.make("blob abcde");
    // Sets the detail bits of the blob's flags, which makes its present length of five bytes
    // binding for later values.
    target.flags |= 1 << 1;
    // Shorter data is filled up with zero bytes: "xyz" becomes five bytes, and with the prefix
    // "blob " the expected text has 10 characters, hence the explicit length. Longer data is cut,
    // so "12345678" becomes "12345".
    for (const auto& [text, result] : std::initializer_list<std::pair<const char*, std::string>>{
             {"blob xyz", std::string("blob xyz\0\0", 10)},
             {"blob 12345678", "blob 12345"},
             {"blob 54321", "blob 54321"}}) {
        value_record null = session.make("null blob"), source = session.make(text);
        // Null comes before each value, so the fixed length has to survive in the target while it
        // holds no data.
        EXPECT_EQ(ot_set_lvalue(session, no_index, &target, &null, 0), 1u);
        EXPECT_TRUE(target.is_null());
        EXPECT_EQ(ot_set_lvalue(session, no_index, &target, &source, 0), 1u);
        EXPECT_EQ(session.text(target), result);
    }
    ot_free_out_node(session, &target);
    EXPECT_EQ(session.live(), 0u);
}

// A variable of type any takes the type of the assigned value, and can still take any other one.
TEST(Assignment, ToAnyVariablesTakesEveryType) {
    assignment_session session;
    session.warm_up();
    value_record variable{0, value_word::inline16 | value_flag::null, type_any};
    // The first round assigns with ot_set_lvalue, the second with ot_assign_lvalue_any. The
    // variable is not reset in between, so the second round starts on the last value of the first.
    for (int round = 0; round < 2; ++round)
        for (const char* text : value_of_every_type) {
            std::string value = text, null = "null " + type_in(value);
            for (const std::string& each : {value, null, value, value}) {
                value_record source = session.session.make(each);
                std::string shown = session.text(source);
                if (round == 0) {
                    EXPECT_EQ(ot_set_lvalue(session, no_index, &variable, &source, 1), 1u);
                } else {
                    ot_assign_lvalue_any(session, &variable, &source, type_any);
                    // Unlike ot_set_lvalue, this function leaves the source with the caller, so it
                    // is freed here.
                    ot_free_out_node(session, &source);
                }
                EXPECT_EQ(session.text(variable), shown);
            }
        }
    object_variable object(session, session.make());
    value_record source{reinterpret_cast<std::uint64_t>(object.get()), value_word::heap, session.node};
    // The second assignment puts the same object over itself. The variable must still count as one
    // holder, not two.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(ot_set_lvalue(session, session.group->id, &variable, &source, 1), 1u);
    // One hold belongs to the test's own variable and one to the variable of type any.
    EXPECT_EQ(object->holder_count(), 2u);

    value_record array{0, value_word::array, type_long};
    array.set_pointer(ot_array_create_unbounded(session, class_handle(no_index, type_long), 0));
    EXPECT_EQ(ot_set_lvalue(session, no_index, &variable, &array, 1), 1u);
    EXPECT_TRUE(variable.is_array());
    // Storing the array over the object must release the variable's hold on it.
    EXPECT_EQ(object->holder_count(), 1u);
    value_record number = session.session.make("long 5");
    // A single number replaces the array here because the variable is of type any; a variable
    // declared as an array refuses one, as the next test shows.
    EXPECT_EQ(ot_set_lvalue(session, no_index, &variable, &number, 1), 1u);
    EXPECT_EQ(session.text(variable), "long 5");
    // The object is released by hand, since its variable would otherwise live until after the
    // check below.
    object.reset();
    EXPECT_EQ(session.left_over(), 0u);
}

TEST(Assignment, OfArraysRoundsTheirItemsAndTakesTextAsChars) {
    test_values session;
    auto make_array = [&](std::uint16_t type) {
        value_record array{0, value_word::array, type};
        array.set_pointer(ot_array_create_unbounded(session, class_handle(no_index, type), 0));
        return array;
    };
    value_record decimals = make_array(type_decimal), source = make_array(type_decimal);
    // Asks for two decimal places on the array as a whole; the items are expected to follow it.
    decimals.flags |= 2 << 1;
    value_record number = session.make("decimal 1.125");
    // Index 1 is the only item that gets a value. The array is unbounded and starts without items,
    // so it grows to reach it.
    ot_set_lvalue(session, no_index, array_item(source.pointer<ob_array>(), 1), &number, 0);
    EXPECT_EQ(ot_set_lvalue(session, no_index, &decimals, &source, 0), 1u);
    // The array has moved into the target, and the source's pointer is cleared so that it cannot
    // be released a second time.
    EXPECT_EQ(source.bits, 0u);
    auto* items = decimals.pointer<ob_array>();
    // The item is rounded from 1.125 to 1.13 on its way into the target.
    EXPECT_EQ(session.text(*array_item(items, 1)), "decimal 1.13");
    // An item that never had a value is also created with the two decimal places of its array.
    EXPECT_EQ(array_item(items, 2)->detail(), 2u);

    value_record chars = make_array(type_char), text = session.make("string abc");
    // Text assigned to an array of chars is split, so "abc" gives three items.
    EXPECT_EQ(ot_set_lvalue(session, no_index, &chars, &text, 0), 1u);
    EXPECT_EQ(chars.pointer<ob_array>()->size(), 3u);
    for (value_record* array : {&chars, &decimals}) {
        number = session.make("long 5");
        // A single number does not fit an array and is refused. It lies in the record itself, so
        // nothing has to be freed afterwards.
        EXPECT_EQ(ot_set_lvalue(session, no_index, array, &number, 0), 0u);
        value_record null = session.make("null long");
        EXPECT_EQ(ot_set_lvalue(session, no_index, array, &null, 0), 1u);
        // Null empties the array but keeps the array block: the pointer can still be followed, and
        // its size is 0.
        EXPECT_TRUE(array->is_null());
        EXPECT_EQ(array->pointer<ob_array>()->size(), 0u);
        ot_free_out_node(session, array);
    }
    EXPECT_EQ(session.live(), 0u);
}

TEST(Assignment, OfObjectsChecksTheirClass) {
    object_session session;
    // The child class descends from node, other does not. This decides which objects a variable of
    // class node may take.
    ob_class_id child = session.declare(session.group, u"child", session.node);
    ob_class_id other = session.declare(session.group, u"other");
    ob_class_id structure = session.declare(session.group, u"structure", no_class, no_class, true);
    session.warm_up();
    {
        auto record = [](ob_class_id type) {
            return value_record{0, value_word::heap | value_flag::null, type};
        };
        value_record variable = record(session.node), copied = record(structure);
        object_variable held(session, session.make(child)), stranger(session, session.make(other)),
            value(session, session.make(structure));
        std::uint16_t group_id = session.group->id;
        EXPECT_EQ(ot_assign_lvalue_obinst_checked(session, &variable, held.get(), 0, group_id), 1u);
        // The refused object must leave the variable and both holder counts alone, which the
        // checks further down confirm.
        EXPECT_EQ(ot_assign_lvalue_obinst_checked(session, &variable, stranger.get(), 0, group_id), 0u);
        EXPECT_TRUE(session.session.raised(20523));
        value_record source{reinterpret_cast<std::uint64_t>(stranger.get()), value_word::heap, other};
        // The same refusal is expected through the general assignment, with the same error number.
        EXPECT_EQ(ot_set_lvalue(session, group_id, &variable, &source, 1), 0u);
        EXPECT_TRUE(session.session.raised(20523));
        EXPECT_EQ(variable.pointer<OB_OBJECT>(), held.get());
        // One hold is the test's and one is the variable's.
        EXPECT_EQ(held->holder_count(), 2u);
        EXPECT_EQ(ot_assign_lvalue_obinst_checked(session, &copied, value.get(), 0, group_id), 1u);
        // An object of the structure class is copied on assignment, so the variable gets an object
        // of its own.
        EXPECT_NE(copied.pointer<OB_OBJECT>(), value.get());
        // These plain records have no destructor that would let go of their objects, so null is
        // assigned to release them before the counts are checked.
        ot_assign_lvalue_obinst(session, &variable, nullptr, 1);
        ot_assign_lvalue_obinst(session, &copied, nullptr, 1);
    }
    EXPECT_EQ(session.objects(), 0u);
    EXPECT_EQ(session.left_over(), 0u);
}

// Assigns n = n.next, where only the object in n refers to the next one.
TEST(Assignment, HoldsTheNewObjectFirst) {
    object_session session;
    value_record variable{0, value_word::heap | value_flag::null, session.node};
    ot_assign_lvalue_obinst(session, &variable, session.make(), 0);
    session.link(static_cast<OB_OBJECT_LOCAL*>(variable.pointer<OB_OBJECT>()), session.make());
    // This refers to a record inside the first object. It must not be read after the assignment
    // below, which ends that object.
    value_record& next = session.next(static_cast<OB_OBJECT_LOCAL*>(variable.pointer<OB_OBJECT>()));
    // Letting go of the first object also drops its hold on the second. If the variable released
    // the old object before holding the new one, the new one would be gone before it was stored.
    ot_assign_lvalue_obinst(session, &variable, next.pointer<OB_OBJECT>(), 0);
    EXPECT_EQ(session.objects(), 1u);
    EXPECT_EQ(variable.pointer<OB_OBJECT>()->holder_count(), 1u);
    ot_assign_lvalue_obinst(session, &variable, nullptr, 1);
    EXPECT_EQ(session.objects(), 0u);
}

TEST(ReferencePackets, ForgetTheirObjectWhenItEnds) {
    object_session session;
    object_variable object(session, session.make());
    ot_refpak* packet = ot_build_field_refpak(session, no_index, object.get(), field_text, 0, 0);
    // The number of fields is one past the last valid index, so no packet is built.
    EXPECT_EQ(ot_build_field_refpak(session, no_index, object.get(), test_field_count, 0, 0), nullptr);
    ob_destroy_obinst(session, object.get());
    // The packet outlives its object. The assignment must raise an error rather than write to the
    // object's former field, and the text is handed over in either case.
    ot_assign_ref_string(session, packet, ob_dup_string(session, u"text"), 0);
    EXPECT_TRUE(session.session.raised(20502));
    value_record record{reinterpret_cast<std::uint64_t>(packet), 0x0D80, type_string};
    rtReferenceArgFree(session, &record);
}

TEST(ReferencePackets, TellTheWindowWhatHasChanged) {
    object_session session;
    object_variable object(session, session.make());
    // A static can be used in the callback without a capture, and a lambda that captures nothing
    // converts to a plain function pointer.
    static std::uint32_t told;
    ot_refpak* packet = ot_build_field_refpak(session, no_index, object.get(), field_number, 0, 1);
    // Notes the field number and reads the field back from the object, returning 1 if it already
    // holds 5.
    packet->update_callback = [](COB_THIS*, OB_OBJECT* changed, std::uint32_t field, std::uint32_t) {
        told = field;
        return static_cast<std::uint32_t>(ob_get_long_field(changed->session, changed, field) == 5);
    };
    ot_assign_ref_long(session, packet, 5, 0);
    EXPECT_EQ(told, field_number);
    value_record record{reinterpret_cast<std::uint64_t>(packet), 0x0D80, type_long};
    rtReferenceArgFree(session, &record);
}

TEST(ReferencePackets, TakeNewObjects) {
    object_session session;
    ob_class_id child = session.declare(session.group, u"child", session.node);
    std::uint32_t status;
    EXPECT_EQ(ob_get_local_class(session, session.group, u"nobody", 2, &status), no_class);
    session.warm_up();
    value_record variable{0, value_word::heap | value_flag::null, session.node};
    ot_refpak* packet = ot_build_simple_refpak(session, &variable, session.group->id);
    // No class is named, so the object is of the variable's own class.
    OB_OBJECT* made = ot_create_obinst_at_lval(session, &packet, 0, nullptr);
    EXPECT_EQ(variable.pointer<OB_OBJECT>(), made);
    // The new object replaces the first one in the variable, which ends the first because nothing
    // else holds it.
    made = ot_create_obinst_with_name(session, &packet, 0, u"child", nullptr);
    ASSERT_TRUE(made);
    EXPECT_EQ(static_cast<ob_class_id>(ob_get_obinst_class_id(session, made, nullptr)), child);
    EXPECT_EQ(ot_create_obinst_with_name(session, &packet, 0, u"nobody", nullptr), nullptr);
    EXPECT_TRUE(session.session.raised(20522));
    // The failed creation before this must leave the earlier object in place, so one object is
    // still there.
    EXPECT_EQ(session.objects(), 1u);
    value_record record{reinterpret_cast<std::uint64_t>(packet), 0x0D80, session.node};
    rtReferenceArgFree(session, &record);
    ot_assign_lvalue_obinst(session, &variable, nullptr, 1);
    EXPECT_EQ(session.left_over(), 0u);
}

TEST(Blobs, AreMadeOfTexts) {
    // Encodings 0 and 2 give UTF-8 here, so U+20AC becomes three bytes. Encoding 1 puts the low
    // byte first and its terminator takes two bytes, so "ab" gives six bytes; encoding 3 puts the
    // high byte first. Expected bytes that contain zeros carry their length, because a plain
    // literal would end at the first zero.
    struct {
        const char16_t* text;
        std::uint32_t encoding, terminator;
        std::string bytes;
    } const cases[] = {{u"abc", 0, 0, "abc"},
                       {u"abc", 0, 1, {"abc\0", 4}},
                       {u"", 0, 0, ""},
                       {u"\u20AC", 0, 0, "\xE2\x82\xAC"},
                       {u"ab", 1, 1, {"a\0b\0\0\0", 6}},
                       {u"\u00E9", 2, 0, "\xC3\xA9"},
                       {u"\uFEFFab", 3, 0, {"\xFE\xFF\0a\0b", 6}},
                       {u"abc", 4, 0, {"\0", 1}}};
    test_values session;
    for (const auto& each : cases) {
        ob_blob* blob = ot_string_to_binary(session, each.text, each.encoding, each.terminator);
        EXPECT_EQ(std::string(reinterpret_cast<const char*>(blob->data), blob->length), each.bytes);
        // The blob belongs to the caller, who returns it to the session's heap.
        shr_heap_free(session->heap, blob);
    }
    value_record bytes{0, value_word::array, type_byte};
    bytes.set_pointer(ot_array_create_unbounded(session, class_handle(no_index, type_byte), 0));
    // Writes 20 items from index 0 on, so the last one is 'a' + 19, which is 't'.
    for (std::uint32_t i = 0; i < 20; ++i) array_item(bytes.pointer<ob_array>(), i)->bits = 'a' + i;
    ob_blob* blob = ot_any_to_binary(session, &bytes);
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(blob->data), blob->length), "abcdefghijklmnopqrst");
    shr_heap_free(session->heap, blob);
    // The blob was a copy of the bytes, so the array is released separately.
    ot_free_out_node(session, &bytes);
    EXPECT_EQ(session.live(), 0u);
}

}  // namespace
