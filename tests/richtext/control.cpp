// Tests of the control, used by a user and by scripts.
#include <gtest/gtest.h>

#include <clocale>
#include <fstream>
#include <random>

#include "costly.h"
#include "folders.h"
#include "gui/accessible.h"
#include "gui/clipboard.h"
#include "gui/keysintexts.h"
#include "otherlocale.h"
#include "richtext.h"
#include "richtext/view/richcontrol.h"
#include "stories.h"
#include "win/utf8.h"

namespace {

using namespace rich_text;
using namespace tests;

using attribute = std::int32_t (*)(HWND, std::int32_t*, std::int32_t);

void set(HWND control, attribute which, std::int32_t value) {
    EXPECT_EQ(which(control, &value, mode::write), answer::done);
}
std::int32_t get(HWND control, attribute which) {
    std::int32_t value = -100;
    EXPECT_EQ(which(control, &value, mode::read), answer::done);
    return value;
}

struct written_text {
    explicit written_text(std::u16string_view begin, draw::size area = {400, 200}) : form({420, 240}) {
        control = form.add(control_kind, WS_BORDER, u"", draw::rectangle::at({10, 10}, area));
        SetFocus(control);
        SetWindowTextW(control, std::u16string(begin).c_str());
    }
    std::u16string rtf_of_selected() const {
        std::u16string text(static_cast<std::size_t>(RTC_CopyRTFLength(control, 1)) + 1, u'\0');
        RTC_CopyRTF(control, text.data(), 1, static_cast<std::int32_t>(text.size()));
        text.pop_back();
        return text;
    }
    std::string position() const {
        std::int32_t at[4]{};
        RTC_Position(control, &at[0], &at[1], &at[2], &at[3], 4);
        return std::to_string(at[0]) + "," + std::to_string(at[1]) + " " + std::to_string(at[2]) + "," +
               std::to_string(at[3]);
    }

