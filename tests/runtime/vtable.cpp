/*
 * Checks how the function and event slots of a class are laid out, inherited, overridden and found
 * by event token. Classes are written as short declarations, and their tables are turned into one
 * line of text that lists the slots in order. Several tests compare that line both for the group
 * in memory and for a new session that reads the stored library. Expected lines begin with the
 * slots from the system classes, so a class's own functions start at slot 3 when it descends
 * directly from window.
 */
#include "../../runtime/objmgr/types/declared.h"
#include "classbuilder.h"
#include "objmgr/compilercontext.h"

namespace {

class VirtualTables : public testing::Test {
  protected:
    COB_THIS* session() const { return program.session(); }
    // Copies each 16-bit unit into a char, which suits the plain ASCII names used here.
    static std::string narrow(const char16_t* text) {
        return {text, text + std::char_traits<char16_t>::length(text)};
    }
    static ob_class_entry* record(COB_THIS* session, ob_group* group) {
        return ob_get_class_entry(session, &group, ob_type_reference(session, group, group->name()));
    }

    // Lists the class and function behind each slot, then the slot of each event token.
    static std::string tables(COB_THIS* session, ob_group* group) {
        const ob_class_entry* main = record(session, group);
        ob_class_id id = main->header->class_id;
        std::string all;
        for (std::uint16_t slot = 0; slot < main->ext->vtable_count; ++slot) {
            // Both are set again for every slot, because the search moves them from the class
            // asked about to the one that implements the slot.
            ob_group* holder = group;
            ob_class_id class_id = id;
            ob_index prototype = ob_type_vtable_module_srch(session, &holder, &class_id, slot);
            if (prototype == no_index) {
                all += "- ";
                continue;
            }
            const ob_class_entry* implementing = ob_get_class_entry(session, &holder, class_id);
            EXPECT_EQ(implementing->prototypes[prototype].slot, slot);
            // The name is a reference into the pool of the group that holds the prototype, so it
            // must be read through holder rather than group.
            all += narrow(ob_class_name(session, class_handle(holder->id, class_id))) + "." +
                   narrow(holder->types->name_pool->text(implementing->prototypes[prototype].name)) + " ";
        }
        for (std::uint32_t i = 0; i < main->ext->event_table_count; ++i)
            all += std::to_string(main->event_table[i].token) + ":" +
                   std::to_string(main->event_table[i].slot) + " ";
        return all;
    }
    // Lists the tables as a new session reads them from the library.
    std::string tables_as_read(const char16_t* group) const {
        // A session of its own shares no groups with the program's, so the result shows what the
        // library holds and what is rebuilt on reading. If the group can't be read, the text is
        // "none".
        test_session reader(program.system.path());
        program.set_libraries(reader);
        ob_group* read = find_group(reader, ob_group_reference(reader, nullptr, group, 16522));
        return read ? tables(reader, read) : "none";
    }

