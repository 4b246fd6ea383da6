// What the rich-text library is asked for, by one that writes it down.
global type richtext from nonvisualobject
    letter open_letter
    richtextedit text
end type

type prototypes
    subroutine install () library "richtexttest.dll"
    subroutine install_empty () library "richtexttest.dll"
    subroutine release () library "richtexttest.dll"
    subroutine leave () library "richtexttest.dll"
    subroutine answer (string name, string what) library "richtexttest.dll"
    function string asked () library "richtexttest.dll"
    function long tell (long code, string name, long first, long second) library "richtexttest.dll"
end prototypes

public subroutine test_a_window_opens ()
    install()
    Open(open_letter)                        // => 1
    text = open_letter.text
    asked()                                  // => Attr_BackColor 1073741824 1;Attr_PaperWidth 21000 1
end subroutine

public subroutine test_attributes ()
    text.hscrollbar = true
    asked()                                  // => Attr_HScrollBar 1 1
    answer("Attr_HScrollBar", "1")
    text.hscrollbar                          // => boolean true
    asked()                                  // => Attr_HScrollBar 0 0
    text.leftmargin                          // => long 0
    asked()                                  // => Attr_Margin 0 2 0
    text.topmargin = 2500
    asked()                                  // => Attr_Margin 2500 3 1
    text.displayonly = true
    asked()                                  // => Attr_ReadOnly 1 1
    answer("Attr_SelectStart", "70000")
    text.selectstartpos                      // => long 70000
    text.paperorientation = 1
    asked()                                  // => Attr_SelectStart 0 0;Attr_PaperOrientation 1 1
    text.documentname = "Note"
    asked()                                  // => Attr_DocumentName 1 0 Note
    answer("Attr_DocumentName", "Other")
    text.documentname                        // => string Other
    asked()                                  // => Attr_DocumentName 0 256
    text.returnsvisible = true
    text.returnsvisible                      // => boolean false
    asked()                                  // => ""
end subroutine

public subroutine test_attributes_before_there_is_a_window ()
    letter later = create letter
    later.text.leftmargin = 30000
    later.text.paperwidth = 14800
    later.text.statusbar = true
    later.text.documentname = "Early"
    later.text.leftmargin                    // => 0
    later.text.documentname                  // => ""
    later.text.kept_leftmargin               // => 30000
    later.text.kept_paperwidth               // => 14800
    later.text.kept_documentname             // => Early
    asked()                                  // => ""
    later.text.linecount()                   // => long -1
    later.text.selectedtext()                // => ""
    later.text.inputfieldlocate(firstfield)  // => ""
    asked()                                  // => ""
end subroutine

public subroutine test_codes ()
    text.setalignment(center)                // => integer 7
    text.setalignment(justify)               // => integer 7
    asked()                                  // => SetAlignment 2;SetAlignment 3
    answer("GetAlignment", "2")
    text.getalignment() = center             // => true
    answer("GetAlignment", "1")
    text.getalignment() = right              // => true
    text.setspacing(doublespacing)           // => 7
    answer("GetSpacing", "1")
    text.getspacing() = onehalfspacing       // => true
    asked()                                  // => GetAlignment;GetAlignment;SetSpacing 2;GetSpacing
    text.getparagraphsetting(firstindent)    // => long 7
    text.setparagraphsetting(rightindent, 500)   // => integer 7
    asked()                                  // => GetParagraphSetting 3;SetParagraphSetting 1 500
    text.gettextstyle(strikeout)             // => boolean true
    text.settextstyle(true, false, false, true, false, true)   // => integer 7
    asked()                                  // => GetTextStrikeOut;SetTextStyle 1 0 0 1 0 1
    text.inputfieldlocate(lastfield)         // => ""
    asked()                                  // => IFLocate 4 null;IFGetCurrentNameLength;IFGetCurrentName 8
    answer("IFLocate", "-1")
    text.inputfieldlocate(priorfield, "town")    // => ""
    asked()                                  // => IFLocate 2 town
end subroutine

