/*
 * Compiles sources on demand and prints what came of it, rather than checking much. One test takes
 * its source from the environment variable SOURCE and, if FUN is set too, prints the listing of
 * that routine. The other times a hundred entries twice, once through the library and once added
 * directly to a program, and prints both times in seconds.
 */
#include <fstream>
#include <iostream>
#include "entryprogram.h"
#include "listing.h"
TEST(Trial, Compiles) {
    source_program program;
    const char* file = getenv("SOURCE");
    std::ifstream in(file);
    std::string text((std::istreambuf_iterator<char>(in)), {});
    std::filesystem::path path(file);
    ob_group* group = program.add(path.stem().u16string() + u".udo", text);
    std::cout << program.messages() << "group " << group << "\n";
    std::string f = getenv("FUN") ? getenv("FUN") : "";
    if (group && !f.empty())
        std::cout << list_code(program.session(), group, path.stem().u16string().c_str(),
                               std::u16string(f.begin(), f.end()).c_str());
}
class Speed : public entry_program {};
TEST_F(Speed, Of100) {
    std::vector<std::string> texts;
    for (int i = 0; i < 100; ++i) {
        std::ifstream in("/tmp/bench/n_c" + std::to_string(i) + ".sru");
        texts.emplace_back(std::istreambuf_iterator<char>(in), std::istreambuf_iterator<char>());
    }
    // Widens byte by byte, which is right for these names because they are plain ASCII.
    auto name = [](int i, const char* e) {
        std::string s = "n_c" + std::to_string(i) + e;
        return std::u16string(s.begin(), s.end());
    };
    // All entries are stored before the clock starts, so the time covers compiling alone.
    for (int i = 0; i < 100; ++i) put(name(i, ".sru"), texts[i]);
    auto now = [] { return std::chrono::steady_clock::now(); };
    auto t = now();
    for (int i = 0; i < 100; ++i)
        EXPECT_EQ(ob_compile_lib_entry(session, library(), name(i, ".udo").c_str(), 0), 1)
            << program.messages();
    std::cout << "entries " << std::chrono::duration<double>(now() - t).count() << "\n";
    source_program other;
    other.stores = false;
    // The clock starts anew here, so that making the second program isn't counted.
    t = now();
    for (int i = 0; i < 100; ++i) EXPECT_TRUE(other.add(name(i, ".udo"), texts[i]));
    std::cout << "direct " << std::chrono::duration<double>(now() - t).count() << "\n";
}
