// What a development environment asks for: joined libraries, reports, and lists of what is to be compiled.
#include <filesystem>
#include <map>
#include <set>

#include "../../runtime/devtools/compilelists.h"
#include "../folders.h"
#include "builds/builds.h"
#include "devtools/sources.h"
#include "entryprogram.h"
#include "objmgr/elements.h"
#include "objmgr/libraryfiles.h"
#include "systemtypes/windows.h"

namespace {

namespace fs = std::filesystem;
std::string narrow(const char16_t* text) { return win::to_utf8(text); }

std::vector<std::u16string> entries(const std::u16string& library) {
    return libraries::entries_of(libraries::open(library.c_str(), SHR_LIB_READ).get(), nullptr);
}
std::string names_in(const std::u16string& library) {
    std::string names;
    for (const std::u16string& each : entries(library)) names += narrow(each.c_str()) + " ";
    return names;
}

class BuildTools : public testing::Test {
  protected:
    BuildTools() {
        const std::u16string all = compile();
        for (const std::u16string& each : {shop, tools}) shr_lib_create(nullptr, each.c_str(), nullptr);
        for (const std::u16string& each : entries(all)) {
            const bool is_of_shop = each.starts_with(u"shop") || each.starts_with(u"unused");
            const libraries::open_library from = libraries::open(all.c_str(), SHR_LIB_READ),
                                          to = libraries::open((is_of_shop ? shop : tools).c_str(),
                                                               SHR_LIB_READ_WRITE);
            if (each != source_notes_entry) shr_lib_entry_copy(from.get(), to.get(), each.c_str());
        }
        const char16_t* names[] = {shop.c_str(), tools.c_str()};
        ob_set_mode(session, mode_design);
        ob_set_liblist(session, names, 2, 0);
        ob_set_default_appl(session, names[0], u"shop");
    }

    // Compiles all sources as one folder, since they refer to each other.
    std::u16string compile() {
        const std::pair<const char*, const char*> files[] = {
            {"shop.sra",
             "global type shop from application\nend type\nevent open\ntill t\nt = create till\nend event\n"},
            {"unused.sru", "global type unused from nonvisualobject\nend type\n"},
            {"tool.sru",
             "global type tool from nonvisualobject\nlong size = 3\nend type\n"
             "public function long doubled (ref long number)\nreturn number * 2\nend function\n"},
            {"till.sru",
             "global type till from tool\nend type\nevent constructor\nsize = twice(size)\nend event\n"},
            {"twice.srf", "global function long twice (long a)\nreturn a * 2\nend function\n"},
            {"spare.sru", "global type spare from tool\nend type\n"}};
        const fs::path sources = folder.path() / "all";
        fs::create_directories(sources);
        for (const auto& [file, text] : files) write_file(sources / file, text);
        const std::u16string library = sources.u16string() + u".ovl";
        test_session compiling;
        EXPECT_TRUE(ob_compile_program(compiling, sources.u16string().c_str(), library.c_str()));
        if (compiling->compiler) ob_close_compiler(compiling);
        return library;
    }

    std::string text_of(const OB_REPORT_NODE* node) {
        if (!node) return "none";
        std::string text = narrow(node->name);
        std::string inner;
        for (const OB_REPORT_NODE* each : objmgr::elements<OB_REPORT_NODE>(node->children))
            inner += (inner.empty() ? "" : " ") + text_of(each);
        return inner.empty() ? text : text + "(" + inner + ")";
    }

    std::string compile_list() {
        std::uint32_t count, inconsistencies;
        ob_compile_pair* list =
            ob_build_ordered_compile_list(session, compile_choice::changed, &count, &inconsistencies);
        std::string text = std::to_string(inconsistencies);
        for (std::uint32_t i = 0; i < count; ++i) text += " " + narrow(list[i].source);
        ob_free_ordered_compile_list(session, list, count);
        return text;
    }

