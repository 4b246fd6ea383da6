/*
 * Turns the description of a type library into D-Bus introspection XML. write_introspection walks
 * the types and hands one after another to write_interface, which writes the members, and these
 * their arguments; all of them append to one `writer`. What D-Bus has no place for, such as ids,
 * original names and exact types, goes into annotations, so that a reader can restore it. Classes
 * get no element of their own, but are named in the interface that they list first.
 */
#include <algorithm>
#include <cstdio>

#include "com/description.h"
#include "com/ids.h"
#include "com/signature.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace com {

// Makes a name of ASCII letters, digits and underscores, as D-Bus wants it: "Größe" becomes
// "Gr_00f6_00dfe", "Row 1" becomes "Row_1" and "2nd" becomes "_2nd". An empty name gives "_".
// Different names can meet in one result, as "a b" and "a_b" do.
std::string name_on_bus(std::u16string_view name) {
    std::string result;
    for (const char16_t unit : name) {
        // Room for the underscore, four hexadecimal digits of a UTF-16 unit and the final zero.
        char number[6];
        if (unit >= 0x80)
            result.append(number, std::snprintf(number, sizeof number, "_%04x", unit));
        else if (shr::is_digit(unit) || ((unit | 0x20) >= 'a' && (unit | 0x20) <= 'z'))
            result += static_cast<char>(unit);
        else
            result += '_';
    }
    return result.empty() || shr::is_digit(result[0]) ? "_" + result : result;
}

namespace {

// Builds the text piece by piece and doesn't check the nesting. After `begin` the tag is still
// open: attributes must follow directly, then end_of_begin or end_without_content. Attribute
// values are escaped, element and attribute names are not.
class writer {
  public:
    void begin(std::string_view element) { text_.append("<").append(element); }
    void attribute(std::string_view name, std::string_view value) {
        text_.append(" ").append(name).append("=\"");
        for (const char unit : value) add(unit);
        text_ += '"';
    }
    void end_of_begin() { text_ += ">\n"; }
    void end_without_content() { text_ += "/>\n"; }
    void end(std::string_view element) { text_.append("</").append(element).append(">\n"); }

    void annotate(std::string_view name, std::string_view value) {
        begin("annotation");
        attribute("name", "org.orvant." + std::string(name));
        attribute("value", value);
        end_without_content();
    }
    std::string text() && { return std::move(text_); }

  private:
    // Control characters become blanks, since XML forbids most of them.
    void add(char unit) {
        constexpr char smallest = ' ';
        switch (unit) {
            case '&': text_ += "&amp;"; break;
            case '<': text_ += "&lt;"; break;
            case '"': text_ += "&quot;"; break;
            // Without the cast, the bytes of UTF-8 beyond ASCII would be negative where char is
            // signed, and would turn into blanks.
            default: text_ += static_cast<unsigned char>(unit) < smallest ? ' ' : unit;
        }
    }

