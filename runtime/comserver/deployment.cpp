/*
 * Builds the registration text of a deployed class in memory and writes it to disk, in two steps
 * that must run in order. write_registration() makes the file with the class's own keys.
 * write_type_library() saves the type library and then appends its keys to that file, which it
 * opens only if it exists. Both gather their lines in a `text` and ask is_sound() before they
 * touch the disk, so a value with a line break leaves no half-written output.
 */
#include "deployment.h"

#include "com/ids.h"
#include "com/publishing.h"
#include "com/registrationtext.h"
#include "shr/textfile.h"
#include "shr/textview.h"
#include "win/file.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace comserver {

namespace {

constexpr std::int32_t no_file_name = -2, file_not_made = -3, not_written = -4;

// Lines of a registration text. A line break within a value would begin a line of its own.
class text {
  public:
    // The flag never returns to true, so one check at the end covers all lines. A line such as
    // "a\nb" is still appended, but the whole text then counts as unsound.
    text& line(std::u16string_view contents) {
        is_sound_ = is_sound_ && contents.find_first_of(u"\r\n") == contents.npos;
        all_.append(contents).append(u"\r\n");
        return *this;
    }
    text& key(std::u16string_view path) {
        return line(u"[HKEY_CLASSES_ROOT\\" + std::u16string(path) + u"]");
    }
    text& value(std::u16string_view contents) { return line(u"@=" + com::quoted(contents)); }
    text& value(std::u16string_view name, std::u16string_view contents) {
        return line(com::quoted(name) + u"=" + com::quoted(contents));
    }

    bool is_sound() const { return is_sound_; }
    // In UTF-16.
    std::string bytes() const {
        std::string result;
        return shr::encode(shr::encoding::utf16le, all_, result) ? result : std::string();
    }

  private:
    std::u16string all_;
    bool is_sound_ = true;
};

}  // namespace

std::int32_t write_registration(const registration& wanted) {
    if (wanted.file.empty()) return no_file_name;
    const std::u16string& name = wanted.prog_id;
    // With the name "Shop.Cart", major 2 and minor 1 this gives "Shop.Cart.2.1"; with minor 0 it
    // gives "Shop.Cart.2".
    std::u16string versioned = name + u'.' + shr::digits(wanted.major);
    if (wanted.minor > 0) versioned += u'.' + shr::digits(wanted.minor);
    const std::u16string its_class = u"CLSID\\" + wanted.id;
    text made;
    made.line(u"REGEDIT4")
        .line(u";;;;;;;;;;;;;;;;")
        .line(u";")
        .line(u"; Registry entries for " + name)
        .line(u";")
        .line(u"; CLSID = " + wanted.id)
        .line(u";")
        .line(u"; Orvant Generated Registry File")
        .line(u";;;;;;;;;;;;;;;;")
        .line(u"")
        .line(u"; Version-independent entries:");
    made.key(name).value(wanted.description);
    made.key(name + u"\\CLSID").value(wanted.id);
    // CurVer leads from the plain name to the versioned one. Each of the two names also has a
    // CLSID key of its own, so a client finds the class by either.
    made.key(name + u"\\CurVer").value(versioned);
    made.key(name + u"\\NotInsertable").value(u"");
    made.line(u"").line(u"; Version-specific entries:");
    made.key(u"AppID\\" + wanted.id).value(wanted.description);
    made.key(versioned).value(wanted.description);
    made.key(versioned + u"\\CLSID").value(wanted.id);
    made.key(versioned + u"\\NotInsertable").value(u"");
    made.line(u"").line(u"; CLSID entries:");
    // The class's id serves as its AppID too; the AppID key above has the same id.
    made.key(its_class).value(wanted.description).value(u"AppID", wanted.id);
    made.key(its_class + u"\\ProgID").value(versioned);
    made.key(its_class + u"\\VersionIndependentProgID").value(name);
    // "Apartment" makes COM call an object only on the thread of the single-threaded apartment
    // that it was created in.
    made.key(its_class + u"\\InProcServer32").value(u"vade190.dll").value(u"ThreadingModel", u"Apartment");
    made.key(its_class + u"\\NotInsertable").value(u"");
    made.key(its_class + u"\\Programmable").value(u"");
    made.key(its_class + u"\\Orvant\\ClassName").value(wanted.class_name);
    made.key(its_class + u"\\Orvant\\LibraryList").value(wanted.libraries);
    made.key(its_class + u"\\Orvant\\BinaryType").value(wanted.machine_code ? u"MCODE" : u"PCODE");
    if (!made.is_sound()) return not_written;
    win::renewal file(wanted.file);
    if (!file) return file_not_made;
    // Only this function writes the byte order mark. write_type_library() appends to the same file
    // and must not put a second one in its middle.
    const std::string mark(shr::byte_order_mark(shr::encoding::utf16le));
    return file.contents().write(mark + made.bytes()) && file.put() ? 0 : not_written;
}

