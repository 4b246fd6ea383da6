// A program with a ribbon bar that has every kind of item. It records the bar's events.
#pragma once

#include <cstring>

#include "form.h"
#include "gui/drawings.h"
#include "gui/ribbon.h"

namespace tests {

class ribbon_program final : public gui::ribbon::program {
  public:
    std::shared_ptr<const draw::picture> picture(const std::u16string& name) override {
        // Copies each UTF-16 unit into one char, so picture names have to be ASCII.
        return gui::drawing_of(std::string(name.begin(), name.end()));
    }
    std::uint32_t shortcut(const std::u16string& text) override {
        // Looks only at the last character: "Ctrl+X" gives 0x100 | 0x58 = 0x158. Other texts give
        // 0.
        return text.starts_with(u"Ctrl+") ? 0x100u | text.back() : 0;
    }
    draw::size pixels(draw::size units) override { return units; }

    void call(const std::u16string& event, std::span<const int> numbers) override {
        told += std::string(event.begin(), event.end());
        for (const int each : numbers) told += ' ' + std::to_string(each);
        told += "; ";
        // Comes last, when the event is already recorded, because a test may destroy the bar or
        // its windows in here.
        if (also) also();
    }
    // tell() returns true, so the event is recorded first and refuses alone decides the answer.
    bool category_changing(int from, int to) override { return !tell("changing", from, to) || !refuses; }
    void category_changed(int from, int to) override { tell("changed", from, to); }
    void page_shown(int category) override { tell("shown", category); }
    void page_hidden(int category) override { tell("hidden", category); }
    void item_unselected() override { call(u"unselected", {}); }

    std::string told;
    std::function<void()> also;
    bool refuses = false;

  private:
    bool tell(const char* what, int first, int second = 0) {
        const int numbers[] = {first, second};
        // A second number of 0 is left out, so page_shown(1) is recorded as "shown 1; ".
        call(std::u16string(what, what + std::strlen(what)), std::span(numbers).first(second ? 2 : 1));
        return true;
    }
};

class ribbon_form {
  public:
    explicit ribbon_form(draw::size inner = {1180, 127}, std::uint32_t extended_style = 0);

    int find(gui::ribbon::kind which, const char16_t* title) const {
        return bar->items.find_title(which, title);
    }
    // Empties the record, so each check sees only what came since the last one.
    std::string take() { return std::exchange(program->told, {}); }

    tests::form form;
    // Must stay above bar, whose initialiser uses it.
    std::shared_ptr<ribbon_program> program = std::make_shared<ribbon_program>();
    std::shared_ptr<gui::ribbon::bar> bar =
        std::make_shared<gui::ribbon::bar>(std::make_shared<gui::ribbon::handles>(), program);
    // Set in the body of the constructor, after the items have been filled in.
    HWND window;
};

}  // namespace tests
