/*
 * Writes Quillon source text from a parsed description, one entry for each class and each global
 * function. sources_of() picks the classes and drops repeated entries, the two source_of() build
 * the text around the methods, and declaration_of() turns each method into a prototype. The
 * methods' parameters are copied from the stored signature and not rebuilt from the parsed
 * arguments, so a description read with signatures alone is enough.
 */
#include "descriptionsource.h"

#include <algorithm>

namespace extension {

namespace {

// The tilde is the escape sign, so it has to be escaped like the quote: a~b becomes "a~~b".
std::u16string quoted(std::u16string_view text) {
    std::u16string made = u"\"";
    for (char16_t each : text) {
        if (each == u'"' || each == u'~') made += u'~';
        made += each;
    }
    return made + u"\"";
}

// Returns the declaration of a method, with the compiler's keywords in place of the description's.
std::u16string declaration_of(const described_method& method) {
    const std::size_t parameters = method.signature.find(u'(');
    const bool has_result = method.type != u"void";
    // An event without parentheses names a system event, and its line is taken over as it is.
    if (method.is_event && parameters == method.signature.npos) return u"event" + method.signature;
    std::u16string_view signature = method.signature;
    // The signature brings its own blank and type: " long changed(long row)" becomes "event type
    // long changed(long row)".
    if (has_result) return (method.is_event ? u"event type" : u"function") + std::u16string(signature);
    // Without a result the type must not appear, so the text is put together from the name and
    // what starts at the parenthesis. "function void of_x()" becomes "subroutine of_x()". The
    // minimum covers a signature with no parenthesis.
    return (method.is_event ? u"event " : u"subroutine ") + method.name +
           std::u16string(signature.substr(std::min(parameters, signature.size())));
}

std::u16string source_of(const described_class& described, std::u16string_view library) {
    const std::u16string type = u"global type " + described.name + u" from " + described.ancestor;
    std::u16string text =
        u"forward\n" + type + u"\nend type\nend forward\n\n" + type + u" native " + quoted(library) + u"\n";
    if (described.is_visual()) text += u"integer width = 400\ninteger height = 200\n";
    text += u"end type\n\nglobal " + described.name + u" " + described.name + u"\n\nforward prototypes\n";
    for (const described_method& each : described.methods)
        text += (each.is_event ? u"" : u"public ") + declaration_of(each) + u"\n";
    return text + u"end prototypes\n";
}

std::u16string source_of(const described_method& function, std::u16string_view library) {
    return u"global type " + function.name + u" from function_object native " + quoted(library) +
           u"\nend type\n\nforward prototypes\nglobal " + declaration_of(function) + u"\nend prototypes\n";
}

}  // namespace

std::vector<entry_source> sources_of(const description& described, std::u16string_view path) {
    std::vector<entry_source> sources;
    auto add = [&](std::u16string entry, std::u16string text) {
        // An earlier source of the same entry goes, and the new one is added at the end.
        std::erase_if(sources, [&](const entry_source& each) { return each.entry == entry; });
        sources.push_back({std::move(entry), std::move(text)});
    };
    for (const described_class& each : described.classes) {
        const auto is_itself = [&](const described_class& other) {
            return !other.is_forward && other.name == each.name;
        };
        // A forward class is skipped if the class itself stands anywhere in the description,
        // before or after it.
        if (!each.is_forward || std::ranges::none_of(described.classes, is_itself))
            add(each.name + u".udo", source_of(each, path));
    }
    for (const described_method& each : described.functions) add(each.name + u".fun", source_of(each, path));
    return sources;
}

}  // namespace extension