// `told` is taken by value because it is changed here: it gets a name and an id, loses its hidden
// members, and has numbers put behind shared names, so "add" with id 3 becomes "add@3".
std::int32_t write_type_library(const library_request& wanted, com::type_description told) {
    constexpr std::int32_t bad_library_id = -6, bad_class_id = -18, not_saved = -13,
                           no_registration_file = -36;
    const auto library_id = com::id_of(wanted.id);
    if (!library_id) return bad_library_id;
    const auto class_id = com::id_of(wanted.class_id);
    if (!class_id) return bad_class_id;
    const std::u16string name = wanted.prog_id.empty() ? wanted.class_name : wanted.prog_id;
    told.name = com::bus_name_of(name);
    // The interface gets a new id in each call, while the ids of the library and the class come
    // from the request.
    if (CoCreateGuid(&told.id) < 0) return bad_class_id;
    std::erase_if(told.members, [](const com::member& each) { return each.is_hidden; });
    // Functions that share a name get a number behind it.
    for (com::member& each : told.members)
        if (!each.called.empty()) each.name += u'@' + shr::digits(each.id);
    com::library_description library{*library_id,
                                     static_cast<std::uint16_t>(wanted.major),
                                     static_cast<std::uint16_t>(wanted.minor),
                                     wanted.class_name,
                                     {},
                                     wanted.description,
                                     wanted.help_file,
                                     wanted.help_context};
    // The description is shared, since both the library's list and the class's entry below refer
    // to it. `told` is moved from and must not be used after this.
    const auto type = std::make_shared<const com::type_description>(std::move(told));
    library.types = {type,
                     std::make_shared<const com::type_description>(com::type_description{
                         *class_id, wanted.class_name, TKIND_COCLASS, {}, {{type, IMPLTYPEFLAG_FDEFAULT}}})};
    // Unlike in the ProgID, the minor version is written even when it is 0, as in "1.0".
    const std::u16string version =
        u"TypeLib\\" + wanted.id + u'\\' + shr::digits(wanted.major) + u'.' + shr::digits(wanted.minor);
    // Room for the eight hexadecimal digits of a 32-bit number and the final zero. Locale 1033
    // gives "409".
    char locale[9];
    std::snprintf(locale, sizeof locale, "%X", static_cast<unsigned>(wanted.locale));
    text made;
    made.line(u"").line(u"; Type Library Registration entries:");
    made.key(u"CLSID\\" + wanted.class_id + u"\\TypeLib").value(wanted.id);
    made.key(version).value(u"Type Library for " + wanted.description);
    made.key(version + u'\\' + win::from_utf8(locale) + u"\\Win32").value(wanted.file);
    if (!made.is_sound()) return no_registration_file;
    // The library is saved first, so that a failure here adds no keys for a library that wasn't
    // written.
    if (!win::save_file(wanted.file, com::write_introspection(library))) return not_saved;
    win::file file = CreateFileW(wanted.registration_file, GENERIC_WRITE, win::share_all, OPEN_EXISTING);
    if (!file || !file.set_appending(true)) return no_registration_file;
    // The result of close() counts as well: a failure there is reported like a failed write.
    return file.write(made.bytes()) && file.close() ? 0 : not_written;
}

}  // namespace comserver
