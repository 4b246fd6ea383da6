/*
 * Tests the data behind a ribbon bar without a window: the tree of items, the handles that several
 * bars of a session share, the texts that hold menus and lists, and whole descriptions in JSON and
 * XML. Most tests start from bar_of_two, a small tree with two categories. The description tests
 * fill a bar with unusual values, send it through text and files into a second bar, and compare
 * the two. Damaged descriptions must leave a bar as it was.
 */
#include <gtest/gtest.h>

#include <set>

#include "folders.h"
#include "gui/ribbon.h"

namespace {

using namespace gui::ribbon;

item named(kind which, const char16_t* text) {
    const std::u16string texts[] = {text};
    return item(which, texts);
}

// The members are initialised from top to bottom and each insertion uses a handle from above it,
// so their order matters.
struct bar_of_two {
    std::shared_ptr<handles> session = std::make_shared<handles>();
    items all{session};
    int home = all.insert_last(0, named(kind::category, u"&Home"));
    int data = all.insert_last(0, named(kind::category, u"Data"));
    int panel = all.insert_last(home, named(kind::panel, u"Orders"));
    // The one text of a group serves as title and as tag: both find_title() and find_tag() find it
    // by "row" below.
    int group = all.insert_last(panel, named(kind::group, u"row"));
};

TEST(RibbonItems, StandWhereTheyBelong) {
    bar_of_two bar;
    const int inner = bar.all.insert_last(bar.panel, item(kind::group));
    // Stands in the order of the letters in fits, so index i means the same place in both.
    const int parents[] = {0, bar.home, bar.panel, inner};
    const struct {
        kind which;
        const char* fits;  // x where it may stand: in the bar, a category, a panel, a group
    } cases[] = {{kind::application_button, "x..."},
                 {kind::tab_button, "x..."},
                 {kind::category, "x..."},
                 {kind::panel, ".x.."},
                 {kind::group, "..x."},
                 {kind::large_button, "..x."},
                 {kind::small_button, "..xx"},
                 {kind::check_box, "..xx"},
                 {kind::combo_box, "..xx"},
                 {kind::spin, "..xx"}};
    // A refused insertion gives no positive handle. Accepted items stay in the tree, which is why
    // the application button put in by the first row makes the check after the loop fail with -1.
    for (const auto& each : cases)
        for (std::size_t i = 0; i < std::size(parents); ++i)
            EXPECT_EQ(bar.all.insert_first(parents[i], item(each.which)) > 0, each.fits[i] == 'x')
                << static_cast<int>(each.which) << " in " << i;
    EXPECT_EQ(bar.all.insert_last(0, item(kind::application_button)), -1) << "there is one already";
}

TEST(RibbonItems, AreFoundByTitleAndTag) {
    bar_of_two bar;
    // The search ignores case and the & that marks a key, so "HOME" finds "&Home".
    EXPECT_EQ(bar.all.find_title(kind::category, u"HOME"), bar.home);
    EXPECT_EQ(bar.all.find_title(kind::panel, u"HOME"), -1);
    EXPECT_EQ(bar.all.find_title(kind::group, u"Row"), bar.group);
    EXPECT_EQ(bar.all.find_title(kind::group, u""), -1);
    EXPECT_EQ(bar.all.find_tag(u"row"), bar.group);
    EXPECT_EQ(bar.all.find_tag(u"row", kind::panel), -1);
    // The group lies in the panel and not directly in Home, so the two handles don't name one
    // place.
    EXPECT_EQ(bar.all.insert_before(bar.group, bar.home, item(kind::panel)), -1) << "it stands elsewhere";
}

TEST(RibbonItems, HandlesOfASessionComeBackLast) {
    bar_of_two bar;
    items second(bar.session);
    std::vector<int> all;
    while (bar.session->left()) all.push_back(second.insert_last(0, item(kind::category)));
    EXPECT_EQ(second.insert_last(0, item(kind::category)), -1);
    EXPECT_EQ(all.back(), 32'767);
    EXPECT_EQ(bar.session->owner_of(all[5]), &second);
    // The order of the two removals matters. all[5] is freed first, then the panel and its group,
    // and the next insertion gets all[5]: freed handles return in the order in which they were
    // freed, not the latest first.
    second.remove(all[5]);
    bar.all.remove(bar.panel);
    EXPECT_EQ(bar.session->owner_of(bar.group), nullptr) << "it went with its panel";
    EXPECT_EQ(second.insert_last(0, item(kind::category)), all[5]);
}

TEST(RibbonItems, ANeighbourOfTheActiveCategoryTakesItsPlace) {
    bar_of_two bar;
    const int last = bar.all.insert_last(0, item(kind::category));
    EXPECT_EQ(bar.all.active(), bar.home);
    bar.all.set_active(bar.data);
    // Changes are made on a copy, and set() puts it back. That is how the bar notices that its
    // active category has vanished.
    item hidden = *bar.all.find(bar.data);
    hidden.visible = false;
    EXPECT_TRUE(bar.all.set(bar.data, hidden));
    // The category behind the hidden one takes over. When that one goes too, Home in front is the
    // nearest visible one. Without Home only the hidden Data is left, so active() is 0.
    EXPECT_EQ(bar.all.active(), last);
    bar.all.remove(last);
    EXPECT_EQ(bar.all.active(), bar.home);
    bar.all.remove(bar.home);
    EXPECT_EQ(bar.all.active(), 0);
}

TEST(RibbonMenus, ChangeAsTexts) {
    menu_text menu;
    const std::u16string texts[] = {u"Open", u"ue_open", u"Open!"};
    menu_item separator;
    separator.type = menu_item::separator;
    EXPECT_EQ(menu.append(menu_text::top, menu_item(texts)), 1);
    EXPECT_EQ(menu.append(menu_text::top, separator), 2);
    // The first argument is the position of the parent at the top, and the result is the position
    // below that parent, so the answer is 1 again.
    EXPECT_EQ(menu.append(1, menu_item(texts)), 1);
    EXPECT_EQ(menu.append(2, menu_item(texts)), -1) << "nothing lies below a separator";
    // Two items allow the positions 1 to 3, and 3 would append.
    EXPECT_EQ(menu.insert(menu_text::top, 4, separator), -1);
    EXPECT_EQ(menu.insert(menu_text::top, 1, separator), 1);
    // The new separator moved "Open" from position 1 to 2, and its submenu moved along.
    EXPECT_EQ(menu.count(2), 1);
    EXPECT_EQ(menu.set(menu_text::top, 2, menu_item()), 1);
    EXPECT_EQ(menu.count(2), 1) << "what lies below stays";
    // remove() returns how many items are left at that level, or -1 when there is no such
    // position.
    EXPECT_EQ(menu.remove(menu_text::top, 1), 2);
    EXPECT_EQ(menu.remove(menu_text::top, 3), -1);
    EXPECT_EQ(menu.text(),
              u"{\"ribbonmenuitems\":["
              u"{\"itemtype\":0,\"text\":\"\",\"checked\":false,\"enabled\":true,\"visible\":true,"
              u"\"ribbonmenuitems\":[{\"itemtype\":0,\"text\":\"Open\",\"picturename\":\"Open!\","
              u"\"clicked\":\"ue_open\",\"checked\":false,\"enabled\":true,\"visible\":true}]},"
              u"{\"itemtype\":1,\"text\":\"\",\"checked\":false,\"enabled\":true,\"visible\":true}]}");
    // A text that can't be read empties the menu, unlike describe() of a bar, which keeps the old
    // state.
    EXPECT_FALSE(menu.read(u"{\"ribbonmenuitems\":"));
    EXPECT_EQ(menu.count(), 0);
    // A value of the wrong type costs only that property: "yes" is no boolean, so checked keeps
    // its default and the item is still read.
    EXPECT_TRUE(menu.read(u"{\"ribbonmenuitems\":[{\"text\":\"A\",\"checked\":\"yes\"}]}"));
    EXPECT_FALSE(menu.at(menu_text::top, 1)->checked);
    EXPECT_EQ(menu.append(1, menu_item()), 1);
}

TEST(RibbonLists, AreSearchedAsListBoxesAre) {
    list_text list;
    for (const char16_t* const each : {u"Berlin", u"Bern", u"Rome"}) list.append({each, -1});
    // The number is the row after which the search begins, and 0 means from the top. It compares
    // beginnings without regard to case and goes round at the end: after row 2, "ber" doesn't fit
    // Rome, so row 1 is found again.
    EXPECT_EQ(list.find(u"ber", 0), 1);
    EXPECT_EQ(list.find(u"ber", 1), 2);
    EXPECT_EQ(list.find(u"ber", 2), 1);
    EXPECT_EQ(list.find(u"x", 0), -1);
    EXPECT_EQ(list.insert(2, {u"Paris", 3}), 2);
    // Returns the number of rows left: Paris, Bern and Rome. Of these only Paris has a picture, so
    // only its index is written.
    EXPECT_EQ(list.remove(1), 3);
    EXPECT_EQ(
        list.text(),
        u"{\"items\":[{\"pictureindex\":3,\"text\":\"Paris\"},{\"text\":\"Bern\"},{\"text\":\"Rome\"}]}");
}

// Makes items in which each property has another value.
struct filler {
    std::u16string menu, list;
    int number = 0;

    item fill(kind which) {
        item made(which);
        // Goes through the property table of the kind, so a new property is covered without a
        // change here. Menus and lists get texts in their own format, and the others a value
        // chosen by the type of the member.
        for (const property<item>& each : properties_of(which))
            if (each.name == u"menu" || each.name == u"masteritems" || each.name == u"recentitems")
                made.*std::get<std::u16string item::*>(each.place) = menu;
            else if (each.name == u"listitems")
                made.list_items = list;
            else
                std::visit([&](auto place) { change(made.*place); }, each.place);
        return made;
    }
    void change(std::u16string& text) {
        // Holds what is hard to carry: a letter outside ASCII, a character of two UTF-16 units,
        // the signs that JSON and XML must escape, a line break and a tab. The letter at the end
        // changes with number, so swapped texts show. The first is 'b', as number is raised before
        // use.
        text =
            u"\u00e4 \U0001F600 <\"&\">\n\t" + std::u16string(1, static_cast<char16_t>(u'a' + ++number % 26));
    }
    void change(int& value) { value = ++number; }
    // Turns the default round, so a flag that gets lost in reading falls back and shows as a
    // difference.
    void change(bool& value) { value = !value; }
};

void fill(items& all) {
    menu_text menu;
    const std::u16string texts[] = {u"Open", u"ue_open"};
    menu.append(menu_text::top, menu_item(texts));
    menu.append(1, menu_item(texts));
    list_text list;
    for (int i = 0; i < 1000; ++i) list.append({u"row", i});
    filler values{menu.text(), list.text()};
    const auto add = [&](kind which, int parent) { return all.insert_last(parent, values.fill(which)); };
    add(kind::application_button, 0);
    add(kind::tab_button, 0);
    // The inner call runs first and gives the handle of the category that the panel goes into.
    const int panel = add(kind::panel, add(kind::category, 0));
    add(kind::large_button, panel);
    const int group = add(kind::group, panel);
    for (const kind each : {kind::small_button, kind::check_box, kind::combo_box, kind::spin})
        add(each, group);
    all.settings = {1, 2, -3};
}

TEST(RibbonDescriptions, ComeBackAsTheyWere) {
    const auto session = std::make_shared<handles>();
    items first(session), second(session);
    fill(first);
    temporary_folder folder;
    for (const auto how : {items::format::json, items::format::xml}) {
        const std::u16string text = first.description(how);
        EXPECT_TRUE(second.describe(how, text));
        EXPECT_EQ(second.description(how), text);
        // Compares in JSON as well, so that a loss which writing and reading XML share doesn't
        // stay hidden.
        EXPECT_EQ(second.description(items::format::json), first.description(items::format::json));
        if (how == items::format::xml)
            for (const char16_t* const declared : {u"ISO-8859-1", u"UTF-16"}) {
                // The text is UTF-16 in memory whatever its declaration says, so the declared
                // encoding must not be applied to it again.
                EXPECT_TRUE(second.describe(
                    how, std::u16string(u"<?xml version='1.0' encoding='") + declared + u"'?>" + text));
                EXPECT_EQ(second.description(how), text) << "a text has been decoded already";
            }
        for (const auto bytes :
             {shr::encoding::ansi, shr::encoding::utf16le, shr::encoding::utf8, shr::encoding::utf16be}) {
            const std::u16string path = (folder.path() / "bar").u16string();
            EXPECT_TRUE(first.save(how, path, bytes));
            // load() isn't told which encoding save() used and has to find it out from the file.
            EXPECT_TRUE(second.load(how, path)) << static_cast<int>(how) << " in " << static_cast<int>(bytes);
            EXPECT_EQ(second.description(how), text);
        }
    }
}

TEST(RibbonDescriptions, DamagedOnesChangeNothing) {
    bar_of_two bar;
    const std::u16string before = bar.all.description(items::format::json);
    std::string deep;
    // 100000 open levels of 21 characters each, over two million in all. A reader that called
    // itself for each level without a limit would run out of stack.
    for (int i = 0; i < 100'000; ++i) deep += "{\"applicationbutton\":";
    const std::string cases[] = {
        "",
        "[]",
        R"({"ribbonbar": 5})",
        R"({"ribbonbar": {"categories": {}}})",
        R"({"ribbonbar": {"categories": [5]}})",
        R"({"ribbonbar": {"categories": [{"enabled": "perhaps"}]}})",
        R"({"ribbonbar": {"categories": [{"panels": [{"items": [{"type": "panel"}]}]}]}})",
        R"({"ribbonbar": {"categories": [{"panels": [{"items": [{"text": "no type"}]}]}]}})",
        R"({"ribbonbar": {"setting31": -1}})",
        R"({"ribbonbar": )" + deep,
        "<ribbonbar><category></ribbonbar>",
        "<ribbonbar><panel/></ribbonbar>",
        "<ribbonbar><category enabled='perhaps'/></ribbonbar>",
        "<!DOCTYPE a [<!ENTITY b 'c'>]><ribbonbar><category text='&b;'/></ribbonbar>",
        "<other/>",
    };
    // Each text is tried in both formats, so JSON given as XML, and the reverse, has to fail as
    // well. The message is cut to 80 characters because of the deep text.
    for (const std::string& each : cases)
        for (const auto how : {items::format::json, items::format::xml}) {
            EXPECT_FALSE(bar.all.describe(how, shr::decode(shr::encoding::utf8, each))) << each.substr(0, 80);
            // Checked after each try, so a reader that fills the bar before it finds the error is
            // caught.
            EXPECT_EQ(bar.all.description(items::format::json), before);
        }
    // Unknown names are skipped, whatever their values hold. Success replaces the old content: one
    // category remains where there were two.
    EXPECT_TRUE(bar.all.describe(items::format::json,
                                 u"{\"ribbonbar\": {\"later\": {}, \"categories\": [{\"new\": [1]}]}}"));
    EXPECT_EQ(bar.all.categories().size(), 1u);
}

}  // namespace
