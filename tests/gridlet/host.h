// A host with a few functions, and a Gridlet's definition and rows without a window.
#pragma once

#include "gridlet/compute/calculator.h"
#include "gridlet/rows/itemtext.h"
#include "shr/text.h"
#include "values.h"

namespace tests {

struct host : gridlet::host {
    struct known : gridlet::function {
        std::u16string name;
        std::size_t arguments;
        bool computes;
        std::function<bool(std::span<const value>, value&)> body;
    };
    std::deque<known> functions;
    int calls = 0;
    std::u16string lent;  // holds the text that a function returned last

    host() {
        add(u"date", 1, type::date, true, [](std::span<const value> given, value& result) {
            result = {type::date};
            return shr_datetime_parse(&result.moment, given[0].text.data(), shr_kind_date) == 0;
        });
        add(u"isnull", 1, type::boolean, true, [](std::span<const value> given, value& result) {
            result = number(given[0].is_null);
            return true;
        });
        add(u"upper", 1, type::text, true, [this](std::span<const value> given, value& result) {
            lent = given[0].text;
            shr_text_upper(lent.data());
            result = text(lent);
            return true;
        });
    }
    std::function<std::int32_t(gridlet::event, std::span<const value>)> on_event;

    void add(std::u16string name, std::size_t arguments, type result, bool computes, auto body) {
        functions.push_back({{result}, std::move(name), arguments, computes, body});
    }

    std::int32_t notify(gridlet::number, gridlet::event happened, std::span<const value> given) override {
        return on_event ? on_event(happened, given) : 0;
    }
    bool hears(gridlet::number, gridlet::event) const override { return bool(on_event); }
    bool has_failed() const override { return false; }
    const gridlet::function* find_function(std::u16string_view name, std::span<const type> arguments,
                                           bool only_computing) override {
        for (const known& each : functions)
            if (each.name == name && each.arguments == arguments.size() && (each.computes || !only_computing))
                return &each;
        return nullptr;
    }
    bool call(const gridlet::function& called, std::span<const value> arguments, value& result) override {
        ++calls;
        return static_cast<const known&>(called).body(arguments, result);
    }
    bool read_entry(std::u16string_view, std::u16string&) override { return false; }
    std::shared_ptr<const draw::picture> find_picture(std::u16string_view) override { return nullptr; }
    bool choose_printer(gridlet::number, bool, gui::printer_choice&, std::u16string&) override {
        return false;
    }
    rich_text::engine* rich_text() override { return nullptr; }
    std::unique_ptr<gridlet::shown_document> read_document(std::string_view) override { return nullptr; }
};

inline std::string narrow(std::u16string_view text) { return {text.begin(), text.end()}; }
inline std::u16string wide(std::string_view text) { return {text.begin(), text.end()}; }

// A definition with rows. The items of a row are given in one text, separated by "|"; empty ones are null.
class sample {
  public:
    explicit sample(std::u16string_view text, std::initializer_list<std::u16string_view> given = {})
        : definition(gridlet::read(text, mistakes)),
          rows(types_of(definition)),
          calculator(definition, rows, &host) {
        gridlet::check_expressions(definition, &host, mistakes);
        for (const auto& each : mistakes.all()) ADD_FAILURE() << each.line << ": " << narrow(each.text);
        for (const std::u16string_view each : given) add(each);
    }

    void add(std::u16string_view items) {
        const auto row =
            rows.insert(gridlet::buffer::main, rows.count(gridlet::buffer::main), gridlet::status::unchanged);
        for (std::size_t i = 0; i < rows.columns().size(); ++i) {
            const std::u16string item(items.substr(0, items.find(u'|')));
            items.remove_prefix(std::min(item.size() + 1, items.size()));
            value given;
            EXPECT_TRUE(gridlet::read_item(item, rows.columns()[i].type().type, given)) << narrow(item);
            given.is_null = item.empty();
            EXPECT_TRUE(rows.fill(row, i, given));
        }
    }
    // Returns the items of a column or computed field, in the order of a buffer.
    std::string all(std::u16string_view name, gridlet::buffer in = gridlet::buffer::main) {
        std::string list;
        const auto element = static_cast<std::size_t>(definition.find(name) - definition.elements.data());
        const auto stored = static_cast<std::size_t>(std::count_if(
            definition.elements.begin(), definition.elements.begin() + static_cast<std::ptrdiff_t>(element),
            [](const auto& each) { return each.kind == gridlet::kinds::column; }));
        const bool is_column = definition.elements[element].kind == gridlet::kinds::column;
        for (std::size_t place = 0; place < rows.count(in); ++place)
            list += (place ? " " : "") + shown(is_column ? rows.get(rows.at(in, place), stored)
                                                         : calculator.compute(element, in, place));
        return list;
    }

    quillon::report mistakes;
    tests::host host;
    gridlet::definition definition;
    gridlet::rows rows;
    gridlet::calculator calculator;
};

}  // namespace tests
