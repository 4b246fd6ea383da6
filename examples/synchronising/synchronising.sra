// Copies what has changed in a folder to another one, while the window stays usable.
global type synchronising from application
end type

global folders shown

event open
    folders it
    Open(it)
end event
