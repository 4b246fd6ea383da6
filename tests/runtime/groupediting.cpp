#include "objmgr/editing.h"

#include <sys/resource.h>

#include <csignal>

#include "../../runtime/objmgr/groups/sessiongroups.h"
#include "classbuilder.h"
#include "folders.h"
#include "objmgr/compilercontext.h"
#include "objmgr/objects.h"
#include "objmgr/properties.h"
#include "win/module.h"
#include "win/utf8.h"

namespace {

std::string narrow(std::u16string_view text) { return {text.begin(), text.end()}; }

// Edits windows that have all that a library stores: source, properties, variables, a picture and functions.
class GroupEditing : public testing::Test {
  protected:
    COB_THIS* session() const { return program.session(); }
    const char16_t* home() const { return program.library.path(); }

    // Changes the group's text: its source, a property and a variable.
    void set_text(ob_group* group, const std::u16string& text) {
        char16_t* source = shr_heap_strdup(session()->heap, text.c_str(), group->subpool);
        ob_class_id main = class_of(program.handle(group));
        ob_set_class_source(session(), group, main, source, static_cast<std::uint32_t>(text.size()) + 1);
        ob_class_properties* entry = ob_create_class_properties(session(), group, main);
        entry->properties.items.clear();
        EXPECT_EQ(entry->properties.addProperty(u"text", text.c_str()), 0);
        std::uint32_t error;
        ob_looksym* variables = session()->group_table[group->id].shared_variables;
        ob_index index = ob_looksym_reference(session(), variables, u"length");
        if (index == no_index)
            index =
                ob_var_declare(session(), variables, u"length", value_word::inline32, 0, type_long, &error);
        variables->entry(index)->value.bits = text.size();
    }
    std::uint16_t add(const std::u16string& name, const std::string& ancestor = "window") {
        std::u16string entry = name + u".win";
        ob_group* group = program.add(
            entry.c_str(),
            ("class " + narrow(name) + " < " + ancestor + "\n  function of_size -(int a) long\n").c_str());
        set_text(group, u"one");
        EXPECT_TRUE(ob_group_save(session(), group->id, home(), u"first"));
        program.library.put((name + u".bin").c_str(), "picture");
        return group->id;
    }

    // Lists the functions that the class implements itself.
    static std::string functions(COB_THIS* session, ob_group* group, ob_class_id class_id) {
        std::string names;
        const ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
        for (std::uint32_t slot = 0; slot < record->ext->vtable_count; ++slot) {
            const ob_vtable_entry& entry = record->vtable[slot];
            if (!entry.is_empty() && entry.group_id == group->id && entry.class_id == class_id)
                names +=
                    " " + narrow(group->types->name_pool->text(record->prototypes[entry.prototype].name));
        }
        return names;
    }

    // Returns what another process would read of a window, by a session that shares no groups with this one.
    std::string found(const test_library& library, const std::u16string& name) const {
        std::string all = find(library, name);
        rt_set_current_this(session());
        return all;
    }
    std::string find(const test_library& library, const std::u16string& name) const {
        static int count = 0;
        std::u16string other = u"/none" + std::u16string(1, static_cast<char16_t>(u'0' + ++count)) + u".ovl";
        const char16_t* libraries[] = {library.path(), home(), other.c_str()};
        test_session reader(program.system.path());
        EXPECT_EQ(ob_set_liblist(reader, libraries, 3, 0), 1);
        std::uint16_t id;
        ob_class_id main = ob_global_class_search(reader, name.c_str(), &id);
        if (main == no_class || std::u16string_view(ob_get_group_lib(reader, id)) != library.path())
            return "";
        const ob_looksym* variables = reader->group_table[id].shared_variables;
        std::uint64_t length =
            variables
                ->entry(ob_looksym_reference(reader, &find_group(reader, id)->shared_variables, u"length"))
                ->value.bits;
        const char16_t* text = ob_get_class_property(reader, class_handle(id, main), u"text");
        std::vector<std::byte> source = library.get((name + u".srw").c_str());
        std::u16string_view source_text(reinterpret_cast<const char16_t*>(source.data()), source.size() / 2);
        std::vector<std::byte> picture = library.get((name + u".bin").c_str());
        return std::to_string(length) + ' ' + (text ? narrow(text) : "-") + ' ' +
               narrow(source_text.substr(0, source_text.find(u'\r'))) + ' ' +
               std::string(reinterpret_cast<const char*>(picture.data()), picture.size()) +
               functions(reader, find_group(reader, id), main);
    }
    static constexpr char all_of_one[] = "3 one one picture of_size",
                          all_of_other[] = "5 other other picture of_size";