public subroutine test_search_and_editing ()
    text.find("it", false, true, false, true)    // => integer 7
    text.findnext()                          // => 7
    text.replacetext("that")                 // => 7
    asked()                                  // => Find it 0 1 0 1;FindNext;ReplaceText that
    text.clear()                             // => long 7
    text.clear(true)                         // => long 7
    text.undo()                              // => 7
    text.canundo()                           // => true
    asked()                                  // => Clear 0;Clear 1;UNDOUndo 0;UNDOCanUndo
    text.showheadfoot(true)                  // => 7
    text.showheadfoot(false, 2)              // => 7
    text.scroll(-3)                          // => 7
    text.settextcolor(255)                   // => 7
    asked()                                  // => ShowHeadFoot 1 1;ShowHeadFoot 0 2;Scroll -3;SetTextColor 255
end subroutine

public subroutine test_numbers_and_texts ()
    answer("LineLength", "5")
    answer("TextLine", "A line that is longer")
    text.textline()                          // => string A lin
    asked()                                  // => LineLength;TextLine 6
    answer("SelectedStart", "40000")
    text.selectedstart()                     // => integer -1
    answer("LineLength", "32767")
    text.linelength()                        // => integer 32767
    answer("LineCount", "100000")
    text.linecount()                         // => long 100000
    asked()                                  // => SelectedStart;LineLength;LineCount
end subroutine

public subroutine test_places ()
    long line, character, to_line = 50, to_character
    answer("Position", "10")
    answer("3117", "2")
    text.position(line, character) = footerband    // => true
    line * 100 + character                   // => 1011
    text.position(line, character, to_line, to_character) = footerband  // => true
    to_line * 100 + to_character             // => 1213
    asked()                                  // => Position 0 0 0 0 2;3117;Position 0 0 0 0 4;3117

    answer("3170", "2")
    text.selecttext(1, 2, 3, 4, headerband)  // => long 7
    asked()                                  // => 3057;3170;SelectText5 1 2 3 4

    answer("3170", "0")
    answer("LineCount", "9")
    text.selecttext(3, 5, 3, 2)              // => 7
    asked()                                  // => 3170;LineCount;SetCursorPosition 2 3;SelectText 4 0
    text.selecttext(4, 1, 2, 6)              // => 7
    asked()                                  // => 3170;LineCount;SetCursorPosition 6 2;SelectText 1 2
    text.selecttext(4, 1, 20, 6)             // => 7
    asked()                                  // => 3170;LineCount;SetCursorPosition 1 4;SelectText 6 5
    text.selecttext(1, 1, 0, 0)              // => 7
    asked()                                  // => 3170;LineCount;SetCursorPosition 1 1
    text.selecttext(1, 1, 0, 4)              // => -1
    text.selecttext(1, 1, 4, 0)              // => -1
    text.selecttext(0, 1, 4, 1)              // => -1
    asked()                                  // => 3170;LineCount;3170;LineCount;3170;LineCount
    text.selecttextall(bodyband)             // => 7
    asked()                                  // => 3059;SelectTextAll
end subroutine

public subroutine test_rtf ()
    answer("CopyRTFLength", "4")
    answer("CopyRTF", "{rtf}")
    text.copyrtf()                           // => string {rtf
    asked()                                  // => CopyRTFLength 1;CopyRTF 1 5
    answer("3129", "30")
    answer("3131", "40")
    text.copyrtf(true, headerband)           // => {rtf
    asked()                                  // => 3129;3131;3057;3130 30;3132 40;CopyRTFLength 1;CopyRTF 1 5
    text.copyrtf(false)                      // => ""
    answer("3161", "5")
    answer("3160", "whole")
    text.copyrtf(false)                      // => string whole
    asked()                                  // => 3161;3161;3160 6
    text.pastertf("{x}")                     // => long 7
    text.pastertf("{x}", bodyband)           // => long 7
    asked()                                  // => 3117;PasteRTF {x} 2 1;PasteRTF {x} 0 1
end subroutine

