// Values that scripts and components exchange.
#include <gtest/gtest.h>

#include "automation/values.h"
#include "com/array.h"
#include "objmgr/arrays.h"
#include "testobjects.h"
#include "values/arrays.h"
#include "win/utf8.h"

namespace {

using namespace automation;
using com::variant;

// What a component gets in place of a script's object.
class published : public com::object<IDispatch> {
  public:
    // Stores the bare pointer and doesn't count as a holder, so the object has to outlive this
    // one. The holder counts expected in ComeBackAsThemselves rest on that.
    explicit published(OB_OBJECT* object) : object(object) {}

    HRESULT GetTypeInfoCount(std::uint32_t*) override { return E_NOTIMPL; }
    HRESULT GetTypeInfo(std::uint32_t, LCID, ITypeInfo**) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(const IID&, const char16_t* const*, std::uint32_t, LCID, DISPID*) override {
        return E_NOTIMPL;
    }
    HRESULT Invoke(DISPID, const IID&, LCID, std::uint16_t, DISPPARAMS*, VARIANT*, EXCEPINFO*,
                   std::uint32_t*) override {
        return E_NOTIMPL;
    }

    OB_OBJECT* const object;
};

struct gate : object_gate {
    // A closed gate gives a null reference, which the conversion reports as value_unsupported.
    com::reference<IDispatch> to_component(COB_THIS*, OB_OBJECT* object) override {
        return is_open ? com::reference<IDispatch>(com::make<published>(object)) : nullptr;
    }
    OB_OBJECT* to_script(COB_THIS*, IUnknown& object, OB_OBJECT*) override {
        // The cast is unchecked, so it holds just for objects that to_component made. The tests
        // pass no others.
        return static_cast<published&>(object).object;
    }
    bool is_open = true;
};

class ComponentValues : public testing::Test {
  protected:
    // Writes an array as its bounds followed by its items in stored order, calling itself for the
    // items: "[5 to 6, 1 to 3, long 1, ...]". Without bounds the items stand alone, and an empty
    // array gives "[]".
    std::string text(const value_record& value) {
        if (!value.is_array() || value.is_null()) return session.text(value);
        const auto* array = value.pointer<ob_array>();
        std::string told;
        for (std::uint32_t i = 0; !array->is_unbounded() && i < array->dimensions; ++i)
            told += std::to_string(array->bounds()[i].lower) + " to " +
                    std::to_string(array->bounds()[i].upper) + ", ";
        for (std::uint32_t i = 0; i < array->size(); ++i)
            told += (i ? ", " : "") + text(*array_item(const_cast<ob_array*>(array), i));
        return "[" + told + "]";
    }
    // Goes through to_value, so a test that prints a variant also checks the way back to a
    // script's value. A failed conversion shows as "refused" and can be compared like other text.
    std::string text(const VARIANT& value) {
        own_value read(session);
        return is_failure(convert.to_value(value, read)) ? "refused" : text(read.record());
    }
    // Items are given in stored order, where the first dimension runs fastest. Without bounds the
    // array is unbounded and grows as items are set. The caller owns the result and has to free it
    // or give it to assigned.
    value_record array_of(std::string_view type, std::initializer_list<std::string_view> items,
                          std::initializer_list<ob_array_bound> bounds = {}) {
        const std::uint16_t item_type = ot_type_srch(session.wide(type).c_str());
        const ob_class_hndl handle = class_handle(no_index, item_type);
        const std::uint16_t flags = ot_flags_for_type(session, handle);
        ob_array* const array =
            bounds.size()
                ? ot_array_create_bounded(session, static_cast<std::uint32_t>(items.size()), handle, flags,
                                          static_cast<std::uint16_t>(bounds.size()), bounds.begin())
                : ot_array_create_unbounded(session, handle, flags);
        std::uint32_t i = 0;
        for (std::string_view item : items) {
            value_record value = session.make(item);
            // The item takes the value over, so it isn't freed here.
            ot_set_lvalue(session, no_index, array_item(array, i++), &value, 0);
        }
        return {reinterpret_cast<std::uint64_t>(array), value_word::array, item_type};
    }
    // Assigns the value, and returns what the variable then has.
    std::string assigned(value_record variable, const VARIANT& value) {
        if (variable.type == type_decimal) variable.flags |= value_flag::detail;  // any number of places
        // The packet refers to the local record, so the conversion writes there. The record still
        // owns what the caller passed in, which is why this function frees it at the end and a
        // caller can't use its value again.
        ot_refpak* const packet = ot_build_simple_refpak(session, &variable, no_index);
        const outcome done = convert.to_variable(value, packet);
        shr_heap_free(session->heap, packet);
        std::string told = is_failure(done) ? "refused" : text(variable);
        ot_free_out_node(session, &variable);
        return told;
    }