    class_program program;
};

constexpr char system_slots[] = "kernobject.+create kernobject.+destroy ";

TEST_F(VirtualTables, KeepInheritedSlots) {
    // In the base class, clicked gets slot 2, first slot 3 and second slot 4. The derived class
    // overrides slot 0 with create and slot 3 with FIRST, as case doesn't matter but arguments do.
    // Its own takes slot 5, and first with a string, being an overload, slot 6.
    ob_group* base = program.add(u"w_base.win",
                                 "class w_base < window\n"
                                 "  function first -(long) void\n"
                                 "  function second -() void\n"
                                 "  event clicked (long) void\n");
    ob_group* derived = program.add(u"w_derived.win",
                                    "class w_derived < w_base\n"
                                    "  function own -() void\n"
                                    "  function first -(string) void\n"
                                    "  function FIRST -(long) void\n"
                                    "  event create () void\n");
    std::string in_base = std::string(system_slots) + "w_base.+clicked w_base.first w_base.second 21:2 ";
    std::string in_derived =
        "w_derived.+create kernobject.+destroy w_base.+clicked w_derived.FIRST w_base.second w_derived.own "
        "w_derived.first 21:2 ";
    EXPECT_EQ(tables(session(), base), in_base);
    EXPECT_EQ(tables(session(), derived), in_derived);
    EXPECT_EQ(tables_as_read(u"w_base"), in_base);
    EXPECT_EQ(tables_as_read(u"w_derived"), in_derived);

    const ob_class_ext& counts = *record(session(), derived)->ext;
    // Slots 3 to 6 hold functions and 0 to 2 events. The type is therefore 1 for slot 2 and 0 for
    // slot 5, while 7, just past the end, gives 2.
    EXPECT_EQ(counts.function_slots, 4);
    EXPECT_EQ(counts.event_slots, 3);
    EXPECT_EQ(ob_get_routine_type(session(), program.handle(derived), 2), 1u);
    EXPECT_EQ(ob_get_routine_type(session(), program.handle(derived), 5), 0u);
    EXPECT_EQ(ob_get_routine_type(session(), program.handle(derived), 7), 2u);
}

TEST_F(VirtualTables, FollowAnAncestorThatChanged) {
    ob_group* base = program.add(u"w_base.win", "class w_base < window\n  function first -() void\n");
    program.add(u"w_derived.win",
                "class w_derived < w_base\n"
                "  function own -() void\n"
                "  function later -() void\n");
    // The ancestor gains a function that its descendant already has. The new one takes slot 4, so
    // w_derived.later moves there as an override and own shifts from 4 to 5.
    ob_prototype_declaration later{u"later"};
    std::uint32_t status;
    ob_type_proto_add(session(), base, class_of(program.handle(base)), &later, &status);
    EXPECT_EQ(status, proto_declared);
    // Puts the change ten seconds ahead, so the ancestor counts as newer than its descendant even
    // when both are stored within the same second.
    base->modified = static_cast<std::uint64_t>(std::time(nullptr)) + 10;
    program.store(base);
    ob_clear_unlocked_groups(session());
    EXPECT_EQ(tables_as_read(u"w_derived"),
              std::string(system_slots) + "window.+clicked w_base.first w_derived.later w_derived.own ");
}

// An ancestor may have been declared after its descendant.
TEST_F(VirtualTables, TakeAncestorsOfTheirGroupFirst) {
    ob_group* group = program.add(u"w_main.win",
                                  "class w_main < window\n"
                                  "  function own -() void\n"
                                  "class w_above < window\n"
                                  "  function above -() void\n");
    // Both classes were declared under window, and w_main comes first. The new link means w_above
    // must get its slots before w_main: above takes 3 and pushes own to 4.
    record(session(), group)->ext->ancestor = class_of(program.handle(group, u"w_above"));
    EXPECT_EQ(ob_build_typedef_tables(session(), group), 1u);
    std::string expected = std::string(system_slots) + "window.+clicked w_above.above w_main.own ";
    EXPECT_EQ(tables(session(), group), expected);
    program.store(group);
    EXPECT_EQ(tables_as_read(u"w_main"), expected);
}

TEST_F(VirtualTables, GiveATokenToTheFirstEventWithAScript) {
    ob_group* group = program.add(u"w_main.win",
                                  "token 5 ovm_a()\n"
                                  "token 3 ovm_b()\n"
                                  "class w_main < window\n"
                                  "  event one ovm_a\n"
                                  "  event two ovm_b\n"
                                  "  event three ovm_a\n");
    // Events one and three share token 5, and the lower slot, 3, wins. The token list is ordered
    // by token rather than by slot, hence 3:4 before 5:3.
    EXPECT_EQ(tables(session(), group),
              std::string(system_slots) + "window.+clicked w_main.+one w_main.+two w_main.+three 3:4 5:3 ");
    ob_class_hndl main = program.handle(group);
    // Besides the two known tokens, this tries values below, between and above them, which must
    // all give no_index.
    struct {
        std::uint16_t token, slot;
    } const cases[] = {{2, no_index}, {3, 4}, {4, no_index}, {5, 3}, {21, no_index}};
    for (const auto& each : cases)
        EXPECT_EQ(ob_get_event_id_from_token(session(), main, each.token), each.slot);
}

TEST_F(VirtualTables, NameTheDeclarationOfAScript) {
    ob_group* base = program.add(u"w_base.win", "class w_base < window\n  function f -() void\n");
    ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n  function f -() void\n");
    ob_prototype* script = record(session(), derived)->prototypes;
    // The declared case has to come first, since the flag is cleared for good. Without it, the
    // search passes over the derived script and ends at the declaration in w_base, though slot 3
    // is the same.
    for (bool declared : {true, false}) {
        if (!declared) script->flags &= ~ob_prototype::declared;
        // Set again in each round because the call replaces them with the group and class of the
        // prototype it found.
        ob_group* group = derived;
        ob_class_id class_id = class_of(program.handle(derived));
        const ob_prototype_slot* found = ob_get_prototype(session(), &group, &class_id, 3);
        ASSERT_TRUE(found);
        EXPECT_EQ(group, declared ? derived : base);
        EXPECT_EQ(found->prototype == script, declared);
    }
}

TEST_F(VirtualTables, WarnOfRoutinesWithoutDeclaration) {
    // Static because the message callback is a plain function pointer, so its lambda can't capture
    // a local variable.
    static std::string warned;
    ob_group* group = program.add(u"w_main.win", "class w_main < window\n  function told -() void\n");
    ob_prototype_declaration loose{u"loose", true};
    std::uint32_t status;
    ob_type_proto_add(session(), group, class_of(program.handle(group)), &loose, &status);
    compiler_context context{};
    // The session borrows this local context, so the pointer is reset before the test returns.
    session()->compiler = &context;
    session()->declared->compiler_message = [](compiler_context*, std::uint32_t number,
                                               const char16_t* text) {
        warned += std::to_string(number) + narrow(text);
    };
    struct {
        // A null setting leaves the environment as it is, so that row must come first; it shows
        // that warnings are on by default. "No" and "0" turn them off. The declared function,
        // told, is not reported in any case.
        const char *setting, *warned;
    } const cases[] = {{nullptr, "814loose"}, {"yes", "814loose"}, {"No", ""}, {"0", ""}};
    for (const auto& each : cases) {
        if (each.setting) setenv("OV_WARNING_FOR_NODECLARATION", each.setting, 1);
        warned.clear();
        // The build succeeds with or without a warning.
        EXPECT_EQ(ob_build_proto_vtable(session(), group, record(session(), group)), 1u);
        EXPECT_EQ(warned, each.warned);
    }
    // The environment belongs to the whole process, so a setting left behind would reach later
    // tests.
    unsetenv("OV_WARNING_FOR_NODECLARATION");
    session()->compiler = nullptr;
}

}  // namespace
