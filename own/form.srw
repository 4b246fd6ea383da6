global type form from window
    datastore people
end type

event open
    t.PasteRTF("{\rtf1 Dear {\field{\*\fldinst MERGEFIELD name}{\fldrslt}}\par}")
    people = create datastore
    people.gridletname = "people"
    people.SetTransObject(sqlca)
    people.Retrieve()
    t.gtShareData(people)
    say(String(t.SaveDocument("HELPER/tmp/own.pdf")) + ", rows now " + String(people.RowCount()))
    Close(this)
end event

type t from richtextedit within form
    width = 2800, height = 1500
end type

event printheader
    if people.GetItemNumber(currentrow, "id") = 2 then people.DeleteRow(currentrow)      // has paid
end event
