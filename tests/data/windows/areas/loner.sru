global type loner from commandbutton
end type

event clicked
    form around
    around = GetParent()
    around.closeuserobject(this)
    text = "I have gone"
end event
