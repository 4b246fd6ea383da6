global type form from window
    title = "Fields"
    width = 3400, height = 2600
    menuname = "m_fields"
    saving box
    noting beside
    appearing other
    long placehandle, counthandle
    boolean yields, stays
    m_fields another
end type

event keydown
    work()
    if key = keyf8 then told.text += "F8 "
    if key = keyf3 then ask()
    if key = keyf11 then lend()
    if key = keyf12 then popup()
    if key = keyf9 then
        ask()
        lines.SetFocus()
    end if
end event

event closequery
    if not stays then return 0
    told.text += "asked "
    return 1
end event

public subroutine work ()
    if yields then Yield()
end subroutine

public subroutine ask ()
    asking it
    Open(it)
end subroutine

// Each of these leaves the fields as they were.
public subroutine assign ()
    line.text = line.text
    lines.text = lines.text
    town.text = town.text
    price.text = price.text
    code.text = code.text
    due.value = due.value
    began.text = began.text
    bar.offer(true, true)
end subroutine

// As with another row of a table.
public subroutine fill (string text, string number)
    line.text = text
    lines.text = text
    town.text = text
    price.text = number
    code.text = Left(text, 2) + number
    began.text = "08:30"
    letter.SelectTextAll()
    letter.ReplaceText(text)
    bar.fill(text, number)
end subroutine

public subroutine copy ()
    line.SelectText(1, 100)
    line.Copy()
    lines.SelectText(1, 100)
    lines.Copy()
    town.SelectText(1, 100)
    town.Copy()
    price.SelectText(1, 100)
    price.Copy()
    code.SelectText(1, 100)
    code.Copy()
    began.SelectText(1, 100)
    began.Copy()
    letter.SelectTextAll()
    letter.Copy()
end subroutine

public subroutine enable (boolean enabled)
    line.enabled = enabled
    lines.enabled = enabled
    town.enabled = enabled
    price.enabled = enabled
    code.enabled = enabled
    due.enabled = enabled
    began.enabled = enabled
    letter.enabled = enabled
    plants.enabled = enabled
    towns.enabled = enabled
    bar.offer(enabled, true)
end subroutine

public subroutine show (boolean visible)
    line.visible = visible
    lines.visible = visible
    town.visible = visible
    price.visible = visible
    code.visible = visible
    due.visible = visible
    began.visible = visible
    letter.visible = visible
    plants.visible = visible
    towns.visible = visible
    bar.offer(true, visible)
end subroutine

public subroutine choose ()
    menu all = create menu, ann = create menu, delete = create menu
    ann.text = "&Note"
    delete.text = "&Letter"
    all.item[1] = ann
    all.item[2] = delete
    all.PopMenu(100, 100)
end subroutine

public subroutine popup ()
    m_fields menus = menuobject
    menus.orders.PopMenu(100, 100)
end subroutine

// Gives the focus away, and back.
public subroutine lend ()
    graphicobject focus = GetFocus()
    dragobject his
    if IsValid(focus) then
        if focus.TypeOf() = objectwindow then return
        his = focus
        large.SetFocus()
        his.SetFocus()
    end if
end subroutine

public subroutine lock (boolean locked)
    line.displayonly = locked
    lines.displayonly = locked
    letter.displayonly = locked
end subroutine

type order from singlelineedit within form
    x = 40, y = 40, width = 1000, height = 90
end type

