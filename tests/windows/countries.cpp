// Users type numbers and dates as in their country, and programs get the same values everywhere.
#include "folders.h"
#include "gui/user.h"
#include "otherlocale.h"
#include "run.h"

namespace {

struct habits {
    const char* locale;
    const char16_t *number, *date;  // as people type them
    const char16_t *seen_number, *seen_date;
};

constexpr habits all[] = {{"C", u"12.50", u"2026-03-05", u"12.50", u"2026-03-05"},
                          {"de_DE.UTF-8", u"12,50", u"5.3.2026", u"12,50", u"05.03.2026"},
                          {"en_US.UTF-8", u"12.50", u"3/5/2026", u"12.50", u"03/05/2026"},
                          {"fr_FR.UTF-8", u"12.50", u"5 mars 2026", u"12,50", u"05/03/2026"},
                          {"fr_CH.UTF-8", u"12,50", u"5/3/2026", u"12,50", u"05.03.2026"},
                          {"en_GB.UTF-8", u"12.50", u"5/3/2026", u"12.50", u"05/03/2026"},
                          {"sv_SE.UTF-8", u"12,50", u"2026-03-05", u"12,50", u"2026-03-05"}};

void type_in(const habits& its) {
    const temporary_folder folder;
    std::filesystem::current_path(folder.path());
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Goods");
        const auto part = [&](int number) { return GetDlgItem(window, 1000 + number); };
        const char16_t* const typed[] = {its.number, its.date, its.number, its.date};
        for (int i = 0; i < 4; ++i) {
            SetFocus(part(i));
            user.type(typed[i]);
        }
        SetFocus(part(4));
        user.press("Tab");
        user.type(its.number);
        user.press("Tab 1 2 NumPoint 5 0");
        for (int i = 0; i < 2; ++i) {
            user.press("Tab");
            user.type(its.date);
        }
        user.press("Tab");
        if (const char* shown = std::getenv("OV_SHOW"))
            user.save_picture(std::string(shown) + "/country-" + its.locale + ".png");
        const char16_t* const seen[] = {its.seen_number, its.seen_date, its.number, its.seen_date};
        for (int i = 0; i < 4; ++i) EXPECT_EQ(tests::text_of(part(i)), seen[i]) << its.locale << i;
        const std::u16string row =
            u"{\"id\":1,\"weight\":12.50,\"price\":12.50,\"due\":\"2026-03-05\",\"sold\":\"2026-03-05\","
            u"\"state\":\"p\",\"maker\":8}";
        user.click(u"Save");
        EXPECT_EQ(tests::text_of(part(5)),
                  u"set price = 12.50, due = '2026-03-05', weight = 12.50, sold = '2026-03-05'\r\n"
                  u"weight=12.50 price=12.5 due=2026-03-05 sold=2026-03-05 \r\n[" +
                      row + u"]")
            << its.locale;
        EXPECT_EQ(read_file("goods.csv"),
                  "id,weight,price,due,sold,state,maker\r\n1,12.50,12.50,2026-03-05,2026-03-05,p,8\r\n")
            << its.locale;
        SetFocus(part(4));
        user.press("Escape Ctrl+C");
        user.click(u"Paste");
        EXPECT_EQ(tests::text_of(part(5)), u"1\r\n[" + row + u"," + row + u"]") << its.locale;
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/countries"), 0);
}

}  // namespace

TEST(Countries, DifferOnlyInWhatPeopleSeeAndType) {
    for (const habits& each : all)
        if (!other_locale())
            start_again(each.locale);
        else if (other_locale() == std::string_view(each.locale))
            type_in(each);
}
