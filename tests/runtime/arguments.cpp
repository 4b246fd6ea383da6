// How system functions read their arguments and set their result.
#include <gtest/gtest.h>

#include "objmgr/calls.h"
#include "testvalues.h"
#include "values/arguments.h"

namespace {

// The argument is a member because the readers do not get it as a parameter: they fetch it from
// the argument list, which is given its address.
class Arguments : public testing::Test {
  protected:
    // Calls the reader with one argument, and frees what that still owns afterwards.
    template <typename Read>
    auto read(const char* text, Read reader) {
        argument = session.make(text);
        ot_set_arglist(session, &argument, nullptr);
        auto result = reader(session, &null);
        ot_free_out_node(session, &argument);
        return result;
    }

    test_values session;
    value_record argument;
    // Starts as 7, which is neither answer, so a reader that does not set it fails the checks for
    // 0 and 1.
    std::uint32_t null = 7;
};

// Fractions are cut off, not rounded: 3.9 is read as 3. The simple reader of a long returns its
// bits unsigned, so -1 becomes 0xFFFFFFFF.
TEST_F(Arguments, AreConvertedAndLeaveNothingBehind) {
    EXPECT_EQ(read("double 3.9", ot_get_intarg), 3);
    EXPECT_EQ(read("decimal 70000.5", ot_get_longarg), 70000);
    EXPECT_EQ(read("longlong 9000000000", ot_get_longptrarg), 9000000000);
    EXPECT_EQ(read("integer -1", ot_get_simple_intarg), -1);
    EXPECT_EQ(read("long -1", ot_get_simple_longarg), 0xFFFFFFFF);
    EXPECT_EQ(null, 0u);
    // Starts at 1, so the 0 expected for a null must come from the reader.
    double number = 1;
    auto as_double = [&](COB_THIS* session, std::uint32_t* is_null) {
        return *ot_get_doublearg(session, &number, is_null);
    };
    EXPECT_EQ(read("decimal 1.5", as_double), 1.5);
    EXPECT_EQ(read("null double", as_double), 0);
    EXPECT_EQ(null, 1u);
    EXPECT_EQ(session.live(), 0u);

    // The decimal returned is a block of its own that outlives the argument, so the caller has to
    // free it.
    shr_dec* decimal = read("double 2.5", ot_get_decarg);
    EXPECT_EQ(session.text(*decimal), "2.5");
    ob_free_value(session, decimal);
    EXPECT_EQ(session.live(), 0u);

    // An empty argument list reads as null with the value 0.
    ot_set_arglist(session, nullptr, nullptr);
    EXPECT_EQ(ot_get_longarg(session, &null), 0);
    EXPECT_EQ(null, 1u);
}

// The system function owns the data that it gets, even if the argument has only borrowed them.
TEST_F(Arguments, GiveTheirDataAway) {
    for (const char* text : {"string word", "character w", "double 2.5", "date 2026-12-26"})
        for (std::uint16_t mode : {std::uint16_t{0}, value_flag::read_only}) {
            // The copy shares its data with the argument, and so keeps hold of them when the
            // argument is only borrowed.
            value_record source = session.make(text);
            argument = source;
            argument.flags |= mode;
            ot_set_arglist(session, &argument, nullptr);
            void* data = ot_get_valptr_arg(session, &null);
            ASSERT_TRUE(data) << text;
            if (source.type == type_string) {
                EXPECT_EQ(std::u16string(static_cast<char16_t*>(data)), u"word");
            }
            ob_free_value(session, data);
            ot_free_out_node(session, &argument);
            // For a borrowed argument the reader hands out a copy, and the original is still to be
            // freed. In the other mode the original itself was handed out, and freeing it again
            // would be a double free.
            if (mode && objmgr::has_data(source)) ot_free_out_node(session, &source);
            EXPECT_EQ(session.live(), 0u) << text << mode;
        }
    EXPECT_EQ(read("null string", ot_get_valptr_arg), nullptr);
}

TEST_F(Arguments, OfCharactersAreTexts) {
    argument = session.make("character x");
    ot_set_arglist(session, &argument, nullptr);
    // The character becomes a text in place: the address returned is that of the argument, whose
    // type and flags have changed.
    EXPECT_EQ(ot_get_next_evaled_arg(session), &argument);
    EXPECT_EQ(argument.flags, value_word::heap);
    EXPECT_EQ(session.text(argument), "string x");
    ot_free_out_node(session, &argument);

    value_record word = session.make("string word");
    ASSERT_TRUE(ot_cnv_string_to_chararray(session, &word));
    argument = word;
    argument.flags |= value_flag::read_only;
    ot_set_arglist(session, &argument, nullptr);
    EXPECT_EQ(std::u16string(values::next_text(session, &null)), u"word");
    ot_free_out_node(session, &argument);
    ot_free_out_node(session, &word);
    argument = session.make("null character");
    ot_set_arglist(session, &argument, nullptr);
    // A null character is passed on with its own type.
    EXPECT_EQ(ot_get_next_evaled_arg(session)->type, type_char);
}

TEST_F(Arguments, AndResultsPassOver) {
    std::uint16_t group;
    double number = 0;
    // Opens and closes a call around the setting of its result. The result is read after the call
    // has been closed.
    auto result_of = [&](auto set) {
        ob_set_curr_rtinst_and_return(session, nullptr);
        set();
        ob_unset_curr_rtinst_and_return(session);
    };
    value_record value = session.make("double 2.5");
    result_of([&] { ot_set_return_val(session, &value); });
    // Asking for the type does not use up the result, since the next line still reads it.
    EXPECT_EQ(ot_get_call_return_type(session), type_double);
    EXPECT_EQ(ot_get_call_return_double(session, &number, &group)->value.type, type_double);
    EXPECT_EQ(number, 2.5);
    // The result can be read only once.
    EXPECT_EQ(ot_get_call_return_val(session, &group)->value.type, type_void);
    // A null pointer in place of the number makes the result null, but it keeps the type double.
    result_of([&] { ot_set_return_double(session, nullptr, 0); });
    EXPECT_EQ(session.text(ot_get_call_return_val(session, &group)->value), "null double");
    result_of([&] { ot_no_return_val(session); });
    EXPECT_EQ(ot_get_call_return_val(session, &group)->value.type, type_void);
    // A result is freed when another one is set, or when it is not taken.
    result_of([&] {
        for (const char* text : {"string first", "string second"}) {
            value = session.make(text);
            ot_set_return_val(session, &value);
            // Setting the result takes the text away from the value, which must not be freed
            // afterwards.
            EXPECT_EQ(value.bits, 0u);
        }
    });
    // The second text was set but not read. This call sets nothing, and the count below shows that
    // the text is gone.
    result_of([] {});
    EXPECT_EQ(session.live(), 0u);
}

}  // namespace
