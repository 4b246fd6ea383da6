#include "shr/trace.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "../folders.h"
#include "shr/format.h"

namespace {

struct Trace : testing::Test {
    std::vector<std::u16string> lines;
    shr_trace_context* context = shr_trace_context_create_callback(
        [](const char16_t* text, void* to) { static_cast<Trace*>(to)->lines.emplace_back(text); }, this);
    Trace() { shr_trace_select(context); }
    ~Trace() override {
        shr_trace_force(false);
        shr_trace_context_destroy(context);
    }
};

}  // namespace

TEST_F(Trace, WritesWhatIsEnabled) {
    shr_trace_printf(0, "off\n");
    EXPECT_FALSE(shr_trace_active(context));
    shr_trace_category_enable(context, 31);
    shr_trace_category_enable(context, 127);
    shr_trace_category_enable(context, 127);
    shr_trace_printf(0, "always ");
    shr_trace_printf(31, "%s\ntwo", u"one");
    shr_trace_printf(32, "never\n");
    shr_trace_printf(4000, "never\n");
    shr_trace_category_disable(context, 31);
    EXPECT_TRUE(shr_trace_active(context));
    shr_trace_category_disable(context, 127);
    EXPECT_FALSE(shr_trace_active(context));
    shr_trace_force(true);
    shr_trace_printf(77, " forced\n");
    EXPECT_EQ(lines, (std::vector<std::u16string>{u"always one", u"two forced"}));
}

TEST_F(Trace, IndentsInsideFunctions) {
    shr_trace_category_enable(context, 3);
    {
        shr::trace_scope outer(context, 3, "outer");
        shr::trace_scope hidden(context, 4, "hidden");
        shr::trace_scope inner(context, 3, "inner");
        shr_trace_printf(3, "line\n%Inext\n");
    }
    shr_trace_outdent(context);
    shr_trace_printf(3, "end\n");
    EXPECT_EQ(lines, (std::vector<std::u16string>{u"Enter outer", u"  Enter inner", u"    line", u"    next",
                                                  u"  Leave inner", u"Leave outer", u"end"}));
}

TEST(TraceThreads, LinesOfOneFileStayWhole) {
    const temporary_folder folder;
    const std::string path = folder.path() / "trace ü.txt";
    std::u16string wide_path = shr::format("%S", path.c_str());
    shr_trace_context* context = shr_trace_context_create(wide_path.c_str());
    ASSERT_TRUE(context);
    shr_trace_category_enable(context, 1);
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 4; ++thread) {
        threads.emplace_back([=] {
            shr_trace_select(context);
            for (int i = 0; i < 200; ++i) shr_trace_printf(1, "%s%d\n", u"é", thread);
        });
    }
    for (std::thread& thread : threads) thread.join();
    shr_trace_context_destroy(context);
    std::ifstream file(path);
    int count = 0;
    for (std::string line; std::getline(file, line); ++count) EXPECT_EQ(line.size(), 3u) << line;
    EXPECT_EQ(count, 800);
}