    std::string text_;
};

// Holds the signature by reference, so it must not outlive the member or parameter that it was
// made from.
struct written_type {
    VARTYPE type;
    const std::string& signature;
    std::u16string_view declared = {};
};

void write_type(writer& out, const written_type& told) {
    const std::string signature = told.signature.empty() ? signature_of(told.type) : told.signature;
    out.attribute("type", signature);
}

// Whether a type needs an annotation, since others have the same signature.
bool needs_type(const written_type& told) {
    // The mask drops VT_ARRAY, so an array of dates, 0x2007, is found as VT_DATE. The annotation
    // still gets the whole number, 8199.
    constexpr VARTYPE unclear[] = {VT_I1, VT_ERROR, VT_R4, VT_CY, VT_DECIMAL, VT_DATE, VT_UNKNOWN};
    return std::ranges::find(unclear, told.type & VT_TYPEMASK) != std::end(unclear);
}

void annotate_type(writer& out, const written_type& told) {
    if (needs_type(told)) out.annotate("Type", std::to_string(told.type));
    if (!told.declared.empty()) out.annotate("Declared", win::to_utf8(told.declared));
}

void write_argument(writer& out, std::u16string_view name, const written_type& told, bool comes_back) {
    out.begin("arg");
    if (!name.empty()) out.attribute("name", win::to_utf8(name));
    write_type(out, told);
    out.attribute("direction", comes_back ? "out" : "in");
    // An argument without annotations becomes a single closed tag. The condition must match what
    // annotate_type writes, or annotations would get lost.
    if (!needs_type(told) && told.declared.empty()) return out.end_without_content();
    out.end_of_begin();
    annotate_type(out, told);
    out.end("arg");
}

// Writes what goes in, then the result without a name, then what comes out. A parameter with both
// flags appears twice: for f(a in, b in and out) with a result, the order is a, b, the result, b.
// A parameter with neither flag goes in.
void write_arguments(writer& out, const member& method) {
    for (const parameter& each : method.parameters)
        if (each.flags & PARAMFLAG_FIN || !(each.flags & PARAMFLAG_FOUT))
            write_argument(out, each.name, {each.type, each.signature}, false);
    if (method.type != VT_VOID)
        write_argument(out, u"", {method.type, method.signature, method.declared}, true);
    for (const parameter& each : method.parameters)
        if (each.flags & PARAMFLAG_FOUT)
            write_argument(out, each.name, {each.type, each.signature, each.declared}, true);
}

void write_member(writer& out, const member& told) {
    // A member with a constant value is written as a property, even if its kinds include
    // INVOKE_FUNC.
    const bool is_method = told.kinds & INVOKE_FUNC && !told.value;
    const std::string called = told.called.empty() ? name_on_bus(told.name) : told.called;
    out.begin(is_method ? "method" : "property");
    out.attribute("name", called);
    if (!is_method) {
        const bool is_read = told.kinds & INVOKE_PROPERTYGET, is_written = told.kinds & INVOKE_PROPERTYPUT;
        // A constant has the signature of VT_I4, whatever its declared type; annotate_type below
        // still tells that type where it is unclear.
        write_type(out, {told.value ? VARTYPE{VT_I4} : told.type, told.signature});
        // With neither flag, as a constant may have it, the property is readable.
        out.attribute("access", is_read && is_written ? "readwrite" : is_written ? "write" : "read");
    }
    out.end_of_begin();
    out.annotate("Id", std::to_string(told.id));
    // The original name is added when the one on the bus differs, since name_on_bus can't be
    // reversed.
    if (win::from_utf8(called) != told.name) out.annotate("Name", win::to_utf8(told.name));
    if (told.value) out.annotate("Value", std::to_string(*told.value));
    if (is_method)
        write_arguments(out, told);
    else
        annotate_type(out, {told.type, told.signature, told.declared});
    out.end(is_method ? "method" : "property");
}

std::string id_and_name(const GUID& id, std::u16string_view name) {
    return win::to_utf8(text_of(id)) + ' ' + win::to_utf8(name);
}

void write_library(writer& out, const library_description& library) {
    // Without an id the description and the help are left out too.
    if (library.id == GUID_NULL) return;
    out.annotate("Library", win::to_utf8(text_of(library.id)) + ' ' + std::to_string(library.major) + '.' +
                                std::to_string(library.minor) + ' ' + win::to_utf8(library.name));
    if (!library.description.empty()) out.annotate("About", win::to_utf8(library.description));
    // A help context without a file is enough for the annotation; the file's name is then empty.
    if (!library.help_file.empty() || library.help_context)
        out.annotate("Help", std::to_string(library.help_context) + ' ' + win::to_utf8(library.help_file));
}

// `its_class` and `library` may be null, and their annotations are then left out.
void write_interface(writer& out, const type_description& type, const type_description* its_class,
                     const library_description* library) {
    out.begin("interface");
    out.attribute("name", win::to_utf8(type.name));
    out.end_of_begin();
    if (library) write_library(out, *library);
    if (type.id != GUID_NULL) out.annotate("Id", win::to_utf8(text_of(type.id)));
    if (its_class) out.annotate("Class", id_and_name(its_class->id, its_class->name));
    if (type.kind == TKIND_ENUM) out.annotate("Kind", "enum");
    for (const member& each : type.members) write_member(out, each);
    out.end("interface");
}

}  // namespace

std::string write_introspection(const library_description& library) {
    writer out;
    out.begin("node");
    out.end_of_begin();
    const library_description* told = &library;  // written into the first interface alone
    for (const auto& type : library.types) {
        if (type->kind == TKIND_COCLASS) continue;
        // Compares the pointers, so a class must refer to the very object in `types`, not to an
        // equal one. If several classes list this interface first, the first of them is named.
        const auto its_class = std::ranges::find_if(library.types, [&](const auto& each) {
            return !each->interfaces.empty() && each->interfaces[0].type == type;
        });
        // The exchange hands the library to the first interface written and leaves null for those
        // after it.
        write_interface(out, *type, its_class == library.types.end() ? nullptr : its_class->get(),
                        std::exchange(told, nullptr));
    }
    out.end("node");
    return std::move(out).text();
}

}  // namespace com
