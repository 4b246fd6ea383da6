// What JSON and XML descriptions have in common: elements with values and others below them. Only their type
// and the names of their values say what they mean.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "shr/textfile.h"
#include "shr/xmlreader.h"

namespace gui::ribbon {

struct element {
    struct value {
        std::u16string name, text;
        bool is_text = true;  // else a number, `true` or `false`
    };

    std::u16string type;
    std::vector<value> values;
    std::vector<element> below;

    const value* find(std::u16string_view name) const {
        for (const value& each : values)
            if (each.name == name) return &each;
        return nullptr;
    }
};

inline constexpr std::u16string_view root_type = u"ribbonbar", row_type = u"item";  // a row of a combo box

// Readers leave out elements that lie deeper, since none has a meaning there.
inline constexpr int deepest_element = 8;

// The results are empty for a text that is no description, and for one that is too long to be written.
std::string write_json(const element& root, shr::encoding how);
std::optional<element> read_json(std::string_view bytes);
std::string write_xml(const element& root, shr::encoding how);
std::optional<element> read_xml(std::string_view bytes, shr::xml::encoding of);

}  // namespace gui::ribbon
