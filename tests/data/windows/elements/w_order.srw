global type w_order from window
    title = "Elements"
    width = 2600, height = 1600
    windowtype = windowmdi
    u_address opened
end type

event open
    openuserobject(opened, 900, 400)
end event

type street from singlelineedit within w_order
    width = 300, height = 90
end type

type save from commandbutton within w_order
    x = 400, width = 300, height = 100
end type

type home from u_address within w_order
    y = 400
end type

type sheets from mdiclient within w_order
    x = 1800, width = 700, height = 900
end type
