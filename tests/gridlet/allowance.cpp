#include <cstring>
#include <random>

#include "../costly.h"
#include "gridlet/exchange/state.h"
#include "gridlet/exchange/text.h"
#include "gridlet/exchange/workbook.h"
#include "gridlet/exchange/xml.h"
#include "gridlet/operations/object.h"
#include "host.h"
#include "shr/archive.h"

namespace {

using namespace tests;

std::u16string lines(int count, const std::function<std::string(int)>& make) {
    return wide(times(count, make));
}

void define(std::u16string_view text) {
    tests::host host;
    const gridlet::number number = gridlet::make_gridlet(host);
    std::u16string mistakes;
    if (const auto it = gridlet::find_gridlet(number); it->define(text, mistakes, {})) {
        EXPECT_GE(it->import_text(u"1\t2\n3\t4\n", 1, {}), -20);
        it->sort();
    }
    gridlet::end_gridlet(number);
}

void open_workbook(const std::string& cells, const std::string& styles, const std::string& sheets = "",
                   const std::string& relations = "") {
    const std::string all[]{"<worksheet><sheetData><row>" + cells + "</row></sheetData></worksheet>",
                            "<styleSheet>" + styles + "</styleSheet>",
                            "<workbook xmlns:r='r'><sheets>" + sheets + "</sheets></workbook>",
                            "<Relationships>" + relations + "</Relationships>"};
    const shr::packed_part parts[]{{u"xl/worksheets/sheet1.xml", {&all[0], 1}},
                                   {u"xl/styles.xml", {&all[1], 1}},
                                   {u"xl/workbook.xml", {&all[2], 1}},
                                   {u"xl/_rels/workbook.xml.rels", {&all[3], 1}}};
    std::string book;
    ASSERT_EQ(shr::pack_parts(parts, book), shr::archive_failure::none);
    sample made(u"string name\n");
    std::u16string mistake;
    (void)gridlet::read_workbook(made.definition, made.rows, book, {}, mistake);
}

// Returns different words for which std::hash gives the same number: the second half of each undoes the
// first.
std::u16string words_of_one_hash(int count, char16_t behind_each) {
    constexpr std::uint64_t factor = 0xC6A4A7935BD1E995, back = 0x5F7A0EA7E59B19BD,
                            start = 0xC70F6907 ^ factor * 16;
    const auto mixed = [](std::uint64_t bits) { return bits ^ bits >> 47; };
    std::mt19937_64 random(1);
    std::u16string words, word(8, u' ');
    for (int made = 0; made < count;) {
        const std::uint64_t first = random(), state = (start ^ mixed(first * factor) * factor) * factor,
                            second = mixed(state * back) * back;
        std::memcpy(word.data(), &first, sizeof first);
        std::memcpy(word.data() + 4, &second, sizeof second);
        if (!std::ranges::all_of(word, [](char16_t unit) { return unit >= u'一' && unit < 0xD7A4; }))
            continue;
        (words += word) += behind_each;
        ++made;
    }
    return words;
}

const costly cases[]{
    {"fields that name each other",
     [] {
         const auto chain = [](int each) {
             const std::string number = std::to_string(each), before = std::to_string(each - 1);
             return "computed a" + number + " = a" + before + " + a" + before + "\n";
         };
         define(u"long a0\n" + lines(20 * thousand, [&](int i) { return chain(i + 1); }));
     }},
    {"columns without end",
     [] { define(lines(50 * thousand, [](int i) { return "long a" + std::to_string(i) + "\n"; })); }},
    {"columns and texts of one hash",
     [] {
         define(u"long " + words_of_one_hash(300 * thousand, u',') + u"last\n");
         sample made(u"string name\n");
         std::u16string mistake;
         EXPECT_EQ(gridlet::read_text(made.definition, made.rows, words_of_one_hash(300 * thousand, u'\n'),
                                      gridlet::comma_separated, {}, mistake),
                   300 * thousand);
     }},
    {"many bands and arguments",
     [] {
         define(
             lines(150 * thousand, [](int i) { return "header a" + std::to_string(i) + "\nend header\n"; }));
         define(u"retrieve(" +
                lines(350 * thousand, [](int i) { return "long a" + std::to_string(i) + ","; }));
     }},
    {"empty rows with many columns",
     [] {
         sample made(lines(9 * thousand, [](int i) { return "long a" + std::to_string(i) + "\n"; }));
         std::u16string mistake;
         EXPECT_EQ(gridlet::read_xml(made.definition, made.rows,
                                     u"<a>" + wide(times(9 * thousand, "<a/>")) + u"</a>", {}, mistake),
                   9 * thousand);
     }},
    {"deep expressions",
     [] {
         for (const std::string part : {"(", "-", "not ", "1+", "a+(", "if(", "a[", "'", "case "})
             define(u"long a\ncomputed b = " + wide(times(200 * thousand, part)) + u"1\n");
     }},
    {"a crosstab with as many columns as rows",
     [] {
         tests::host host;
         const gridlet::number number = gridlet::make_gridlet(host);
         const auto it = gridlet::find_gridlet(number);
         std::u16string mistakes;
         ASSERT_TRUE(it->define(u"long a\nlong b\nlong c\ncrosstab a by b sum(c)", mistakes, {}))
             << narrow(mistakes);
         (void)it->import_text(
             lines(30 * thousand,
                   [](int i) { return std::to_string(i) + "\t" + std::to_string(i) + "\t1\n"; }),
             1, {});
         gridlet::end_gridlet(number);
     }},
    {"workbooks whose cells share much",
     [] {
         const std::string zeros(100 * thousand, '0'),
             code = "<numFmts><numFmt numFmtId='170' formatCode='" + zeros + "'/></numFmts>",
             style = "<xf numFmtId='170'/>", cell = "<c s='0'><v>1</v></c>";
         open_workbook(cell, code + "<cellXfs>" + times(10 * thousand, style) + "</cellXfs>");
         open_workbook(times(10 * thousand, cell), code + "<cellXfs>" + style + "</cellXfs>");
     }},
    {"workbooks of many sheets",
     [] {
         const auto named = [](const std::string& begin) {
             return times(300 * thousand, [&](int i) { return begin + std::to_string(i) + "'/>"; });
         };
         open_workbook("", "", named("<sheet r:id='"), named("<Relationship Type='a' Id='"));
     }},
    {"a line of many separators",
     [] {
         for (const auto& [item, expected] : {std::pair(",", 1), {"a,", -1}}) {
             sample made(u"string name\n");
             std::u16string mistake;
             EXPECT_EQ(gridlet::read_text(made.definition, made.rows, wide(times(30'000'000, item)),
                                          gridlet::comma_separated, {}, mistake),
                       expected);
         }
     }},
    {"states that tell of much",
     [] {
         sample sender(u"long id\nstring name", {u"1|Ada", u"2|Bob"});
         const gridlet::bytes state = gridlet::write_state(sender.definition, {}, sender.rows);
         for (std::size_t at = 0; at + 4 <= state.size(); ++at)
             for (const unsigned char each : {0x7F, 0xFF, 0x0F}) {
                 gridlet::bytes changed = state;
                 std::fill_n(changed.begin() + static_cast<std::ptrdiff_t>(at), 4, std::byte{each});
                 sample receiver(u"long id\nstring name");
                 gridlet::summed_graphs graphs;
                 (void)gridlet::take_rows(receiver.definition, receiver.rows, changed, &graphs);
             }
     }},
};

COSTLY_INPUTS(cases);

}  // namespace
