// Stands on windows, in other areas and on pages.
global type address from userobject
    width = 900, height = 200
end type

public subroutine tell (string what)
    told = told + what + " "
end subroutine

event constructor
    tell("made" + message.stringparm)
end event

event destructor
    tell("gone" + name.text)
end event

type name from commandbutton within address
    x = 20, y = 20, width = 400
    text = "Name"
end type

event constructor
    tell("name")
end event

event clicked
    text = "Clicked"
end event

type more from userobject within address
    x = 440, y = 0, width = 440, height = 200
end type

type inner from commandbutton within more
    x = 20, y = 20, width = 400
    text = "&Inner"
end type

event clicked
    text = "Pressed"
end event
