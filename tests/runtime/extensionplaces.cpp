/*
 * Checks the places through which an extension reads and sets a script's variables. A place refers
 * to a value record that stays where it is, so a change made through one place is seen through
 * another. The tests cover matching types, variables of type any, read-only values, the classes of
 * objects, arrays and references. Each looks at what a refused change leaves behind as well as at
 * the status, and the object tests also count what is still alive.
 */
#include "../../runtime/extension/place.h"
#include "values/arrays.h"

#include "testobjects.h"

namespace {

using extension::place;

class ExtensionPlaces : public testing::Test {
  protected:
    // Stores the value as the setter for its type does.
    static OVStatus set(place target, const value_record& value) {
        // Values on the heap are passed as a pointer to their cell, all others as their bare bits.
        if (value.kind() == storage_kind::heap) return target.set_cell(value.type, value.pointer<void>());
        return target.set_inline(value.type, value.bits);
    }
    std::string read(place source, const value_record& like) {
        // `like` lends only its type and flags; its bits are replaced by what the place gives.
        value_record found = like;
        found.bits = source.inline_bits();
        if (like.kind() == storage_kind::heap) found.set_pointer(source.cell(like.type));
        // A place asked for the wrong type of cell gives a null pointer, which is told as
        // "nothing". An inline value whose bits are all zero would read the same.
        return found.bits ? values.text(found) : "nothing";
    }
    // Makes a variable as scripts declare it: a decimal has no fixed number of places.
    value_record variable(const char* text) {
        value_record made = values.make(text);
        if (made.type == type_decimal) made.flags |= value_flag::detail;
        return made;
    }
    value_record empty_any() const {
        return {0, value_word::inline32 | value_flag::null | value_flag::takes_any, type_any};
    }

