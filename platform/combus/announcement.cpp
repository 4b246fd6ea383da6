/*
 * Prepares what an object shows of itself on the bus. `announced` reduces a type to the members
 * that the bus can carry and completes their names and signatures. The introspection functions
 * write such a type, or a list of child paths, as XML. The fixed interfaces are put in as ready
 * text behind those that com::write_introspection has written.
 */
#include "combus/announcement.h"

#include <algorithm>

#include "com/publishing.h"
#include "com/signature.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace combus {

namespace {

// The interfaces of every object, as far as other programs need to know them.
constexpr std::string_view of_all =
    "<interface name=\"org.freedesktop.DBus.Introspectable\">\n"
    "<method name=\"Introspect\"><arg name=\"text\" type=\"s\" direction=\"out\"/></method>\n"
    "</interface>\n"
    "<interface name=\"org.freedesktop.DBus.Properties\">\n"
    "<method name=\"Get\"><arg name=\"interface\" type=\"s\" direction=\"in\"/>"
    "<arg name=\"name\" type=\"s\" direction=\"in\"/><arg name=\"value\" type=\"v\" direction=\"out\"/>"
    "</method>\n"
    "<method name=\"GetAll\"><arg name=\"interface\" type=\"s\" direction=\"in\"/>"
    "<arg name=\"values\" type=\"a{sv}\" direction=\"out\"/></method>\n"
    "<method name=\"Set\"><arg name=\"interface\" type=\"s\" direction=\"in\"/>"
    "<arg name=\"name\" type=\"s\" direction=\"in\"/><arg name=\"value\" type=\"v\" direction=\"in\"/>"
    "</method>\n"
    "<signal name=\"PropertiesChanged\"><arg name=\"interface\" type=\"s\"/>"
    "<arg name=\"changed\" type=\"a{sv}\"/><arg name=\"invalidated\" type=\"as\"/></signal>\n"
    "</interface>\n"
    "<interface name=\"org.orvant.Object\">\n<method name=\"Release\"/>\n</interface>\n";
constexpr std::string_view of_classes =
    "<interface name=\"org.orvant.Class\">\n"
    "<method name=\"New\"><arg name=\"object\" type=\"o\" direction=\"out\"/></method>\n"
    "</interface>\n";
constexpr std::string_view end_of_node = "</node>\n";

// Fills in a missing type on the bus. False for a type that the bus doesn't have.
bool complete(VARTYPE type, std::string& signature) {
    if (signature.empty()) signature = com::signature_of(type);
    return type != VT_EMPTY && type != VT_VOID && com::type_length(signature) == signature.size();
}

// One parameter that the bus can't carry is enough to leave out the member. Signatures found
// before that stay filled in, which is why `announced` passes a copy.
bool complete(com::member& member) {
    if (member.is_hidden || member.value) return false;
    for (com::parameter& each : member.parameters)
        if (!complete(each.type, each.signature)) return false;
    return member.type == VT_VOID || complete(member.type, member.signature);
}

}  // namespace

std::shared_ptr<const com::type_description> announced(const com::type_description& type,
                                                       const std::string& interface) {
    // Takes over the id and the members; the name becomes that of the interface, and the other
    // fields keep their defaults.
    auto result = std::make_shared<com::type_description>();
    result->id = type.id;
    result->name = win::from_utf8(interface);
    for (com::member each : type.members) {
        if (!complete(each)) continue;
        each.interface = interface;
        // A name that is already set stays. Otherwise "FileName" is announced as "filename".
        if (each.called.empty()) each.called = com::name_on_bus(shr::folded(each.name));
        result->members.push_back(std::move(each));
    }
    return result;
}

std::string interface_of(std::u16string_view class_name) {
    return win::to_utf8(com::bus_name_of(class_name.empty() ? u"Object" : class_name));
}

// Writes the type as a library of its own, then opens the finished text again: it cuts off the
// last closing tag, adds the fixed interfaces and closes the node. This needs end_of_node to be
// exactly what write_introspection ends with.
std::string introspection_of(const com::type_description& type, bool is_class) {
    com::library_description library;
    library.types.push_back(std::make_shared<const com::type_description>(type));
    std::string text = com::write_introspection(library);
    text.resize(text.rfind(end_of_node));
    if (is_class) text += of_classes;
    return text.append(of_all).append(end_of_node);
}

// The names are put in unescaped, so each must be an element of an object path, which has letters,
// digits and underscores alone. An empty list gives an empty node.
std::string introspection_of(const std::vector<std::string>& children) {
    std::string text = "<node>\n";
    for (const std::string& each : children) text += "<node name=\"" + each + "\"/>\n";
    return text.append(end_of_node);
}

}  // namespace combus
