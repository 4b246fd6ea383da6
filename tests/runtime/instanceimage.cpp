#include <thread>

#include "classbuilder.h"
#include "objmgr/arrays.h"
#include "objmgr/objects.h"
#include "shr/decimal.h"
#include "values/arrays.h"

namespace {

class InstanceImage : public testing::Test {
  protected:
    COB_THIS* session() const { return program.session(); }

    static ob_class_entry* record(COB_THIS* session, ob_group* group) {
        return ob_get_class_entry(session, &group,
                                  class_of(ob_class_reference(session, group->id, group->name())));
    }
    ob_class_entry* record(ob_group* group) const { return record(session(), group); }

    // Returns the texts in an object's fields, each with a "|" behind it, and arrays in brackets.
    static std::string texts(COB_THIS* session, OB_OBJECT* object) {
        std::string all;
        for (std::uint32_t i = 0; i < ob_get_no_fields(session, object); ++i) {
            value_record value;
            EXPECT_EQ(object->getField(i, &value), status::ok);
            if (value.type != type_string) continue;
            if (value.is_array()) {
                auto* array = value.pointer<ob_array>();
                all += "[";
                for (std::uint32_t item = 0; item < array->size(); ++item)
                    all += text(*array_item(array, item)) + ";";
                all += "]";
            } else {
                all += text(value);
            }
            all += "|";
        }
        return all;
    }
    static std::string text(const value_record& value) {
        EXPECT_EQ(value.kind(), storage_kind::heap);
        std::u16string_view text = value.pointer<char16_t>();
        return {text.begin(), text.end()};
    }
    static std::string texts_of_new_object(COB_THIS* session, const char16_t* group) {
        std::uint16_t id = ob_group_reference(session, nullptr, group, 16522);
        OB_OBJECT* object = ob_create_obinst(session, ob_class_reference(session, id, group));
        if (!object) return "none";
        std::string all = texts(session, object);
        object->end_unheld(1);
        return all;
    }

    class_program program;
};

constexpr char base_text[] =
    "class w_base < window\n"
    "  field name string = \"base\"\n"
    "  field lines string[]\n"
    "  field size long = 5\n";

TEST_F(InstanceImage, HasInheritedFieldsFirst) {
    ob_group* base = program.add(u"w_base.win", base_text);
    ob_group* derived = program.add(u"w_derived.win",
                                    "class w_derived < w_base\n"
                                    "  field name string = \"derived\"\n"
                                    "  field more long = 6\n");
    const ob_class_entry* image = record(derived);
    ASSERT_EQ(image->ext->image_length, 7);
    EXPECT_EQ(image->ext->first_user_field, 3);
    EXPECT_EQ(image->instance_image[5].as_long(), 5);
    EXPECT_EQ(image->instance_image[6].as_long(), 6);
    EXPECT_EQ(record(base)->ext->image_length, 6);
    EXPECT_EQ(texts_of_new_object(session(), u"w_base"), "|base|[]|");
    EXPECT_EQ(texts_of_new_object(session(), u"w_derived"), "|derived|[]|");

    ob_group* system = session()->system_typedef_group;
    const ob_class_entry* window = ob_get_class_entry(session(), &system, 16522);
    EXPECT_EQ(window->ext->first_user_field, window->ext->image_length);
}

TEST_F(InstanceImage, TakesTheConstantsOfTheLastOne) {
    program.add(u"w_base.win", base_text);
    ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n");
    std::uint32_t used = derived->pool->used;
    ob_class_id main = class_of(program.handle(derived));
    for (int i = 0; i < 3; ++i) EXPECT_EQ(ob_build_instance_image(session(), derived, main), 0u);
    EXPECT_EQ(derived->pool->used, used);

    // A session that reads the group finds these constants in it, and adds none.
    test_session reader(program.system.path());
    program.set_libraries(reader);
    std::uint16_t id = ob_group_reference(reader, nullptr, u"w_derived", 16522);
    ob_group* read = find_group(reader, id);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->pool->used, used);
    EXPECT_EQ(texts_of_new_object(reader, u"w_derived"), "|base|[]|");
}