    temporary_folder folder;
    test_session session;
    const std::u16string shop = (folder.path() / "shop.ovl").u16string(),
                         tools = (folder.path() / "tools.ovl").u16string();
};

TEST_F(BuildTools, JoinWhatTheApplicationReaches) {
    const std::u16string target = (folder.path() / "all.ovd").u16string();
    const char16_t* inputs[] = {shop.c_str(), tools.c_str()};
    const ob_delivery merged[] = {ob_delivery::everything, ob_delivery::merged};
    char16_t** created = nullptr;
    std::uint32_t count = 0;
    const char16_t* duplicates;
    const auto build = [&](const ob_delivery* kinds) {
        return ob_create_consolidated_library(session, target.c_str(), 2, inputs, kinds, 0, nullptr, nullptr,
                                              &created, &count, &duplicates);
    };
    ASSERT_EQ(build(merged), 1u);
    EXPECT_EQ(names_in(target), "shop.apl unused.udo till.udo tool.udo twice.fun ");
    EXPECT_EQ(count, 0u);
    shr_delete(created);
    EXPECT_EQ(build(merged), 0u);  // it doesn't replace a file, which may be an input

    fs::remove(fs::path(target));
    const ob_delivery apart[] = {ob_delivery::everything, ob_delivery::separate};
    ASSERT_EQ(build(apart), 1u);
    ASSERT_EQ(count, 1u);
    EXPECT_EQ(names_in(created[0]), "tool.udo spare.udo till.udo twice.fun ");
    shr_delete(created[0]);
    shr_delete(created);
}

TEST_F(BuildTools, TellWhatNamesWhat) {
    OB_REPORT_NODE* all = ob_create_appl_report(session);
    EXPECT_EQ(text_of(all), "shop(till(tool twice))");
    ob_free_appl_report(session, all);
    OB_REPORT_NODE* one =
        ob_create_object_report(session, tools.c_str(), u"till", system_type::userobject::id);
    EXPECT_EQ(text_of(one), "till(tool twice)");
    ob_free_appl_report(session, one);
    EXPECT_EQ(ob_create_object_report(session, tools.c_str(), u"gone", system_type::userobject::id), nullptr);
}

TEST_F(BuildTools, ListWhatIsToBeCompiled) {
    EXPECT_EQ(compile_list(), "0");
    {
        const libraries::open_library to = libraries::open(tools.c_str(), SHR_LIB_READ_WRITE);
        ASSERT_EQ(shr_lib_entry_delete(to.get(), u"tool.udo"), SHR_LIB_OK);
    }
    // The ancestor goes before its descendants.
    EXPECT_EQ(compile_list(), "1 tool.sru till.sru shop.sra spare.sru");
}

TEST_F(BuildTools, RunNothingOfWhichOnlyTheDeclarationsAreCompiled) {
    ASSERT_TRUE(ob_open_compiler(session));
    const char16_t *library = shop.c_str(), *entry = u"shop.apl";
    EXPECT_EQ(ob_compile_lib_typedefs(session, library, entry, 0), compiled);
    EXPECT_EQ(compile_list(), "2 shop.sra");
    EXPECT_EQ(ob_load_group_by_lib_entry(session, library, entry, lock_none, 0), nullptr);
    EXPECT_EQ(session->last_status, group_development_only);
    EXPECT_EQ(ob_compile_lib_entry(session, library, entry, 0), compiled);
    EXPECT_EQ(compile_list(), "0");
    ob_close_compiler(session);
}

// An entry without a source is kept, since it could not be made again.
TEST_F(BuildTools, ForgetWhatIsCompiledAnew) {
    {
        const libraries::open_library to = libraries::open(tools.c_str(), SHR_LIB_READ_WRITE);
        ASSERT_EQ(shr_lib_entry_delete(to.get(), u"spare.sru"), SHR_LIB_OK);
    }
    std::uint32_t count;
    ob_compile_pair* list = ob_build_compile_list(session, &count);
    std::set<std::string> sources;
    for (std::uint32_t i = 0; i < count; ++i) sources.insert(narrow(list[i].source));
    ob_free_ordered_compile_list(session, list, count);
    EXPECT_EQ(sources,
              (std::set<std::string>{"shop.sra", "unused.sru", "till.sru", "tool.sru", "twice.srf"}));
    EXPECT_EQ(names_in(tools).find("tool.udo"), std::string::npos);
    EXPECT_NE(names_in(tools).find("spare.udo"), std::string::npos);
}

TEST_F(BuildTools, GiveOldFunctionsTheirPrototypes) {
    const auto write = [&](const char16_t* entry, std::string_view bytes) {
        const libraries::open_library to = libraries::open(tools.c_str(), SHR_LIB_READ_WRITE);
        ASSERT_EQ(shr_lib_entry_open(to.get(), entry, SHR_LIB_WRITE, nullptr), SHR_LIB_OK);
        shr_lib_entry_write(to.get(), bytes.data(), static_cast<std::uint32_t>(bytes.size()));
        ASSERT_EQ(shr_lib_entry_close(to.get()), SHR_LIB_OK);
    };
    const auto source = [&] {
        const libraries::open_library from = libraries::open(tools.c_str(), SHR_LIB_READ);
        char16_t* text = nullptr;
        std::int32_t found;
        shr_lib_entry_read_text(from.get(), u"twice.srf", session->heap, &text, &found);
        const shr::heap_owner read(session->heap, text);
        return text ? narrow(text) : std::string();
    };
    const std::string before = source();
    EXPECT_EQ(ob_convert_to_ver2_source(session, tools.c_str(), u"twice.fun"), 1);
    EXPECT_EQ(source(), before) << "it is no old one";

    const std::u16string type = u"global type twice from function_object\r\nend type\r\n",
                         head = u"global function long twice (long a)",
                         body = u";return a * 2\r\nend function\r\n", old = type + head + body;
    write(u"twice.srf", {reinterpret_cast<const char*>(old.data()), old.size() * 2});
    write(u"twice.fun", std::string_view("\5\0\0\0\0\0\1\0", 8));
    std::uint32_t is_readable;
    EXPECT_EQ(ob_is_vers2_obj(session, tools.c_str(), u"twice.fun", &is_readable), 0);
    EXPECT_EQ(is_readable, 1u);
    EXPECT_EQ(ob_convert_to_ver2_source(session, tools.c_str(), u"twice.fun"), 1);
    EXPECT_EQ(
        source(),
        narrow((type + u"forward prototypes\r\n" + head + u"\r\nend prototypes\r\n" + head + body).c_str()));
}

TEST_F(BuildTools, ListDescendantsBehindTheirAncestors) {
    std::uint32_t count;
    ob_hierarchy_record* list = ob_build_hierarchy_list(session, &count, system_type::userobject::id);
    std::map<std::string, std::string> ancestors;
    for (std::uint32_t i = 0; i < count; ++i) {
        const std::uint32_t ancestor = list[i].ancestor;
        EXPECT_TRUE(ancestor == 65535 || ancestor < i);
        ancestors[narrow(list[i].name)] = ancestor < i ? narrow(list[ancestor].name) : "";
    }
    const std::map<std::string, std::string> expected{
        {"unused", ""}, {"tool", ""}, {"till", "tool"}, {"spare", "tool"}};
    EXPECT_EQ(ancestors, expected);
    ob_free_hierarchy_list(session, list, count);
}

}  // namespace
