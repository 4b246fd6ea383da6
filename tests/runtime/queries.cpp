#include "devtools/queries.h"

#include "classbuilder.h"
#include "objmgr/objects.h"
#include "objmgr/slots.h"
#include "reflect/levelobject.h"
#include "systemtypes/windows.h"

namespace {

std::string narrow(const char16_t* text) {
    std::u16string_view wide(text ? text : u"null");
    return {wide.begin(), wide.end()};
}

struct Queries : testing::Test {
    // Lists the object's fields as "number name=value".
    std::string fields_of(OB_OBJECT* object, bool only_numbered) {
        std::uint32_t count;
        shr::heap_owner infos(program.session()->heap,
                              ob_get_obinst_field_info(program.session(), object, &count, only_numbered));
        std::string text;
        for (const OB_VARINFO& info : std::span(infos.get(), count)) {
            if (info.group_id != group->id) ADD_FAILURE() << narrow(info.name);
            text += (text.empty() ? "" : ", ") + std::to_string(info.index) + " " + narrow(info.name);
            if (info.item_name) text += "=" + narrow(info.item_name);
            if (info.declared_type == type_long) text += "=" + std::to_string(info.value.as_long());
            EXPECT_EQ(info.place, info.index == no_index ? nullptr : object->fields + info.index);
        }
        return text;
    }

    class_program program;
    ob_group* group = program.add(u"w_main.win",
                                  "enum colour\n  item 3 red\n  item 5 green\n"
                                  "class w_main < window\n"
                                  "  field count long = 7\n"
                                  "  field shade colour\n");
};

TEST_F(Queries, FieldsOfAnObjectHaveItsValues) {
    OB_OBJECT* object = ob_create_obinst(program.session(), program.handle(group));
    ASSERT_TRUE(object);
    EXPECT_EQ(ob_get_obinst_class_hndl(program.session(), object), program.handle(group));
    EXPECT_EQ(narrow(ob_get_obinst_class_name(program.session(), object)), "w_main");
    ob_set_long_field(program.session(), object, 3, 8);
    value_record green{5, value_word::inline16 | value_flag::enumerated, type_int};
    ob_set_field(program.session(), object, 4, &green);
    EXPECT_EQ(fields_of(object, true), "0 handle, 1 visible, 2 title, 3 count=8, 4 shade=green");
    EXPECT_EQ(fields_of(object, false), fields_of(object, true));
    ob_destroy_obinst(program.session(), object);
}

TEST_F(Queries, EnumerationsAndClassesOfALibrary) {
    COB_THIS* session = program.session();
    std::uint32_t count;
    shr::heap_owner items(session->heap, ob_get_enum_info(session, program.handle(group, u"colour"), &count));
    ASSERT_EQ(count, 2u);
    EXPECT_EQ(narrow(items.get()[0].name) + narrow(items.get()[1].name), "greenred");
    EXPECT_EQ(items.get()[0].value, 5);
    EXPECT_EQ(ob_get_enum_info(session, program.handle(group), &count), nullptr);
    EXPECT_EQ(ob_get_enum_info(session, no_class_handle, &count), nullptr);

    std::uint16_t group_id;
    constexpr std::uint16_t window = system_type::window::id;
    EXPECT_EQ(ob_global_reference_in_lib(session, u"w_main", program.library.path(), &group_id, window),
              program.handle(group));
    EXPECT_EQ(group_id, group->id);
    EXPECT_EQ(ob_global_reference_in_lib(session, u"w_none", program.library.path(), &group_id, window),
              no_class_handle);
}

TEST_F(Queries, ArraysTellTheirBounds) {
    COB_THIS* session = program.session();
    constexpr std::uint32_t longs = class_handle(no_index, type_long);
    const ob_array_bound bounds[] = {{1, 3}, {-2, 9}};
    value_record value{0, value_word::array, type_long};
    value.set_pointer(ob_narray_create_static(session, 0, 36, longs, sizeof(value_record), 2, bounds,
                                              value_word::inline32, 0, 1, nullptr));
    shr::heap_owner info(session->heap, ob_get_array_info(session, &value));
    ASSERT_TRUE(info);
    ASSERT_EQ(info->dimension_count, 2u);
    EXPECT_EQ(info->dimensions[1].lower, -2);
    EXPECT_EQ(info->dimensions[1].upper, 9);
    ob_free_array(session, value.pointer<ob_array>());
    value.flags = value_word::inline32;
    EXPECT_EQ(ob_get_array_info(session, &value), nullptr);
}

}  // namespace
