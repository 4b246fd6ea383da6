#include "objmgr/fields.h"

#include "classbuilder.h"
#include "objmgr/objects.h"
#include "values/convert.h"

namespace {

std::string narrow(const char16_t* text) {
    return text ? std::string(text, text + std::char_traits<char16_t>::length(text)) : "null";
}

class Fields : public testing::Test {
  protected:
    COB_THIS* session() const { return program.session(); }
    static ob_class_id main_class(const ob_group* group, COB_THIS* in) {
        return class_of(ob_class_reference(in, group->id, group->name()));
    }
    ob_class_id main_class(const ob_group* group) const { return main_class(group, session()); }

    ob_index declare(ob_group* group, const char16_t* name, std::uint16_t type, std::uint16_t attributes = 0,
                     std::uint16_t flags = 0) {
        flags |= ot_flags_for_type(session(), class_handle(group->id, type)) | value_flag::declared;
        return ob_type_field_decl(session(), group, main_class(group), name, flags, attributes, type, nullptr,
                                  &is_instance_variable, &status);
    }

    ob_index find(ob_group* group, const char16_t* name, ob_group* from = nullptr,
                  ob_class_id from_class = 0) {
        ob_class_id class_id = main_class(group);
        return ob_type_field_ref(session(), &group, &class_id, name, from, from_class, &reference);
    }

    // Lists the fields as "name type=value", and behind a "-" the last group that declares the field.
    std::string list(ob_group* group, bool instance = false) {
        std::uint32_t count;
        shr::heap_owner infos(session()->heap, ob_get_type_field_info(session(), group, main_class(group),
                                                                      &count, &status, instance));
        std::string text;
        for (std::uint32_t i = 0; i < count; ++i) {
            const ob_field_info& info = infos.get()[i];
            text += text.empty() ? "" : ", ";
            text += narrow(info.name) + " " + narrow(ot_get_class_name(session(), group, info.initial.type));
            if (info.initial.type == type_string) text += "=" + narrow(info.initial.pointer<char16_t>());
            if (info.initial.type == type_long) text += "=" + std::to_string(info.initial.as_long());
            if (info.declaring_group != session()->system_typedef_group_id)
                text += " - " + narrow(ob_get_group_name(session(), info.declaring_group));
        }
        return text;
    }

