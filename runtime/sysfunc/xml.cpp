// Checks whether a file or a text is XML. The options follow it in any order and are told apart by their
// types. The text of a mistake goes to a string variable among them, or else to the user.
#include "shr/xml.h"

#include "engine/errornumbers.h"
#include "shr/format.h"
#include "sysfunc/arguments.h"
#include "systemtypes/enumerations.h"
#include "win/module.h"

using namespace sysfunc;

namespace {

constexpr std::int32_t is_good = 0, is_bad = -1, bad_arguments = -2;

// What the optional arguments of one call asked for. `errors` stays empty when the script passed
// no variable for the text.
struct request {
    shr::xml::options options;
    std::optional<variable> errors;
};

// The third flag asks for a full check of the schema itself, which is always done.
std::optional<request> read_options(COB_THIS* session, arguments& given) {
    // Gives no request at all as soon as one argument fits none of the known types, which the
    // caller answers with bad_arguments.
    request wanted;
    bool flags[3] = {};
    for (std::size_t flag_count = 0; given.has_more();) {
        value_record* option = given.value();
        const std::int16_t number = option->as_int();
        // An argument passed by reference is the variable for the mistake's text and must be a
        // string. If there are several, the last one counts.
        if (option->is_packet()) {
            wanted.errors.emplace(session, option);
            if (wanted.errors->type() != type_string) return std::nullopt;
        } else if (option->type == type_boolean && flag_count < std::size(flags)) {
            // Flags are told apart by their order among the booleans. A null flag counts as false
            // but still uses up its place. A fourth boolean matches no branch and makes the call
            // fail.
            flags[flag_count++] = !option->is_null() && number != 0;
        } else if (option->type == system_type::valschemetype::id && !option->is_null() && number >= 0 &&
                   number <= 2) {
            wanted.options.scheme = static_cast<shr::xml::validation>(number);
        } else {
            return std::nullopt;
        }
    }
    wanted.options.checks_namespaces = flags[0];
    wanted.options.uses_schemas = flags[1];
    // A session with any service flag set may not have the parser read further files.
    wanted.options.may_read_files = !session->service_flags;
    return wanted;
}

std::u16string text_of(const shr::xml::verdict& found) {
    if (found.kind == found.good) return {};
    // Builds the text line by line: a heading, the parser's message, then the location. Without a
    // parser only the heading with its line end is given.
    std::u16string text(
        win::find_string(found.kind == found.no_parser ? error::no_xml_parser : error::xml_mistake));
    text += u"\r\n";
    if (found.kind == found.no_parser) return text;
    text += found.message + u"\r\n" + found.location;
    if (!found.line) return text;
    char16_t place[80];
    shr_format_args(place, std::size(place), win::find_string(error::xml_place).data(), found.line,
                    found.column);
    return text + (found.location.empty() ? u"" : u", ") + place;
}

// `check` is one of the two functions that take a document and options, so files and texts share
// all the rest. The document has to be read first, since read_options uses up all further
// arguments.
std::uint32_t parse(COB_THIS* session, std::uint32_t count, decltype(shr::xml::check_text) check) {
    arguments given(session, count);
    const std::u16string_view document = given.text();
    if (given.has_null()) return give_number<type_long>(session, bad_arguments, true);
    const std::optional<request> wanted = read_options(session, given);
    if (!wanted) return give_long(session, bad_arguments);
    const shr::xml::verdict found = check(document, wanted->options);
    const bool is_mistake = found.kind != found.good;
    // A mistake is shown to the user when there is no variable or when the variable is null, which
    // then stays null. In the other cases a given variable is set, and a good document sets it to
    // the empty text, so no older message remains.
    if (is_mistake && (!wanted->errors || wanted->errors->look().is_null()))
        rt_message_box(session, text_of(found).c_str(), win::find_string(error::xml_title).data());
    else if (wanted->errors)
        wanted->errors->set_text(text_of(found));
    return give_long(session, is_mistake ? is_bad : is_good);
}

}  // namespace

OV_EXPORT std::uint32_t fnXMLParseFile(COB_THIS* session, std::uint32_t count) {
    return is_refused(session, u"XMLParseFile") ? 0 : parse(session, count, shr::xml::check_file);
}

OV_EXPORT std::uint32_t fnXMLParseString(COB_THIS* session, std::uint32_t count) {
    return parse(session, count, shr::xml::check_text);
}
