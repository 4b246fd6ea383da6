// What is told of a document that has just been saved in its own program.
global type savedlate from application
end type

event open
    form it
    Open(it)
end event