    tests::form form;
    user by;
    HWND control;
};

TEST(RichControl, KeysDoWhatTheyDoInEdits) {
    press_keys(control_kind, 0, keys_in_texts);
    press_keys(control_kind, 0, keys_in_lines);
    press_keys(
        control_kind, 0,
        std::to_array<key_case>({{u"a|b", "Shift+Enter", u"a\n|b"}, {u"a|b", "Ctrl+Enter", u"a\r\n|b"}}));
}

TEST(RichControl, ADoubleClickMarksTheWordUnderThePointer) { mark_words(control_kind, 0); }

TEST(RichControl, AFontWithoutANameIsTheUsualOne) {
    written_text text(u"");
    RTC_PasteRTF(text.control, u"{\\rtf1{\\fonttbl{\\f0 ;}}\\f0 a}", bands::body, 1);
    letter_format format{.size = sizeof(letter_format)};
    SendMessageW(text.control, message::get_letter_format, 0, reinterpret_cast<LPARAM>(&format));
    EXPECT_EQ(std::u16string_view(format.face), u"Tahoma");
}

TEST(RichControl, KeysAndToolsChangeFormats) {
    written_text text(u"one two");
    set(text.control, RTC_Attr_ToolBar, 1);
    text.by.press("Ctrl+A Ctrl+B End");
    EXPECT_TRUE(RTC_GetTextBold(text.control));
    text.by.press("Ctrl+I");
    text.by.type(u" three");
    EXPECT_TRUE(RTC_GetTextItalic(text.control));
    text.by.press("Ctrl+Home Shift+Right");
    EXPECT_TRUE(RTC_GetTextBold(text.control));
    EXPECT_FALSE(RTC_GetTextItalic(text.control));
    const HWND tools = WindowFromPoint({20 + 10 + 10, 20 + 10 + 10});
    text.by.click({tools, {4 + 140 + 50 + 9 + 12, 16}});  // bold
    EXPECT_FALSE(RTC_GetTextBold(text.control));
    EXPECT_EQ(GetFocus(), text.control);
    text.by.then([&] { text.by.press("End Enter"); });
    text.by.click({tools, {4 + 140 + 20, 16}});
    letter_format format{.size = sizeof(letter_format)};
    SendMessageW(text.control, message::get_letter_format, 0, reinterpret_cast<LPARAM>(&format));
    EXPECT_EQ(format.height, 72 * 20);
    EXPECT_EQ(format.parts, 15U);
    text.by.press("Ctrl+Z Ctrl+Z");
    EXPECT_TRUE(RTC_GetTextBold(text.control));
}

TEST(RichControl, LettersOfAnotherFormatAreAStepOfTheirOwn) {
    written_text text(u"");
    text.by.type(u"one ");
    text.by.press("Ctrl+B");
    text.by.type(u"two");
    text.by.press("Ctrl+Z");
    EXPECT_EQ(text_of(text.control), u"one ");
    text.by.press("Ctrl+Y Ctrl+Z Ctrl+Z");
    EXPECT_EQ(text_of(text.control), u"");
}

TEST(RichControl, CtrlEnterBeginsAPage) {
    written_text text(u"one");
    text.by.press("End Ctrl+Enter A");
    EXPECT_EQ(text_of(text.control), u"one\r\na");
    EXPECT_EQ(RTC_PageCount(text.control), 2);
    EXPECT_EQ(RTC_SelectedPage(text.control), 2);
    text.by.press("Ctrl+Z Ctrl+Z");
    EXPECT_EQ(text_of(text.control), u"one");
}

TEST(RichControl, TheRulerMovesIndentsAndStops) {
    written_text text(u"one\ttwo");
    set(text.control, RTC_Attr_RulerBar, 1);
    const HWND ruler = WindowFromPoint({20 + 10 + 200, 20 + 10 + 10});
    constexpr int begin = 4, centimetre = 38;
    const auto indent = [&](std::int32_t which) { return RTC_GetParagraphSetting(text.control, which); };
    text.by.drag({ruler, {begin, 18}}, {ruler, {begin + centimetre, 18}});
    EXPECT_EQ(std::pair(indent(indent::left), indent(indent::first_line)), std::pair(1000, -1000));
    text.by.drag({ruler, {begin, 4}}, {ruler, {begin + 2 * centimetre, 4}});
    EXPECT_EQ(std::pair(indent(indent::left), indent(indent::first_line)), std::pair(1000, 1000));
    RTC_SetParagraphSetting(text.control, indent::left, 1270);
    text.by.click({ruler, {begin + centimetre + 13, 18}});
    EXPECT_EQ(indent(indent::left), 1270);

    const auto has_stop = [&] {
        text.by.press("Ctrl+A");
        return text.rtf_of_selected().find(u"\\tx") != std::u16string::npos;
    };
    text.by.click({ruler, {begin + 5 * centimetre, 19}});
    EXPECT_TRUE(has_stop());
    text.by.drag({ruler, {begin + 5 * centimetre, 12}}, {text.control, {100, 150}});
    EXPECT_FALSE(has_stop());
}

TEST(RichControl, PlacesCountFromOne) {
    written_text text(u"first\r\nsecond line\r\n\r\nlast");
    struct place_case {
        std::int32_t from_line, from_character, to_line, to_character;
        const char16_t* selected;
        const char* position;
    };
    for (const place_case& each : std::to_array<place_case>({
             {1, 2, 1, 4, u"irs", "1,2 1,4"},
             {1, 4, 1, 2, u"irs", "1,2 1,4"},
             {2, 8, 4, 2, u"line\r\n\r\nla", "2,8 4,2"},
             {4, 2, 2, 8, u"line\r\n\r\nla", "2,8 4,2"},
             {1, 1, 1, 6, u"first\r\n", "1,1 1,6"},
             {2, 1, 99, 99, u"second line\r\n\r\nlast", "2,1 4,4"},
             {2, 3, 0, 0, u"", "2,3 0,0"},
         })) {
        EXPECT_EQ(RTC_SelectText5(text.control, each.from_line, each.from_character, each.to_line,
                                  each.to_character),
                  answer::done);
        std::u16string selected(static_cast<std::size_t>(RTC_SelectedLength(text.control)) + 1, u'\0');
        RTC_SelectedText(text.control, selected.data(), static_cast<std::int32_t>(selected.size()));
        selected.pop_back();
        EXPECT_EQ(selected, each.selected);
        EXPECT_EQ(text.position(), each.position);
    }
    EXPECT_EQ(RTC_SelectText5(text.control, 1, 1, 0, 4), answer::failed);
    EXPECT_EQ(RTC_SelectText5(text.control, 0, 1, 1, 4), answer::failed);
    EXPECT_EQ(RTC_SetCursorPosition(text.control, 9, 1), answer::failed);
    EXPECT_EQ(RTC_SetCursorPosition(text.control, 3, 2), answer::done);
    EXPECT_EQ(RTC_SelectText(text.control, 4, 0), answer::done);
    EXPECT_EQ(text.position(), "2,3 2,6");
    EXPECT_EQ(get(text.control, RTC_Attr_SelectStart), 10);
    EXPECT_EQ(get(text.control, RTC_Attr_SelectLength), 4);
}

TEST(RichControl, InputFieldsTakeWhatIsTypedInThem) {
    written_text text(u"");
    std::string told;
    text.form.also = [&](HWND from, int code) {
        if (code != static_cast<int>(told::field_selected)) return;
        const auto* const field =
            reinterpret_cast<const told_name*>(SendMessageW(from, message::told_arguments, 0, 0));
        told += std::string(field->name, field->name + std::char_traits<char16_t>::length(field->name)) + " ";
    };
    const auto data = [&] {
        char16_t found[40];
        RTC_IFGetData(text.control, u"NAME", found, 40);
        return std::u16string(found);
    };
    text.by.type(u"Dear ");
    EXPECT_EQ(RTC_IFInsert(text.control, 36, u"name"), answer::done);
    RTC_IFChangeData(text.control, u"name", u"Ada\nLovelace");
    text.by.type(u", welcome");
    EXPECT_EQ(text_of(text.control), u"Dear Ada\nLovelace, welcome");
    EXPECT_EQ(data(), u"Ada\nLovelace");
    EXPECT_EQ(RTC_IFLocate(text.control, locations::first, nullptr), answer::done);
    text.by.type(u"Bob");
    EXPECT_EQ(data(), u"Bob");
    text.by.press("Backspace Backspace Backspace");
    text.by.type(u"Eve");
    EXPECT_EQ(data(), u"Eve");
    text.by.press("Home Right End");
    EXPECT_EQ(told, "") << "the caret was there already";
    text.by.press("Home Right Right Right Right Right Right");
    EXPECT_EQ(told, "name ");
    EXPECT_EQ(RTC_IFLocate(text.control, locations::next, u"other"), answer::failed);
    EXPECT_EQ(RTC_IFDeleteCurrent(text.control), answer::done);
    EXPECT_EQ(text_of(text.control), u"Dear , welcome");
}

TEST(RichControl, FormatsGoOverTheClipboard) {
    written_text text(u"one two");
    text.by.press("Ctrl+A Ctrl+B Ctrl+X");
    EXPECT_EQ(text_of(text.control), u"");
    const auto kinds = gui::kinds_on_clipboard();
    EXPECT_EQ(kinds.front(), "text/rtf");
    text.by.press("Ctrl+V Ctrl+V");
    EXPECT_EQ(text_of(text.control), u"one twoone two");
    text.by.press("Ctrl+A");
    EXPECT_TRUE(RTC_GetTextBold(text.control));
    const std::u16string rtf = text.rtf_of_selected();
    text.by.press("Ctrl+Z Ctrl+Z");
    EXPECT_EQ(text_of(text.control), u"");
    RTC_PasteRTF(text.control, rtf.c_str(), bands::body, 1);
    EXPECT_EQ(text_of(text.control), u"one twoone two");
    EXPECT_FALSE(RTC_UNDOCanUndo(text.control)) << "nobody brings back what a script has replaced";
}

TEST(RichControl, ScriptsPutParagraphsBehindEachOther) {
    written_text text(u"");
    const auto paste = [&](const char16_t* rtf) { RTC_PasteRTF(text.control, rtf, bands::body, 1); };
    paste(u"{\\rtf1 line 1\\par}");
    EXPECT_EQ(text_of(text.control), u"line 1");
    paste(u"{\\rtf1 line 2}");
    paste(u"{\\rtf1 , more}");
    EXPECT_EQ(text_of(text.control), u"line 1\r\nline 2, more");
    std::u16string kept;
    for (int day = 0; day < 3; ++day) {
        RTC_ClearAll(text.control);
        paste(kept.c_str());
        paste(u"{\\rtf1 day\\par}");
        paste(u"");
        kept.assign(5000, u'\0');
        SendMessageW(text.control, message::copy_document, kept.size(),
                     reinterpret_cast<LPARAM>(kept.data()));
    }
    EXPECT_EQ(text_of(text.control), u"day\r\nday\r\nday\r\n");
    RTC_ClearAll(text.control);
    paste(u"{\\rtf1 Dear Ada,\\par\\par}");
    paste(u"{\\rtf1 thank you}");
    EXPECT_EQ(text_of(text.control), u"Dear Ada,\r\n\r\nthank you");
    RTC_ClearAll(text.control);
    for (const char16_t* const note : {u"{\\rtf1 note 1\\par}", u"", u"{\\rtf1 }", u"{\\rtf1 note 4}"})
        paste(note);
    EXPECT_EQ(text_of(text.control), u"note 1\r\nnote 4");
    RTC_ClearAll(text.control);
    paste(u"{\\rtf1 a\\page\\page b}");
    EXPECT_EQ(RTC_PageCount(text.control), 3);
    for (const char16_t* const pages : {u"{\\rtf1 a\\page b}", u"{\\rtf1 a\\sect b}"}) {
        RTC_ClearAll(text.control);
        paste(pages);
        EXPECT_EQ(RTC_PageCount(text.control), 2);
        paste(pages);
        EXPECT_EQ(RTC_PageCount(text.control), 3);
    }
}

TEST(RichControl, WhatScriptsPutInStays) {
    written_text text(u"");
    RTC_PasteRTF(text.control, u"{\\rtf1 {\\field{\\*\\fldinst MERGEFIELD who}{\\fldrslt Ada}} !}",
                 bands::body, 1);
    for (const auto& change : std::to_array<std::function<std::int32_t()>>(
             {[&] { return RTC_IFChangeData(text.control, u"who", u"Bob"); },
              [&] { return RTC_IFInsert(text.control, 36, u"when"); },
              [&] {
                  RTC_IFLocate(text.control, locations::first, u"who");
                  return RTC_IFDeleteCurrent(text.control);
              }})) {
        text.by.press("Ctrl+End A");
        EXPECT_TRUE(RTC_UNDOCanUndo(text.control));
        EXPECT_EQ(change(), answer::done);
        EXPECT_FALSE(RTC_UNDOCanUndo(text.control));
    }
}

// If this setting stayed, the letterhead of the next document would be missing.
TEST(RichControl, EachDocumentSaysWhetherItsFirstPageDiffers) {
    written_text text(u"");
    const auto differs = [&] { return control_of(text.control)->edited().page().first_differs; };
    for (const auto& next : std::to_array<std::function<void()>>(
             {[&] { RTC_ClearAll(text.control); }, [&] { SetWindowTextW(text.control, u"{\\rtf1 b}"); }})) {
        RTC_ClearAll(text.control);
        RTC_PasteRTF(text.control, u"{\\rtf1\\titlepg a}", bands::body, 1);
        EXPECT_TRUE(differs());
        next();
        EXPECT_FALSE(differs());
    }
}
// A timer may run such scripts while the user is typing: caret and selection must stay.
TEST(RichControl, WhatScriptsDoLeavesCaretAndMarkingAlone) {
    const temporary_folder folder;
    const std::u16string file = (folder.path() / "a.rtf").u16string(),
                         page = (folder.path() / "a.pdf").u16string();
    const auto writes = [](attribute which, std::int32_t value) {
        return [which, value](HWND control) { set(control, which, value); };
    };
    const auto switches = [&](attribute which) {
        return [which](HWND control) {
            const std::int32_t old = get(control, which);
            set(control, which, !old);
            set(control, which, old);
        };
    };
    const auto copy = [](HWND control) { (void)RTC_CopyRTFLength(control, 1); };
    const struct {
        const char* name;
        std::function<void(HWND)> call;
    } methods[] = {
        {"ShowHeadFoot",
         [](HWND control) {
             for (const std::int16_t number : {bands::header, bands::footer})
                 RTC_ShowHeadFoot(control, 1, number);
             RTC_ShowHeadFoot(control, 0, 1);
         }},
        {"ShowHeadFoot, ReplaceText",
         [](HWND control) {
             RTC_ShowHeadFoot(control, 1, bands::header);
             RTC_SelectTextAll(control);
             RTC_ReplaceText(control, u"head");
             RTC_ShowHeadFoot(control, 0, 1);
         }},
        {"CopyRTF of a band",
         [&](HWND control) {
             SendMessageW(control, message::edit_footer, 0, 0);
             copy(control);
         }},
        {"Preview",
         [](HWND control) {
             RTC_Preview(control, 1);
             RTC_Preview(control, 0);
         }},
        {"InputFieldChangeData",
         [](HWND control) { RTC_IFChangeData(control, u"customer", u"Ada Lovelace"); }},
        {"InputFieldGetData", [](HWND control) { RTC_IFGetDataLength(control, u"customer"); }},
        {"Scroll", [](HWND control) { RTC_Scroll(control, 3); }},
        {"ScrollNextPage", [](HWND control) { RTC_ScrollNextPage(control); }},
        {"ScrollNextRow", [](HWND control) { RTC_ScrollNextRow(control); }},
        {"PageCount", [](HWND control) { RTC_PageCount(control); }},
        {"TextLine", [](HWND control) { RTC_TextLine(control, nullptr, 0); }},
        {"CopyRTF", copy},
        {"Copy", [](HWND control) { RTC_Copy(control); }},
        {"SaveDocument", [&](HWND control) { RTC_SaveDocument(control, file.c_str(), file_format::rtf); }},
        {"SaveDocument, pages",
         [&](HWND control) { RTC_SaveDocument(control, page.c_str(), file_format::pdf); }},
        {"SetAlignment", [](HWND control) { RTC_SetAlignment(control, alignments::center); }},
        {"SetSpacing", [](HWND control) { RTC_SetSpacing(control, 2); }},
        {"SetParagraphSetting", [](HWND control) { RTC_SetParagraphSetting(control, indent::left, 500); }},
        {"wordwrap", switches(RTC_Attr_WordWrap)},
        {"headerfooter", switches(RTC_Attr_HeaderFooter)},
        {"displayonly", switches(RTC_Attr_ReadOnly)},
        {"toolbar", switches(RTC_Attr_ToolBar)},
        {"inputfieldnamesvisible", switches(RTC_Attr_InputFieldNamesVisible)},
        {"paperorientation", switches(RTC_Attr_PaperOrientation)},
        {"paperwidth", writes(RTC_Attr_PaperWidth, 15000)},
        {"undodepth", writes(RTC_Attr_UndoDepth, 5)},
        {"modified", writes(RTC_Attr_Modified, 0)},
        {"its place and size", [](HWND control) { SendMessageW(control, message::lay_out, 0, 0); }}};
    // Returns the text that some keys lead to. `call` runs between them, or before all of them.
    const auto written = [](const std::function<void(HWND)>& call, const char* start, bool is_between) {
        written_text text(u"one two three\r\nfour");
        text.by.press("Ctrl+Home End");
        RTC_IFInsert(text.control, 36, u"customer");
        RTC_IFChangeData(text.control, u"customer", u"Ada");
        const auto step = [&](const char* keys) {
            if (is_between) call(text.control);
            text.by.press(keys);
        };
        text.by.press(start);
        if (!is_between) call(text.control);
        for (const char* keys :
             {"A", "B", "Ctrl+B", "C", "Shift+Left", "D", "Left", "E", "Shift+Left", "Ctrl+I", "Right", "F"})
            step(keys);
        return text_of(text.control) + u"\n" + win::from_utf8(control_of(text.control)->document_as_rtf());
    };
    for (const char* start : {"Ctrl+Home Right Right", "Ctrl+Home End"})  // one caret behind the field
        for (const auto& [name, call] : methods)
            EXPECT_EQ(written(call, start, true), written(call, start, false)) << name;
}

TEST(RichControl, OnlyTheTextGoesIntoAnotherBand) {
    written_text text(u"one two");
    RTC_SelectText5(text.control, 1, 5, 1, 7);
    RTC_PasteRTF(text.control, u"head", bands::header, 1);
    RTC_PasteRTF(text.control, u"er", bands::header, 1);
    RTC_ReplaceText(text.control, u"three");
    EXPECT_EQ(text_of(text.control), u"one three");
    const contents& all = control_of(text.control)->edited().all();
    EXPECT_EQ(rich_text::text_of(all.of(band::header), all_of(all.of(band::header))), u"header");
}

TEST(RichControl, ANewDocumentBeginsInItsBody) {
    written_text text(u"one two");
    RTC_ShowHeadFoot(text.control, 1, bands::header);
    RTC_ReplaceText(text.control, u"head");
    RTC_ClearAll(text.control);
    text.by.press("A");
    EXPECT_EQ(text_of(text.control), u"a");
}

TEST(RichControl, OnlyPeopleAreKeptFromWriting) {
    written_text text(u"one two");
    set(text.control, RTC_Attr_ReadOnly, 1);
    text.by.press("Ctrl+A Ctrl+X");
    EXPECT_EQ(text_of(text.control), u"one two");
    EXPECT_EQ(RTC_Cut(text.control), answer::done);
    EXPECT_EQ(text_of(text.control), u"");
    text.by.press("Ctrl+V");
    EXPECT_EQ(text_of(text.control), u"");
    EXPECT_EQ(RTC_Paste(text.control), answer::done);
    EXPECT_EQ(text_of(text.control), u"one two");
}

TEST(RichControl, CellsAreCopiedSideBySide) {
    written_text text(u"");
    RTC_PasteRTF(text.control,
                 u"{\\rtf1 Prices\\par\\trowd\\cellx2000\\cellx4000\\intbl Tea\\cell 1.20\\cell\\row\\trowd"
                 u"\\cellx2000\\cellx4000\\intbl Milk\\cell 0.80\\cell\\row\\pard end}",
                 bands::body, 1);
    text.by.press("Ctrl+A Ctrl+C");
    EXPECT_EQ(gui::text_on_clipboard(), u"Prices\r\nTea\t1.20\r\nMilk\t0.80\r\nend");
}

TEST(RichControl, UnfinishedTextIsShownButNotThere) {
    written_text text(u"ab");
    text.by.press("End");
    gui::memory_screen::get()->compose(u"ni");
    text.by.wait();
    EXPECT_EQ(text_of(text.control), u"ab");
    gui::memory_screen::get()->compose(u"");
    gui::memory_screen::get()->type(u"\u4F60");
    text.by.wait();
    EXPECT_EQ(text_of(text.control), u"ab\u4F60");
}

TEST(RichControl, ReadersHearParagraphs) {
    written_text text(u"one\r\ntwo three");
    text.by.press("Ctrl+End Shift+Left");
    const gui::accessible all = gui::ask_window(text.control);
    EXPECT_EQ(all.parts, 2);
    EXPECT_EQ(all.current, 2);
    EXPECT_FALSE(all.text);
    const gui::accessible second = gui::ask_window(text.control, 2);
    EXPECT_EQ(second.text, u"two three");
    EXPECT_EQ(std::pair(second.anchor, second.caret), std::pair(std::size_t{9}, std::size_t{8}));
    EXPECT_EQ(second.before, 5U);
}

std::u16string whole_document(HWND control) {
    std::u16string text(static_cast<std::size_t>(SendMessageW(control, message::document_length, 0, 0)),
                        u'\0');
    SendMessageW(control, message::copy_document, text.size() + 1, reinterpret_cast<LPARAM>(text.data()));
    return text;
}

TEST(RichControl, RandomWorkCanBeTakenBack) {
    constexpr const char* keys[]{"A",
                                 "B",
                                 "Enter",
                                 "Backspace",
                                 "Delete",
                                 "Ctrl+Backspace",
                                 "Left",
                                 "Right",
                                 "Up",
                                 "Down",
                                 "Home",
                                 "End",
                                 "Shift+Down",
                                 "Shift+Left",
                                 "Shift+End",
                                 "Ctrl+Shift+Up",
                                 "Ctrl+Shift+Home",
                                 "Ctrl+End",
                                 "Ctrl+B",
                                 "Ctrl+C",
                                 "Ctrl+X",
                                 "Ctrl+V",
                                 "Ctrl+Z",
                                 "Ctrl+Y"};
    const std::string name = test_data("/richtext/office.rtf");
    for (unsigned seed = 1; seed <= 20; ++seed) {
        written_text text(u"");
        ASSERT_EQ(RTC_InsertDocument(text.control, std::u16string(name.begin(), name.end()).c_str(), 1,
                                     file_format::rtf),
                  answer::done);
        const std::u16string begin = whole_document(text.control);
        std::mt19937 random(seed);
        RTC_SetCursorPosition(text.control, 1, 1 + static_cast<int>(random() % 20));
        std::string pressed;
        for (int count = 0; count < 60; ++count) {
            const char* const key = keys[random() % std::size(keys)];
            pressed += std::string(key) + " ";
            text.by.press(key);
            const std::string fault = fault_of(control_of(text.control)->edited().of(band::body));
            ASSERT_EQ(fault, "") << pressed;
        }
        while (RTC_UNDOCanUndo(text.control)) RTC_UNDOUndo(text.control, 0);
        ASSERT_EQ(whole_document(text.control), begin) << pressed;
    }
}

TEST(RichControl, DocumentsStandBehindEachOther) {
    const temporary_folder folder;
    const std::u16string name = (folder.path() / "terms.rtf").u16string();
    for (const auto& [rtf, shown] : {std::pair("{\\rtf1 Terms}", u"Terms\r\nTerms"),
                                     std::pair("{\\rtf1 Terms\\par}", u"Terms\r\nTerms\r\n")})
        for (const std::int16_t replaces_all : {0, 1}) {
            std::ofstream(folder.path() / "terms.rtf") << rtf;
            written_text text(u"");
            RTC_InsertDocument(text.control, name.c_str(), replaces_all, file_format::rtf);
            text.by.press("Ctrl+End");
            RTC_InsertDocument(text.control, name.c_str(), 0, file_format::rtf);
            EXPECT_EQ(text_of(text.control), shown) << rtf << replaces_all;
        }
}

TEST(RichControl, APdfIsNoText) {
    const temporary_folder folder;
    const std::u16string name = (folder.path() / "letter.pdf").u16string();
    std::ofstream(folder.path() / "letter.pdf") << "%PDF-1.4\n1 0 obj <</Type /Catalog>> endobj\n";
    written_text text(u"kept");
    for (const std::int32_t format :
         {file_format::ansi, file_format::rtf, file_format::html, file_format::doc})
        EXPECT_EQ(RTC_InsertDocument(text.control, name.c_str(), 1, format), answer::failed) << format;
    EXPECT_EQ(text_of(text.control), u"kept");
}

TEST(RichControl, AFileThatIsTooLargeIsNotRead) {
    const temporary_folder folder;
    const std::filesystem::path name = folder.path() / "large";
    write_file(name, "");
    std::filesystem::resize_file(name, std::uintmax_t{3} << 30);
    written_text text(u"kept");
    most_megabytes();
    const std::int64_t before = most_megabytes();
    EXPECT_EQ(RTC_InsertDocument(text.control, name.u16string().c_str(), 1, file_format::html),
              answer::failed);
    EXPECT_EQ(RTC_InsertPicture(text.control, name.u16string().c_str(), 100), answer::failed);
    EXPECT_LT(most_megabytes() - before, 100);
    EXPECT_EQ(text_of(text.control), u"kept");
}

// A script may end the control in every event.
TEST(RichControl, MayEndInEachEvent) {
    for (int wanted = 1;; ++wanted) {
        written_text text(u"one two");
        set(text.control, RTC_Attr_ToolBar, 1);
        set(text.control, RTC_Attr_PopMenu, 0);
        RTC_IFInsert(text.control, 36, u"name");
        int count = 0;
        text.form.also = [&](HWND from, int) {
            if (++count == wanted) DestroyWindow(from);
        };
        const auto live = [&](const auto& step) {
            if (IsWindow(text.control)) step();
        };
        live([&] { text.by.press("A Left Ctrl+B End"); });
        live([&] { text.by.double_click({text.control, {20, 50}}); });
        live([&] { text.by.drag({text.control, {20, 50}}, {text.control, {60, 50}}); });
        live([&] { text.by.right_click({text.control, {20, 50}}); });
        if (count < wanted) return;
        EXPECT_FALSE(IsWindow(text.control));
    }
}

TEST(RichControl, SpeaksTheLanguageOfTheDesktop) {
    const bool is_german = other_locale();
    if (is_german) std::setlocale(LC_ALL, "");
    written_text text(u"Dear");
    text.by.press("End");
    set(text.control, RTC_Attr_ToolBar, 1);
    set(text.control, RTC_Attr_StatusBar, 1);
    const auto name_at = [&](POINT place, int part) {
        ClientToScreen(text.control, &place);
        return gui::ask_window(WindowFromPoint(place), part).name;
    };
    RECT room{};
    GetClientRect(text.control, &room);
    EXPECT_EQ(name_at({5, room.bottom - 5}, OBJID_CLIENT),
              is_german ? u"Seite 1/1  1:5    " : u"Page 1 of 1  Line 1, column 5    ");
    EXPECT_EQ(name_at({5, 5}, 1), is_german ? u"Schrift" : u"Font");
    if (!is_german && std::filesystem::exists("/usr/share/locale/de/LC_MESSAGES/gtk30.mo"))
        start_again_with_made("de_DE");
}

// Writes a text with formats and a field, shows all bars, and selects something.
void write_letter(HWND text, user& by) {
    for (const attribute each : {RTC_Attr_ToolBar, RTC_Attr_RulerBar, RTC_Attr_StatusBar,
                                 RTC_Attr_InputFieldsVisible, RTC_Attr_HScrollBar})
        set(text, each, 1);
    by.press("Ctrl+B");
    by.type(u"Your order");
    by.press("Ctrl+B Enter");
    by.type(u"Dear ");
    EXPECT_EQ(RTC_IFInsert(text, 36, u"customer"), answer::done);
    by.type(u", we have sent what you have asked for, and hope that it arrives in the best of states.");
    by.press("Enter");
    EXPECT_EQ(RTC_IFChangeData(text, u"CUSTOMER", u"Ada Lovelace"), answer::done);
    RTC_SetAlignment(text, alignments::right);
    RTC_SetTextColor(text, 0x2020C0);
    by.type(u"Thank you");
    by.press("Ctrl+Shift+Left");
}

TEST(RichControl, Looks) {
    form form({640, 420});
    user user;
    const HWND text = form.add(control_kind, WS_BORDER, u"", {10, 10, 630, 410});
    SetFocus(text);
    write_letter(text, user);
    for (const auto& [name, change] : {std::pair<std::string, attribute>{"richtext", nullptr},
                                       {"richtext-papers", RTC_Attr_HeaderFooter}}) {
        if (change) set(text, change, 1);
        user.wait();
        expect_picture(form.picture(1), name);
        expect_picture(form.picture(1.5), name + "-fine");
    }
    RTC_Preview(text, 1);
    expect_picture(form.picture(1), "richtext-preview");
}

}  // namespace
