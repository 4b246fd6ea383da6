global type form from window
    title = "Beginning"
    width = 2000, height = 1600
end type

event open
    rows.ImportString("1~t50~tfirst~t17~r~n2~t7~tsecond~t18")
    offer()
    names.AddItem("one", 0)
end event

public subroutine offer ()
    gridletchild owners
    rows.GetChild("owner", owners)
    owners.Reset()
    owners.ImportString("17~tAda~r~n18~tAdam~r~n19~tBea")
end subroutine

type line from singlelineedit within form
    x = 40, y = 40, width = 800, height = 90
end type

type order from singlelineedit within form
    x = 900, y = 40, width = 800, height = 90
end type

event change
    case this.text
        when "disable"
            rows.enabled = false
            names.enabled = false
            rows.enabled = true
            names.enabled = true
        when "hide"
            rows.Hide()
            names.Hide()
            rows.Show()
            names.Show()
        when "offer"
            parent.offer()
        when "assign"
            fixed.text = fixed.text
        when "ask"
            asks it
            Open(it)
        when "tell"
            told.text = rows.ExportRowAsJSON(2)
            rows.SetItem(2, "price", 7)
            rows.SetItem(2, "note", "second")
            rows.SetItem(2, "owner", 18)
    end case
end event

type told from statictext within form
    x = 40, y = 160, width = 1800, height = 90
end type

type rows from gridlet within form
    x = 40, y = 300, width = 1800, height = 400
    gridletname = "goods"
end type

type town from dropdownlistbox within form
    x = 40, y = 800, width = 800, height = 400
    item = {"Oslo", "Rome"}
    allowediting = true
end type

type names from listview within form
    x = 900, y = 800, width = 800, height = 500
    editlabels = true, view = listviewlist
end type

event endlabeledit
    told.text = String(index) + " " + newlabel
end event

type fixed from dropdownlistbox within form
    x = 40, y = 1200, width = 800, height = 400
    item = {"Oslo", "Rome", "Paris"}
end type
