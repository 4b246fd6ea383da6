#include "app/app.h"
#include "classbuilder.h"
#include "objmgr/compilercontext.h"
#include "objmgr/systemevents.h"

namespace {

class Prototypes : public testing::Test {
  protected:
    COB_THIS* session() const { return program.session(); }
    static std::string narrow(const char16_t* text) {
        return {text, text + std::char_traits<char16_t>::length(text)};
    }
    ob_class_entry* record(ob_group* group, const char16_t* name = u"") const {
        return ob_get_class_entry(session(), &group, class_of(program.handle(group, name)));
    }

    // Lists the names and signatures in their order, then the index that each name leads to.
    std::string list(ob_group* group, const char16_t* name = u"") const {
        const ob_class_entry* entry = record(group, name);
        std::string all;
        for (std::uint32_t i = 0; i < entry->ext->prototype_count; ++i) {
            const ob_prototype& each = entry->prototypes[i];
            all += narrow(group->types->name_pool->text(each.name)) + ":" +
                   narrow(group->types->prototype_pool->text(each.signature)) + " ";
        }
        for (std::uint32_t i = 0; const ob_lookup_entry* each = entry->prototype_names.entry(i); ++i)
            if (each->is_declared())
                all +=
                    narrow(entry->prototype_names.name(*each)) + "=" + std::to_string(each->value.bits) + " ";
        return all;
    }
    ob_index add(ob_group* group, const ob_prototype_declaration& declaration, std::uint32_t expected) {
        std::uint32_t status;
        ob_index made =
            ob_type_proto_add(session(), group, class_of(program.handle(group)), &declaration, &status);
        EXPECT_EQ(status, expected);
        return made;
    }