// The session that loaded the group and built the image ends first.
TEST_F(InstanceImage, OutlivesTheSessionThatBuiltIt) {
    program.add(u"w_base.win", base_text);
    program.add(u"w_derived.win", "class w_derived < w_base\n");
    test_session second(program.system.path());
    {
        test_session first(program.system.path());
        program.set_libraries(first);
        EXPECT_EQ(texts_of_new_object(first, u"w_derived"), "|base|[]|");
        program.set_libraries(second);
        EXPECT_TRUE(find_group(second, ob_group_reference(second, nullptr, u"w_derived", 16522)));
    }
    EXPECT_EQ(texts_of_new_object(second, u"w_derived"), "|base|[]|");
}

TEST_F(InstanceImage, FollowsAnAncestorThatChanged) {
    ob_group* base = program.add(u"w_base.win", base_text);
    program.add(u"w_derived.win", "class w_derived < w_base\n  field own string = \"own\"\n");
    ob_class_id main = class_of(program.handle(base));
    std::uint32_t instance_variable, status;
    ob_type_field_decl(session(), base, main, u"added", value_word::heap, 0, type_string, nullptr,
                       &instance_variable, &status);
    base->modified = base->built + 5;
    program.store(base);
    ob_clear_unlocked_groups(session());

    test_session reader(program.system.path());
    program.set_libraries(reader);
    EXPECT_EQ(texts_of_new_object(reader, u"w_derived"), "|base|[]||own|");
}

TEST_F(InstanceImage, HoldsArraysWithTheirBounds) {
    ob_group* base = program.add(u"w_base.win", "class w_base < window\n");
    ob_class_id main = class_of(program.handle(base));
    const struct {
        std::uint16_t dims, flags;
        ob_array_bound bounds[2];
    } two_by_two{0x4002, value_word::heap, {{1, 2}, {0, 1}}};
    std::uint32_t instance_variable, status;
    ob_index entry =
        ob_type_field_decl(session(), base, main, u"table", value_word::array, 0, type_string,
                           reinterpret_cast<const ob_arraydef*>(&two_by_two), &instance_variable, &status);
    EXPECT_EQ(ob_build_instance_image(session(), base, main), 0u);
    EXPECT_EQ(texts_of_new_object(session(), u"w_base"), "|[;;;;]|");

    // The array field begins with two items.
    ob_array* array = ot_array_create_unbounded(session(), class_handle(no_index, type_string), 0);
    for (const char16_t* text : {u"a", u"b"})
        ob_dynarray_index(session(), array->elements(), array->size(), 1)
            ->set_pointer(ob_dup_string(session(), text));
    ob_get_field_init_value(session(), base, main, entry)->set_pointer(array);
    EXPECT_EQ(ob_convert_fields_to_const(session(), base, main), 1u);
    EXPECT_EQ(ob_build_instance_image(session(), base, main), 0u);
    program.store(base);
    EXPECT_EQ(texts_of_new_object(session(), u"w_base"), "|[a;b;]|");

    ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n");
    std::uint32_t used = derived->pool->used;
    EXPECT_EQ(ob_build_instance_image(session(), derived, class_of(program.handle(derived))), 0u);
    EXPECT_EQ(derived->pool->used, used);
    EXPECT_EQ(texts_of_new_object(session(), u"w_derived"), "|[a;b;]|");
}

using InstanceImageThreads = InstanceImage;

TEST_F(InstanceImageThreads, ShareOneImage) {
    program.add(u"w_base.win", base_text);
    program.add(u"w_derived.win", "class w_derived < w_base\n  field own string = \"own\"\n");
    ob_clear_unlocked_groups(session());
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([this] {
            test_session own(program.system.path());
            program.set_libraries(own);
            own->development_env = 0;
            for (int round = 0; round < 5; ++round) {
                EXPECT_EQ(texts_of_new_object(own, u"w_derived"), "|base|[]|own|");
                ob_group* group = find_group(own, ob_group_reference(own, nullptr, u"w_derived", 16522));
                ob_class_id class_id = class_of(ob_class_reference(own, group->id, u"w_derived"));
                ob_field_reference found;
                EXPECT_EQ(ob_type_field_ref(own, &group, &class_id, u"own", nullptr, 0, &found), 6);
            }
        });
    for (std::thread& thread : threads) thread.join();
}

}  // namespace