    class_program program;
    test_library target{"target"};
};

TEST_F(GroupEditing, EntriesAreCopiedMovedAndDeletedTogether) {
    add(u"w_a");
    EXPECT_EQ(found(program.library, u"w_a"), all_of_one);

    target.put(u"w_a.prp", "of another object");
    EXPECT_TRUE(ob_copy_group_with_name(session(), u"w_a.win", home(), target.path()));
    EXPECT_EQ(found(target, u"w_a"), all_of_one);
    EXPECT_TRUE(ob_delete_group_with_name(session(), target.path(), u"w_a", 16522));
    EXPECT_EQ(target.names(), "");
    EXPECT_EQ(found(program.library, u"w_a"), all_of_one);

    EXPECT_TRUE(ob_move_group_with_name(session(), u"w_a.win", home(), home()));
    EXPECT_EQ(found(program.library, u"w_a"), all_of_one);
    EXPECT_TRUE(ob_move_group_with_name(session(), u"w_a.win", home(), target.path()));
    EXPECT_EQ(program.library.names(), "");
    EXPECT_EQ(found(target, u"w_a"), all_of_one);

    EXPECT_FALSE(ob_copy_group_with_name(session(), u"w_none.win", home(), target.path()));
    EXPECT_FALSE(ob_move_group_with_name(session(), u"w_none.win", home(), target.path()));
    EXPECT_FALSE(ob_delete_group_with_name(session(), home(), u"w_none", 16522));
    EXPECT_FALSE(ob_copy_group_with_name(session(), u"w_a.win", target.path(), u"/none.ovl"));
}

TEST_F(GroupEditing, ASourceControlHearsOfSaving) {
    const std::string library = read_file(win::to_utf8(win::runtime_folder()) + "/debuggertest.so");
    static const std::vector<std::byte> image(
        reinterpret_cast<const std::byte*>(library.data()),
        reinterpret_cast<const std::byte*>(library.data()) + library.size());
    win::register_module("ovSourceControl190.dll", image);
    const HMODULE control = LoadLibraryW(u"ovSourceControl190.dll");
    ASSERT_TRUE(control);
    add(u"w_a");
    const std::u16string_view path = home();
    const auto told = reinterpret_cast<const char16_t* (*)()>(GetProcAddress(control, "what_was_told"));
    EXPECT_EQ(told(), std::u16string(path.substr(path.rfind(u'/') + 1)) + u" saved; released; ");
}

TEST_F(GroupEditing, ACopyIsAGroupOfItsOwn) {
    std::uint16_t id = add(u"w_a");
    std::uint16_t copy = ob_copy_group(session(), id, u"w_b", target.path());
    ASSERT_NE(copy, no_index);
    EXPECT_EQ(std::u16string(session()->group_table[copy].entry_name), u"w_b.win");
    EXPECT_EQ(found(target, u"w_b"), "");
    set_text(find_group(session(), id), u"other");
    EXPECT_TRUE(ob_group_save(session(), copy, target.path(), nullptr));
    EXPECT_EQ(found(target, u"w_b"), all_of_one);
    EXPECT_EQ(found(program.library, u"w_a"), all_of_one);
    EXPECT_TRUE(ob_group_save(session(), id, home(), nullptr));
    EXPECT_EQ(found(program.library, u"w_a"), all_of_other);
    EXPECT_EQ(ob_copy_group(session(), no_index, u"w_b", target.path()), no_index);
}

TEST_F(GroupEditing, ARenamedGroupReplacesAnotherWhenItIsSaved) {
    std::uint16_t id = add(u"w_a"), other = add(u"w_b");
    set_text(find_group(session(), id), u"other");
    EXPECT_TRUE(ob_rename_group(session(), id, u"w_b"));
    EXPECT_FALSE(session()->group_table[other].entry_name);
    EXPECT_EQ(found(program.library, u"w_b"), all_of_one);
    EXPECT_TRUE(ob_group_save(session(), id, home(), nullptr));
    EXPECT_EQ(found(program.library, u"w_b"), all_of_other);
    EXPECT_EQ(found(program.library, u"w_a"), all_of_one);

    std::uint16_t derived = add(u"w_derived", "w_b");
    EXPECT_FALSE(ob_rename_group(session(), derived, u"w_b"));
    EXPECT_EQ(session()->last_status, group_not_created);
    EXPECT_TRUE(session()->group_table[id].reference);
    EXPECT_EQ(std::u16string(find_group(session(), derived)->name()), u"w_derived");
}

TEST_F(GroupEditing, TheNamespaceOfTheSourceIsPartOfTheName) {
    std::uint16_t id = add(u"w_a");
    compiler_context context{.current_namespace = u"space"};
    session()->compiler = &context;
    EXPECT_TRUE(ob_group_save(session(), id, home(), nullptr));
    session()->compiler = nullptr;
    EXPECT_EQ(program.library.names(), "space::w_a.win space::w_a.srw space::w_a.bin space::w_a.prp");
    EXPECT_EQ(found(program.library, u"space::w_a"), all_of_one);
    EXPECT_EQ(std::u16string(find_group(session(), id)->entry_name), u"space::w_a.win");
}

TEST_F(GroupEditing, WhatWasNotLoadedComesAlong) {
    std::uint16_t id = add(u"w_a");
    ob_restore_group(session(), id);
    EXPECT_TRUE(ob_rename_group(session(), id, u"w_b"));
    EXPECT_TRUE(ob_move_group(session(), id, target.path()));
    EXPECT_TRUE(ob_move_group(session(), id, target.path()));
    EXPECT_EQ(std::u16string(ob_get_group_lib(session(), id)), target.path());
    EXPECT_EQ(target.names(), "");
    EXPECT_TRUE(ob_group_save(session(), id, target.path(), nullptr));
    EXPECT_EQ(found(target, u"w_b"), all_of_one);

    ob_restore_group(session(), id);
    EXPECT_TRUE(ob_group_save(session(), id, target.path(), nullptr));
    EXPECT_EQ(found(target, u"w_b"), all_of_one);
    EXPECT_TRUE(ob_group_save(session(), id, home(), nullptr));
    EXPECT_EQ(found(program.library, u"w_b"), all_of_one);
    target.put(u"w_b.srw", "other");
    EXPECT_TRUE(ob_group_save(session(), id, home(), nullptr));
    EXPECT_EQ(found(program.library, u"w_b"), all_of_one);
    EXPECT_TRUE(ob_delete_group(session(), id));
    EXPECT_EQ(program.library.names(), "w_a.win w_a.srw w_a.prp w_a.bin");
    EXPECT_EQ(target.names(), "w_b.win w_b.srw w_b.bin w_b.prp");
}

TEST_F(GroupEditing, TheWorkingGroupKeepsWhatIsNotSaved) {
    std::uint16_t id = add(u"w_a");
    auto text = [&] {
        return narrow(ob_get_class_property(session(), program.handle(find_group(session(), id)), u"text"));
    };
    set_text(find_group(session(), id), u"other");
    ob_save_working_group(session(), id);
    EXPECT_EQ(text(), "one");
    ob_restore_working_group(session(), id);
    EXPECT_FALSE(session()->groups->working);
    EXPECT_EQ(text(), "other");
    EXPECT_EQ(found(program.library, u"w_a"), all_of_one);
    ob_restore_group(session(), id);
    EXPECT_EQ(text(), "one");

    set_text(find_group(session(), id), u"other");
    ob_save_working_group(session(), id);
    ob_restore_working_group(session(), id);
    EXPECT_TRUE(ob_group_save(session(), id, home(), nullptr));
    // Only the variable `length` has its former value again.
    EXPECT_EQ(found(program.library, u"w_a"), "3 other other picture of_size");

    set_text(find_group(session(), id), u"third");
    ob_save_working_group(session(), id);
    ob_delete_working_group(session());
    EXPECT_EQ(text(), "other");
}

TEST_F(GroupEditing, AWorkingGroupFindsItsAncestorsAgain) {
    add(u"w_base");
    std::uint16_t id = add(u"w_derived", "w_base");
    auto ancestor = [&] {
        ob_group* group = find_group(session(), id);
        return narrow(
            ob_get_runtime_class(session(), group, class_of(program.handle(group)))->ancestor->class_name);
    };
    EXPECT_EQ(ancestor(), "w_base");
    ob_save_working_group(session(), id);
    ob_clear_unlocked_groups(session());
    ob_restore_working_group(session(), id);
    EXPECT_EQ(ancestor(), "w_base");
    EXPECT_TRUE(ob_lock_group(session(), id, 0));
    ob_clear_unlocked_groups(session());
    EXPECT_EQ(ancestor(), "w_base");
    ob_save_working_group(session(), id);  // the session frees the working group
}

TEST_F(GroupEditing, AnotherRecordTakesTheSlot) {
    std::uint16_t id = add(u"w_a"), other = add(u"w_b");
    std::uint32_t status;
    ob_group* record = ob_read_group_from_lib(session(), home(), u"w_a.win", 0, &status);
    ASSERT_TRUE(record);
    EXPECT_FALSE(ob_replace_group(session(), id, find_group(session(), other)));
    EXPECT_TRUE(ob_replace_group(session(), id, record));
    EXPECT_EQ(find_group(session(), id), record);
    EXPECT_EQ(record->id, id);
    EXPECT_EQ(std::u16string(record->entry_name), u"w_a.win");
}

TEST_F(GroupEditing, AWindowKeepsItsOtherFlags) {
    std::uint16_t id = add(u"w_a");
    ob_group* group = find_group(session(), id);
    group->flags = 0xFF01;
    for (std::uint32_t flag : {1u, 0u}) {
        EXPECT_TRUE(ob_group_save_win(session(), id, home(), nullptr, flag));
        std::uint32_t status;
        shr::heap_owner header(session()->heap, ob_read_group_header(session(), home(), u"w_a.win", &status));
        EXPECT_EQ(header->flags, 0xFF01 | flag << 1);
    }
}

// Each round lets a later allocation fail, until none does.
TEST_F(GroupEditing, ASaveIsWholeOrChangesNothing) {
    std::uint16_t id = add(u"w_a");
    for (std::uint64_t nth = 1, left = 0; left == 0; ++nth) {
        set_text(find_group(session(), id), u"other");
        shr_fail_allocation(nth);
        ob_flag saved = ob_group_save(session(), id, home(), nullptr);
        left = shr_fail_allocation(0);
        ASSERT_EQ(found(program.library, u"w_a"), saved ? all_of_other : all_of_one) << nth;
        set_text(find_group(session(), id), u"one");
        EXPECT_TRUE(ob_group_save(session(), id, home(), nullptr));
    }
}

// Lets the library grow by 8 KB at most, as on a full disk.
class full_disk {
  public:
    explicit full_disk(const test_library& library) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &former_);
        rlimit limit = former_;
        limit.rlim_cur = std::filesystem::file_size(std::filesystem::path(library.path())) + 8192;
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~full_disk() { setrlimit(RLIMIT_FSIZE, &former_); }

