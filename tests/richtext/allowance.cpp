#include "draw/painter.h"

#include "../costly.h"
#include "metafile.h"
#include "richtext/formats/formats.h"
#include "richtext/layout/layout.h"
#include "shr/archive.h"
#include "shr/base64.h"
#include "shr/compound.h"
#include "shr/mail/message.h"
#include "shr/mail/vcard.h"
#include "shr/xml.h"
#include "shr/xmlreader.h"
#include "stories.h"
#include "win/allowance.h"
#include "win/utf8.h"

namespace {

using namespace rich_text;
using namespace tests;

constexpr int hundreds = 300;

std::string_view view(const std::vector<std::byte>& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// A bitmap whose header announces 11 million pixels, but which has none.
std::string empty_bitmap(int number) {
    std::vector<std::byte> file{std::byte{'B'}, std::byte{'M'}};
    for (const int value : {1100, 0, 1078, 40, 11'000, 1000, 1 | 8 << 16, 1, 0, 0, 0, 256, 0, number})
        draw::append_number(file, static_cast<std::uint32_t>(value), 4);
    file.resize(1100);
    return std::string(view(file));
}

std::string picture(std::string_view file, std::string_view attributes = "") {
    return "<img " + std::string(attributes) + " src='data:;base64," + shr::to_base64(file) + "'>";
}

// Reads, lays out and paints a document.
void show(std::string_view html, const reading& how = {}) {
    const auto read = read_html(html, how);
    if (!read) return;
    const layout all(*read);
    draw::picture paper({400, 600});
    draw::painter on(paper);
    const auto units = on.scale(48.0 / units_per_inch, 48.0 / units_per_inch);
    for (std::size_t page = 0; page < all.pages(); ++page) all.paint_page(on, page, {});
}

std::string big_endian(std::uint32_t value) {
    std::string bytes;
    for (int shift = 24; shift >= 0; shift -= 8) bytes += static_cast<char>(value >> shift);
    return bytes;
}

// Makes a chunk of a PNG file: `begin`, followed by `size` packed zeros.
std::string png_part(const std::string& begin, std::size_t size) {
    const auto checksum = [](std::string_view of) {
        std::uint32_t sum = ~0U;
        for (const char each : of) {
            sum ^= static_cast<unsigned char>(each);
            for (int bit = 0; bit < 8; ++bit) sum = sum >> 1 ^ (sum & 1 ? 0xEDB88320 : 0);
        }
        return ~sum;
    };
    std::string gzip;
    EXPECT_EQ(shr::pack_bytes(std::string(size, '\0'), gzip), shr::archive_failure::none);
    // PNG has the same packed data as gzip, with another head and end.
    const std::string packed = "\x78\xDA" + gzip.substr(10, gzip.size() - 18) +
                               big_endian(static_cast<std::uint32_t>(size % 65521 << 16 | 1)),
                      part = begin + (size ? packed : "");
    return big_endian(static_cast<std::uint32_t>(part.size() - 4)) + part + big_endian(checksum(part));
}

// A progressive JPEG of one colour, whose scans repeat.
std::string flat_photograph(std::uint16_t side, const std::string& head, int scans) {
    using namespace std::string_literals;
    const std::string measure = big_endian(side).substr(2);
    const auto table = [](const std::string& kind, const std::string& symbol) {
        return "\xFF\xC4\0\x14"s + kind + "\1" + std::string(15, '\0') + symbol;
    };
    return "\xFF\xD8"s + head + "\xFF\xDB\0\x43\0"s + std::string(64, '\1') + "\xFF\xC2\0\x0B\x08"s +
           measure + measure + "\1\1\x11\0"s + table("\0"s, "\0"s) + table("\x10", "\xE0") +
           "\xFF\xDA\0\x08\1\1\0\0\0\0"s + times(scans, "\xFF\xDA\0\x08\1\1\0\1\x3F\0"s) + "\xFF\xD9";
}

void check(const std::string& xml) { (void)shr::xml::check_text(win::from_utf8(xml), {}); }

// Checks an XML document against this schema.
shr::xml::verdict check_with(const std::string& schema, const std::string& content,
                             const std::string& type = "") {
    const temporary_folder folder;
    const auto path = folder.path() / "document.xml";
    write_file(folder.path() / "schema.xsd",
               type + "<xs:schema xmlns:xs='http://www.w3.org/2001/XMLSchema'>" + schema + "</xs:schema>");
    write_file(path,
               "<a xmlns:i='http://www.w3.org/2001/XMLSchema-instance' "
               "i:noNamespaceSchemaLocation='schema.xsd'>" +
                   content + "</a>");
    return shr::xml::check_file(path.u16string(), {.uses_schemas = true});
}

// Makes a tar entry with a long name: old tars store the name as a file before the file itself.
std::string long_named(const std::string& name) {
    const auto head = [](std::string_view called, std::size_t size, char type) {
        std::string block(512, '\0');
        const auto put = [&](std::size_t at, std::string_view text) { block.replace(at, text.size(), text); };
        char length[12];
        std::snprintf(length, sizeof length, "%011zo", size);
        put(0, called);
        put(100, "0000644");
        put(124, length);
        put(148, "        ");
        block[156] = type;
        put(257, "ustar  ");
        std::uint32_t sum = 0;
        for (const char each : block) sum += static_cast<unsigned char>(each);
        std::snprintf(length, sizeof length, "%06o", sum);
        put(148, {length, 7});
        return block;
    };
    std::string text = name;
    text.resize((name.size() / 512 + 1) * 512);
    return head("././@LongLink", name.size() + 1, 'L') + text + head("short", 0, '0');
}

void unpack(const std::string& tar) {
    const temporary_folder folder;
    std::string packed;
    ASSERT_EQ(shr::pack_bytes(tar, packed), shr::archive_failure::none);
    write_file(folder.path() / "deep.tar.gz", packed);
    const std::filesystem::path out = folder.path() / "out";
    (void)shr::unpack_archive((folder.path() / "deep.tar.gz").u16string(), {}, out.u16string());
    // std::filesystem::remove_all() copies whole paths, which takes too long in such deep folders.
    EXPECT_EQ(std::system(("rm -rf '" + out.string() + "'").c_str()), 0);
}

// Puts another text into a .doc file, in 8 bits.
std::string document_of(std::string_view text) {
    const auto root = shr::read_compound(read_file(test_data("/richtext/office.doc")));
    std::string &main = root->find(u"WordDocument")->bytes, &table = root->find(u"1Table")->bytes;
    const auto number = [](std::size_t value) {
        const auto four = static_cast<std::uint32_t>(value);
        return std::string(reinterpret_cast<const char*>(&four), sizeof four);
    };
    constexpr std::size_t length_of_text = 76, place_of_pieces = 154 + 33 * 8, in_8_bits = 0x40000000;
    const std::string pieces = "\2" + number(16) + number(0) + number(text.size()) + "xx" +
                               number(main.size() * 2 | in_8_bits) + "xx";
    main.replace(length_of_text, 4, number(text.size()));
    main.replace(place_of_pieces, 8, number(table.size()) + number(pieces.size()));
    main += text;
    table += pieces;
    return *shr::write_compound(*root);
}

const std::string names = times(120'000, [](int i) { return " a" + std::to_string(i); });

const costly cases[]{
    {"pictures that tell of many pixels",
     [] { show(times(hundreds, [](int i) { return picture(empty_bitmap(i)); })); }},
    {"one picture with a thousand names",
     [] {
         reading how;
         how.file_beside = [](std::u16string_view) { return empty_bitmap(0); };
         show(times(thousand, [](int i) { return "<img src=" + std::to_string(i) + ">"; }), how);
     }},
    {"one picture in a thousand sizes",
     [] {
         const std::string file(view(tests::drawn_metafile(100, 400)));
         reading how;
         how.file_beside = [&](std::u16string_view) { return file; };
         show(times(thousand,
                    [](int i) { return "<img src=x width=" + std::to_string(i + 1) + " height=9>"; }),
              how);
     }},
    {"metafiles that are drawn for long",
     [] {
         show(times(hundreds, [](int i) {
             return picture(view(tests::drawn_metafile(50 + i % 50, 400 - i / 50)), "width=9 height=9");
         }));
     }},
    {"attributes behind what is no comment",
     [] {
         for (const std::string begin : {"<!-- x --!>", "<? x>", "<![CDATA[ x>", "<p < "})
             show(begin + "<p" + names + ">");
     }},
    {"paragraphs with attributes",
     [] {
         const std::string many =
             times(20, "<p" + times(9990, [](int i) { return " a" + std::to_string(i); }) + ">x");
         EXPECT_FALSE(read_html(many));
         EXPECT_LT(shr::mail::text_of_html(many).size(), 20u);
     }},
    {"an entity with attributes",
     [] {
         const std::string attributes =
             times(120'000, [](int i) { return " a" + std::to_string(i) + "=''"; });
         check("<!DOCTYPE x [<!ENTITY e \"<y" + attributes + "/>\">]><x>&e;</x>");
     }},
    {"attributes that a grammar gives",
     [] {
         check("<!DOCTYPE x [<!ATTLIST x " +
               times(9 * thousand, [](int i) { return "a" + std::to_string(i) + " CDATA 'x' "; }) + ">]><x>" +
               times(100 * thousand, "<x/>") + "</x>");
     }},
    {"an entity in attributes and texts",
     [] {
#ifndef __SANITIZE_ADDRESS__  // it would copy the text for each entity, and keep many of the copies
         check("<!DOCTYPE x [<!ENTITY e 'entity'>]><x>" + times(1000 * thousand, "&e;") + "</x>");
#endif
         check("<!DOCTYPE x [<!ENTITY e '" + times(100'000, "e") + "'>]><x>" +
               times(100 * thousand, "<y a='&e;'/>") + "</x>");
     }},
    {"grammars of what may be missing",
     [] {
         const auto name = [](int i) { return std::string("x") + std::to_string(i); };
         for (const int parts : {4000, 400})
             check(
                 "<!DOCTYPE r [<!ELEMENT r ANY>" +
                 times(thousand,
                       [&](int i) { return "<!ELEMENT " + name(i) + " (r?" + times(parts, ",r?") + ")>"; }) +
                 "]><r>" + times(thousand, [&](int i) { return "<" + name(i) + "/>"; }) + "</r>");
     }},
    {"choices of a grammar",
     [] {
         const std::string many = times(200 * thousand, [](int i) { return "a" + std::to_string(i) + "|"; });
         check("<!DOCTYPE r [<!ATTLIST r e (" + many + "z) 'z'>]><r/>");
         check("<!DOCTYPE r [<!ENTITY % p '&#60;!ATTLIST r e (" + many + "z) \"z\">'>%p;]><r/>");
         check("<!DOCTYPE r [<!ELEMENT r (" + many + "z)*>]><r>" + times(200 * thousand, "<z/>") + "</r>");
         check("<!DOCTYPE r [<!ENTITY % p '" + times(thousand, "<!ELEMENT b ANY>") + "'>" +
               times(100 * thousand, "%p;") + "]><r/>");
     }},
    {"types that a document declares itself",
     [] {
         const auto declared = [](int count, const std::string& kind) {
             return times(count, [&](int i) { return "a" + std::to_string(i) + kind; });
         };
         const std::string before[]{"", "<?xml version='1.0'?><!--> [ --> <?x <!DOCTYPE r>?>\n"},
             types[]{"'>' [<!ATTLIST r " + declared(3 * thousand, " ID #IMPLIED ") + ">]>",
                     "'a' [<!ATTLIST r a NOTATION (" + declared(400 * thousand, "|") + "z) #IMPLIED>]>"};
         for (const std::string& begin : before)
             for (const std::string& type : types) {
                 const std::string text = begin + "<!DOCTYPE r SYSTEM " + type + "<r/>";
                 for (const auto named : {shr::xml::type_name::refused, shr::xml::type_name::passed_over})
                     EXPECT_EQ(shr::xml::reader(text, named).next(), shr::xml::piece::mistake);
             }
         using enum shr::xml::validation;
         const auto mistake = [&](int attributes, const std::string& kind, int elements, auto scheme) {
             const std::string text = "<!DOCTYPE r [<!ELEMENT r (r*)><!ATTLIST r " +
                                      declared(attributes, kind) + ">]><r>" + times(elements, "<r/>") +
                                      "</r>";
             return shr::xml::check_text(win::from_utf8(text), {.scheme = scheme}).message;
         };
         EXPECT_EQ(mistake(10 * thousand, " ID #IMPLIED ", 0, never), u"");
         EXPECT_NE(mistake(10 * thousand, " ID #IMPLIED ", 0, always).find(u"ID"), std::u16string::npos);
         EXPECT_EQ(mistake(100, " CDATA #IMPLIED ", 100 * thousand, always), u"");
         EXPECT_NE(mistake(20 * thousand, " CDATA #IMPLIED ", 1200 * thousand, always), u"");
     }},
    {"cells that reach far down",
     [] { show("<table>" + times(4 * thousand, "<tr>" + times(5, "<td rowspan=60000>a")) + "</table>"); }},
    {"fields that never end",
     [] {
         EXPECT_EQ(tests::shown(read_document(document_of("seen\r"))->of(band::body)), "<11pt>seen");
         (void)read_document(document_of(times(400 * thousand,
                                               "\x13"
                                               "a")));
     }},
    {"long rows", [] { show("<table>" + times(10, "<tr>" + times(thousand, "<td>a")) + "</table>"); }},
    {"one cell with many paragraphs",
     [] { show("<table><tr><td>" + times(300 * thousand, "<p>a") + "</table>"); }},
    {"one paragraph on many pages", [] { show(times(2000 * thousand, "word ")); }},
    {"keys that must differ",
     [] {
         const auto keys = [](const std::string& more) {
             return check_with(
                 "<xs:element name='a'><xs:complexType><xs:sequence><xs:element name='b' "
                 "maxOccurs='unbounded'><xs:complexType><xs:attribute "
                 "name='i'/></xs:complexType></xs:element>"
                 "</xs:sequence></xs:complexType><xs:key name='k'><xs:selector xpath='.//b'/><xs:field "
                 "xpath='@i'/></xs:key></xs:element>",
                 times(300 * thousand, [](int i) { return "<b i='" + std::to_string(i) + "'/>"; }) + more);
         };
         EXPECT_EQ(keys("").message, u"");
         EXPECT_NE(keys("<b i='7'/>").message.find(u"Duplicate"), std::u16string::npos);
     }},
    {"schemas whose parts stand for others",
     [] {
         const auto type = [](const std::string& content) {
             return "<xs:element name='a'><xs:complexType><xs:sequence>" + content +
                    "</xs:sequence></xs:complexType></xs:element>";
         };
         const auto numbered = [](int i) { return std::to_string(i) + "'"; };
         const std::string groups = times(30, [&](int i) {
             const std::string before = "<xs:group ref='g" + numbered(i) + "/>";
             return "<xs:group name='g" + numbered(i + 1) + "><xs:sequence>" + before + before +
                    "</xs:sequence></xs:group>";
         });
         const std::string unions = times(30, [&](int i) {
             const std::string before = "t" + std::to_string(i);
             return "<xs:simpleType name='t" + numbered(i + 1) + "><xs:union memberTypes='" + before + " " +
                    before + "'/></xs:simpleType>";
         });
         const std::string heads = times(3 * thousand, [&](int i) {
             return "<xs:element name='s" + numbered(i) + " type='xs:string' substitutionGroup='h'/>";
         });
         const std::string schemas[] = {
             "<xs:group name='g0'><xs:sequence><xs:element name='b' "
             "minOccurs='0'/></xs:sequence></xs:group>" +
                 groups + type("<xs:group ref='g30'/>"),
             "<xs:simpleType name='t0'><xs:restriction base='xs:int'/></xs:simpleType>" + unions +
                 "<xs:element name='a' type='t30'/>",
             "<xs:element name='h' type='xs:string'/>" + heads +
                 type(times(30, "<xs:element ref='h' minOccurs='0'/>")),
             "<xs:element name='a'><xs:simpleType><xs:restriction base='xs:string'><xs:pattern value='" +
                 times(3 * thousand, "a?") + "'/></xs:restriction></xs:simpleType></xs:element>"};
         constexpr std::u16string_view refused = u"The grammar of an element is too long.";
         for (const std::string& each : schemas) {
             EXPECT_EQ(check_with(each, "").message, refused);
             EXPECT_EQ(check_with("&e;", "", "<!DOCTYPE x [<!ENTITY e \"" + each + "\">]>").message, refused);
         }
     }},
    {"namespaces",
     [] {
         const auto named = [](int count) {
             return times(count, [](int i) { return " xmlns:a" + std::to_string(i) + "='u'"; });
         };
         check("<x" + named(200 * thousand) + "/>");
         check("<x" + named(9 * thousand) + ">" + times(thousand * thousand, "<a8999:y/>") + "</x>");
     }},
    {"frames of a GIF",
     [] {
         using namespace std::string_literals;
         const std::string frame = "!\xF9\4\4\1\0\0\0,\0\0\0\0\1\0\1\0\0\2\2D\1\0"s;
         for (const std::string& between : {""s, "?"s}) {
             const std::string gif = "GIF89a\x88\x13\x88\x13\x80\0\0\0\0\0\xFF\xFF\xFF"s +
                                     times(100 * thousand, frame + between) + ";";
             (void)draw::read_picture(std::as_bytes(std::span(gif)));
         }
     }},
    {"texts in a PNG",
     [] {
         std::string file(view(draw::write_picture(draw::picture({8, 8}))));
         constexpr std::size_t behind_measures = 33;
         file.insert(behind_measures, times(400, png_part("zTXtkey" + std::string(2, '\0'), 7'900'000)));
         EXPECT_TRUE(draw::read_picture(std::as_bytes(std::span(file))));
     }},
    {"scans of a photograph",
     [] {
         const std::string photograph = flat_photograph(9000, "", 10 * thousand);
         (void)draw::read_picture(std::as_bytes(std::span(photograph)));
     }},
    {"a large photograph that was turned",
     [] {
         using namespace std::string_literals;
         const std::string turned = "\xFF\xE1\0\x22"s + "Exif\0\0MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0\6"s +
                                    std::string(6, '\0'),
                           comment = "\xFF\xFE\xFF\xFF" + std::string(0xFFFD, 'x');
         const std::string photograph = flat_photograph(11'500, turned + times(10, comment), 0);
         EXPECT_TRUE(draw::read_picture(std::as_bytes(std::span(photograph))));
     }},
    {"pictures that are too large together",
     [] {
         using namespace std::string_literals;
         const std::string side = big_endian(8000), png = "\x89PNG\r\n\x1A\n" +
                                                          png_part("IHDR" + side + side + "\1\0\0\0\0"s, 0) +
                                                          png_part("IDAT", 8000 * 1001) + png_part("IEND", 0);
         const win::opened_allowance opened(0);
         EXPECT_TRUE(draw::read_picture(std::as_bytes(std::span(png))));
         for (int i = 0; i < 2 * thousand; ++i) (void)draw::read_picture(std::as_bytes(std::span(png)));
     }},
    {"lines of an address card",
     [] {
         for (const std::string line : {"EMAIL:a\n", "EMAIL;QUOTED-PRINTABLE:=\n", " \n", "EMAIL\n", ":"}) {
             shr::mail::vcard card("BEGIN:VCARD\n" + times(300 * thousand, line) + "\nEND:VCARD\n");
             (void)card.addresses();
             card.set_name(u"Ada");
             (void)card.bytes();
         }
     }},
    {"packed zeros",
     [] {
         const std::string zeros(100'000'000, '\0');
         for (const auto kind : {shr::archive_kind::bzip2, shr::archive_kind::xz}) {
             std::string packed, bytes;
             ASSERT_EQ(shr::pack_bytes(zeros, packed, {kind}), shr::archive_failure::none);
             packed = times(40, packed);
             shr::archive_reader archive{std::string_view(packed)};
             EXPECT_EQ(shr::read_packed(archive, u"", bytes), shr::archive_failure::too_dense);
         }
     }},
    {"entries of an archive",
     [] {
         const std::string name(thousand * thousand, 'a');
         unpack(times(hundreds, [&](int i) { return long_named(std::to_string(i) + name); }));
         unpack(times(30 * thousand, long_named("same")));
     }},
    {"folders in folders",
     [] {
         unpack(times(thousand,
                      [](int i) { return long_named(std::to_string(i) + times(30 * thousand, "/a")); }));
         unpack(times(thousand,
                      [](int i) { return long_named(std::to_string(i) + times(2 * thousand, "/a")); }));
     }},
};

COSTLY_INPUTS(cases);

}  // namespace
