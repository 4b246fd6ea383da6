// Definitions of types and classes, as native components read them.
#include "../../runtime/reflect/cardinality.h"
#include "../../runtime/reflect/types.h"
#include "classbuilder.h"
#include "interopstring.h"
#include "reflect/reflection.h"

namespace {

struct Definitions : testing::Test {
    using type_definition = slots::counted<OVITypeDef>;

    type_definition define(ob_class_hndl handle) {
        return type_definition(
            reflection::define_type(answering.get(), {group_of(handle), class_of(handle)}));
    }
    type_definition define(simple_type type) {
        return define(class_handle(program.session()->system_typedef_group_id, type));
    }

    // Returns the text that a member function gives, or "none" when there is none.
    template <typename Object>
    std::string text(Object* object, OVRESULT (Object::*question)(OVIString**)) {
        OVIString* given = nullptr;
        const char16_t* text = nullptr;
        if (OVRESULT result = (object->*question)(&given))
            return result == reflection::not_found ? "none" : "?";
        given->GetString(&text);
        std::u16string wide(text ? text : u"null");
        given->Release();
        return {wide.begin(), wide.end()};
    }
    std::string describe(const type_definition& type) {
        std::string all =
            text(type.get(), &OVITypeDef::GetName) + " " + text(type.get(), &OVITypeDef::GetDataTypeOf);
        for (auto question : {&OVITypeDef::GetCategory, &OVITypeDef::GetIsVariableLength,
                              &OVITypeDef::GetIsSystemType, &OVITypeDef::GetIsVisualType}) {
            std::uint32_t answer = 9;
            (type.get()->*question)(&answer);
            all += " " + std::to_string(answer);
        }
        return all;
    }

    ~Definitions() override { ob_free_reflection_sessions(program.session()); }

    class_program program;
    reflection_session answering = OVSession::of(program.session());
};

TEST_F(Definitions, OfTypesTellWhatTheyAre) {
    EXPECT_EQ(describe(define(type_string)), "string string 0 1 0 0");
    EXPECT_EQ(describe(define(type_long)), "long long 0 0 0 0");
    EXPECT_EQ(describe(define(no_class_handle | no_index)), "null [No Type] 0 0 0 0");
    ob_group* group =
        program.add(u"w_main.win", "enum colour\n  item 3 red\n  item 5 green\nclass w_main < window\n");
    type_definition colour = define(program.handle(group, u"colour"));
    EXPECT_EQ(describe(colour), "w_main`colour colour 1 0 0 0");

    void* found = nullptr;
    EXPECT_EQ(colour->QueryInterface(OVIID_OVISimpleTypeDef, &found), 0);
    EXPECT_EQ(colour->QueryInterface(OVIID_OVIUnknown, &found), 0);
    ASSERT_EQ(colour->QueryInterface(OVIID_OVIEnumerationDef, &found), 1);
    auto* items = static_cast<OVIEnumerationDef*>(found);
    std::uint32_t count = 0, value = 0;
    EXPECT_EQ(items->EnumUpperBound(&count), 0);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(items->GetItemValue(1, &value), 0);
    EXPECT_EQ(value, 3u);
    EXPECT_EQ(items->GetItemValue(0, &value), reflection::no_items);
    EXPECT_EQ(items->GetItemValue(3, &value), reflection::no_items);
}

TEST_F(Definitions, LockTheirGroupWhileSeveralHoldThem) {
    ob_group* group = program.add(u"w_main.win", "enum colour\n  item 3 red\nclass w_main < window\n");
    type_definition colour = define(program.handle(group, u"colour"));
    EXPECT_FALSE(ob_is_group_locked(program.session(), group->id));
    {
        type_definition second(colour.get());
        EXPECT_TRUE(ob_is_group_locked(program.session(), group->id));
    }
    EXPECT_FALSE(ob_is_group_locked(program.session(), group->id));

    // A write lock that the group had before stays.
    ob_lock_group(program.session(), group->id, 1);
    type_definition(colour.get());
    EXPECT_TRUE(ob_is_group_write_locked(program.session(), group->id));
    ob_unlock_group(program.session(), group->id);
}

TEST_F(Definitions, OutliveTheRunThatTheyTellOf) {
    type_definition text = define(type_string);
    type_definition second(text.get());
    ob_free_reflection_sessions(program.session());
    EXPECT_EQ(this->text(text.get(), &OVITypeDef::GetName), "none");
    EXPECT_EQ(this->text(text.get(), &OVITypeDef::GetLibraryName), "none");
    EXPECT_FALSE(define(type_string));
    answering = OVSession::of(program.session());
    EXPECT_EQ(describe(define(type_string)), "string string 0 1 0 0");
    ob_free_reflection_sessions(program.session());
}

TEST_F(Definitions, OfBounds) {
    auto make = [&](ov_cardinality cardinality, const std::vector<ov_bounds>& bounds) {
        return slots::counted(
            slots::make<OVVariableCardinalityDefLocal>(answering.get(), no_index, cardinality, bounds));
    };
    std::int32_t bound = 0;
    auto bounded = make(OV_BOUNDED_ARRAY, {{1, 3}, {0, 9}});
    EXPECT_EQ(bounded->GetUpperBound(2, &bound), 0);
    EXPECT_EQ(bound, 9);
    for (std::int32_t outside : {0, 3, -1, INT32_MIN})
        EXPECT_EQ(bounded->GetLowerBound(outside, &bound), reflection::not_found);
    EXPECT_EQ(bounded->bounds_at(2), nullptr);

    auto unbounded = make(OV_UNBOUNDED_ARRAY, {});
    EXPECT_EQ(unbounded->GetLowerBound(1, &bound), reflection::not_found);
    OVArrayBoundsLocal* only = unbounded->bounds_at(0);
    only->setLowerbound(5);
    EXPECT_EQ(unbounded->bounds_at(1), only);
    EXPECT_EQ(unbounded->GetLowerBound(1, &bound), 0);
    EXPECT_EQ(bound, 0);
    EXPECT_EQ(make(OV_SCALAR, {})->bounds_at(0), nullptr);
    ob_free_reflection_sessions(program.session());
}

}  // namespace