  private:
    rlimit former_;
};

TEST_F(GroupEditing, WhatFindsNoRoomStaysWhereItWas) {
    std::uint16_t id = add(u"w_a");
    std::string large(200'000, 'x');
    program.library.put(u"w_a.bin", large);
    EXPECT_TRUE(ob_copy_group_with_name(session(), u"w_a.win", home(), target.path()));
    target.put(u"w_a.bin", "picture");
    test_library full("full");
    {
        full_disk disk(full);
        EXPECT_FALSE(ob_copy_group_with_name(session(), u"w_a.win", home(), full.path()));
        EXPECT_FALSE(ob_move_group_with_name(session(), u"w_a.win", home(), full.path()));
        set_text(find_group(session(), id), u"other");
        EXPECT_FALSE(ob_group_save(session(), id, full.path(), nullptr));
        EXPECT_EQ(std::u16string(ob_get_group_lib(session(), id)), home());
    }
    EXPECT_EQ(full.names(), "");
    EXPECT_EQ(found(program.library, u"w_a"), "3 one one " + large + " of_size");
    EXPECT_TRUE(ob_group_save(session(), id, full.path(), nullptr));
    EXPECT_EQ(found(full, u"w_a"), "5 other other " + large + " of_size");
}

TEST_F(GroupEditing, SourceThatCannotBeCompiledSaysSo) {
    std::uint16_t id = add(u"w_a");
    EXPECT_TRUE(ob_load_group_source(session(), id));
    ob_restore_group(session(), id);
    EXPECT_FALSE(ob_load_group_source(session(), id));
    EXPECT_NE(session()->last_status, 0u);
    EXPECT_FALSE(ob_recompile_group_scripts(session(), id));
    std::uint16_t edited = add(u"w_b");
    set_text(find_group(session(), edited), u"other");
    EXPECT_FALSE(ob_recompile_group_scripts(session(), edited));
    EXPECT_TRUE(ob_group_save(session(), edited, home(), nullptr));
    EXPECT_EQ(found(program.library, u"w_b"), all_of_other);
    EXPECT_FALSE(ob_load_group_source(session(), no_index));
    EXPECT_TRUE(ob_recompile_group_scripts(session(), no_index));
}

}  // namespace
