/*
 * Groups are written to an entry of a test library, fetched back as raw bytes and read again:
 * whole, cut short, damaged or laid out by hand in older formats. write() goes through the
 * library, while read() hands bytes straight to the session as its open entry. The status is 0
 * exactly when read() returns a group, and otherwise tells why it was refused. A group that a test
 * builds or gets has to be released there, in the way that fits the call it came from.
 */
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/openentry.h"
#include "testgroup.h"
#include "testlibrary.h"
#include "testsession.h"

namespace {

class GroupEntry : public testing::Test {
  protected:
    test_session session;
    test_library library;

    // The library has to be open before the entry, and the bytes are fetched when both are closed
    // again. Writing clears `unsaved` in the group but doesn't free it, so the caller still has to
    // drop it.
    std::vector<std::byte> write(ob_group* group) {
        EXPECT_EQ(ob_open_lib_for_write(session, library.path()), 0u);
        EXPECT_EQ(ob_open_entry_for_write(session, u"w_main.win", nullptr), 0u);
        EXPECT_EQ(ob_group_write(session, group), 0u);
        EXPECT_EQ(ob_close_entry(session), 0u);
        ob_close_lib(session);
        return library.get(u"w_main.win");
    }

    // Reads a group from memory. With a library it would take too long for so many.
    ob_group* read(std::vector<std::byte> bytes, std::uint32_t* status) {
        // The block ends with the entry, so that the sanitizer notices reads past the end.
        bytes.shrink_to_fit();
        // The reader takes its input from these three fields. The cursor has to start at 0 again,
        // because one session serves many reads in a row.
        session->entry->buffer = bytes.data();
        session->entry->size = static_cast<std::uint32_t>(bytes.size());
        session->entry->cursor = 0;
        ob_group* group = ob_group_read(session, status, u"w_main.win", library.path(), 5);
        // `bytes` dies with this call, so the session mustn't keep a pointer into it.
        session->entry->buffer = nullptr;
        EXPECT_EQ(group != nullptr, *status == 0);
        return group;
    }

