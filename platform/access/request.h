// One call from a screen reader, with what the functions that answer it need.
#pragma once

#include <systemd/sd-bus.h>

#include "access/server.h"

namespace readers {

inline constexpr const char* accessible_calls = "org.a11y.atspi.Accessible";
inline constexpr const char* application_calls = "org.a11y.atspi.Application";
inline constexpr const char* component_calls = "org.a11y.atspi.Component";
inline constexpr const char* action_calls = "org.a11y.atspi.Action";
inline constexpr const char* text_calls = "org.a11y.atspi.Text";
inline constexpr const char* editable_calls = "org.a11y.atspi.EditableText";
inline constexpr const char* value_calls = "org.a11y.atspi.Value";
inline constexpr const char* table_calls = "org.a11y.atspi.Table";
inline constexpr const char* cell_calls = "org.a11y.atspi.TableCell";
inline constexpr const char* property_calls = "org.freedesktop.DBus.Properties";

// One call, and the object that it is about, as that describes itself now.
struct request {
    server& self;
    sd_bus_message* message;
    object about;
    gui::accessible what;

    template <class... Values>
    int reply(const char* types, Values... values) const {
        return sd_bus_reply_method_return(message, types, values...);
    }
    template <class... Values>
    bool read(const char* types, Values... values) const {
        return sd_bus_message_read(message, types, values...) > 0;
    }
    std::u16string_view text() const { return what.text ? std::u16string_view(*what.text) : u""; }
};

// Sends a reply that `fill` writes.
template <class Fill>
int reply_with(request& r, Fill fill) {
    sd_bus_message* reply = nullptr;
    int result = sd_bus_message_new_method_return(r.message, &reply);
    if (result >= 0) result = fill(reply);
    if (result >= 0) result = sd_bus_send(nullptr, reply, nullptr);
    sd_bus_message_unref(reply);
    return result < 0 ? result : 1;
}

inline int reply_object(request& r, const std::optional<object>& one) {
    return reply_with(r, [&](sd_bus_message* reply) { return r.self.append(reply, one); });
}

// Answers a call about properties; returns 0 when there is no such property.
int answer_property(request& r, std::string_view member);

// tables.cpp: answers a call about a table or its cells; returns 0 when there is no such call.
int answer_table(request& r, std::string_view interface, std::string_view member);
int rows_of(const gui::accessible& table);
gui::accessible_cell cell_of(request& r);  // the cell that the call is about, with rows and columns from 0

}  // namespace readers
