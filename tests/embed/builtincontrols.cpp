/*
 * Makes the controls that are built into the program by name or class id, sets their properties
 * and looks at what they paint. Since a control is painted onto a plain green ground, a single
 * pixel tells whether it drew there and what. What a control holds goes to a second one through
 * state() and set_state(), as in a saved form. Bad input is tried as well: files that can't be
 * opened, a page that needs too much memory, and damaged ink.
 */
#include <gtest/gtest.h>

#include "../folders.h"
#include "embed/builtincontrols.h"
#include "embed/controlobject.h"
#include "embed/records.h"
#include "shr/archive.h"
#include "win/utf8.h"

namespace {

using namespace embed;

// The ground has a colour that neither page has, so a green pixel means that nothing was drawn
// there.
constexpr draw::colour red{255, 0, 0}, blue{0, 0, 255}, ground{0, 255, 0};

// Goes from the name to the class id and from there to the registry folder of the class. An
// unknown name gives null.
std::unique_ptr<control_object> made(const std::u16string& name) {
    const auto id = control_named(name);
    return id ? control_in(folder_of_control(*id)) : nullptr;
}

// The cast is to a reference, so a control of another kind throws std::bad_cast and doesn't give
// null.
control_base& base(const control_object& of) { return dynamic_cast<control_base&>(of.control()); }

draw::picture shown(control_object& control, draw::size area = {100, 100}) {
    draw::picture seen(area);
    draw::painter on(seen);
    gui::look look;
    look.background = ground;
    control.paint(on, {0, 0, area.width, area.height}, look, {});
    return seen;
}

// Reads a property through Invoke, as a script would, and converts the value to text, so that page
// number 2 can be compared with "2".
std::u16string text(control_base& control, DISPID member) {
    DISPPARAMS none{};
    com::variant value;
    EXPECT_EQ(control.Invoke(member, GUID_NULL, 0, DISPATCH_PROPERTYGET, &none, &value, nullptr, nullptr),
              S_OK);
    EXPECT_EQ(value.change_type(VT_BSTR), S_OK);
    return std::u16string(com::view(value.bstrVal));
}

// The document has two pages of 200 by 100 points: the first one is red, the second one blue.
TEST(BuiltInControls, ShowPagesOfXpsDocuments) {
    enum : DISPID { source = 1, page };
    // Written in small letters here and in capitals further down: case doesn't matter in these
    // names.
    const auto object = made(u"orvant.xpsdocument");
    ASSERT_TRUE(object);
    control_base& control = base(*object);
    EXPECT_EQ(shown(*object).at({50, 50}), ground);
    const std::u16string file = win::from_utf8(test_data("/documents/twopages.xps"));
    EXPECT_EQ(control.set(source, com::variant(file)), S_OK);
    EXPECT_EQ(shown(*object).at({50, 50}), red);
    // The page keeps its shape: 200 by 100 shrinks to 100 by 50 and, centred, covers rows 25 to
    // 74. Row 10 stays free; a stretched page would cover it.
    EXPECT_EQ(shown(*object).at({50, 10}), ground);
    // At full size the page fills columns 100 to 299 of 400, so column 110 is close to its left
    // edge.
    EXPECT_EQ(shown(*object, {400, 100}).at({110, 50}), red);
    // A number beyond the end is no error; it becomes the last page, 2.
    EXPECT_EQ(control.set(page, com::variant(7)), S_OK);
    EXPECT_EQ(text(control, page), u"2");
    EXPECT_EQ(shown(*object).at({50, 50}), blue);

    const auto again = made(u"Orvant.XPSDocument");
    // The state carries both the file and the page, so the copy shows the blue page without being
    // told.
    ASSERT_TRUE(again->control().set_state(control.state()));
    EXPECT_EQ(shown(*again).at({50, 50}), blue);

    for (const std::string other : {"/documents/missing.xps", "/dates.txt", "/documents"}) {
        const std::u16string name = win::from_utf8(test_data(other));
        EXPECT_EQ(control.set(source, com::variant(name)), MK_E_CANTOPENFILE) << other;
        EXPECT_EQ(shown(*object).at({50, 50}), ground) << other;
        // The name stays although the file can't be opened, while the picture of the former
        // document goes away.
        EXPECT_EQ(text(control, source), name);
    }
    // An empty name takes the document away and isn't a failure to open one.
    EXPECT_EQ(control.set(source, com::variant(u"")), S_OK);
}

// The page has 1,000 canvases inside each other. Each would take the memory of a whole page.
TEST(BuiltInControls, LeaveOutPagesThatTakeAllMemory) {
    std::vector<std::u16string> names;
    std::vector<std::string> bytes;
    {
        shr::archive_reader good(win::from_utf8(test_data("/documents/twopages.xps")));
        // An entry is taken with one read, so a part of the document must fit into these 10,000
        // bytes.
        std::string room(10'000, '\0');
        while (const auto entry = good.next()) {
            names.push_back(entry->name);
            bytes.push_back(room.substr(0, static_cast<std::size_t>(good.read(room))));
        }
    }
    for (std::size_t i = 0; i < names.size(); ++i) {
        // Only the first page is changed; the second one must still be shown afterwards.
        if (!names[i].ends_with(u"1.fpage")) continue;
        std::string begin, end;
        // The opacity is what makes a canvas costly: its contents have to be drawn apart before
        // they can be blended with what lies below.
        for (int depth = 0; depth < 1000; ++depth) begin += "<Canvas Opacity='0.5'>", end += "</Canvas>";
        // The new canvases open before the first existing one and close at the end of the page, so
        // they enclose all that is drawn from there. If the text weren't found, insert() would
        // throw at npos.
        bytes[i].insert(bytes[i].find("<Canvas"), begin);
        bytes[i].insert(bytes[i].find("</FixedPage>"), end);
    }
    std::vector<shr::packed_part> parts;
    // A part is given as a span over one string in `bytes`, so `bytes` stays untouched until
    // pack_parts() is done.
    for (std::size_t i = 0; i < names.size(); ++i) parts.push_back({names[i], std::span(&bytes[i], 1)});
    std::string made_document;
    ASSERT_EQ(shr::pack_parts(parts, made_document), shr::archive_failure::none);
    const temporary_folder folder;
    write_file(folder.path() / "deep.xps", made_document);

    const auto object = made(u"Orvant.XPSDocument");
    // Opening succeeds, as the trouble is confined to one page and shows only when that is
    // painted.
    EXPECT_EQ(base(*object).set(1, com::variant((folder.path() / "deep.xps").u16string())), S_OK);
    EXPECT_NE(shown(*object, {2000, 1000}).at({1000, 500}), red);
    EXPECT_EQ(base(*object).set(2, com::variant(2)), S_OK);
    EXPECT_EQ(shown(*object).at({50, 50}), blue);
}

// Forms from other programs name the ink control by this class id.
TEST(BuiltInControls, TakeInk) {
    enum : DISPID { ink = 1, picture, takes_pen, mode };
    const CLSID id{0x04A1E553, 0xFE36, 0x4FDE, {0x86, 0x5E, 0x34, 0x41, 0x94, 0xE6, 0x94, 0x24}};
    ASSERT_TRUE(is_control(*folder_of_control(id)));
    const auto object = control_in(folder_of_control(id));
    ASSERT_TRUE(object);
    control_base& control = base(*object);
    // Draws a line from (20, 50) to (80, 50) with the mouse. It passes (50, 50), the pixel that
    // is_drawn looks at.
    const auto stroke = [&] {
        LRESULT answer = 0;
        // Mouse messages carry y in the upper 16 bits and x in the lower: (20, 50) is 50 * 65536 +
        // 20 = 3276820.
        const auto at = [](int x, int y) { return static_cast<LPARAM>(y << 16 | x); };
        control.take({nullptr, WM_LBUTTONDOWN, 0, at(20, 50)}, answer);
        control.take({nullptr, WM_MOUSEMOVE, 0, at(50, 50)}, answer);
        control.take({nullptr, WM_LBUTTONUP, 0, at(80, 50)}, answer);
        // No window is behind these messages, so the loss of the mouse that follows the release of
        // the button is sent by hand.
        control.take({nullptr, WM_CAPTURECHANGED, 0, 0}, answer);
    };
    const auto is_drawn = [](control_object& on) { return shown(on).at({50, 50}) != ground; };
    // While the pen is off, the same stroke must leave no trace.
    EXPECT_EQ(control.set(takes_pen, com::variant(false)), S_OK);
    stroke();
    EXPECT_FALSE(is_drawn(*object));
    EXPECT_EQ(control.set(takes_pen, com::variant(true)), S_OK);
    stroke();
    EXPECT_TRUE(is_drawn(*object));

    const auto again = control_in(folder_of_control(id));
    ASSERT_TRUE(again->control().set_state(control.state()));
    EXPECT_TRUE(is_drawn(*again));
    // Damaged ink is refused, or the next save would write an empty sheet over it.
    std::string damaged;
    // Builds a state by hand: the number of the property and then its value, here a tag that
    // breaks off.
    put_number(damaged, ink);
    put_wide_text(damaged, u"<ink");
    EXPECT_FALSE(again->control().set_state(damaged));
    // The refused text must not clear the sheet either; the stroke is still there.
    EXPECT_EQ(control.set(ink, com::variant(u"no ink")), E_INVALIDARG);
    EXPECT_TRUE(is_drawn(*object));
    // In this mode a stroke along the same path erases the ink it meets.
    EXPECT_EQ(control.set(mode, com::variant(1)), S_OK);
    stroke();
    EXPECT_FALSE(is_drawn(*object));
    // A sheet without strokes gives an empty text.
    EXPECT_EQ(text(control, ink), u"");
}

}  // namespace