    test_values session;
    gate objects;
    // Declared last because it is built from the two members above.
    conversion convert{session, objects};
};

TEST_F(ComponentValues, GoThereAndBack) {
    // The way back picks a type by the value: 50000 needs an unsignedinteger, but 5 fits an
    // integer, and a character returns as its number, 120. Types that variants don't tell apart
    // merge, so longptr becomes longlong and decimal becomes double. VT_DATE holds both day and
    // time: a date gets midnight, and a time gets day zero, 1899-12-30.
    const struct {
        const char* value;
        VARTYPE type;
        const char* back;
    } ways[] = {
        {"integer -5", VT_I2, "integer -5"},
        {"unsignedinteger 50000", VT_UI2, "unsignedinteger 50000"},
        {"unsignedinteger 5", VT_UI2, "integer 5"},
        {"long 70000", VT_I4, "long 70000"},
        {"unsignedlong 3000000000", VT_UI4, "unsignedlong 3000000000"},
        {"longlong 9000000000", VT_I8, "longlong 9000000000"},
        {"longptr 9000000000", VT_I8, "longlong 9000000000"},
        {"byte 200", VT_UI1, "byte 200"},
        {"real 1.5", VT_R4, "real 1.5"},
        {"double 2.25", VT_R8, "double 2.25"},
        {"decimal 12.345", VT_R8, "double 12.345"},
        {"string some text", VT_BSTR, "string some text"},
        {"string ", VT_BSTR, "string "},
        {"boolean true", VT_BOOL, "boolean true"},
        {"character x", VT_UI2, "integer 120"},
        {"date 1850-03-01", VT_DATE, "datetime 1850-03-01 00:00:00"},
        {"time 10:11:12", VT_DATE, "datetime 1899-12-30 10:11:12"},
        {"datetime 2026-12-26 23:59:59", VT_DATE, "datetime 2026-12-26 23:59:59"},
        {"blob bytes", VT_ARRAY | VT_UI1, "blob bytes"},
        {"null string", VT_NULL, "null any"},
    };
    for (const auto& way : ways) {
        value_record value = session.make(way.value);
        variant sent;
        EXPECT_EQ(convert.to_variant(value, sent), outcome::ok) << way.value;
        EXPECT_EQ(sent.vt, way.type) << way.value;
        EXPECT_EQ(text(sent), way.back) << way.value;
        ot_free_out_node(session, &value);
    }
    // Holds only if the variants and the values read back from them were freed too, as the loop
    // frees just the values it made.
    EXPECT_EQ(session.live(), 0u);
}

TEST_F(ComponentValues, BecomeWhatAMemberDeclares) {
    // The misfit decides what happens when the declared type can't hold the value. For 70000 as
    // VT_I2, refused fails with argument_unfit, while passed_on sends the value in its own type,
    // VT_I4. For 2.5 as VT_I4, refused still accepts the loss and sends 2, but passed_on keeps 2.5
    // as VT_R8. A single letter becomes its code for VT_I1, so A gives 65, and A1 is neither a
    // number nor one letter.
    const struct {
        const char* value;
        VARTYPE declared;
        misfit otherwise;
        const char* gives;  // the sent value as text; null when it is refused
        VARTYPE type;
    } ways[] = {
        {"decimal 12345678901234567.89", VT_BSTR, misfit::refused, "12345678901234567.89", VT_BSTR},
        {"decimal 123456789012345.25", VT_CY, misfit::refused, "123456789012345.25", VT_CY},
        {"string 42", VT_I4, misfit::refused, "42", VT_I4},
        {"string 42", VT_UI1, misfit::refused, "42", VT_UI1},
        {"string A1", VT_UI1, misfit::refused, nullptr, VT_UI1},
        {"string A", VT_I1, misfit::refused, "65", VT_I1},
        {"string A1", VT_I1, misfit::refused, nullptr, VT_I1},
        {"decimal 12345678901234567890123456789.123", VT_BSTR, misfit::passed_on,
         "12345678901234567890123456789.123", VT_BSTR},
        {"character x", VT_BSTR, misfit::refused, "x", VT_BSTR},
        {"long 70000", VT_I2, misfit::refused, nullptr, VT_I2},
        {"long 70000", VT_I2, misfit::passed_on, "70000", VT_I4},
        {"double 2.5", VT_I4, misfit::refused, "2", VT_I4},
        {"double 2.5", VT_I4, misfit::passed_on, "2.5", VT_R8},
        {"date 2026-12-26", VT_BSTR, misfit::passed_on, "2026-12-26", VT_DATE},
        {"null long", VT_I4, misfit::refused, nullptr, VT_NULL},
        {"string word", VT_VARIANT, misfit::refused, "word", VT_BSTR},
    };
    for (const auto& way : ways) {
        value_record value = session.make(way.value);
        variant sent, written;
        const outcome done = convert.to_variant(value, way.declared, way.otherwise, sent);
        EXPECT_EQ(done, way.gives ? outcome::ok : outcome::argument_unfit) << way.value;
        if (way.gives) {
            EXPECT_EQ(sent.vt, way.type) << way.value;
            // Turned into text so that one column can hold the expected result for numbers,
            // strings and dates. The type was compared before, since the text no longer shows it.
            EXPECT_EQ(VariantChangeType(&written, &sent, 0, VT_BSTR), S_OK);
            EXPECT_EQ(win::to_utf8(com::view(written.bstrVal)), way.gives);
        }
        ot_free_out_node(session, &value);
    }
}

// The bits stay in the union while the type over them changes, so they are read as the new type.
// Suits types that hold plain numbers: with one that owns a pointer, the variant would later free
// these bits.
variant of_type(VARTYPE type, std::uint64_t bits) {
    variant value(bits);
    value.vt = type;
    return value;
}

TEST_F(ComponentValues, ArriveInATypeThatHoldsThem) {
    variant large(std::uint64_t{18'000'000'000'000'000'000U}), money = of_type(VT_CY, 12'500);
    // A number above the longlong range, about 9.2e18, becomes a decimal, and 7 stays a longlong.
    // VT_CY counts ten-thousandths, so 12500 is 1.25. A date of 2.5 is two and a half days after
    // 1899-12-30, which is noon on 1900-01-01. A fraction just below 1 rounds up to the next
    // midnight, and a day number that is too large is refused.
    const std::pair<variant, const char*> ways[] = {
        {large, "decimal 18000000000000000000"},
        {std::uint64_t{7}, "longlong 7"},
        {money, "double 1.25"},
        {of_type(VT_ERROR, 5), "long 5"},
        {of_type(VT_UINT, 4'000'000'000), "unsignedlong 4000000000"},
        {of_type(VT_INT, 70'000), "long 70000"},
        {variant::of_date(2.5), "datetime 1900-01-01 12:00:00"},
        {variant::of_date(0.9999999999999), "datetime 1899-12-31 00:00:00"},
        {variant::of_date(1e9), "refused"},
        {of_type(VT_RECORD, 0), "refused"},
        {variant(), "null any"},
        {variant(static_cast<IDispatch*>(nullptr)), "null"},
    };
    for (const auto& [value, expected] : ways) EXPECT_EQ(text(value), expected);
}

TEST_F(ComponentValues, ComeBackInTheTypeOfTheVariable) {
    // Here the variable sets the type and the variant has to follow. 70000 is too large for an
    // integer, and a word is no number, so both are refused. Null empties the string but leaves
    // its type. Currency brings its four places into the decimal, 1.2500, and a date variable
    // drops the noon of 2.5.
    const struct {
        const char* variable;
        variant value;
        const char* then;
    } ways[] = {
        {"long 1", 2.0, "long 2"},
        {"integer 1", 70'000, "refused"},
        {"string old", 5, "string 5"},
        {"string old", variant::null(), "null string"},
        {"decimal 1.5", of_type(VT_CY, 12'500), "decimal 1.2500"},
        {"double 1", u"2.5", "double 2.5"},
        {"character a", u"b", "character b"},
        {"date 2000-01-01", variant::of_date(2.5), "date 1900-01-01"},
        {"boolean false", -1, "boolean true"},
        // A single byte is no blob.
        {"blob old", std::uint8_t{7}, "refused"},
        {"long 1", u"word", "refused"},
    };
    for (const auto& way : ways)
        EXPECT_EQ(assigned(session.make(way.variable), way.value), way.then) << way.variable;
    EXPECT_EQ(session.live(), 0u);
}

TEST_F(ComponentValues, ArraysKeepTheirShape) {
    value_record table =
        array_of("long", {"long 1", "long 2", "long 3", "long 4", "long 5", "long 6"}, {{5, 6}, {1, 3}});
    variant sent;
    ASSERT_EQ(convert.to_variant(table, sent), outcome::ok);
    EXPECT_EQ(sent.vt, VT_ARRAY | VT_I4);
    // Index 0 in the first dimension of 2 and 1 in the second is position 0 + 1 * 2 = 2, which
    // holds the third item.
    const std::int32_t third[] = {0, 1};
    std::int32_t item = 0;
    ASSERT_EQ(SafeArrayGetElement(sent.parray, third, &item), S_OK);
    EXPECT_EQ(item, 3);
    // The sent array counts from 0 in both dimensions: 5 to 6 becomes 0 to 1, and 1 to 3 becomes 0
    // to 2.
    EXPECT_EQ(text(sent), "[0 to 1, 0 to 2, long 1, long 2, long 3, long 4, long 5, long 6]");

    // The variable keeps its bounds, and the items for which no value was sent.
    EXPECT_EQ(assigned(table, sent), "[5 to 6, 1 to 3, long 1, long 2, long 3, long 4, long 5, long 6]");
    // The first covers 1 by 2 items of a 2 by 2 variable, at the positions 0 and 2, so these
    // become 0 and the others stay. The second is 3 by 2 and doesn't fit, so it is refused as a
    // whole.
    const SAFEARRAYBOUND less[] = {{1, 0}, {2, 0}}, more[] = {{3, 0}, {2, 0}};
    const auto empty_table = [&](const SAFEARRAYBOUND* bounds) {
        return variant::taken(SafeArrayCreate(VT_I4, 2, bounds));
    };
    // A new array for each use, because assigned frees the one it gets.
    const auto numbers = [&] {
        return array_of("long", {"long 1", "long 2", "long 3", "long 4"}, {{1, 2}, {1, 2}});
    };
    EXPECT_EQ(assigned(numbers(), empty_table(less)), "[1 to 2, 1 to 2, long 0, long 2, long 0, long 4]");
    EXPECT_EQ(assigned(numbers(), empty_table(more)), "refused");
    // An unbounded variable has one dimension, and an array of two can't be assigned to it.
    EXPECT_EQ(assigned(array_of("long", {"long 1"}), empty_table(less)), "refused");

    // An unbounded variable takes on the size of what arrives: one item grows to three, with
    // doubles converted to long, and an empty vector leaves no items.
    variant list = variant::taken(SafeArrayCreateVector(VT_R8, 1, 3));
    EXPECT_EQ(assigned(array_of("long", {"long 1"}), list), "[long 0, long 0, long 0]");
    EXPECT_EQ(
        assigned(array_of("long", {"long 1", "long 2"}), variant::taken(SafeArrayCreateVector(VT_I4, 1, 0))),
        "[]");
    EXPECT_EQ(session.live(), 0u);
}

TEST_F(ComponentValues, ArraysOfAnythingHoldAnything) {
    value_record mixed = array_of("any", {"long 1", "string two", "null string", "blob four"});
    variant sent;
    ASSERT_EQ(convert.to_variant(mixed, sent), outcome::ok);
    // Items of type any travel as variants that carry their own types, which is how a number, a
    // string, a null and a blob fit in one array.
    EXPECT_EQ(sent.vt, VT_ARRAY | VT_VARIANT);
    EXPECT_EQ(text(sent), "[0 to 3, long 1, string two, null any, blob four]");
    ot_free_out_node(session, &mixed);

    // An array isn't sent at all when one of its items doesn't fit.
    value_record numbers = array_of("long", {"long 1", "long 70000"});
    EXPECT_EQ(convert.to_variant(numbers, VT_ARRAY | VT_I2, misfit::refused, sent), outcome::argument_unfit);
    // 70000 now goes through, since an item of type VT_VARIANT can be of the type that suits it.
    // The variant is used again after the failure above.
    EXPECT_EQ(convert.to_variant(numbers, VT_ARRAY | VT_VARIANT, misfit::refused, sent), outcome::ok);
    EXPECT_EQ(text(sent), "[0 to 1, long 1, long 70000]");
    ot_free_out_node(session, &numbers);
    EXPECT_EQ(session.live(), 0u);
}

TEST_F(ComponentValues, ArgumentsComeBackChanged) {
    value_record variable = session.make("string before"), given{};
    objmgr::refer_to(session, &given, &variable, no_index);
    sent_argument argument;
    ASSERT_EQ(argument.take(convert, given, nullptr, misfit::refused), outcome::ok);
    // A plain record that points into the argument, so it is valid while the argument lives and
    // mustn't be cleared here.
    VARIANT passed = argument.passed();
    ASSERT_EQ(passed.vt, VT_BYREF | VT_BSTR);
    // Acts as the component does with a string passed by reference: it frees the old string before
    // it stores its own, and the argument then owns the new one.
    SysFreeString(*passed.pbstrVal);
    *passed.pbstrVal = com::new_bstr(u"after");
    EXPECT_EQ(argument.write_back(convert), outcome::ok);
    EXPECT_EQ(text(variable), "string after");

    // The value before the call needn't fit an output parameter.
    const com::parameter result{u"count", VT_I4, PARAMFLAG_FOUT};
    // PARAMFLAG_FOUT without an input flag means that "before" needn't be converted to VT_I4,
    // which would fail. The argument object is used a second time and takes the new type.
    ASSERT_EQ(argument.take(convert, given, &result, misfit::refused), outcome::ok);
    passed = argument.passed();
    ASSERT_EQ(passed.vt, VT_BYREF | VT_I4);
    *passed.plVal = 12;
    EXPECT_EQ(argument.write_back(convert), outcome::ok);
    // The variable's own type decides again, so the number 12 arrives as text.
    EXPECT_EQ(text(variable), "string 12");
    // The reference and the variable are freed separately, and the reference goes first because it
    // points at the variable.
    rtReferenceArgFree(session, &given);
    ot_free_out_node(session, &variable);
    EXPECT_EQ(session.live(), 0u);
}

TEST_F(ComponentValues, RoutinesChangeVariablesOfComponents) {
    variant word(u"before"), anything(5);
    received_argument first(session), second(session);
    // The opposite direction: the component lends its variable, and the routine gets a reference
    // that it can assign to. This one points at the string inside the variant, so its type is
    // fixed, while the second points at a whole variant and may change type, here from a number to
    // a date.
    ASSERT_EQ(first.take(convert, com::variant_to(VT_BSTR, &word.bstrVal)), outcome::ok);
    ASSERT_EQ(second.take(convert, com::variant_to(VT_VARIANT, static_cast<VARIANT*>(&anything))),
              outcome::ok);
    ot_assign_ref_string(session, first.pass().pointer<ot_refpak>(), ob_dup_string(session, u"after"), 0);
    value_record date = session.make("date 1900-01-01");
    ot_assign_ref_any(session, second.pass().pointer<ot_refpak>(), &date, type_any);
    // Carries the assigned value over to the component's variable. The date comes back as a
    // datetime, as VT_DATE doesn't tell the two apart.
    EXPECT_EQ(first.write_back(convert), outcome::ok);
    EXPECT_EQ(second.write_back(convert), outcome::ok);
    EXPECT_EQ(text(word), "string after");
    EXPECT_EQ(text(anything), "datetime 1900-01-01 00:00:00");
}

TEST(ComponentObjects, ComeBackAsThemselves) {
    object_session session;
    gate objects;
    const conversion convert(session, objects);
    session.warm_up();
    OB_OBJECT_LOCAL* const object = session.make();
    value_record variable{0, value_word::heap | value_flag::null, session.node};
    // Makes the variable the object's one holder, which the counts below start from.
    ot_assign_lvalue_obinst(session, &variable, object, 0);
    {
        variant sent;
        own_value back(session);
        ASSERT_EQ(convert.to_variant(variable, sent), outcome::ok);
        ASSERT_EQ(convert.to_value(sent, back), outcome::ok);
        EXPECT_EQ(back.record().pointer<OB_OBJECT>(), object);
        // The variable and back hold the object. What the component got in its place adds nothing.
        EXPECT_EQ(object->holder_count(), 2u);

        variant list = variant::taken(SafeArrayCreateVector(VT_DISPATCH, 0, 2));
        const std::int32_t last = 1;
        // The array takes its own reference, so sent keeps the one it has. The first item stays
        // null.
        ASSERT_EQ(SafeArrayPutElement(list.parray, &last, sent.pdispVal), S_OK);
        ASSERT_EQ(convert.to_value(list, back), outcome::ok);
        EXPECT_EQ(array_item(back.record().pointer<ob_array>(), 1)->pointer<OB_OBJECT>(), object);
    }
    // The block has ended what was sent and read back, including the array that replaced the
    // object in back, so the variable is the one holder again.
    EXPECT_EQ(object->holder_count(), 1u);
    variant sent;
    objects.is_open = false;
    EXPECT_EQ(convert.to_variant(variable, sent), outcome::value_unsupported);
    ot_free_out_node(session, &variable);
    EXPECT_EQ(session.objects(), 0u);
    EXPECT_EQ(session.left_over(), 0u);
}

}  // namespace
