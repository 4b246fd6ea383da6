global type plain from form
    title = "Plain"
end type

type ribbon from bar within plain
end type
