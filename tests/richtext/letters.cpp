#include <gtest/gtest.h>

#include "compiler/commands.h"
#include "folders.h"
#include "gui/form.h"
#include "printserver.h"
#include "richtext.h"
#include "richtext/document/fields.h"
#include "richtext/letters/printing.h"
#include "richtext/view/richcontrol.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace {

using namespace rich_text;

struct customers : rows {
    std::vector<std::array<std::u16string, 2>> all{
        {u"Ada", u"12.50"}, {u"Grace\nNavy", u"7.00"}, {u"Mary", u"1,000.00"}};
    std::int32_t now = 1;

    std::int32_t count() override { return static_cast<std::int32_t>(all.size()); }
    std::int32_t current() override { return now; }
    bool go_to(std::int32_t row) override { return now = row, true; }
    std::optional<std::u16string> text(std::int32_t row, std::u16string_view column) override {
        if (row < 1 || row > count()) return {};
        if (is_same_name(column, u"customer")) return all[row - 1][0];
        return column == u"amount" ? std::optional(all[row - 1][1]) : std::nullopt;
    }
    bool has_changed() override { return std::exchange(seen, now) != now; }
    void tell(HWND) override {}
    std::uint32_t id(std::int32_t row) override { return row > 0 && row <= count() ? all[row - 1][0][0] : 0; }

    std::int32_t seen = 0;
};

paragraph_pointer line(std::u16string_view before, std::u16string_view field) {
    auto made = std::make_shared<paragraph>(plain_paragraph(std::u16string(before), {}));
    add_field(*made, before.size(), before.size(), field);
    return made;
}

paragraph_pointer page_number() {
    text_format format;
    format.inset = std::make_shared<const inset>(inset{.is = inset::kind::page_number});
    return std::make_shared<paragraph>(plain_paragraph(std::u16string(1, inset_letter), format));
}

contents letter() {
    contents made;
    auto second = std::make_shared<paragraph>(plain_paragraph(u"Overleaf", {}));
    second->format.begins_page = true;
    made.of(band::body) = {line(u"Dear ", u"Customer"), line(u"You owe ", u"amount"), line(u"", u"other"),
                           second};
    made.of(band::header) = {line(u"Header ", u"note")};
    made.of(band::footer) = {page_number()};
    return made;
}

// Returns the text of a PDF file without empty lines. Each page ends with a form feed.
std::string text_of_pdf(const std::string& file) {
    std::string text;
    for (const char letter : output_of("pdftotext -layout " + file + " -"))
        if (letter != '\n' || (!text.empty() && text.back() != '\n' && text.back() != '\f')) text += letter;
    return text;
}

std::string text_of_bytes(const std::string& pdf) {
    const temporary_folder folder;
    const std::string file = folder.path() / "letters.pdf";
    EXPECT_TRUE(win::save_file(win::from_utf8(file), pdf));
    return text_of_pdf(file);
}

// Prints a letter for each row, with its own page numbers. Scripts change the header before each page.
TEST(Letters, EachRowHasItsOwn) {
    const auto from = std::make_shared<customers>();
    letter_printing* now = nullptr;
    std::vector<std::string> told;
    letter_printing printing(letter(), from, [&](band which, const told_page& page) {
        told.push_back((which == band::header ? "h" : "f") + std::to_string(page.row) +
                       std::to_string(page.page) + std::to_string(page.pages));
        if (page.page == 2) now->change_data(u"note", which == band::header ? u"second" : u"wrong");
        EXPECT_EQ(now->change_data(u"amount", u"wrong"), 0U);
        return true;
    });
    now = &printing;
    std::string pdf;
    ASSERT_EQ(printing.print({.settings = {.bytes = &pdf}}), answer::done);
    const std::string second = "Header second\nOverleaf\n2\n\f";
    EXPECT_EQ(text_of_bytes(pdf), "Header\nDear Ada\nYou owe 12.50\n1\n\f" + second +
                                      "Header\nDear Grace\nNavy\nYou owe 7.00\n1\n\f" + second +
                                      "Header\nDear Mary\nYou owe 1,000.00\n1\n\f" + second);
    EXPECT_EQ(told, (std::vector<std::string>{"h112", "f112", "h122", "f122", "h212", "f212", "h222", "f222",
                                              "h312", "f312", "h322", "f322"}));

    ASSERT_EQ(printing.print({.settings = {.bytes = &pdf}, .pages = *page_choice::read(u"2-")}),
              answer::done);
    EXPECT_EQ(text_of_bytes(pdf), second + second + second);
    from->all.clear();
    EXPECT_EQ(printing.print({.settings = {.bytes = &pdf}}), answer::nothing);
    letter_printing alone(letter(), nullptr, {});
    ASSERT_EQ(alone.print({.settings = {.bytes = &pdf}}), answer::done);
    EXPECT_EQ(text_of_bytes(pdf), "Header\nDear\nYou owe\n1\n\fHeader\nOverleaf\n2\n\f");
}

