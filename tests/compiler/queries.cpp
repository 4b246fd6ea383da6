// What development tools and debuggers ask about classes and variables.
#include "devtools/queries.h"

#include "entryprogram.h"
#include "objmgr/objects.h"
#include "systemtypes/windows.h"

namespace {

std::string narrow(const char16_t* text) { return text ? win::to_utf8(text) : "none"; }

class Queries : public entry_program {
  protected:
    Queries() {
        put(u"desk.sra",
            "global type desk from application\nend type\ntype prototypes\n"
            "function double root (double x) library \"libm.so.6\" alias \"sqrt\"\nend prototypes\n"
            "global long limit = 4\n");
        put(u"item.sru",
            "global type item from nonvisualobject\nlong count = 3\nstring names[1 to 4, 0 to 2]\n"
            "colour shade = blue\nitem next\nevent changed (long by)\nend type\n"
            "type colour from enumeration\nred, green\nblue = 7\nend type\n"
            "shared long sales = 9\nshared item best\n");
        put(u"heir.sru",
            "global type heir from item\nend type\nevent changed\nend event\n"
            "public function string tell (readonly long a, ref item b[]) throws runtimeerror\n"
            "return \"\"\nend function\n");
        put(u"twice.srf", "global function long twice (long a)\nreturn a * 2\nend function\n");
        ob_set_default_appl(session, library(), u"desk");
        for (const char16_t* each : {u"desk.apl", u"item.udo", u"heir.udo", u"twice.fun"})
            EXPECT_EQ(ob_compile_lib_entry_3_pass(session, library(), each), compiled) << program.messages();
    }
    ob_class_hndl find(const char16_t* name, ob_class_id kind = system_type::kernobject::id) {
        std::uint16_t group_id;
        return ob_global_reference_of_class(session, name, &group_id, kind);
    }

    // Asks for records, and returns their names.
    template <typename Query, typename... Given>
    std::string names(Query query, Given... given) {
        std::uint32_t count = 0;
        const shr::heap_owner found(session->heap, query(session, given..., &count));
        std::string all;
        for (std::uint32_t i = 0; i < count; ++i) all += narrow(found.get()[i].name) + " ";
        return all;
    }
    // Returns the fields of a class with the values of new objects, or with the bounds of arrays.
    std::string fields(ob_class_hndl handle) {
        std::uint32_t count;
        const shr::heap_owner found(session->heap, ob_get_class_field_info(session, handle, &count));
        std::string all;
        for (const OB_VARINFO& each : std::span(found.get(), count)) {
            const shr::heap_owner bounds(session->heap,
                                         ob_get_array_bounds_string_from_field_info(session, &each));
            all += narrow(each.name);
            if (bounds) all += narrow(bounds.get());
            if (each.item_name) all += "=" + narrow(each.item_name);
            if (each.declared_type == type_long) all += "=" + std::to_string(each.value.as_long());
            all += " ";
        }
        return all;
    }
    // Returns the declaration of a function or event, with the modes of its arguments as numbers.
    std::string routine(ob_class_hndl handle, std::u16string_view wanted) {
        const char16_t* name = u"";
        std::uint16_t slot = 0, group_id;
        for (; name && name != wanted; ++slot) ob_get_proto_name_info(session, handle, slot, &name);
        ob_proto_info info;
        const shr::heap_owner arguments(session->heap, ob_get_proto_info(session, handle, --slot, &info));
        std::string all = narrow(info.return_type) + " " + narrow(info.name);
        for (const OB_ARGINFO& each : std::span(arguments.get(), info.argument_count))
            all += ", " + std::to_string(each.mode) + " " + narrow(each.type) + " " + narrow(each.name) +
                   (each.is_array ? "[]" : "");
        const std::uint16_t* thrown;
        std::uint32_t count;
        ob_get_proto_throws_info(session, handle, slot, &thrown, &count, &group_id);
        for (const std::uint16_t each : std::span(thrown, count))
            all += " throws " + narrow(ot_get_class_name(session, find_group(session, group_id), each));
        return all + ": " + narrow(ob_get_method_signature(session, handle, slot));
    }
};

TEST_F(Queries, AreAnswered) {
    const ob_class_hndl item = find(u"item"), heir = find(u"heir");
    std::uint32_t count;
    const std::pair<std::string, const char*> answers[] = {
        {fields(item), "proxyname count=3 names[4, 0 TO 2] shade=blue next "},
        {names(ob_get_instance_field_info, heir), "count names shade next "},
        {names(ob_get_shared_var_info, group_of(item), 1, 0), "sales best "},
        {names(ob_get_shared_vars_of_class, item, 1, 0, type_long), "sales "},
        {names(ob_get_shared_var_info, group_of(find(u"desk")), 0, 1),
         "limit message error sqlca sqlda sqlsa "},
        {names(ob_get_class_event_info, item), "create destroy constructor destructor changed "},
        {names(ob_get_enums_within_group, group_of(item)), "colour "},
        {names(ob_get_classes_within_group, group_of(item), system_type::nonvisualobject::id), "item "},
        {routine(heir, u"tell"), "string tell, 3 long a, 1 item b[] throws runtimeerror: SXLRCitem.[]"},
        {routine(heir, u"classname"), "string classname: S"},
        {narrow(*shr::heap_owner(session->heap, ob_get_dll_func_names(session, &count)).get()), "root"},
        {narrow(shr::heap_owner(session->heap, ob_named_global_var_info(session, u"limit"))->name), "limit"},
    };
    for (const auto& [told, expected] : answers) EXPECT_EQ(told, expected);

    EXPECT_EQ(class_of(find(u"item", system_type::window::id)), no_class);
    const char16_t** objects;
    std::uint16_t* types;
    ASSERT_EQ(ob_get_fields_of_class(session, item, system_type::nonvisualobject::id, &objects, &types), 1u);
    EXPECT_EQ(narrow(*objects), "next");
    ob_function_place place;
    EXPECT_NE(ob_get_global_func_index(session, u"twice", &place), no_index);
    EXPECT_NE(ob_get_func_index_in_lib(session, u"twice", library(), &place), no_index);
    EXPECT_EQ(ob_get_func_index_in_lib(session, u"thrice", library(), &place), no_index);
    EXPECT_EQ(place.function_class, no_class);
}

TEST_F(Queries, TellWhichEventsHaveChanged) {
    std::uint16_t changed;
    ob_get_event_token_id(session, find(u"heir"), u"changed", &changed);
    EXPECT_EQ(ob_was_event_prototype_changed(session, find(u"heir"), changed), 0u);
    put(u"item.sru", "global type item from nonvisualobject\nevent changed (string by)\nend type\n");
    EXPECT_EQ(ob_compile_lib_entry(session, library(), u"item.udo", 0), compiled) << program.messages();
    EXPECT_EQ(ob_was_event_prototype_changed(session, find(u"heir"), changed), 1u);
}

}  // namespace