    class_program program;
};

TEST_F(Prototypes, AreDeclaredOnce) {
    ob_group* group =
        program.add(u"w_main.win", "class w_main < window\n  function f -(ref string, int) long\n");
    EXPECT_EQ(list(group), "f:LRSI f=0 ");
    const ob_prototype_argument arguments[] = {{no_offset, 0, type_string, 1},
                                               {no_offset, 0, type_long, pass_readonly << 1},
                                               {no_offset, 0, type_any, pass_variable << 1}};
    ob_prototype_declaration g{u"g", false, type_boolean, no_index, arguments, 3};
    EXPECT_EQ(add(group, g, proto_declared), 1);
    EXPECT_EQ(add(group, g, proto_declared_before), 1);
    ob_prototype_declaration event{u"G", true};
    EXPECT_EQ(add(group, event, proto_declared), 2);
    EXPECT_EQ(list(group), "f:LRSI g:BS[]XLV +g:Q f=0 ");

    const std::uint16_t throws[256] = {};
    ob_prototype_declaration thrower{u"thrower"};
    thrower.throws = throws;
    thrower.throws_count = 256;
    EXPECT_EQ(add(group, thrower, proto_refused), no_index);
}

TEST_F(Prototypes, LeaveTheOthersInOrder) {
    ob_group* group = program.add(u"w_main.win",
                                  "class w_main < window\n"
                                  "  function a -() void\n"
                                  "  event b () void\n"
                                  "  function c -() void\n"
                                  "  event d () void\n");
    ob_class_hndl main = program.handle(group);
    EXPECT_TRUE(ob_type_proto_delete(session(), group, class_of(main), 0));
    EXPECT_EQ(list(group), "+b:Q c:Q +d:Q +b=0 c=1 +d=2 ");
    EXPECT_TRUE(ob_delete_event(session(), main, u"B"));
    EXPECT_FALSE(ob_delete_event(session(), main, u"b"));
    EXPECT_EQ(list(group), "c:Q +d:Q c=0 +d=1 ");
    EXPECT_FALSE(ob_type_proto_delete(session(), group, class_of(main), 2));
    std::uint16_t slot;
    ob_get_event_token_id(session(), main, u"d", &slot);
    EXPECT_EQ(slot, 4);
    program.store(group);
}

TEST_F(Prototypes, StaySoundWhenMemoryRunsOut) {
    ob_group* group = program.add(u"w_main.win", "class w_main < window\n  function f -() void\n");
    ob_prototype_argument argument{no_offset, 0, type_long, 0};
    ob_prototype_declaration added{u"clicked", true, type_long, no_index, &argument, 1};
    bool failed = true;
    for (std::uint64_t nth = 1; failed; ++nth) {
        std::uint32_t status;
        shr_fail_allocation(nth);
        ob_index made = ob_type_proto_add(session(), group, class_of(program.handle(group)), &added, &status);
        failed = shr_fail_allocation(0) == 0;
        EXPECT_EQ(made == no_index, status == proto_refused);
        EXPECT_TRUE(failed || status == proto_declared);
        EXPECT_EQ(list(group).substr(0, 4), "f:Q ");
        std::uint16_t slot;
        ob_get_event_token_id(session(), program.handle(group), u"clicked", &slot);
        EXPECT_EQ(slot, 2) << nth;
        ob_delete_event(session(), program.handle(group), u"clicked");
    }
}

TEST_F(Prototypes, AreClonedInTheTermsOfTheOtherGroup) {
    ob_group* source = program.add(u"w_source.win",
                                   "class w_source < window\n"
                                   "  function f -(w_source by) commandbutton\n"
                                   "  function call Beep() void\n");
    ob_group* target = program.add(u"w_target.win", "class w_target < window\n  function own -() void\n");
    ob_class_id from = class_of(program.handle(source)), to = class_of(program.handle(target));
    std::uint32_t status;
    EXPECT_EQ(ob_type_proto_clone(session(), source, from, 3, target, to, &status), 1);
    EXPECT_EQ(ob_type_proto_clone(session(), source, from, 4, target, to, &status), 2);
    EXPECT_EQ(status, proto_declared);
    EXPECT_EQ(ob_type_proto_clone(session(), source, from, 3, target, to, &status), 1);
    EXPECT_EQ(status, proto_declared_before);
    EXPECT_EQ(ob_type_proto_clone(session(), source, from, 2, target, to, &status), no_index);  // inherited
    EXPECT_EQ(list(target), "own:Q f:Ccommandbutton.Cw_source. call:Q own=0 f=1 call=2 ");
    const ob_prototype& call = record(target)->prototypes[2];
    EXPECT_EQ(narrow(target->types->name_pool->text(call.external_name)), "Beep");
}

TEST_F(Prototypes, OfOutsideEventsGoToTheirOwnClass) {
    ob_group* group = program.add(u"w_main.win", "class w_main < window\nclass w_events < nonvisualobject\n");
    compiler_context context{};
    context.external_event_class = class_of(program.handle(group, u"w_events"));
    session()->compiler = &context;
    add(group, {u"inside", true}, proto_declared);
    ob_prototype_declaration outside{u"outside", true};
    outside.external_event = true;
    add(group, outside, proto_declared);
    session()->compiler = nullptr;
    EXPECT_EQ(list(group), "+inside:Q +outside:Q ");
    EXPECT_EQ(list(group, u"w_events"), "+outside:Q +outside=0 ");
    EXPECT_EQ(record(group, u"w_events")->ext->vtable_count, 3);
}

TEST_F(Prototypes, AreListedWithInheritedOnesFirst) {
    program.add(u"w_base.win", "class w_base < window\n  function f -(int) long\n  event opened () void\n");
    ob_group* group = program.add(u"w_main.win", "class w_main < w_base\n  function beep Beep() void\n");
    struct {
        std::uint32_t kind, with_ancestors;
        bool for_ide;
        const char* names;
    } const cases[] = {
        {proto_functions, 1, false, "w_base.f w_main.beep "},
        {proto_functions, 1, true, "w_base.f "},
        {proto_events, 1, false, "kernobject.+create kernobject.+destroy window.+clicked w_base.+opened "},
        {proto_all, 0, false, "w_main.beep "}};
    for (const auto& each : cases) {
        std::uint32_t count, status;
        auto* get = each.for_ide ? ob_get_type_proto_names_for_ide : ob_get_type_proto_names;
        ob_proto_name* names = get(session(), group, class_of(program.handle(group)), each.kind,
                                   each.with_ancestors, 0, &count, &status);
        EXPECT_EQ(status, 0u);
        std::string all;
        for (std::uint32_t i = 0; i < count; ++i)
            all += narrow(names[i].class_name) + "." + narrow(names[i].name) + " ";
        EXPECT_EQ(all, each.names);
        shr_heap_free(session()->heap, names);
    }
}

class Events : public Prototypes {};

TEST_F(Events, OfTheSystemHaveTheirArguments) {
    struct {
        const char16_t* name;
        std::uint32_t token, count;
    } const cases[] = {{u"ovm_activate", 0, 0},           {u"ovm_other", 454, 2},
                       {u"ovm_sqlpreview", 696, 2},       {u"ovm_animatestart", 685, 0},
                       {u"ovm_gettext", 290, 1},          {u"ovm_none", no_system_event, 0},
                       {u"OVM_OTHER", no_system_event, 0}};
    std::uint32_t count = 0, flags;
    std::uint16_t type;
    const char16_t* name;
    for (const auto& each : cases) {
        EXPECT_EQ(FN_SysEvtSrch(each.name), each.token);
        if (each.token == no_system_event) continue;
        EXPECT_TRUE(FN_LookupEventDecl(each.token, &count, &type, &flags, &name, -1));
        EXPECT_EQ(count, each.count);
        EXPECT_EQ(type, type_long);
    }
    EXPECT_TRUE(FN_LookupEventDecl(454, &count, &type, &flags, &name, 1));
    EXPECT_EQ(type, type_longptr);
    EXPECT_EQ(flags, 0u);
    EXPECT_EQ(narrow(name), "lparam");
    EXPECT_TRUE(FN_LookupEventDecl(290, &count, &type, &flags, &name, 0));
    EXPECT_EQ(type, type_string);
    EXPECT_EQ(flags, 1u);
    EXPECT_FALSE(FN_LookupEventDecl(290, &count, &type, &flags, &name, 1));
    EXPECT_FALSE(FN_LookupEventDecl(697, &count, &type, &flags, &name, -1));
}

TEST_F(Events, AreDeclaredAndBound) {
    ob_group* base = program.add(u"w_base.win", "class w_base < window\n");
    ob_class_hndl main = program.handle(base);
    auto declare = [&](const char16_t* name, const char16_t* system_event) {
        return ob_new_event(session(), main, name, system_event, nullptr, 0, nullptr, nullptr, nullptr,
                            nullptr, 0);
    };
    EXPECT_EQ(declare(u"Resized", u"ovm_size"), 3);
    const std::uint16_t modes[] = {pass_value, pass_readonly, pass_variable};
    const char16_t* types[] = {u"string", u"commandbutton", u"any"};
    const char16_t* names[] = {u"Text[3,0 to 5]", u"button", u"more"};
    auto declare_plain = [&] {
        return ob_new_event(session(), main, u"+Plain", u"ovm_close", u"boolean", 3, modes, types, names,
                            nullptr, 0);
    };
    EXPECT_EQ(declare_plain(), 4);
    types[1] = u"s_none";
    EXPECT_EQ(declare_plain(), no_index);
    EXPECT_EQ(declare(u"wrong", u"ovm_nothing"), no_index);
    EXPECT_EQ(list(base), "+resized:LUII +plain:BS[]XCcommandbutton.V ");
    EXPECT_TRUE(ob_has_events(session(), main));

    program.store(base);

    ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n  event resized () void\n");
    ob_class_hndl heir = program.handle(derived);
    std::uint16_t slot;
    EXPECT_EQ(ob_get_event_token_id(session(), heir, u"Plain", &slot), FN_SysEvtSrch(u"ovm_close"));
    EXPECT_EQ(slot, 4);
    EXPECT_EQ(ob_get_event_token_id(session(), heir, u"resized", &slot), FN_SysEvtSrch(u"ovm_size"));
    EXPECT_EQ(ob_get_event_token_id(session(), heir, u"none", &slot), no_index);
    EXPECT_EQ(slot, no_index);
    EXPECT_EQ(
        ob_get_event_id_from_token(session(), heir, static_cast<std::uint16_t>(FN_SysEvtSrch(u"ovm_size"))),
        3);

    ob_class_hndl first = heir;
    EXPECT_EQ(ob_find_first_event(session(), &first, u"resized"), 3);
    EXPECT_EQ(first, main);
    for (const char16_t* name : {u"resized", u"plain"}) {
        ob_group* group = derived;
        ob_class_id class_id = class_of(heir);
        std::uint32_t found;
        ob_index module_index = ob_type_event_script_srch(session(), &group, &class_id, name, &found);
        EXPECT_TRUE(found);
        if (name == std::u16string_view(u"resized")) {
            EXPECT_EQ(group, derived);
            EXPECT_EQ(narrow(ob_event_module_name(session(), group, record(derived), module_index)),
                      "resized");
        } else {
            EXPECT_EQ(module_index, no_index);
        }
    }
}

TEST_F(Events, WithASourceTextAreScripts) {
    ob_group* group = program.add(u"w_main.win", "class w_main < window\n  event opened () void\n");
    ob_class_hndl main = program.handle(group);
    EXPECT_FALSE(ob_has_scripts(session(), main));
    std::uint32_t inherited;
    ob_routine* routine =
        ob_fetch_routine(record(group), ob_get_routid_from_vtable_id(session(), main, 3), &inherited);
    ASSERT_TRUE(routine);
    char16_t source[] = u"return";
    routine->source = source;
    routine->source_length = sizeof source / sizeof *source;
    EXPECT_TRUE(ob_has_scripts(session(), main));
    EXPECT_TRUE(ob_does_event_script_exist(session(), main, 3));
    EXPECT_FALSE(ob_does_event_script_exist(session(), main, 2));
    routine->source = nullptr;
    routine->source_length = 0;
    EXPECT_EQ(ob_get_routid_from_vtable_id(session(), main, 4), no_index);
}

}  // namespace
