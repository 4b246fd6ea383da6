// What people draw is told in `told`; `checked` saves and loads it in every way.
global type form from window
    title = "Ink"
    width = 3100, height = 2200
    string wrong
    boolean refuses
    string last = "@LAST@"                // the event that ends the window
end type

public subroutine is (string what, any got, any wanted)
    if String(got) = String(wanted) then return
    wrong = wrong + what + " gives " + String(got) + ", not " + String(wanted) + "; "
end subroutine

// Whatever a blob was saved as gives the same ink again.
public subroutine formats ()
    blob plain, saved, again, nothing
    int format, compression
    inkformat formats[] = {inkxml, inkxmlbase64, inkpng, inkpngbase64}
    inkcompression compressions[] = {inkplain, inksmall, inkuncompressed}
    string heads[] = {"<?xml", "PD94b", "PNG", "iVBOR"}
    is("saveink", pad.saveink(plain), 1)
    for format = 1 to 4
        for compression = 1 to 3
            is("saveink " + String(format), pad.saveink(saved, formats[format], compressions[compression]), 1)
            is("format " + String(format), Pos(Left(String(saved, encodingansi), 5), heads[format]) > 0, true)
            is("resetink", pad.resetink(), 1)
            is("loadink " + String(format), pad.loadink(saved), 1)
            pad.saveink(again)
            is("what was saved as " + String(format) + " " + String(compression), again = plain, true)
        end for
    end for
    is("a text", pad.loadink(Blob("no ink")), -1)
    pad.saveink(again)
    is("what stays", again = plain, true)
    is("its file", pad.getinkfilename(), "")
    is("saveink to a file", pad.saveink("@FOLDER@/signed.png", inkpng), 1)
    is("its file", pad.getinkfilename(), "@FOLDER@/signed.png")
    is("saveink nowhere", pad.saveink("@FOLDER@/no/signed.png", inkpng), -1)
    pad.resetink()
    is("an empty sheet", pad.saveink(saved), 1)
    is("its length", Len(saved), 0)
    is("loadink of a file", pad.loadink("@FOLDER@/signed.png"), 1)
    is("loadink of no file", pad.loadink("@FOLDER@/none.png"), -1)
    pad.saveink(again)
    is("what the file has", again = plain, true)
    SetNull(nothing)
    is("null", IsNull(pad.saveink(nothing)), true)
end subroutine

public subroutine pictures ()
    blob shown, without
    int format
    inkpictureformat formats[] = {inkpicturebmp, inkpicturepng, inkpicturejpeg, inkpicturetiff, inkpicturepdf}
    string heads[] = {"BM", "PNG", "JFIF", "II", "%PDF"}
    int places[] = {1, 2, 7, 1, 1}
    for format = 1 to 5
        is("save " + String(format), pad.save(shown, formats[format]), 1)
        is("save without ink", pad.save(without, formats[format], 0), 1)
        is("ink in picture " + String(format), shown = without, false)
        is("format of picture " + String(format), String(BlobMid(shown, places[format], Len(heads[format])), encodingansi), heads[format])
        if format < 5 then is("loadpicture " + String(format), pad.loadpicture(shown), 1)
        is("resetpicture", pad.resetpicture(), 1)
    end for
    is("save to a file", pad.save("@FOLDER@/sheet.png", inkpicturepng), 1)
    is("loadpicture of a file", pad.loadpicture("@FOLDER@/sheet.png"), 1)
    is("its file", pad.getpicturefilename(), "@FOLDER@/sheet.png")
    is("loadpicture of no file", pad.loadpicture("@FOLDER@/none.png"), -1)
    pad.sizemode = 3
    pad.resetpicture()
end subroutine

public subroutine texts ()
    note.text = "0123456789"
    is("selecttext", note.selecttext(3, 1000), 8)
    is("selectedtext", note.selectedtext(), "23456789")
    is("position", note.position(), 3)
    is("selectedlength", note.selectedlength(), 8)
    is("selecttext 0", note.selecttext(0, 5), 0)
    is("selecttext behind", note.selecttext(11, 5), 0)
    is("position", note.position(), 1)
    is("getmodified", note.getmodified(), false)
    is("replacetext", note.replacetext("ab"), 1)
    is("getmodified", note.getmodified(), true)
    is("text", note.text, "ab0123456789")
    note.setmodified(false)
    is("setmodified", note.getmodified(), false)
    note.selecttext(1, 2)
    is("cut", note.cut(), 1)
    is("paste", note.paste(), 1)
    is("paste", note.paste(), 1)
    note.selecttext(1, 4)
    is("copy", note.copy(), 1)
    is("clear", note.clear(), 1)
    is("text", note.text, "0123456789")
    is("recognizetext", note.recognizetext(), 1)
    is("getstatus", note.getstatus() = inkeditidle, true)
    note.alignment = justify
    is("alignment", note.alignment = left, true)
end subroutine

public subroutine tell (string what)
    told.text = told.text + what + " "
    if last = what then Close(this)
end subroutine

type told from statictext within form
    x = 30, y = 1400, width = 2900
end type

type check from commandbutton within form
    x = 30, y = 1560, width = 600
    text = "Check"
end type

event clicked
    formats()
    pictures()
    texts()
    told.text = "Wrong:" + wrong
end event

type refuse from commandbutton within form
    x = 700, y = 1560, width = 600
    text = "Refuse"
end type

event clicked
    refuses = true
end event

type pad from inkpicture within form
    x = 30, y = 30, width = 1371, height = 800
    collectionmode = 2
    tooltiptext = "Sign here"
end type

event clicked
    told.text = ""
    if this.getstatus() = inkcollecting then tell("clicked")
end event

event stroke
    int answer
    if refuses then answer = 1
    tell("stroke")
    return answer                          // the window may have gone
end event

event gesture
    tell("gesture" + String(kind))
end event

event selectionchanged
    tell("selected")
end event

event sizechanged
    if right = left + this.width and bottom = top + this.height and left = this.x then tell("sized")
end event

type note from inkedit within form
    x = 1500, y = 30, width = 1371, height = 800
    usemouseforinput = true
    recognitiontimeout = 1
end type

event modified
    tell("modified")
end event

event recognitionresult
    tell("read")
end event

event gesture
    int answer
    if refuses then answer = 1
    tell("typed" + String(kind))
    return answer                          // the window may have gone
end event

event stroke
    tell("written")
end event

type choose from commandbutton within form
    x = 2100, y = 1560, width = 600
    text = "Select"
end type

event clicked
    pad.editingmode = 2
end event

type leave from commandbutton within form
    x = 2100, y = 1700, width = 600
    text = "Leave"
    cancel = true
end type

event clicked
    Close(parent)
end event

type next from commandbutton within form
    x = 1400, y = 1560, width = 600
    text = "Larger"
end type

event clicked
    told.text = ""
    pad.resize(pad.width + 100, pad.height)
end event
