// Small things from outside that cost much, a thousand times: whoever reads them is done in time, and needs
// no more memory than there is.
#include <gtest/gtest.h>

#include <chrono>
#include <functional>

#include "draw/painter.h"
#include "folders.h"
#include "metafile.h"
#include "richtext/formats/formats.h"
#include "richtext/layout/layout.h"
#include "shr/archive.h"
#include "shr/base64.h"
#include "shr/compound.h"
#include "shr/xml.h"
#include "stories.h"
#include "win/utf8.h"

namespace {

using namespace rich_text;

constexpr int thousand = 1000, hundreds = 300;

std::string times(int count, const std::function<std::string(int)>& make) {
    std::string all;
    for (int i = 0; i < count; ++i) all += make(i);
    return all;
}
std::string times(int count, std::string_view text) {
    return times(count, [&](int) { return std::string(text); });
}

std::string_view view(const std::vector<std::byte>& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// A bitmap that tells of 11 million pixels, and has none.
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

// As it is read and printed.
void show(std::string_view html, const reading& how = {}) {
    const auto read = read_html(html, how);
    if (!read) return;
    const layout all(*read);
    draw::picture paper({400, 600});
    draw::painter on(paper);
    const auto units = on.scale(48.0 / units_per_inch, 48.0 / units_per_inch);
    for (std::size_t page = 0; page < all.pages(); ++page) all.paint_page(on, page, {});
}

void check(const std::string& xml) { (void)shr::xml::check_text(win::from_utf8(xml), {}); }

// Old tars hold a long name as a file before the one that has it.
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
    // The library compares whole paths.
    EXPECT_EQ(std::system(("rm -rf '" + out.string() + "'").c_str()), 0);
}

// An old office document whose text is this, in 8 bits.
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

// Of this process, since its beginning or since the last call.
std::int64_t most_megabytes() {
    const std::string told = read_file("/proc/self/status");
    const std::int64_t kilobytes = std::atoll(told.c_str() + told.find("VmHWM:") + 6);
    write_file("/proc/self/clear_refs", "5");
    return kilobytes / 1024;
}

const std::string names = times(120'000, [](int i) { return " a" + std::to_string(i); });

struct costly {
    const char* name;
    std::function<void()> read;
};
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
    {"an entity with attributes",
     [] {
         const std::string attributes =
             times(120'000, [](int i) { return " a" + std::to_string(i) + "=''"; });
         check("<!DOCTYPE x [<!ENTITY e \"<y" + attributes + "/>\">]><x>&e;</x>");
     }},
    {"an entity in attributes",
     [] {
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
    {"folders in folders",
     [] {
         unpack(times(thousand,
                      [](int i) { return long_named(std::to_string(i) + times(30 * thousand, "/a")); }));
         unpack(times(thousand,
                      [](int i) { return long_named(std::to_string(i) + times(2 * thousand, "/a")); }));
     }},
};

class Allowance : public testing::TestWithParam<costly> {};

TEST_P(Allowance, EndsInTime) {
    most_megabytes();
    const std::int64_t before = most_megabytes();  // a sanitizer keeps what others have given back
    const auto begin = std::chrono::steady_clock::now();
    GetParam().read();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - begin;
    EXPECT_LT(time.count(), 120);
    EXPECT_LT(most_megabytes() - before, 1500);
}

INSTANTIATE_TEST_SUITE_P(, Allowance, testing::ValuesIn(cases), [](const auto& each) {
    std::string name = each.param.name;
    std::ranges::replace(name, ' ', '_');
    return name;
});

}  // namespace
