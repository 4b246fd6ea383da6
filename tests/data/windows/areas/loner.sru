global type loner from commandbutton
end type

event clicked
    form around
    around = GetParent()
    around.closeuserobject(this)
end event