event change
    if Left(this.text, 6) = "marks " then save.text = "&" + Mid(this.text, 7)
    case this.text
        when "assigned"
            parent.assign()
        when "chosen"
            town.SelectItem(2)
        when "another row"
            parent.fill("Bertram", "345")
        when "emptied and filled"
            parent.fill("", "")
            parent.fill("Bertram", "345")
        when "disabled"
            parent.enable(false)
            parent.assign()
            parent.enable(true)
        when "hidden"
            parent.show(false)
            parent.show(true)
        when "away"
            parent.visible = false
            parent.visible = true
        when "lent"
            lend()
        when "others go"                           // from the tree and the list
            plants.DeleteItem(plants.InsertItemFirst(0, "Ash", 0))
            towns.DeleteItem(towns.AddItem("Turin", 0))
        when "in capitals"
            line.text = Upper(line.text)
            lines.text = Upper(lines.text)
            town.text = Upper(town.text)
        when "copied"
            parent.copy()
        when "copied and emptied"
            parent.copy()
            parent.fill("", "")
        when "leads to all of it"
            line.SelectText(1, 100)
            line.SetFocus()
        when "window off and on"
            parent.enabled = false
            parent.enabled = true
        when "other menu"
            parent.ChangeMenu(another)
        when "closing refused"
            parent.stays = true
            Send(parent.handle, 16, 0, 0)
            parent.stays = false
        when "saving"
            Open(box)
        when "saved"
            Close(box)
        when "beside"
            Open(beside)
        when "beside closes"
            Close(beside)
        when "appears"
            Open(other)
        when "disappears"
            Close(other)
        when "asked"
            MessageBox("Orders", "Well?")
        when "asking"
            parent.ask()
        when "off"
            parent.enable(false)
        when "on"
            parent.enable(true)
        when "gone"
            parent.show(false)
        when "back"
            parent.show(true)
        when "locked"
            parent.lock(true)
        when "unlocked"
            parent.lock(false)
        when "window off"
            parent.enabled = false
        when "window on"
            parent.enabled = true
        when "turned"
            bar.setactivecategorybyindex(2)
        when "turned back"
            bar.setactivecategorybyindex(1)
        when "panel gone"
            panel.visible = false
        when "panel back"
            panel.visible = true
        when "busy"
            parent.enable(false)
            Yield()
            parent.enable(true)
        when "yields"
            parent.yields = not parent.yields
        when "long work"
            long step
            for step = 1 to 40
                Yield()
            end for
        when "elsewhere"
            large.SetFocus()
        when "menu"
            parent.choose()
        when "question"
            told.text += "question:" + String(MessageBox("Orders", "Delete all?", iconquestion, buttonsyesno)) + " "
        when "begin"
            due.value = Datetime("2026-01-05 00:00:00")
            rows.Reset()
            rows.InsertRow(0)
            told.text = ""
    end case
end event

type told from statictext within form
    x = 1100, y = 40, width = 2000, height = 90
end type

event rbuttondown
    popup()
end event

type line from singlelineedit within form
    x = 40, y = 200, width = 1200, height = 90
end type

event change
    parent.work()
end event

event modified
    told.text += "line=" + text + " "
end event

type lines from multilineedit within form
    x = 40, y = 420, width = 1200, height = 200
end type

event change
    parent.work()
end event

event modified
    told.text += "lines=" + text + " "
end event

type town from dropdownlistbox within form
    x = 40, y = 640, width = 1200, height = 300
    allowediting = true
    item = {"Oslo", "Rome"}
end type

event modified
    told.text += "town=" + text + " "
end event

type price from editmask within form
    x = 40, y = 860, width = 1200, height = 90
    mask = "#,##0.00"
    maskdatatype = masknumeric
end type

event change
    parent.work()
end event

event modified
    told.text += "price=" + text + " "
end event

type code from editmask within form
    x = 40, y = 1080, width = 1200, height = 90
    mask = "!!-####"
end type

event change
    parent.work()
end event

event modified
    told.text += "code=" + text + " "
end event

type due from datepicker within form
    x = 40, y = 1300, width = 1200, height = 90, allowediting = true
end type

event valuechanged
    parent.work()
end event

type began from editmask within form
    x = 40, y = 1520, width = 1200, height = 90
    mask = "hh:mm"
    maskdatatype = masktime
end type

event change
    parent.work()
end event

event modified
    told.text += "began=" + text + " "
