global type desk from window
    title = "Desk"
    width = 2000, height = 1000
end type

type go from commandbutton within desk
    text = "Begin"
    x = 50, y = 50, width = 600
end type

event clicked
    step first
    OpenWithParm(first, 1)
    text = "Answer " + String(message.doubleparm)
end event
