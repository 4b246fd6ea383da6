global type customer from userobject
    text = "Customer"
    hintlettext = "Who buys"
end type

event constructor
    told = told + "+" + ClassName()
end event

event destructor
    told = told + "-" + ClassName()
end event

type name from commandbutton within customer
    x = 40, y = 40, width = 500
    text = "Ada"
end type

event constructor
    told = told + "(name)"
end event
