/*
 * Groups are stored in the libraries `first` and `second` through `writer`, and sessions then load
 * them through a loader. Sessions with the same list of libraries can share one loader and so the
 * same group pointers, while the variable behind count_of() belongs to the session.
 * set_libraries() comes before loading, and a later call may move the session to another loader
 * without losing the groups of libraries that stay. Ids are given in the order of loading, which
 * several tests count on. The last tests do the same from several threads at once.
 */
#include <random>
#include <thread>

#include "objmgr/classes.h"
#include "testprogram.h"

namespace {

class Groups : public ProgramTest {
  protected:
    // Stores an object whose main class descends from that of another group, which has to get this id.
    void put_descendant(const test_library& library, const char16_t* entry, const char16_t* ancestor,
                        std::uint16_t id) {
        ob_group* group = writer.make(entry, class_window);
        std::uint32_t error = 0;
        // The symbol comes first, since the ancestor's type is declared from it. `id` is stored
        // unchecked, so the caller has to make sure that the ancestor's group is loaded under this
        // number.
        ob_index symbol =
            ob_add_glbsym_class(writer.session(), group, ancestor, 0, 0, id, 0x8000, class_window);
        group->types->descriptors->records[0]->ext->ancestor =
            ob_indirect_type_declare(writer.session(), group, ancestor, symbol, &error);
        // Only this mode stores resolved links.
        writer.session()->run_mode = mode_build;
        group->symbols->entries[symbol].set_resolved(true);
        writer.write(group, library.path(), entry);
        // Back to design mode, so that entries written later by the same writer don't store
        // resolved links.
        writer.session()->run_mode = mode_design;
    }
};

TEST_F(Groups, AreReadOnceAndOpenBehindTheSystemClasses) {
    writer.put(first, u"w_main.win", 5);
    test_session a(system.path()), b(system.path());
    set_libraries(a, {&first});
    set_libraries(b, {&first});
    EXPECT_EQ(a->group_loader, b->group_loader);

    ob_group* group = load(a, first, u"w_main.win");
    ASSERT_TRUE(group);
    // The system classes have an id of their own, typedef_group_id, so the first group still gets
    // 1.
    EXPECT_EQ(group->id, 1);
    ASSERT_TRUE(a->system_typedef_group);
    EXPECT_EQ(a->system_typedef_group->id, typedef_group_id);
    // Entry names are compared without regard to case. The group keeps the spelling it was first
    // loaded with.
    EXPECT_EQ(load(b, first, u"W_MAIN.win"), group);
    EXPECT_EQ(find_group(b, 1), group);
    EXPECT_EQ(std::u16string(group->entry_name), u"w_main.win");

    // The group is shared but its variable isn't: session b still sees the 5 from the entry.
    count_of(a, group) = 100;
    EXPECT_EQ(count_of(b, group), 5u);
}

TEST_F(Groups, ThatCannotBeHadSayWhy) {
    writer.put(first, u"w_main.win");
    first.put(u"broken.win", "Q\1\3");
    // The length is given because the text holds zero bytes, at which a plain literal would end.
    first.put(u"old.win", std::string_view("\1\1\0\0\0\0\1\0", 8));
    first.put(u"text.win", std::string_view("Q\1\3\0\0\0\0\0", 8));
    // This group is made without a class. The status is group_ok although load() returns null, so
    // a caller has to check the pointer and not just the status.
    ob_group* orphan = writer.make(u"w_orphan.win", no_class);
    writer.write(orphan, first.path(), u"w_orphan.win");
    test_session session(system.path());
    set_libraries(session, {&first});

    struct {
        const char16_t* entry;
        std::uint32_t status;
    } const cases[] = {{u"none.win", group_absent},
                       {u"broken.win", group_damaged},
                       {u"old.win", group_too_old},
                       {u"text.win", group_not_compiled},
                       {u"w_orphan.win", group_ok}};
    for (const auto& each : cases) {
        EXPECT_EQ(load(session, first, each.entry), nullptr);
        EXPECT_EQ(session->last_status, each.status) << each.status;
    }
    // The group that isn't compiled keeps its id 1. Those of the damaged and missing ones are free again.
    EXPECT_EQ(ob_find_group_id_in_lib(session, first.path(), u"text.win"), 1);
    ob_group* group = load(session, first, u"w_main.win");
    ASSERT_TRUE(group);
    // text.win has id 1 and w_orphan.win took 2, so the next group gets 3.
    EXPECT_EQ(group->id, 3);
    EXPECT_EQ(ob_load_group_by_lib_entry(session, u"/nowhere.ovl", u"w_main.win", lock_none, 0), nullptr);
}

// Each round lets a later allocation fail, until none does.
TEST_F(Groups, CanBeLoadedAfterMemoryWasShort) {
    writer.put(first, u"w_main.win");
    // shr_fail_allocation(0) switches the failure off and returns 0 if it has already happened. If
    // a load needed 40 allocations, rounds 1 to 40 would give 0, and round 41 would give something
    // else and end the loop.
    for (std::uint64_t nth = 1, left = 0; left == 0; ++nth) {
        test_session session(system.path());
        set_libraries(session, {&first});
        shr_fail_allocation(nth);
        // The result doesn't matter here. What counts is that the same session can load the group
        // afterwards, so a failed load mustn't leave a half-made group in the way.
        load(session, first, u"w_main.win");
        left = shr_fail_allocation(0);
        EXPECT_TRUE(load(session, first, u"w_main.win")) << nth;
    }
}

TEST_F(Groups, AreMadeWhenMissing) {
    test_session session(system.path());
    set_libraries(session, {&first});
    // The library has no such entry, so the group is made in memory and marked unsaved. The second
    // call below finds it and doesn't make another.
    ob_index id = ob_group_declare(session, first.path(), u"w_new", 16522);
    ASSERT_EQ(id, 1);
    ob_group* group = find_group(session, id);
    EXPECT_EQ(group->unsaved, 1u);
    EXPECT_EQ(group->system_type, 16522);
    EXPECT_EQ(std::u16string(ob_get_group_name(session, id)), u"w_new");
    EXPECT_EQ(session->group_table[id].compile_result, 1u);
    EXPECT_EQ(ob_group_declare(session, first.path(), u"w_new", 16522), id);
}

TEST_F(Groups, InTwoLibrariesComeFromTheFirst) {
    writer.put(first, u"w_main.win", 1);
    writer.put(second, u"w_main.win", 2);
    for (bool turned : {false, true}) {
        // A new session for each order, so nothing loaded in the first round decides the second.
        // The value 1 or 2 tells which library the group came from.
        test_session session(system.path());
        set_libraries(session, turned ? std::vector<const test_library*>{&second, &first}
                                      : std::vector<const test_library*>{&first, &second});
        ob_index id = ob_group_reference(session, nullptr, u"w_main", 16522);
        ASSERT_NE(id, no_index);
        EXPECT_EQ(count_of(session, find_group(session, id)), turned ? 2u : 1u);

        std::uint16_t group_id;
        EXPECT_NE(ob_global_class_search(session, u"W_Main", &group_id), no_class);
        EXPECT_EQ(group_id, id);
    }
}

TEST_F(Groups, AreNotFoundWhenTheirLibraryHasLeftTheList) {
    writer.put(first, u"w_main.win");
    writer.put(second, u"w_other.win");
    test_session session(system.path());
    set_libraries(session, {&first});
    EXPECT_NE(ob_group_reference(session, nullptr, u"w_main", 16522), no_index);
    set_libraries(session, {&second});
    EXPECT_EQ(ob_group_reference(session, nullptr, u"w_main", 16522), no_index);
}

TEST_F(Groups, KeepIdsAndLocksWhenLibrariesChange) {
    for (const char16_t* entry : {u"w_a.win", u"w_b.win", u"w_c.win"}) writer.put(first, entry);
    writer.put(second, u"w_d.win");
    test_session session(system.path());
    set_libraries(session, {&first});
    // Gives the ids 1, 2 and 3 in this order, which the numbers below rely on.
    for (const char16_t* entry : {u"w_a.win", u"w_b.win", u"w_c.win"})
        ASSERT_TRUE(load(session, first, entry));
    ob_group* locked = find_group(session, 2);
    EXPECT_TRUE(ob_lock_group(session, 2, 1));
    count_of(session, locked) = 50;
    // The second library isn't in the list, so only a call with `create` opens it.
    ob_group* guest = load(session, second, u"w_d.win");
    ASSERT_EQ(guest, nullptr);
    guest = ob_load_group_by_lib_entry(session, second.path(), u"w_d.win", lock_none, 1);
    ASSERT_TRUE(guest);
    EXPECT_TRUE(ob_lock_group(session, guest->id, 0));

    test_library third("third");
    // `first` moves from the first to the second place in the list, yet its locked group has to
    // keep pointer, value and lock.
    set_libraries(session, {&third, &first});
    EXPECT_EQ(find_group(session, 2), locked);
    EXPECT_EQ(count_of(session, locked), 50u);
    EXPECT_TRUE(ob_is_group_write_locked(session, 2));
    EXPECT_EQ(find_group(session, 4), guest);
    std::uint32_t count;
    char16_t** names = ob_get_liblist(session, &count);
    ASSERT_EQ(count, 2u);
    EXPECT_EQ(std::u16string(names[0]), third.path());
    ob_free_memory(session, names);

    // A library that leaves the list takes its groups along, also locked ones. No id is used again.
    set_libraries(session, {&third});
    EXPECT_FALSE(session->group_table[2].entry_name);
    // The guest's library was in no list of this session, so the change doesn't touch its group.
    EXPECT_EQ(find_group(session, 4), guest);
    EXPECT_EQ(find_group(session, 2), nullptr);
    writer.put(third, u"w_e.win");
    // Ids 1 to 3 went with their library and 4 is still the guest, so the next one is 5.
    EXPECT_EQ(load(session, third, u"w_e.win")->id, 5);
}

TEST_F(Groups, AreNotLostWhenOneOfTwoSessionsChangesItsLibraries) {
    writer.put(first, u"w_a.win", 1);
    writer.put(second, u"w_b.win", 2);
    auto a = std::make_unique<test_session>(system.path());
    auto b = std::make_unique<test_session>(system.path());
    auto c = std::make_unique<test_session>(system.path());
    for (auto* each : {a.get(), b.get(), c.get()}) set_libraries(*each, {&first});
    ob_group* group = load(*a, first, u"w_a.win");
    for (auto* each : {b.get(), c.get()}) ASSERT_EQ(load(*each, first, u"w_a.win"), group);

    set_libraries(*a, {&first, &second});
    EXPECT_NE((*a)->group_loader, (*b)->group_loader);
    EXPECT_EQ(find_group(*a, group->id), group);
    ASSERT_TRUE(load(*a, second, u"w_b.win"));
    // The second one finds its groups in the loader of the first.
    set_libraries(*b, {&first, &second});
    EXPECT_EQ((*a)->group_loader, (*b)->group_loader);
    // Session b now uses the loader that a had first, and c was the last of the three on the old
    // one. The group and its name must live on for b after both have gone.
    a.reset();
    c.reset();
    EXPECT_EQ(find_group(*b, group->id), group);
    EXPECT_EQ(std::u16string(group->entry_name), u"w_a.win");
    EXPECT_EQ(count_of(*b, group), 1u);
}

TEST_F(Groups, KeepTheGroupsOfTheirAncestors) {
    ob_group* base = writer.make(u"w_base.win", class_window);
    writer.write(base, first.path(), u"w_base.win");
    put_descendant(first, u"w_derived.win", u"w_base", 1);

    auto a = std::make_unique<test_session>(system.path());
    test_session b(system.path());
    for (COB_THIS* session : {static_cast<COB_THIS*>(*a), static_cast<COB_THIS*>(b)}) {
        session->development_env = 0;
        set_libraries(session, {&first});
    }
    // `base` pointed to the writer's group until now. The loaded one has to come first, to get the
    // id 1 that the descendant refers to.
    ASSERT_TRUE(base = load(*a, first, u"w_base.win"));
    ob_group* derived;
    ASSERT_TRUE(derived = load(*a, first, u"w_derived.win"));
    ASSERT_EQ(load(b, first, u"w_derived.win"), derived);
    // Session b has loaded just the derived group itself. The base group must live on through it,
    // and loading it by name must give the same pointer.
    a.reset();
    EXPECT_EQ(load(b, first, u"w_base.win"), base);
}

// Counts the groups that its session reads, by the lines in the trace.
struct reading_session {
    // Members are set up in the order of their declaration, so `trace` exists before the session
    // gets it. The callback keeps `this`, so the object has to stay in its place.
    explicit reading_session(const char16_t* first_library)
        : trace(shr_trace_context_create_callback(
              [](const char16_t* line, void* self) {
                  if (std::u16string_view(line).find(u"Loading Group:") != std::u16string_view::npos)
                      ++static_cast<reading_session*>(self)->reads;
              },
              this)),
          session(std::make_unique<test_session>(first_library, trace)) {
        trace->on = 1;
        shr_trace_category_enable(trace, 27);
    }
    ~reading_session() {
        // Without this the session would outlive the trace it writes to, because members are
        // destroyed after this body.
        session.reset();
        shr_trace_context_destroy(trace);
    }
    std::uint32_t reads = 0;
    shr_trace_context* trace;
    std::unique_ptr<test_session> session;
};

using GroupsThreads = Groups;

TEST_F(GroupsThreads, LoadEachEntryOnceForAllSessions) {
    constexpr int sessions = 8, entries = 500;
    std::vector<std::u16string> names;
    // The remainder and the quotient by 26 make the names distinct: 0 gives w_aa, 27 gives w_bb
    // and 499 gives w_ft.
    for (char16_t i = 0; i < entries; ++i)
        names.push_back(std::u16string{u'w', u'_', char16_t(u'a' + i % 26), char16_t(u'a' + i / 26)} +
                        u".win");
    writer.put(first, {names.begin(), names.begin() + entries / 2});
    writer.put(second, {names.begin() + entries / 2, names.end()});
    std::size_t before = shr_heap_stats(objmgr::group_heap()).live_blocks;
    std::atomic<int> waiting{sessions};
    std::atomic<std::uint32_t> reads{0};
    std::array<std::vector<ob_group*>, sessions> groups;
    auto run = [&](int number) {
        reading_session reader(system.path());
        COB_THIS* session = *reader.session;
        session->development_env = 0;
        set_libraries(session, {&first, &second});
        std::mt19937 random(static_cast<unsigned>(number));
        std::vector<int> order(entries);
        for (int i = 0; i < entries; ++i) order[i] = i;
        std::shuffle(order.begin(), order.end(), random);
        groups[number].resize(entries);
        for (int i : order) {
            ob_group* group = load(session, i < entries / 2 ? first : second, names[i].c_str());
            ASSERT_TRUE(group);
            groups[number][i] = group;
            // A session's first look must find the stored 7, even if others have already written
            // their numbers for the same group.
            ASSERT_EQ(count_of(session, group), 7u);
            count_of(session, group) = static_cast<std::uint64_t>(number);
        }
        reads += reader.reads;
        // A session waits here until the others have loaded too. If one ended early, groups could
        // be freed and read again, and the count of reads would be too high.
        --waiting;
        while (waiting) std::this_thread::yield();
        for (ob_group* group : groups[number])
            EXPECT_EQ(count_of(session, group), static_cast<std::uint64_t>(number));
        std::this_thread::sleep_for(std::chrono::milliseconds(random() % 20));
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < sessions; ++i) threads.emplace_back(run, i);
    for (std::thread& thread : threads) thread.join();
    // Eight sessions that read for themselves would need at least 4000 reads instead of these 501.
    EXPECT_EQ(reads, entries + 1u);
    for (int i = 1; i < sessions; ++i) EXPECT_EQ(groups[i], groups[0]);
    EXPECT_EQ(shr_heap_stats(objmgr::group_heap()).live_blocks, before);
}

// Each library has objects that descend from an object of the other one, which is not loaded yet.
TEST_F(GroupsThreads, LinkAcrossLibrariesInAnyOrder) {
    writer.put(first, u"w_a.win");
    writer.put(second, u"w_b.win");
    std::vector<std::u16string> names;
    for (char16_t i = u'c'; i < u's'; ++i) names.push_back(std::u16string{u'w', u'_', i} + u".win");
    for (const std::u16string& name : names) {
        put_descendant(first, name.c_str(), u"w_b", 2);
        put_descendant(second, name.c_str(), u"w_a", 1);
    }
    // This session gives w_a and w_b the ids 1 and 2, and keeps the shared loader.
    test_session keeper(system.path());
    set_libraries(keeper, {&first, &second});
    ASSERT_EQ(load(keeper, first, u"w_a.win")->id, 1);
    ASSERT_EQ(load(keeper, second, u"w_b.win")->id, 2);
    // Unloads both groups while their ids stay, so that the links have to bring them in again when
    // the threads run.
    ob_clear_unlocked_groups(keeper);
    auto run = [&](unsigned seed) {
        std::mt19937 random(seed);
        for (int round = 0; round < 10; ++round) {
            test_session session(system.path());
            session->development_env = 0;
            set_libraries(session, {&first, &second});
            // A loader of its own would give ids from 1 in the order of loading, and the stored
            // ids 1 and 2 could lead to other groups.
            ASSERT_EQ(session->group_loader, keeper->group_loader);
            for (const std::u16string& name : names) {
                const test_library& library = random() % 2 ? first : second;
                ob_group* group = load(session, library, name.c_str());
                ASSERT_TRUE(group);
                ob_class_id ancestor = group->types->descriptors->records[0]->ext->ancestor;
                // Replaces both arguments by the group and class that the link leads to. From
                // `first` this is w_b with id 2, from `second` w_a with id 1.
                ASSERT_EQ(ob_class_indirect(session, &group, &ancestor), 1u);
                ASSERT_EQ(group->id, &library == &first ? 2 : 1);
            }
        }
    };
    std::vector<std::thread> threads;
    for (unsigned i = 0; i < 6; ++i) threads.emplace_back(run, i);
    for (std::thread& thread : threads) thread.join();
}

// Sessions start, change their libraries and end, while others use the same groups.
TEST_F(GroupsThreads, SurviveChangesOfLibraries) {
    for (const char16_t* entry : {u"w_a.win", u"w_b.win"}) writer.put(first, entry, 1);
    writer.put(second, u"w_c.win", 3);
    auto run = [&](unsigned seed) {
        std::mt19937 random(seed);
        for (int round = 0; round < 20; ++round) {
            test_session session(system.path());
            session->development_env = 0;
            set_libraries(session, {&first});
            ob_group* group = load(session, first, random() % 2 ? u"w_a.win" : u"w_b.win");
            ASSERT_TRUE(group);
            // Which of w_a and w_b gets the lower id depends on the threads, so the id is taken
            // from the group.
            std::uint16_t id = group->id;
            if (random() % 2) {
                set_libraries(session, random() % 2 ? std::vector<const test_library*>{&first, &second}
                                                    : std::vector<const test_library*>{&second, &first});
                ASSERT_EQ(find_group(session, id), group);
                ASSERT_TRUE(load(session, second, u"w_c.win"));
            }
            EXPECT_EQ(count_of(session, group), 1u);
        }
    };
    std::vector<std::thread> threads;
    for (unsigned i = 0; i < 6; ++i) threads.emplace_back(run, i);
    for (std::thread& thread : threads) thread.join();
}

}  // namespace
