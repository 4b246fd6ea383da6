// Extension libraries, imported into a session's library and by the import command.
#include "extensionimport.h"

#include "entryprogram.h"
#include "win/module.h"

namespace {

constexpr char16_t extension[] = u"describedtest.dll";

class ExtensionImport : public entry_program {
  protected:
    ExtensionImport() : module_(LoadLibraryW(extension)) {
        file_ = win::module_path(module_);
        command_target_ = std::u16string(library()) + u".ovd";
    }
    ~ExtensionImport() {
        FreeLibrary(module_);
        std::filesystem::remove(command_target_);
    }

    template <typename Unit>
    void describe(const Unit* text) {
        using function = void (*)(const void*, unsigned);
        reinterpret_cast<function>(GetProcAddress(module_, "describe"))(text,
                                                                        sizeof(Unit) == 2 ? 0x10000 : 0xFFFF);
    }
    std::int32_t import_for_session() {
        return ob_convert_ovx_to_native_groups(session, library(), extension);
    }
    // Runs the import command and returns its output.
    std::string import_by_command(const char16_t* option = nullptr) {
        std::vector<const char16_t*> arguments{u"import", command_target_.c_str(), file_.c_str()};
        if (option) arguments.insert(arguments.begin() + 1, option);
        testing::internal::CaptureStdout();
        result_ = ob_save_dll_to_ovd(static_cast<std::int32_t>(arguments.size()), arguments.data());
        std::fflush(stdout);
        return testing::internal::GetCapturedStdout();
    }

    // Returns the number, signature, slot and kind of each method.
    std::string methods(const char16_t* from, const char16_t* entry) {
        EXPECT_EQ(ob_set_liblist(session, &from, 1, 0), 1);
        const std::string all = methods_in(ob_load_group_by_lib_entry(session, from, entry, lock_none, 0));
        const char16_t* own = library();
        EXPECT_EQ(ob_set_liblist(session, &own, 1, 0), 1);
        return all;
    }
    std::string methods_in(ob_group* group) {
        if (!group) return "none";
        ob_group* holder = group;
        const ob_class_entry* record =
            ob_get_class_entry(session, &holder, ob_type_reference(session, group, group->name()));
        std::string text;
        for (std::uint32_t i = 0; i < record->ext->prototype_count; ++i) {
            const ob_prototype& each = record->prototypes[i];
            text += std::to_string(each.module_index) + " " +
                    win::to_utf8(group->types->prototype_pool->text(each.signature)) + " " +
                    win::to_utf8(group->types->name_pool->text(each.name)) +
                    (each.kind() == routine_extension ? "" : " of another kind") +
                    (each.slot < 2 ? " in slot " + std::to_string(each.slot) : "") + "\n";
        }
        return text;
    }

