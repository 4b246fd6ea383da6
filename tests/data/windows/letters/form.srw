// A letter to 100 customers: as a Gridlet, and as a rich text that shares its rows.
global type form from window
    title = "Letters"
    width = 4200, height = 2600
end type

event open
    customers.SetTransObject(sqlca)
    customers.Retrieve()
    letter.PasteRTF(customers.CopyRTF(false))
    letter.gtShareData(customers)
end event

type customers from gridlet within form
    x = 40, y = 40, width = 2600, height = 2100
    gridletname = "customers"
end type

type letter from richtextedit within form
    x = 2680, y = 40, width = 1400, height = 2100
end type

event printheader
    InputFieldChangeData("stamp", "Sheet " + String(currentrow) + "/" + String(currentpage))
end event

type result from singlelineedit within form
    x = 40, y = 2180, width = 2600
end type

type words from commandbutton within form
    x = 40, y = 2320, width = 500, text = "Words"
end type

event clicked
    long line, character
    customers.SelectTextAll()
    result.text = String(customers.Find("please", false, false, true, true))
    customers.Position(line, character)
    result.text = result.text + "|" + String(line) + "|" + customers.CopyRTF() + "|" + customers.GetItemString(customers.GetRow(), "name")
end event

type change from commandbutton within form
    x = 580, y = 2320, width = 500, text = "Change"
end type

event clicked
    customers.ClearAll()
    customers.PasteRTF("{\rtf1 Only {\field{\*\fldinst MERGEFIELD name}{\fldrslt}}}")
end event

type each_name from commandbutton within form
    x = 1660, y = 2320, width = 500, text = "Each"
end type

event clicked
    long row
    string names
    for row = 1 to 2
        customers.SetRow(row)
        names += letter.InputFieldGetData("name") + "|"
    end for
    customers.SetItem(2, "name", "Bob")
    letter.SelectText(1, 1, 1, 3)
    names += letter.SelectedText() + "|" + String(letter.modified)
    customers.SetItem(2, "name", "Ada the 2th")
    customers.SetRow(1)
    result.text = names
end event

type print_letters from commandbutton within form
    x = 1120, y = 2320, width = 500, text = "Print"
end type

event clicked
    result.text = String(letter.PrintEx(false)) + String(letter.SaveDocument("letters.pdf")) + String(customers.Print()) + String(customers.SaveAs("gridlet.pdf", savepdf, true))
end event
