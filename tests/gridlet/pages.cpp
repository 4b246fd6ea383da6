// Tests of the layout and of printed pages.
#include <filesystem>
#include <fstream>
#include <random>

#include "../pictures.h"
#include "compiler/commands.h"
#include "gridlet/operations/object.h"
#include "gridlet/view/pages.h"
#include "host.h"

namespace {

using gridlet::band_kind;
using gridlet::band_place;
using gridlet::strip;
using namespace tests;

bool same(const band_place& a, const band_place& b) {
    return a.kind == b.kind && a.level == b.level && a.row == b.row && a.top == b.top &&
           a.height == b.height && a.is_open == b.is_open;
}

// Lists all bands in a simple way, for comparison.
std::vector<band_place> list_bands(std::size_t rows, const strip::heights& usual,
                                   const std::vector<std::vector<std::uint32_t>>& starts,
                                   const std::function<std::int32_t(std::size_t)>& height_of,
                                   const std::function<bool(std::int32_t, std::size_t)>& closed) {
    std::vector<band_place> all;
    std::int64_t top = 0;
    const auto levels = static_cast<std::int32_t>(starts.size());
    const auto add = [&](band_kind kind, std::int32_t level, std::size_t row, std::int32_t height,
                         bool open) {
        if (height) all.push_back({kind, level, static_cast<std::int32_t>(row), top, height, open});
        top += height;
    };
    const auto starts_at = [&](std::int32_t level, std::size_t row) {
        return row >= rows || std::ranges::count(starts[static_cast<std::size_t>(level) - 1], row);
    };
    std::vector<bool> hides(starts.size() + 1);  // whether each level is closed in the current row
    const auto is_hidden = [&](std::int32_t below) {
        return std::find(hides.begin(), hides.begin() + below, true) != hides.begin() + below;
    };
    for (std::size_t row = 0; row < rows; ++row) {
        for (std::int32_t level = 1; level <= levels; ++level) {
            if (!starts_at(level, row)) continue;
            hides[static_cast<std::size_t>(level)] = closed(level, row);
            if (!is_hidden(level))
                add(band_kind::header, level, row + 1, usual.headers[static_cast<std::size_t>(level) - 1],
                    !hides[static_cast<std::size_t>(level)]);
        }
        if (!is_hidden(levels + 1)) add(band_kind::detail, 0, row + 1, height_of(row), true);
        for (std::int32_t level = levels; level >= 1; --level)
            if (starts_at(level, row + 1) && !is_hidden(level + 1))
                add(band_kind::footer, level, row + 1, usual.footers[static_cast<std::size_t>(level) - 1],
                    true);
    }
    add(band_kind::summary, 0, rows, usual.summary, true);
    return all;
}

TEST(GridletLayout, HasRoomForAllChoicesAndNoHeadingForAnEmptyLabel) {
    const sample choices(
        u"string way edit radio values \"r\" = \"by road\", \"s\" = \"by sea\"\nlong id label \"\"");
    const gridlet::arrangement made = gridlet::arrange(
        choices.definition, {[](const auto&) { return 1; }, [](const auto& of) { return of.type.type; }});
    const gridlet::arranged_band* const detail = made.find(band_kind::detail, 0);
    ASSERT_TRUE(detail && detail->shown.size() == 2);
    const gridlet::element_place& way = detail->shown[0];
    constexpr int mark = 18;  // the width of the radio button before each text
    EXPECT_GE(way.area.width(), 2 * mark + draw::find_font(way.font)->width(u"by roadby sea"));
    EXPECT_EQ(heading_of(*way.of), u"Way");
    EXPECT_EQ(heading_of(*detail->shown[1].of), u"");
}

TEST(GridletLayout, WhatHasNoPlaceStandsBesideTheLastOne) {
    const sample parts(
        u"long id\nstring name\nstring city\ndate since\n"
        u"detail 60\nid x 4 y 2\nname\ncity x 4 y 30\nsince\nend detail");
    const gridlet::arrangement made = gridlet::arrange(
        parts.definition, {[](const auto&) { return 1; }, [](const auto& of) { return of.type.type; }});
    const gridlet::arranged_band* const detail = made.find(band_kind::detail, 0);
    ASSERT_TRUE(detail && detail->shown.size() == 4);
    for (const std::size_t first : {0, 2}) {
        EXPECT_EQ(detail->shown[first + 1].area.top, detail->shown[first].area.top);
        EXPECT_GE(detail->shown[first + 1].area.left, detail->shown[first].area.right);
    }
}

// The frame is also the place of the editor, which is hidden when it reaches beyond the rows in sight.
TEST(GridletLayout, LeavesTheFrameOfAnItemInItsBand) {
    const sample parts(u"long id\nstring name\ndetail 28\nid x 4 y 0\nname x 90 y 13\nend detail");
    const gridlet::arrangement made = gridlet::arrange(
        parts.definition, {[](const auto&) { return 1; }, [](const auto& of) { return of.type.type; }});
    const gridlet::arranged_band* const detail = made.find(band_kind::detail, 0);
    ASSERT_TRUE(detail && detail->shown.size() == 2);
    EXPECT_EQ(detail->shown[0].framed(detail->height).top, 0);
    EXPECT_EQ(detail->shown[1].framed(detail->height).bottom, detail->height);
}

TEST(GridletLayout, PutsEachBandWhereTheOthersEnd) {
    std::mt19937 random(5);
    const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
    for (int round = 0; round < 300; ++round) {
        const auto rows = static_cast<std::size_t>(below(round % 10 ? 40 : 3000));
        const int levels = below(4);
        strip::heights usual{below(4) * 7, below(2) * 30, {}, {}};
        std::vector<std::vector<std::uint32_t>> starts(static_cast<std::size_t>(levels));
        for (std::uint32_t row = 0; row < rows; ++row) {
            bool begins = !row;
            for (auto& each : starts)
                if (begins = begins || !below(6); begins) each.push_back(row);
        }
        for (int level = 0; level < levels; ++level) {
            usual.headers.push_back(below(3) * 10);
            usual.footers.push_back(below(2) * 12);
        }
        const bool differs = below(2), closes = below(2);
        const auto height_of = [&](std::size_t row) {
            return differs && row % 5 == 1 ? static_cast<std::int32_t>(row % 3) * 9 : usual.row;
        };
        const auto closed = [&](std::int32_t level, std::size_t row) {
            return closes && (row * 7 + static_cast<std::size_t>(level)) % 4 == 0;
        };
        const strip made(rows, usual, starts, differs ? strip::row_height(height_of) : nullptr,
                         closes ? strip::is_closed(closed) : nullptr);
        const std::vector<band_place> all = list_bands(rows, usual, starts, height_of, closed);
        const std::int64_t height = all.empty() ? 0 : all.back().top + all.back().height;
        ASSERT_EQ(made.height(), height) << round;
        const std::int64_t top = below(static_cast<int>(height) + 10), bottom = top + below(200);
        std::vector<band_place> wanted;
        std::ranges::copy_if(all, std::back_inserter(wanted), [&](const band_place& each) {
            return each.top < bottom && each.top + each.height > top;
        });
        ASSERT_TRUE(std::ranges::equal(made.between(top, bottom), wanted, same)) << round;
        for (const band_place& each : all)
            if (each.kind == band_kind::detail) {
                ASSERT_TRUE(same(made.of_row(each.row), each)) << round << " " << each.row;
            }
    }
}

// A Gridlet with imported rows.
struct opened {
    explicit opened(std::u16string_view definition, std::u16string_view rows = {})
        : number(gridlet::make_gridlet(host)), it(gridlet::find_gridlet(number)) {
        host.add(u"string", 1, type::text, true, [this](std::span<const value> given, value& result) {
            host.lent = gridlet::text_of(given[0]);
            result = text(host.lent);
            return true;
        });
        std::u16string mistakes;
        EXPECT_TRUE(it->define(definition, mistakes, {})) << narrow(mistakes);
        EXPECT_GE(it->import_text(rows, 2, {}), 0);
        it->sort();
    }
    ~opened() { gridlet::end_gridlet(number); }

