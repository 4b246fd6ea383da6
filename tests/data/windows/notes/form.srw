global type form from window
    title = "Notes"
    width = 3200, height = 2200
end type

event open
    list.SetTransObject(sqlca)
    list.Retrieve()
end event

type note from richtextedit within form
    x = 40, y = 40, width = 1500, height = 1200
    toolbar = true, facename = "Arial", textsize = -11
end type

event modified
    result.text = "modified"
end event

event inputfieldselected
    result.text = "in " + fieldname
end event

type list from gridlet within form
    x = 1600, y = 40, width = 1500, height = 1200
    gridletname = "remarks"
end type

event richtextcurrentstylechanged
    boolean is_bold
    int points
    string face
    alignment side
    GetRichTextStyle(bold, is_bold)
    GetRichTextSize(points)
    GetRichTextFaceName(face)
    GetRichTextAlign(side)
    result.text = String(is_bold) + " " + String(points) + " " + face + " " + String(side = center)
end event

event key
    if key = keyf8 then
        SetRichTextStyle(1, 0, 0, 1)
        SetRichTextSize(20)
        SetRichTextColor(255)
        SetRichTextAlign(center)
        return 1
    end if
end event

event richtextlimiterror
    result.text = "too long in " + gto.name
end event

type result from singlelineedit within form
    x = 40, y = 1300, width = 3000
end type

type words from commandbutton within form
    x = 40, y = 1450, width = 500, text = "Words"
end type

event clicked
    note.SelectTextAll()
    string all = note.SelectedText() + "|" + String(note.LineCount()) + "|" + String(note.modified)
    note.SelectText(1, 8, 0, 0)
    all += "|" + String(note.SelectedPage()) + "," + String(note.SelectedLine()) + "," + String(note.SelectedColumn())
    note.SelectTextWord()
    note.SetTextColor(255)
    all += "|" + note.SelectedText() + "|" + String(note.GetTextColor())
    note.SelectTextLine()
    all += "|" + note.SelectedText()
    note.Preview(true)
    all += "|" + String(note.IsPreview())
    note.Preview(false)
    result.text = all + "|" + String(note.IsPreview())
end event

type fill from commandbutton within form
    x = 580, y = 1450, width = 500, text = "Fill"
end type

event clicked
    note.ClearAll()
    note.PasteRTF("{\rtf1 Dear {\field{\*\fldinst MERGEFIELD who}{\fldrslt you}}{\field{\*\fldinst MERGEFIELD town}{\fldrslt !}}, {\i hello}}")
    note.InputFieldChangeData("who", "Ada")
    result.text = note.InputFieldGetData("WHO") + "|" + note.InputFieldLocate(firstfield) + "|" + note.InputFieldLocate(nextfield) + "|" + note.InputFieldCurrentName() + "|" + note.CopyRTF()
end event

type save from commandbutton within form
    x = 1120, y = 1450, width = 500, text = "Save"
end type

event clicked
    string stored
    if list.Update() < 1 then
        result.text = "not saved: " + list.GetMessageText()
        return
    end if
    select remark into :stored from notes where id = 1;
    list.Retrieve()
    result.text = list.GetItemFormattedString(1, "remark") + "|" + stored
end event
