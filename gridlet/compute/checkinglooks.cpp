#include "calculator.h"
#include "gridlet/definition/shown.h"
#include "win/allowance.h"

namespace gridlet {

namespace {

void check_formats(const definition& given, quillon::report& mistakes) {
    for (const element& each : given.elements) {
        if (each[property::format].empty() || !(each.kind & (kinds::column | kinds::computed))) continue;
        type of = each.type.type;
        if (each.kind == kinds::computed) {
            quillon::report told;  // dropped: check_expressions() reports these mistakes
            const auto steps = analyser({given}, told).analyse(each[property::value], each.line);
            if (!steps) continue;
            of = steps->type();
        }
        if (!has_mask(each, of))
            mistakes.add(std::max(each.line, 1u), quillon::message::property_value,
                         {u"format",
                          of == type::text   ? u"a mask for texts"
                          : of >= type::date ? u"a mask for dates and times, such as dd.mm.yyyy"
                                             : u"a mask for numbers, such as #,##0.00",
                          each[property::format]});
    }
}

// Headers and footers of a crosstab can compute only from the column whose values make its rows. Reports the
// fields there that use others.
void check_crosstab(const definition& given, quillon::report& mistakes) {
    const element* const row = given.find(given.crosstab->row);
    definition around;
    if (row) around.elements.push_back({kinds::column, row->name, row->type});
    for (const band& each : given.bands) {
        if (!each.group.empty() || each.kind == u"detail") continue;
        for (const std::size_t place : each.shown) {
            const element& shown = given.elements[place];
            if (shown.kind != kinds::computed) continue;
            quillon::report missing;
            analyser({around}, missing).analyse(shown[property::value], shown.line);
            if (missing.is_empty())
                around.elements.push_back(shown);
            else
                mistakes.add(std::max(shown.line, 1u), quillon::message::property_value,
                             {u"The " + each.kind + u" of a crosstab",
                              u"expressions of " + given.crosstab->row, shown[property::value]});
        }
    }
}

}  // namespace

void check_looks(const definition& given, quillon::report& mistakes) {
    const win::opened_allowance opened(given.elements.size());
    check_formats(given, mistakes);
    if (given.crosstab) check_crosstab(given, mistakes);
}

}  // namespace gridlet