    object_session session;
    value_texts values{session};
};

// Tries each pair of types on a variable with a value and on one that is null. A type that doesn't
// fit must leave both as they were, so even a null string refuses an int and stays a null string.
TEST_F(ExtensionPlaces, TakeAndGiveTheirOwnTypeAlone) {
    for (const char* held : value_of_every_type)
        for (const char* given : value_of_every_type) {
            SCOPED_TRACE(std::string(given) + " into " + held);
            if (type_in(held) == "longptr" || type_in(given) == "longptr") continue;
            value_record record = variable(held), value = values.make(given);
            value_record null = variable(("null " + type_in(held)).c_str());
            bool fits = type_in(held) == type_in(given);
            EXPECT_EQ(set({session, &null, no_index}, value), fits ? ov_ok : ov_wrong_type);
            EXPECT_EQ(values.text(null), fits ? given : "null " + type_in(held));
            EXPECT_EQ(set({session, &record, no_index}, value), fits ? ov_ok : ov_wrong_type);
            EXPECT_EQ(values.text(record), fits ? given : held);
            // Only heap cells are asked for by type, so reading with the wrong type can be tested
            // for them alone.
            if (value.kind() == storage_kind::heap) {
                EXPECT_EQ(read({session, &record, no_index}, value), fits ? given : "nothing");
            }
            // Setting to null needs no matching type and leaves the variable its declared one,
            // whether or not the value before was taken.
            EXPECT_EQ(place(session, &record, no_index).set_null(), ov_ok);
            EXPECT_EQ(values.text(record), "null " + type_in(held));
            for (value_record* each : {&record, &value, &null}) ot_free_out_node(session, each);
        }
}

// The same variable takes all values in turn, so each set has to replace the type as well as the
// value left by the one before.
TEST_F(ExtensionPlaces, OfTypeAnyTakeEverything) {
    value_record record = empty_any();
    place any(session, &record, no_index);
    for (const char* given : value_of_every_type) {
        if (type_in(given) == "longptr") continue;
        value_record value = values.make(given);
        EXPECT_EQ(set(any, value), ov_ok);
        EXPECT_EQ(read(any, value), given);
        ot_free_out_node(session, &value);
    }
    OB_OBJECT* object = session.make();
    EXPECT_EQ(any.set_object(object), ov_ok);
    EXPECT_EQ(any.object(), object);
    // The place holds the only reference to the object, so setting it to null must destroy the
    // object.
    EXPECT_EQ(session.objects(), 1u);
    EXPECT_EQ(any.set_null(), ov_ok);
    EXPECT_EQ(session.objects(), 0u);
    EXPECT_TRUE(any.is_null());
}

// The last argument of the constructor makes a place heed the read-only flag. The type is checked
// before the flag, so an int for the guarded long answers `ov_wrong_type` and not `ov_read_only`.
TEST_F(ExtensionPlaces, GuardedOnesRefuseChanges) {
    value_record record = values.make("long 5");
    record.flags |= value_flag::read_only;
    place guarded(session, &record, no_index, true);
    EXPECT_EQ(guarded.set_inline(type_long, 6), ov_read_only);
    EXPECT_EQ(guarded.set_inline(type_int, 6), ov_wrong_type);
    EXPECT_EQ(guarded.set_null(), ov_read_only);
    EXPECT_EQ(guarded.inline_bits(), 5u);
    // A place without the guard may change the same record, and the guarded one then reads 6,
    // since it holds no copy.
    EXPECT_EQ(place(session, &record, no_index).set_inline(type_long, 6), ov_ok);
    EXPECT_EQ(guarded.inline_bits(), 6u);
}

TEST_F(ExtensionPlaces, ObjectsMustFitTheClass) {
    ob_class_id other = session.declare(session.group, u"other"),
                heir = session.declare(session.group, u"heir", session.node);
    OB_OBJECT_LOCAL* holder = session.make();
    value_record keeps = empty_any();
    // Keeps the holder alive, because its field `next` is used as a place until the end of the
    // test.
    place(session, &keeps, no_index).set_object(holder);
    place next(session, &session.next(holder), session.group->id);
    // An heir fits where its ancestor is declared; `other` doesn't descend from that class and is
    // refused below.
    EXPECT_EQ(next.set_object(session.make(heir)), ov_ok);
    OB_OBJECT* held = next.object();
    // Sets the object that is already there. If the old reference were let go before the new one
    // was taken, the object would be destroyed in between.
    EXPECT_EQ(next.set_object(held), ov_ok);
    value_record stranger = empty_any();
    place(session, &stranger, no_index).set_object(session.make(other));
    EXPECT_EQ(next.set_object(stranger.pointer<OB_OBJECT>()), ov_wrong_type);
    EXPECT_EQ(next.object(), held);
    EXPECT_EQ(next.set_object(nullptr), ov_ok);
    // The heir went with its only reference. What is left is the holder and the stranger, each
    // kept by its own variable.
    EXPECT_EQ(session.objects(), 2u);
    for (value_record* each : {&stranger, &keeps}) place(session, each, no_index).set_null();
    EXPECT_EQ(session.objects(), 0u);
}

TEST_F(ExtensionPlaces, ArraysAreCopiedAndMustFit) {
    ob_array* longs =
        ot_array_create_unbounded(session, class_handle(no_index, type_long), value_word::inline32);
    // Using the item at index 2 makes the empty array grow, which is why the copies below have a
    // size of 3.
    array_item(longs, 2)->bits = 7;
    value_record list{reinterpret_cast<std::uint64_t>(ot_array_create_unbounded(
                          session, class_handle(no_index, type_long), value_word::inline32)),
                      value_word::array, type_long};
    value_record number = values.make("long 5"), any = empty_any(), text = values.make("string a");
    // A plain long refuses an array even though the items are longs too.
    EXPECT_EQ(place(session, &number, no_index).set_array(longs), ov_wrong_type);
    EXPECT_EQ(place(session, &text, no_index).set_array(longs), ov_wrong_type);
    for (value_record* each : {&list, &any}) {
        place target(session, each, no_index);
        EXPECT_EQ(target.set_array(longs), ov_ok);
        // The place must hold a copy: `longs` stays with the test, which frees it at the end, and
        // sharing it would free it twice.
        ASSERT_NE(target.array(), longs);
        EXPECT_EQ(target.array()->size(), 3u);
        EXPECT_EQ(array_item(target.array(), 2)->as_long(), 7);
        EXPECT_EQ(target.set_null(), ov_ok);
        EXPECT_TRUE(target.is_null());
    }
    for (value_record* each : {&list, &any, &text}) ot_free_out_node(session, each);
    ob_free_array(session, longs);
}

TEST_F(ExtensionPlaces, ReferencesLeadToTheVariable) {
    value_record variable = values.make("string old"), given = values.make("string new");
    // The argument holds a reference packet instead of a string. Setting and reading through its
    // place must reach `variable`, and the packet itself must stay as it is.
    value_record argument{
        reinterpret_cast<std::uint64_t>(ot_build_simple_refpak(session, &variable, no_index)),
        value_word::heap | value_flag::reference_packet, type_string};
    place target(session, &argument, no_index);
    EXPECT_EQ(set(target, given), ov_ok);
    EXPECT_EQ(values.text(variable), "string new");
    EXPECT_EQ(read(target, given), "string new");
    // The packet has its own function to free it and doesn't take the variable along, which is
    // freed separately after it.
    rtReferenceArgFree(session, &argument);
    for (value_record* each : {&variable, &given}) ot_free_out_node(session, each);
}

}  // namespace