TEST(Letters, AreThereForRowsAlone) {
    const auto from = std::make_shared<customers>();
    std::string pdf;
    letter_printing printing(letter(), from, [&](band, const told_page& page) {
        if (page.row == 1) from->all.resize(2);
        return true;
    });
    ASSERT_EQ(printing.print({.settings = {.bytes = &pdf}, .pages = *page_choice::read(u"1")}), answer::done);
    EXPECT_EQ(text_of_bytes(pdf),
              "Header\nDear Ada\nYou owe 12.50\n1\n\fHeader\nDear Grace\nNavy\nYou owe 7.00\n1\n\f");
}

std::string names_in(const std::string& pdf) {
    const std::string text = text_of_bytes(pdf), before = "Dear ";
    std::string found;
    for (std::size_t at = 0; (at = text.find(before, at)) != text.npos;) {
        at += before.size();
        found += text.substr(at, text.find('\n', at) - at) + ' ';
    }
    return found;
}

// Each row gets its own letter, with no other row's data, even if scripts move the row between pages.
TEST(Letters, GoOnceToEachRowThatStays) {
    using table = decltype(customers::all);
    const table others{{u"Zoe", u"1.00"}, {u"Yves", u"2.00"}};
    const struct {
        std::string when;  // event, row and page: "h11" is before the header of the first row's first page
        std::function<void(table&)> change;
        std::string names;  // the names in the printed letters; empty when printing fails
    } cases[]{
        {"h11", [](table& all) { all.erase(all.begin() + 1); }, "Ada Mary "},
        {"h11", [](table& all) { all.erase(all.begin()); }, "Grace Mary "},
        {"f21", [](table& all) { all.erase(all.begin() + 1); }, "Ada Mary "},
        {"h12", [](table& all) { all.erase(all.begin()); }, "Ada Grace Mary "},
        {"h11", [&](table& all) { all.insert(all.begin(), others[0]); }, "Ada Grace Mary "},
        {"h21", [](table& all) { std::ranges::reverse(all); }, "Ada Grace Mary "},
        {"h11",
         [&](table& all) {
             all = {others[0], all[2], all[0]};
         },
         "Ada Mary "},
        {"h21", [&](table& all) { all = others; }, ""},
        {"f31", [](table& all) { all.clear(); }, ""},
    };
    for (const auto& each : cases) {
        const auto from = std::make_shared<customers>();
        const letter_printing* now = nullptr;
        bool has_changed = false;
        letter_printing printing(letter(), from, [&](band which, const told_page& page) {
            if (page.row) {
                EXPECT_EQ(now->letter().of(band::body)[0]->text[5], from->all[page.row - 1][0][0]);
            }
            const std::string place =
                (which == band::header ? "h" : "f") + std::to_string(page.row) + std::to_string(page.page);
            if (place == each.when && !std::exchange(has_changed, true)) each.change(from->all);
            return true;
        });
        now = &printing;
        std::string pdf;
        const bool prints = printing.print({.settings = {.bytes = &pdf}}) == answer::done;
        EXPECT_EQ(prints ? names_in(pdf) : "", each.names) << each.when;
    }
}

// The progress dialog lets timers run between reading a letter's data and its events.
TEST(Letters, AreToldOfTheirOwnRowWhenATimerHasMovedIt) {
    const tests::form form;
    static std::shared_ptr<customers> from;
    from = std::make_shared<customers>();
    const letter_printing* now = nullptr;
    letter_printing printing(letter(), from, [&](band which, const told_page& page) {
        EXPECT_EQ(now->letter().of(band::body)[0]->text[5], from->all[page.row - 1][0][0]);
        if (which == band::header && page.row == 1 && page.page == 2) {
            SetTimer(nullptr, 0, 1, [](HWND, std::uint32_t, std::uintptr_t timer, std::uint32_t) {
                KillTimer(nullptr, timer);
                from->all.insert(from->all.begin(), {u"Zoe", u"1.00"});
            });
            std::this_thread::sleep_for(std::chrono::milliseconds(550));
        }
        return true;
    });
    now = &printing;
    std::string pdf;
    ASSERT_EQ(printing.print({.settings = {.bytes = &pdf}, .dialog_over = form.window}), answer::done);
    EXPECT_EQ(from->count(), 4);
    EXPECT_EQ(names_in(pdf), "Ada Grace Mary ");
}

