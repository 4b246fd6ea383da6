global type form from window
    title = "Person"
    width = 2400, height = 1700
    string seen, wrong
end type

public subroutine is (string what, long got, long wanted)
    if got = wanted then return
    wrong = wrong + what + " gives " + String(got) + ", not " + String(wanted) + "; "
end subroutine

public subroutine reads (string what, string got, string wanted)
    if got = wanted then return
    wrong = wrong + what + " gives '" + got + "', not '" + wanted + "'; "
end subroutine

public subroutine methods ()
    name.text = "abcdef"
    is("position", name.position(), 1)
    is("selecttext", name.selecttext(2, 3), 3)
    is("position", name.position(), 2)
    is("selectedstart", name.selectedstart(), 2)
    is("selectedlength", name.selectedlength(), 3)
    reads("selectedtext", name.selectedtext(), "bcd")
    is("selecttext beyond the end", name.selecttext(1, 1000), 6)
    is("canundo", Long(String(name.canundo()) = "true"), 0)
    is("undo of nothing", name.undo(), -1)
    is("copy", name.copy(), 6)
    name.selecttext(3, 2)
    is("replacetext", name.replacetext("XYZ"), 3)
    reads("its text", name.text, "abXYZef")
    name.selecttext(1, 2)
    is("paste", name.paste(), 6)
    reads("its text", name.text, "abcdefXYZef")
    is("undo", name.undo(), 1)
    reads("its text", name.text, "abXYZef")
    name.selecttext(3, 3)
    is("cut", name.cut(), 3)
    reads("its text", name.text, "abef")
    name.selecttext(1, 1)
    is("clear", name.clear(), 1)
    reads("its text", name.text, "bef")
    is("linecount", name.linecount(), 1)
    is("scroll of one line", name.scroll(1), -1)
    name.text = ""
    is("linecount of nothing", name.linecount(), 0)

    notes.text = "one~r~nthree~r~n~r~n4~r~n5~r~n6~r~n7~r~n8~r~n9~r~n10~r~n11~r~n12"
    is("linecount", notes.linecount(), 12)
    notes.selecttext(7, 6)
    is("selectedline", notes.selectedline(), 2)
    is("linelength", notes.linelength(), 5)
    reads("textline", notes.textline(), "three")
    is("selectedlength", notes.selectedlength(), 6)
    notes.selecttext(13, 0)
    reads("textline of an empty line", notes.textline(), "")
    is("scroll", notes.scroll(2), 3)
    is("scroll", notes.scroll(-9), 1)
    notes.text = ""
end subroutine

public subroutine masks ()
    decimal {2} amount = 7
    double number
    string digits
    date day = Date("2020-01-01")
    is("getdata of an empty mask", price.getdata(amount), -1)
    is("kept", amount, 7)
    price.text = "1234.5"
    reads("text through the mask", price.text, "1,234.50")
    is("getdata", price.getdata(amount), 1)
    if amount <> 1234.5 then wrong = wrong + "amount " + String(amount) + "; "
    is("getdata", price.getdata(number), 1)
    if number <> 1234.5 then wrong = wrong + "number " + String(number) + "; "
    is("getdata of another type", price.getdata(digits), -1)
    SetNull(number)
    if not IsNull(price.getdata(number)) then wrong = wrong + "null; "

    due.text = "2026-03-05"
    reads("text of a date", due.text, "05.03.2026")
    is("getdata", due.getdata(day), 1)
    if day <> Date("2026-03-05") then wrong = wrong + "day " + String(day) + "; "
    is("setmask", due.setmask(maskdate, "yyyy/mm/dd"), 1)
    reads("in the new mask", due.text, "2026/03/05")
    is("setmask of a wrong one", due.setmask(maskdate, "abc"), -1)
    reads("kept all the same", due.mask, "abc")
    reads("as before", due.text, "2026/03/05")
    is("setdropdown", price.setdropdown(true), 1)
    is("without steps", Long(String(price.spin) = "true"), 0)
    price.spin = true
    is("usual step", price.increment, 1)
    is("without a calendar", Long(String(price.dropdowncalendar) = "true"), 0)
    try
        price.vscrollbar = true
        wrong = wrong + "vscrollbar; "
    catch (runtimeerror refused)
        is("error", refused.number, 26)
    end try
end subroutine

event open
    reads("told while it was made", seen, "")
    methods()
    masks()
    seen = ""
    title = "Wrong:" + wrong
end event

event closequery
    if seen = "" then return 0
    title = seen
    seen = ""
    return 1
end event

type group from groupbox within form
    x = 30, y = 20, width = 2200, height = 900
    text = "Person"
end type

type name_label from statictext within form
    x = 80, y = 116, width = 350
    text = "&Name"
end type

type name from singlelineedit within form
    x = 450, y = 100, width = 800
    placeholdertext = "First and last name"
end type

event change
    seen = seen + "change " + text + " "
end event

event modified
    seen = seen + "modified " + text + " "
end event

event losefocus
    seen = seen + "left "
end event

type code_label from statictext within form
    x = 80, y = 236, width = 350
    text = "&Code"
end type

type code from singlelineedit within form
    x = 450, y = 220, width = 300
    textcase = caseupper
    limit = 4
end type

type fixed from singlelineedit within form
    x = 800, y = 220, width = 450
    text = "Read only"
    displayonly = true
end type

type notes_label from statictext within form
    x = 80, y = 356, width = 350
    text = "N&otes"
end type

type notes from multilineedit within form
    x = 450, y = 340, width = 1700, height = 400
end type

event modified
    seen = seen + "notes " + text + " "
end event

type town from dropdownlistbox within form
    x = 1300, y = 100, width = 600, height = 400
    item = {"Oslo", "Rome"}
    text = "Oslo"
    allowediting = true
end type

event modified
    seen = seen + "town " + text + " "
end event

type names from listbox within form
    x = 1300, y = 1150, width = 600, height = 300
    item = {"Oslo", "Rome"}
end type

type price from editmask within form
    x = 450, y = 1200, width = 500
    maskdatatype = masknumeric
    mask = "#,##0.00"
    spin = true
end type

event change
    seen = seen + "price "
end event

type due from editmask within form
    x = 450, y = 1320, width = 500
    maskdatatype = maskdate
    mask = "dd.mm.yyyy"
    dropdowncalendar = true
end type

type off from singlelineedit within form
    x = 450, y = 780, width = 800
    text = "Disabled"
    enabled = false
end type

type site from statichyperlink within form
    x = 1300, y = 796, width = 700
    text = "orvant.example"
    hyperlinkaddress = ""
end type

event clicked
    seen = seen + "link "
end event

type centred from statictext within form
    x = 30, y = 960, width = 900, height = 160
    text = "A text in the middle of its room, which has a border and takes more than one line"
    alignment = center
    border = true
end type

type ok from commandbutton within form
    x = 1300, y = 1000
    text = "&Save"
    default = true
end type

event clicked
    title = seen
    seen = ""
end event

type leave from commandbutton within form
    x = 1750, y = 1000
    text = "Cancel"
    cancel = true
end type

event clicked
    Close(parent)
end event