    void drop(ob_group* group) {
        if (group) ob_del_group_structure(session, group);
    }
};

TEST_F(GroupEntry, ComesBackAsItWasWritten) {
    // The builder is a temporary that is gone after this line. The group stays, and the test has
    // to drop it.
    ob_group* built = group_builder(session).group();
    std::vector<std::byte> bytes = write(built);
    EXPECT_EQ(built->unsaved, 0u);

    std::uint32_t status = 99;
    ob_group* group = ob_read_group_from_lib(session, library.path(), u"w_main.win", 5, &status);
    ASSERT_EQ(status, 0u);
    EXPECT_EQ(group->id, 5);
    EXPECT_EQ(group->copied, 1u);
    EXPECT_EQ(group_outline(group).text(), group_outline(built).text());
    // Writing the group once more must give identical bytes, which also catches differences that
    // the outline doesn't show.
    EXPECT_EQ(write(group), bytes);
    drop(group);

    // This call reads the name and the global symbols but no types. Such a group is released with
    // its subpool in the group heap, whereas the header below comes from the session's own heap.
    group = ob_read_group_glbsym_from_lib(session, library.path(), u"w_main.win", &status);
    ASSERT_EQ(status, 0u);
    EXPECT_EQ(group->symbols->count, built->symbols->count);
    EXPECT_EQ(std::u16string(group->name()), built->name());
    EXPECT_EQ(group->types, nullptr);
    shr_subpool_free(objmgr::group_heap(), group->subpool);

    group = ob_read_group_header(session, library.path(), u"w_main.win", &status);
    ASSERT_EQ(status, 0u);
    EXPECT_EQ(group->system_type, 16522);
    EXPECT_EQ(group->modified, 1'700'000'000u);
    shr_heap_free(session->heap, group);
    EXPECT_EQ(ob_read_group_header(session, library.path(), u"other.win", &status), nullptr);
    EXPECT_EQ(status, 6u);
    drop(built);
}

TEST_F(GroupEntry, IsRefusedWhereverItIsCut) {
    ob_group* built = group_builder(session).group();
    const std::vector<std::byte> bytes = write(built);
    drop(built);
    std::uint32_t status;
    // Covers the lengths from 0 to one byte less than the entry, so no shorter piece may pass for
    // a complete group.
    for (std::size_t size = 0; size < bytes.size(); ++size) {
        ASSERT_EQ(read({bytes.begin(), bytes.begin() + std::ptrdiff_t(size)}, &status), nullptr) << size;
        ASSERT_EQ(status, 2u) << size;
    }
    ob_group* group = read(bytes, &status);
    EXPECT_EQ(status, 0u);
    drop(group);
}

// Whichever byte is wrong in the entry, the group is refused or can be used.
TEST_F(GroupEntry, WithAnyWrongByteHarmsNothing) {
    ob_group* built = group_builder(session).group();
    const std::vector<std::byte> bytes = write(built);
    drop(built);
    for (std::size_t place = 0; place < bytes.size(); ++place)
        for (int wrong : {0x00, 0x7F, 0x80, 0xFF}) {
            std::vector<std::byte> damaged = bytes;
            damaged[place] = std::byte(wrong);
            std::uint32_t status;
            ob_group* group = read(damaged, &status);
            // The outline is made from whatever was accepted, so a bad offset that got through can
            // come to light here.
            if (group) group_outline outline(group);
            drop(group);
        }
}

// `damage` changes the group in memory before it is written, so the broken value travels through
// the entry to the reader.
struct damage_case {
    const char* what;
    std::uint32_t status;
    void (*damage)(group_builder& built);
};
constexpr damage_case damages[] = {
    {"old version", 5, [](auto& built) { built.group()->version = group_format_version - 1; }},
    {"own ancestor", 2,
     [](auto& built) { built.window()->ext->ancestor = built.window()->header->class_id; }},
    {"ring of ancestors", 2,
     [](auto& built) { built.window()->ext->ancestor = built.button()->header->class_id; }},
    {"ring of enclosing classes", 2,
     [](auto& built) { built.window()->ext->outer_class = built.button()->header->class_id; }},
    {"inherited through itself", 2,
     [](auto& built) {
         ob_type_header* inner = built.record(u"w_main`inner")->header;
         inner->inherited_through = inner->class_id;
     }},
    {"name outside the pool", 2, [](auto& built) { built.group()->name_offset = 0x7FFFFFF0; }},
    {"symbol without name", 2, [](auto& built) { built.group()->symbols->entries[0].name_offset = 0x10000; }},
    {"type without record", 2,
     [](auto& built) { built.group()->type_entry(built.window()->header->class_id)->value.bits = 900; }},
    {"item without name", 2,
     [](auto& built) { built.record(u"colour")->enum_items[1].name_offset = 0x10000; }},
    {"prototype without name", 2, [](auto& built) { built.button()->prototypes[2].name = 0x10000; }},
    {"arguments outside the pool", 2, [](auto& built) { built.button()->prototypes[2].arguments = 0x10000; }},
    {"unknown type", 2, [](auto& built) { built.button()->prototypes[2].return_type = 22; }},
    {"event without slot", 2, [](auto& built) { built.button()->event_table[0].slot = 3; }},
    {"slot without prototype", 2, [](auto& built) { built.button()->vtable_overrides[0].prototype = 3; }},
    {"constant outside the pool", 2,
     [](auto& built) {
         built.window()->instance_image[0] = {0x90000000, 0x1000, type_string};
     }},
};

TEST_F(GroupEntry, StatusSaysWhatIsWrong) {
    for (const damage_case& each : damages) {
        SCOPED_TRACE(each.what);
        group_builder built(session);
        each.damage(built);
        std::uint32_t status = 99;
        drop(read(write(built.group()), &status));
        EXPECT_EQ(status, each.status);
        drop(built.group());
    }
    ob_group* built = group_builder(session).group();
    std::vector<std::byte> bytes = write(built);
    drop(built);
    std::uint32_t status = 99;
    drop(read(bytes, &status));
    EXPECT_EQ(status, 0u);
    // In the entries built by hand below, 4 bytes of version and 2 of system type come first. Byte
    // 6 is then the low byte of the 16-bit number that follows.
    bytes[6] = std::byte{0};  // no longer marked as compiled
    drop(read(bytes, &status));
    EXPECT_EQ(status, 14u);
}

// Puts numbers one after another in the machine's byte order and without padding. The type of an
// argument decides how many bytes it takes, so u16{4} and u32{4} are different input.
struct entry_bytes : std::vector<std::byte> {
    template <typename... Numbers>
    entry_bytes& add(Numbers... numbers) {
        auto append = [&](auto number) {
            auto* start = reinterpret_cast<std::byte*>(&number);
            insert(end(), start, start + sizeof(number));
        };
        (append(numbers), ...);
        return *this;
    }
};
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using u64 = std::uint64_t;

// The name offset 2 counts bytes into the 8 bytes of names at the end: u'-' fills bytes 0 and 1,
// so the name is "w". The symbol's offset 4 leads to the zero behind it, an empty name.
entry_bytes oldest_entry() {
    return entry_bytes()
        .add(u32{0x20000}, u16{16522}, u16{0})
        .add(u16{2}, u64{0xFFFFFFFFFFFFFFFF}, u64{7}, u16{4})
        .add(u16{1}, u16{4}, u16{11}, u16{12}, u16{13}, u16{8})
        .add(u32{8}, u'-', u'w', u'\0', u'\0');
}
// Offsets have 32 bits here, but times shrink to 32 bits with a sign. The -1 has to be widened as
// a signed number, or it would become 4294967295.
entry_bytes middle_entry() {
    return entry_bytes()
        .add(u32{0x30004}, u16{16522}, u16{1})
        .add(u32{2}, std::int32_t{-1}, std::int32_t{7}, u16{4}, u16{0})
        .add(u16{1}, u32{4}, u16{11}, u16{12}, u16{13}, u16{8})
        .add(u32{8}, u32{8}, u'-', u'w', u'\0', u'\0', u16{2}, u32{4}, u16{1});
}
entry_bytes late_entry() {
    return entry_bytes()
        .add(u32{group_format_version - 1}, u16{16522}, u16{1})
        .add(u32{2}, u64{0xFFFFFFFFFFFFFFFF}, u64{7}, u16{4}, u16{0})
        .add(u16{1}, u32{4}, u16{11}, u16{12}, u16{13}, u16{8})
        .add(u32{8}, u32{8}, u'-', u'w', u'\0', u'\0', u32{4}, u16{2}, u16{1});
}

TEST_F(GroupEntry, OfOldVersionsStillTellTheirGlobalNames) {
    for (const entry_bytes& bytes : {oldest_entry(), middle_entry(), late_entry()}) {
        library.put(u"w.win", bytes);
        std::uint32_t status = 99;
        ob_group* group = ob_read_group_glbsym_from_lib(session, library.path(), u"w.win", &status);
        // The sizes are 52, 62 and 70 bytes, so the printed one tells which format failed.
        ASSERT_TRUE(group) << bytes.size();
        EXPECT_EQ(std::u16string(group->name()), u"w");
        EXPECT_EQ(static_cast<std::int64_t>(group->modified), -1);
        EXPECT_EQ(group->built, 7u);
        EXPECT_TRUE(group->is_development_only());
        ASSERT_EQ(group->symbols->count, 1u);
        EXPECT_EQ(group->symbols->entries[0].name_offset, 4u);
        EXPECT_EQ(group->symbols->entries[0].group_id, 11);
        EXPECT_EQ(group->symbols->entries[0].symbol_id, 13);
        EXPECT_TRUE(group->symbols->entries[0].is_declaration());
        shr_subpool_free(objmgr::group_heap(), group->subpool);

        EXPECT_EQ(ob_read_group_from_lib(session, library.path(), u"w.win", 5, &status), nullptr);
        EXPECT_EQ(status, 5u);
    }
}

TEST_F(GroupEntry, IsCountedBySectionWhileByteDumpsAreTraced) {
    std::string lines;
    // The callback gets its target through `context`, as it captures nothing. Narrowing char16_t
    // to char is enough for the ASCII text searched for below.
    auto collect = [](const char16_t* line, void* context) {
        std::u16string_view text = line;
        static_cast<std::string*>(context)->append(text.begin(), text.end());
    };
    shr_trace_context* trace = shr_trace_context_create_callback(collect, &lines);
    shr_trace_category_enable(trace, 29);
    {
        // Ends in this block, before the trace context it writes to is destroyed. The group is
        // written through the untraced session, so the lines come from the traced one alone.
        test_session traced(nullptr, trace);
        ob_group* built = group_builder(session).group();
        write(built);
        drop(built);
        std::uint32_t status;
        drop(ob_read_group_from_lib(traced, library.path(), u"w_main.win", 5, &status));
    }
    shr_trace_context_destroy(trace);
    EXPECT_NE(lines.find("Reading Object Group: w_main.win"), lines.npos);
    EXPECT_NE(lines.find("Group                    2            32   1%"), lines.npos) << lines;
}

TEST_F(GroupEntry, DevelopmentGroupsLoadWhereTheyAreMade) {
    ob_group* built = group_builder(session).group();
    built->flags = 1 << 2;
    std::vector<std::byte> bytes = write(built);
    drop(built);
    // The same bytes are read nine times. Modes 3 and 7 accept them, the other seven give status
    // 7.
    for (std::uint32_t mode = 0; mode <= 8; ++mode) {
        session->run_mode = mode;
        std::uint32_t status = 99;
        drop(read(bytes, &status));
        EXPECT_EQ(status, mode == 3 || mode == 7 ? 0u : 7u) << mode;
    }
}

}  // namespace