    class_program program;
    ob_field_reference reference;
    std::uint32_t is_instance_variable = 0, status = 0;
};

constexpr char inherited[] = "handle unsignedlong, visible boolean, title string=null, ";

TEST_F(Fields, AreNumberedFromTheRootDown) {
    ob_group* base = program.add(u"w_base.win", "class w_base < window\n  field a long\n");
    declare(base, u"fixed", type_long, field_attribute::constant);
    declare(base, u"b", type_long);
    ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n  field c long\n");

    EXPECT_EQ(find(derived, u"a"), 3);
    EXPECT_EQ(find(derived, u"b"), 4);
    EXPECT_EQ(reference.levels, 1u);
    EXPECT_EQ(find(derived, u"c"), 5);
    EXPECT_EQ(find(derived, u"none"), no_index);
    EXPECT_EQ(reference.status, 0u);

    // When the ancestor changes, the descendant's fields get new numbers, and its instances the new size.
    ob_type_field_delete(session(), base, main_class(base), u"a");
    EXPECT_EQ(find(derived, u"c"), 4);
    EXPECT_EQ(ob_build_instance_image(session(), derived, main_class(derived)), 0u);
    ob_group* holder = derived;
    EXPECT_EQ(ob_get_class_entry(session(), &holder, main_class(derived))->ext->image_length, 5);
    declare(base, u"a", type_string);
    EXPECT_EQ(find(derived, u"c"), 5);

    std::uint16_t type, number;
    EXPECT_EQ(ob_type_field_search(session(), derived, main_class(derived), u"c", &type, &number), 0);
    EXPECT_EQ(number, 5);
    EXPECT_EQ(ob_type_field_search(session(), derived, main_class(derived), u"b", &type, &number), no_index);
    EXPECT_EQ(ob_type_field_rename(session(), derived, main_class(derived), u"c", u"d"), 1u);
    EXPECT_EQ(find(derived, u"c"), no_index);
    EXPECT_EQ(find(derived, u"d"), 5);
}

TEST_F(Fields, OfAncestorsGetOtherValues) {
    ob_group* base = program.add(u"w_base.win",
                                 "class w_base < window\n"
                                 "  field name string = \"base\"\n"
                                 "  field size long = 5\n"
                                 "  field items string[]\n");
    ob_group* derived = program.add(u"w_derived.win",
                                    "class w_derived < w_base\n"
                                    "  field name string = \"derived\"\n"
                                    "  field more long = 6\n");
    EXPECT_EQ(list(base), std::string(inherited) +
                              "name string=base - w_base, size long=5 - w_base, items string=null - w_base");
    EXPECT_EQ(list(derived), std::string(inherited) +
                                 "name string=derived - w_derived, size long=5 - w_base, "
                                 "items string=null - w_base, more long=6 - w_derived");
    EXPECT_EQ(find(derived, u"name"), 3);
    EXPECT_EQ(find(derived, u"more"), 6);

    EXPECT_EQ(declare(derived, u"size", type_string), no_index) << "another type";
    EXPECT_EQ(declare(derived, u"items", type_string), no_index) << "no array";
    EXPECT_EQ(declare(derived, u"size", type_long, 0, field_flag::instance_variable), no_index);
    EXPECT_EQ(is_instance_variable, 1u);
    EXPECT_EQ(declare(derived, u"more", type_long), no_index) << "the class has it already";
    EXPECT_EQ(status, 0u);
}

TEST_F(Fields, AreVisibleToThoseWhoMayUseThem) {
    ob_group* base = program.add(u"w_base.win",
                                 "class w_base < window\n"
                                 "class w_base`cb_ok < commandbutton\n");
    const char16_t* names[] = {u"public", u"private", u"protected", u"system"};
    for (std::uint16_t access = 0; access < 4; ++access)
        declare(base, names[access], type_long, 0, static_cast<std::uint16_t>(access << 14));
    program.store(base);
    ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n");

    auto visible = [&](ob_group* looked_up, ob_group* from, ob_class_id from_class) {
        std::string seen;
        for (const char16_t* name : names) {
            bool found = find(looked_up, name, from, from_class) != no_index;
            EXPECT_EQ(reference.status, found ? 0u : 3u);
            if (found) seen += narrow(name) + " ";
        }
        return seen;
    };
    const std::string all = "public private protected system ";
    EXPECT_EQ(visible(derived, nullptr, 0), all);
    EXPECT_EQ(visible(base, base, main_class(base)), all);
    EXPECT_EQ(visible(base, base, class_of(program.handle(base, u"cb_ok"))), all) << "from a nested class";
    EXPECT_EQ(visible(derived, derived, main_class(derived)), "public protected ");
    EXPECT_EQ(visible(base, derived, main_class(derived)), "public ");
    EXPECT_EQ(ob_is_class_member_accessable(session(), access_system, from_descendant, 1, 1), 1u);
}

TEST_F(Fields, OfNestedClassesHaveTheTypeThatTheDescendantKnows) {
    program.add(u"w_base.win",
                "class w_base < window\n"
                "class w_base`cb_ok < commandbutton\n");
    ob_group* derived = program.add(u"w_derived.win",
                                    "class w_derived < w_base\n"
                                    "class w_derived`cb_more < commandbutton\n");
    EXPECT_EQ(list(derived), std::string(inherited) + "cb_ok cb_ok - w_base, cb_more cb_more - w_derived");
    ASSERT_EQ(find(derived, u"cb_ok"), 3);
    EXPECT_EQ(reference.type, class_of(program.handle(derived, u"cb_ok")));
    EXPECT_EQ(reference.initial->flags & value_flag::detail, 0)
        << "an object, made by whoever opens the window";
}

TEST_F(Fields, MayBeReadAndWrittenByFunctions) {
    ob_group* group = program.add(u"w_main.win", "class w_main < window\n");
    ob_class_id main = main_class(group);
    ob_index entry = declare(group, u"state", type_long, field_attribute::indirect);
    std::uint32_t setter = ob_add_const_data(session(), group->types->name_pool, u"set", conpool_text, 1, 8);
    const ob_indattr_item functions[] = {{setter, 0, 3, 4, 0}, {no_offset, 0, 0, 0, 0}};
    ASSERT_NE(ob_field_decl_indattr_funcs(session(), group, main, entry, functions, 2), no_offset);
    program.store(group);

    std::uint32_t count;
    shr::heap_owner infos(session()->heap,
                          ob_get_type_field_info(session(), group, main, &count, &status, 0));
    ASSERT_EQ(count, 4u);
    const ob_field_info& info = infos.get()[3];
    EXPECT_EQ(info.flags, field_is_indirect | field_can_be_written);
    EXPECT_EQ(narrow(info.functions[0]), "set");
    EXPECT_EQ(list(group, true), std::string(inherited).substr(0, sizeof inherited - 3));
}

TEST_F(Fields, OfTheInstanceVariablesGoTogether) {
    ob_group* group = program.add(u"w_main.win", "class w_main < window\n  field a long\n");
    ob_class_id main = main_class(group);
    ob_index entry =
        declare(group, u"b", type_string, 0, field_flag::instance_variable | access_private << 14);
    value_record* value = ob_get_field_init_value(session(), group, main, entry);
    value->set_pointer(ob_dup_string(session(), u"text"));
    EXPECT_EQ(ob_convert_fields_to_const(session(), group, main), 1u);
    EXPECT_EQ(value->kind(), storage_kind::constant);
    EXPECT_EQ(value->flags >> field_flag::access_shift, access_private);
    EXPECT_EQ(find(group, u"b"), 4);
    ob_type_field_clear_instvars(session(), group, main);
    EXPECT_EQ(find(group, u"b"), no_index);
    EXPECT_EQ(find(group, u"a"), 3);
}

TEST_F(Fields, OfControlsTellTheirWindow) {
    ob_group* window = program.add(u"w_main.win", "class w_main < window\n  field a long\n");
    ob_group* plain = program.add(u"n_main.udo", "class n_main < nonvisualobject\n  field a long\n");
    auto tells = [&](ob_group* group, ob_class_id class_id, std::uint32_t field) {
        return ob_field_requires_update_notification(session(), group, class_id, field);
    };
    EXPECT_EQ(tells(window, main_class(window), 2), 1u);
    EXPECT_EQ(tells(window, main_class(window), 3), 0u) << "a field of the program";
    EXPECT_EQ(tells(plain, main_class(plain), 0), 0u);
    EXPECT_EQ(tells(window, no_class, 0), 0u);
}

}  // namespace
