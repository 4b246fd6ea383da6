// Sends rows of each type from one Gridlet to another by each way, as users of several countries do. What
// arrives must be what was sent.
#include "../folders.h"
#include "../gui/form.h"
#include "gridlet/operations/object.h"
#include "gui/clipboard.h"
#include "host.h"
#include "win/utf8.h"

namespace {

using gridlet::buffer;
using gridlet::object;

constexpr const char16_t* countries[]{u"", u"en-GB", u"de-DE", u"fr-FR", u"sv-SE", u"tr-TR"};
enum save_type : std::int32_t { by_name, text, csv };

// A Gridlet in a window.
struct shown_rows {
    shown_rows(tests::host& host, HWND window, std::u16string_view definition, const char16_t* country)
        : number(gridlet::make_gridlet(host)), it(gridlet::find_gridlet(number)), window(window) {
        std::u16string mistakes;
        EXPECT_TRUE(it->define(definition, mistakes, {})) << win::to_utf8(mistakes);
        it->set_culture_format(country);
    }
    ~shown_rows() { gridlet::end_gridlet(number); }

    void take(std::u16string_view json) const {
        std::u16string mistake;
        EXPECT_GT(it->import_json(json, {}, true, mistake), 0) << win::to_utf8(mistake);
    }
    std::string rows() const { return win::to_utf8(it->export_json({})); }
    std::string seen() const {
        std::u16string all, item;
        for (std::int32_t row = 1; row <= it->row_count(); ++row)
            for (std::int32_t column = 1; column <= 2; ++column, all += u'|')
                if (it->get_text_of(row, {column}, buffer::main, false, true, item) >= 0) all += item;
        return win::to_utf8(all);
    }
    void copy(tests::user& user) const {
        it->show_in(window);
        it->select_row(0, true);
        SetFocus(window);
        user.press("Ctrl+C");
        it->show_in(nullptr);
    }

    gridlet::number number;
    std::shared_ptr<object> it;
    HWND window;
};

struct way {
    const char* name;
    std::function<std::int32_t(const shown_rows& from, const shown_rows& to)> send;
    bool is_as_seen = false;  // sends shown texts, which may hide a part of the items
};

class WaysOfRows : public testing::Test {
  protected:
    WaysOfRows() {
        for (const char16_t* const file : {u"rows.txt", u"rows.csv", u"rows.xlsx", u"rows.xml", u"rows.hvr"})
            for (const bool has_headings : {true, false})
                all.push_back({"a saved file", [=, this](const shown_rows& from, const shown_rows& to) {
                                   EXPECT_EQ(from.it->save_as(path(file), by_name, has_headings, 2), 1);
                                   return to.it->import_file(path(file), by_name, {});
                               }});
        all.push_back({"plain texts with semicolons", [this](const shown_rows& from, const shown_rows& to) {
                           from.it->save_as_ascii(path(u"rows.csv"), u";", {}, {}, {});
                           return to.it->import_file(path(u"rows.csv"), by_name, {});
                       }});
        all.push_back({"texts for spreadsheets",
                       [this](const shown_rows& from, const shown_rows& to) {
                           from.it->save_as_formatted_text(path(u"rows.csv"), 2, u";", {}, {}, {});
                           EXPECT_TRUE(read_file(path(u"rows.csv")).starts_with("\uFEFF"));
                           return to.it->import_file(path(u"rows.csv"), by_name, {});
                       },
                       true});
        all.push_back({"JSON", [](const shown_rows& from, const shown_rows& to) {
                           std::u16string mistake;
                           return to.it->import_json(from.it->export_json({}), {}, true, mistake);
                       }});
        all.push_back({"a state", [](const shown_rows& from, const shown_rows& to) {
                           return to.it->set_state(true, from.it->get_state(true));
                       }});
        all.push_back({"a copy", [](const shown_rows& from, const shown_rows& to) {
                           return from.it->rows_copy(1, from.it->row_count(), buffer::main, {to.number}, 1,
                                                     buffer::main);
                       }});
        all.push_back({"the clipboard", [this](const shown_rows& from, const shown_rows& to) {
                           from.copy(user);
                           return to.it->import_clipboard(text, {});
                       }});
        all.push_back({"another program's clipboard",
                       [this](const shown_rows& from, const shown_rows& to) {
                           from.copy(user);
                           gui::put_text_on_clipboard(gui::text_on_clipboard());
                           return to.it->import_clipboard(text, {});
                       },
                       true});
    }
    std::u16string path(std::u16string_view file) const {
        return folder.path().u16string() + u"/" + std::u16string(file);
    }

