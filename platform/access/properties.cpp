// The properties of objects, in one table.
#include <clocale>

#include "access/request.h"
#include "access/text.h"
#include "win/utf8.h"

namespace readers {

namespace {

using gui::accessible;

// A property of an interface. `append` writes its value, which must have `type`.
struct property {
    // The type is also the signature of the variant in which the value is sent.
    const char *interface, *name, *type;
    int (*append)(request&, sd_bus_message*);
};

// Works for any string field of the description. The UTF-8 string is temporary, but lives until
// the call that copies it into the message is over.
template <auto Member>
int append_text(request& r, sd_bus_message* to) {
    return sd_bus_message_append(to, "s", win::to_utf8(r.what.*Member).c_str());
}
// An object without a value still has to write a number, since the variant is already open, and
// gives 0. It is written 0.0 because the bus library reads a double from the arguments, and an int
// there would be misread.
template <auto Member>
int append_value(request& r, sd_bus_message* to) {
    return sd_bus_message_append(to, "d", r.what.value ? (*r.what.value).*Member : 0.0);
}
// For properties that are the same number for every object.
template <int Number>
int append_number(request&, sd_bus_message* to) {
    return sd_bus_message_append(to, "i", Number);
}

// Searched by interface and name. GetAll sends the properties of an interface in this order.
constexpr property properties[] = {
    {accessible_calls, "Name", "s", append_text<&accessible::name>},
    {accessible_calls, "Description", "s", append_text<&accessible::description>},
    {accessible_calls, "Parent", "(so)",
     [](request& r, sd_bus_message* to) {
         // The application lies inside the desktop, which is on another connection. So its name
         // and path are those that came with the answer to Embed, and server::append, which puts
         // in this program's own name, can't be used.
         if (r.about.window) return r.self.append(to, r.self.parent(r.about));
         return sd_bus_message_append(to, "(so)", r.self.desktop_name().c_str(),
                                      r.self.desktop_path().c_str());
     }},
    {accessible_calls, "ChildCount", "i",
     [](request& r, sd_bus_message* to) {
         // Not simply the number of parts: a menu bar counts as one child, and inner windows are
         // added.
         return sd_bus_message_append(to, "i", r.self.count_children(r.about, r.what));
     }},
    {accessible_calls, "Locale", "s",
     [](request&, sd_bus_message* to) {
         return sd_bus_message_append(to, "s", std::setlocale(LC_MESSAGES, nullptr));
     }},
    {accessible_calls, "AccessibleId", "s",
     [](request& r, sd_bus_message* to) {
         // Starts from the path, which differs between objects that exist at the same time. An
         // object with number 7 gets "/7" after it; 0 means no number and adds nothing.
         std::string id = path_of(r.about);
         if (r.what.number) id += '/' + std::to_string(r.what.number);
         return sd_bus_message_append(to, "s", id.c_str());
     }},
    {application_calls, "ToolkitName", "s",
     [](request&, sd_bus_message* to) { return sd_bus_message_append(to, "s", "orvant"); }},
    {application_calls, "Version", "s",
     [](request&, sd_bus_message* to) { return sd_bus_message_append(to, "s", "19"); }},
    {application_calls, "AtspiVersion", "s",
     [](request&, sd_bus_message* to) { return sd_bus_message_append(to, "s", "2.1"); }},
    {application_calls, "Id", "i",
     [](request& r, sd_bus_message* to) { return sd_bus_message_append(to, "i", r.self.id); }},
    {action_calls, "NActions", "i",
     [](request& r, sd_bus_message* to) {
         // The list that GetActions sends must have this length.
         return sd_bus_message_append(to, "i", r.what.action.empty() ? 0 : 1);
     }},
    {text_calls, "CharacterCount", "i",
     [](request& r, sd_bus_message* to) {
         // Counted in characters, like the places in GetText, and not in UTF-16 units: a character
         // outside the first 65,536 takes two units but counts once.
         return sd_bus_message_append(to, "i", static_cast<int>(win::characters(r.text()).size()));
     }},
    {text_calls, "CaretOffset", "i",
     [](request& r, sd_bus_message* to) {
         // The caret is kept in units and has to be converted too, or it would be too far along
         // after any character of two units.
         return sd_bus_message_append(to, "i", to_characters(r.text(), r.what.caret));
     }},
    {table_calls, "NRows", "i",
     [](request& r, sd_bus_message* to) { return sd_bus_message_append(to, "i", rows_of(r.what)); }},
    {table_calls, "NColumns", "i",
     [](request& r, sd_bus_message* to) {
         return sd_bus_message_append(to, "i", static_cast<int>(r.what.columns.size()));
     }},
    {table_calls, "NSelectedColumns", "i", append_number<0>},
    {table_calls, "Caption", "(so)",
     [](request& r, sd_bus_message* to) { return r.self.append(to, std::nullopt); }},
    {table_calls, "Summary", "(so)",
     [](request& r, sd_bus_message* to) { return r.self.append(to, std::nullopt); }},
    {cell_calls, "Position", "(ii)",
     [](request& r, sd_bus_message* to) {
         const gui::accessible_cell place = cell_of(r);
         return sd_bus_message_append(to, "(ii)", place.row, place.column);
     }},
    {cell_calls, "RowSpan", "i", append_number<1>},
    {cell_calls, "ColumnSpan", "i", append_number<1>},
    {cell_calls, "Table", "(so)",
     [](request& r, sd_bus_message* to) { return r.self.append(to, r.self.parent(r.about)); }},
    {value_calls, "MinimumValue", "d", append_value<&accessible::range::least>},
    {value_calls, "MaximumValue", "d", append_value<&accessible::range::most>},
    {value_calls, "CurrentValue", "d", append_value<&accessible::range::now>},
    {value_calls, "MinimumIncrement", "d",
     [](request&, sd_bus_message* to) { return sd_bus_message_append(to, "d", 0.0); }},  // not known
};

// A variant carries its own type, so it is opened with the property's type before the value is
// written. Get and GetAll both use this, which keeps their values alike.
int append_variant(request& r, const property& one, sd_bus_message* to) {
    sd_bus_message_open_container(to, 'v', one.type);
    one.append(r, to);
    return sd_bus_message_close_container(to);
}

}  // namespace

// Any member other than GetAll and Set is treated as Get. Returning 0, for arguments that can't be
// read or a property that isn't there, leaves the answer to the bus library.
int answer_property(request& r, std::string_view member) {
    const char *interface = nullptr, *name = nullptr;
    if (member == "GetAll") {
        if (!r.read("s", &interface)) return 0;
        // An interface without properties in the table gets an empty array, not an error.
        return reply_with(r, [&](sd_bus_message* reply) {
            sd_bus_message_open_container(reply, 'a', "{sv}");
            for (const property& one : properties) {
                if (std::string_view(one.interface) != interface) continue;
                // Each entry is a pair of name and variant. The containers are nested, so they
                // must be closed from the inside out: variant, pair, array.
                sd_bus_message_open_container(reply, 'e', "sv");
                sd_bus_message_append(reply, "s", one.name);
                append_variant(r, one, reply);
                sd_bus_message_close_container(reply);
            }
            return sd_bus_message_close_container(reply);
        });
    }
    // Get and Set both begin with these two strings. Reading moves on in the message, so for Set
    // the next thing to read is the new value.
    if (!r.read("ss", &interface, &name)) return 0;
    if (member == "Set") {
        // Only Id can be set. For a variant the reader is told the type it expects inside, so a
        // value that isn't an int is refused.
        if (std::string_view(name) != "Id" || !r.read("v", "i", &r.self.id)) return 0;
        return r.reply("");
    }
    for (const property& one : properties)
        if (std::string_view(one.interface) == interface && std::string_view(one.name) == name)
            return reply_with(r, [&](sd_bus_message* reply) { return append_variant(r, one, reply); });
    return 0;
}

}  // namespace readers