end event

type letter from richtextedit within form
    x = 40, y = 1740, width = 1200, height = 300
end type

event key
    parent.work()
end event

event modified
    told.text += "letter=typed "
end event

type large from singlelineedit within form
    x = 1700, y = 200, width = 1200, height = 90
end type

event change
    text = Upper(text)
end event

type bar from ribbonbar within form
    y = 2000, width = 3300
end type

event constructor
    long panel
    ribboncomboboxitem place
    ribbonspinitem number
    panel = insertpanellast(insertcategorylast("Home"), "Order")
    insertcategorylast("Calls")
    place = create ribboncomboboxitem
    place.label = "Place"
    place.allowedit = true
    place.modified = "ue_place"
    place.additem("Oslo")
    placehandle = insertcomboboxlast(panel, place)
    number = create ribbonspinitem
    number.label = "Count"
    number.allowedit = true
    number.changed = "ue_count"
    counthandle = insertspinlast(panel, number)
end event

event ue_place (long handle)
    ribboncomboboxitem place
    getcombobox(handle, place)
    told.text += "place=" + place.text + " "
end event

event ue_count (long handle, long number)
    told.text += "count=" + String(number) + " "
end event

// Its fields, as they are.
public subroutine offer (boolean enabled, boolean visible)
    ribboncomboboxitem place
    ribbonspinitem number
    getcombobox(placehandle, place)
    place.enabled = enabled
    place.visible = visible
    setcombobox(place)
    number = create ribbonspinitem
    getspin(counthandle, number)
    number.enabled = enabled
    number.visible = visible
    setspin(number)
end subroutine

public subroutine fill (string text, string number)
    ribboncomboboxitem place
    ribbonspinitem count
    getcombobox(placehandle, place)
    place.text = text
    setcombobox(place)
    count = create ribbonspinitem
    getspin(counthandle, count)
    count.text = number
    setspin(count)
end subroutine

type save from commandbutton within form
    x = 1700, y = 400, width = 500, height = 100, text = "&Save"
end type

event clicked
    told.text += "save "
end event

type search from commandbutton within form
    x = 2300, y = 400, width = 500, height = 100, text = "&Find"
end type

event clicked
    parent.ask()
    lines.SetFocus()
end event

// A full code opens its window.
type scan from singlelineedit within form
    x = 1700, y = 600, width = 800, height = 90
end type

event change
    if text = "1234" then parent.ask()
    if text = "987654" then parent.post ask()
end event

event getfocus
    SelectText(1, Len(text))
end event

type panel from userobject within form
    x = 1700, y = 800, width = 1200, height = 200
end type

type choice from listbox within form
    x = 1700, y = 1100, width = 800, height = 500
    item = {"Oslo", "Paris", "Prague", "Rome"}
end type

type plants from treeview within form
    x = 2600, y = 1100, width = 700, height = 300, editlabels = true
end type

event constructor
    insertitemlast(0, "Oak", 0)
end event

event endlabeledit
    told.text += "plant=" + newtext + " "
end event

type towns from listview within form
    x = 2600, y = 1450, width = 700, height = 300, editlabels = true, view = listviewlist
end type

event constructor
    additem("Rome", 0)
end event

event endlabeledit
    told.text += "town=" + newlabel + " "
end event

type remark from multilineedit within form
    x = 1700, y = 1800, width = 1200, height = 200
end type

event modified
    text = Trim(text)
end event

type born from editmask within form
    x = 1700, y = 200, width = 600, height = 90
    mask = "dd.mm.yyyy"
    maskdatatype = maskdate
end type

event modified
    told.text += "born=" + text + " "
end event

type rows from gridlet within form
    x = 2400, y = 150, width = 900, height = 230, gridletname = "rows"
end type

event itemchange
    told.text += "item=" + data + " "
end event

type inner from singlelineedit within panel
    x = 40, y = 40, width = 800, height = 90
end type
