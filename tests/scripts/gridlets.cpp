// One table, `gridlets/every`, calls the functions of Gridlets. As a script it is a test by itself; here it
// is complete, and holds for children, too.
#include <fcntl.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "script.h"

namespace {

std::string small_letters_of(const std::string& file) {
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    std::string made = text.str();
    std::ranges::transform(made, made.begin(), [](unsigned char each) { return std::tolower(each); });
    return made;
}

}  // namespace

TEST(Gridlets, HaveAllFunctionsInOneTable) {
    const std::string table = small_letters_of(test_data("/scripts/gridlets/every/every.sru"));
    std::istringstream classes(small_letters_of(source_folder("/runtime/classes/gridlet.txt")));
    bool are_of_gridlets = false;
    for (std::string line; std::getline(classes, line);) {
        if (!line.starts_with(' ')) are_of_gridlets = line.starts_with("group gridletfunctions");
        std::string word, name;
        std::istringstream(line) >> word >> name;
        if (!are_of_gridlets || word != "function") continue;
        for (const char* object : {" store.", " bare."})
            EXPECT_NE(table.find(object + name + "("), std::string::npos) << object << name;
    }
}

TEST(Gridlets, CanDoAsChildrenWhatTheyCanDoAlone) {
    script_program("scripts/gridlets/every",
                   {{"datastore store ", "gridletchild store "},
                    {"store = create datastore", "holder.GetChild(\"number\", store)"}})
        .run();
}

TEST(GridletsDeathTest, AreThereAtTheSecondTry) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const script_program program("gridlets/unloaded.sru");
    const auto comes_at_the_second_try = [&] {
        script_run run(program);
        run.call("begin");
        std::vector<int> taken;
        while (taken.empty() || taken.back() >= 0) taken.push_back(open("/dev/null", O_RDONLY));
        const std::string first = run.call("count_rows");
        for (const int each : taken) close(each);
        std::cerr << first;
        return run.call("begin") + run.call("count_rows") == "long 1";
    };
    EXPECT_EXIT(_exit(comes_at_the_second_try() ? 0 : 1), testing::ExitedWithCode(0), "error 112");
}
