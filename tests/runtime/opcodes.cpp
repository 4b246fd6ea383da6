// Single opcodes that convert their operands or compute with them: operands and results are written as text.
#include "../../runtime/engine/opcodes.h"
#include "objmgr/classes.h"
#include "testobjects.h"
#include "testvalues.h"
#include "values/arrays.h"

namespace {

struct opcode_case {
    const char* code;      // the opcode's name and its operand words
    const char* operands;  // separated by commas, the topmost last
    const char* result;    // the number of an error, then all operands that are left
};

class Opcodes : public testing::Test {
  protected:
    // Opcodes need the stacks of a routine that is running.
    Opcodes() {
        ob_set_curr_rtinst_and_return(session, nullptr);
        ++session->nesting_depth;
    }

    void expect_all(std::initializer_list<opcode_case> cases) {
        for (const opcode_case& each : cases) {
            std::size_t live = session.live();
            EXPECT_EQ(run(each.code, each.operands), each.result) << each.code << " of " << each.operands;
            EXPECT_EQ(session.live(), live) << each.code << " of " << each.operands;
        }
    }

    std::string run(const std::string& code, const std::string& operands) {
        std::istringstream texts(operands);
        for (std::string text; std::getline(texts, text, ',');) {
            expr_stack_slot& slot = *session->expr_stack_top++;
            if (text[0] == ' ') text.erase(0, 1);
            if (text.ends_with("[]"))
                make_array(slot, text.starts_with("char") ? type_char : type_byte);
            else
                session.make(slot, text);
            objmgr::own(slot);
        }
        std::string result = execute(code);
        for (expr_stack_slot* each = session->expr_stack_base; each != session->expr_stack_top; ++each)
            result += (each == session->expr_stack_base ? "" : ", ") + text_of(each->value);
        objmgr::cut_stack(session, session->expr_stack_base);
        return result;
    }

    // Runs the instruction, and returns the number of an error.
    std::string execute(const std::string& code) {
        static const std::map<std::string, std::uint16_t> numbers = {
#define OPCODE(number, name, words, taken, effect, family) {#name, op_##name},
#include "../../runtime/engine/opcodes.def"
#undef OPCODE
        };
        std::istringstream words(code);
        std::string name;
        words >> name;
        EXPECT_TRUE(numbers.contains(name)) << name;
        std::uint16_t instruction[4] = {numbers.at(name)};
        for (std::size_t i = 1; words >> instruction[i];) ++i;
        EXPECT_EQ(opcode_table[*instruction].run(session, instruction, session, nullptr, 0), 1) << code;
        message = session.take_error();
        return message.number ? std::to_string(message.number + 20500) + " " : "";
    }

    // Makes an unbounded array with the items a, b and c.
    void make_array(expr_stack_slot& slot, std::uint16_t type) {
        slot = {};
        ob_array* array =
            ot_array_create_unbounded(session, class_handle(no_index, type), value_word::inline16);
        slot.value = {reinterpret_cast<std::uint64_t>(array), value_word::array, type};
        for (std::uint32_t i = 0; i < 3; ++i) {
            value_record* item = ot_array_index(session, array, i);
            *item = {u'a' + i, value_word::inline16, type};
        }
    }
    std::string text_of(const value_record& value) {
        if (!value.is_array() || value.is_null()) return session.text(value);
        std::string text = "[";
        for (std::uint32_t i = 0; i < value.pointer<ob_array>()->size(); ++i)
            text += std::to_string(array_item(value.pointer<ob_array>(), i)->as_uint()) + " ";
        return text + "]";
    }

