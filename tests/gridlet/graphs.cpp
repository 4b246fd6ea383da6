#include "gridlet/graph/graph.h"

#include <cmath>
#include <limits>

#include "host.h"
#include "pictures.h"

namespace {

using namespace tests;
using gridlet::graph;
using gridlet::graph_kind;

constexpr double none = std::numeric_limits<double>::quiet_NaN();
constexpr draw::size place{300, 200};

// Compares a page with all kinds of graphs.
void expect_page(const char* name, const graph& shown, double scale = 1) {
    constexpr int columns = 4;
    const auto pixels = [&](int units) { return static_cast<int>(units * columns * scale); };
    draw::picture page({pixels(place.width), pixels(place.height)}, draw::white);
    draw::painter on(
        draw::canvas{page.pixels().data(), page.area().width, page.area().height, page.area().width, scale});
    for (int kind = 1; kind <= 16; ++kind) {
        graph each = shown;
        each.kind = static_cast<graph_kind>(kind);
        each.text.font = draw::find_font({u"Liberation Sans", 11});
        const draw::point corner{(kind - 1) % columns * place.width, (kind - 1) / columns * place.height};
        paint(on, draw::rectangle::at(corner, place).shrunk(4), each);
    }
    expect_picture(page, name);
}

TEST(GridletGraphs, ShowAllKinds) {
    graph shown{.title = u"Orders by city", .categories = {u"Leeds", u"York", u"Hull", u"Bath"}};
    shown.all = {{u"open", {120, 340, 80, 210}}, {u"paid", {400, 220, none, 300}}, {u"late", {-30, 60, 20}}};
    expect_page("graphs", shown);
}

TEST(GridletGraphs, FindRoomForLongNames) {
    graph shown{.categories = {u"Northern Ireland and the Isle of Man", u"Wales", u"Greater London", u"Ä"},
                .legend = gridlet::legend_place::right,
                .legend_title = u"Kind of revenue"};
    shown.category_axis.title = u"Region";
    shown.amount_axis.title = u"Millions";
    shown.amount_axis.format = u"0.00";
    for (int i = 0; i < 12; ++i)
        shown.all.push_back({u"What was sold in month " + std::u16string(1, static_cast<char16_t>(u'A' + i)),
                             {0.1 + i, 2, 3.5, 0.01 * i}});
    expect_page("graphs_long", shown, 1.5);
}

// Long names must fit below and beside the plot.
TEST(GridletGraphs, ShowWholeNames) {
    graph shown{
        .categories = {u"Accommodation", u"Construction", u"Retail", u"Public services", u"Transport"}};
    shown.all = {{u"", {3, 5, 2, 4, 1}}};
    expect_page("graphs_names", shown);
}

// Graphs must be painted without a crash, whatever values they have and however small the room is.
TEST(GridletGraphs, TakeAnyAmounts) {
    constexpr double largest = std::numeric_limits<double>::max(),
                     endless = std::numeric_limits<double>::infinity();
    std::vector<graph> all(6);
    all[1].categories = {u"a", u"b"};
    all[2] = {.categories = {u"a", u"b"}, .all = {{u"", {none, none}}, {u"", {}}}};
    all[3] = {.categories = {u"a", u"b", u"c"},
              .all = {{u"x", {largest, -largest, endless}}, {u"y", {largest, -endless, 1e-300}}}};
    all[4] = {.categories = {u"a", u"b"}, .places = {none, 7}, .all = {{u"x", {1, 2}}}};
    all[5] = {.categories = std::vector<std::u16string>(20'000, u"name"),
              .all = {{u"x", std::vector<double>(20'000, 0.1)}}};
    all[5].amount_axis = {.lowest = 1, .highest = 2, .interval = 1e-9};
    draw::picture page(place, draw::white);
    draw::painter on(page);
    for (graph& each : all)
        for (int kind = 0; kind <= 16; ++kind)
            for (const draw::size room : {place, draw::size{60, 40}, draw::size{3, 3}, draw::size{0, 0}}) {
                each.kind = static_cast<graph_kind>(kind);
                paint(on, draw::rectangle::at({}, room), each);
            }
}

std::string told(const graph& of) {
    std::string all;
    for (const graph::series& each : of.all) {
        all += narrow(each.name) + ":";
        for (std::size_t i = 0; i < each.amounts.size(); ++i)
            all += " " + narrow(of.categories[i]) + "=" +
                   (std::isnan(each.amounts[i]) ? "-" : std::to_string(std::lround(each.amounts[i] * 10)));
        all += "; ";
    }
    return all;
}

TEST(GridletGraphs, SumRows) {
    constexpr std::u16string_view columns =
        u"string city\nstring{1} state values 'o' = 'open', 'p' = 'paid'\ndecimal{2} amount\nfooter\ngraph "
        u"it ";
    const std::tuple<std::u16string_view, std::size_t, std::string_view> cases[] = {
        {u"category city series state amount amount", 0,
         "open: Leeds=35 York=- =40; paid: Leeds=30 York=- =-; : Leeds=- York=50 =-; "},
        {u"category city amount amount * 2", 0, ": Leeds=130 York=100 =80; "},
        {u"category state amount amount", 2, ": paid=30 =50 open=40; "},
        {u"amount amount", 0, ": =155; "},
        {u"category city", 0, ": Leeds=- York=- =-; "},
        {u"type 13 category amount amount amount", 4, ": =40; "},
    };
    for (const auto& [properties, first, expected] : cases) {
        sample orders(std::u16string(columns) + std::u16string(properties) + u"\nend footer",
                      {u"Leeds|o|1.50", u"Leeds|o|2", u"Leeds|p|3", u"York||5", u"|o|4"});
        const std::size_t element = orders.definition.elements.size() - 1;
        EXPECT_EQ(told(graph_of(element, orders.definition, orders.calculator, first, 5, shr::plain_country)),
                  expected)
            << narrow(properties);
    }
}

}  // namespace
