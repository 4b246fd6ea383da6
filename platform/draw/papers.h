// The papers that users know by name.
#pragma once

#include <vector>

#include "draw/printjob.h"

namespace draw {

inline const std::vector<paper>& usual_papers() {
    static const std::vector<paper> all{
        {.name = "iso_a4_210x297mm", .text = u"A4"},       {.name = "iso_a3_297x420mm", .text = u"A3"},
        {.name = "iso_a5_148x210mm", .text = u"A5"},       {.name = "iso_b5_176x250mm", .text = u"B5"},
        {.name = "na_letter_8.5x11in", .text = u"Letter"}, {.name = "na_legal_8.5x14in", .text = u"Legal"},
        {.name = "na_ledger_11x17in", .text = u"Tabloid"}};
    return all;
}

}  // namespace draw
