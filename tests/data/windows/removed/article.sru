global type article from userobject
    width = 1200, height = 110
end type

type name from singlelineedit within article
    width = 600, height = 90
end type

type remove from commandbutton within article
    x = 650, width = 400, height = 90
    text = "Remove"
end type

event clicked
    form around
    around = parent.GetParent()
    around.CloseUserObject(parent)
end event