    test_values session;
    told_error message;
};

TEST_F(Opcodes, ConvertEveryNumberToEveryOther) {
    const std::pair<const char*, const char*> types[] = {
        {"int", "integer"},        {"uint", "unsignedinteger"}, {"byte", "byte"},         {"long", "long"},
        {"ulong", "unsignedlong"}, {"longptr", "longptr"},      {"longlong", "longlong"}, {"float", "real"},
        {"double", "double"},      {"dec", "decimal"}};
    auto operand = [](const char* type) {
        return std::string_view(type) == "float" ? "real"
               : std::string_view(type) == "dec" ? "decimal"
                                                 : type;
    };
    for (auto [source, source_name] : types)
        for (auto [target, target_name] : types) {
            std::string value = std::string(operand(source)) + " 77",
                        result = std::string(target_name) + " 77";
            if (source != target) {
                std::string code = std::string("cnv_") + source + "_to_" + target + " 1";
                EXPECT_EQ(run(code, value), result) << code;
                EXPECT_EQ(run(code, "null " + std::string(operand(source))),
                          "null " + std::string(target_name));
            }
            std::string any = std::string("cnv_any_to_") + target + " 1";
            EXPECT_EQ(run(any, value), result) << any << source;
        }
}

TEST_F(Opcodes, ConvertNumbers) {
    expect_all({
        {"cnv_int_to_ulong 1", "int -1", "unsignedlong 4294967295"},
        {"cnv_uint_to_long 1", "uint 65535", "long 65535"},
        {"cnv_long_to_int 1", "long 65537", "integer 1"},
        {"cnv_double_to_int 1", "double 40000.7", "integer -25536"},
        {"cnv_double_to_int 1", "double 3e9", "integer 24064"},
        {"cnv_double_to_uint 1", "double 3e9", "unsignedinteger 24064"},
        {"cnv_double_to_long 1", "double -2.9", "long -2"},
        {"cnv_byte_to_longptr 1", "byte 200", "longptr 200"},
        {"cnv_longptr_to_dec 1", "longptr 4294967296", "decimal 4294967296"},
        {"cnv_dec_to_longptr 1", "decimal 5000000000", "longptr 5000000000"},
        {"cnv_float_to_longptr 1", "real 4294967296", "longptr 4294967296"},
        // Here cnv_int_to_long converts the operand below the topmost.
        {"cnv_int_to_long 2", "int 5, string a", "long 5, string a"},
        {"conv_dbl_rvalue_to_ptr 1", "double 2.5", "double 2.5"},
        {"cnv_any_to_long 1", "longptr -5", "long -5"},
        {"cnv_any_to_double 1", "byte 200", "double 200"},
        {"cnv_any_to_longptr 1", "ulong 4294967295", "longptr 4294967295"},
        {"cnv_any_to_dec 1", "null int", "null decimal"},
    });
}

TEST_F(Opcodes, ConvertTexts) {
    expect_all({
        {"cnv_string_to_char 1 0", "string abc", "character a"},
        {"cnv_string_to_char 1 1", "null string", "null character"},
        {"cnv_char_to_string 1", "char x", "string x"},
        {"cnv_string_to_chararray 1 1", "string abc", "[97 98 99 ]"},
        {"cnv_string_to_bounded_chararray 3 1", "string ab, long 5, long 1", "[97 98 0 0 0 ]"},
        {"cnv_string_to_bounded_chararray 3 1", "string abcdefg, long 2, long 1", "[97 98 ]"},
        {"cnv_string_to_bounded_chararray 3 1", "string a, long 1, long 5", "20503 null character"},
        {"cnv_chararray_to_string 1", "char[]", "string abc"},
        {"cnv_any_to_string 1", "char[]", "string abc"},
        {"cnv_any_to_string 1", "char x", "string x"},
        {"cnv_any_to_string 1", "string abc", "string abc"},
        {"cnv_any_to_char 1", "string abc", "character a"},
        {"cnv_any_to_binary 1", "byte[]", "blob abc"},
        {"cnv_any_to_binary 1", "null string", "null blob"},
    });
}

TEST_F(Opcodes, RefuseWhatAnAnyHolds) {
    expect_all({
        {"cnv_any_to_long 1", "string 5", "20519 null long"},
        {"cnv_any_to_date 1", "string a", "20519 null date"},
        {"cnv_any_to_bool 1", "int 1", "20519 null boolean"},
        {"cnv_any_to_long 1", "null any", "20591 null long"},
        {"cnv_any_to_long 1", "byte[]", "20529 null long"},
        {"cnv_any_to_binary 1", "char[]", "20529 null blob"},
    });
    run("cnv_any_to_long 1", "string 5");
    EXPECT_EQ(message.text, u"Cannot convert string in Any variable to long");
    session->expr_stack_top++->value = {0, value_flag::null, type_void};
    EXPECT_EQ(execute("cnv_any_to_long 1"), "20563 ");
    objmgr::cut_stack(session, session->expr_stack_base);
}

TEST_F(Opcodes, Calculate) {
    expect_all({
        {"add_int", "int 32767, int 1", "integer -32768"},
        {"add_byte", "byte 255, byte 1", "byte 0"},
        {"sub_uint", "uint 0, uint 1", "unsignedinteger 65535"},
        {"add_longptr", "longptr 4294967295, longptr 1", "longptr 4294967296"},
        {"mult_ulong", "ulong 65536, ulong 65537", "unsignedlong 65536"},
        {"add_double", "double 1e308, double 1e308", "double inf"},
        {"add_float", "real 3e38, real 3e38", "real inf"},
        {"mult_float", "real 3e38, real 2", "20525 real inf"},
        {"div_float", "real 1, real 0", "20501 real 0"},
        {"div_float", "real 1, null real", "null real"},
        {"div_double", "double 1, null double", "null double"},
        {"div_dec", "decimal 1, null decimal", "null decimal"},
        {"div_int", "int 7, int 2", "integer 7, integer 2"},
        {"power_int", "int 2, int 15", "integer -32768"},
        {"power_uint", "uint 3, uint 21", "unsignedinteger 21171"},
        {"power_float", "real 1e30, real 20", "20525 real 0"},
        {"power_double", "double -3, double 3", "double -27"},
        {"power_double", "double 0, double 0", "double 1"},
        {"power_double", "double 2.5, double 3", "double 15.625"},
        {"power_double", "double 3, double 33", "double 5.55906056655552e+15"},
        {"power_double", "double -8, double 0.5", "20527 double 0"},
        {"power_dec", "decimal -8, decimal 0.5", "20527 decimal 0"},
        {"negate_byte", "byte 1", "byte 255"},
        {"negate_dec", "null decimal", "null decimal"},
        {"add_any", "long 1, double 0.5", "double 1.5"},
    });
}

TEST_F(Opcodes, Compare) {
    expect_all({
        {"gt_uint", "uint 65535, uint 1", "boolean true"},
        {"gt_int", "int -1, int 1", "boolean false"},
        {"gt_byte", "byte 200, byte 100", "boolean true"},
        {"lt_longptr", "longptr 1, longptr 4294967296", "boolean true"},
        {"eq_int", "int 0, null int", "null boolean"},
        {"lt_char", "char a, char B", "boolean true"},
        {"eq_char", "char a, char A", "boolean false"},
        {"ge_string 1 1", "string a, null string", "null boolean"},
    });
}

TEST_F(Opcodes, TellTheirEffectOnTheStack) {
    const std::pair<std::vector<std::uint16_t>, std::int32_t> cases[] = {
        {{op_store_return_val, 0}, 0},
        {{op_store_return_val, 1}, -1},
        {{op_calc_complex_array_bound, 1, 0, 0}, -2},
        {{op_dbselect, 0, 0, 2, 1}, -4},
        {{op_transform_any_to_bounded, 0, 3, 0, 0}, -6},
        {{op_free}, -1},
        {{op_blob, 0, 2}, -1},
        {{op_dbupdateclob, 0, 0, 0, 0}, varies}};
    for (const auto& [words, effect] : cases)
        EXPECT_EQ(ob_get_pcode_stack_effect(session, words.data()), effect) << words[0];
}

TEST_F(Opcodes, ComputeFunctionsOfNumbers) {
    expect_all({
        {"int", "double 32767.9", "integer 32767"},
        {"int", "double 32768", "integer 0"},
        {"int", "double -0.5", "integer -1"},
        {"abs_long", "long -2147483648", "long -2147483648"},
        {"abs_double", "double -2.5", "double 2.5"},
        {"abs_any", "int -5", "long 5"},
        {"ceiling", "decimal 2.1", "decimal 3"},
        {"ceiling", "decimal -0.5", "decimal 0"},
        {"ceiling", "double 2.1", "double 3"},
        {"fact", "int 5", "double 120"},
        {"fact", "int -3", "double 1"},
        {"fact", "int 171", "null double"},
        {"inthigh", "long 196613", "integer 3"},
        {"intlow", "long 196613", "integer 5"},
        {"intlow", "null long", "null integer"},
        {"sqrt", "double 9", "double 3"},
        {"sqrt", "double -9", "20505 double -9"},
        {"sqrt", "null double", "null double"},
        {"log", "double 0", "20505 double 0"},
        {"logten", "double 0", "double 0"},
        {"logten", "double 1000", "double 3"},
        {"exp", "double 1", "double 2.71828182845905"},
        {"pi", "double 2", "double 6.28318530717959"},
        {"rand_long", "long 1", "long 1"},
        {"rand_long", "long -5", "long 0"},
    });
}

TEST_F(Opcodes, ComputeFunctionsOfTwoNumbers) {
    expect_all({
        {"mod_long", "long -7, long 3", "long -1"},
        {"mod_long", "long -2147483648, long -1", "long 0"},
        {"mod_longlong", "longlong -9223372036854775808, longlong -1", "longlong 0"},
        {"mod_double", "double -7.5, double 2", "double -1.5"},
        {"mod_double", "double 5, double 0", "20501 double 5"},
        {"mod_dec", "decimal 5.5, decimal 2", "decimal 1.5"},
        {"mod_any", "int 7, int 4", "long 3"},
        {"min_long", "long 5, null long", "null long"},
        {"min_ulong", "ulong 5, ulong 4294967295", "unsignedlong 5"},
        {"max_double", "double 5, double 7", "double 7"},
        {"max_dec", "decimal 5, decimal 7", "decimal 7"},
        {"max_any", "int 5, double 7", "double 7"},
    });
}

TEST_F(Opcodes, ComputeFunctionsOfTexts) {
    expect_all({
        {"asc 0", "string abc", "integer 97"},
        {"asc 1", "string ", "integer 0"},
        {"len_string 0", "string abc", "long 3"},
        {"len_string 1", "null string", "null long"},
        {"len_binary 0", "blob abcd", "long 4"},
        {"lower 0", "string ABC", "string abc"},
        {"upper 1", "string abc", "string ABC"},
        {"upper 0", "null string", "null string"},
        {"isdate 0", "string 2026-12-26", "boolean true"},
        {"isdate 1", "string 2026-13-26", "boolean false"},
        {"istime 0", "string 10:30", "boolean true"},
        {"isnumber 0", "string 1.5", "boolean true"},
        {"isnumber 0", "null string", "null boolean"},
        {"isnull 0", "null string", "boolean true"},
        {"isnull 1", "string a", "boolean false"},
        {"isvalid", "string a", "boolean false"},
        {"blob 0 2", "string ab, int 2", "blob ab"},
        {"blob 1 2", "string ab, null int", "null blob"},
        {"blob 0 0", "byte[]", "blob abc"},
    });
}

// The text of a constant belongs to its group, so no opcode may change or free it.
TEST_F(Opcodes, LeaveBorrowedTextsAlone) {
    char16_t text[] = u"Abc";
    for (const char* code : {"upper 0", "lower 0", "len_string 0", "cnv_string_to_char 1 0"}) {
        expr_stack_slot& slot = *session->expr_stack_top++;
        slot = {{reinterpret_cast<std::uint64_t>(text), value_word::heap, type_string}, {}, no_index, 0};
        execute(code);
        objmgr::cut_stack(session, session->expr_stack_base);
        EXPECT_EQ(std::u16string(text), u"Abc");
    }
}

TEST(ObjectOpcodes, TakeObjectsOfTheRightClassOutOfAnAny) {
    object_session session;
    ob_set_curr_rtinst_and_return(session, nullptr);
    ++session->nesting_depth;
    session->current_group = session.group;
    ob_class_id child = session.declare(session.group, u"child", session.node),
                other = session.declare(session.group, u"other");
    object_variable object(session, session.make(child));
    for (auto [wanted, error] :
         {std::pair<ob_class_id, std::uint32_t>{child, 0}, {session.node, 0}, {other, 20519}}) {
        expr_stack_slot& slot = *session->expr_stack_top++;
        slot = {};
        objmgr::put_object(&slot.value, object.get(), child);
        const std::uint16_t code[] = {op_cnv_any_to_object, 1, wanted};
        EXPECT_EQ(opcode_table[*code].run(session, code, session, nullptr, 0), 1);
        EXPECT_EQ(slot.value.pointer<OB_OBJECT>(), error ? nullptr : object.get());
        EXPECT_EQ(session.session.take_error().number, error ? error - 20500 : 0);
        objmgr::cut_stack(session, session->expr_stack_base);
    }
    EXPECT_EQ(object->on_stack.operands, 0u);
}

}  // namespace
