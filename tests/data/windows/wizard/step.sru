global type step from userobject
    width = 1200, height = 600
end type

type forth from commandbutton within step
    y = 100
    text = "Next", default = true
end type

event clicked
    steps it = parent.ParentWindow()
    it.go_on()
end event

type back from commandbutton within step
    x = 600, y = 100
    text = "Back", cancel = true
end type

event clicked
    steps it = parent.ParentWindow()
    it.go_on()
end event
