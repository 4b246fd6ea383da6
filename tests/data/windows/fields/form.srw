global type form from window
    title = "Fields"
    width = 3400, height = 2400
    saving box
end type

// Each of these leaves the fields as they were.
public subroutine assign ()
    line.text = line.text
    lines.text = lines.text
    town.text = town.text
    price.text = price.text
    code.text = code.text
    due.value = due.value
    began.text = began.text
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
end subroutine

type order from singlelineedit within form
    x = 40, y = 40, width = 1000, height = 90
end type

event change
    case this.text
        when "assigned"
            parent.assign()
        when "disabled"
            parent.enable(false)
            parent.assign()
            parent.enable(true)
        when "hidden"
            parent.show(false)
            parent.show(true)
        when "in capitals"
            line.text = Upper(line.text)
            lines.text = Upper(lines.text)
            town.text = Upper(town.text)
        when "saving"
            Open(box)
        when "saved"
            Close(box)
        when "question"
            told.text += "question:" + String(MessageBox("Orders", "Delete all?", iconquestion, buttonsyesno)) + " "
        when "begin"
            told.text = ""
    end case
end event

type told from statictext within form
    x = 1100, y = 40, width = 2000, height = 90
end type

type line from singlelineedit within form
    x = 40, y = 200, width = 1200, height = 90
end type

event modified
    told.text += "line=" + text + " "
end event

type lines from multilineedit within form
    x = 40, y = 420, width = 1200, height = 200
end type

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

event modified
    told.text += "price=" + text + " "
end event

type code from editmask within form
    x = 40, y = 1080, width = 1200, height = 90
    mask = "!!-####"
end type

event modified
    told.text += "code=" + text + " "
end event

type due from datepicker within form
    x = 40, y = 1300, width = 1200, height = 90
end type

type began from editmask within form
    x = 40, y = 1520, width = 1200, height = 90
    mask = "hh:mm"
    maskdatatype = masktime
end type

event modified
    told.text += "began=" + text + " "
end event

type letter from richtextedit within form
    x = 40, y = 1740, width = 1200, height = 300
end type

type large from singlelineedit within form
    x = 1700, y = 200, width = 1200, height = 90
end type

event change
    text = Upper(text)
end event