    temporary_folder folder{"/dev/shm"};  // in memory, for speed
    tests::host host;
    tests::user user;
    tests::form form;
    gridlet::external_functions* engine = gridlet_engine();  // registers the window class
    HWND window = form.add(u"ovgt190", 0, u"", {0, 0, 400, 200});
    std::vector<way> all;
};

TEST_F(WaysOfRows, BringBackEachType) {
    constexpr const char16_t *numbers = u"0 0.5 1.25 1.125 -1234.5 1250 1234567.891",
                             *days = u"2026-12-31 2026-03-05 1999-03-05",
                             *moments = u"2026-12-31T00:00:00 2026-03-05T12:30:00";
    constexpr const char16_t* kinds[][2]{
        {u"string v", u"007 a,b a;b 1.5 1,125 TRUE v \\\"Tea\\\"green a\\tb a\\r\\nb ~n ''"},
        {u"string v format '@@@-@@@'", u"abcdef ab ''"},
        {u"string v values 'o' = 'open', 'p' = 'paid; late', 'l' = '1,5'", u"o p l x ''"},
        {u"long v", u"0 -1 1250 2147483647"},
        {u"long v values 1 = '7 %', 2 = '19 %'", u"1 2 3"},
        {u"longlong v", u"1250 -9007199254740993"},
        {u"boolean v", u"1 0"},
        {u"double v", u"0.1 1e+300 1.125 1250 123456789012345678"},
        {u"real v", u"0.1 1.125 1250"},
        {u"decimal v", numbers},
        {u"decimal{3} v", numbers},
        {u"decimal{2} v format '#,##0'", numbers},
        {u"decimal{2} v format '#,##0.00 €;(#,##0.00 €)'", numbers},
        {u"decimal{4} v format '0.0%'", numbers},
        {u"date v", days},
        {u"date v format 'dd.mm.yy'", days},
        {u"date v format 'd. mmmm yyyy'", days},
        {u"date v format 'ddd dd/mm/yyyy'", days},
        {u"time v", u"00:00:00 12:30:00 23:59:59"},
        {u"datetime v", moments},
        {u"datetime v format '[SHORTDATE] [TIME]'", moments}};
    for (const auto& [column, items] : kinds) {
        const std::u16string definition = u"long id key\n" + std::u16string(column);
        const bool is_text = std::u16string_view(u"sdt").find(column[0]) != std::u16string_view::npos &&
                             !std::u16string_view(column).starts_with(u"de") &&
                             !std::u16string_view(column).starts_with(u"do");
        std::u16string json = u"[{\"id\":9,\"v\":null}", rest(items);
        for (int id = 1; !rest.empty(); ++id) {
            const std::u16string item = rest.substr(0, rest.find(u' '));
            rest.erase(0, item.size() + 1);
            const std::u16string quote = is_text ? u"\"" : u"";
            json += u",{\"id\":" + std::u16string(1, static_cast<char16_t>(u'0' + id % 10)) + u",\"v\":" +
                    quote + (item == u"''" ? u"" : item) + quote + u"}";
        }
        for (const char16_t* const country : countries) {
            const shown_rows from(host, window, definition, country);
            from.take(json + u"]");
            for (const way& each : all) {
                const shown_rows to(host, window, definition, country);
                SCOPED_TRACE(win::to_utf8(column) + " by " + each.name + " in " + win::to_utf8(country));
                EXPECT_GT(each.send(from, to), 0) << win::to_utf8(to.it->get_message_text());
                if (each.is_as_seen)
                    EXPECT_EQ(to.seen(), from.seen());
                else
                    EXPECT_EQ(to.rows(), from.rows());
            }
        }
    }
}

// Items go to the columns with the same names, whatever their order is, and whether they are shown or not.
TEST_F(WaysOfRows, LeadToTheColumnsOfTheSameNames) {
    constexpr std::u16string_view columns = u"string name\nstring city\nlong id key",
                                  others = u"string city\nstring name\nlong id key";
    constexpr const char16_t* layouts[]{
        u"", u"\ncomputed large = Upper(name)", u"\ngroup city",
        u"\ndetail 24\n id x 0 width 80\n city x 90 width 80\n name x 180 width 80\nend detail"};
    for (const char16_t* const layout : layouts)
        for (const way& each : all) {
            const std::string name = each.name;
            if (name != "a state" && name != "a copy" && !name.starts_with("the clip") && name != "JSON")
                continue;
            SCOPED_TRACE(name + win::to_utf8(layout));
            const shown_rows from(host, window, std::u16string(columns) + layout, u"");
            const shown_rows to(host, window, std::u16string(others) + layout, u"");
            from.take(u"[{\"name\":\"Ada\",\"city\":\"Leeds\",\"id\":7}]");
            EXPECT_GT(each.send(from, to), 0) << win::to_utf8(to.it->get_message_text());
            EXPECT_EQ(to.rows(), R"([{"city":"Leeds","name":"Ada","id":7}])");
        }
    // The table may still have the copied row, so the database makes a new key.
    const shown_rows made(host, window, u"string name\nlong id key generated", u"");
    made.take(u"[{\"name\":\"Ada\",\"id\":7}]");
    made.copy(user);
    EXPECT_EQ(made.it->import_clipboard(text, {}), 1);
    EXPECT_EQ(made.rows(), R"([{"name":"Ada","id":7},{"name":"Ada","id":null}])");
    // Changes find their rows by key.
    const shown_rows from(host, window, columns, u""), to(host, window, others, u""),
        with_id_first(host, window, u"long id key\nstring city\nstring name", u"");
    from.take(u"[{\"name\":\"Ada\",\"city\":\"Leeds\",\"id\":7}]");
    EXPECT_EQ(to.it->set_state(false, from.it->get_state(false)), 1);
    EXPECT_EQ(to.rows(), R"([{"city":"Leeds","name":"Ada","id":7}])");
    EXPECT_EQ(with_id_first.it->set_state(false, from.it->get_state(false)), 1);
    EXPECT_EQ(with_id_first.rows(), R"([{"id":7,"city":"Leeds","name":"Ada"}])");
}

TEST_F(WaysOfRows, KeepWhatPeopleReadWhereCodesDiffer) {
    const struct {
        const char16_t *from, *to;
        const char* rows;  // the expected rows; empty: refused
    } cases[]{
        {u"string v values 'l' = 'Leeds', 'b' = 'Bath'", u"string v values 'b' = 'Leeds', 'l' = 'Bath'",
         R"([{"v":"b"}])"},
        {u"string v values 'l' = 'Leeds'", u"string v", R"([{"v":"Leeds"}])"},
        {u"long v values 1 = 'Leeds', 2 = 'Bath'", u"long v values 2 = 'Leeds', 1 = 'Bath'", R"([{"v":2}])"},
        {u"long v values 1 = 'Leeds'", u"long v values 1 = 'Bath'", ""},
        {u"date v format 'dd.mm.yy'", u"date v format 'd. mmmm yyyy'", R"([{"v":"1949-03-05"}])"},
        {u"decimal{2} v format '0'", u"decimal{2} v format '0.00'", R"([{"v":1.25}])"}};
    for (const auto& each : cases) {
        SCOPED_TRACE(win::to_utf8(each.from));
        const shown_rows from(host, window, each.from, u"de-DE"), to(host, window, each.to, u"de-DE");
        const std::u16string_view column = each.from;
        from.take(column.starts_with(u"da")   ? u"[{\"v\":\"1949-03-05\"}]"
                  : column.starts_with(u"de") ? u"[{\"v\":1.25}]"
                  : column.starts_with(u"l")  ? u"[{\"v\":1}]"
                                              : u"[{\"v\":\"l\"}]");
        from.copy(user);
        EXPECT_EQ(to.it->import_clipboard(text, {}), *each.rows ? 1 : -1);
        EXPECT_EQ(to.rows(), *each.rows ? each.rows : "[]");
    }
}

// All numbers of a column are read in the same notation. When it is unclear, it is the user's, but in texts
// with tabs or commas the point is the decimal point.
TEST_F(WaysOfRows, TakeTheTextsOfSpreadsheets) {
    const struct {
        const char16_t *country, *type;
        char16_t separator;
        std::vector<const char16_t*> texts;
        const char* rows;  // or the error message
    } cases[]{{u"de-DE", u"decimal{3}", u'\t', {u"1,125"}, "1.125"},
              {u"de-DE", u"decimal{3}", u'\t', {u"1.125"}, "1.125"},
              {u"de-DE", u"decimal{3}", u'\t', {u"1.125", u"2,5"}, "1125.000 2.500"},
              {u"de-DE", u"decimal{3}", u'\t', {u"1,125", u"1,250.50"}, "1125.000 1250.500"},
              {u"de-DE", u"decimal{3}", u';', {u"1.125", u"0.500"}, "1.125 0.500"},
              {u"de-DE", u"decimal{3}", u';', {u"1.125", u"7"}, "1125.000 7.000"},
              {u"de-DE",
               u"decimal{3}",
               u';',
               {u"1.250,50", u"12.5"},
               "Row 2: v takes a number with \",\" before its places, as in other rows, not 12.5"},
              {u"de-DE", u"decimal{3}", u',', {u"\"1,125\""}, "1.125"},
              {u"de-DE", u"decimal{3}", u',', {u"1.125"}, "1.125"},
              {u"de-DE", u"decimal{3}", u',', {u"\"1,250\"", u"\"12,250.5\""}, "1250.000 12250.500"},
              {u"de-DE", u"decimal{3}", u'C', {u"1.125"}, "1125.000"},
              {u"fr-FR", u"decimal{3}", u';', {u"1.125", u"1,5"}, "1125.000 1.500"},
              {u"fr-BE", u"decimal{3}", u';', {u"1.250,50", u"1.250"}, "1250.500 1250.000"},
              {u"fr-FR", u"decimal{3}", u';', {u"1.125", u"7"}, "1.125 7.000"},
              {u"fr-FR", u"decimal{3}", u'\t', {u"1\u00A0250,5", u"1,125"}, "1250.500 1.125"},
              {u"de-DE", u"long", u'\t', {u"1.250"}, "1250"},
              {u"en-GB", u"decimal{3}", u';', {u"1,250.00"}, "1250.000"},
              {u"en-GB", u"decimal{3}", u'\t', {u"1,250", u"1.125"}, "1250.000 1.125"},
              {u"en-US", u"decimal{3}", u'\t', {u"$1,250.50"}, "1250.500"},
              {u"en-US", u"decimal{3}", u',', {u"\"$1,250.50\"", u"(5.00)"}, "1250.500 -5.000"},
              {u"en-GB", u"date", u',', {u"13-Feb-26"}, "\"2026-02-13\""},
              {u"de-DE", u"boolean", u';', {u"WAHR", u"FALSCH"}, "true false"},
              {u"fr-FR", u"long", u'\t', {u"VRAI", u"FAUX"}, "1 0"},
              {u"tr-TR", u"boolean", u'C', {u"DOĞRU", u"YANLIŞ"}, "true false"},
              {u"de-DE", u"string", u'C', {u"\"Tee\" grün", u"WAHR"}, "\"\\\"Tee\\\" grün\" \"WAHR\""},
              {u"de-DE", u"date", u';', {u"5.3.26"}, "\"2026-03-05\""}};
    for (const auto& each : cases) {
        const shown_rows to(host, window, u"long id\n" + std::u16string(each.type) + u" v", each.country);
        const bool is_copied = each.separator == u'C';
        std::u16string lines;
        for (const char16_t* const item : each.texts)
            (((lines += u"1") += is_copied ? u'\t' : each.separator) += item) += u"\n";
        SCOPED_TRACE(win::to_utf8(each.country) + " " + win::to_utf8(lines));
        gui::put_text_on_clipboard(lines);
        const std::int32_t done = is_copied
                                      ? to.it->import_clipboard(text, {})
                                      : to.it->import_text(lines, each.separator == u'\t' ? text : csv, {});
        if (done < 0) {
            EXPECT_EQ(win::to_utf8(to.it->get_message_text()), each.rows);
            continue;
        }
        EXPECT_EQ(done, std::ssize(each.texts));
        const std::string found = to.rows();
        std::string items;
        constexpr std::string_view before = "{\"id\":1,\"v\":";
        for (std::size_t at = 0; (at = found.find(before, at)) != found.npos;) {
            at += before.size();
            items += (items.empty() ? "" : " ") + found.substr(at, found.find('}', at) - at);
        }
        EXPECT_EQ(items, each.rows);
    }
    // A row that only has such a number must be saved, too.
    const shown_rows to(host, window, u"long id\ndecimal{3} v", u"de-DE");
    EXPECT_EQ(to.it->import_text(u"\t1.125\n", text, {}), 1);
    EXPECT_EQ(to.it->modified_count(), 1);
}

}  // namespace
