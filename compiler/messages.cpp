/*
 * Turns message numbers into texts and collects them by line. The list of messages expands here
 * into a switch over UTF-16 patterns; text_of fills these in for all the methods of `report` that
 * store a message.
 */
#include "messages.h"

#include <algorithm>

namespace quillon {

namespace {

std::u16string_view pattern_of(message number) {
    switch (number) {
#define MESSAGE(number, name, text) \
    case message::name:             \
        return u##text;
#include "../resources/compilermessages.def"
#undef MESSAGE
    }
    return {};
}

}  // namespace

std::u16string text_of(message number, std::initializer_list<std::u16string_view> arguments) {
    std::u16string text;
    const std::u16string_view* next = arguments.begin();
    std::u16string_view pattern = pattern_of(number);
    // Only the pattern is searched, so a "%s" within an argument stays as it is. A place without
    // an argument is left empty, and surplus arguments are dropped.
    for (std::size_t place; (place = pattern.find(u"%s")) != pattern.npos; pattern.remove_prefix(place + 2)) {
        text += pattern.substr(0, place);
        if (next != arguments.end()) text += *next++;
    }
    return text += pattern;
}

void report::add(std::uint32_t line, message number, std::initializer_list<std::u16string_view> arguments) {
    // Entering the line in hushed_ is what silences later messages about it. At the limit the test
    // stops before that.
    if (all_.size() >= most || !hushed_.insert(line).second) return;
    const auto explained = explained_.find(line);
    all_.push_back(explained != explained_.end() ? explained->second
                                                 : reported{number, line, text_of(number, arguments)});
}

void report::explain(std::uint32_t line, message number,
                     std::initializer_list<std::u16string_view> arguments) {
    explained_.insert_or_assign(line, reported{number, line, text_of(number, arguments)});
}

void report::reword(std::uint32_t line, message number,
                    std::initializer_list<std::u16string_view> arguments) {
    auto told = std::ranges::find(all_, line, &reported::line);
    if (told != all_.end()) *told = {number, line, text_of(number, arguments)};
}

}  // namespace quillon
