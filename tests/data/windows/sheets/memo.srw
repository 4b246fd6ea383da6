global type memo from window
    title = "Memo"
    width = 1500, height = 900
end type

type ok from commandbutton within memo
    x = 50, y = 50
    text = "&Done"
end type

event clicked
    Close(parent)
end event
