global type form from window
    title = "Themes"
    width = 2743, height = 1900
end type

event open
    table.addcolumn("Article", left, 300)
    table.addcolumn("Price", right, 300)
    table.additem("Pen~t1.20", 0)
    table.additem("Ink~t3.50", 0)
    names.selectitem(1)
    town.selectitem(1)
    plants.expanditem(plants.insertitemlast(0, "Trees", 0))
    plants.insertitemlast(1, "Oak", 0)
    Send(bar.handle, 12, 0, "Ready")
end event

type dark from commandbutton within form
    x = 40, y = 40, width = 420, height = 100
    text = "Dark"
end type

event clicked
    if ApplyTheme("@THEMES@/dark") <> 1 or GetTheme() <> "dark" then this.text = "Failed"
end event

type usual from commandbutton within form
    x = 500, y = 40, width = 420, height = 100
    text = "Usual"
end type

event clicked
    if ApplyTheme("nowhere") <> -1 or ApplyTheme("") <> -1 or GetTheme() <> "dark" then this.text = "Failed"
    if ApplyTheme("Do Not Use Themes") <> 1 or GetTheme() <> "" then this.text = "Failed"
end event

type old from commandbutton within form
    x = 960, y = 40, width = 420, height = 100
    text = "As before"
end type

event constructor
    setthemestyle(false)
end event

type caption from statictext within form
    x = 40, y = 180, width = 700, height = 70
    text = "Customer"
end type

type navy from statictext within form
    x = 800, y = 180, width = 700, height = 70
    text = "Of its own colour"
    textcolor = 8388608
end type

type link from statichyperlink within form
    x = 1500, y = 180, width = 700, height = 70
    text = "A link"
end type

type name_field from singlelineedit within form
    x = 40, y = 270, width = 700, height = 90
    text = "Ada"
end type

type yellow from singlelineedit within form
    x = 800, y = 270, width = 600, height = 90
    text = "Yellow"
    backcolor = 13434879
end type

type off from singlelineedit within form
    x = 1500, y = 270, width = 500, height = 90
    text = "Disabled"
    enabled = false
end type

type note from multilineedit within form
    x = 2060, y = 270, width = 600, height = 300
    text = "Several lines"
end type

type check from checkbox within form
    x = 40, y = 390, width = 500, height = 80
    text = "Paid"
    checked = true
end type

type choice from radiobutton within form
    x = 600, y = 390, width = 500, height = 80
    text = "By post"
    checked = true
end type

type group from groupbox within form
    x = 1160, y = 380, width = 500, height = 240
    text = "Group"
end type

type town from dropdownlistbox within form
    x = 40, y = 490, width = 500, height = 400
    item = {"Paris", "Oslo"}
end type

type names from listbox within form
    x = 600, y = 490, width = 500, height = 250
    item = {"Ada", "Grace"}
end type

type day from datepicker within form
    x = 1200, y = 460, width = 420, height = 90
end type

type amount from editmask within form
    x = 1200, y = 640, width = 420, height = 90
    mask = "###,##0.00"
end type

type done from hprogressbar within form
    x = 1700, y = 640, width = 900, height = 60
    position = 40
end type

type track from htrackbar within form
    x = 1700, y = 720, width = 900, height = 100
    position = 40
end type

type slider from hscrollbar within form
    x = 1700, y = 830, width = 900, height = 64
    position = 40
end type

type month from monthcalendar within form
    x = 40, y = 780, width = 1051, height = 680
end type

type table from listview within form
    x = 1140, y = 920, width = 700, height = 500
    view = listviewreport
end type

type plants from treeview within form
    x = 1880, y = 920, width = 760, height = 300
end type

type book from tab within form
    x = 1880, y = 1240, width = 760, height = 300
end type

type save from picturebutton within form
    x = 1140, y = 1440, width = 400, height = 120
    text = "Save"
    picturename = "save!"
end type

type marked from picturebutton within form
    x = 1580, y = 1440, width = 280, height = 120
    text = "Marked"
    backcolor = 65535
end type

type sheet from gridlet within form
    x = 1700, y = 40, width = 900, height = 130
    gridletname = "articles"
end type

type bar from statusbar within form
end type

type first from userobject within book
    text = "First"
end type

type second from userobject within book
    text = "Second"
end type