// A document with a chosen size keeps it.
TEST(Letters, HaveThePaperOfTheUsualPrinter) {
    const tests::print_server server;
    const temporary_folder folder;
    const std::string description = folder.path() / "letter.ppd";
    write_file(description,
               "*PPD-Adobe: \"4.3\"\n*FormatVersion: \"4.3\"\n*FileVersion: \"1.0\"\n*LanguageVersion: "
               "English\n*LanguageEncoding: ISOLatin1\n*PCFileName: \"LETTER.PPD\"\n*Manufacturer: "
               "\"Test\"\n*Product: \"(Test)\"\n*ModelName: \"Test\"\n*ShortNickName: \"Test\"\n*NickName: "
               "\"Test\"\n*PSVersion: \"(3010.000) 0\"\n*OpenUI *PageSize: PickOne\n*DefaultPageSize: "
               "Letter\n*PageSize Letter: \"\"\n*CloseUI: *PageSize\n*DefaultImageableArea: "
               "Letter\n*ImageableArea Letter: \"18 18 594 774\"\n*DefaultPaperDimension: "
               "Letter\n*PaperDimension Letter: \"612 792\"\n");
    const std::string add = "/usr/sbin/lpadmin -p letter -E -v keep:/ -P " + description +
                            " 2>/dev/null && /usr/sbin/lpadmin -d letter";
    ASSERT_EQ(std::system(add.c_str()), 0);
    EXPECT_NEAR(with_size({}).width, 8.5 * units_per_inch, units_per_point);
    EXPECT_NEAR(with_size({}).height, 11 * units_per_inch, units_per_point);
    const page_setup chosen{.width = 50'000, .has_size = true};
    EXPECT_EQ(with_size(chosen), chosen);
}

TEST(Letters, EndWhenAnEventSaysSo) {
    std::string pdf = "as before";
    letter_printing printing(letter(), std::make_shared<customers>(),
                             [](band, const told_page& page) { return page.row < 2; });
    EXPECT_EQ(printing.print({.settings = {.bytes = &pdf}}), answer::failed);
    EXPECT_EQ(pdf, "as before");
}

// The user can't change fields that show items of rows.
TEST(Letters, FieldsShowTheCurrentRow) {
    tests::form form;
    tests::user user;
    const HWND text = form.add(control_kind, WS_BORDER, u"", {10, 10, 400, 240});
    SetFocus(text);
    user.type(u"Dear ");
    EXPECT_EQ(RTC_IFInsert(text, 36, u"Customer"), answer::done);
    const auto from = std::make_shared<customers>();
    EXPECT_EQ(RTC_GTShareData(text, from.get()), answer::done);
    EXPECT_EQ(tests::text_of(text), u"Dear Ada");
    user.type(u", hello");
    user.press("Home");
    for (int i = 0; i < 6; ++i) user.press("Right");
    user.type(u"xx");
    user.press("Delete");
    EXPECT_EQ(tests::text_of(text), u"Dear Ada, hello");
    from->now = 3;
    SendMessageW(text, message::rows_may_differ, 0, 0);
    EXPECT_EQ(tests::text_of(text), u"Dear Mary, hello");
    control_of(text)->set_modified(false);
    from->now = 1;
    char16_t name[9];
    EXPECT_EQ(RTC_IFGetData(text, u"customer", name, 9), answer::done);
    EXPECT_EQ(std::u16string_view(name), u"Ada") << "also before the script has ended";
    EXPECT_FALSE(control_of(text)->is_modified());

    const temporary_folder folder;
    const std::string file = folder.path() / "control.pdf";
    EXPECT_EQ(RTC_SaveDocument(text, win::from_utf8(file).c_str(), file_format::pdf), answer::done);
    EXPECT_EQ(text_of_pdf(file), "Dear Ada, hello\n\fDear Grace\nNavy, hello\n\fDear Mary, hello\n\f");
    from->all.clear();
    SendMessageW(text, message::rows_may_differ, 0, 0);
    EXPECT_EQ(tests::text_of(text), u"Dear , hello");
    print_block all{.copies = 1};
    EXPECT_EQ(SendMessageW(text, message::print, 0, reinterpret_cast<std::intptr_t>(&all)), answer::nothing);
}

TEST(Letters, PagesAreChosenAsPeopleWriteThem) {
    const struct {
        const char16_t* text;
        const char* pages;  // which of the first six pages are chosen; null: an error
    } cases[]{{u"", "123456"}, {u"2", "2"},          {u" 1 - 2, 5", "125"}, {u"4-", "456"},
              {u"-2", "12"},   {u"99999999999", ""}, {u"x", nullptr},       {u"1 2", nullptr},
              {u"-", nullptr}, {u"3,x", nullptr}};
    for (const auto& [text, pages] : cases) {
        const std::optional<page_choice> choice = page_choice::read(text);
        ASSERT_EQ(choice.has_value(), pages != nullptr) << testing::PrintToString(std::u16string(text));
        std::string found;
        for (int page = 1; page <= 6 && choice; ++page)
            if (choice->has(page)) found += std::to_string(page);
        EXPECT_EQ(found, pages ? pages : "");
    }
}

}  // namespace
