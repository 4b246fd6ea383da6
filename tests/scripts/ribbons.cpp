// Functions of ribbon bars that exist for each kind of item.
#include "script.h"

TEST(RibbonItems, HaveTheSameFunctionsForEachKind) {
    const struct {
        const char *kind, *in;
    } kinds[] = {{"category", ""},        {"tabbutton", ""},          {"panel", "category, "},
                 {"group", "panel, "},    {"largebutton", "panel, "}, {"smallbutton", "panel, "},
                 {"checkbox", "panel, "}, {"combobox", "panel, "},    {"spin", "panel, "}};
    for (const auto& each : kinds) {
        SCOPED_TRACE(each.kind);
        script_program("ribbons/kinds.sru", {{"@KIND@", each.kind}, {"@IN@", each.in}}).run();
    }
}
