// A group listed as text. The group of the system classes has everything that can be in one, except code.
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/tracecategories.h"
#include "testsession.h"
#include "win/utf8.h"

namespace {

TEST(GroupDumps, ListWhatAGroupHolds) {
    std::set<std::u16string> lines;
    const auto keep = [](const char16_t* text, void* all) {
        const std::u16string_view line(text);
        static_cast<std::set<std::u16string>*>(all)->emplace(
            line.substr(std::min(line.find_first_not_of(u" \t"), line.size())));
    };
    const std::unique_ptr<shr_trace_context, decltype(&shr_trace_context_destroy)> trace(
        shr_trace_context_create_callback(keep, &lines), shr_trace_context_destroy);
    test_session session(runtime_library_name, trace.get());
    ob_open_typedef_group(session, runtime_library_name, typedef_entry_name, 0);
    for (const std::uint32_t each : {trace::dumped_tables, trace::dumped_classes, trace::dumped_code})
        shr_trace_category_enable(trace.get(), each);
    ob_dump_group(session, session->system_typedef_group);
    for (const char16_t* each :
         {u"****** Type symbol table ******", u"Class tracefile  Super(407c) Nested(c000) ",
          u"Direct reference to native, field id: 0", u"-- function argument, 2 items --"})
        EXPECT_TRUE(lines.contains(each)) << win::to_utf8(each);
}

}  // namespace