public subroutine test_files ()
    answer("GetExtension", "HTML")
    text.insertdocument("a.HTML", true)      // => integer 7
    answer("GetExtension", "pdf")
    text.insertdocument("a.pdf", false)      // => 7
    text.savedocument("a.pdf")               // => 7
    answer("GetExtension", "txt")
    text.savedocument("a.txt")               // => 7
    asked()                                  // => GetExtension a.HTML 16;InsertDocument a.HTML 1 7;GetExtension a.pdf 16;InsertDocument a.pdf 0 3;GetExtension a.pdf 16;SaveDocument a.pdf 11;GetExtension a.txt 16;SaveDocument a.txt 1
    text.savedocument("a", filetypetext, encodingutf8)       // => 7
    text.savedocument("a", filetypetext, encodingutf16be)    // => 7
    text.savedocument("a", filetypedoc)      // => 7
    text.insertdocument("a", true, filetypepdf)              // => 7
    text.insertpicture("a.png")              // => 7
    text.insertpicture("a.png", 50)          // => 7
    asked()                                  // => SaveDocument a 4;SaveDocument a 6;SaveDocument a 8;InsertDocument a 1 1;InsertPicture a.png 0;InsertPicture a.png 50
end subroutine

public subroutine test_fields ()
    answer("IFGetDataLength", "40000")
    answer("IFGetData", "Ada")
    text.inputfieldgetdata("name")           // => Ada
    text.inputfieldchangedata("name", "Eva") // => 7
    text.inputfieldinsert("town")            // => 7
    text.inputfielddeletecurrent()           // => 7
    asked()                                  // => IFGetDataLength name;IFGetData name 40001;IFChangeData name Eva;IFInsert 36 town;IFDeleteCurrent
end subroutine

public subroutine test_printing ()
    boolean unknown
    SetNull(unknown)
    answer("3014", "1")
    text.print(2, "1-3", unknown, true)      // => integer 1
    text.printex(false)                      // => integer 1
    asked()                                  // => 3014 2 1 0 0 1-3;3014 1 1 1 1 null
end subroutine

public subroutine test_null ()
    string nothing
    long no_place
    SetNull(nothing)
    SetNull(no_place)
    IsNull(text.find(nothing, true, true, true, true))   // => true
    IsNull(text.selecttext(1, 1, no_place, 1))           // => true
    IsNull(text.inputfieldgetdata(nothing))              // => true
    IsNull(text.copyrtf(true))                           // => false
    asked()                                  // => CopyRTFLength 1;CopyRTF 1 5
end subroutine

public subroutine test_events ()
    open_letter.told = ""
    tell(4, "a.rtf", 0, 0)                   // => 1
    tell(2, "town", 0, 0)                    // => 0
    tell(5, "", 2, 5)                        // => 0
    tell(15, "", 113, 1)                     // => 0
    tell(3, "", 0, 0)                        // => 0
    open_letter.told                         // => there is a.rtf;in town;header 2 5 7;key true 1;twice;
    open_letter.told = ""
    open_letter.beside.setfocus()
    text.setfocus()
    open_letter.told                         // => went;came;
end subroutine

// One that lacks all entries, and none at all.
public subroutine test_missing_entries ()
    int i
    for i = 1 to 2
        if i = 1 then install_empty() else release()
        text.linecount()                     // => -1
        text.selectedtext()                  // => ""
        text.hscrollbar = true
        text.hscrollbar                      // => false
        text.documentname                    // => ""
        text.canundo()                       // => false
        text.pastertf("{x}")                 // => 0
    end for
    install()
    text.linecount()                         // => 7
    asked()                                  // => LineCount
end subroutine

// Without a property record the library does not know the window.
public subroutine test_an_unknown_window ()
    answer("UtilGetProp", "0")
    asked()
    long number = text.copy()
    number                                   // => 0
    number = text.linecount()
    number                                   // => -1
    number = 5
    number = text.pastertf("{x}")
    number                                   // => 0
    text.selectedtext()                      // => ""
    text.getspacing() = singlespacing        // => true
    text.transparency = 50
    asked()                                  // => ""
    Close(open_letter)
    leave()
end subroutine

// In a secured session.
public subroutine insert_document ()
    richtextedit alone = create richtextedit
    alone.insertdocument("a.rtf", true)
end subroutine

public subroutine save_document ()
    richtextedit alone = create richtextedit
    alone.savedocument("a.rtf")
end subroutine

public subroutine insert_picture ()
    richtextedit alone = create richtextedit
    alone.insertpicture("a.png")
end subroutine
