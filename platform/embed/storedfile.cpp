/*
 * Turns files into the streams of an object storage and finds them again. `put_file` empties the
 * storage and writes either a whole office file in a stream of its own, or a package with names
 * around the bytes. `document_in` is the way back that the readers share, and yields a view into a
 * stream. Where it finds nothing, `file_in` takes the storage itself for an old office document
 * and writes it out as a compound file. The older form, records without a storage, uses the same
 * package code both ways.
 */
#include "embed/storedfile.h"

#include <algorithm>
#include <cstring>

#include "com/ids.h"
#include "embed/records.h"
#include "embed/storedpicture.h"
#include "shr/ansi.h"
#include "win/utf8.h"

namespace embed {

namespace {

constexpr std::u16string_view object_stream = u"\1Ole", class_stream = u"\1CompObj",
                              native_stream = u"\1Ole10Native", whole_stream = u"Package",
                              name_stream = u"\3OVName";
// Stays 0x10000 below 2^31, which leaves room for names and heads in the 32-bit lengths.
constexpr std::size_t most_bytes = longest_document;
constexpr GUID package_class = com::classic_id(0x0003000C);

// Types of documents that stand whole in a stream, with their classes.
struct office_type {
    std::u16string_view ending;
    GUID class_id;
};
constexpr office_type office_types[] = {
    {u".docx", {0xF4754C9B, 0x64F5, 0x4B40, {0x8A, 0xF4, 0x67, 0x97, 0x32, 0xAC, 0x06, 0x07}}},
    {u".xlsx", com::classic_id(0x00020830)},
    {u".pptx", {0xCF4F55F4, 0x8F87, 0x4D47, {0x80, 0xBB, 0x58, 0x08, 0x16, 0x4B, 0xB3, 0xF8}}},
    {u".odt", {0x8BC6B165, 0xB1B2, 0x4EDD, {0xAA, 0x47, 0xDA, 0xE2, 0xEE, 0x68, 0x9D, 0xD6}}},
    {u".ods", {0x47BBB4CB, 0xCE4C, 0x4E80, {0xA5, 0x91, 0x42, 0xD9, 0xAE, 0x74, 0x95, 0x0F}}},
    {u".odp", {0x9176E48A, 0x637A, 0x4D1F, {0x80, 0x3B, 0x99, 0xD9, 0xBF, 0xAC, 0x10, 0x47}}},
    {u".odg", {0x4BAB8970, 0x8A3B, 0x45B3, {0x99, 0x1C, 0xCB, 0xEE, 0xAC, 0x6B, 0xD5, 0xE3}}},
};

bool has_class(const shr::compound_member& storage, const GUID& id) {
    return std::memcmp(storage.class_id.data(), &id, sizeof id) == 0;
}

// Picks the class by the ending, but only for bytes that begin as a ZIP file does. Others give
// null whatever their name, and `put_file` then wraps them in a package. The name is a copy, since
// its ASCII letters are made small here.
const office_type* office_type_of(std::u16string name, std::string_view bytes) {
    if (!bytes.starts_with("PK\3\4")) return nullptr;
    for (char16_t& unit : name)
        if (unit >= u'A' && unit <= u'Z') unit += u'a' - u'A';
    for (const office_type& type : office_types)
        if (name.ends_with(type.ending)) return &type;
    return nullptr;
}

// A document without a name gets one by its type.
std::u16string name_for(std::string_view bytes, const shr::compound_member& storage) {
    // The class comes before the content, which may have to be searched to its end.
    for (const office_type& type : office_types)
        if (has_class(storage, type.class_id)) return u"document" + std::u16string(type.ending);
    const std::u16string_view name = name_by_content(bytes);
    return std::u16string(name.empty() ? u"document" : name);
}

// The package of a file, behind its length. A large file is copied only once.
std::string native_package(std::u16string_view file_name, std::string_view bytes) {
    const std::string name = shr::to_ansi_replacing(file_name);
    constexpr std::size_t around = 64;
    std::string all;
    // Three names in 8 bits and three in UTF-16. The numbers and closing zeros come to 33 bytes,
    // which 64 covers.
    all.reserve(bytes.size() + 3 * (name.size() + file_name.size() * sizeof(char16_t)) + around);
    put_number(all, 0);
    put_number(all, 2, 2);
    put_text_to_zero(all, name);  // the label and the path
    put_text_to_zero(all, name);
    put_number(all, 0x30000);  // embedded
    put_counted_text(all, name);
    put_number(all, bytes.size());
    all += bytes;
    for (int i = 0; i < 3; ++i) put_wide_text(all, file_name);  // the same three names
    std::string length;
    // The length leaves out its own four bytes, for which the 0 at the start held the place. With
    // a name of 5 bytes in ANSI and 5 units, and 10 bytes of content, `all` has 33 + 15 + 30 + 10
    // = 88 bytes, and 84 is written.
    put_number(length, all.size() - 4);
    return all.replace(0, 4, length);
}

// A document in the storage, which owns the bytes.
struct document_view {
    std::u16string name;
    std::string_view bytes;
};

// Takes a package without the length in front of it. The reads follow the layout that
// `native_package` writes, and the bytes returned are a view into `native`.
std::optional<document_view> from_native_package(std::string_view native) {
    record_reader reader(native);
    if (reader.number(2) != 2) return {};
    const std::string_view label = reader.text_to_zero(), path = reader.text_to_zero();
    if (reader.number() != 0x30000) return {};  // a link has no content
    reader.counted_text();
    const std::string_view bytes = reader.take(reader.number());
    // Asked before the names in full are read: those may be missing, and a failure there must not
    // lose the document.
    if (reader.failed()) return {};
    // Names in full may follow. Some programs shorten the label, so the path tells more.
    reader.wide_text();
    const std::u16string wide_label = reader.wide_text(), wide_path = reader.wide_text();
    // `safe_name` may leave nothing of a path, such as one that ends in a slash. The next name is
    // tried then.
    std::u16string name = safe_name(wide_path);
    if (name.empty()) name = safe_name(wide_label);
    if (name.empty()) name = safe_name(shr::from_ansi_replacing(path));
    if (name.empty()) name = safe_name(shr::from_ansi_replacing(label));
    return document_view{name, bytes};
}

// A bitmap can't pass for a package, since `BM` read as the first number is 0x4D42 and not 2.
std::optional<document_view> from_native(std::string_view native) {
    if (auto package = from_native_package(native)) return package;
    // Painting programs of old have the bitmap itself there.
    if (native.starts_with("BM")) return document_view{{}, native};
    return {};
}

// Writes the class twice: into the storage, where `has_class` looks, and into the stream.
// `class_name_in` counts on how the stream starts: three numbers and the class, then `shown`.
void put_class(shr::compound_member& storage, const GUID& id, std::string_view shown, std::string_view name) {
    std::memcpy(storage.class_id.data(), &id, sizeof id);
    std::string stream;
    put_number(stream, 0xFFFE0001);
    put_number(stream, 0x0A03);
    put_number(stream, 0xFFFFFFFF);
    stream.append(reinterpret_cast<const char*>(&id), sizeof id);
    put_counted_text(stream, shown);
    put_number(stream, 0);  // no format of its own
    put_counted_text(stream, name);
    put_number(stream, 0x71B239F4);  // the same in Unicode, all empty
    for (int i = 0; i < 3; ++i) put_number(stream, 0);
    put_stream(storage, class_stream, std::move(stream));
}

// A name for a storage that is itself the document of an old office program. Empty for others.
std::u16string_view whole_document_name(const shr::compound_member& storage) {
    static constexpr std::pair<std::u16string_view, std::u16string_view> kinds[] = {
        {u"WordDocument", u"document.doc"},
        {u"Workbook", u"document.xls"},
        {u"Book", u"document.xls"},
        {u"PowerPoint Document", u"document.ppt"}};
    for (const auto& [stream, name] : kinds)
        if (const auto found = storage.find(stream); found && !found->is_folder) return name;
    return {};
}

// Puts the whole storage together as a compound file. Nothing when it is no old office document,
// or can't be written.
std::optional<stored_file> whole_document(const shr::compound_member& storage) {
    const std::u16string_view name = whole_document_name(storage);
    auto bytes = name.empty() ? std::nullopt : shr::write_compound(storage);
    if (!bytes) return {};
    return stored_file{std::u16string(name), std::move(*bytes)};
}

}  // namespace

std::u16string safe_name(std::u16string_view path) {
    constexpr std::size_t most = 80;  // up to three bytes each, and room for what editors add
    // Both slashes count on any system, so `C:\a\b.txt` gives `b.txt`. Without one, npos + 1 is 0
    // and the whole text stays.
    std::u16string name(path.substr(path.find_last_of(u"/\\") + 1));
    std::erase_if(name, [](char16_t unit) { return unit < 32 || (unit >= 127 && unit < 160); });
    // In a name of dots and spaces alone the search gives npos, which erases everything, so `..`
    // becomes empty.
    name.erase(0, name.find_first_not_of(u". "));
    if (name.size() <= most) return name;
    // The ending tells the type.
    const std::size_t dot = name.rfind(u'.');
    // An ending of more than 10 units, dot included, is cut like the rest. With `.docx`, the first
    // 75 units stay in front of it, which makes 80.
    const std::u16string ending = dot != name.npos && name.size() - dot <= 10 ? name.substr(dot) : u"";
    return name.substr(0, most - ending.size()) + ending;
}

std::u16string_view name_by_content(std::string_view bytes) {
    static constexpr struct {
        std::string_view begin, part;
        std::u16string_view name;
    } kinds[] = {
        {"%PDF", "", u"document.pdf"},
        {"PK\3\4", "word/document.xml", u"document.docx"},
        {"PK\3\4", "xl/workbook.", u"document.xlsx"},
        {"PK\3\4", "ppt/presentation.xml", u"document.pptx"},
        {"PK\3\4", "mimetypeapplication/vnd.oasis.opendocument.text", u"document.odt"},
        {"PK\3\4", "mimetypeapplication/vnd.oasis.opendocument.spreadsheet", u"document.ods"},
        {"PK\3\4", "mimetypeapplication/vnd.oasis.opendocument.presentation", u"document.odp"},
        {"PK\3\4", "mimetypeapplication/vnd.oasis.opendocument.graphics", u"document.odg"},
        {"BM", "", u"picture.bmp"},
        {"\x89PNG", "", u"picture.png"},
        {"\xFF\xD8\xFF", "", u"picture.jpg"},
    };
    // The first kind that fits wins. An empty part is found in any bytes, so such a row asks for
    // the beginning alone. ZIP files keep the names of their members uncompressed, so the raw
    // bytes can be searched for them. OpenDocument files store their type uncompressed right
    // behind the name `mimetype`, hence the joined texts.
    for (const auto& [begin, part, name] : kinds)
        if (bytes.starts_with(begin) && bytes.find(part) != bytes.npos) return name;
    return {};
}

void put_stream(shr::compound_member& storage, std::u16string_view name, std::string bytes) {
    // A new member takes the former one's place, instead of new bytes going into it, so whoever
    // shares the former one keeps the old content.
    auto stream = std::make_shared<shr::compound_member>();
    stream->name = name;
    stream->bytes = std::move(bytes);
    if (const auto former = storage.find(name))
        *std::ranges::find(storage.members, former) = std::move(stream);
    else
        storage.members.push_back(std::move(stream));
}

bool put_file(shr::compound_member& storage, const stored_file& file) {
    // Must stay ahead of the clearing, so that a refused file leaves the storage as it was.
    if (file.bytes.size() > most_bytes) return false;
    storage.is_folder = true;
    // The picture goes with the rest, so a caller that wants one has to put it after the file.
    storage.members.clear();
    std::string object;
    put_number(object, 0x02000001);
    for (int i = 0; i < 4; ++i) put_number(object, 0);  // embedded, nothing to update
    put_stream(storage, object_stream, std::move(object));
    const std::u16string name = safe_name(file.name);
    // A whole file has no place for its name, which goes into a stream beside it. A package
    // carries its names itself.
    if (const office_type* const type = office_type_of(name, file.bytes)) {
        put_class(storage, type->class_id, "Document", "");
        put_stream(storage, whole_stream, file.bytes);
        put_stream(storage, name_stream, {reinterpret_cast<const char*>(name.data()), name.size() * 2});
        return true;
    }
    put_class(storage, package_class, "Package", "Package");
    put_stream(storage, native_stream, native_package(name, file.bytes));
    return true;
}

bool put_bytes(shr::compound_member& storage, std::string bytes) {
    // Here the storage itself is the document, so the new bytes are read as a compound file, whose
    // members and class are taken over. Bytes of another kind fall through to `put_file`.
    if (!whole_document_name(storage).empty()) {
        if (const auto changed = shr::read_compound(bytes)) {
            storage.members = changed->members;
            storage.class_id = changed->class_id;
            return true;
        }
    }
    // Tells the name, and whether there is a document at all. It holds copies, so the clearing in
    // `put_file` takes nothing away from it.
    const auto former = file_in(storage);
    return former && put_file(storage, {former->name, std::move(bytes)});
}

// Looks through four streams in a fixed order. The bytes it returns belong to the storage, so the
// view must not be used after that stream is replaced or the storage is gone.
static std::optional<document_view> document_in(const shr::compound_member& storage) {
    std::optional<document_view> found;
    for (const std::u16string_view name : {whole_stream, std::u16string_view(u"package_stream"),
                                           std::u16string_view(u"CONTENTS"), native_stream}) {
        const auto stream = storage.find(name);
        if (!stream || stream->is_folder) continue;
        if (name == native_stream) {
            record_reader reader(stream->bytes);
            // Reading by the length in front leaves out what lies behind the package.
            found = from_native(reader.take(reader.number()));
        } else {
            found = document_view{{}, stream->bytes};
        }
        // The first stream that is there decides. If it is the native one and can't be read,
        // `found` stays empty and there is no document.
        break;
    }
    if (!found) return {};
    if (const auto name = storage.find(name_stream); name && found->name.empty()) {
        // An odd byte at the end drops out: 9 bytes give 4 units.
        std::u16string text(name->bytes.size() / 2, u'\0');
        if (!text.empty()) std::memcpy(text.data(), name->bytes.data(), text.size() * 2);
        found->name = safe_name(text);
    }
    if (found->name.empty()) found->name = name_for(found->bytes, storage);
    return found;
}

std::optional<std::string_view> bytes_in(const shr::compound_member& storage) {
    const auto found = document_in(storage);
    return found ? std::optional(found->bytes) : std::nullopt;
}

// Doesn't put an old office document together, so `file_in` may still give nothing if writing it
// out fails.
bool has_file(const shr::compound_member& storage) {
    return document_in(storage) || !whole_document_name(storage).empty();
}

std::u16string_view name_of_plain_document(const shr::compound_member& storage) {
    return document_in(storage) || has_picture(storage) ? u"" : whole_document_name(storage);
}

std::optional<stored_file> file_in(const shr::compound_member& storage) {
    const auto found = document_in(storage);
    return found ? stored_file{found->name, std::string(found->bytes)} : whole_document(storage);
}

std::u16string class_name_in(const shr::compound_member& storage) {
    const auto stream = storage.find(class_stream);
    if (!stream) return {};
    record_reader reader(stream->bytes);
    // Skips the head that `put_class` writes, 12 + 16 = 28 bytes. In a shorter stream this fails,
    // and the name comes out empty.
    reader.take(12 + sizeof(GUID));
    return shr::from_ansi_replacing(reader.counted_text());
}

// The object and its picture begin alike: with the version and their kind.
constexpr std::uint32_t older_version = 0x0501, older_embedded = 2, older_picture = 5;

// Reads the document, then the picture that may follow. Damage before the document's end gives
// null, while a picture cut short is merely left out.
std::shared_ptr<shr::compound_member> read_older_object(std::string_view file) {
    record_reader reader(file);
    reader.number();  // the version, which is not always set
    if (reader.number() != older_embedded) return nullptr;
    for (int i = 0; i < 3; ++i) reader.counted_text();  // class, file and part of it
    const std::string_view native = reader.take(reader.number());
    if (reader.failed()) return nullptr;
    auto document = from_native(native);
    if (!document) return nullptr;
    if (document->name.empty()) document->name = name_for(document->bytes, {});
    auto storage = std::make_shared<shr::compound_member>();
    // Comes before the picture, because `put_file` clears the storage.
    if (!put_file(*storage, {document->name, std::string(document->bytes)})) return nullptr;
    reader.number();
    // Past the end numbers read as 0, so a file that stops here counts as one without a picture.
    if (reader.number() != older_picture || reader.counted_text() != "METAFILEPICT") return storage;
    // The height has the opposite sign in these records: 0xFFFFFF00 is -256 and becomes 256.
    const std::uint32_t width = reader.number(), height = reader.number();
    // If the length runs past the end, this reader is empty, and the take of 8 bytes from it
    // fails.
    record_reader picture(reader.take(reader.number()));
    picture.take(8);  // the size once more
    if (!picture.failed())
        put_metafile(*storage, {std::string(picture.rest()), static_cast<std::int32_t>(width),
                                -static_cast<std::int32_t>(height), false});
    return storage;
}

std::optional<std::string> write_older_object(const shr::compound_member& storage) {
    const auto document = file_in(storage);
    // A storage may hold more than `put_file` lets in, so the size is asked here as well.
    if (!document || document->bytes.size() > most_bytes) return {};
    std::string file;
    put_number(file, older_version);
    put_number(file, older_embedded);
    put_counted_text(file, "Package");
    put_counted_text(file, "");
    put_counted_text(file, "");
    // Begins with its own length, which `read_older_object` reads as that of the native bytes.
    file += native_package(document->name, document->bytes);
    put_number(file, older_version);
    const auto picture = metafile_in(storage);
    put_number(file, picture ? older_picture : 0);
    if (!picture) return file;
    put_counted_text(file, "METAFILEPICT");
    put_number(file, static_cast<std::uint32_t>(picture->width));
    put_number(file, static_cast<std::uint32_t>(-picture->height));
    // Counts the four short numbers below, too: 100 bytes of picture give 108.
    put_number(file, picture->bytes.size() + 8);
    // Only the low 16 bits of the sizes go in here. `read_older_object` skips them and uses the
    // full ones above.
    for (const int value : {8, picture->width, picture->height, 0})
        put_number(file, static_cast<std::uint32_t>(value), 2);
    return file + picture->bytes;
}

}  // namespace embed
