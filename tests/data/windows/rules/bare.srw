// Without any control.
global type bare from window
    title = "Bare"
    x = 2200, y = 40, width = 900, height = 400
    desk opener
end type

event keydown
    if key = keyletterx then opener.tell("x")
end event
