// An object that people work on inside of a window: alone, or in the sheets of a frame.
global type inplace from application
end type

event open
    @WINDOW@ it
    Open(it)
end event
