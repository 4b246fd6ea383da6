global type page from userobject
    width = 700, height = 200
    border = true
end type

type name from commandbutton within page
    x = 20, y = 20, width = 400
    text = "Name"
end type
