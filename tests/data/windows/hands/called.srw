// A reminder whose text covers all that he sees, but for its button.
global type called from window
    title = "Reminder"
    windowtype = windowresponse
    width = 2600, height = 1500
end type

type what from statictext within called
    x = 0, y = 0, width = 2600, height = 1300
    text = "Call Ann."
end type

type ok from commandbutton within called
    x = 40, y = 1350, width = 300, height = 90
    text = "OK"
    default = true
end type

event clicked
    Close(parent)
end event