    HMODULE module_;
    std::u16string file_, command_target_;
    std::int32_t result_ = 0;
};

constexpr char16_t classes[] =
    u"forward\nclass n_total from nonvisualobject\nend forward\n"
    u"class n_user from n_total\nfunction N_Total of_total(n_later other)\nend class\n"
    u"class n_total from nonvisualobject\n"
    u"event long changed(long row)\n"
    u"function decimal of_add(ref long values[], readonly string name)\n"
    u"subroutine of_clear()\n"
    u"event hidden ovm_showwindow\n"
    u"function void of_clear(int numbers[2 to 5, 3])\n"
    u"event void done()\n"
    u"end class\n"
    u"class n_later from nonvisualobject\nend class\n"
    u"globalfunctions\nfunction string f_text(any value)\nend globalfunctions\n";

TEST_F(ExtensionImport, BothWaysMakeTheSame) {
    describe(classes);
    ASSERT_EQ(import_for_session(), import_done) << program.messages();
    EXPECT_EQ(import_by_command(), "Adding file: " + win::to_utf8(file_) +
                                       " into OVD:" + win::to_utf8(command_target_) + " ... Succeeded!\n");
    ASSERT_EQ(result_, 1);
    for (const char16_t* each : {u"n_user.udo", u"n_total.udo", u"n_later.udo", u"f_text.fun"})
        EXPECT_EQ(methods(library(), each), methods(command_target_.c_str(), each));
    EXPECT_EQ(methods(library(), u"n_total.udo"),
              "0 LL +changed\n1 MRL[]XS of_add\n2 Q of_clear\n3 LBL +hidden\n4 QI[2TO5,3] of_clear\n"
              "5 Q +done\n6 Q +create in slot 0\n7 Q +destroy in slot 1\n");
    EXPECT_EQ(methods(library(), u"f_text.fun"), "0 SA f_text\n");
}

TEST_F(ExtensionImport, NarrowTextsAreRead) {
    describe("class n_größe from userobject\nend class\n");
    ASSERT_EQ(import_for_session(), import_done) << program.messages();
    const std::string text = source(u"n_größe.sru");
    EXPECT_NE(text.find("integer width = 400\ninteger height = 200\n"), text.npos);
    EXPECT_EQ(methods(library(), u"n_größe.udo"), "0 Q +create in slot 0\n1 Q +destroy in slot 1\n");
}

// The class that is there already goes on working.
TEST_F(ExtensionImport, FailuresChangeNothing) {
    describe(u"class n_one from nonvisualobject\nfunction long f()\nend class");
    ASSERT_EQ(import_for_session(), import_done);
    import_by_command();
    const std::string entries = program.library().names(), there = source(u"n_one.sru");
    struct example {
        std::u16string text;
        import_status status;
        std::string told;
    };
    const std::string crashed = "An exception throwed during parsing descriptions or building groups. \n";
    const example examples[] = {
        {u"class n_one nonvisualobject", import_not_understood,
         "Command syntax error at line 1. Found 'nonvisualobject', expected '<from>'\n"},
        {u"class n_two from n_missing\nend class", import_not_compiled,
         "n_two.sru(6): The ancestor n_missing is no known type\nn_two.sru(9): There is no type n_two\n"},
        {u"class n_one from nonvisualobject\nfunction t_missing f()\nend class", import_not_compiled,
         "n_one.sru(12): There is no type t_missing\n"},
        {u"", import_not_understood, crashed},
    };
    const std::string failed = "Adding file: " + win::to_utf8(file_) +
                               " into OVD:" + win::to_utf8(command_target_) + " ... Failed!\n";
    for (const example& each : examples) {
        describe(each.text.empty() ? nullptr : each.text.c_str());
        EXPECT_EQ(import_for_session(), each.status) << win::to_utf8(each.text);
        EXPECT_EQ(import_by_command(u"+"), each.told + failed);
        EXPECT_EQ(import_by_command(), each.told + failed);
        EXPECT_EQ(result_, 0);
        EXPECT_EQ(program.library().names(), entries);
        EXPECT_EQ(source(u"n_one.sru"), there);
        EXPECT_EQ(methods(command_target_.c_str(), u"n_one.udo"),
                  "0 L f\n1 Q +create in slot 0\n2 Q +destroy in slot 1\n");
    }
    EXPECT_NE(program.messages().find("There is no type t_missing"), std::string::npos);
    EXPECT_EQ(ob_convert_ovx_to_native_groups(session, library(), u"missing.dll"), import_not_loaded);
    EXPECT_EQ(ob_convert_ovx_to_native_groups(session, library(), u"libm.so.6"), import_no_description);
}

TEST_F(ExtensionImport, CommandReplacesOrExtendsALibrary) {
    const auto has = [&](const char16_t* entry) { return methods(command_target_.c_str(), entry) != "none"; };
    describe(u"class n_one from nonvisualobject\nend class");
    import_by_command(u"+");
    describe(u"class n_two from n_one\nend class");
    import_by_command(u"+");
    EXPECT_TRUE(has(u"n_one.udo") && has(u"n_two.udo"));
    describe(u"class n_three from nonvisualobject\nend class");
    import_by_command();
    EXPECT_TRUE(has(u"n_three.udo") && !has(u"n_one.udo"));
}

}  // namespace