    tests::host host;
    gridlet::number number;
    std::shared_ptr<gridlet::object> it;
};

TEST(GridletLayout, CutsNoNumber) {
    opened it(
        u"decimal{2} amount format '#,##0.00'\nlong pieces\ndouble measure\n"
        u"computed tax = amount * 10\ndecimal{2} given width 20",
        u"99999.99,7,0.1,5\n-123456789012.5,-2000000000,3.14159265358979,5\n1,1,1,99999");
    const std::vector<gridlet::element_place> row = it.it->layout().elements({band_kind::detail, 0, 1});
    ASSERT_EQ(row.size(), 5U);
    for (const gridlet::element_place& each : std::span(row).first(4))
        for (std::int32_t line = 1; line <= 3; ++line) {
            const std::u16string text = it.it->looks().text_in_band(each, line);
            EXPECT_LE(draw::find_font(each.font)->width(text) + 2 * each.margin, each.area.width())
                << narrow(text);
        }
    EXPECT_EQ(row[4].area.width(), 20) << "what a definition wants stays";
}

draw::picture page_of(opened& of, int number, draw::size paper) {
    draw::picture made(paper, draw::white);
    draw::painter on(made);
    gridlet::pages all(of.it->looks(), {paper.width - 60, paper.height - 60});
    const auto inside = on.move_origin({30, 30});
    all.paint(on, number);
    return made;
}

constexpr std::u16string_view orders =
    u"Rom,Ada,1200.50,2026-01-05,p\nRom,Bob,80,2026-02-11,o\nRom,Ada,19.99,2026-02-12,p\n"
    u"Oslo,Eve,15000,2025-12-31,l\nOslo,Christopher Robin Montgomery,7.25,2026-03-01,p\n"
    u"Leeds,Dan,310,2026-03-02,o\nLeeds,Ada,,2026-03-02,o\nRom,Eve,-45.10,2026-03-09,l\n";

constexpr std::u16string_view columns =
    u"string city\nstring{30} customer\ndecimal{2} amount format '#,##0.00'\ndate ordered\n"
    u"string{1} state values 'o' = 'open', 'p' = 'paid', 'l' = 'late'\n";

constexpr std::u16string_view report =
    u"string city, customer\ndecimal{2} amount format '#,##0.00'\ndate ordered\nstring{1} state\n"
    u"computed share = amount / sum(amount, 1) format '0.0%'\n"
    u"group city\n"
    u"header 50\n text title \"Orders by city\" x 0 y 8 width 300 size 16 bold\n"
    u" line below x 0 y 44 width 640\nend header\n"
    u"header city 26\n city x 0 y 6 width 200 bold\nend header\n"
    u"detail 20\n customer x 20 y 2 width 200\n ordered x 240 y 2\n amount x 360 y 2 width 90\n"
    u" share x 470 y 2 width 60\nend detail\n"
    u"footer city 26\n line above x 360 y 2 width 90\n"
    u" computed subtotal = sum(amount, 1) x 360 y 5 width 90 format '#,##0.00' bold\nend footer\n"
    u"summary 30\n text all \"All cities\" x 240 y 8 bold\n"
    u" computed total = sum(amount) x 360 y 8 width 90 format '#,##0.00' bold border 2\nend summary\n"
    u"footer 20\n computed place = 'Page ' + String(page()) + ' of ' + String(pages()) x 0 y 2 width 200\n"
    u"end footer\n";

TEST(GridletLayout, LooksGoodOnPaper) {
    opened grid(std::u16string(columns), orders);
    expect_picture(page_of(grid, 1, {700, 300}), "gridlet-grid");
    opened form(std::u16string(columns) + u"gridlet style form\n", orders);
    expect_picture(page_of(form, 1, {500, 340}), "gridlet-form");
    opened tree(std::u16string(columns) + u"gridlet style tree\ngroup city\n", orders);
    tree.it->collapse(4, 1);
    expect_picture(page_of(tree, 1, {700, 360}), "gridlet-tree");
    opened whole(report, orders);
    expect_picture(page_of(whole, 1, {700, 340}), "gridlet-report-1");
    expect_picture(page_of(whole, 2, {700, 340}), "gridlet-report-2");
}

// Shows a graph for each group and for all rows.
TEST(GridletLayout, ShowsGraphsOfGroups) {
    opened it(
        std::u16string(columns) +
            u"group city\nheader city 130\n city x 0 y 4 bold\n"
            u" graph amounts \"By customer\" x 120 y 4 width 240 height 120 type 4 category customer amount "
            u"amount\nend header\n"
            u"summary 160\n graph all x 0 y 4 width 420 height 150 type 1 category city series state amount "
            u"amount\n"
            u"end summary\n",
        orders);
    expect_picture(page_of(it, 1, {500, 640}), "gridlet-graphs");
    using gridlet::event;
    std::vector<event> heard;
    it.host.on_event = [&](event happened, std::span<const value>) { return heard.push_back(happened), 0; };
    std::u16string mistake;
    EXPECT_EQ(it.it->retrieve_json(u"[]", mistake), 0) << narrow(mistake);
    EXPECT_EQ(heard, (std::vector{event::retrieveend, event::graphcreate}));
}

TEST(GridletCrosstab, HasAColumnForEachValue) {
    auto db = std::make_shared<shr::db::connection>();
    ASSERT_TRUE(db->open({u":memory:"}));
    const auto run = [&](std::u16string_view sql) {
        ASSERT_TRUE(bool(shr::db::statement(*db).execute(sql)));
    };
    run(u"create table orders (city text, customer text, amount numeric(12, 2), ordered date, state text)");
    run(u"insert into orders values ('Rom', 'Ada', 1200.5, null, 'p'), ('Rom', 'Bob', 80, null, 'o'), "
        u"('Rom', 'Ada', 19.99, null, 'p'), ('Oslo', 'Eve', 15000, null, 'l'), ('Bern', 'Dan', null, null, "
        u"'o'), "
        u"('Bern', 'Eve', 3, null, null)");
    const std::u16string select =
        u"retrieve\nselect city, customer, amount, ordered, state from orders\nend retrieve\n";
    const auto cells = [&](std::u16string_view crosstab) {
        opened it(select + std::u16string(columns) + std::u16string(crosstab) + u"\n");
        it.it->use_connection([&] { return db; });
        std::string all;
        EXPECT_GT(it.it->retrieve({}), 0);
        EXPECT_GT(it.it->retrieve({}), 0);  // replaces the first crosstab
        std::u16string text;
        for (std::int32_t row = 1; row <= it.it->row_count(); ++row)
            for (std::int32_t column = 1; it.it->get_text_of(row, {column}, gridlet::buffer::main, false,
                                                             true, text) != gridlet::answer::not_there;
                 ++column) {
                all += (column == 1 ? "\n" : "|") + narrow(text);
                text.clear();
            }
        if (crosstab.ends_with(u"amount")) expect_picture(page_of(it, 1, {500, 160}), "gridlet-crosstab");
        return all.substr(1);
    };
    std::u16string mistakes;
    opened wrong(u"long id");
    EXPECT_FALSE(wrong.it->define(u"long id\ncrosstab id by nobody id", mistakes, {}));
    EXPECT_EQ(narrow(mistakes), "Line 2: nobody is no column, and nothing else that this Gridlet has");
    EXPECT_EQ(cells(u"crosstab city by state amount"),
              "Bern|3.00|||\nOslo||15,000.00||\nRom|||80.00|1,220.49");
    EXPECT_EQ(cells(u"crosstab state by city count(customer)"), "|1||\nlate||1|\nopen|1||1\npaid|||2");
    run(u"delete from orders");
    run(u"insert into orders values ('Caf\u00E9', 'Ada', 1, null, 'p'), ('Cafe\u0301', 'Ada', 2, null, 'p'), "
        u"('Caf\u00E9', 'Ada', 4, null, 'p'), ('Cafe\u0301', 'Ada', 8, null, 'p')");
    EXPECT_EQ(cells(u"crosstab customer by city sum(amount)"), "Ada|10.00|5.00");
}

TEST(GridletCrosstab, HasItsHeadingsInTheCountrySet) {
    auto db = std::make_shared<shr::db::connection>();
    ASSERT_TRUE(db->open({u":memory:"}));
    opened it(
        u"retrieve\nselect 'Rom' city, 1.5 rate, 3 amount union select 'Rom', 2.5, 4\nend retrieve\n"
        u"string city\ndouble rate\nlong amount\ncrosstab city by rate amount\n");
    it.it->use_connection([&] { return db; });
    EXPECT_EQ(it.it->retrieve({}), 1);
    EXPECT_EQ(narrow(it.it->modify(u"rate_2_5 label 'High'")), "");
    const auto headings = [&] {
        return narrow(it.it->describe(u"rate_1_5 label") + u" " + it.it->describe(u"rate_2_5 label"));
    };
    EXPECT_EQ(headings(), "1.5 High");
    EXPECT_EQ(it.it->set_culture_format(u"de-DE"), 1);
    EXPECT_EQ(headings(), "1,5 High");
    EXPECT_EQ(it.it->set_culture_format({}), 1);
    EXPECT_EQ(headings(), "1.5 High");
}

// A crosstab keeps its title, page number and graph, and the order and filter that a script has set.
TEST(GridletCrosstab, KeepsWhatStandsAroundIt) {
    auto db = std::make_shared<shr::db::connection>();
    ASSERT_TRUE(db->open({u":memory:"}));
    for (const char16_t* sql :
         {u"create table sales (city text, state text, amount integer)",
          u"insert into sales values ('Rom', 'paid', 5), ('Oslo', 'open', 7), ('Rom', 'open', 2), ('Bern', "
          u"'paid', 1)"})
        ASSERT_TRUE(bool(shr::db::statement(*db).execute(sql)));
    opened it(
        u"retrieve\nselect city, state, amount from sales\nend retrieve\nstring city\nstring state\n"
        u"long amount\ncrosstab city by state amount\n"
        u"header 30\ntext title 'Sales' x 10 y 5 bold\nend header\n"
        u"summary 170\ngraph all x 10 y 10 width 300 height 150 category city series state amount amount\n"
        u"end summary\nfooter 20\ncomputed place = 'Page ' + String(page()) x 10 y 2 width 100\nend "
        u"footer\n");
    it.it->use_connection([&] { return db; });
    EXPECT_EQ(it.it->retrieve({}), 3);
    EXPECT_EQ(it.it->set_sort(u"city desc"), 1);
    EXPECT_EQ(it.it->set_filter(u"city <> 'Bern'"), 1);
    EXPECT_EQ(it.it->retrieve({}), 2);
    expect_picture(page_of(it, 1, {340, 400}), "gridlet-crosstab-bands");
    opened report(u"long id");
    EXPECT_EQ(report.it->set_state(true, it.it->get_state(true)), 1);
    expect_picture(page_of(report, 1, {340, 400}), "gridlet-crosstab-bands");

    EXPECT_EQ(narrow(it.it->modify(u"title text 'Sold' bold no\nall type 10\ngridlet landscape")), "");
    EXPECT_EQ(it.it->retrieve({}), 2);
    EXPECT_EQ(narrow(it.it->describe(u"title text") + it.it->describe(u"all type")), "Sold10");
    EXPECT_EQ(narrow(it.it->describe(u"gridlet landscape")), "yes");
    std::u16string mistakes;
    EXPECT_TRUE(opened(u"long id").it->define(it.it->describe(u"definition"), mistakes, {}))
        << narrow(mistakes);
}

std::string words_of(const std::string& pdf) {
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("gridlet" + std::to_string(getpid()) + ".pdf");
    std::ofstream(file, std::ios::binary) << pdf;
    const std::string all = output_of("pdftotext -bbox " + file.string() + " -");
    std::filesystem::remove(file);
    return all;
}

// Turns "1234567.80" into "1,234,567.80".
std::string grouped(std::string number) {
    for (auto at = static_cast<std::ptrdiff_t>(number.find('.')) - 3; at > 0; at -= 3)
        if (number[static_cast<std::size_t>(at) - 1] != '-') number.insert(static_cast<std::size_t>(at), ",");
    return number;
}

// Positions in the layout are 1/96 inch, those of pdftotext 1/72.
TEST(GridletPages, PrintTheSumsOfTheDatabase) {
    auto db = std::make_shared<shr::db::connection>();
    ASSERT_TRUE(db->open({u":memory:"}));
    const auto run = [&](std::u16string_view sql) {
        ASSERT_TRUE(bool(shr::db::statement(*db).execute(sql)));
    };
    run(u"create table orders (city text, customer text, amount numeric(12, 2), ordered date, state text)");
    run(u"with recursive n(i) as (select 1 union all select i + 1 from n where i < 400) insert into orders "
        u"select 'City' || (i * i % 7), 'Customer' || i, (i * 7919 % 100000) * 1.25 - 900, '2026-01-02', 'o' "
        u"from n");
    opened it(u"retrieve\nselect city, customer, amount, ordered, state from orders\nend retrieve\n" +
              std::u16string(report));
    it.it->use_connection([&] { return db; });
    ASSERT_EQ(it.it->retrieve({}), 400);
    std::string pdf;
    std::vector<std::string> told;
    it.host.on_event = [&](gridlet::event happened, std::span<const value> given) {
        if (happened != gridlet::event::printpage || given[0].integer < 3)
            told.push_back(std::to_string(static_cast<int>(happened)) + ":" + shown(given[0]));
        return 0;
    };
    ASSERT_EQ(it.it->get_pdf(pdf), 1);
    const std::string words = words_of(pdf);

    std::size_t at = 0;
    int sums = 0;
    shr::db::statement query(*db);
    ASSERT_TRUE(bool(
        query.execute(u"select city, printf('%.2f', sum(amount)) from orders group by city order by city")));
    for (std::vector<value> row(2); query.fetch(row); ++sums) {
        at = words.find(">" + narrow(row[0].text) + "<", at);
        ASSERT_NE(at, words.npos) << narrow(row[0].text);
        at = words.find(">" + grouped(narrow(row[1].text)) + "<", at);
        ASSERT_NE(at, words.npos) << narrow(row[0].text) << " " << narrow(row[1].text);
        double left = 0, top = 0, right = 0;
        std::sscanf(words.c_str() + words.rfind("<word", at), "<word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\"",
                    &left, &top, &right);
        EXPECT_NEAR(right, (48 + 360 + 90) * 0.75, 1) << narrow(row[0].text);
    }
    EXPECT_EQ(sums, 4);
    using gridlet::event;
    const auto number_of = [](event each) { return std::to_string(static_cast<int>(each)); };
    EXPECT_EQ(told, (std::vector{number_of(event::printstart) + ":9", number_of(event::printpage) + ":1",
                                 number_of(event::printpage) + ":2", number_of(event::printend) + ":9"}));
    it.host.on_event = [&](event happened, std::span<const value>) {
        return happened == event::printpage ? it.it->print_cancel() - 1 : 0;
    };
    pdf.clear();
    EXPECT_EQ(it.it->get_pdf(pdf), -1);
    EXPECT_EQ(pdf, "");
}

// A script may end the Gridlet in each event, and in a function that a field calls while it is painted.
TEST(GridletPages, MayEndAtAnyTime) {
    using enum gridlet::event;
    for (const gridlet::event ending : {printstart, printpage, printend, collapsing, collapsed, expanding,
                                        expanded, treenodeselecting, treenodeselected, retrieveend}) {
        opened it(report, orders);
        int calls = 0;
        const auto end = [&] {
            ++calls;
            gridlet::end_gridlet(it.number);
        };
        it.host.on_event = [&](gridlet::event happened, std::span<const value>) {
            if (happened == ending) end();
            return 0;
        };
        if (ending == retrieveend)
            it.host.functions.back().body = [&](std::span<const value>, value& result) {
                end();
                result = text(u"x");
                return true;
            };
        it.it->collapse(1, 1);
        it.it->expand(1, 1);
        it.it->select_tree_node(1, 1, true);
        std::string pdf;
        it.it->get_pdf(pdf);
        EXPECT_GT(calls, 0) << static_cast<int>(ending);
    }
}

}  // namespace
