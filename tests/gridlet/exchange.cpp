#include "../folders.h"
#include "../fulldisk.h"
#include "gridlet/exchange/json.h"
#include "gridlet/exchange/text.h"
#include "gridlet/exchange/workbook.h"
#include "gridlet/exchange/xml.h"
#include "gridlet/operations/object.h"
#include "gridlet/rows/itemtext.h"
#include "host.h"
#include "shr/archive.h"
#include "shr/localtime.h"
#include "win/utf8.h"

namespace {

using gridlet::buffer;
using gridlet::import_range;
using gridlet::status;
using namespace tests;

constexpr std::u16string_view columns =
    u"string name\nlong small\nulong big\nlonglong wide\ndouble number\nreal short\ndecimal "
    u"exact\ndecimal{2} money\n"
    u"date day\ntime hour\ndatetime moment\nboolean yes\nstring city_x0041_\ncomputed more = small + 1\n";

std::u16string mistake;  // of the last import

// Rows with each type of column, and values that are easily damaged.
sample& awkward() {
    static sample all(columns);
    if (all.rows.count(buffer::main)) return all;
    const std::u16string_view texts[] = {
        u"",           u" a ",         u"a,b\tc;d",   u"\"quoted\" 'it''s'", u"line\r\nnext\nlast\r",
        u"é 😀 \uFFFD", u"<a>&amp;]]>", u"_x0041_ _x", u"\\n null",           u"name",
        u"1e5"};
    const std::u16string_view rows[] = {
        u"-2147483648|4294967295|-9223372036854775808|0.1|0.1|0.15|1.50|2026-01-31|00:00:00|2026-01-31 "
        u"00:00:00|1",
        u"2147483647|0|9223372036854775807|-1.5e300|3.4028235e38|-1234567890123456789012.3456789|0|9999-12-"
        u"31|"
        u"23:59:59|0001-01-01 00:00:01|0",
        u"||||||||||"};
    for (std::size_t i = 0; i < std::size(texts); ++i) {
        all.add(u"|" + std::u16string(rows[i % 3]) + u"|x");
        const auto row = all.rows.at(buffer::main, i);
        EXPECT_TRUE(all.rows.fill(row, 0, text(texts[i])));
        EXPECT_TRUE(all.rows.fill(row, 12, i % 2 ? text(texts[i]) : value{type::text, true}));
    }
    value exact{type::datetime};
    shr_datetime_set(&exact.moment, 2026, 2, 28, 1, 2, 3, 45600);
    EXPECT_TRUE(all.rows.fill(0, 10, exact));
    exact.type = type::time;
    EXPECT_TRUE(all.rows.fill(0, 9, exact));
    return all;
}

std::string lines_of(const gridlet::rows& rows) {
    std::string all;
    for (std::size_t place = 0; place < rows.count(buffer::main); ++place) {
        for (std::size_t i = 0; i < rows.columns().size(); ++i) {
            const value item = rows.get(rows.at(buffer::main, place), i);
            all += item.is_null ? "null|"
                                : "[" + testing::PrintToString(std::u16string(gridlet::text_of(item))) + "]|";
        }
        all += "\n";
    }
    return all;
}

TEST(GridletExchange, FindsEveryRowAgain) {
    sample& all = awkward();
    const std::string expected = lines_of(all.rows);
    const auto read_back = [&](const char* form, const auto& read) {
        sample back(columns);
        EXPECT_EQ(read(back), 11) << form;
        EXPECT_EQ(lines_of(back.rows), expected) << form;
        EXPECT_EQ(back.rows.status_of(back.rows.at(buffer::main, 0)), status::new_changed);
    };
    for (const bool has_headings : {true, false})
        for (const gridlet::text_format& format : {gridlet::text_format{}, gridlet::comma_separated}) {
            const std::u16string text = gridlet::write_text(all.definition, all.rows, format, has_headings);
            read_back("text", [&](sample& back) {
                return gridlet::read_text(back.definition, back.rows, text, format, {}, mistake);
            });
        }
    const std::u16string xml = gridlet::write_xml(all.definition, all.rows);
    read_back("XML",
              [&](sample& back) { return gridlet::read_xml(back.definition, back.rows, xml, {}, mistake); });
    for (const bool has_headings : {true, false}) {
        const std::string book = gridlet::write_workbook(all.definition, all.rows, has_headings);
        read_back("workbook", [&](sample& back) {
            const std::int32_t count = gridlet::read_workbook(back.definition, back.rows, book, {}, mistake);
            const status last = back.rows.status_of(back.rows.at(buffer::main, 0), 12);
            EXPECT_TRUE(last == status::changed || !has_headings) << "the table would put its default there";
            return count;
        });
    }
    for (const bool by_key : {true, false}) {
        const std::u16string json = gridlet::write_json(all.definition, all.rows, {});
        read_back("JSON", [&](sample& back) {
            return gridlet::read_json(back.definition, back.rows, json, {}, by_key, mistake);
        });
    }
}

TEST(GridletExchange, GivesPythonEqualValues) {
    const sample& all = awkward();
    const temporary_folder folder;
    const auto keep = [&](const char* name, std::u16string_view text) {
        write_file(folder.path() / name, win::to_utf8(text));
    };
    keep("rows.txt", gridlet::write_text(all.definition, all.rows, {}, true));
    keep("rows.csv", gridlet::write_text(all.definition, all.rows, gridlet::comma_separated, true));
    keep("rows.xml", gridlet::write_xml(all.definition, all.rows));
    keep("rows.json", gridlet::write_json(all.definition, all.rows, {}));
    write_file(folder.path() / "rows.xlsx", gridlet::write_workbook(all.definition, all.rows, true));
    std::string expected;  // the items in hexadecimal digits; "-" for null
    for (std::size_t place = 0; place < all.rows.count(buffer::main); ++place, expected += '\n')
        for (std::size_t i = 0; i < all.rows.columns().size(); ++i) {
            const value item = all.rows.get(all.rows.at(buffer::main, place), i);
            expected += item.is_null ? " -" : " x";
            char digits[3];
            for (const char byte : win::to_utf8(gridlet::text_of(item))) {
                std::snprintf(digits, sizeof digits, "%02x", static_cast<unsigned char>(byte));
                expected += digits;
            }
        }
    write_file(folder.path() / "expected", expected);
    EXPECT_EQ(std::system(
                  ("/usr/bin/python3 '" + test_data("/gridlets/exported.py") + "' " + folder.path().string())
                      .c_str()),
              0);
}

TEST(GridletExchange, LeavesTheOldFileWhenTheDiskIsFull) {
    const temporary_folder folder;
    const std::filesystem::path file = folder.path() / "rows";
    write_file(file, "old");
    tests::host session;
    const gridlet::number number = gridlet::make_gridlet(session);
    const auto it = gridlet::find_gridlet(number);
    std::u16string mistakes;
    ASSERT_TRUE(it->define(u"string name", mistakes, {}));
    std::u16string letters;  // random, so that packing doesn't shorten them
    for (std::uint32_t i = 0, last = 1; i < 2000; ++i)
        letters += static_cast<char16_t>(u'a' + ((last = last * 48271 % 2147483647) >> 8) % 26);
    ASSERT_EQ(it->import_text(letters, 1, {}), 1);
    for (const std::int32_t type : {1, 2, 7, 15, 17, 18}) {
        std::int32_t saved = 0;
        {
            const tests::full_disk full(200);
            saved = it->save_as(file.u16string(), type, true, 0);
        }
        EXPECT_EQ(saved, -1) << type;
        EXPECT_NE(narrow(it->get_message_text()).find("can't be written: "), std::string::npos) << type;
        EXPECT_EQ(read_file(file), "old") << type;
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1);
    EXPECT_EQ(it->save_as(file.u16string(), 17, true, 0), 1);
    EXPECT_TRUE(read_file(file).starts_with("%PDF"));
    ASSERT_EQ(it->import_text(std::u16string(32'768, u'x'), 1, {}), 1);
    EXPECT_EQ(it->save_as(file.u16string(), 7, true, 0), -1) << "a cell holds less";
    gridlet::end_gridlet(number);
}

TEST(GridletExchange, TakesRowsFromElsewhere) {
    const struct {
        std::u16string_view text;
        import_range range;
        std::int32_t answer;
        std::string_view rows;  // or the error message
    } cases[] = {
        {u"1\tAda\n2\tBob", {}, 2, "1 Ada 2 Bob"},
        {u"Name\tID\r\nAda\t1\r\n", {}, 1, "1 Ada"},
        {u"1\tAda\r2\tBob\r3\tEve\r", {2, 2}, 1, "2 Bob"},
        {u"x\tAda\t1\n", {1, -1, 2, 2, 2}, 1, "null Ada"},
        {u"1\t\"Ada \"\"B\"\"\nC\"\n", {}, 1, "1 Ada \"B\"\nC"},
        {u"id\tname\n\n1\tAda\n\n", {}, 1, "1 Ada"},
        {u"=\"1\"\t=\"007\"\n2\t\"=\"\"008\"\"\"\n3\t=\"a\"&\"b\"\n", {}, 3, "1 007 2 008 3 =\"a\"&\"b\""},
        {u"name\nAda\n\n", {}, 2, "null Ada null null"},
        {u"id\tname\n1\tAda\n12.7\tBob\n", {}, -1, "Row 3: id takes a whole number, not 12.7"},
        {u"1\tAda\t5\n", {}, -1, "Row 1: there is no column for 5"},
        {u"id\tcity\tname\n1\tLeeds\tAda\n", {}, -1, "Row 1: there is no column for city"},
        {u"name\tcity\tid\tzip\tday\n", {1, -1, 1, 2}, -1, "Row 1: there is no column for city"},
        {u"1\tname\n", {}, 1, "1 name"},
        {u"1\tAda\t\t \n", {}, 1, "1 Ada"},
        {u"name\nAda\t5\n", {}, -1, "Row 2: there is no column for 5"},
        {u"name\nAda\t\n", {}, 1, "null Ada"},
        {u"name\nAda\t5\n", {1, -1, 1, 1}, 1, "null Ada"},
        {u"\nname\tid\nAda\t1\nBob\t2\nEve\t3\n", {3, 4}, 2, "1 Ada 2 Bob"},
        {u"name\t\tid\t\nAda\t\t1\t\n", {}, 1, "1 Ada"},
        {u"Our friends\nid\tname\n1\tAda\n", {3}, 1, "1 Ada"},
        {u"Our friends\n\nid\tname\n1\tAda\n2\tBob\n", {4}, 2, "1 Ada 2 Bob"},
        {u"name\t\tid\nAda\t5\t1\n", {}, -1, "Row 2: there is no column for 5"},
        {u"id\tname\tID\n1\tAda\t2\n", {}, -1, "There are two headings id"},
        {u"id\tname\tID\n1\tAda\t2\n", {1, -1, 1, 2}, 1, "1 Ada"},
        {u"1\tfar too long\n", {}, -1, "Row 1: name takes up to 10 characters"},
        {u"1\t\"Ada\n", {}, -1, "Row 1: a quote is not closed"},
        {u"", {}, 0, ""},
    };
    for (const auto& each : cases) {
        sample made(u"long id\nstring{10} name\n");
        EXPECT_EQ(gridlet::read_text(made.definition, made.rows, each.text, {}, each.range, mistake),
                  each.answer)
            << narrow(each.text);
        std::string rows;
        for (std::size_t i = 0; i < made.rows.count(buffer::main); ++i)
            for (const std::size_t column : {0, 1})
                rows +=
                    (rows.empty() ? "" : " ") + shown(made.rows.get(made.rows.at(buffer::main, i), column));
        EXPECT_EQ(each.answer < 0 ? rows + narrow(mistake) : rows, each.rows);
    }
}

TEST(GridletExchange, WritesJsonWithStatesAndReadsThem) {
    sample made(u"long id\nstring name\ndecimal amount\n", {u"1|Ada|12.50", u"2|Bob|", u"3|Eve|1"});
    ASSERT_TRUE(made.rows.set(0, 0, number(5)));
    made.rows.erase(buffer::main, 2);
    gridlet::json_choice choice;
    EXPECT_EQ(narrow(gridlet::write_json(made.definition, made.rows, choice)),
              R"([{"id":5,"name":"Ada","amount":12.50},{"id":2,"name":"Bob","amount":null}])");
    choice.only_changed = true;
    choice.last_column = 1;
    EXPECT_EQ(narrow(gridlet::write_json(made.definition, made.rows, choice)), R"([{"id":5}])");
    choice = {.buffers = std::array{true, true, true}, .names_buffers = true};
    choice.has_states = true;
    const std::u16string states = gridlet::write_json(made.definition, made.rows, choice);
    EXPECT_EQ(narrow(states),
              R"({"main":[{"status":1,"values":{"id":5,"name":"Ada","amount":12.50},"retrieved":{"id":1}},)"
              R"({"status":0,"values":{"id":2,"name":"Bob","amount":null}}],"filtered":[],)"
              R"("deleted":[{"status":0,"values":{"id":3,"name":"Eve","amount":1}}]})");
    sample back(u"long id\nstring name\ndecimal amount\n");
    EXPECT_EQ(gridlet::read_json(back.definition, back.rows, states, {}, true, mistake), 3);
    EXPECT_EQ(gridlet::write_json(back.definition, back.rows, choice), states);
    const std::pair<std::u16string_view, std::u16string_view> wrong[] = {
        {u"[{\"id\":1},{\"id\":\"x\"}]", u"A value does not fit column id in row 2"},
        {u"{\"main\":5}", u"Rows stand in a list"},
        {u"[5]", u"A row is an object or a list in row 1"},
        {u"[{\"error\":\"closed\"}]", u"There is no column for error in row 1"},
        {u"[{\"status\":9,\"values\":{}}]", u"There is no such status in row 1"}};
    for (const auto& [json, expected] : wrong) {
        EXPECT_EQ(gridlet::read_json(back.definition, back.rows, json, {}, true, mistake), -1);
        EXPECT_EQ(narrow(mistake), narrow(expected));
    }
    EXPECT_EQ(back.rows.count(buffer::main), 2u);
    EXPECT_EQ(gridlet::read_json(back.definition, back.rows, u"[[7,\"Kim\"],{\"b\":8,\"a\":9}]", {}, false,
                                 mistake),
              2);
    EXPECT_EQ(back.all(u"id"), "5 2 7 8");
    EXPECT_EQ(gridlet::read_json_row(back.definition, back.rows, 0, u"{\"ID\":6,\"other\":1}", mistake), 1);
    EXPECT_EQ(back.all(u"id"), "6 2 7 8");
}

// Web services send such moments.
TEST(GridletExchange, ReadsMomentsWithATimeZone) {
    sample made(u"datetime at\n");
    const std::u16string rows =
        u"[[\"2026-03-05T14:07:09Z\"],[\"2026-03-05T14:07:09+01:00\"],[\"2026-03-05\"]]";
    EXPECT_EQ(gridlet::read_json(made.definition, made.rows, rows, {}, false, mistake), 3) << narrow(mistake);
    shr_datetime noon;
    ASSERT_TRUE(shr::parse_moment(noon, u"2026-03-05T14:07:09Z"));
    EXPECT_EQ(made.rows.get(made.rows.at(buffer::main, 0), 0).moment.hour, noon.hour);
    EXPECT_NE(made.rows.get(made.rows.at(buffer::main, 1), 0).moment.hour, noon.hour);
}

TEST(GridletExchange, ReadsXmlInItsEncoding) {
    const std::string_view latin =
        "<?xml version='1.0' encoding='ISO-8859-1'?><a><b><name>Jos\xE9</name></b></a>";
    sample made(u"string name\n");
    EXPECT_EQ(gridlet::read_xml(made.definition, made.rows, latin, {}, mistake), 1);
    const std::u16string text(latin.begin(), latin.end() - 16);
    EXPECT_EQ(gridlet::read_xml(made.definition, made.rows, text + u"\u00E9</name></b></a>", {}, mistake), 1);
    EXPECT_EQ(made.all(u"name"), narrow(u"Jos\u00E9 Jos\u00E9"));
}

// Other programs leave cells that only have a format around a table.
TEST(GridletExchange, PassesOverCellsThatHaveNothingButAFormat) {
    const std::string cells =
        "<worksheet><sheetData><row r='1'><c r='A1'><v>5</v></c><c r='B1' s='1'/>"
        "<c r='C1' s='1'/></row><row r='2'><c r='A2' s='1'/></row>"
        "<row r='5'/><row r='6'><c t='n'/></row><row r='1048576' ht='12.8'/></sheetData></worksheet>";
    const shr::packed_part sheet{u"xl/worksheets/sheet1.xml", {&cells, 1}};
    std::string book;
    ASSERT_EQ(shr::pack_parts({&sheet, 1}, book), shr::archive_failure::none);
    sample made(u"long id\nstring name\n");
    EXPECT_EQ(gridlet::read_workbook(made.definition, made.rows, book, {}, mistake), 2) << narrow(mistake);
    EXPECT_EQ(made.all(u"id"), "5 null");
    EXPECT_EQ(mistake, u"");
    const std::string own = gridlet::write_workbook(made.definition, made.rows, false);
    EXPECT_EQ(gridlet::read_workbook(made.definition, made.rows, own, {}, mistake), 2) << "with the nulls";
    EXPECT_EQ(gridlet::read_workbook(made.definition, made.rows, book, {6}, mistake), 1) << "the sixth row";
}

TEST(GridletExchange, TakesTheFirstSheetThatPeopleSee) {
    const std::string book =
        "<workbook xmlns:r='r'><sheets><sheet r:id='a'/><sheet r:id='b' state='hidden'/><sheet "
        "r:id='c'/></sheets></workbook>";
    const std::string relations =
        "<Relationships><Relationship Id='a' Type='x/chartsheet' Target='chartsheets/sheet1.xml'/>"
        "<Relationship Id='b' Type='x/worksheet' Target='worksheets/sheet1.xml'/>"
        "<Relationship Id='c' Type='x/worksheet' Target='/xl/worksheets/sheet2.xml'/></Relationships>";
    const std::string hidden = "<worksheet><sheetData><row><c><v>1</v></c></row></sheetData></worksheet>",
                      seen = "<worksheet><sheetData><row><c><v>2</v></c></row></sheetData></worksheet>";
    const shr::packed_part parts[] = {{u"xl/workbook.xml", {&book, 1}},
                                      {u"xl/_rels/workbook.xml.rels", {&relations, 1}},
                                      {u"xl/worksheets/sheet1.xml", {&hidden, 1}},
                                      {u"xl/worksheets/sheet2.xml", {&seen, 1}}};
    std::string packed;
    ASSERT_EQ(shr::pack_parts(parts, packed), shr::archive_failure::none);
    sample made(u"long id\n");
    EXPECT_EQ(gridlet::read_workbook(made.definition, made.rows, packed, {}, mistake), 1) << narrow(mistake);
    EXPECT_EQ(made.all(u"id"), "2");
}

TEST(GridletExchange, StoresWhatCellsShow) {
    const std::string styles =
        "<styleSheet><numFmts><numFmt numFmtId='170' formatCode='[h]:mm'/>"
        "<numFmt numFmtId='171' formatCode='[Red]0.00\\ &quot;days&quot;;d'/>"
        "<numFmt numFmtId='172' formatCode='[$-407]mmmm'/><numFmt numFmtId='173' "
        "formatCode='00000'/><numFmt numFmtId='174' "
        "formatCode='[$-407]&quot;RE-&quot;000\\-0'/></numFmts><cellStyleXfs><xf "
        "numFmtId='14'/></cellStyleXfs>"
        "<cellXfs><xf numFmtId='0'/><xf numFmtId='14'/><xf numFmtId='21'/><xf numFmtId='22'/>"
        "<xf numFmtId='170'/><xf numFmtId='171'/><xf numFmtId='172'/><xf "
        "numFmtId='173'/><xf numFmtId='174'/><xf numFmtId='2'/></cellXfs></styleSheet>";
    const std::string_view types[] = {"string",  "long", "decimal", "double",
                                      "boolean", "date", "time",    "datetime"};
    // The expected items for these types; "-": refused.
    const std::string_view cells[][1 + std::size(types)] = {
        {"><v>12.5</v>", "12.5", "-", "12.5", "12.5", "-", "-", "-", "-"},
        {"><v>1.1000000000000001</v>", "1.1", "-", "1.1", "1.1", "-", "-", "-", "-"},
        {"><v>4.9999999999999996E+2</v>", "500", "500", "500", "499.99999999999994", "-", "-", "-", "-"},
        {"><v>46081</v>", "46081", "46081", "46081", "46081", "-", "2026-02-28", "-", "2026-02-28 00:00:00"},
        {"><v>46081.5</v>", "46081.5", "-", "46081.5", "46081.5", "-", "-", "-", "2026-02-28 12:00:00"},
        {" s='5'><v>1</v>", "1.00", "1", "1.00", "1", "1", "-", "-", "-"},
        {" s='9'><v>2.1</v>", "2.10", "-", "2.10", "2.1", "-", "-", "-", "-"},
        {" s='7'><v>1234</v>", "01234", "1234", "1234", "1234", "-", "-", "-", "-"},
        {" s='8'><v>42</v>", "RE-004-2", "42", "42", "42", "-", "-", "-", "-"},
        {" t='b'><v>1</v>", "TRUE", "1", "1", "1", "1", "-", "-", "-"},
        {" t='e'><v>#N/A</v>", "null", "null", "null", "null", "null", "null", "null", "null"},
        {" s='1'><v>46081</v>", "2026-02-28", "-", "-", "-", "-", "2026-02-28", "-", "2026-02-28 00:00:00"},
        {" s='6'><v>46081</v>", "2026-02-28", "-", "-", "-", "-", "2026-02-28", "-", "2026-02-28 00:00:00"},
        {" s='1'><v>46081.5</v>", "2026-02-28", "-", "-", "-", "-", "2026-02-28", "-", "2026-02-28 12:00:00"},
        {" s='2'><v>0.5</v>", "12:00:00", "-", "-", "-", "-", "-", "12:00:00", "-"},
        {" s='2'><v>46081.5</v>", "12:00:00", "-", "-", "-", "-", "-", "12:00:00", "2026-02-28 12:00:00"},
        {" s='3'><v>46081</v>", "2026-02-28 00:00:00", "-", "-", "-", "-", "2026-02-28", "-",
         "2026-02-28 00:00:00"},
        {" s='3'><v>46081.5</v>", "2026-02-28 12:00:00", "-", "-", "-", "-", "-", "-", "2026-02-28 12:00:00"},
        {" s='4'><v>0.3125</v>", "07:30:00", "-", "-", "-", "-", "-", "07:30:00", "-"},
        {" s='4'><v>1.25</v>", "30:00:00", "-", "-", "-", "-", "-", "-", "-"},
        {" s='1' t='d'><v>2026-02-28T00:00:00</v>", "2026-02-28", "-", "-", "-", "-", "2026-02-28", "-",
         "2026-02-28 00:00:00"},
    };
    for (const auto& each : cells) {
        const std::string sheet = "<worksheet><sheetData><row><c" + std::string(each[0]) +
                                  "</c><c><v>1</v></c></row></sheetData></worksheet>";
        const shr::packed_part parts[] = {{u"xl/worksheets/sheet1.xml", {&sheet, 1}},
                                          {u"xl/styles.xml", {&styles, 1}}};
        std::string book;
        ASSERT_EQ(shr::pack_parts(parts, book), shr::archive_failure::none);
        for (std::size_t i = 0; i < std::size(types); ++i) {
            sample made(win::from_utf8(std::string(types[i]) + " it\nlong last\n"));
            const bool fits = gridlet::read_workbook(made.definition, made.rows, book, {}, mistake) == 1;
            const value item = fits ? made.rows.get(made.rows.at(buffer::main, 0), 0) : text(u"-");
            EXPECT_EQ(item.is_null ? "null" : narrow(gridlet::text_of(item)), each[1 + i])
                << each[0] << " in a " << types[i] << narrow(mistake);
        }
    }
}

TEST(GridletExchange, RefusesWorkbooksThatHoldFarMoreThanTheirSize) {
    std::string cells = "<worksheet><sheetData>";
    for (int i = 0; i < 10'000; ++i) cells += "<row><c t='s'><v>0</v></c></row>";
    const std::string long_text = "<sst><si><t>" + std::string(1'000'000, 'x') + "</t></si></sst>",
                      sheet = cells + "</sheetData></worksheet>";
    const shr::packed_part parts[] = {{u"xl/worksheets/sheet1.xml", {&sheet, 1}},
                                      {u"xl/sharedStrings.xml", {&long_text, 1}}};
    std::string book;
    ASSERT_EQ(shr::pack_parts(parts, book), shr::archive_failure::none);
    sample made(u"string name\n");
    EXPECT_EQ(gridlet::read_workbook(made.definition, made.rows, book, {}, mistake), gridlet::answer::failed);
    EXPECT_EQ(made.all(u"name"), "");
}

TEST(GridletExchange, RefusesOtherXml) {
    for (const std::u16string_view wrong :
         {u"", u"<rows><row>", u"<!DOCTYPE rows [<!ENTITY a 'b'>]><rows><row><id>&a;</id></row></rows>",
          u"<rows><row><id>1</id></row><row><id>x</id></row></rows>",
          u"<shop><rows><row><id>1</id></row></rows></shop>", u"<rows><row id='1'/></rows>",
          u"<rows><day>Monday</day><row><id>1</id></row></rows>"}) {
        sample made(u"long id\n");
        EXPECT_EQ(gridlet::read_xml(made.definition, made.rows, wrong, {}, mistake), -1) << narrow(wrong);
        EXPECT_EQ(made.rows.count(buffer::main), 0u);
    }
    sample made(u"long id\nstring name\n");
    EXPECT_EQ(
        gridlet::read_xml(
            made.definition, made.rows,
            u"<a x='1'><!-- b --><b><name>A<!-- -->d<![CDATA[<a>]]></name><c><id>5</id></c></b><b/></a>", {},
            mistake),
        2);
    EXPECT_EQ(made.all(u"name") + made.all(u"id"), "Ad<a> nullnull null");
}

// Copied texts have the names that a column shows, not the values that it stores.
TEST(GridletExchange, TakesNoNameThatSeveralRowsHave) {
    struct with_clients : tests::host {
        bool read_entry(std::u16string_view, std::u16string& definition) override {
            definition = u"long id\nstring name\n";
            return true;
        }
    } host;
    const gridlet::number number = gridlet_engine()->create(host);
    const auto orders = gridlet_engine()->find(number);
    std::u16string mistakes;
    ASSERT_TRUE(orders->define(u"long client child 'clients'\nlong pieces\n", mistakes, {}));
    const auto clients = gridlet_engine()->find(orders->child_of(u"client"));
    ASSERT_EQ(clients->import_text(u"1\tAda\n2\tBen\n3\tAda\n4\tCleo\n4\tCleo\n5\t4\n", 1, {}), 6);
    constexpr std::int32_t csv = 2;
    EXPECT_EQ(orders->import_text(u"Ben;5\nCleo;6\n", csv, {}), 2);
    EXPECT_EQ(orders->import_text(u"Ben;5\nAda;6\n", csv, {}), -1);
    EXPECT_EQ(narrow(orders->get_message_text()), "Row 2: client takes what it offers once alone, not Ada");
    EXPECT_EQ(orders->import_text(u"3;6\n", csv, {}), 1) << "the number is its own";
    const temporary_folder folder;
    const std::filesystem::path file = folder.path() / "orders.csv";
    write_file(file, "Ben,7\n4,8\n");
    EXPECT_EQ(orders->import_file(file.u16string(), csv, {}), 2) << "4 is also the name of 5";
    EXPECT_EQ(narrow(orders->export_json({})),
              "[{\"client\":2,\"pieces\":5},{\"client\":4,\"pieces\":6},{\"client\":3,\"pieces\":6},"
              "{\"client\":2,\"pieces\":7},{\"client\":4,\"pieces\":8}]");
    gridlet_engine()->destroy(number);
}

TEST(GridletExchange, TakesSemicolonsWhereNumbersHaveAComma) {
    constexpr std::int32_t csv = 2;
    constexpr std::string_view wanted =
        "{\"name\":\"Zo\",\"price\":1250.50,\"day\":\"2026-12-31\",\"kind\":\"p\"}";
    for (const std::u16string_view file :
         {u"Zo;1250,5;31/12/2026;Piano\r\n", u"Zo;1\u00A0250,50 €;2026-12-31;p\n",
          u"Price;Kind;Name;Day\r\n\"1250,50\";Piano;Zo;31/12/2026\r\n", u"Zo,1250.50,2026-12-31,p\n",
          u"kind,name,price,day\np,Zo,1250.50,31/12/2026\n"}) {
        SCOPED_TRACE(narrow(file));
        tests::host host;
        const gridlet::number number = gridlet_engine()->create(host);
        const auto it = gridlet_engine()->find(number);
        std::u16string mistakes;
        ASSERT_TRUE(
            it->define(u"string name\ndecimal{2} price format '#,##0.00 €'\ndate day\n"
                       u"string kind values 'p' = 'Piano', 'v' = 'Violon'\n",
                       mistakes, {}));
        it->set_culture_format(u"fr-FR");
        EXPECT_EQ(it->import_text(file, csv, {}), 1) << narrow(it->get_message_text());
        EXPECT_EQ(narrow(it->export_json({})), "[" + std::string(wanted) + "]");
        EXPECT_EQ(it->import_text(u"\"Zo;Ann\",5,2026-12-31,p\n", csv, {}), 1) << "a name with a semicolon";
        gridlet_engine()->destroy(number);
    }
}

TEST(GridletExchange, TakesTimesAndDaysAsPeopleWriteThem) {
    const std::tuple<std::u16string_view, std::u16string_view, std::u16string_view> cases[] = {
        {u"time", u"8.30", u"08:30:00"},    {u"time", u"0830", u"08:30:00"},
        {u"time", u"8 Uhr", u"08:00:00"},   {u"time", u"7,50", u"-"},
        {u"time", u"08/11", u"-"},          {u"time", u"2027-01-05", u"-"},
        {u"time", u"05.01.2027", u"-"},     {u"date", u"08:11:15", u"-"},
        {u"date", u"5.1.27", u"2027-01-05"}};
    for (const auto& [type, written, expected] : cases) {
        tests::host host;
        const gridlet::number number = gridlet_engine()->create(host);
        const auto it = gridlet_engine()->find(number);
        std::u16string mistakes;
        ASSERT_TRUE(it->define(u"long id\n" + std::u16string(type) + u" at\n", mistakes, {}));
        it->set_culture_format(u"de-DE");
        const bool fits = it->import_text(u"1;" + std::u16string(written), 2, {}) == 1;
        EXPECT_EQ(narrow(fits ? it->export_json({}) : u"-"),
                  expected == u"-" ? "-" : "[{\"id\":1,\"at\":\"" + narrow(expected) + "\"}]")
            << narrow(written) << " in a " << narrow(type);
        gridlet_engine()->destroy(number);
    }
}

TEST(GridletExchange, ReadsTheFilesOfSpreadsheets) {
    const temporary_folder folder;
    const std::u16string file = (folder.path() / "goods.csv").u16string();
    const sample texts(u"string name\nstring price\n", {u"Th\u00E9|1.250"});
    const std::string book = gridlet::write_workbook(texts.definition, texts.rows, true);
    const struct {
        std::string_view bytes;
        std::u16string_view country;
        std::string_view rows;
        std::int32_t type = 2;
    } cases[] = {
        {"Th\xE9;12,50\r\n", u"fr-FR", R"([{"name":"Thé","price":12.50}])"},  // Windows-1252
        {"Thé;12,50\r\n", u"fr-FR", R"([{"name":"Thé","price":12.50}])"},
        {"Thé;12,50\r\n", u"en-GB", "[]"},
        {"Thé;05.01.2027\r\n", u"de-DE", "[]"},
        {"Thé;1,250.00\r\n", u"en-GB", R"([{"name":"Thé","price":1250.00}])"},
        {"Thé;vert,12.50\r\n", u"en-GB", "[]"},  // comma or semicolon?
        {"name,price\r\nThé;vert,12.50\r\n", u"fr-FR", R"([{"name":"Thé;vert","price":12.50}])"},
        {"\"Thé;vert\",12.50\r\n", u"fr-FR", R"([{"name":"Thé;vert","price":12.50}])"},
        {"name\tprice\r\nThé, vert\t12,50\r\n", u"fr-FR", R"([{"name":"Thé, vert","price":12.50}])"},
        {"Thé\tvert,12.50\r\n", u"fr-FR", R"([{"name":"Thé\tvert","price":12.50}])"},
        {"Thé\t5.000\r\n", u"de-DE", R"([{"name":"Thé","price":5.00}])"},  // as databases write it
        {"Thé;.50\r\n", u"de-DE", R"([{"name":"Thé","price":0.50}])"},
        {"Thé,1.250\r\n", u"de-DE", R"([{"name":"Thé","price":1.25}])"},
        {"Thé \xC3,12.50\r\n", u"fr-FR", "[]"},    // damaged UTF-8
        {"Th\xE9\x81,12.50\r\n", u"fr-FR", "[]"},  // a byte without a letter in any code page
        {{"Th\0;12,50", 9}, u"fr-FR", "[]"},
        {"Thé;12,50\r\n", u"fr-FR", R"([{"name":"Thé","price":12.50}])", 1},
        {book, u"de-DE", R"([{"name":"Thé","price":1250.00}])", 7},
        {book, u"en-GB", R"([{"name":"Thé","price":1.25}])", 7},
    };
    for (const auto& [bytes, country, rows, type] : cases) {
        write_file(file, bytes);
        tests::host host;
        const gridlet::number number = gridlet_engine()->create(host);
        const auto it = gridlet_engine()->find(number);
        std::u16string mistakes;
        ASSERT_TRUE(it->define(u"string name\ndecimal{2} price\n", mistakes, {}));
        it->set_culture_format(country);
        EXPECT_EQ(it->import_file(file, type, {}), rows == "[]" ? -1 : 1);
        EXPECT_EQ(win::to_utf8(it->export_json({})), rows);
        gridlet_engine()->destroy(number);
    }
}

}  // namespace
