// Tables for native code about windows and controls, made from the texts that declare their classes.
#include "app/records/classtables.h"

#include <gtest/gtest.h>

#include "gui/controls/combobox/combobox.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/listview/listview.h"
#include "gui/controls/ranges.h"
#include "gui/numbers.h"
#include "menus/shortcuts.h"
#include "objmgr/systemevents.h"
#include "systemtypes.h"
#include "win/message.h"
#include "win/window.h"

namespace {

using namespace system_type;

TEST(ClassTables, FindAttributesByName) {
    // Some numbers come from another class's constants: the text of editmask sits where
    // multilineedit has its own, and the width of commandbutton where dragobject has it.
    const struct {
        std::uint16_t class_id;
        attribute name;
        std::uint8_t field;
    } cases[] = {{commandbutton::id, attribute::text, commandbutton::field::text},
                 {editmask::id, attribute::text, multilineedit::field::text},
                 {window::id, attribute::width, window::field::width},
                 {commandbutton::id, attribute::width, dragobject::field::width},
                 {picture::id, attribute::text, no_field},
                 {application::id, attribute::toolbartips, application::field::toolbartips}};
    for (const auto& each : cases) {
        const visible_class* found = find_visible_class(each.class_id);
        ASSERT_TRUE(found) << each.class_id;
        EXPECT_EQ(found->field_of(each.name), each.field) << each.class_id;
        // no_field is no valid index into the attributes, so the way back from number to name is
        // tried for real fields only.
        if (each.field != no_field) {
            EXPECT_EQ(found->attributes[each.field], each.name);
        }
    }
    // The lookup gives null for a class that isn't visible, so a caller has to test the result
    // before using it.
    EXPECT_FALSE(find_visible_class(transaction::id));
}

TEST(ClassTables, TurnFieldsIntoStyles) {
    // A flag counts as set for 1 and for -1 alike. hideselection works in reverse: 0 adds
    // ES_NOHIDESEL and 1 adds nothing. Alignment picks by value, and 7 matches none, so no bits
    // are added. A thumblength of 20 turns TBS_FIXEDLENGTH on, but the length itself isn't in the
    // style.
    const struct {
        std::uint16_t class_id;
        attribute name;
        int value;
        std::uint32_t bits;
    } cases[] = {{multilineedit::id, attribute::vscrollbar, 1, WS_VSCROLL},
                 {multilineedit::id, attribute::vscrollbar, -1, WS_VSCROLL},
                 {multilineedit::id, attribute::hideselection, 0, ES_NOHIDESEL},
                 {multilineedit::id, attribute::hideselection, 1, 0},
                 {multilineedit::id, attribute::alignment, 2, ES_RIGHT},
                 {multilineedit::id, attribute::alignment, 7, 0},
                 {editmask::id, attribute::alignment, 1, ES_CENTER},
                 {htrackbar::id, attribute::thumblength, 20, TBS_FIXEDLENGTH},
                 {commandbutton::id, attribute::enabled, 0, WS_DISABLED}};
    for (const auto& each : cases) {
        const visible_class& its_class = *find_visible_class(each.class_id);
        // Rules are keyed by field number and not by attribute, so the name first goes through
        // field_of of the same class.
        const auto rule =
            std::ranges::find(its_class.styles, its_class.field_of(each.name), &style_rule::field);
        ASSERT_NE(rule, its_class.styles.end());
        EXPECT_EQ(rule->bits_for(each.value), each.bits) << each.class_id << " " << each.value;
    }
}

TEST(ClassTables, FindEventsOfMessagesAndCodes) {
    // Codes and messages of a control are looked up in its kind, messages of windows in general by
    // the free function below. Codes are signed, as CBN_ERRSPACE is -1. What has no event gives
    // no_event, as 999 and WM_CREATE do.
    const control_kind& dropdown = *find_visible_class(dropdownpicturelistbox::id)->kind;
    EXPECT_EQ(dropdown.event_of_code(CBN_SELCHANGE), ovm_cbnselchange);
    EXPECT_EQ(dropdown.event_of_code(-1), ovm_cbnerrspace);
    EXPECT_EQ(dropdown.event_of_code(999), no_event);
    EXPECT_EQ(dropdown.event_of_message(0x403), ovm_cbaddstring);
    const control_kind& list = *find_visible_class(listview::id)->kind;
    EXPECT_EQ(list.event_of_code(LVN_ITEMCHANGED), ovm_lvnitemchanged);
    EXPECT_EQ(list.got_focus, control_kind::no_code) << "list views tell it themselves";
    EXPECT_EQ(event_of_message(WM_SIZE), ovm_size);
    EXPECT_EQ(event_of_message(WM_CREATE), no_event);
    EXPECT_EQ(event_of_message(WM_USER), ovm_custom01);
    EXPECT_EQ(event_by_value(trigevent::item::eventclicked), std::u16string_view(u"clicked"));
    EXPECT_FALSE(event_by_value(0));
}

// The codes of the events dragenter, dragwithin, dragleave and dragdrop.
TEST(ClassTables, TellTheCodesOfDragging) {
    // In the rows other than olecontrol the codes rise in the order drop, enter, leave, within:
    // 18, 19, 20, 21 for commandbutton. For olecontrol they rise as listed, 32 to 35, so one base
    // number with fixed offsets can't serve both.
    const struct {
        std::uint16_t class_id;
        std::array<std::int32_t, 4> codes;
    } cases[] = {{commandbutton::id, {19, 21, 20, 18}},
                 {dropdownlistbox::id, {21, 23, 22, 20}},
                 {singlelineedit::id, {0x060E, 0x0610, 0x060F, 0x060D}},
                 {listbox::id, {17, 19, 18, 16}},
                 {hscrollbar::id, {22, 24, 23, 21}},
                 {userobject::id, {26, 28, 27, 25}},
                 {gridlet::id, {0x0A01, 0x0A03, 0x0A02, 0x0A00}},
                 {olecontrol::id, {32, 33, 34, 35}},
                 {groupbox::id, {91, 93, 92, 90}},
                 {treeview::id, {91, 93, 92, 90}},
                 {ribbonbar::id, {19, 21, 20, 18}}};
    for (const auto& each : cases) {
        const control_kind& kind = *find_visible_class(each.class_id)->kind;
        // The outer parentheses keep the commas in the braces from splitting the macro's
        // arguments. The element type is deduced from the members, which must be std::int32_t for
        // the comparison to compile.
        EXPECT_EQ((std::array{kind.drag_enter, kind.drag_within, kind.drag_leave, kind.drag_drop}),
                  each.codes)
            << each.class_id;
    }
}

TEST(ClassTables, TellWhereArgumentsComeFrom) {
    const auto size = arguments_of_event(ovm_size);
    // Asserted before the indexing below, which would read past the end of a shorter list.
    ASSERT_EQ(size.size(), 3u);
    EXPECT_EQ(size[0].source, argument_source::w);
    EXPECT_EQ(size[2].source, argument_source::y_l);
    EXPECT_EQ(size[2].name, std::u16string_view(u"newheight"));
    EXPECT_TRUE(arguments_of_event(no_event).empty());
}

TEST(Shortcuts, AreReadAsPeopleWriteThem) {
    using namespace shortcut_flag;
    // The result joins modifier flags with a virtual-key code, and 0 means that the text is no
    // shortcut. Letters count as upper case. F1 is 0x70, so F5 is 0x70 + 4 = 0x74 and F12 is 0x7B.
    // A modifier alone gives 0, and so does a second letter, while enter after ctrl+a changes
    // nothing.
    const std::pair<const char16_t*, std::uint32_t> cases[] = {{u"Ctrl+S", ctrl | 'S'},
                                                               {u"ctrl+shift+F5", ctrl | shift | 0x74},
                                                               {u"alt+x", alt | 'X'},
                                                               {u"Del", 0x2E},
                                                               {u"F12", 0x7B},
                                                               {u"F13", 0},
                                                               {u"F0", 0},
                                                               {u"F1x", 0},
                                                               {u"ctrl+a+b", 0},
                                                               {u"ctrl", 0},
                                                               {u"", 0},
                                                               {u"ctrl+a+enter", ctrl | 'A'}};
    for (const auto& [text, keys] : cases)
        EXPECT_EQ(FN_ShortcutFromText(text), keys) << testing::PrintToString(std::u16string_view(text));
    EXPECT_EQ(FN_ShortcutFromText(nullptr), 0u);
}

}  // namespace
