// Code that was compiled against one version of a program, and runs in another.
#include "script.h"

namespace {

namespace fs = std::filesystem;

// Each class uses one declaration of the program. These are its ancestor and the body of its function.
constexpr std::pair<const char*, const char*> uses[] = {
    {"nonvisualobject", "return String(net(10))"},
    {"nonvisualobject", "return String(stock)"},
    {"nonvisualobject", "stock = 5\n return String(stock)"},
    {"nonvisualobject", "price = 2.567\n return String(price)"},
    {"nonvisualobject",
     "ripe now = ripe.green\n now = asked(now)\n if now = ripe.red then return 'red'\n return 'green'"},
    {"nonvisualobject", "account a = create account\n return String(a.feels(account`mood.angry))"},
    {"nonvisualobject", "account a = create account\n return String(a.weighs(account`size.huge))"},
    {"nonvisualobject", "motto += '!'\n return motto"},
    {"nonvisualobject", "return String(sizes[2])"},
    {"nonvisualobject", "point a, b\n a.x = 1\n b = a\n b.x = 2\n return String(a.x)"},
    {"nonvisualobject", "point a\n a.x = 1\n string word = 'a'\n spell(word, a)\n return word"},
    {"nonvisualobject\n point spot", "spot.y = 3\n return String(spot.y)"},
    {"nonvisualobject", "house = create account\n house.home.city = 'Rome'\n return house.told(2)"},
    {"nonvisualobject", "account a = create account\n a.home.street = 'Main'\n return a.home.street"},
    {"nonvisualobject", "account a = create account\n a.balance = 2.567\n return String(a.balance)"},
    {"nonvisualobject", "account a = create account\n return String(a.pieces[2])"},
    {"nonvisualobject",
     "account a = create account\n long grid[2, 2]\n grid[2, 1] = 21\n return String(a.corner(grid))"},
    {"nonvisualobject", "return String(board[1, 2])"},
    {"nonvisualobject", "point a\n a = {3, 4}\n return String(a.y)"},
    {"nonvisualobject", "account a = create account\n a.owner = 'Eve'\n return a.told(1)"},
    {"nonvisualobject", "account a = create account\n return String(a.paid(1.25))"},
    {"nonvisualobject", "account a = create account\n a.places[2].city = 'Oslo'\n return a.places[2].city"},
    {"nonvisualobject", "account a = create account\n return String(a.most)"},
    {"account", "home.city = 'Rome'\n return told(2) + home.city"},
    {"user24", "return super::run()"},
    {"nonvisualobject", "ticker made = create ticker\n made.interval = 5\n return String(made.interval)"},
    {"ticker", "interval = 5\n return String(interval)"}};

fs::path with_users(const fs::path& folder) {
    const fs::path sources = folder / "market";
    fs::copy(test_data("/environment/market"), sources);
    for (std::size_t i = 0; i < std::size(uses); ++i) {
        const std::string name = "user" + std::to_string(i + 1);
        write_file(sources / (name + ".sru"), "global type " + name + " from " + uses[i].first +
                                                  "\nend type\npublic function string run ()\n" +
                                                  uses[i].second + "\nend function\n");
    }
    return sources;
}

// Runs the uses, which were compiled against the first version, in a program with this change.
std::vector<std::string> run_uses(const script_program& library, const script_program::replacements& change) {
    const script_program program("environment/market", change);
    EXPECT_TRUE(program);
    script_run run(program);
    fs::copy(library.library(), run.folder() / "users.ovl");
    std::vector<std::string> told;
    for (const auto& use : uses) {
        SCOPED_TRACE(use.second);
        told.push_back(run.call("used"));
    }
    return told;
}

TEST(StoredCode, FitsWhatItUsesOrIsRefusedByName) {
    temporary_folder folder;
    const script_program library(with_users(folder.path()));
    ASSERT_TRUE(library);
    const std::vector<std::string> right = run_uses(library, {});
    std::string all;
    for (const std::string& each : right) all += each.substr(each.find(' '));
    EXPECT_EQ(all,
              " 11 11 5 2.57 red true true fresh! 5 1 a1 3 AdaAda Main 2.57 8 21 3 4 Eve 1.25 Oslo 9 "
              "AdaAdaRome AdaAdaRome 5 5");

    const script_program::replacements harmless[] = {
        {{"global long stock", "global long first\nglobal long stock"}},
        {{"long x, y", "long x, y, z"}},
        {{"calm, angry", "calm, angry, happy"}},
        {{"string street, city", "string street, city, country"}}};
    for (const auto& change : harmless) EXPECT_EQ(run_uses(library, change), right) << change.begin()->second;

    const script_program::replacements changes[] = {
        {{"function long net", "function decimal{2} net"}},
        {{"net (long gross)", "net (decimal{2} gross)"}},
        {{"net (long gross)", "net (long gross, long rate)"}},
        {{"(ref string word", "(string word"}},
        {{"global long stock = 11, sizes[]", "global decimal{2} stock = 11\nglobal long sizes[]"}},
        {{"global long stock = 11, sizes[]", "global string stock = \"11\"\nglobal long sizes[]"}},
        {{"sizes[] = {4, 5}", "sizes"}},
        {{"string owner = \"Ada\"", "constant string owner = \"Ada\""}},
        {{"paid (decimal{2}", "paid (decimal{0}"}},
        {{"places[]", "places[1 to 3]"}},
        {{"constant long most = 9", "long most = 9"}},
        {{"global type ticker from timing", "global type ticker from account"}},
        {{"pieces[3]", "pieces[0 to 2]"}},
        {{"pieces[3]", "pieces[]"}},
        {{"grid[2, 2]", "grid[0 to 2, 2]"}},
        {{"board[2, 2]", "board[2, 3]"}},
        {{"string motto = \"fresh\"", "long motto"}},
        {{"global account house", "global ticker house"}},
        {{"long x, y", "long y, x"}},
        {{"long x, y", "string x, y"}},
        {{"point from structure", "point from nonvisualobject"}},
        {{"point from structure", "point from nonvisualobject autoinstantiate"}},
        {{"account from nonvisualobject", "account from nonvisualobject autoinstantiate"}},
        {{"account from nonvisualobject", "account from transaction"}},
        {{"ticker from timing", "ticker from transaction"}},
        {{"string street, city", "string city, street"}},
        {{"address from structure", "address from nonvisualobject"}},
        {{"decimal{2} price", "decimal{4} price"}},
        {{"decimal{2} balance", "decimal{4} balance"}},
        {{"decimal{2} price", "constant decimal{2} price"}},
        {{"green, red", "red, green"}},
        {{"calm, angry", "happy, calm, angry"}},
        {{"huge = 10", "huge = 11"}},
        {{"ripe asked (ripe it)", "ripe asked (readonly ripe it)"}},
        {{"told (long times)", "told (int times)"}}};
    for (const auto& change : changes) {
        SCOPED_TRACE(change.begin()->second);
        const std::vector<std::string> told = run_uses(library, change);
        std::size_t refused = 0;
        for (std::size_t i = 0; i < told.size(); ++i) {
            if (told[i] == right[i]) continue;
            EXPECT_TRUE(told[i].starts_with("string 30 ")) << uses[i].second << ": " << told[i];
            EXPECT_NE(told[i].find(" in users.ovl was compiled with another version of "), told[i].npos)
                << uses[i].second << ": " << told[i];
            ++refused;
        }
        EXPECT_GT(refused, 0u);
    }
}

}  // namespace
